// The timing caps of a task as the text that the framework's multi-task synchronisation reads, one writer for each
// timing model. After a failure the string is as it was.
#pragma once

#include "kvmiox/talsa/ai/tTaskTimingCaps.h"

namespace nKVMEX100
{

void writeRangeDivisorCapsJSON(std::span<const tRangeDivisorTimebase>, tCaseInsensitiveWString& json, tPlainStatus&);
void writeDiscreteDivisorCapsJSON(std::span<const tDiscreteDivisorTimebase>, tCaseInsensitiveWString& json,
                                  tPlainStatus&);
void writeSingleRefClkCapsJSON(std::span<const tRangeDivisorSingleRefClkTimebase>, tCaseInsensitiveWString& json,
                               tPlainStatus&);

}
