/*
 * Brings the task's clock to the slot of an analog-output module and, for one family, turns it
 * into the pulse that starts a conversion. initialize prepares the routes without a source, and
 * joinChassis supplies the chassis's timing expert and the sets in which deferred routes are
 * collected. Only after both can configureRoutes compile or release each route for the mode of the
 * task. withdraw undoes this, and addControlOperations lists the work on the routes for each step.
 */
#include "kvmiox/talsa/ao/tKMODCartridgeAOTimingExpert.h"

#include "kvmiorlp/tKMODCartridgeCaps.h"
#include "kvmiox/initializerFor/productCapabilityTable.h"
#include "kvmiox/talsa/ao/aoAttributeHashes.h"
#include "numbers/values.h"

namespace nKVMEX100
{

// Only the addresses of the context and of the channel list are kept, so both must outlive this
// object and stay where they are.
void tKMODCartridgeAOTimingExpert::initialize(const tExpertContext& context, const tChannels& channels,
                                              tStatus2& status)
{
    if (status.isError()) return;
    _context = &context;
    _channels = &channels;
    _attributes.initialize(context.task, hashes::tKMODCartridgeAOTimingExpertAttributeHash{}, status);
    _attributes.addAttributes(listOf(&_maximumRate, &_rate, &_syncRole), status);
    // These rows have no source yet, because it depends on the kind of task; configureRoutes sets
    // it.
    const auto toSlot = [](tWideView line) {
        return tRouteRow{.deferred = true, .defaultsToChassis = true, .destination = inSlot(line)};
    };
    _actionBitRoute.initialize(context, toSlot(u"ActionBitZero"), status);
    // Without this interface the route stays uninitialized. configureRoutes tests for that before
    // it sets a source, while release and setCollector are called either way.
    if (context.product->moduleCaps->hsi) _interruptRoute.initialize(context, toSlot(u"Interrupt"), status);
}

// All routes are first pointed at the set of the sample clock. A derived class that needs another
// set for some of them must change it after this call.
void tKMODCartridgeAOTimingExpert::joinChassis(nKVEXL200::iTimingExpert& chassis, const tLentDeferredRoutes& routes,
                                               tStatus2& status)
{
    if (status.isError()) return;
    _chassis = &chassis;
    _lentRoutes = routes;
    _actionBitRoute.setCollector(routes.sampleClock->settings);
    _interruptRoute.setCollector(routes.sampleClock->settings);
    _routes.setCollector(routes.sampleClock->settings);
}

tCaseInsensitiveWString tKMODCartridgeAOTimingExpert::_sampleClockTerminal(tStatus2& status) const
{
    if (status.isError()) return {};
    const auto engine = desiredValueOfAttribute<uint32_t>(*_chassis, attributes::timingEngineInUse, status);
    const uint32_t scheme = _context->chassisCaps().engineScheme;
    return fullTerminalName(*_context, _context->chassis,
                            outputEngineTerminal(tEngineSignal::sampleClock, scheme, engine, status), status);
}

void tKMODCartridgeAOTimingExpert::configureRoutes(uint32_t routeMode, tStatus2& status)
{
    // Without joinChassis there is neither a clock to ask for nor a set to collect in.
    if (!_chassis) report(status, statuses::wrongInterface);
    if (status.isError()) return;
    if (routeMode == outputRouteMode::none)
    {
        _actionBitRoute.release(status);
        return _interruptRoute.release(status);
    }

    // A single point is fetched as soon as the host has written it, and converted at the next tick.
    const bool isSinglePoint = valueOfAttribute<int32_t>(*_chassis, attributes::acquisitionType, status) ==
                               values::acquisitionType::hardwareTimedSinglePoint;
    const tCaseInsensitiveWString sampleClock = _sampleClockTerminal(status);
    // The view points into the string sampleClock, which therefore has to live until both routes
    // are compiled.
    const tWideView source = isSinglePoint ? terminalNames::outputWriteTC : tWideView(sampleClock);
    _actionBitRoute.setSource(source, status);
    _actionBitRoute.compile(status);
    // A task on demand whose outputs change together only needs the action bit.
    if (routeMode == outputRouteMode::actionBit) return _interruptRoute.release(status);
    if (!_interruptRoute.isInitialized()) return;
    _interruptRoute.setSource(source, status);
    _interruptRoute.compile(status);
}

// The releases come before the commits, so that the lent sets are handed over in the state in
// which the releases leave them.
void tKMODCartridgeAOTimingExpert::withdraw(tStatus2& status)
{
    _routes.release(status);
    _interruptRoute.release(status);
    _actionBitRoute.release(status);
    for (tDeferredRoutes* routes : {_lentRoutes.sampleClock, _lentRoutes.syncPulse}) commitIfUsed(*routes, status);
}

void tKMODCartridgeAOTimingExpert::addControlOperations(tStep step, tControlList& list, tStatus2& status) const
{
    addInTurn(step, list, status, _actionBitRoute, _interruptRoute, _routes);
}

namespace
{

// A module that converts at each pulse on a line of its slot: of the sample clock, or of the host.
class tKMODCartridgeAO_MIOTimingExpert final : public tKMODCartridgeAOTimingExpert
{
public:
    static inline tClassKey<tKMODCartridgeAO_MIOTimingExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tKMODCartridgeAOTimingExpert>(this, key); }

