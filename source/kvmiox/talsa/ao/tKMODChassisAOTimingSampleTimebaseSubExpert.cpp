#include "kvmiox/talsa/ao/tKMODChassisAOTimingSampleTimebaseSubExpert.h"

#include "kvkiwano/numbers.h"
#include "kvmiox/routeUtils.h"
#include "kvmiox/settingReports.h"
#include "kvmiox/terminalNames.h"
#include "numbers/values.h"

using namespace nKVMEX100::terminalNames;

namespace nKVMEX100
{
namespace
{

using tSubExpert = tKMODChassisAOTimingSampleTimebaseSubExpert;

constexpr char sourceFile[] = "source\\kvmiox\\talsa\\ao\\tKMODChassisAOTimingSampleTimebaseSubExpert";

bool isFastAlready(tWideView localName, const nKVMRX100::tKMODCartridgeCaps* module)
{
    if (localName.endsWith(highFrequency)) return true;
    if (!module) return isMasterTimebaseName(localName);
    return module->timebaseExport != 0 && (localName == timebase12M8Hz || localName == timebase13M1072Hz);
}

}

tSubExpert::tKMODChassisAOTimingSampleTimebaseSubExpert() : tFixedFreqTimebaseSubExpert({sourceFile, 219, 259}) {}

void tSubExpert::initialize(const tExpertContext& context, tMIOAttributeMap& map,
                            nKVMRX100::tDeferredRoutingSettings& routes, tStatus2& status)
{
    tFixedFreqTimebaseSubExpert::initialize(context, map, routes, status);
    map.addAttributes(listOf(&divisor, &terminal, &_exportTerminals), status);
    terminal.setAllValues(fullTerminalName(context, context.device, aoTimebase, status), status);
}

void tSubExpert::releaseTimebase(tWideView engineTerminal, tStatus2& status)
{
    releaseRoute(status);
    terminal.setValueIfChanged(fullTerminalName(*_context, _context->device, engineTerminal, status), status);
}

void tSubExpert::resolveTimebase(uint32_t candidate, tWideView engineTerminal, bool tellsSource, tStatus2& status)
{
    if (status.isError()) return;
    tCaseInsensitiveWString to = fullTerminalName(*_context, _context->device, engineTerminal, status);
    tCaseInsensitiveWString from = _settleSource(candidate, status);
    terminal.setValueIfChanged(tellsSource ? from : to, status);

    takeFastPaths(from, to, status);
    _compileRoute(from, to, status);

    if (!std::ranges::all_of(_exportTerminals.getValue(status), &tCaseInsensitiveWString::empty))
        report(status, statuses::attributeNotSupported, sourceFile, 327)
            .attribute(reportItem::firstAttributeID, _exportTerminals.getID());
}

// A timebase stays on the ordinary paths only within one chassis, in a task that no other chassis shares.
void tSubExpert::takeFastPaths(tCaseInsensitiveWString& from, tCaseInsensitiveWString& to, tStatus2& status)
{
    if (status.isError() || from.empty()) return;
    tGUID owner;
    tNarrowString unused;
    _context->terminals->splitTerminalNameForDevice(from, _context->chassis, owner, unused, status);
    const tWideView local = localPartOf(from, status);
    const auto* product = nKVMRX100::getProductDescriptorByID(
        _context->hardware->getDeviceConfiguration().getProductNumber(owner, status), status);
    if (status.isError()) return;

    const nKVMRX100::tKMODCartridgeCaps* module = product->moduleCaps;
    if (isFastAlready(local, module)) return takeHighFrequencyPath(to, status);

    const tGUID chassis =
        module ? _context->hardware->getKMODConfiguration().getKMODChassisGUIDFromKMODModule(owner, status) : owner;
    const bool isElsewhere = chassis != _context->chassis;
    if (isElsewhere && !module)
        withSetting(report(status, statuses::valueOutOfRange, sourceFile, 629), source().getID(), from);
    const bool isShared = readSyncRole(*_attributes, status) != values::syncRole::none;
    if (status.isError() || (!isElsewhere && !isShared && local != port0line3)) return;

    const bool isModulesOwn = local == aiTimebase || local == aoTimebase || local == timebase12M8Hz;
    if (module && isModulesOwn) from.replace(from.size() - local.size(), local.size(), u"Oversample");
    takeHighFrequencyPath(from, status);
    takeHighFrequencyPath(to, status);
}

void tSubExpert::coerceSampleClockRate(tDoubleAttribute& sampleRate, nKVMRX100::tCountLimits divisors, tStatus2& status)
{
    if (divisor.state == attributeState::installedDefault) chooseDivisor(sampleRate, divisors, status);
    const double undivided = getCoercedRate(status).isSet() ? _rate.currentValue : 0;
    sampleRate.setValueIfChanged(undivided / divisor.getValue(status), status);
}

void tSubExpert::chooseDivisor(const tDoubleAttribute& sampleRate, nKVMRX100::tCountLimits divisors, tStatus2& status)
{
    if (!getCoercedRate(status).isSet())
        report(status, statuses::divisorNeedsTimebaseRate, sourceFile, 382)
            .conflictingAttribute(_rate.getID(), _rate.currentValue)
            .conflictingAttribute(sampleRate.getID(), sampleRate.currentValue)
            .conflictingAttribute(divisor.getID(), none);

    const double exact = _rate.currentValue / sampleRate.currentValue;
    const uint32_t nearest = roundUpToUInt32(exact);
    if (nearest < divisors.least)
        report(status, statuses::sampleClockRateTooHigh, sourceFile, 394)
            .attributeWithValue(sampleRate.getID(), sampleRate.userDesiredValue)
            .item(reportItem::maximum, getBaseRate() / divisors.least);
    if (exact >= divisors.most + 0.5) report(status, statuses::timebaseDivisorClamped, sourceFile, 399);
    divisor.setValueIfChanged(std::min(nearest, divisors.most), status);
}

}
