// Completes the routes whose terminals have a "?" in their names. Experts name this supervisor in a task whose timing
// engine or sync-pulse line the device picks only when the task is reserved. At configure the supervisor asks which it
// is, and compiles the routes into a runtime of its own. Its commit makes the routes, and its uncommit takes them down.
#include "kvmior/primitiveQuestions.h"
#include "kvmior/records/moduleRecords.h"
#include "kvmior/records/resourceNames.h"
#include "kvmior/records/tDeferredRoutingSettings.h"
#include "kvmior/records/tSettingsManager.h"
#include "kvmior/tPrivateRuntime.h"
#include "kvmior/tSupervisor.h"
#include "numbers/controls.h"

namespace nKVMRX100
{
namespace
{

// Leaves it to a derived class to find the names that take the place of the "?".
class tDeferredRoutingSupervisor : public tSupervisor<tDeferredRoutingSettings>
{
public:
    static inline tClassKey<tDeferredRoutingSupervisor> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iPrimitiveSupervisor>(this, key); }

    tDeferredRoutingSupervisor()
        : tSupervisor({.sourceFile = "source\\kvmior\\tDeferredRoutingSupervisor", .refusalLine = 364}),
          _private(_constructionStatus())
    {}

    // The routes belong to their experts too, and the task's next runtime will compile them again.
    ~tDeferredRoutingSupervisor() override
    {
        for (const tPlacedRoute& placed : _placed) placed.route->leave(_private.manager());
    }

    void initialize(const nKVRTL100::iPrimitiveSettings* settings, void* context, tStatus2& status) override
    {
        tSupervisor::initialize(settings, context, status);
        if (!_settings().devices.empty() && _private.check(status)) watchForRemovals(status);
    }

protected:
    virtual tWideView _getSourceName(tObject* primitive, tStatus2&) = 0;
    virtual tWideView _getDestinationName(tObject* primitive, tStatus2&) = 0;

private:
    using tRemovalManager = tSettingsManager<tKMODCartridgeRemovalSettings>;

    // What takes the place of the "?" in sources and in destinations.
    struct tNames
    {
        bool operator==(const tNames&) const = default;

        tWideView source;
        tWideView destination;
    };

    // A route that was compiled, with the operations that make it and take it down.
    struct tPlacedRoute
    {
        tSharedRoute route;
        tRouteOperations operations{};
    };

    void _onBind(iDriverProxyProvider& provider, tStatus2& status) override
    {
        _sourcePrimitive = provider.getDriverProxy(_settings().sourceDriverID, status);
        _destinationPrimitive = provider.getDriverProxy(_settings().destinationDriverID, status);
    }

    void _onUnbind(tStatus2&) override { _sourcePrimitive = _destinationPrimitive = nullptr; }

    // A task that is started again comes through here again, perhaps with another engine.
    void _onConfigure(tStatus2& status) override
    {
        if (!_private.check(status)) return;
        tNames names;
        bool namesChanged = false;
        for (const tSharedRoute& route : _settings().routes)
        {
            // An empty name is never taken for an answer, so it is asked for again with each route.
            if (names.source.empty() || names.destination.empty())
            {
                names.source = _getSourceName(_sourcePrimitive, status);
                names.destination = _getDestinationName(_destinationPrimitive, status);
                namesChanged |= names != _previousNames;
            }
            // Routes that were resolved for the task's last start need their "?" back.
            if (namesChanged) route->restoreWildcardTerminals(status);
            place(route, names, status);
        }
        // After a failure some routes still have the old names. So the next time all are resolved anew.
        _previousNames = status.isError() ? tNames() : names;
        for (const auto& removal : _removals) removal->commit(tUpdateMode::plain, status);
        _private.bringUp(status);
    }

    void _onUnconfigure(tStatus2& status) override { _private.takeDown(status); }

    bool _onControl(uint32_t code, iControlParameterBlock* in, iControlParameterBlock* out, tStatus2& status) override
    {
        if (code == controls::supervisor::commit)
            commitRoutes(in, out, status);
        else if (code == controls::supervisor::uncommit)
            uncommitRoutes(_placed, in, out, status);
        else
            return false;
        return true;
    }

