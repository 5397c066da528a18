// The chassis in a task on its own counters, those of the timing chip. The chip's library does the work. Where the
// chassis keeps time, these experts add timestamps, triggers at a time, and what the task does when the chassis falls
// out of step.
#include "kvmiox/reportPlaces.h"
#include "kvmiox/talsa/tSyncMonitor.h"
#include "kvmiox/tmx5/ctr/tTMX5CounterTimingExpert.h"

using namespace nKVEXL200;
using namespace nKVTMX5X100;

namespace nKVMEX100
{
namespace
{

namespace id = attributes;

constexpr char sourceFile[] = "source\\kvmiox\\tmx5\\ctr\\tTMX5CounterDeviceExpert";

// Adds the attribute by which the user says what a loss of step means for the channel.
class tTMX5CounterChannelExpert final : public tCounterChannelExpert
{
public:
    using tCounterChannelExpert::tCounterChannelExpert;

    void initialize(const tCaseInsensitiveWString& name, iTaskFacade& task, iChannelExpert* parent,
                    tStatus2& status) override
    {
        _onSyncUnlock.owner = &task;
        tCounterChannelExpert::initialize(name, task, parent, status);
        // Nobody watches the synchronisation of another host's chassis.
        if (task.isRemoteHost(status)) _onSyncUnlock.setValueIfChanged(values::syncUnlockBehavior::ignore, status);
    }

    using tCounterChannelExpert::queryChannelAttributePtr;
    iAttribute* queryChannelAttributePtr(uint32_t attributeID, tStatus2& status) override
    {
        if (!status.isError() && attributeID == _onSyncUnlock.getID()) return &_onSyncUnlock;
        return tCounterChannelExpert::queryChannelAttributePtr(attributeID, status);
    }

    void exportChannelAttributes(iObjectWriter& out, tStatus2& status) override
    {
        tCounterChannelExpert::exportChannelAttributes(out, status);
        _onSyncUnlock.exportUserDesiredValue(out, status);
    }

private:
    tEnumAttribute _onSyncUnlock{id::syncUnlockBehavior};
};

// On a chassis that keeps no time, this does what its base does, and no more.
class tTMX5CounterDeviceExpert final : public tCounterDeviceExpert
{
public:
    static inline tClassKey<tTMX5CounterDeviceExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tCounterDeviceExpert>(this, key); }

    // The timing expert refers to the context, so it has to go first.
    ~tTMX5CounterDeviceExpert() override { _timing = nullptr; }

    void initialize(iTaskFacade&, nKVDVC100::IcfsObjectEZPtr configuration, tStatus2&) override;
    tObject* queryExpertInterface(const tClass&, tStatus2&) override;
    using tCounterDeviceExpert::queryDeviceAttributePtr;
    iAttribute* queryDeviceAttributePtr(uint32_t attributeID, tStatus2&) override;

    void analyzeTiming(tStatus2&) override;
    void compile(tStatus2&) override;
    void addStartControlOperations(tControlList&, tStatus2&) override;
    void addStopControlOperations(tControlList&, tStatus2&) override;

private:
    tProduct describeProduct() const override;
    std::unique_ptr<tCounterTimingExpert> allocateTimingExpert(tStatus2&) override;
    std::unique_ptr<tCounterChannelExpert> allocateChannelExpert(const tCounterChannelExpert::tParameters&,
                                                                 tStatus2&) override;

    bool keepsTime() const { return _context.isOpen() && _context.keepsTime(); }
    // The timing expert is of this class only on a chassis that keeps time, and exists once this expert is ready.
    tTMX5CounterTimingExpert& timeAwareTiming() { return static_cast<tTMX5CounterTimingExpert&>(*_timing); }
    iTimingExpert& timing() { return *_timing; }

