// The machine's log of rare events: packages that come and go, and failures for which nobody holds a status.
#pragma once

#include <string>
#include <vector>

// Writes a line, from any thread.
[[gnu::format(printf, 1, 2)]] void logEvent(const char* format, ...);

// The lines that were logged since the last call, oldest first. Only the latest 32 are kept.
std::vector<std::string> takeLoggedEvents();
