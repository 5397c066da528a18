#include "kvmiox/talsa/dio/tKMODCartridgeSerialDIOSubExpert.h"

#include "kvdgxu/iDigControlProviderExpert.h"
#include "kvmiox/talsa/tModuleBlocks.h"

using nKVDGX100::iDigControlProviderExpert;
using nKVDGX100::tPlacement;

namespace nKVMEX100
{
namespace
{

// The routes stand in the order in which they are made.
enum
{
    actionBitOne,
    actionBitZero,
    timer,
    moduleClock,
    softwarePulse,
    timedPulse
};

constexpr tRouteRow rows[] = {
    {.deferred = true, .defaultsToChassis = true, .destination = inSlot(u"ActionBitOne")},
    {.deferred = true, .defaultsToChassis = true, .destination = inSlot(u"ActionBitZero")},
    {.defaultsToChassis = true, .source = inSlot(u"PicoBlaze"), .destination = inSlot(u"Timer")},
    {.defaultsToChassis = true, .source = inSlot(u"ConvertPulse"), .destination = onDevice(u"dio/SampleClock")},
    {.defaultsToChassis = true, .source = onChassis(terminalNames::software), .destination = inSlot(u"ConvertPulse")},
    {.deferred = true, .defaultsToChassis = true, .destination = inSlot(u"ConvertPulse")}};

}

void tKMODCartridgeSerialDIOSubExpert::initialize(const tExpertContext& context, const tModuleBlocks& blocks,
                                                  tStatus2& status)
{
    _context = &context;
    _blocks = &blocks;
    _routes.initialize(context, rows, nullptr, status);
}

void tKMODCartridgeSerialDIOSubExpert::compile(const tModuleClock* clock, tStatus2& status)
{
    if (clock)
        followClock(*clock, status);
    else
    {
        _routes.compile({softwarePulse}, status);
        _routes.release({timedPulse, actionBitZero, actionBitOne}, status);
    }
    _routes.compile({moduleClock, timer}, status);
}

void tKMODCartridgeSerialDIOSubExpert::followClock(const tModuleClock& clock, tStatus2& status)
{
    const auto route = [&](size_t index, tWideView source) {
        _routes[index].setSource(source, status);
        _routes[index].compile(status);
    };
    _routes.setCollector(clock.routes);
    route(timedPulse, clock.sampleClock);
    _routes[softwarePulse].release(status);
    route(actionBitZero, clock.valueIsReady);
    if (!clock.isOutput) return;
    route(actionBitOne, clock.sampleClock);
    clock.routes.addDevice(_context->device, status);
}

void tKMODCartridgeSerialDIOSubExpert::collectOperations(bool isTimed, iDigControlProviderExpert& collector,
                                                         tStatus2& status)
{
    auto up = collector.commitBlock(tPlacement::front);
    _routes.addControlOperations(tStep::commit, up, status);
    _blocks->addControlOperations(tStep::commit, {.inBatch = isTimed}, up, status);

    auto down = collector.uncommitBlock(tPlacement::end);
    for (const size_t index : {timer, moduleClock, softwarePulse})
        _routes[index].addControlOperations(tStep::uncommit, down, status);
    _blocks->addControlOperations(tStep::uncommit, {.inBatch = isTimed}, down, status);
}

}
