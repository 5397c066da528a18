// Users know some errors by a file and line of the driver's own numbering, and there each expert has its own. When
// several experts share the step that finds an error, the expert gives the status the place that users know.
#pragma once

#include "kvdiagu/tStatus2.h"

#include <initializer_list>

namespace nKVMEX100
{

// A place to pass on to a shared step. Without arguments it is the line in the code that makes it.
struct tReportPlace
{
    const char* path = __builtin_FILE();
    uint32_t line = __builtin_LINE();
};

// The line at which users know a status code.
struct tLineOfCode
{
    int32_t code;
    uint32_t line;
};

// Gives the status the path, and the line that is listed for its code. A code that isn't listed keeps its place.
void assignPlace(tStatus2&, const char* path, std::initializer_list<tLineOfCode>);

// Runs the step, and assigns the place of what it reports. Under an error the step doesn't run.
template <class Step>
void withPlaces(tStatus2& status, const char* path, std::initializer_list<tLineOfCode> lines, Step step)
{
    if (status.isError()) return;
    const int32_t before = status.code();
    step();
    if (status.code() != before) assignPlace(status, path, lines);
}

}
