// The status of the exported functions and of the text utilities: a plain record that its caller owns, so that a
// program without the status library can hold one. It follows the same rule as tStatus2.
#pragma once

#include "kvdiagu/tReport.h"
#include "kvkiwano/plainStatusRecord.h"

#include <string_view>
#include <type_traits>

// All of these answer whether the code was taken. A path that is too long loses its middle.
bool statusRecordSet(tPlainStatus&, int32_t code, std::string_view component, std::string_view path, uint32_t line);
bool statusRecordMerge(tPlainStatus& destination, const tPlainStatus& source);
// Between the two carriers code and place travel; details and description don't.
bool statusRecordMerge(tPlainStatus& destination, const tStatus2& source);
bool statusRecordMerge(tStatus2& destination, const tPlainStatus& source);

inline void report(tPlainStatus& status, int32_t code, const char* path = __builtin_FILE(),
                   uint32_t line = __builtin_LINE())
{
    statusRecordSet(status, code, KV_COMPONENT, path, line);
}

// Runs a step that reports through a plain record for a caller that holds a tStatus2. Answers what the step answers.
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