    void initialize(const tExpertContext& context, const tChannels& channels, tStatus2& status) override
    {
        tKMODCartridgeAOTimingExpert::initialize(context, channels, status);
        // The base class runs no installer itself. It must come first, because it puts the
        // attributes into the map that the installer receives.
        runProductInstaller(tableColumn::aoTiming, *context.product, _attributes, status);
        // No row here takes its source from an attribute, so the set gets null instead of the map.
        _routes.initialize(context, rows, nullptr, status);
    }

    // Two routes end at the same slot line, ConvertPulse, so just one of them is compiled and the
    // other released: the software pulse without timing, the sample clock with it.
    void configureRoutes(uint32_t routeMode, tStatus2& status) override
    {
        tKMODCartridgeAOTimingExpert::configureRoutes(routeMode, status);
        if (status.isError()) return;
        if (routeMode == outputRouteMode::none)
        {
            _routes[softwarePulse].compile(status);
            _routes[clockPulse].release(status);
        }
        else
        {
            _routes[clockPulse].setSource(_sampleClockTerminal(status), status);
            _routes[clockPulse].compile(status);
            _routes[softwarePulse].release(status);
            _lentRoutes.sampleClock->settings.addDevice(_context->device, status);
            // The clock's route is deferred and lands in this lent set, so the set is handed over
            // only after that route has been compiled.
            commitIfUsed(*_lentRoutes.sampleClock, status);
            commitIfUsed(*_lentRoutes.triggers, status);
        }
        // Whichever pulse was chosen, this last stretch from the slot's ConvertPulse to Convert is
        // needed in each mode.
        _routes[convert].compile(status);
    }

private:
    enum
    {
        clockPulse,
        softwarePulse,
        convert
    };

    // The enumerators above index these rows, so both must keep the same order.
    static constexpr tRouteRow rows[] = {
        {.deferred = true,
         .defaultsToChassis = true,
         .destination = inSlot(u"ConvertPulse"),
         .polarity = alwaysInverted},
        {.defaultsToChassis = true,
         .source = onChassis(terminalNames::software),
         .destination = inSlot(u"ConvertPulse"),
         .polarity = alwaysInverted},
        {.defaultsToChassis = true, .source = inSlot(u"ConvertPulse"), .destination = inSlot(u"Convert")}};
};

const tRegistration<tKMODCartridgeAOTimingExpert> plain{"nKVMEX100::tKMODCartridgeAOTimingExpert"};
const tRegistration<tKMODCartridgeAO_MIOTimingExpert> multifunction{"nKVMEX100::tKMODCartridgeAO_MIOTimingExpert"};

}
}
