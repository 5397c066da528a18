// Small jobs that the timing experts of a chassis have in common, whatever they time.
#pragma once

#include "kvmiox/attributeAccess.h"
#include "kvmiox/tTerminalNameBuilder.h"
#include "kvmiox/terminalNames.h"

#include <optional>

namespace nKVMRX100
{
template <class Record> class tSettingsManager;
struct tBackplaneCaps;
struct tDeferredRoutingSettings;
}

namespace nKVMEX100
{

// Whether a clock's source leaves the choice to the device. Users say so by no name at all, or by "OnboardClock".
inline bool isOnboardClock(tWideView source)
{
    return source.empty() || source == terminalNames::onboardClock;
}

// Whether a list of exports names a terminal. An empty name in it stands for none.
bool namesAnyTerminal(const tVector<tCaseInsensitiveWString>&);

// The value that a module has for a timing attribute. It answers for most of them only while it has channels in the
// task.
template <class T> std::optional<T> moduleValue(tAttributeHolder module, uint32_t id, tStatus2& status)
{
    tAttribute<T>* attribute = optionalAttribute<T>(module, id, status);
    return attribute ? std::optional<T>(attribute->getValue(status)) : std::nullopt;
}

// Sets an attribute on each of the modules that has it, as an expert's choice and not the user's.
template <class T, class Modules>
void handToModules(const Modules& modules, uint32_t id, const std::type_identity_t<T>& value, tStatus2& status)
{
    for (auto* module : modules)
        if (auto* attribute = optionalAttribute<T>(*module, id, status))
            attribute->set(attributeState::setByExpert, value, status);
}

// The time from a timing expert's start trigger to its first sample, rounded up to whole nanoseconds.
double startDelayNanoseconds(tAttributeHolder timing, f64k sampleRate, f64k timebaseRate, tStatus2&);

// The slots of a backplane segment, as a mask: bit 0 is the first physical slot.
uint32_t slotsOfSegment(const nKVMRX100::tBackplaneCaps&, uint32_t segment);
// The bit by which a mask of physical slots has the slot with this index.
inline uint32_t bitOfSlot(uint32_t slotIndex)
{
    return 1u << slotIndex % 32;
}
// The first segment that has one of the slots. Nothing when none of them is in either segment.
std::optional<uint8_t> firstSegmentWith(uint32_t slots, const nKVMRX100::tBackplaneCaps&);
bool spanBothSegments(uint32_t slots, const nKVMRX100::tBackplaneCaps&);

// One end of a deferred route. Where its terminal's name has a "?", this primitive tells at run time what that stands
// for.
struct tDeferredEnd
{
    uint32_t settingsID = 0;
    // What the "?" stands for: one of deferredRouteSource, or 0 when there is none.
    uint32_t kind = 0;
};

// A record that collects routes and has them made at run time, when both ends of them are known.
using tDeferredRoutes = nKVMRX100::tSettingsManager<nKVMRX100::tDeferredRoutingSettings>;

// Prepares a record that collects deferred routes. All routes in it have the same two ends to ask.
void bindDeferredRoutes(tDeferredRoutes&, const tExpertContext&, tDeferredEnd source, tDeferredEnd destination,
                        tStatus2&);
// Hands the record to the task if it has collected any routes to make, and else withdraws it.
void commitIfUsed(tDeferredRoutes&, tStatus2&);

}
