// A parallel digital module has no counters, but lends its lines to those of the chassis. Its channel stands in front
// of the counter's. It only has other defaults for the terminals, and takes their names as the module's.
#include "kvaqxfu/physicalChannels.h"
#include "kvkiwano/statusGuards.h"
#include "kvmiorlp/moduleCaps.h"
#include "kvmiox/linkedChannels.h"
#include "kvmiox/tChannelExpert.h"
#include "kvmiox/tTerminalNameBuilder.h"
#include "kvmiox/talsa/tModuleDeviceExpert.h"
#include "numbers/attributes.h"
#include "numbers/values.h"

using namespace attributes;
using namespace nKVEXL200;
using tCaps = nKVMRX100::tModuleCounterCaps;

namespace nKVMEX100
{
namespace
{

namespace input = values::usageTypeCI;
namespace output = values::counterOutputUsageType;
namespace method = ::values::frequencyMethod;
using values::channelType::counterInput, values::channelType::counterOutput;

constexpr char sourceFile[] = "source\\kvmiox\\talsa\\ctr\\tKMODCartridgeParallelCtrChannelExpert";

// What a counter is set to do. The method is 0 unless it measures a frequency or a period.
struct tPurpose
{
    int32_t type = 0, usage = 0, method = 0;
    // All three parts have to match, so a change of method alone, say from timesOnePeriod to
    // countsInGate, makes another purpose and other default lines.
    bool operator==(const tPurpose&) const = default;
};

// Which of the module's lines a counter uses by default for one of its terminals.
struct tDefaultTerminal
{
    tPurpose purpose;
    uint32_t attributeID;
    // Points to one of the module's line lists. The index of the counter then picks the line
    // within that list.
    nKVMRX100::tTerminalList tCaps::*lines;
};

// The rows of one purpose stand together, by ascending ID.
constexpr tDefaultTerminal defaultTerminals[] = {
    {{counterInput, input::countEdges}, countInputTerminal, &tCaps::primary},
    {{counterInput, input::countEdges}, countDirectionTerminal, &tCaps::third},
    {{counterInput, input::countEdges}, countResetTerminal, &tCaps::second},
    {{counterInput, input::frequency, method::timesOnePeriod}, frequencyTerminal, &tCaps::second},
    {{counterInput, input::frequency, method::countsInGate}, frequencyTerminal, &tCaps::primary},
    {{counterInput, input::frequency, method::timesSeveralPeriods}, frequencyTerminal, &tCaps::primary},
    {{counterInput, input::period, method::timesOnePeriod}, periodTerminal, &tCaps::second},
    {{counterInput, input::period, method::countsInGate}, periodTerminal, &tCaps::primary},
    {{counterInput, input::period, method::timesSeveralPeriods}, periodTerminal, &tCaps::primary},
    {{counterInput, input::pulseWidth}, pulseWidthTerminal, &tCaps::second},
    {{counterInput, input::semiPeriod}, semiPeriodTerminal, &tCaps::second},
    {{counterInput, input::twoEdgeSeparation}, twoEdgeSeparationFirstTerminal, &tCaps::third},
    {{counterInput, input::twoEdgeSeparation}, twoEdgeSeparationSecondTerminal, &tCaps::second},
    {{counterInput, input::pulseFrequency}, pulseInputFrequencyTerminal, &tCaps::second},
    {{counterInput, input::pulseTime}, pulseInputTimeTerminal, &tCaps::second},
    {{counterInput, input::pulseTicks}, pulseInputTicksTerminal, &tCaps::second},
    {{counterInput, input::angularPosition}, positionATerminal, &tCaps::primary},
    {{counterInput, input::angularPosition}, positionBTerminal, &tCaps::third},
    {{counterInput, input::angularPosition}, positionIndexTerminal, &tCaps::second},
    {{counterInput, input::linearPosition}, positionATerminal, &tCaps::primary},
    {{counterInput, input::linearPosition}, positionBTerminal, &tCaps::third},
    {{counterInput, input::linearPosition}, positionIndexTerminal, &tCaps::second},
    {{counterOutput, output::pulseTime}, counterOutputTerminal, &tCaps::output},
    {{counterOutput, output::pulseFrequency}, counterOutputTerminal, &tCaps::output},
    {{counterOutput, output::pulseTicks}, counterOutputTerminal, &tCaps::output}};

// Stands in front of the parent's counter channel and answers for its terminals with attributes of
// its own, while all else goes to the parent. A query first fits these overrides to what the
// counter is set to do. On analysis, push gives their names to the counter in full, and on
// compile, pull reads back what the counter has made of them and marks them verified.
class tKMODCartridgeParallelCtrChannelExpert final : public tChannelExpert
{
public:
    static inline tClassKey<tKMODCartridgeParallelCtrChannelExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tChannelExpert>(this, key); }

