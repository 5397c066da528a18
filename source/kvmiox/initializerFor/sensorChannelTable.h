// What an analog input channel gets on top of its product's settings, because of the kind of input that it is: usage
// types, terminal configurations, couplings, cold junction and sensor.
#pragma once

#include "kvmiorlp/tChannelCaps.h"
#include "kvmiox/initializerFor/tInstaller.h"

namespace nKVMEX100
{

struct tSensorChannelRow
{
    // The lists match by address, not by content.
    const nKVMRX100::tTerminalConfigList* terminalConfigList;
    const nKVMRX100::tUsageTypeList* usageTypeList;
    nKVMRX100::tCJCSource cjcSource;
    uint32_t couplingSet;
    const char* sensorARIClassName;

    tInstaller installer;
};

std::span<const tSensorChannelRow> sensorChannelTable();

// A kind of input without a row gives productNotFound.
const tInstaller* findSensorChannelInstaller(const nKVMRX100::tChannelCaps&, tStatus2&);

}
