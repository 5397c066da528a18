#include "sim/tSimulatedPrimitive.h"

#include "numbers/controls.h"
#include "sim/controlOperations.h"
#include "sim/tRecordWatch.h"

namespace nSimulation
{
namespace
{

using namespace controls::supervisor;
using namespace controls::primitive;

// A command and the one that undoes it.
struct tCodePair
{
    uint32_t up;
    uint32_t down;
};

// In the order of the way down.
constexpr tCodePair codePairs[] = {{start, stop}, {prepareStart, finishStop}, {commit, uncommit}};

// Commands that a primitive accepts without having anything to do.
constexpr uint32_t codesWithoutEffect[] = {
    commit,           prepareStart, start,    stop,         finishStop,   uncommit, armAISubsystem, primeOutputsAtStart,
    finishPortCommit, beginBatch,   endBatch, joinWatchdog, leaveWatchdog};

}

PLATFORM_CLASS_KEY(tSimulatedPrimitive);

tLogEntry requestToPrimitive(tRequest kind, std::string_view className, uint32_t id, const char* what, uint32_t code)
{
    return {kind, std::string(className), what + (" #" + std::to_string(id)), code};
}

// A test may look at the record as it arrives.
void tSimulatedPrimitive::setSettings(const nKVRTL100::iPrimitiveSettings* record, tStatus2& status)
{
    if (!record) report(status, statuses::wrongInterface);
    if (status.isError()) return;
    _id = record->getRuntimePrimitiveID(status);
    if (auto copy = cloneOf(*record, status)) _settings = std::move(copy);

    tSimulation* simulation = tSimulation::inUse();
    if (!simulation) return;
    const auto guard = simulation->lock();
    if (const auto& onRecord = simulation->states.get<tRecordWatch>().onRecord) onRecord(*record);
}

// A command that was accepted stands until it is undone, even if a script has answered it in place of the primitive. It
// is in effect only if the primitive has served it.
void tSimulatedPrimitive::control(uint32_t code, nKVRTL100::iControlParameterBlock* in,
                                  nKVRTL100::iControlParameterBlock* out, tStatus2& status)
{
    tSimulation* simulation = tSimulation::inUse();
    if (!simulation) report(status, statuses::connectionLost50405);
    if (status.isError()) return;

    const auto guard = simulation->lock();
    tLogEntry request = requestToPrimitive(tRequest::primitiveOperation, _className, _id, "control", code);
    request.in = contentOf(in);
    bool wasServed = false;
    const auto serve = [&] {
        wasServed = true;
        return _answer(*simulation, code, request.in);
    };
    deliver(simulation->serve(request, serve), out, status);

    for (const auto& [up, down] : codePairs)
    {
        if (code == up && !status.isError()) _standing.insert(up);
        if (code == up && !status.isError() && wasServed) _inEffect.insert(up);
        if (code != down) continue;
        _standing.erase(up);
        _inEffect.erase(up);
    }
}

void tSimulatedPrimitive::reset(tStatus2& status)
{
    if (status.isError() || !tSimulation::inUse()) return;
    for (const tCodePair& pair : codePairs)
        if (_standing.contains(pair.up))
            withOwnStatus(status, [&](tStatus2& own) { control(pair.down, nullptr, nullptr, own); });
}

tAnswer tSimulatedPrimitive::_answer(tSimulation&, uint32_t code, const tBytes&)
{
    return {.status = std::ranges::count(codesWithoutEffect, code) ? 0 : statuses::notSupported};
}

}
