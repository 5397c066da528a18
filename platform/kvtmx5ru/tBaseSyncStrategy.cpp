/*
 * Gives a strategy that synchronizes the chassis of one task the means to read and overwrite their
 * timing attributes. initialize() must come first, because the search for a terminal's owner needs
 * the task and the terminal utilities. determineTriggerMaster finds the chassis where a trigger
 * arrives, and other methods then point triggers at the lines between chassis. _attributeToWrite
 * saves what an attribute held before it hands it out, and reset() puts the saved values back.
 */
#include "kvtmx5ru/tBaseSyncStrategy.h"

#include "kvdvcu/tStorageSession.h"
#include "numbers/attributes.h"
#include "numbers/values.h"

using nKVEXL200::tAttribute;
using nKVSYN100::tSyncDevice;
namespace triggerType = values::triggerType;

namespace nKVTMX5X100
{
namespace
{

using tTextList = tVector<tCaseInsensitiveWString>;

// A timing attribute of a chassis. Null when it has none.
template <class T> tAttribute<T>* attributeOf(const tSyncDevice& device, uint32_t id, tStatus2& status)
{
    return castTo<tAttribute<T>>(device.timing->queryTimingAttributePtr(id, status));
}

// What the user wants of a chassis. For one that lacks the attribute: `otherwise`.
int32_t desiredValue(const tSyncDevice& device, uint32_t id, int32_t otherwise, tStatus2& status)
{
    const auto* attribute = attributeOf<int32_t>(device, id, status);
    return attribute ? attribute->userDesiredValue : otherwise;
}

// The attribute that names the source of a trigger of this type.
uint32_t getTriggerSourceAttrID(const tTriggerIDs& ids, int32_t type, tStatus2& status)
{
    switch (type)
    {
    case triggerType::digitalEdge: return ids.digitalSource;
    case triggerType::analogEdge: return ids.analogEdgeSource;
    case triggerType::analogWindow: return ids.analogWindowSource;
    // Triggers of other types have no single source attribute, so callers sort them out before
    // they ask.
    default: report(status, statuses::internalFault); return 0;
    }
}

}

PLATFORM_CLASS_KEY(tBaseSyncStrategy);

// The IDs are given by position and must follow the order of the fields in tTriggerIDs. constinit
// has them ready before any dynamic initialization runs.
constinit const tTriggerIDs tTriggerIDs::start{attributes::startTriggerType,
                                               attributes::startTriggerDigitalSource,
                                               attributes::startTriggerDigitalEdge,
                                               attributes::startTriggerAnalogEdgeSource,
                                               attributes::startTriggerAnalogWindowSource,
                                               attributes::startTriggerFilterEnable};
constinit const tTriggerIDs tTriggerIDs::reference{attributes::referenceTriggerType,
                                                   attributes::referenceTriggerDigitalSource,
                                                   attributes::referenceTriggerDigitalEdge,
                                                   attributes::referenceTriggerAnalogEdgeSource,
                                                   attributes::referenceTriggerAnalogWindowSource,
                                                   attributes::referenceTriggerFilterEnable};

// Has no value type, so that one list can hold the saved values of attributes of different types,
// in the order of writing.
struct tBaseSyncStrategy::iFormerValue : tPlatformAllocated
{
    virtual ~iFormerValue() = default;
    virtual void restore() = 0;
};

// Refers to the attribute itself, which must therefore live until reset() has run or the record is
// gone.
template <class T> struct tBaseSyncStrategy::tFormerValue final : iFormerValue
{
    // Copying a text or a list can run out of memory. The constructor has no status to report
    // that, so _attributeToWrite checks both copies.
    explicit tFormerValue(tAttribute<T>& of)
        : attribute(of), state(of.state), desired(of.userDesiredValue), current(of.currentValue)
    {}

    // Good for one call only, because the saved values are moved out.
    void restore() override
    {
        attribute.state = state;
        attribute.userDesiredValue = std::move(desired);
        attribute.currentValue = std::move(current);
        // Not restored but cleared, so that a check of the overwritten values doesn't pass for one
        // of the restored values.
        attribute.verified = false;
    }

    tAttribute<T>& attribute;
    uint32_t state;
    T desired;
    T current;
};

// Both are defined here because iFormerValue is complete only in this file, and destroying the
// saved values needs the whole type.
tBaseSyncStrategy::tBaseSyncStrategy() = default;
tBaseSyncStrategy::~tBaseSyncStrategy() = default;

void tBaseSyncStrategy::initialize(nKVSYN100::iSyncStrategyTaskFacade& task, tStatus2& status)
{
    if (status.isError()) return;
    // Only the address is kept, so the task facade must outlive its use by the strategy.
    _task = &task;
    _terminals = nKVRTE220::tTerminalUtilitiesFactory::createTerminalUtilities(task.getTask(), status);
}

bool tBaseSyncStrategy::_checkInitialized(tStatus2& status) const
{
    // The terminal utilities are the last thing that initialize() makes, so they show that it has
    // finished. Without devices there would be no master. The result is also false for an error
    // that the caller brings along.
    if (!_terminals || devices().empty()) report(status, statuses::wrongInterface);
    return !status.isError();
}

// An attribute may have been written twice, so the newest value goes first.
void tBaseSyncStrategy::reset()
{
    // If 1 was overwritten by 2 and then by 3, the records hold 1 and 2. Going backwards restores
    // 2 and then 1, while going forwards would leave 2.
    for (size_t i = _formerValues.size(); i-- > 0;) _formerValues[i]->restore();
    _formerValues.clear();
}

// Gives the attribute out only once its former value is safely in the list. A caller that gets
// null must not write, because reset() couldn't undo it.
template <class T>
tAttribute<T>* tBaseSyncStrategy::_attributeToWrite(const tSyncDevice& device, uint32_t id, tStatus2& status)
{
    auto* attribute = castTo<tAttribute<T>>(device.timing->queryTimingAttributePtr(id, status), status);
    if (!attribute) return nullptr;
    auto former = takeNew(new tFormerValue<T>(*attribute), status);
    if (!former || !checkAllocation(former->desired, status) || !checkAllocation(former->current, status))
        return nullptr;
    if (!_formerValues.tryAppend(std::move(former))) report(status, statuses::outOfMemory);
    return status.isError() ? nullptr : attribute;
}

// The template's body is visible only in this file, so each value type that others write needs its
// instantiation here, or they won't link.
template tAttribute<int32_t>* tBaseSyncStrategy::_attributeToWrite(const tSyncDevice&, uint32_t, tStatus2&);
template tAttribute<uint32_t>* tBaseSyncStrategy::_attributeToWrite(const tSyncDevice&, uint32_t, tStatus2&);
template tAttribute<double>* tBaseSyncStrategy::_attributeToWrite(const tSyncDevice&, uint32_t, tStatus2&);
template tAttribute<tCaseInsensitiveWString>* tBaseSyncStrategy::_attributeToWrite(const tSyncDevice&, uint32_t,
                                                                                   tStatus2&);
template tAttribute<tSSTimeAbsolute>* tBaseSyncStrategy::_attributeToWrite(const tSyncDevice&, uint32_t, tStatus2&);
template tAttribute<tTextList>* tBaseSyncStrategy::_attributeToWrite(const tSyncDevice&, uint32_t, tStatus2&);

void tBaseSyncStrategy::errorIfOnDemandTiming(tStatus2& status) const
{
    constexpr int32_t onDemand = values::sampleTimingType::onDemand;
    // A chassis without the attribute counts as on demand and is refused too.
    for (const tSyncDevice& device : devices())
        if (desiredValue(device, attributes::sampleTimingType, onDemand, status) == onDemand)
            report(status, statuses::notSupported).attributeWithValue(attributes::sampleTimingType, onDemand);
}

void tBaseSyncStrategy::errorIfPauseTriggerConfigured(tStatus2& status) const
{
    // Here a chassis without the attribute counts as having no pause trigger, and passes.
    for (const tSyncDevice& device : devices())
        if (const int32_t type = desiredValue(device, attributes::pauseTriggerType, triggerType::none, status);
            type != triggerType::none)
            report(status, statuses::notSupported).attributeWithValue(attributes::pauseTriggerType, type);
}

// A terminal outside the task counts as the master's.
size_t tBaseSyncStrategy::ownerOfTerminal(tWideView terminal, tStatus2& status) const
{
    tGUID owner;
    tNarrowString local;
    _terminals->splitTerminalNameForDevice(terminal, master().guid, owner, local, status);
    tCaseInsensitiveWString host;
    _task->getTask().getHostName(host, status);
    const nKVRSC100::tStorageReader store(host, status);
    // The owner may be the chassis itself or one of its children in the host's storage. An error
    // ends the search and also gives 0, so the caller has to look at the status before it trusts
    // the index.
    for (size_t i = 0; i < devices().size() && !status.isError(); ++i)
        if (devices()[i].guid == owner || std::ranges::count(store.getChildren(devices()[i].guid, status), owner))
            return i;
    return 0;
}

// Empty when there is no trigger or one that comes at a time. A default tTriggerMaster means that
// there is no source to look up. The result counts only if the status has no error.
std::optional<tTriggerMaster> tBaseSyncStrategy::determineTriggerMaster(const tTriggerIDs& ids, tStatus2& status)
{
    const int32_t type = desiredValue(master(), ids.type, triggerType::none, status);
    if (type == triggerType::none || type == triggerType::time) return {};
    // The sources of a trigger on several edges have to be the master's own.
    if (type == triggerType::analogMultiEdge) return tTriggerMaster();

    const auto* source = castTo<tAttribute<tCaseInsensitiveWString>>(
        master().timing->queryTimingAttributePtr(getTriggerSourceAttrID(ids, type, status), status), status);
    if (!source) return {};
    // Only digital edge, analog edge and analog window get this far, so whatever isn't a digital
    // edge is analog.
    tTriggerMaster found{0, type != triggerType::digitalEdge, source->userDesiredValue};
    if (!checkAllocation(found.source, status) || found.source.empty()) return tTriggerMaster();

    // An analog source names a channel, which the task can find. A digital one names a terminal,
    // whose owner has to be searched for.
    found.device =
        found.isAnalog ? _task->findChannel(found.source, status).device : ownerOfTerminal(found.source, status);
    // The chassis with the channel takes over the master's trigger type. redirectAnalogTrigger
    // goes by the type of the chassis it is given, and would do nothing for one without an analog
    // trigger.
    if (found.isAnalog && found.device != 0) setForUser<int32_t>(devices()[found.device], ids.type, type, status);
    if (status.isError()) return {};
    return found;
}

// The line between chassis carries rising edges. Only the master may get its trigger as the user has it, with an edge
// of its own.
void tBaseSyncStrategy::setUpDigitalTrigger(const tSyncDevice& device, const tTriggerIDs& ids,
                                            const tCaseInsensitiveWString& source, tStatus2& status)
{
    // Must be read before the type is overwritten below, after which the master would seem to have
    // had a digital edge all along. A master set to a falling digital edge keeps it, while one
    // with an analog trigger gets a rising edge. The master is recognized by its address, so
    // callers must pass the element of devices() and not a copy.
    const bool keepsEdge =
        &device == &master() && desiredValue(device, ids.type, 0, status) == triggerType::digitalEdge;
    setForUser<int32_t>(device, ids.type, triggerType::digitalEdge, status);
    setForUser<tCaseInsensitiveWString>(device, ids.digitalSource, source, status);
    if (!keepsEdge) setForUser<int32_t>(device, ids.digitalEdge, values::edge::rising, status);
    if (&device != &master()) switchOffFilter(device, ids.filterEnable, status);
}

// A filter has two flags, the first and the last of its five attributes.
void tBaseSyncStrategy::switchOffFilter(const tSyncDevice& device, uint32_t enableID, tStatus2& status)
{
    // This relies on consecutive IDs: with the first at n, the flags are n and n + 4. A flag that
    // the chassis lacks is skipped.
    for (const uint32_t id : {enableID, enableID + 4})
        if (attributeOf<uint32_t>(device, id, status)) setForDriver<uint32_t>(device, id, 0, status);
}

void tBaseSyncStrategy::redirectAnalogTrigger(const tSyncDevice& device, const tTriggerIDs& ids,
                                              const tCaseInsensitiveWString& terminal, tStatus2& status)
{
    const int32_t type = desiredValue(device, ids.type, triggerType::none, status);
    // Other triggers stay as they are. This also keeps types without a single source away from
    // getTriggerSourceAttrID, which would report a fault.
    if (type != triggerType::analogEdge && type != triggerType::analogWindow) return;
    auto* source =
        _attributeToWrite<tCaseInsensitiveWString>(device, getTriggerSourceAttrID(ids, type, status), status);
    if (!source) return;
    // Only the desired value changes here. The record made by _attributeToWrite lets reset() bring
    // back the user's source.
    source->userDesiredValue = terminal;
    checkAllocation(source->userDesiredValue, status);
}

// The task has given the user's list to every chassis that has the attribute, unless the user meant one alone.
void tBaseSyncStrategy::distributeExportedSignal(uint32_t id, const tSyncDevice& source, tStatus2& status)
{
    // Leaves the signal to the source alone, or several chassis would export theirs to the same
    // terminals. With chassis A, B and C, a list set on the task and B as the source, A and C get
    // an empty list and B keeps its own. If the user set C's list for C alone, C keeps it too.
    for (const tSyncDevice& device : devices())
    {
        const auto* list = attributeOf<tTextList>(device, id, status);
        if (device.guid != source.guid && list && list->isSetByUser() && _task->isSetOnTask(id, device))
            setForDriver<tTextList>(device, id, {}, status);
    }
}

}
