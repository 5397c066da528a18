// Text for whoever debugs the process. It goes nowhere, unless KVMRX_DEBUG_OUTPUT is set: then to standard error.
#pragma once

void outputDebugString(const char* text);

// Takes all output instead, from any thread. Null brings the usual behaviour back.
using tDebugOutputSink = void (*)(const char* text);
void setDebugOutputSink(tDebugOutputSink);
