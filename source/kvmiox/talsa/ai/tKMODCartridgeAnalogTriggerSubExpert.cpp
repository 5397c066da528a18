/*
 * Decides which channels and terminals the analog trigger of a module can watch, collects the
 * triggers that register, and turns their coerced levels into comparator settings or into a list
 * of channel entries. initialize has to come first, because the capabilities, the channel search
 * and the terminal names all go through the two pointers it stores. A verification then runs
 * through forgetTriggers, the registrations and analyzeTriggers, which leaves its findings in
 * _kind, _level, _window and _multiEdgeLevels. getSignalModifiers, commitSettings and
 * fillTriggerChannelEntries read those findings, so they belong after the analysis. A module that
 * compares samples leaves its comparator uncommitted.
 */
#include "kvmiox/talsa/ai/tKMODCartridgeAnalogTriggerSubExpert.h"

#include "kvaqxfu/channelNames.h"
#include "kvmior/records/resourceNames.h"
#include "kvmiox/settingReports.h"
#include "kvmiox/tExpertContext.h"
#include "kvmiox/talsa/ai/tAIScanlist.h"
#include "kvmiox/talsa/ai/tKMODCartridgeAIChannelExpert.h"
#include "kvmiox/terminalNames.h"
#include "numbers/attributes.h"