    void setUp(const tExpertContext&, const tCaseInsensitiveWString& name, tWideView physicalName,
               iChannelExpert& parent, tStatus2&);

    iAttribute* queryChannelAttributePtr(uint32_t id, const tCaseInsensitiveWString& channel, tStatus2& status) override
    {
        return _context && !status.isError() ? _parent->queryChannelAttributePtr(id, channel, status) : nullptr;
    }
    iAttribute* queryChannelAttributePtr(uint32_t id, tStatus2&) override;
    void exportChannelAttributes(iObjectWriter&, tStatus2&) override;

    // Gives the counter the terminals that this channel has, before it analyses them.
    void pushTerminalOverrides(tStatus2&);
    // Takes the counter's terminals back as it has coerced them.
    void pullTerminalOverrides(tStatus2&);

private:
    // A terminal attribute that this channel has in place of the counter's.
    struct tOverride : tPlatformAllocated
    {
        explicit tOverride(uint32_t id) : own(id) {}
        // Its verified flag is false from install until pull has read the coerced name back. Push
        // and pull both skip an override that is verified.
        tTextAttribute own;
        // The counter's attribute. It is null for an override that only an earlier purpose had.
        tTextAttribute* ofCounter = nullptr;
    };

    tObject* _queryOwnInterface(const tClass&, tStatus2&) override { return nullptr; }
    // Refuses a module in a slot from which its lines don't reach the counters.
    void checkSlot(const tExpertContext&, tWideView physicalName, tStatus2&) const;
    tPurpose purpose(tStatus2&) const;
    // Exchanges the overrides when the counter has been set to do something else.
    void refreshTerminalOverrides(tStatus2&);
    void install(const tDefaultTerminal&, tStatus2&);
    tOverride* findOverride(uint32_t id) const;

