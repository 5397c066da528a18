/*
 * Turns short terminal names into full ones with device and, on a chassis of several segments, a
 * segment such as "Segment1/". The free functions take names apart, qualify them for a device and
 * search the chassis's timebases. The builder's methods rest on them and pass their names through
 * inSegment, which leaves the decision to needsSegmentPrefix and the insertion to
 * addSegmentPrefix. A name that already has a segment keeps it, so names may pass through more
 * than once. Errors collect in the status, and a name that can't be built comes back empty.
 */
#include "kvmiox/tTerminalNameBuilder.h"

#include "kvkiwano/format.h"
#include "kvkiwano/numbers.h"
#include "numbers/attributes.h"

using namespace nKVMRX100;

namespace nKVMEX100
{
namespace
{

constexpr tWideView segmentWord = u"Segment";

// Terminals whose names contain one of these exist in each segment. Signals of the first list can be carried from one
// segment to the other.
constexpr tWideView bridgedTokens[] = {u"SyncPulse", u"SampleClock", u"PauseTrigger", u"ReferenceTrigger",
                                       u"StartTrigger"};
constexpr tWideView unbridgedTokens[] = {u"SampleStart",  u"SampleEnd",     u"SamplePulse", u"ScanInProgress",
                                         u"Export_PFI",   u"Import_PFISXB", u"BXB",         u"InternalTrigger",
                                         u"CustomFilter", u"Slot",          u"SampleStop",  u"ChangeDetectionEvent"};

// Looks only behind the device's name, which is the user's choice and may contain any of these words.
bool hasToken(tWideView name, std::span<const tWideView> tokens, tStatus2& status)
{
    const tWideView local = localPartOf(name, status);
    // A token may be just a part of the name: "SampleClockTimebase" counts as bridged because it
    // contains "SampleClock", and "Slot2/Timer" is local to a segment because of "Slot".
    return std::ranges::any_of(tokens, [&](tWideView token) { return local.find(token) != tWideView::npos; });
}

// Calls visit(name, rate) until it answers true.
template <class Visit> void forEachTimebase(const tProductDescriptor& chassis, Visit visit)
{
    // The divided timebases come before the reference clocks, so they win when both match. Taking
    // the smaller size keeps the index inside both tables if their lengths differ.
    if (const tTimebaseCaps* caps = chassis.timebaseCaps)
        for (size_t i = 0; i < std::min(caps->divisors.size(), caps->names.size()); ++i)
            if (visit(caps->names[i], caps->baseRate / caps->divisors[i])) return;
    if (!chassis.chassisCaps) return;
    for (const tReferenceClock& clock : chassis.chassisCaps->referenceClocks)
        if (visit(clock.name, clock.rate)) return;
}

// Answers nothing for an attribute that doesn't tell a terminal of a timing engine.
std::optional<tEngineSignal> signalToldBy(uint32_t attributeID)
{
    switch (attributeID)
    {
    case attributes::sampleClockTerminal: return tEngineSignal::sampleClock;
    case attributes::sampleClockTimebaseTerminal: return tEngineSignal::sampleClockTimebase;
    case attributes::startTriggerTerminal: return tEngineSignal::startTrigger;
    case attributes::referenceTriggerTerminal: return tEngineSignal::referenceTrigger;
    case attributes::pauseTriggerTerminal: return tEngineSignal::pauseTrigger;
    default: return {};
    }
}

}

// Cuts off a leading device: "/Dev1/StartTrigger" gives "StartTrigger", while a name without a
// leading slash comes back whole. "/Dev1" alone is malformed and gives an empty view. The result
// points into the name that was passed in.
tWideView localPartOf(tWideView name, tStatus2& status)
{
    if (!checkAllocation(name, status)) return {};
    if (!name.startsWith(u"/")) return name;
    const size_t slash = name.find(u"/", 1);
    if (slash != tWideView::npos) return name.substr(slash + 1);
    report(status, statuses::terminalNameMalformed).item(reportItem::terminalName, name);
    return {};
}

bool isSegmentLocalTerminal(tWideView name, tStatus2& status)
{
    return hasToken(name, bridgedTokens, status) || hasToken(name, unbridgedTokens, status);
}

bool isSegmentBridgedTerminal(tWideView name, tStatus2& status)
{
    return hasToken(name, bridgedTokens, status);
}

tCaseInsensitiveWString slotTerminal(const tExpertContext& context, tWideView signal, tStatus2& status)
{
    if (status.isError()) return {};
    // Just enough for "Slot", the ten digits of the largest 32-bit number, the slash and the
    // closing zero.
    char16_t slot[16];
    nKVKIWANO_1_0::formatWide(slot, "Slot%u/", context.slotNumber());
    return fullTerminalName(context, context.chassis, tCaseInsensitiveWString::joined({+slot, signal}), status);
}

tCaseInsensitiveWString fullTerminalName(const tExpertContext& context, const tGUID& device, tWideView name,
                                         tStatus2& status)
{
    tCaseInsensitiveWString full;
    if (checkAllocation(name, status)) context.terminals->qualifyTerminalName(name, device, full, status);
    return full;
}

// Empty when the rate isn't set or no timebase has it; otherwise the first match in the order of
// forEachTimebase. The comparison is tolerant because the rates are quotients of floating-point
// numbers.
tWideView findTimebaseNameByRate(f64k rate, const tProductDescriptor& chassis, tStatus2& status)
{
    tWideView found;
    if (status.isError() || !rate.isSet()) return found;
    const tTolerantDouble wanted{rate.getValue(status)};
    forEachTimebase(chassis, [&](tWideView name, double itsRate) {
        if (wanted == itsRate) found = name;
        return !found.empty();
    });
    return found;
}

void tTerminalNameBuilder::addSegmentPrefix(tCaseInsensitiveWString& name, tStatus2& status) const
{
    if (!needsSegmentPrefix(name, status)) return;
    constexpr uint32_t mostSegments = 9;
    // Segments count from 0 but are named from 1, and the name has room for one digit: 0 becomes
    // "Segment1/", and 8, the last that fits, "Segment9/".
    if (_segment >= mostSegments) report(status, statuses::internalFault);
    if (status.isError()) return;
    const char16_t number[] = {static_cast<char16_t>(u'1' + _segment), u'/', 0};
    // The segment belongs between device and local part. In "/Dev1/StartTrigger" the local part
    // has 12 of 18 characters, so the insertion at 6 gives "/Dev1/Segment1/StartTrigger".
    name.insert(name.size() - localPartOf(name, status).size(),
                tCaseInsensitiveWString::joined({segmentWord, +number}));
    checkAllocation(name, status);
}

tCaseInsensitiveWString tTerminalNameBuilder::qualifyTerminalName(tWideView name, tStatus2& status) const
{
    tCaseInsensitiveWString full;
    if (checkAllocation(name, status)) _terminals.qualifyTerminalName(name, _device, full, status);
    return inSegment(full, _segment, status);
}

// Both names get this builder's segment first, so that a chassis terminal given without a segment
// equals the same one written with it.
bool tTerminalNameBuilder::isSameTerminal(tWideView a, tWideView b, tStatus2& status) const
{
    const tCaseInsensitiveWString first = inSegment(a, _segment, status);
    const tCaseInsensitiveWString second = inSegment(b, _segment, status);
    return _terminals.denoteSameTerminal(first, second, _device, status);
}

// The rate stays unset when no timebase of the chassis has that name.
f64k tTerminalNameBuilder::findTimebaseRateByName(tWideView name, tStatus2& status) const
{
    f64k found;
    forEachTimebase(_product, [&](tWideView itsName, double rate) {
        if (isSameTerminal(name, itsName, status)) found = rate;
        return found.isSet();
    });
    return found;
}

bool tTerminalNameBuilder::isEngineTimebase(tWideView name, tEngineSide side, uint32_t engineOfChassis,
                                            tStatus2& status) const
{
    const uint32_t scheme = _product.chassisCaps->engineScheme;
    const auto terminalOf = side == tEngineSide::input ? inputEngineTerminal : outputEngineTerminal;
    const auto isOf = [&](uint32_t engine) {
        return isSameTerminal(name, terminalOf(tEngineSignal::sampleClockTimebase, scheme, engine, status), status);
    };
    if (scheme != chassisKind::controller) return isOf(engineOfChassis);
    // Under this scheme the engine that was passed in doesn't matter: the timebase of any of the
    // engines 0 to 7 will do, and so will the name made for anyEngine.
    return std::ranges::any_of(std::array<uint32_t, 9>{anyEngine, 0, 1, 2, 3, 4, 5, 6, 7}, isOf);
}

tCaseInsensitiveWString tTerminalNameBuilder::getTimingEngineTerminalName(uint32_t attributeID, uint32_t engine,
                                                                          tEngineSide side, tStatus2& status) const
{
    const std::optional<tEngineSignal> signal = signalToldBy(attributeID);
    // An attribute that signalToldBy doesn't list ends here, so one for a further engine terminal
    // has to be added there first.
    if (!signal || !_product.chassisCaps) report(status, statuses::internalFault);
    if (status.isError()) return {};
    // Only input engines have a reference trigger.
    const bool isInput = side == tEngineSide::input || signal == tEngineSignal::referenceTrigger;
    const auto terminalOf = isInput ? inputEngineTerminal : outputEngineTerminal;
    return qualifyTerminalName(terminalOf(*signal, _product.chassisCaps->engineScheme, engine, status), status);
}

void tTerminalNameBuilder::buildTimingEngineTerminalName(iAttribute& attribute, uint32_t engine, tEngineSide side,
                                                         tStatus2& status) const
{
    const tCaseInsensitiveWString name = getTimingEngineTerminalName(attribute.getID(), engine, side, status);
    if (auto* text = castTo<tTextAttribute>(&attribute, status)) text->setValueIfChanged(name, status);
}

void tTerminalNameBuilder::buildSegmentTerminalName(iAttribute& attribute, tStatus2& status) const
{
    auto* text = castTo<tTextAttribute>(&attribute, status);
    // An attribute with a retrieval is left alone. For the others the current value is rewritten
    // in place, which may be repeated, since a second pass finds the segment and adds none.
    if (text && !text->retrieval) text->setValueIfChanged(inSegment(text->currentValue, _segment, status), status);
}

tTerminalNameBuilder::tBridge tTerminalNameBuilder::buildSegmentBridgeNames(tWideView routeSource, tWideView terminal,
                                                                            tStatus2& status) const
{
    using namespace terminalNames;
    // Holds for two segments only, with _segment 0 or 1: any other value would wrap around.
    const uint32_t otherSegment = 1 - _segment;
    const tWideView signal = terminal.substr(terminal.rfind(u"/") + 1);
    const auto isSource = [&](tWideView timebase) {
        return _terminals.denoteSameTerminal(routeSource, timebase, _chassis, status);
    };

    tBridge bridge;
    // A clock or trigger goes on from its terminal in this segment. A timebase isn't carried across: the other segment
    // takes its own from the same source, of which those three exist only once.
    if (signal != u"SampleClockTimebase" && signal != u"SampleClockTimebaseHF")
        bridge.source = inSegment(terminal, _segment, status);
    else if (isSource(timebase100kHz) || isSource(timebase20MHz) || isSource(timebase80MHz))
        bridge.source.assign(routeSource);
    else
        bridge.source = inSegment(routeSource, otherSegment, status);
    checkAllocation(bridge.source, status);
    // The terminal has to come without a segment. From segment 0, "/Dev1/StartTrigger" on the
    // chassis then runs from "/Dev1/Segment1/StartTrigger" to "/Dev1/Segment2/StartTrigger".
    // inSegment wouldn't change a name that has its segment already, and both ends would be the
    // same.
    bridge.destination = inSegment(terminal, otherSegment, status);
    return bridge;
}

// True only for a chassis of more than one segment, and for a name that has no segment yet,
// belongs to the chassis and contains one of the tokens. A name without a device counts as one of
// _device, so the same short name may need a segment in one builder and none in another.
bool tTerminalNameBuilder::needsSegmentPrefix(tWideView name, tStatus2& status) const
{
    if (!checkAllocation(name, status) || !_product.chassisCaps || _product.chassisCaps->segments <= 1) return false;
    if (hasToken(name, {&segmentWord, 1}, status)) return false;
    tGUID owner;
    tNarrowString local;
    _terminals.splitTerminalNameForDevice(name, _device, owner, local, status);
    return owner == _chassis && isSegmentLocalTerminal(name, status);
}

tCaseInsensitiveWString tTerminalNameBuilder::inSegment(tWideView name, uint32_t segment, tStatus2& status) const
{
    if (status.isError()) return {};
    tCaseInsensitiveWString copy(name);
    // addSegmentPrefix works with its builder's own segment, so a temporary builder stands in for
    // the wanted one. That is how buildSegmentBridgeNames reaches the other segment.
    tTerminalNameBuilder(_terminals, _product, _chassis, segment, _device).addSegmentPrefix(copy, status);
    return status.isError() ? tCaseInsensitiveWString() : std::move(copy);
}

}
