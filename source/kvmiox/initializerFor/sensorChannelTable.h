// What an analog input channel gets on top of its product's settings. One module may have several kinds of input, so
// these settings go by the kind: usage types, terminal configurations, couplings, cold junction and sensor.
#pragma once

#include "kvmiorlp/tChannelCaps.h"
#include "kvmiox/initializerFor/tInstaller.h"

namespace nKVMEX100
{

// One kind of input: the facts by which it is recognised, and the settings that it gets.
struct tSensorChannelRow
{
    // These two are compared by their addresses: the channels of a kind all point to the same lists.
    const nKVMRX100::tTerminalConfigList* terminalConfigList;
    const nKVMRX100::tUsageTypeList* usageTypeList;
    nKVMRX100::tCJCSource cjcSource;
    uint32_t couplingSet;
    const char* sensorARIClassName;

    tInstaller installer;
};

std::span<const tSensorChannelRow> sensorChannelTable();

// Finds the installer for a channel of a module. For a kind of input without a row it reports productNotFound.
const tInstaller* findSensorChannelInstaller(const nKVMRX100::tChannelCaps&, tStatus2&);

}
