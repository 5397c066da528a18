// Chassis that share a timescale start together. One coordinator picks the time, and tells the driver in the ticks of
// each chassis's clock. The other tells the driver of the sync pulse, which has to come before.
#include "kvfwku/parameterBlocks.h"
#include "kvkiwano/numbers.h"
#include "kvmior/primitiveQuestions.h"
#include "kvmior/records/syncRecords.h"
#include "kvmior/tSupervisor.h"
#include "kvnws/tSyncDomainCoordinator.h"
#include "kvobxu/tClass.h"
#include "numbers/controls.h"

#include <ratio>

using namespace controls::supervisor;

namespace nKVMRX100
{
namespace
{

constexpr char sourceFile[] = "source\\kvmior\\tUserModeTimeTriggerCoordinatorSupervisor";

// When an event is due on one chassis.
struct tTickTarget
{
    // A tick lasts tickNumerator / tickDenominator nanoseconds.
    uint32_t tickNumerator;
    uint32_t tickDenominator;
    uint64_t ticks;
};

// Answers the ticks that a time takes. The sum is made of doubles and in this order, because other chassis compute the
// same.
uint64_t ticksOf(uint64_t seconds, uint32_t nanoseconds, const tTickTarget& clock)
{
    const double a = clock.tickNumerator, b = clock.tickDenominator;
    const auto whole = [](double ticks) { return nKVMEX100::clampedCast<uint64_t>(std::round(ticks)); };
    return whole(static_cast<double>(seconds) * 1e9 * b / a) + whole(std::ceil(b * nanoseconds / a));
}

// What both coordinators share: they send their targets whenever these are new.
template <class Record> class tCoordinator : public tSupervisor<Record>
{
public:
    tCoordinator()
        : tSupervisor<Record>({.codes = {commit, prepareStart}, .sourceFile = sourceFile, .refusalLine = 204})
    {}

protected:
    using tBlock = nKVRTL100::iControlParameterBlock;

    // Answers whether the control code needs other targets than those that were sent last, and writes them.
    virtual bool _renewTargets(uint32_t code, tStatus2&) = 0;

    void _onBind(nKVRTL100::iDriverProxyProvider& provider, tStatus2& status) override
    {
        _driver = provider.getDriverProxy(this->_settings().driverID, status);
    }
    void _onUnbind(tStatus2&) override { _driver = nullptr; }

    bool _onControl(uint32_t code, tBlock*, tBlock*, tStatus2& status) override
    {
        if (!_driver) report(status, statuses::missingObject, sourceFile, 175);
        if (status.isError() || (code != commit && code != prepareStart)) return false;
        if (_renewTargets(code, status)) sendTickTargets(status);
        return true;
    }

    tVector<tTickTarget> _targets;

private:
    void sendTickTargets(tStatus2& status)
    {
        if (!checkAllocation(_targets, status)) return;
        nKVRTL100::tFixedSizeControlParameterBlock block(4 + 16 * _targets.size(), status);
        block.writeU32(static_cast<uint32_t>(_targets.size()), status);
        for (const tTickTarget& target : _targets)
        {
            block.writeU32(target.tickNumerator, status);
            block.writeU32(target.tickDenominator, status);
            block.writeU64(target.ticks, status);
        }
        controlPrimitive(_driver, controls::primitive::sendTickTargets, &block, nullptr, status);
    }

    tObject* _driver = nullptr;
};

// Picks the time: as long from now as the record says.
class tTriggerCoordinator final : public tCoordinator<tUserModeTimeTriggerCoordinatorSettings>
{
public:
    static inline tClassKey<tTriggerCoordinator> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iPrimitiveSupervisor>(this, key); }

    const tVector<tTickTarget>& targets() const { return _targets; }
    // Whether the last control code has brought a new time.
    bool hasNewTargets() const { return _hasNewTargets; }

private:
    // A commit already picks a time, and a first start that follows promptly uses it. A later one would leave the
    // chassis too little of the record's delay to get ready, or none, so it gets a new time. So does each further
    // start.
    bool _renewTargets(uint32_t code, tStatus2& status) override
    {
        constexpr uint64_t promptly = std::nano::den;
        const auto& record = _settings();
        tTimescaleTime now;
        nKVMEX100::tSyncDomainCoordinator::getTimescaleTime(now, record.timescale, status);
        const auto seconds = static_cast<uint64_t>(now.seconds);
        const uint64_t nanoseconds = seconds * std::nano::den + now.nanoseconds;
        // A clock that was put back gives a large difference too.
        _hasNewTargets = code == commit || nanoseconds - _committedAt > promptly;
        _committedAt = code == commit ? nanoseconds : 0;
        if (status.isError() || !_hasNewTargets) return false;

        _targets.clear();
        for (size_t i = 0; i < std::min(record.tickNumerators.size(), record.tickDenominators.size()); ++i)
        {
            tTickTarget target{record.tickNumerators[i], record.tickDenominators[i], 0};
            target.ticks = ticksOf(seconds + record.seconds, now.nanoseconds + record.nanoseconds, target);
            _targets.append(target);
        }
        return true;
    }

    // In nanoseconds of the timescale. 0 once a start has used the commit's time.
    uint64_t _committedAt = 0;
    bool _hasNewTargets = false;
};

// Takes the targets of the other coordinator, less the lead that the sync pulse needs. So the other one has to be told
// each code first.
class tSyncPulseCoordinator final : public tCoordinator<tUserModeTimeSyncPulseCoordinatorSettings>
{
public:
    static inline tClassKey<tSyncPulseCoordinator> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iPrimitiveSupervisor>(this, key); }

private:
    void _onBind(iDriverProxyProvider& provider, tStatus2& status) override
    {
        _trigger = castTo<tTriggerCoordinator>(
            provider.getPrimitiveSupervisor(_settings().triggerCoordinatorID, status), status);
        tCoordinator::_onBind(provider, status);
    }

    bool _renewTargets(uint32_t, tStatus2&) override
    {
        if (!_trigger->hasNewTargets()) return false;
        _targets = _trigger->targets();
        for (tTickTarget& target : _targets)
            target.ticks -= ticksOf(_settings().seconds, _settings().nanoseconds, target);
        return true;
    }

    const tTriggerCoordinator* _trigger = nullptr;
};

const tRegistration<tTriggerCoordinator> trigger{"nKVMRX100::tUserModeTimeTriggerCoordinatorSupervisor"};
const tRegistration<tSyncPulseCoordinator> syncPulse{"nKVMRX100::tUserModeTimeSyncPulseCoordinatorSupervisor"};

}
}
