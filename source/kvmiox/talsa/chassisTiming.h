// Small jobs that the timing experts of a chassis have in common, whatever they time.
#pragma once

#include "kvaqxfu/iItemAdder.h"
#include "kvmiox/attributeAccess.h"
#include "kvmiox/tTerminalNameBuilder.h"
#include "kvmiox/terminalNames.h"

#include <optional>

namespace nKVMRX100
{
struct tBackplaneCaps;
struct tDeferredRoutingSettings;
}

namespace nKVMEX100
{

template <class Record> class tSettingsManager;

// By the user or by an expert.
inline bool isSet(const iAttribute& attribute)
{
    return attribute.state != attributeState::installedDefault;
}

// Whether a source leaves the choice to the device.
inline bool isOnboardClock(tWideView source)
{
    return source.empty() || source == terminalNames::onboardClock;
}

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

// False for the attributes of times on a chassis that keeps none, and for those of a stream that it doesn't have.
bool chassisHasUseFor(uint32_t attributeID, const tExpertContext&);
// Before an attribute is handed out: if it names a terminal of the task's engine, it gets that engine and its segment.
void refreshTerminalName(iAttribute&, const tTerminalNameBuilder&, uint32_t engine, tEngineSide, tStatus2&);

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

using tDeferredRoutes = tSettingsManager<nKVMRX100::tDeferredRoutingSettings>;

void bindDeferredRoutes(tDeferredRoutes&, const tExpertContext&, tDeferredEnd source, tDeferredEnd destination,
                        tStatus2&);

struct tStrategyOffer
{
    const char* className;
    bool condition = true;
};

// The preferred one first.
void offerStrategies(nKVEXL200::iItemAdder<tNarrowString>&, std::initializer_list<tStrategyOffer>, tStatus2&);

}