    tExpertContext _context;
    tSyncMonitor _syncMonitor;
    std::array<tSyncUnlockAttributes, 2> _syncUnlock{{{id::inputSyncUnlocked, id::inputSyncUnlockedChannels},
                                                      {id::outputSyncUnlocked, id::outputSyncUnlockedChannels}}};
};

void tTMX5CounterDeviceExpert::initialize(iTaskFacade& task, nKVDVC100::IcfsObjectEZPtr configuration, tStatus2& status)
{
    if (_context.task) report(status, statuses::internalFault);
    _context.openChassis(task, configuration, status);
    for (tSyncUnlockAttributes& pair : _syncUnlock) pair.unlocked.owner = pair.channels.owner = &task;
    tCounterDeviceExpert::initialize(task, std::move(configuration), status);
    _syncMonitor.initialize(_context, nKVRTL100::tEnvironmentID::userMode(), noRuntimePrimitiveID, status);
}

auto tTMX5CounterDeviceExpert::describeProduct() const -> tProduct
{
    return {_context.product->timingChipCaps,
            keepsTime() ? "nKVMEX100::tTimeAwareChassisCounterRVIInitializer"
                        : "nKVMEX100::tVardoCounterRVIInitializer",
            "nKVMEX100::tTMX5FREQOUT_RVIInitializer"};
}

std::unique_ptr<tCounterTimingExpert> tTMX5CounterDeviceExpert::allocateTimingExpert(tStatus2& status)
{
    if (status.isError() || !keepsTime()) return tCounterDeviceExpert::allocateTimingExpert(status);
    return takeNew(new tTMX5CounterTimingExpert(_context), status);
}

std::unique_ptr<tCounterChannelExpert> tTMX5CounterDeviceExpert::allocateChannelExpert(
    const tCounterChannelExpert::tParameters& parameters, tStatus2& status)
{
    if (status.isError() || !keepsTime()) return tCounterDeviceExpert::allocateChannelExpert(parameters, status);
    return takeNew(new tTMX5CounterChannelExpert(parameters), status);
}

tObject* tTMX5CounterDeviceExpert::queryExpertInterface(const tClass& wanted, tStatus2& status)
{
    if (!status.isError() && keepsTime() && wanted == staticGetClass<iWaitForValidTimestamp>()) return _timing.get();
    return tCounterDeviceExpert::queryExpertInterface(wanted, status);
}

iAttribute* tTMX5CounterDeviceExpert::queryDeviceAttributePtr(uint32_t attributeID, tStatus2& status)
{
    for (tSyncUnlockAttributes& pair : _syncUnlock)
    {
        if (!pair.holds(attributeID)) continue;
        if (_timing) return _syncMonitor.queryUnlockAttribute(pair, attributeID, timing(), _channels, status);
        // There is no timing expert yet, so it is the installer that asks.
        if (status.isError() || !keepsTime()) return nullptr;
        return attributeID == pair.unlocked.getID() ? static_cast<iAttribute*>(&pair.unlocked) : &pair.channels;
    }
    return tCounterDeviceExpert::queryDeviceAttributePtr(attributeID, status);
}

void tTMX5CounterDeviceExpert::analyzeTiming(tStatus2& status)
{
    tCounterDeviceExpert::analyzeTiming(status);
    withPlaces(status, sourceFile, {{statuses::conflictingSettings, 193}}, [&] {
        _syncMonitor.verify(timing(), {values::sampleTimingType::onDemand, values::sampleTimingType::implicit},
                            _channels, status);
    });
}

void tTMX5CounterDeviceExpert::compile(tStatus2& status)
{
    if (keepsTime() && !_context.simulated && _channels.empty())
        report(status, statuses::internalFault, sourceFile, 227);
    tCounterDeviceExpert::compile(status);
    if (status.isError() || !keepsTime()) return;

    // Each counter is a primitive of its own. The first one hears of the loss for all.
    _syncMonitor.setEngine(_channels.front()->getPrimitiveID());
    withPlaces(status, sourceFile, {{statuses::notSupported, 260}}, [&] {
        _syncMonitor.compile(_syncUnlock[0], timing(), timeAwareTiming().timeSynchronisation(), _channels, status);
    });
}

void tTMX5CounterDeviceExpert::addStartControlOperations(tControlList& list, tStatus2& status)
{
    tCounterDeviceExpert::addStartControlOperations(list, status);
    if (status.isError() || !keepsTime()) return;
    // A trigger at a time is armed only now, so that it can't fire before the counter is ready.
    timeAwareTiming().addStartOfTimeTriggers(list, status);
    _syncMonitor.addControlOperations(tStep::start, list, status);
}

void tTMX5CounterDeviceExpert::addStopControlOperations(tControlList& list, tStatus2& status)
{
    _syncMonitor.addControlOperations(tStep::stop, list, status);
    tCounterDeviceExpert::addStopControlOperations(list, status);
}

const tRegistration<tTMX5CounterDeviceExpert> registration{"nKVMEX100::tTMX5CounterDeviceExpert"};

}
}
