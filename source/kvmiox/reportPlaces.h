// Users know an error by the file and line of the expert that reports it, also when several experts share the step
// that finds it.
#pragma once

#include "kvdiagu/tStatus2.h"

#include <initializer_list>

namespace nKVMEX100
{

// By default, the place where this is made.
struct tReportPlace
{
    const char* path = __builtin_FILE();
    uint32_t line = __builtin_LINE();
};

struct tLineOfCode
{
    int32_t code;
    uint32_t line;
};

// A code that isn't listed keeps its place.
void assignPlace(tStatus2&, const char* path, std::initializer_list<tLineOfCode>);

// For what the step reports. It doesn't run under an error.
template <class Step>
void withPlaces(tStatus2& status, const char* path, std::initializer_list<tLineOfCode> lines, Step step)
{
    if (status.isError()) return;
    const int32_t before = status.code();
    step();
    if (status.code() != before) assignPlace(status, path, lines);
}

}
