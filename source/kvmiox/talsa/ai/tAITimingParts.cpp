/*
 * Sorts the modules of a task by how they are clocked, and resolves terminal names for the chassis
 * or for a module. Each module added goes into the full list and into exactly one of the
 * delta-sigma and sample-clocked lists.
 */
#include "kvmiox/talsa/ai/tAITimingParts.h"

#include "kvmiox/tTerminalNameBuilder.h"
#include "kvmiox/talsa/chassisTiming.h"
#include "numbers/attributes.h"

namespace nKVMEX100
{

uint32_t channelCountOf(iKMODCartridgeAITimingExpert& module, tStatus2& status)
{
    // A module without a value for the attribute counts as having no channels.
    return moduleValue<uint32_t>(module, attributes::moduleChannelCount, status).value_or(0);
}

const nKVMRX100::tModuleAICaps& aiCapsOf(const iKMODCartridgeAITimingExpert& module)
{
    // The product must describe analog input, since its capabilities are dereferenced directly.
    return *module.getContext().product->aiCaps.module;
}

void tModuleTimingExperts::add(iKMODCartridgeAITimingExpert& module, tStatus2& status)
{
    // A module shows its kind by the attributes that it answers for, which it does before it has channels.
    const bool hasReferenceClock = module.queryTimingAttributePtr(attributes::dsaTimebaseSource, status);
    // Either attribute makes a module delta-sigma, so withReferenceClock is a subset of
    // deltaSigma.
    const bool isDeltaSigma = hasReferenceClock || module.queryTimingAttributePtr(attributes::syncPulseSource, status);
    all.add(module, status);
    if (hasReferenceClock) withReferenceClock.add(module, status);
    (isDeltaSigma ? deltaSigma : sampleClocked).add(module, status);
}

tCaseInsensitiveWString tAITimingParts::qualified(tWideView terminal, tStatus2& status) const
{
    return fullTerminalName(context, context.device, terminal, status);
}

bool tAITimingParts::areSame(tWideView terminal, tWideView other, tStatus2& status) const
{
    return context.terminals->denoteSameTerminal(terminal, other, context.device, status);
}

bool namesOtherThanOnboardClock(const tTextAttribute& source)
{
    return source.isSetByUser() && !isOnboardClock(source.userDesiredValue);
}

bool offersReferenceClock(const iKMODCartridgeAITimingExpert& module, tWideView terminal, tStatus2& status)
{
    // Names are resolved against the module's device, whereas areSame resolves them against the
    // chassis.
    const tExpertContext& context = module.getContext();
    return std::ranges::any_of(context.product->timebaseCaps->referenceClockNames, [&](const char16_t* name) {
        return context.terminals->denoteSameTerminal(name, terminal, context.device, status);
    });
}

}
