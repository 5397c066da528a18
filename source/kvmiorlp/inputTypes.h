// The kinds of analog input that occur in the products. The catalogue makes a channel's record from one of these, a
// name and an index.
#pragma once

#include "kvmiorlp/tChannelCaps.h"
#include "numbers/others.h"

namespace nKVMRX100::inputTypes
{

namespace terminals = terminalConfigLists;
namespace usages = usageTypeLists;

// Describes an input by how it can be wired and what it can measure. An input with a sensor of its own names the class
// that installs the ranges of that sensor.
constexpr tChannelCaps input(const tTerminalConfigList& terminalConfigs, const tUsageTypeList& usageTypes,
                             const char* sensorARIClassName = "", const tCJCSource* cjcSource = nullptr)
{
    return {.kind = channelCapsKind::analogInput,
            .terminalConfigList = &terminalConfigs,
            .usageTypeList = &usageTypes,
            .deviceExpert = "nKVMEX100::tKMODCartridgeAIDeviceExpert",
            .cjcSource = cjcSource,
            .sensorARIClassName = sensorARIClassName};
}

// The same input with a choice of couplings.
constexpr tChannelCaps coupled(uint8_t couplingSet, tChannelCaps type)
{
    type.couplingSet = couplingSet;
    return type;
}

// The module has one cold junction for all of its thermocouples.
inline constexpr tCJCSource commonCJC{.suffix = u"_cjtemp"};
// The module has a cold junction for each input, measured by a channel of its own.
inline constexpr tCJCSource cjc0{.suffix = u"_cjtemp0"};
inline constexpr tCJCSource cjc1{.suffix = u"_cjtemp1"};
inline constexpr tCJCSource cjc2{.suffix = u"_cjtemp2"};
inline constexpr tCJCSource cjc3{.suffix = u"_cjtemp3"};
// The channel is itself the sensor of a cold junction.
inline constexpr tCJCSource coldJunctionSensor{.kind = cjcKind::coldJunctionSensor};
// The channel is itself the sensor of the module's own temperature.
inline constexpr tCJCSource boardSensor{.kind = cjcKind::boardSensor};

// The channel of a chassis that carries a module's channel.
inline constexpr tChannelCaps chassisSide{.kind = channelCapsKind::analogInput,
                                          .terminalConfigList = &terminals::none,
                                          .usageTypeList = &usages::general,
                                          .deviceExpert = "nKVMEX100::tKMODChassisAIDeviceExpert"};

// Voltage
inline constexpr auto differential = input(terminals::differential, usages::general);
inline constexpr auto differentialACOrDC = coupled(couplings::ac | couplings::dc, differential);
inline constexpr auto referenced = input(terminals::referenced, usages::general);
inline constexpr auto nonReferenced = input(terminals::nonReferenced, usages::general);
inline constexpr auto singleEnded = input(terminals::singleEnded, usages::general);
inline constexpr auto differentialOrReferenced = input(terminals::differentialOrReferenced, usages::general);
inline constexpr auto differentialOrSingleEnded = input(terminals::differentialOrSingleEnded, usages::general);
inline constexpr auto internalDifferential = input(terminals::differential, usages::internalVoltage);
inline constexpr auto internalReferenced = input(terminals::referenced, usages::internalVoltage);

// Current and power
inline constexpr auto q144Current =
    input(terminals::referenced, usages::current, "nKVMEX100::nKFPXQ144CurrentSensor::tSensorChannelARI");
inline constexpr auto q147Current =
    input(terminals::referenced, usages::current, "nKVMEX100::nKFPXQ147CurrentSensor::tSensorChannelARI");
inline constexpr auto q187Current =
    input(terminals::referenced, usages::current, "nKVMEX100::nKFPXQ187CurrentSensor::tSensorChannelARI");
inline constexpr auto q167Current =
    input(terminals::differential, usages::current, "nKVMEX100::nKFPXQ167CurrentSensor::tSensorChannelARI");
inline constexpr auto alternatingCurrent = coupled(couplings::ac, q167Current);
inline constexpr auto power = input(terminals::differential, usages::power);

// Resistance, bridges, sound and vibration
inline constexpr auto differentialResistance = input(terminals::differential, usages::resistance);
inline constexpr auto referencedResistance = input(terminals::referencedOrDifferential, usages::resistance);
inline constexpr auto q175Bridge =
    input(terminals::differential, usages::bridge, "nKVMEX100::nKFPXQ175_Q176NormalSensor::tSensorChannelARI");
inline constexpr auto q177Bridge =
    coupled(couplings::dc | couplings::ground,
            input(terminals::differential, usages::bridge, "nKVMEX100::nKFPXQ177NormalSensor::tSensorChannelARI"));
inline constexpr auto soundAndVibration =
    coupled(couplings::ac | couplings::dc, input(terminals::differential2, usages::soundAndVibration));

// Temperature
inline constexpr auto thermocouple = input(terminals::differential, usages::general, "", &commonCJC);
inline constexpr auto coldJunction = input(terminals::referenced, usages::coldJunction, "", &commonCJC);
inline constexpr auto q150ColdJunction =
    input(terminals::referenced, usages::coldJunction, "nKVMEX100::nKFPXQ150CJTempSensor::tSensorChannelARI",
          &coldJunctionSensor);
inline constexpr auto q151ColdJunction =
    input(terminals::referenced, usages::coldJunction, "nKVMEX100::nKFPXQ151CJTempSensor::tSensorChannelARI",
          &coldJunctionSensor);
inline constexpr auto q153ColdJunction =
    input(terminals::referenced, usages::coldJunction, "nKVMEX100::nKFPXQ153CJTempSensor::tSensorChannelARI",
          &coldJunctionSensor);
inline constexpr auto q159ColdJunction =
    input(terminals::referenced, usages::coldJunction, "nKVMEX100::nKFPXQ159CJTempSensor::tSensorChannelARI",
          &coldJunctionSensor);
inline constexpr auto boardTemperature =
    input(terminals::referenced, usages::internalVoltage, "nKVMEX100::nICTempSensor::tSensorChannelARI", &boardSensor);

// Universal
inline constexpr auto q158Universal =
    coupled(couplings::ac | couplings::dc, input(terminals::differential, usages::dynamicUniversal,
                                                 "nKVMEX100::nKFPXQ158NormalSensor::tSensorChannelARI"));
inline constexpr const char* q159Sensor = "nKVMEX100::nKFPXQ159NormalSensor::tSensorChannelARI";
inline constexpr auto q159Universal0 = input(terminals::differential, usages::universal, q159Sensor, &cjc0);
inline constexpr auto q159Universal1 = input(terminals::differential, usages::universal, q159Sensor, &cjc1);
inline constexpr auto q159Universal2 = input(terminals::differential, usages::universal, q159Sensor, &cjc2);
inline constexpr auto q159Universal3 = input(terminals::differential, usages::universal, q159Sensor, &cjc3);

}
