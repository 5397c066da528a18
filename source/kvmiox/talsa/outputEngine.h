// The rules of a chassis's output timing engines, which serve analog outputs and digital lines alike.
#pragma once

#include "kvmior/records/timingRecords.h"
#include "kvmiorlp/tProductDescriptor.h"
#include "kvmiox/attributeAccess.h"

namespace nKVMEX100
{

struct tExpertContext;

// The engines of a controller that the task may get, as a mask. The last engine can't put out single points.
uint32_t numberedOutputEngineMask(const tExpertContext&, bool singlePoint);
void refuseLastEngineForSinglePoint(const tU32Attribute& requestedEngine, tStatus2&,
                                    const char* path = __builtin_FILE(), uint32_t line = __builtin_LINE());
// For a setting that only one engine of a controller can serve: answers that engine, unless the user wants another.
template <class T>
uint32_t requireEngine(uint32_t engine, const tU32Attribute& requestedEngine, uint32_t settingID, T setting, tStatus2&,
                       const char* path = __builtin_FILE(), uint32_t line = __builtin_LINE());

// Names the engine in the record that claims it. If the chassis has none of that number, the record claims any.
void claimOutputEngine(nKVMRX100::tOutputTimingControllerSettings&, const tExpertContext&,
                       std::string_view resourceName, uint32_t engine, tStatus2&);

// Has the engine go on until it is stopped. Engines count their samples in loops, so these never end.
void countEndlessly(nKVMRX100::tOutputTimingControllerSettings::tTimingRecord&, const nKVMRX100::tLoopLimits&);
// Has the engine stop after these samples. All loops are full but the last, which takes the rest.
void countInLoops(nKVMRX100::tOutputTimingControllerSettings::tTimingRecord&, uint64_t samples,
                  const nKVMRX100::tLoopLimits&);

}
