// Text for whoever debugs the process. It goes nowhere, unless KVMRX_DEBUG_OUTPUT is set: then to standard error.
#pragma once

// Writes a text as it is. It brings its own line ends.
void outputDebugString(const char* text);

// A function that takes all output instead, from any thread.
using tDebugOutputSink = void (*)(const char* text);
// Has the output go to a function. Null brings the usual behaviour back.
void setDebugOutputSink(tDebugOutputSink);