    // Null until setUp has succeeded, and queries give null for as long.
    const tExpertContext* _context = nullptr;
    // The index of the counter among those of the chassis, and also the index into each of the
    // module's line lists.
    size_t _counter = 0;
    // The purpose for which all overrides were installed. It is empty before the first refresh and
    // after a failed one, so that the next refresh tries again.
    tPurpose _purpose;
    // Each override is allocated on its own, so the address of an attribute that a query has given
    // out stays valid when others are appended. Overrides of earlier purposes stay in the list
    // too, with what the user had set in them.
    tVector<std::unique_ptr<tOverride>> _overrides;
};

void tKMODCartridgeParallelCtrChannelExpert::setUp(const tExpertContext& context, const tCaseInsensitiveWString& name,
                                                   tWideView physicalName, iChannelExpert& parent, tStatus2& status)
{
    // Adds the channel's name to errors that arise while it is in scope.
    const tChannelNameStatusAppender guard(name, status);
    initialize(name, *context.task, &parent, status);
    const nKVMRX100::tChannelCapsBlock& channels = *context.product->channelCaps;
    const nKVMRX100::tChannelCaps* record = findCIChannelCaps(channels, physicalName, status);
    if (!record) report(status, statuses::physicalChannelNotFound, sourceFile, 369);
    checkSlot(context, physicalName, status);
    // The record may be null here, and the subtraction below needs one that lies in the counter
    // array.
    if (status.isError()) return;
    // The third entry of the array gives index 2.
    _counter = static_cast<size_t>(record - channels.counter.data());
    // Set last, since a context that isn't null tells the other methods that the channel is
    // complete.
    _context = &context;
}

void tKMODCartridgeParallelCtrChannelExpert::checkSlot(const tExpertContext& context, tWideView physicalName,
                                                       tStatus2& status) const
{
    const auto slots = context.chassisCaps().slotTable;
    // Only a slot that the table lists as not lending counters is refused. An index past the end
    // of the table passes.
    if (context.slotIndex >= slots.size() || slots[context.slotIndex].lendsCounters) return;
    tVector<uint32_t> others;
    // The report shows slot numbers as users count them: indexes 4 and 5 are listed as 5 and 6.
    for (uint32_t slot = 0; slot < slots.size(); ++slot)
        if (slots[slot].lendsCounters) others.append(slot + 1);
    report(status, statuses::slotWithoutCounters, sourceFile, 286)
        .item(reportItem::deviceGUID, context.device)
        .item(reportItem::physicalChannelName, physicalName)
        .newline()
        .item(reportItem::slotNumber, context.slotIndex + 1)
        .items(reportItem::allowedValues, std::span<const uint32_t>(others));
}

iAttribute* tKMODCartridgeParallelCtrChannelExpert::queryChannelAttributePtr(uint32_t id, tStatus2& status)
{
    // While these are being set, the purpose may be one for which the module has no lines.
    constexpr uint32_t ofPurpose[] = {channelType, ciUsageType, coUsageType, frequencyMethod, periodMethod};
    if (status.isError() || !_context) return nullptr;
    // The refresh has to come before the search, or the answer could be an override for what the
    // counter did before. A purpose without rows in the table makes the query fail, even when it
    // asks for something other than a terminal.
    if (!std::ranges::count(ofPurpose, id)) refreshTerminalOverrides(status);
    if (status.isError()) return nullptr;
    tOverride* found = findOverride(id);
    // An override that the present purpose doesn't use is passed over, and the counter's own
    // attribute answers instead.
    return found && found->ofCounter ? &found->own : _parent->queryChannelAttributePtr(id, status);
}

void tKMODCartridgeParallelCtrChannelExpert::exportChannelAttributes(iObjectWriter& out, tStatus2& status)
{
    if (!_context) report(status, statuses::internalFault);
    if (status.isError()) return;
    _parent->exportChannelAttributes(out, status);
    // Writes the names as the user wanted them, not as the counter has coerced them, and leaves
    // out the overrides that are not in use.
    for (const auto& each : _overrides)
        if (each->ofCounter) each->own.exportUserDesiredValue(out, status);
}

// Also finds overrides that only an earlier purpose had, so a caller that answers from one has to
// test ofCounter as well. The override still belongs to the list.
auto tKMODCartridgeParallelCtrChannelExpert::findOverride(uint32_t id) const -> tOverride*
{
    const auto* found = std::ranges::find_if(_overrides, [&](const auto& each) { return each->own.getID() == id; });
    return found == _overrides.end() ? nullptr : found->get();
}

// Reads from the parent and not through this channel's own query, which would start another
// refresh.
tPurpose tKMODCartridgeParallelCtrChannelExpert::purpose(tStatus2& status) const
{
    tPurpose found{valueOfAttribute<int32_t>(*_parent, channelType, status)};
    found.usage = valueOfAttribute<int32_t>(*_parent, found.type == counterInput ? ciUsageType : coUsageType, status);
    // The method stays 0 for other usages, as in their rows of the table. A pulse width
    // measurement thus matches its row whatever frequency method is still set.
    if (found.usage == input::frequency || found.usage == input::period)
        found.method =
            valueOfAttribute<int32_t>(*_parent, found.usage == input::period ? periodMethod : frequencyMethod, status);
    return found;
}

void tKMODCartridgeParallelCtrChannelExpert::refreshTerminalOverrides(tStatus2& status)
{
    const tPurpose wanted = purpose(status);
    // Queries come here often, and nearly nothing is done while the purpose stays the same.
    if (status.isError() || wanted == _purpose) return;
    // Cleared before anything is changed. If a step below fails, the next call finds a difference
    // again and starts over rather than trusting a half-made set.
    _purpose = {};
    // Retires the overrides without destroying them, as pointers to them may have been given out
    // and a later purpose may need them again. Install makes the ones that are wanted active
    // again.
    for (const auto& each : _overrides) each->ofCounter = nullptr;
    if (!std::ranges::count(defaultTerminals, wanted, &tDefaultTerminal::purpose))
        report(status, statuses::notSupported, sourceFile, 639);
    // Counting edges has three rows, so the input gets a line of the primary list, the direction
    // one of the third and the reset one of the second.
    for (const tDefaultTerminal& row : defaultTerminals)
        if (row.purpose == wanted) install(row, status);
    if (!status.isError()) _purpose = wanted;
}

void tKMODCartridgeParallelCtrChannelExpert::install(const tDefaultTerminal& row, tStatus2& status)
{
    const nKVMRX100::tTerminalList lines = _context->product->counterCaps.module->*row.lines;
    const int32_t otherType[] = {row.purpose.type == counterInput ? counterOutput : counterInput};
    // A list may have fewer lines than the chassis has counters: with two lines, the counter with
    // index 2 has none to use.
    if (_counter >= lines.size())
        report(status, statuses::valueOutOfRange, sourceFile, 589)
            .discreteRangeError(channelType, row.purpose.type, otherType);
    tTextAttribute* ofCounter = typedAttribute<tCaseInsensitiveWString>(*_parent, row.attributeID, status);
    if (!ofCounter) return;

    // An override left from an earlier purpose is used again, so one attribute ID has at most one
    // override.
    if (!findOverride(row.attributeID))
        if (auto made = takeNew(new tOverride(row.attributeID), status); made && !_overrides.tryAppend(std::move(made)))
            report(status, statuses::outOfMemory);
    // After an error the index may lie past the end of the lines, and the override may be absent
    // because it could not be allocated or appended. The code below relies on both.
    if (status.isError()) return;
    tOverride& override = *findOverride(row.attributeID);
    override.own.owner = _task;
    // The user's own line stays, whatever the counter is set to do.
    if (!override.own.isSetByUser())
        override.own.setAllValues(fullTerminalName(*_context, _context->device, lines[_counter].view(), status),
                                  status);
    // Has the next push hand the name over, even if the override was verified for an earlier
    // purpose.
    override.own.verified = false;
    // This makes the override active, and so comes after its value is in place.
    override.ofCounter = ofCounter;
}

void tKMODCartridgeParallelCtrChannelExpert::pushTerminalOverrides(tStatus2& status)
{
    const tChannelNameStatusAppender guard(_name, status);
    // Queries for the purpose itself skip the refresh, so the overrides may still be those of the
    // purpose before.
    refreshTerminalOverrides(status);
    for (const auto& each : _overrides)
        if (each->ofCounter && !each->own.verified)
            each->ofCounter->set(attributeState::setByExpert,
                                 fullTerminalName(*_context, _context->device, each->own.userDesiredValue, status),
                                 status);
}

void tKMODCartridgeParallelCtrChannelExpert::pullTerminalOverrides(tStatus2& status)
{
    const tChannelNameStatusAppender guard(_name, status);
    for (const auto& each : _overrides)
    {
        if (!each->ofCounter || each->own.verified) continue;
        each->own.setValueIfChanged(each->ofCounter->getValue(status), status);
        // After an error the override stays unverified, and the next analysis pushes it again.
        each->own.verified = !status.isError();
    }
}

// The expert of a parallel digital module that lends its lines. The chassis's counters are its parent's.
class tKMODCartridgeParallelCtrDeviceExpert final : public tModuleDeviceExpert
{
public:
    static inline tClassKey<tKMODCartridgeParallelCtrDeviceExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iDeviceExpert>(this, key); }

