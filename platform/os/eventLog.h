// The machine's log of rare events: packages that come and go, and failures for which nobody holds a status.
#pragma once

#include <string>
#include <vector>

[[gnu::format(printf, 1, 2)]] void logEvent(const char* format, ...);

// The lines logged since the last call, oldest first. Only the latest ones are kept.
std::vector<std::string> takeLoggedEvents();
