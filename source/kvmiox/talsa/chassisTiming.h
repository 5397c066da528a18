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

// Whether a source leaves the choice to the device.
inline bool isOnboardClock(tWideView source)
{
    return source.empty() || source == terminalNames::onboardClock;
}

// An empty name in a list of exports stands for none.
bool namesAnyTerminal(const tVector<tCaseInsensitiveWString>&);

// A module answers for most of its timing attributes only while it has channels.
template <class T> std::optional<T> moduleValue(tAttributeHolder module, uint32_t id, tStatus2& status)
{
    tAttribute<T>* attribute = optionalAttribute<T>(module, id, status);
    return attribute ? std::optional<T>(attribute->getValue(status)) : std::nullopt;
}

// In the name of the expert, to each of the modules that answers for the attribute.
template <class T, class Modules>
void handToModules(const Modules& modules, uint32_t id, const std::type_identity_t<T>& value, tStatus2& status)
{
    for (auto* module : modules)
        if (auto* attribute = optionalAttribute<T>(*module, id, status))
            attribute->set(attributeState::setByExpert, value, status);
}

// The time from a timing expert's start trigger to its first sample, rounded up.
double startDelayNanoseconds(tAttributeHolder timing, f64k sampleRate, f64k timebaseRate, tStatus2&);

// The slots of a backplane segment, as bits by physical slot index.
uint32_t slotsOfSegment(const nKVMRX100::tBackplaneCaps&, uint32_t segment);
inline uint32_t bitOfSlot(uint32_t slotIndex)
{
    return 1u << slotIndex % 32;
}
// Nothing when none of the slots is in either segment.
std::optional<uint8_t> firstSegmentWith(uint32_t slots, const nKVMRX100::tBackplaneCaps&);
bool spanBothSegments(uint32_t slots, const nKVMRX100::tBackplaneCaps&);

// The primitive that tells at run time what "?" stands for at one end of deferred routes.
struct tDeferredEnd
{
    uint32_t settingsID = 0;
    uint32_t kind = 0; // deferredRouteSource; 0 for an end without "?"
};

using tDeferredRoutes = nKVMRX100::tSettingsManager<nKVMRX100::tDeferredRoutingSettings>;

void bindDeferredRoutes(tDeferredRoutes&, const tExpertContext&, tDeferredEnd source, tDeferredEnd destination,
                        tStatus2&);
// Nothing for a record without routes.
void commitIfUsed(tDeferredRoutes&, tStatus2&);

}