    tKMODCartridgeParallelCtrDeviceExpert() : tModuleDeviceExpert(statuses::internalFault) {}

    iChannelExpert* createChannel(const tCaseInsensitiveWString& name, const tPhysicalChannelConfigurationItr& place,
                                  tStatus2& status) override
    {
        if (!_isReady(status)) return nullptr;
        // The parent's channel has to exist first, because the one made here wraps it and passes
        // queries on to it.
        iChannelExpert* parent = createParentChannel(_parent, name, place, status);
        if (!parent) report(status, statuses::internalFault);
        if (status.isError()) return nullptr;
        auto channel = takeNew(new tKMODCartridgeParallelCtrChannelExpert, status);
        const auto& names = place.getPhysicalChannelConfigurationRef().names;
        // Only the first physical name is used, and an empty one stands in when the list has none.
        if (channel)
            channel->setUp(_context, name, names.empty() ? tWideView() : names.front().view(), *parent, status);
        return keepChannel(_channels, std::move(channel), _parent, name, status);
    }

    void disableChannel(const tCaseInsensitiveWString& name, tStatus2& status) override
    {
        if (status.isError()) return;
        // The parent is asked to disable a channel only if this module had one by that name.
        if (const auto leaving = takeChannel(_channels, name)) _parent->disableChannel(name, status);
    }

private:
    void _setUp(tStatus2& status) override
    {
        // Install reads these capabilities without a test for null, so a module that has none must
        // be stopped here.
        if (!_context.product->counterCaps.module) report(status, statuses::internalFault);
    }
    void _analyzeChannels(tStatus2& status) override
    {
        // Gives the counters their terminal names during analysis. Compile fetches the results, so
        // the parent has to coerce the names in between.
        for (const auto& channel : _channels) channel->pushTerminalOverrides(status);
    }
    void _compile(tStatus2& status) override
    {
        for (const auto& channel : _channels) channel->pullTerminalOverrides(status);
    }

    tLinkedChannels<tKMODCartridgeParallelCtrChannelExpert> _channels;
};

// Nothing refers to these two objects by name. Constructing them is what matters, and the text
// repeats the class name, so it has to follow when a class is renamed.
const tRegistration<tKMODCartridgeParallelCtrChannelExpert> channelExpert{
    "nKVMEX100::tKMODCartridgeParallelCtrChannelExpert"};
const tRegistration<tKMODCartridgeParallelCtrDeviceExpert> deviceExpert{
    "nKVMEX100::tKMODCartridgeParallelCtrDeviceExpert"};

}
}
