// What a user sets and asks: timing and triggers as they are meant to be used, and any attribute in any way.
#include "fixtures/taskComparison.h"
#include "numberNames.h"
#include "scene.h"

#include <cmath>

using namespace attributes;

namespace nTaskFuzzing
{
namespace
{

// Where an attribute is looked for and, once found, the attribute itself. A null pointer means
// that none was found, which callers treat as nothing to do.
struct tPlace
{
    tAttributeScope scope() const { return {kind, name}; }

    tAttributeScope::tKind kind = tAttributeScope::anywhere;
    std::u16string name{};
    iAttribute* attribute = nullptr;
};

tPlace anyPlace(tScene& scene, tTask& task)
{
    const size_t kind = scene.below(8);
    // Outcomes 0 to 3 mean anywhere, 4 and 5 one channel, 6 the timing of a device and 7 the
    // device itself. A task without channels has only the first, and there is no channel to choose
    // from.
    if (kind < 4 || task.channels().empty()) return {};
    if (kind < 6) return {tAttributeScope::channels, std::u16string(scene.oneOf(task.channels())->name.units())};
    const std::string& device = scene.oneOf(scene.onceIn(3) ? scene.racks : scene.modules)->name;
    return {kind == 6 ? tAttributeScope::timing : tAttributeScope::device, {device.begin(), device.end()}};
}

// Looks on from the chosen ID, in strides, because neighbours tend to be absent together.
tPlace anyAttribute(tScene& scene, tTask& task, bool (*isMeant)(const iAttribute&) = nullptr)
{
    // The place stays the same through all tries, only the ID moves. With 1000 IDs and a first of
    // 950 it looks at 950, 51, 152 and so on, for 40 tries at most; then the place goes back
    // without an attribute.
    constexpr size_t stride = 101, mostTries = 40;
    const std::vector<uint32_t>& ids = attributeIDs();
    tPlace place = anyPlace(scene, task);
    const size_t first = scene.below(ids.size());
    for (size_t i = 0; i < mostTries && !place.attribute && !task.channels().empty(); ++i)
    {
        // A fresh status for each try: an ID that this place doesn't have is no failure of the
        // step.
        tStatus2 dropped;
        iAttribute* found = task.findAttribute(place.scope(), ids[(first + i * stride) % ids.size()], dropped);
        if (found && !dropped.isError() && (!isMeant || isMeant(*found))) place.attribute = found;
    }
    return place;
}

// Often close to the present one, where the limits of what works are.
template <class T> T anyNumberFor(tScene& scene, const tAttribute<T>* attribute)
{
    // Without an attribute the present value is taken as 0. One of 1000 leads to 1001, 999, 2000,
    // 500, -1000, a million, 1, or the double just below 1000.
    const double present = attribute ? static_cast<double>(attribute->currentValue) : 0;
    const double number = scene.onceIn(3) ? scene.oneOf({present + 1, present - 1, present * 2, present / 2, -present,
                                                         present * 1000, present / 1000, std::nextafter(present, 0.0)})
                                          : scene.anyNumber();
    // The status is dropped, so that a number that doesn't fit the type, such as infinity for an
    // integer, isn't held against the task.
    return withDroppedStatus([&](tStatus2& dropped) { return iValue(number).convertTo<T>(dropped); });
}

// Mostly one that the range lists, since few others get past it.
template <class T> T anyValue(tScene& scene, const tAttribute<T>* attribute)
{
    if constexpr (std::is_arithmetic_v<T> || std::is_same_v<T, tCaseInsensitiveWString>)
    {
        // The kind has to be checked first, since it alone makes the cast below valid. Once in
        // eight the list is passed over, so that forbidden values are tried, too. An empty list
        // falls through to the free choice.
        if (attribute && attribute->range && attribute->range->kind() == tRangeKind::discrete && !scene.onceIn(8))
            if (const auto allowed = static_cast<const tDiscreteRangeFlyweight<T>*>(attribute->flyweight)->allowed();
                !allowed.empty())
                return scene.oneOf(allowed);
        if constexpr (std::is_arithmetic_v<T>)
            return anyNumberFor(scene, attribute);
        else
            return scene.anyText();
    }
    else if constexpr (std::is_same_v<T, tSSTimeAbsolute>)
    {
        // The seconds lie around the simulated present, or at the ends of what 64 bits hold. Both
        // choices stand in braces and not in a call, which fixes their order from left to right.
        const int64_t present = scene.simulation.clock.absoluteTime().seconds;
        return {anyValue<uint64_t>(scene, nullptr),
                scene.oneOf<int64_t>({present + 1, present, 0, -1, 3'900'000'000, INT64_MAX, INT64_MIN})};
    }
    else
    {
        // Has up to three elements and may be empty. They are chosen without an attribute, so no
        // range guides them.
        T list;
        for (size_t count = scene.below(4); count > 0; --count)
            list.append(anyValue<typename T::value_type>(scene, nullptr));
        return list;
    }
}

template <class T> void set(tTask& task, const tAttributeScope& scope, uint32_t id, const T& value, tStatus2& status)
{
    // Does nothing after an error, so callers can set one attribute after another and look at the
    // status once.
    if (status.isError()) return;
    // Asks first, because looking up the name costs time in every run that isn't traced.
    if (isTracing()) trace("set", scope.names, nameOf("attributes", id), id, value);
    task.setAttribute(scope, id, value, status);
}

// A careful user takes back what can't be verified. Otherwise one bad value would make all later steps fail alike.
template <class T> bool setIfOfType(tScene& scene, tTask& task, const tPlace& place, tStatus2& status)
{
    // Answers whether the type was the right one, not whether the value was taken; the status
    // tells that.
    const auto* typed = castTo<tAttribute<T>>(place.attribute);
    if (!typed) return false;
    const uint32_t id = typed->getID();
    // A copy made before the new value goes in, as it is what the attribute returns to.
    const T before = typed->userDesiredValue;
    set(task, place.scope(), id, anyValue(scene, typed), status);
    // Once in three the value stays without being verified, so that a later step meets it. An
    // error from setting it ends here as well.
    if (status.isError() || scene.onceIn(3)) return true;
    task.verify(status);
    // Needs a status of its own, since set would do nothing with the failed one. The caller still
    // learns that verifying failed.
    if (status.isError()) withDroppedStatus([&](tStatus2& dropped) { set(task, place.scope(), id, before, dropped); });
    return true;
}

void setAt(tScene& scene, tTask& task, const tPlace& place, tStatus2& status)
{
    if (!place.attribute) return;
    // The null pointer is never followed; it only lets the compiler list the types that a value
    // can hold. They are tried one by one until one fits, and none after it.
    [&]<class... Types>(const std::variant<Types...>*) {
        expect((setIfOfType<Types>(scene, task, place, status) || ...), "every attribute has a known type");
    }(static_cast<const iValue::tContent*>(nullptr));
}

}

void chooseTiming(tScene& scene, tTask& task, tStatus2& status)
{
    using namespace values::sampleTimingType;
    namespace type = values::channelType;
    namespace mode = values::acquisitionType;
    const int32_t itsType = typeOf(task);
    const bool counts = itsType == type::counterInput || itsType == type::counterOutput;
    // Counters can go without a clock, and digital inputs can wait for a change. Elsewhere the
    // special timing is the sample clock again, which then has four chances in five.
    const int32_t special = counts ? implicit : itsType == type::digitalInput ? changeDetection : sampleClock;
    const int32_t timing = scene.oneOf({sampleClock, special, sampleClock, special, onDemand});
    set(task, onTiming(), sampleTimingType, timing, status);
    // On demand there is no clock, so none of the settings below would apply.
    if (timing == onDemand || status.isError()) return;

    set(task, onTiming(), acquisitionType,
        scene.oneOf({mode::finite, mode::continuous, mode::finite, mode::hardwareTimedSinglePoint}), status);
    if (scene.onceIn(2)) set(task, onTiming(), samplesPerChannel, scene.oneOf({2, 1, 5, 100}), status);
    // Only digital inputs get here, so the task has a channel to name. Each edge chooses its own.
    if (timing == changeDetection)
        for (const uint32_t id : {risingEdgeLines, fallingEdgeLines})
            set(task, onTiming(), id, tVector<tCaseInsensitiveWString>{scene.oneOf(task.channels())->name}, status);
    // Implicit timing and change detection get no rate and no source.
    if (timing != sampleClock) return;
    set(task, onTiming(), sampleClockRate, scene.onceIn(2) ? scene.anyNumber() : 1000, status);
    // Another source is chosen every other time for counters, but once in eight for the rest.
    if (scene.onceIn(counts ? 2 : 8)) set(task, onTiming(), sampleClockSource, scene.anyTerminal(), status);
}

void chooseTrigger(tScene& scene, tTask& task, tStatus2& status)
{
    using namespace values::triggerType;
    // Ties the attribute that chooses a trigger to the value it takes and to the attribute that
    // names its source, so that one choice makes a trigger that fits together.
    struct tTrigger
    {
        uint32_t typeID;
        int32_t type;
        uint32_t sourceID;
    };
    constexpr tTrigger triggers[] = {{startTriggerType, digitalEdge, startTriggerDigitalSource},
                                     {startTriggerType, analogEdge, startTriggerAnalogEdgeSource},
                                     {startTriggerType, analogWindow, startTriggerAnalogWindowSource},
                                     {startTriggerType, analogMultiEdge, startTriggerMultiEdgeSources},
                                     {startTriggerType, values::triggerType::time, startTriggerTime},
                                     {referenceTriggerType, digitalEdge, referenceTriggerDigitalSource},
                                     {referenceTriggerType, analogEdge, referenceTriggerAnalogEdgeSource},
                                     {referenceTriggerType, analogWindow, referenceTriggerAnalogWindowSource},
                                     {pauseTriggerType, digitalLevel, pauseTriggerDigitalSource},
                                     {pauseTriggerType, analogLevel, pauseTriggerAnalogLevelSource},
                                     {pauseTriggerType, analogWindow, pauseTriggerAnalogWindowSource},
                                     {armStartTriggerType, digitalEdge, armStartTriggerDigitalSource},
                                     {armStartTriggerType, values::triggerType::time, armStartTriggerTime}};
    const tTrigger trigger = scene.oneOf(triggers);
    set(task, onTiming(), trigger.typeID, trigger.type, status);
    // The source is of no use when the type was refused, so no bytes are spent on it.
    if (status.isError()) return;
    // The type decides what the source is: a point in time, a terminal, or a channel. The last
    // needs a task that has one.
    if (trigger.type == values::triggerType::time)
        set(task, onTiming(), trigger.sourceID, anyValue<tSSTimeAbsolute>(scene, nullptr), status);
    else if (trigger.type == digitalEdge || trigger.type == digitalLevel)
        set(task, onTiming(), trigger.sourceID, scene.anyTerminal(), status);
    else
        set(task, onTiming(), trigger.sourceID, tCaseInsensitiveWString(scene.oneOf(task.channels())->name), status);
    // Once in four the trigger stays unverified. Otherwise one that fails goes back to none, under
    // a status of its own; its source stays set.
    if (scene.onceIn(4)) return;
    task.verify(status);
    if (status.isError())
        withDroppedStatus([&](tStatus2& dropped) { set(task, onTiming(), trigger.typeID, none, dropped); });
}

void setAnything(tScene& scene, tTask& task, tStatus2& status)
{
    // Without an attribute at that place this is a step that does nothing.
    setAt(scene, task, anyAttribute(scene, task), status);
}

void getAnything(tScene& scene, tTask& task, tStatus2& status)
{
    // Only attributes with a retrieval are asked. Its error goes to the caller, unlike those of
    // the search.
    const tPlace place = anyAttribute(scene, task, [](const iAttribute& it) { return it.retrieval != nullptr; });
    if (!place.attribute) return;
    trace("get", place.name, place.attribute->getID());
    getAttributeValue(*place.attribute, status);
}

void changeWhileRunning(tScene& scene, tTask& task, tStatus2& status)
{
    // Takes the same way as any other setting, verifying and taking back included; only the choice
    // is narrower.
    setAt(scene, task, anyAttribute(scene, task, [](const iAttribute& it) { return it.committal != nullptr; }), status);
}

}