    // The driver ends the routes when somebody pulls out one of the modules.
    void watchForRemovals(tStatus2& status)
    {
        _removals.clear();
        for (const tGUID& device : _settings().devices)
        {
            auto removal = status.isError() ? nullptr : takeNew(new tRemovalManager, status);
            if (!removal) return;
            removal->initialize(_private.manager(), nKVRTL100::tEnvironmentID::kernelMode(),
                                "nKVMRX100::tKMODCartridgeRemovalSupervisor", status);
            removal->settings.resource.assign(device, resourceNames::removal, 0, status);
            if (!_removals.tryAppend(std::move(removal))) report(status, statuses::outOfMemory);
        }
    }

    // Compiles the route if its expert has asked for that.
    void place(const tSharedRoute& route, const tNames& names, tStatus2& status)
    {
        tPlacedRoute* placed = entryOf(route, status);
        if (!placed) return;
        if (route->isReleaseRequested())
        {
            route->releaseRoute(status);
            placed->operations = {};
        }
        if (!route->isCommitRequested()) return;
        route->resolveWildcardTerminals(names.source, names.destination, status);
        placed->operations = route->compileRoute(_private.manager(), status);
    }

    tPlacedRoute* entryOf(const tSharedRoute& route, tStatus2& status)
    {
        if (status.isError()) return nullptr;
        tPlacedRoute* found = std::ranges::find(_placed, route, &tPlacedRoute::route);
        if (found != _placed.end()) return found;
        if (_placed.tryAppend({route})) return &_placed.back();
        report(status, statuses::outOfMemory);
        return nullptr;
    }

    // Makes all routes or none.
    void commitRoutes(iControlParameterBlock* in, iControlParameterBlock* out, tStatus2& status)
    {
        for (size_t made = 0; made < _placed.size(); ++made)
        {
            if (const auto& commit = _placed[made].operations.commit)
                _private.runtime().control(*commit, in, out, status);
            if (status.isError()) return uncommitRoutes({_placed.data(), made}, in, out, status);
        }
    }

    void uncommitRoutes(std::span<const tPlacedRoute> routes, iControlParameterBlock* in, iControlParameterBlock* out,
                        tStatus2& status)
    {
        for (const tPlacedRoute& placed : routes)
            if (const auto& uncommit = placed.operations.uncommit)
                withOwnStatus(status, [&](tStatus2& own) { _private.runtime().control(*uncommit, in, out, own); });
    }

    tPrivateRuntime _private;
    tVector<std::unique_ptr<tRemovalManager>> _removals;
    tVector<tPlacedRoute> _placed;
    tObject* _sourcePrimitive = nullptr;
    tObject* _destinationPrimitive = nullptr;
    tNames _previousNames;
};

// Asks for the names in the way that its record says.
class tUnknownDeferredRoutingResolverSupervisor final : public tDeferredRoutingSupervisor
{
public:
    static inline tClassKey<tUnknownDeferredRoutingResolverSupervisor> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tDeferredRoutingSupervisor>(this, key); }

private:
    // This kind is asked like a time trigger, and nothing else is known of it.
    static constexpr uint32_t secondTimeTriggerKind = 6;

    tWideView _getSourceName(tObject* primitive, tStatus2& status) override
    {
        const uint32_t kind = _settings().sourceNameKind;
        if (kind == deferredRouteSource::timeTrigger || kind == secondTimeTriggerKind)
            return askTimeTriggerIndex(primitive, status);
        return nameOfEitherEnd(kind, primitive, 112, status);
    }

    tWideView _getDestinationName(tObject* primitive, tStatus2& status) override
    {
        const uint32_t kind = _settings().destinationNameKind;
        if (kind == deferredRouteSource::timestamp) return askTimestampIndex(primitive, status);
        return nameOfEitherEnd(kind, primitive, 186, status);
    }

    static tWideView nameOfEitherEnd(uint32_t kind, tObject* primitive, uint32_t refusalLine, tStatus2& status)
    {
        switch (kind)
        {
        case 0: return {};
        case deferredRouteSource::inputTimingEngine: return askInputTimingEngineName(primitive, status);
        case deferredRouteSource::outputTimingEngine: return askOutputTimingEngineName(primitive, status);
        case deferredRouteSource::syncPulseGenerator: return askSyncPulseLine(primitive, status);
        }
        report(status, statuses::internalFault, "source\\kvmior\\tUnknownDeferredRoutingResolverSupervisor",
               refusalLine);
        return {};
    }
};

const tAbstractRegistration<tDeferredRoutingSupervisor> base{"nKVMRX100::tDeferredRoutingSupervisor"};
const tRegistration<tUnknownDeferredRoutingResolverSupervisor> resolver{tDeferredRoutingSettings::supervisorName};

}
}
