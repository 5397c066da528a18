#include "sim/deviceGuards.h"

#include "kvchcu/chassisControlRecords.h"
#include "kvcnru/tConnectionReestablishingSettings.h"
#include "kvdiagu/tReport.h"

namespace nSimulation
{

PLATFORM_CLASS_KEY(tDeviceGuard);

namespace
{

// The state of a device: how often it was reset.
struct tResets : iState
{
    void deviceWasReset() override { ++count; }

    uint32_t count = 0;
};

template <class Record> tDevice* deviceOf(const tDeviceGuard& guard)
{
    const auto* record = castTo<Record>(guard.getSettings());
    tSimulation* simulation = tSimulation::inUse();
    return record && simulation ? simulation->findDevice(record->device) : nullptr;
}

void reportLoss(const tDevice* device, tStatus2& status)
{
    report(status, statuses::connectionLost50405).item(reportItem::deviceGUID, device ? device->guid : tGUID());
}

// Notices a reset of the chassis by comparing the counts. What happened before the task had the chassis doesn't matter.
class tResetSentinel final : public tDeviceGuard
{
public:
    static inline tClassKey<tResetSentinel> ___classID;

    tResetSentinel() : tDeviceGuard(nKVCHC100::kChassisDeviceResetSentinelSupervisorClassName) {}

    void setSettings(const nKVRTL100::iPrimitiveSettings* record, tStatus2& status) override
    {
        tDeviceGuard::setSettings(record, status);
        _resetsBefore = countResets();
    }
    void unbind(tStatus2&) override { _resetsBefore = countResets(); }
    void checkDevice(tStatus2& status) const override
    {
        if (countResets() != _resetsBefore) reportLoss(watched(), status);
    }

private:
    tDevice* watched() const { return deviceOf<nKVCHC100::tChassisDeviceResetSentinelSettings>(*this); }
    uint32_t countResets() const
    {
        if (!tSimulation::inUse()) return _resetsBefore;
        const auto guard = tSimulation::inUse()->lock();
        return watched() ? watched()->states.get<tResets>().count : _resetsBefore;
    }

    uint32_t _resetsBefore = 0;
};

// Notices that the network has lost the chassis.
class tConnectionGuard final : public tDeviceGuard
{
public:
    static inline tClassKey<tConnectionGuard> ___classID;

    tConnectionGuard() : tDeviceGuard(className) {}

    void checkDevice(tStatus2& status) const override
    {
        const tDevice* device = deviceOf<nKVCNR100::tConnectionReestablishingSettings>(*this);
        if (!device || tSimulation::inUse()->hasVanished(device->name)) reportLoss(device, status);
    }

    static constexpr char className[] = "nKVCNR100::tConnectionReestablishingSupervisor";
};

const tRegistration<tResetSentinel> sentinel{nKVCHC100::kChassisDeviceResetSentinelSupervisorClassName};
const tRegistration<tConnectionGuard> connection{tConnectionGuard::className};

}
}
