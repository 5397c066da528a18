// The terminal configurations and the usage types that a channel offers: how it can be wired, and what it can measure.
//
// Each list is one object that all channels with these abilities share. Some code tells lists apart by their address,
// so refer to a list and never copy it.
#pragma once

#include "kvmiorlp/tShortList.h"

namespace nKVMRX100
{

// A list of positions in `terminalConfigurationAt`, not of attribute values.
using tTerminalConfigList = tShortList<uint8_t, 4>;
// A list of positions in `measurementTypes`, not of attribute values.
using tUsageTypeList = tShortList<uint8_t, 20>;

// The positions of terminal configurations that code refers to.
namespace terminalPosition
{
inline constexpr uint8_t differential = 0;
inline constexpr uint8_t differential2 = 1;
inline constexpr uint8_t referenced = 2;
inline constexpr uint8_t nonReferenced = 3;
inline constexpr uint8_t none = 4;
}

// The positions of usage types that code refers to.
namespace usagePosition
{
inline constexpr uint8_t current = 0;
inline constexpr uint8_t resistance = 2;
inline constexpr uint8_t strain = 3;
inline constexpr uint8_t builtInSensor = 4;
inline constexpr uint8_t rtd = 5;
inline constexpr uint8_t thermocouple = 7;
inline constexpr uint8_t voltage = 8;
inline constexpr uint8_t voltageWithExcitation = 10;
inline constexpr uint8_t bridge = 18;
inline constexpr uint8_t currentOutput = 20;
inline constexpr uint8_t voltageOutput = 21;
}

namespace terminalConfigLists
{
namespace at = terminalPosition;
inline constexpr tTerminalConfigList differential{at::differential};
inline constexpr tTerminalConfigList differential2{at::differential2};
inline constexpr tTerminalConfigList referenced{at::referenced};
inline constexpr tTerminalConfigList nonReferenced{at::nonReferenced};
inline constexpr tTerminalConfigList none{at::none};
inline constexpr tTerminalConfigList differentialOrReferenced{at::differential, at::referenced};
inline constexpr tTerminalConfigList referencedOrDifferential{at::referenced, at::differential};
inline constexpr tTerminalConfigList differentialOrSingleEnded{at::differential, at::nonReferenced, at::referenced};
inline constexpr tTerminalConfigList singleEnded{at::nonReferenced, at::referenced};
}

namespace usageTypeLists
{
inline constexpr tUsageTypeList general{0, 2, 3, 4, 5, 6, 7, 8, 10};
inline constexpr tUsageTypeList dynamicUniversal{12, 18, 0, 14, 15, 16, 2, 11, 3, 4, 5, 6, 7, 17, 19, 8, 10};
inline constexpr tUsageTypeList bridge{3, 10, 14, 16, 17, 18};
inline constexpr tUsageTypeList current{0};
inline constexpr tUsageTypeList internalVoltage{8, 4};
inline constexpr tUsageTypeList power{44};
inline constexpr tUsageTypeList resistance{2, 5};
inline constexpr tUsageTypeList universal{0, 2, 3, 4, 5, 7, 8, 10, 14, 16, 17, 18};
inline constexpr tUsageTypeList soundAndVibration{8, 11, 12, 13, 15, 19};
inline constexpr tUsageTypeList coldJunction{4, 6, 8};

inline constexpr tUsageTypeList currentOutput{20};
inline constexpr tUsageTypeList voltageOutput{21};
inline constexpr tUsageTypeList digitalInput{42};
inline constexpr tUsageTypeList digitalOutput{43};
inline constexpr tUsageTypeList digitalInputOrOutput{42, 43};
}

}
