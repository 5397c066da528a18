// The records by which every task keeps in touch with its chassis: it hears when the chassis is reset, and brings a
// lost network connection back. Neither takes a control operation.
#pragma once

#include "kvchcu/chassisControlRecords.h"
#include "kvcnru/tConnectionReestablishingSettings.h"
#include "kvmior/records/tSettingsManager.h"

namespace nKVMEX100
{

struct tExpertContext;

// Has the task hear when the chassis is reset.
struct tResetSentinel : tSettingsManager<nKVCHC100::tChassisDeviceResetSentinelSettings>
{
    void initialize(const tExpertContext&, tStatus2&);
};

// Brings a lost connection back. Only a task on a network chassis gets its record.
class tConnectionKeeper
{
public:
    void initialize(const tExpertContext&, tStatus2&);
    void commit(tStatus2&);

private:
    tSettingsManager<nKVCNR100::tConnectionReestablishingSettings> _record;
    bool _overNetwork = false;
};

// The reset sentinel and the connection keeper, for the tasks that hand both over together.
class tChassisLink
{
public:
    void initialize(const tExpertContext&, tStatus2&);
    void commit(tStatus2&);

private:
    tConnectionKeeper _connection;
    tResetSentinel _resetSentinel;
};

}
