// Digital modules: plain ones, those that report the state of their outputs, and one whose lines have settings.
#pragma once

#include "kvmiox/initializerFor/notation.h"

namespace nKVMEX100::sheets
{

inline constexpr tLines moduleDIODevice{u32(id::slotNumber, 0), u32(id::dioImmediatePrimitiveID, unassigned)};
inline constexpr tLines moduleDIODeviceWithList{textList(id::outputStatus2Channels), moduleDIODevice};
inline constexpr tLines moduleDIODeviceExtended{u32(id::dioModuleStatus, 0), moduleDIODeviceWithList};

inline constexpr tLines moduleDIOChannel{
    u32(id::doModuleValueEnable, 0),
    f64(id::doModuleValue, 20e-6, between(20e-6, 0.00255)),
    f64(id::doLinePeriod, 0, between(0, 5.1)),
};

}
