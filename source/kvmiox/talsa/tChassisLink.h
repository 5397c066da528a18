// The records by which every task keeps in touch with its chassis: it hears when the chassis is reset, and brings a
// lost network connection back. Neither takes a control operation.
#pragma once

#include "kvchcu/chassisControlRecords.h"
#include "kvcnru/tConnectionReestablishingSettings.h"
#include "kvmiox/tSettingsManager.h"

namespace nKVMEX100
{

struct tExpertContext;

class tChassisLink
{
public:
    void initialize(const tExpertContext&, tStatus2&);
    void commit(tStatus2&);

private:
    tSettingsManager<nKVCNR100::tConnectionReestablishingSettings> _connection;
    tSettingsManager<nKVCHC100::tChassisDeviceResetSentinelSettings> _resetSentinel;
    bool _overNetwork = false;
};

}
