/*
 * Brings a module's oversample clock to where it is used, by way of three routes: from the chosen
 * source to the slot's line, from that line back into the module, and on to the terminals that the
 * user exports to. prepare fills in the source and the edge that commit reads, so it has to run
 * first. On a chassis that doesn't route the names as they stand, commit first has them changed to
 * those of a fast path. After that it decides whether the module is the master, is fed directly or
 * takes the clock from the slot, and releases the routes that this case doesn't need.
 */
#include "kvmiox/talsa/ai/moduleClocks/tKMOD_DSACartridgeAISampleTimebaseSubExpert.h"

#include "kvmiorlp/tKMODCartridgeCaps.h"
#include "kvmiox/routeUtils.h"

using namespace nKVMRX100;
using namespace nKVMEX100::terminalNames;

namespace nKVMEX100
{
namespace
{

constexpr const char* sourceFile = "source\\kvmiox\\talsa\\ai\\tKMOD_DSACartridgeAISampleTimebaseSubExpert";

// These index _routes, so their order has to be that of rows.
enum
{
    sourceRoute,
    returnRoute,
    exportRoute
};

// The first two rows name no destination and the third no source, because commit and passOn work
// these out. commit also hands over the source of the first row itself, since a module with a
// reference clock takes it from another attribute.
constexpr tRouteRow rows[] = {{.source = chosenBy(attributes::sampleClockTimebaseSource),
                               .polarity = polarityChosenBy(attributes::sampleClockTimebaseActiveEdge)},
                              {.source = inSlot(u"ExportOversample")},
                              {.defaultsToChassis = true,
                               .destination = chosenBy(attributes::sampleClockTimebaseExportTerminals),
                               .refusesIdenticalTerminals = true}};

void refuseExport(uint32_t line, tStatus2& status)
{
    report(status, statuses::attributeNotSupported, sourceFile, line)
        .attribute(reportItem::firstAttributeID, attributes::sampleClockTimebaseExportTerminals);
}

}

struct tKMOD_DSACartridgeAISampleTimebaseSubExpert::tTerminal
{
    tGUID device;
    tWideView local; // a part of the name that was split
};

tKMOD_DSACartridgeAISampleTimebaseSubExpert::tTerminal tKMOD_DSACartridgeAISampleTimebaseSubExpert::split(
    tWideView fullName, tStatus2& status) const
{
    tTerminal terminal;
    tNarrowString local;
    _module.context->terminals->splitTerminalNameForDevice(fullName, _module.context->chassis, terminal.device, local,
                                                           status);
    // The narrow copy is dropped. local is a view into fullName, so it holds only while that
    // string lives and stays unchanged.
    terminal.local = localPartOf(fullName, status);
    return terminal;
}

void tKMOD_DSACartridgeAISampleTimebaseSubExpert::initialize(tStatus2& status)
{
    _module.attributes.addAttributes(listOf(&_activeEdge, &_rate, &_source, &_exportTerminals), status);
    if (hasReferenceClock()) _module.attributes.addAttributes(listOf(&_referenceRate, &_referenceSource), status);
    _routes.initialize(*_module.context, rows, &_module.attributes, status);
}

tWideView tKMOD_DSACartridgeAISampleTimebaseSubExpert::ownTerminal() const
{
    return hasReferenceClock() ? timebase12M8Hz : aiTimebase;
}

void tKMOD_DSACartridgeAISampleTimebaseSubExpert::preferEdge(int32_t edge, tStatus2& status)
{
    // Only the user's choice is protected, so a later call replaces an earlier one: the falling
    // edge from prepare gives way to the rising one that commit prefers for a direct clock.
    if (!_activeEdge.isSetByUser()) _activeEdge.set(attributeState::setByExpert, edge, status);
}

void tKMOD_DSACartridgeAISampleTimebaseSubExpert::prepare(tStatus2& status)
{
    const tExpertContext& context = *_module.context;
    // With a reference clock, the ordinary source says no more than that the clock is onboard. The
    // terminal itself goes into the reference source below.
    if (hasReferenceClock() && _source.state != attributeState::setByExpert)
        _source.setAllValues(tCaseInsensitiveWString(onboardClock), status);
    if (sourceInUse().state != attributeState::setByExpert)
        sourceInUse().setAllValues(fullTerminalName(context, context.device, ownTerminal(), status), status);
    preferEdge(values::edge::falling, status);
}

void tKMOD_DSACartridgeAISampleTimebaseSubExpert::commit(tStatus2& status)
{
    const tExpertContext& context = *_module.context;
    tCaseInsensitiveWString source = fullTerminalName(context, context.chassis, sourceInUse().getValue(status), status);
    tCaseInsensitiveWString destination = slotTerminal(context, u"ExportOversample", status);
    if (!source.empty() && !context.chassisCaps().routesOversampleAsNamed)
        chooseHighFrequencyPath(source, destination, status);
    // The names may have been rewritten just above, so the split has to follow that. From here on
    // source must stay as it is, because local points into it.
    const auto [device, local] = split(source, status);
    if (status.isError()) return;

    // A controller's clocks reach the module directly.
    const bool isDirect = context.numbersEngines() && device == context.chassis && isMasterTimebaseName(local);
    if (isDirect)
    {
        destination = tCaseInsensitiveWString::joined({ownTerminal(), highFrequency});
        preferEdge(values::edge::rising, status);
    }
    // The edge is read only now, after a direct clock has had its say. Falling inverts the route,
    // and rising leaves it straight.
    _routes[sourceRoute].setInverted(_activeEdge.getValue(status) != values::edge::rising, status);
    _routes[sourceRoute].compile(source, destination, status);

    // The master has nothing to bring in or to pass on.
    const bool isMaster = device == context.device && isOneOf(local, {aiTimebase, aiTimebaseHF, timebase12M8Hz});
    const auto& exports = _exportTerminals.getValue(status);
    // A list that begins with an empty name counts as no export.
    if (isMaster && !exports.empty() && !exports.front().empty()) refuseExport(398, status);
    isMaster ? _routes[exportRoute].release(status) : passOn(source, status);
    // A direct clock already ends at the module's own terminal, so there is nothing to fetch from
    // the slot. It has still been passed on to the exports above.
    if (isMaster || isDirect) return _routes[returnRoute].release(status);
    // The timebase has come as far as the slot, and from there goes into the module.
    _routes[returnRoute].setDestination(ownTerminal(), status);
    _routes[returnRoute].compile(status);
}

// Only some paths of the backplane can carry an oversample clock, and their terminals have names of their own. This
// gives both ends of the route those names. The paths take no clock below 10 MHz.
void tKMOD_DSACartridgeAISampleTimebaseSubExpert::chooseHighFrequencyPath(tCaseInsensitiveWString& source,
                                                                          tCaseInsensitiveWString& line,
                                                                          tStatus2& status)
{
    // On false both names stay as they were, so an ordinary path keeps its plain line. If an error
    // was the reason, commit stops at its own status check.
    if (!adaptSource(source, status)) return;
    constexpr double lowestRate = clockRate::timebase10MHz;
    const double rate = getTimebaseRate(status);
    if (rate < lowestRate)
        report(status, statuses::valueOutOfRange, sourceFile, 600)
            .continuousRangeError(_rate.getID(), rate, lowestRate, _module.timebase().baseRate);
    line.append(highFrequency);
    checkAllocation(line, status);
}

// Turns the name of the source into that of its fast path. False for a source that comes by an ordinary path, and after
// an error.
bool tKMOD_DSACartridgeAISampleTimebaseSubExpert::adaptSource(tCaseInsensitiveWString& source, tStatus2& status)
{
    const tExpertContext& context = *_module.context;
    const auto refuse = [&](int32_t code, uint32_t line) {
        report(status, code, sourceFile, line)
            .attribute(reportItem::firstAttributeID, sourceInUse().getID())
            .item(reportItem::attributeValue, source);
        return false;
    };
    const auto [device, local] = split(source, status);
    const uint32_t productID = context.hardware->getDeviceConfiguration().getProductNumber(device, status);
    if (status.isError()) return false;
    // The error of the lookup itself is dropped, so that an unknown product is reported as an
    // impossible source, together with its name.
    const auto* product =
        withDroppedStatus([&](tStatus2& unknown) { return getProductDescriptorByID(productID, unknown); });
    if (!product) return refuse(statuses::timebaseSourceNotPossible, 513);

    const tKMODCartridgeCaps* module = product->moduleCaps;
    // module is null for a product without module caps, and such a device then counts as its own
    // chassis.
    const tGUID itsChassis =
        module ? context.hardware->getKMODConfiguration().getKMODChassisGUIDFromKMODModule(device, status) : device;
    // A module with a reference clock accepts another module's clock only if that one has a
    // reference clock too.
    if (module && hasReferenceClock() && !(product->timebaseCaps && product->timebaseCaps->singleReference))
        return refuse(statuses::valueOutOfRange, 528);

    // These clocks are on a fast path already.
    const bool isFast = module ? module->timebaseExport && isOneOf(local, {timebase12M8Hz, timebase13M1072Hz})
                               : isMasterTimebaseName(local);
    // Such a name gets no ending, but true still makes the caller change the slot's line.
    if (isFast || local.endsWith(highFrequency)) return !status.isError();
    if (!module && device != context.chassis) return refuse(statuses::valueOutOfRange, 560);

    // A sync role counts as spanning even if the source sits in the same chassis.
    const bool spansChassis =
        readSyncRole(_module.attributes, status) != values::syncRole::none || itsChassis != context.chassis;
    // Within one chassis this line is an ordinary path, so this is false without an error.
    if (!spansChassis && local == port0line3) return false;
    // Only the tail of source is exchanged, so the device in front of it stays. local is no longer
    // valid after that.
    if (module && spansChassis && isOneOf(local, {aiTimebase, aoTimebase, timebase12M8Hz}))
        source.replace(source.size() - local.size(), local.size(), u"Oversample");
    source.append(highFrequency);
    return checkAllocation(source, status);
}

void tKMOD_DSACartridgeAISampleTimebaseSubExpert::passOn(tWideView source, tStatus2& status)
{
    // This is a copy, so the endings added below don't alter what the attribute holds.
    tVector<tCaseInsensitiveWString> terminals = _exportTerminals.getValue(status);
    if (!checkAllocation(terminals, status)) return;
    if (terminals.empty()) return _routes[exportRoute].release(status);
    for (tCaseInsensitiveWString& terminal : terminals)
    {
        if (terminal.empty()) continue;
        const tWideView local = split(terminal, status).local;
        const bool isFast = local.endsWith(highFrequency);
        // The ending is cut off before the comparison, so both forms of these two lines pass. A
        // single other name refuses the whole list, before the route is touched.
        if (!isOneOf(isFast ? local.substr(0, local.size() - highFrequency.size()) : local, {port1line3, port2line3}))
            return refuseExport(662, status);
        if (!isFast && !_module.context->chassisCaps().routesOversampleAsNamed) terminal.append(highFrequency);
    }
    if (!checkAllocation(terminals, status)) return;
    _routes[exportRoute].setSource(source, status);
    _routes[exportRoute].setDestinations(terminals, status);
    _routes[exportRoute].compile(status);
}

}
