// The input ranges of a module as lists of numbers. Once they have begun, both functions send what they have, even
// after an error.
#pragma once

#include "kvmior/reflector/tQuestion.h"
#include "kvmiorlp/tKFPXScaledQuantity.h"

namespace nKVMRX100::reflector
{

// Sends the low and high end of each range in this unit that some channel may use for the usage type, as far as the
// front end reaches. Unipolar ranges come first, and narrow ones before wide ones.
bool buildAIRangeList(const tQuestion&, int16_t unit, uint8_t usageType);

// Sends one end of each range of the question's channel, in the module's order.
bool buildChannelRangeEnds(const tQuestion&, tKFPXScaledQuantity tKFPXScaledRange::*end);

}
