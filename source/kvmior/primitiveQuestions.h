// What a supervisor asks of the other primitives of its runtime. Those in its own process are supervisors, those of the
// driver's side are proxies, and both are taken here.
#pragma once

#include "kvaqxfu/tCaseInsensitiveWString.h"
#include "kvfwku/parameterBlocks.h"
#include "kvobxu/tObject.h"

namespace nKVMRX100
{

// A primitive that isn't there is missingObject.
void controlPrimitive(tObject* primitive, uint32_t code, nKVRTL100::iControlParameterBlock* in,
                      nKVRTL100::iControlParameterBlock* out, tStatus2&);
// Sends the codes one after the other, without blocks.
void tellPrimitive(tObject* primitive, std::initializer_list<uint32_t> codes, tStatus2&);

// The name of the engine with that index, as it stands in terminals. Kind 0 is that of the numbered engines. This and
// all the functions below answer what takes the place of a "?" in a terminal's name. The texts are constants, and empty
// after an error.
tWideView getInputTimingEngineName(uint16_t index, int32_t engineKind, tStatus2&);
tWideView getOutputTimingEngineName(uint16_t index, int32_t engineKind, tStatus2&);
// Which engine the device has given to the subsystem.
tWideView askInputTimingEngineName(tObject* subsystem, tStatus2&);
tWideView askOutputTimingEngineName(tObject* subsystem, tStatus2&);

// Each of these answers the number that the device has given to the primitive, as a digit.
tWideView askSyncPulseLine(tObject* generator, tStatus2&);
tWideView askTimeTriggerIndex(tObject* timeTrigger, tStatus2&);
tWideView askTimestampIndex(tObject* timestamp, tStatus2&);

}
