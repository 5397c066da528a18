// Lets one terminal serve twice. A module with a timer of its own has a single input for both the sync pulse and the
// trigger. While the task is committed, the input hears the sync pulse, and while the task runs, it hears the trigger.
// Between the two, and before it is given up, it is tied to the software source, so that it hears nothing.
#include "kvmior/primitiveQuestions.h"
#include "kvmior/records/tRouteSpecifierProxy.h"
#include "kvmior/records/timingEngineNames.h"
#include "kvmior/records/userSideRecords.h"
#include "kvmior/tPrivateRuntime.h"
#include "kvmior/tSupervisor.h"
#include "numbers/controls.h"

namespace nKVMRX100
{
namespace
{

using namespace controls::supervisor;
using timingEngineNames::wildcard;

class tSyncPulseAndTriggerRoutingSupervisor final : public tSupervisor<tSyncPulseAndTriggerRoutingSettings>
{
public:
    static inline tClassKey<tSyncPulseAndTriggerRoutingSupervisor> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iPrimitiveSupervisor>(this, key); }

    tSyncPulseAndTriggerRoutingSupervisor()
        : tSupervisor({.codes = {commit, prepareStart, start, stop, finishStop, uncommit},
                       .goesDownUnderError = true,
                       .sourceFile = "source\\kvmior\\talsa\\kmod\\tSyncPulseAndTriggerRoutingSupervisor",
                       .refusalLine = 499}),
          _private(_constructionStatus())
    {}

private:
    // One of the sources of the terminal, with what takes its route down while it stands.
    struct tFeed
    {
        tSharedRoute route;
        std::optional<nKVRTL100::tControlOperation> uncommit{};
    };

    void _onSettings(tStatus2& status) override
    {
        _fromSyncPulse = feedFrom(_settings().committedSource, status);
        _fromTrigger = feedFrom(_settings().runningSource, status);
        _fromSoftware = feedFrom(u"Software", status);
    }

    void _onBind(iDriverProxyProvider& provider, tStatus2& status) override
    {
        _generator = provider.getDriverProxy(_settings().generatorID, status);
        _subsystem = provider.getDriverProxy(_settings().subsystemID, status);
        _timer = provider.getDriverProxy(_settings().timerID, status);
    }

    void _onUnbind(tStatus2&) override { _generator = _subsystem = _timer = nullptr; }

    void _onConfigure(tStatus2& status) override
    {
        _syncPulseLine = askSyncPulseLine(_generator, status);
        _engineName = askInputTimingEngineName(_subsystem, status);
    }

    void _onUnconfigure(tStatus2&) override { _syncPulseLine = _engineName = wildcard; }

    // The driver's side gives the numbers without a name their meaning.
    bool _onControl(uint32_t code, iControlParameterBlock*, iControlParameterBlock*, tStatus2& status) override
    {
        switch (code)
        {
        case commit:
            prepareTimer(status);
            awaitSyncPulse(status);
            return true;
        case start:
            tellPrimitive(_subsystem, {4108, 4109, 4110, 4111}, status);
            remove(_fromSyncPulse, status);
            place(_fromTrigger, _engineName, status);
            return true;
        case stop:
            remove(_fromTrigger, status);
            place(_fromSoftware, {}, status);
            return true;
        case finishStop:
            remove(_fromSoftware, status);
            awaitSyncPulse(status);
            return true;
        case uncommit:
            if (!_isResetting()) tellPrimitive(_subsystem, {4109, 4110, 4111}, status);
            remove(_fromSyncPulse, status);
            place(_fromSoftware, {}, status);
            remove(_fromSoftware, status);
            return true;
        }
        return false;
    }

    tFeed feedFrom(tWideView source, tStatus2& status) const
    {
        const tSharedRoute route = tSharedRoute::create(status);
        if (!route) return {};
        route->defaultDevice.set(_settings().device);
        route->setSource(source, status);
        route->setDestination(_settings().destination, status);
        route->options.signalModifiers.set(0);
        return status.isError() ? tFeed() : tFeed{route};
    }

    // Sets the timer up for a task. What each code does is known only on the driver's side.
    void prepareTimer(tStatus2& status)
    {
        constexpr struct
        {
            uint32_t code;
            uint8_t value;
            size_t bytes;
        } steps[] = {{750, 1, 4}, {740, 0, 1}, {743, 0, 0}, {749, 1, 4}, {748, 0, 4}, {747, 0, 0}};
        for (const auto& step : steps)
        {
            uint8_t littleEndian[4] = {step.value};
            nKVRTL100::tFixedSizeControlParameterBlock in(littleEndian, step.bytes, status);
            controlPrimitive(_timer, step.code, step.bytes != 0 ? &in : nullptr, nullptr, status);
        }
    }

    // Connects the sync pulse, has the subsystem wait for it, and then sends it. In this order no pulse gets lost.
    void awaitSyncPulse(tStatus2& status)
    {
        place(_fromSyncPulse, _syncPulseLine, status);
        if (_isResetting()) return;
        tellPrimitive(_subsystem, {4107, controls::primitive::armAISubsystem}, status);
        if (_settings().sendsSyncPulse) tellPrimitive(_generator, {451}, status);
    }

    bool check(const tFeed& feed, tStatus2& status) const
    {
        if (!feed.route) report(status, statuses::missingObject);
        return _private.check(status);
    }

    // Makes the route of a feed, with the text in place of the "?" of its source.
    void place(tFeed& feed, tWideView inSource, tStatus2& status)
    {
        if (!check(feed, status)) return;
        feed.route->restoreWildcardTerminals(status);
        feed.route->resolveWildcardTerminals(inSource, {}, status);
        const tRouteOperations operations = feed.route->compileRoute(_private.manager(), status);
        feed.uncommit = operations.uncommit;
        _private.bringUp(status);
        if (status.isError() || !operations.commit) return;
        _private.runtime().control(*operations.commit, nullptr, nullptr, status);
        if (status.isError()) _private.takeDown(status);
    }

    // Takes down the route of a feed. Each step has a status of its own, so that one failure doesn't leave the rest
    // standing.
    void remove(tFeed& feed, tStatus2& status)
    {
        if (!check(feed, status)) return;
        if (const auto operation = std::exchange(feed.uncommit, {}))
            withOwnStatus(status,
                          [&](tStatus2& own) { _private.runtime().control(*operation, nullptr, nullptr, own); });
        _private.takeDown(status);
        withOwnStatus(status, [&](tStatus2& own) { feed.route->releaseRoute(own); });
        withOwnStatus(status, [&](tStatus2& own) { _private.applyChanges(own); });
    }

    tPrivateRuntime _private;
    tFeed _fromSyncPulse;
    tFeed _fromTrigger;
    tFeed _fromSoftware;
    tObject* _generator = nullptr;
    tObject* _subsystem = nullptr;
    tObject* _timer = nullptr;
    tWideView _syncPulseLine = wildcard;
    tWideView _engineName = wildcard;
};

const tRegistration<tSyncPulseAndTriggerRoutingSupervisor> registration{
    tSyncPulseAndTriggerRoutingSettings::supervisorName};

}
}
