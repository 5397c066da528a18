/*
 * Answers questions about counter attributes with the values of the simulation in use.
 * initialize() has to come first, because without caps each question ends in
 * deviceAttributeNotAnswered, as it does without a simulation or a value for the ID.
 */
#include "kvtmx5ru/tAttributeReflector.h"

#include "sim/tSimulation.h"
#include "sim/tTimingChipAttributes.h"

namespace nKVTMX5R100
{
namespace
{

std::optional<nKVVLU100::iValue> simulatedValue(uint32_t id)
{
    nSimulation::tSimulation* simulation = nSimulation::tSimulation::inUse();
    if (!simulation) return {};
    const auto lock = simulation->lock();
    // The value is copied out while the lock is held, so it stays valid after the return.
    const auto& values = simulation->states.get<nSimulation::tTimingChipAttributes>().values;
    const auto found = values.find(id);
    return found == values.end() ? std::nullopt : std::optional(found->second);
}

}

void tAttributeReflector::initialize(const nKVTMX5RLP100::tTMX5Caps& caps, tStatus2& status)
{
    if (!status.isError()) _caps = &caps;
}

void tAttributeReflector::getAttribute(uint32_t id, tWideView, nKVVLU100::iValueReceiver& receiver, tStatus2& status)
{
    if (status.isError()) return;
    const auto value = _caps ? simulatedValue(id) : std::nullopt;
    if (!value)
        report(status, statuses::deviceAttributeNotAnswered);
    else if (checkAllocation(*value, status))
        receiver.setValue(*value, status);
}

}
