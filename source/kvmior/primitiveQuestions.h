// What a supervisor asks of the other primitives of its runtime, which it knows by their proxies or their supervisors.
#pragma once

#include "kvaqxfu/tCaseInsensitiveWString.h"
#include "kvfwku/parameterBlocks.h"
#include "kvobxu/tObject.h"

namespace nKVMRX100
{

// One that isn't there is missingObject.
void controlPrimitive(tObject* primitive, uint32_t code, nKVRTL100::iControlParameterBlock* in,
                      nKVRTL100::iControlParameterBlock* out, tStatus2&);
// One after the other, without blocks.
void tellPrimitive(tObject* primitive, std::initializer_list<uint32_t> codes, tStatus2&);

// The rest answer what stands for "?" in the names of terminals. The texts are constants, and empty after an error.

// Of the kinds in a driver's answer, 0 is that of the numbered engines.
tWideView getInputTimingEngineName(uint16_t index, int32_t engineKind, tStatus2&);
tWideView getOutputTimingEngineName(uint16_t index, int32_t engineKind, tStatus2&);
tWideView askInputTimingEngineName(tObject* subsystem, tStatus2&);
tWideView askOutputTimingEngineName(tObject* subsystem, tStatus2&);

// The number that the primitive was given, as a digit.
tWideView askSyncPulseLine(tObject* generator, tStatus2&);
tWideView askTimeTriggerIndex(tObject* timeTrigger, tStatus2&);
tWideView askTimestampIndex(tObject* timestamp, tStatus2&);

}
