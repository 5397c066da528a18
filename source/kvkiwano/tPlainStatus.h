// Sets and merges plain status records, which the exported functions and the text utilities use in place of `tStatus2`.
// Their caller owns the record, so a program without the status library can hold one. The rule is that of `tStatus2`:
// the first error stays, and before it the first warning.
#pragma once

#include "kvdiagu/tReport.h"
#include "kvkiwano/plainStatusRecord.h"

#include <string_view>
#include <type_traits>

// Answers whether the record took the code. A path that is too long for the record loses its middle.
bool statusRecordSet(tPlainStatus&, int32_t code, std::string_view component, std::string_view path, uint32_t line);
// Answers whether the destination took the source's code.
bool statusRecordMerge(tPlainStatus& destination, const tPlainStatus& source);
// Between the two kinds of status, the code and its place are handed on. The details of a record and the description of
// a `tStatus2` are lost.
bool statusRecordMerge(tPlainStatus& destination, const tStatus2& source);
bool statusRecordMerge(tStatus2& destination, const tPlainStatus& source);

// Sets a code like the `report` for a `tStatus2`, by default with the line that calls it as its place.
inline void report(tPlainStatus& status, int32_t code, const char* path = __builtin_FILE(),
                   uint32_t line = __builtin_LINE())
{
    statusRecordSet(status, code, KV_COMPONENT, path, line);
}

// Runs a step that reports through a plain record, for a caller that holds a `tStatus2`. Answers what the step answers.
template <class Step> auto withPlainStatus(tStatus2& status, Step&& step)
{
    tPlainStatus record;
    statusRecordMerge(record, status);
    if constexpr (std::is_void_v<decltype(step(record))>)
    {
        step(record);
        statusRecordMerge(status, record);
    }
    else
    {
        auto answer = step(record);
        statusRecordMerge(status, record);
        return answer;
    }
}