namespace nKVMEX100
{
namespace
{

const tRegistration<tKMODCartridgeAnalogTriggerSubExpert> registration{
    "nKVMEX100::tKMODCartridgeAnalogTriggerSubExpert"};

// The comparator of a multiplexed module sits behind the multiplexer. Until the task starts, the multiplexer rests on
// the first channel. A trigger that comes later can only watch a channel that is never switched away.
struct tSourceRule
{
    uint32_t sourceID;
    bool needsOnlyChannel;
    // Reported when the source is a channel of the task, but not the one that the multiplexer lets
    // the comparator watch.
    int32_t code;
};

constexpr tSourceRule sourceRules[] = {
    {attributes::startTriggerAnalogEdgeSource, false, statuses::startSourceNotFirstChannel},
    {attributes::startTriggerAnalogWindowSource, false, statuses::startSourceNotFirstChannel},
    {attributes::pauseTriggerAnalogLevelSource, true, statuses::pauseSourceNotOnlyChannel},
    {attributes::pauseTriggerAnalogWindowSource, true, statuses::pauseSourceNotOnlyChannel},
    {attributes::referenceTriggerAnalogEdgeSource, true, statuses::referenceSourceNotOnlyChannel},
    {attributes::referenceTriggerAnalogWindowSource, true, statuses::referenceSourceNotOnlyChannel},
};

// Null for an attribute outside the table. The multi-edge source lists are among these, so a
// caller has to expect null.
const tSourceRule* ruleOf(uint32_t sourceID)
{
    const tSourceRule* rule = std::ranges::find(sourceRules, sourceID, &tSourceRule::sourceID);
    return rule != std::end(sourceRules) ? rule : nullptr;
}

// Answers the one channel that the comparator of a multiplexed module can watch, or null when there is none.
const tKMODCartridgeAIChannelExpert* watchableChannel(const tAIScanlist& scanlist, const tSourceRule* rule)
{
    // With two channels, a start trigger gets the first one, while a pause or reference trigger
    // gets null. With a single channel, all three get that channel. A null rule is allowed and
    // gives null.
    if (!rule || scanlist.empty() || (rule->needsOnlyChannel && scanlist.size() > 1)) return nullptr;
    return &scanlist.front();
}

namespace comparatorMode
{
constexpr int32_t below = 0, above = 1, window = 2, aboveWithHysteresis = 3, belowWithHysteresis = 4;
}

// A comparator that has both thresholds at one code needs no hysteresis.
void setLevel(nKVMRX100::tAnalogTriggerSettings& comparator, const tCoercedLevel& level)
{
    // The threshold that fires is the upper one for "above" and the lower one for "below"; the
    // hysteresis code takes the other place. Above with comparator code 1000 and hysteresis code
    // 900 gives upper 1000, lower 900 and aboveWithHysteresis. Below with 1000 and 1100 gives
    // upper 1100, lower 1000 and belowWithHysteresis.
    comparator.upperCode = level.above ? level.comparatorCode : level.hysteresisCode;
    comparator.lowerCode = level.above ? level.hysteresisCode : level.comparatorCode;
    if (comparator.upperCode == comparator.lowerCode)
        comparator.mode = level.above ? comparatorMode::above : comparatorMode::below;
    else
        comparator.mode = level.above ? comparatorMode::aboveWithHysteresis : comparatorMode::belowWithHysteresis;
}

// The window's condition does not go into these settings. getSignalModifiers expresses "outside"
// by inverting the signal instead.
void setWindow(nKVMRX100::tAnalogTriggerSettings& comparator, const tCoercedWindow& window)
{
    comparator.upperCode = window.upperCode;
    comparator.lowerCode = window.lowerCode;
    comparator.mode = comparatorMode::window;
}

}

void tKMODCartridgeAnalogTriggerSubExpert::initialize(const tExpertContext& context, const tAIScanlist& scanlist,
                                                      tStatus2& status)
{
    if (status.isError()) return;
    // Only the addresses are kept, so the context and the scanlist must outlive this object. The
    // context has to be stored before the comparator is initialized, because caps() reads it.
    _context = &context;
    _scanlist = &scanlist;
    _comparator.initialize(*context.task, nKVRTL100::tEnvironmentID::kernelMode(), caps().supervisor, status);
    _comparator.settings.resource.assign(context.device, nKVMRX100::resourceNames::analogTrigger, 0, status);
    context.terminals->qualifyTerminalName(terminalNames::analogComparisonEvent, context.device, _terminal, status);
}

// Follows pointers without checking them, so it needs initialize to have run and a module that has
// an analog trigger.
const nKVMRX100::tAnalogTriggerCaps& tKMODCartridgeAnalogTriggerSubExpert::caps() const
{
    return *_context->product->aiCaps.module->analogTrigger;
}

void tKMODCartridgeAnalogTriggerSubExpert::setLinkedSettingsIDs(uint32_t miscID, uint32_t processorID, uint32_t spiID)
{
    // The IDs are only stored here. They go out with the thresholds when commitSettings next
    // commits the comparator.
    _comparator.settings.miscID = miscID;
    _comparator.settings.processorID = processorID;
    _comparator.settings.spiID = spiID;
}

// Answers the first channel with this name, or null. Null is no error by itself: the name may
// belong to one of the module's extra sources, and each caller decides what it means.
tKMODCartridgeAIChannelExpert* tKMODCartridgeAnalogTriggerSubExpert::findChannel(
    const tCaseInsensitiveWString& name) const
{
    for (const auto& channel : *_scanlist)
        if (channel->getName() == name) return channel.get();
    return nullptr;
}

bool tKMODCartridgeAnalogTriggerSubExpert::isExtraSource(const tCaseInsensitiveWString& name, tStatus2& status) const
{
    // The capabilities list local names, so each is completed with this device before the
    // comparison. Comparing as terminals rather than as text leaves it to the terminal names to
    // decide which spellings mean the same.
    return std::ranges::any_of(caps().extraSources, [&](const char* local) {
        tCaseInsensitiveWString full;
        _context->terminals->makeTerminalName(_context->device, local, full, status);
        return _context->terminals->denoteSameTerminal(name, full, _context->device, status);
    });
}

bool tKMODCartridgeAnalogTriggerSubExpert::isTriggerSourceServed(const tTextAttribute& source, tStatus2& status)
{
    const uint32_t id = source.getID();
    // These two attributes hold a list of names and have no entry in sourceRules. They must branch
    // off here, or the lookup below would refuse them as not supported.
    if (id == attributes::startTriggerMultiEdgeSources || id == attributes::referenceTriggerMultiEdgeSources)
        return areMultiEdgeSourcesServed(source, status);
    const tSourceRule* rule = ruleOf(id);
    // An unlisted attribute puts an error into the status, and the next line returns on it. From
    // there on, rule is not null.
    if (!rule) report(status, statuses::notSupported);
    if (status.isError()) return false;

    const tCaseInsensitiveWString& name = source.userDesiredValue;
    const tKMODCartridgeAIChannelExpert* channel = findChannel(name);
    // A name that is no channel of the task is served only as an extra source. If it is none, the
    // answer is false, with no report made here.
    if (!channel) return isExtraSource(name, status);
    // Without a multiplexer, any channel in the scanlist will do. With one, the channel must be
    // the very object that watchableChannel answers: for channels A and B, a start trigger on A
    // passes and one on B is reported.
    if (!_context->product->aiCaps.module->multiplexed || channel == watchableChannel(*_scanlist, rule)) return true;

    auto error = report(status, rule->code);
    error.item(reportItem::deviceGUID, _context->device).setting(id, name).newline();
    if (rule->needsOnlyChannel)
        error.item(reportItem::channelCount, static_cast<uint32_t>(_scanlist->size()));
    else
        error.items(reportItem::attributeInText, std::span<const tCaseInsensitiveWString>());
    return false;
}

// True only if the list is not empty and every name in it is a channel of this module. With three
// names of which two are in the scanlist, found has 2 entries against 3 names, and the answer is
// false.
bool tKMODCartridgeAnalogTriggerSubExpert::areMultiEdgeSourcesServed(const tTextAttribute& sources,
                                                                     tStatus2& status) const
{
    if (!caps().multiEdge) return false;
    const auto names = nKVTAI100::parseColonSyntaxStringToVectorW(sources.userDesiredValue, status);

    tCaseInsensitiveWString firstDevice, device, local;
    tVector<const tKMODCartridgeAIChannelExpert*> found;
    for (const tCaseInsensitiveWString& name : names)
    {
        // The first name sets firstDevice, and every later name is parsed into device and compared
        // with it. The first is left out of the comparison because device is still empty then.
        nKVTAI100::parseNameToComponentsW(name, &name == names.begin() ? firstDevice : device, local, status);
        if (&name != names.begin() && device != firstDevice)
            withPremise(report(status, statuses::multiEdgeSourcesOnTwoDevices), sources.getID(),
                        sources.userDesiredValue);
        const tKMODCartridgeAIChannelExpert* channel = findChannel(name);
        // found never holds null, so a name that is no channel here counts zero times and is not
        // mistaken for a repeated one.
        if (std::ranges::count(found, channel) != 0)
            report(status, statuses::triggerChannelTwice).item(reportItem::channelName, name);
        if (channel) found.append(channel);
        if (!checkAllocation(found, status)) return false;
    }
    return !found.empty() && found.size() == names.size();
}

// Adds to names without clearing it. A multiplexed module offers at most one channel, and none for
// a source attribute without a rule; the extra sources are offered in either case.
void tKMODCartridgeAnalogTriggerSubExpert::appendValidTriggerSources(uint32_t sourceID,
                                                                     tVector<tCaseInsensitiveWString>& names,
                                                                     tStatus2& status)
{
    if (status.isError()) return;
    if (!_context->product->aiCaps.module->multiplexed)
        for (const auto& channel : *_scanlist) names.append(channel->getName());
    else if (const tKMODCartridgeAIChannelExpert* channel = watchableChannel(*_scanlist, ruleOf(sourceID)))
        names.append(channel->getName());

    for (const char* local : caps().extraSources)
    {
        // Declared inside the loop because its content is moved into the list. After an error
        // nothing more is added, so no half-made name gets in.
        tCaseInsensitiveWString full;
        _context->terminals->makeTerminalName(_context->device, local, full, status);
        if (!status.isError()) names.append(std::move(full));
    }
    checkAllocation(names, status);
}

// Every trigger joins the list, but of several edges only the last one stays in _latestEdge. The
// registration points to the trigger's attributes, which the analysis reads and writes later, so
// they must live until forgetTriggers.
void tKMODCartridgeAnalogTriggerSubExpert::registerTrigger(const tAnalogTriggerRegistration& trigger, tStatus2& status)
{
    if (status.isError()) return;
    if (!_registrations.append(trigger)) report(status, statuses::outOfMemory);
    if (!status.isError() && trigger.typeValue == values::triggerType::analogEdge) _latestEdge = trigger;
}

void tKMODCartridgeAnalogTriggerSubExpert::registerMultiEdgeTrigger(const tMultiEdgeRegistration& trigger,
                                                                    tStatus2& status)
{
    if (!status.isError()) _multiEdge = trigger;
}

// The coerced levels and the window stay as they were. Nothing reads them while _kind is none and
// both edge registrations are empty.
void tKMODCartridgeAnalogTriggerSubExpert::forgetTriggers()
{
    _registrations.clear();
    _latestEdge = {};
    _multiEdge = {};
    _kind = tKind::none;
}

// For a module that compares samples the answer is fixed by its capabilities. Otherwise being
// outside the window and pausing each invert the signal, and together they cancel out: inside
// without pause gives 0, outside without pause gives inverted, and outside with pause gives 0
// again. A level counts as not outside, as its direction is already in the comparator's mode, so
// it is inverted only when it pauses.
uint32_t tKMODCartridgeAnalogTriggerSubExpert::getSignalModifiers(bool pauses, tStatus2& status) const
{
    if (caps().sampleCompare) return caps().signalModifier == 1 ? signalModifier::inverted : 0;
    // Reached when no analysis has found a kind since forgetTriggers. The error is put into the
    // status, and the value returned then has no meaning.
    if (_kind == tKind::none) report(status, statuses::internalFault);
    const bool isOutside = _kind == tKind::window && _window.condition != values::windowCondition::insideWindow;
    return isOutside != pauses ? signalModifier::inverted : 0;
}

void tKMODCartridgeAnalogTriggerSubExpert::commitSettings(tStatus2& status)
{
    if (status.isError()) return;
    // Uncommitting instead of merely returning takes back the settings of an earlier commit, which
    // would otherwise stay in force after the task has lost its trigger.
    if (_kind == tKind::none || caps().sampleCompare) return _comparator.uncommit(status);
    _comparator.settings.enabled = 1;
    _comparator.settings.acCoupled = _isACCoupled;
    if (_kind == tKind::level)
        setLevel(_comparator.settings, _level);
    else
        setWindow(_comparator.settings, _window);
    _comparator.commit(tUpdateMode::plain, status);
}

// Only a channel has a scan code, so even an extra source that isTriggerSourceServed accepts is
// reported here. The 0 returned then is a filler and no valid code.
uint32_t tKMODCartridgeAnalogTriggerSubExpert::scanCodeOf(const tCaseInsensitiveWString& name, tStatus2& status) const
{
    if (tKMODCartridgeAIChannelExpert* channel = findChannel(name))
        return channel->getTerminalSubExpert().getScanlistChannelCodes(status).compressedIndex;
    reportSourceNotServed(attributes::startTriggerAnalogEdgeSource, name, status);
    return 0;
}

void tKMODCartridgeAnalogTriggerSubExpert::fillTriggerChannelEntries(tVector<nKVMRX100::tTriggerChannelEntry>& entries,
                                                                     tStatus2& status) const
{
    if (status.isError()) return;
    entries.clear();
    const auto append = [&](const tCaseInsensitiveWString& source, const tCoercedLevel& level, int32_t slope) {
        // Passing through int32_t keeps the sign of a negative sample code, so that -2 is stored
        // as 0xFFFFFFFE.
        entries.append(nKVMRX100::tTriggerChannelEntry{.scanCode = scanCodeOf(source, status),
                                                       .hysteresisCode = level.hysteresisCode,
                                                       .levelCode = static_cast<uint32_t>(int32_t{level.sampleCode}),
                                                       .slope = slope});
    };

    // A single edge goes before a multi-edge trigger, in the same order as in analyzeTriggers, so
    // the levels read here belong to the trigger that was analyzed. With neither, the list stays
    // empty.
    if (_latestEdge.type)
    {
        const tCaseInsensitiveWString& source = _latestEdge.source->getValue(status);
        append(source, _level, _latestEdge.condition->getValue(status));
    }
    else if (_multiEdge.type && _multiEdge.checkLengths(status))
    {
        const tVector<tCaseInsensitiveWString> sources = multiEdgeSources(status);
        // The levels come from the last analysis, while the sources are parsed anew. If the counts
        // differ, the error keeps the loop from starting and from reading past the end of
        // _multiEdgeLevels.
        if (_multiEdgeLevels.size() != sources.size()) report(status, statuses::internalFault);
        for (size_t i = 0; i < sources.size() && !status.isError(); ++i)
            append(sources[i], _multiEdgeLevels[i], _multiEdge.slopes->currentValue[i]);
    }
    checkAllocation(entries, status);
}

void tKMODCartridgeAnalogTriggerSubExpert::addControlOperations(tStep step, tControlList& list, tStatus2& status) const
{
    addOperation(list, _comparator, step, status);
}

}
