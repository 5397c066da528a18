/*
 * Settles the source of the sample timebase, routes it to the engine, and works out the divisor
 * and the sample rate that follow from it. In resolveTimebase the settled source and the engine's
 * terminal pass through takeFastPaths, which may rewrite both, and then go to the route. The rate
 * is a separate path: coerceSampleClockRate divides the coerced timebase rate by the divisor,
 * after chooseDivisor has picked one where it is still at its default.
 */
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

}

tSubExpert::tKMODChassisAOTimingSampleTimebaseSubExpert() : tFixedFreqTimebaseSubExpert({sourceFile, 219, 259}) {}

void tSubExpert::initialize(const tExpertContext& context, tMIOAttributeMap& map,
                            nKVMRX100::tDeferredRoutingSettings& routes, tStatus2& status)
{
    tFixedFreqTimebaseSubExpert::initialize(context, map, routes, status);
    map.addAttributes(listOf(&divisor, &terminal, &_exportTerminals), status);
    // Until a compile names the terminal of an engine, the attribute answers with the general
    // timebase terminal of the device.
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
    // Set before takeFastPaths, which changes both names in place. Users thus read the ordinary
    // name, while the route gets the fast one.
    terminal.setValueIfChanged(tellsSource ? from : to, status);

    takeFastPaths(from, to, status);
    _compileRoute(from, to, status);

    // An empty list passes, and so does one with nothing but empty names. A single real name is
    // enough for the report.
    if (!std::ranges::all_of(_exportTerminals.getValue(status), &tCaseInsensitiveWString::empty))
        report(status, statuses::attributeNotSupported, sourceFile, 327)
            .attribute(reportItem::firstAttributeID, _exportTerminals.getID());
}

// A timebase stays on the ordinary paths only within one chassis, in a task that no other chassis shares.
void tSubExpert::takeFastPaths(tCaseInsensitiveWString& from, tCaseInsensitiveWString& to, tStatus2& status)
{
    if (status.isError() || from.empty()) return;
    tOutputTimebaseSource timebase(from, *_context, status);
    if (!timebase.isFastAlready)
    {
        if (timebase.isInOtherChassis && !timebase.isOfModule)
            withSetting(report(status, statuses::valueOutOfRange, sourceFile, 629), source().getID(), from);
        const bool isShared = readSyncRole(*_attributes, status) != values::syncRole::none;
        // Within one chassis and an unshared task the ordinary path will do, except for
        // port0line3, which has to move even then. A source that is fast already never gets to
        // this test.
        if (!timebase.isInOtherChassis && !isShared && localPartOf(from, status) != port0line3) return;
    }
    timebase.moveToFastPath(status);
    takeHighFrequencyPath(to, status);
}

void tSubExpert::coerceSampleClockRate(tDoubleAttribute& sampleRate, nKVMRX100::tCountLimits divisors, tStatus2& status)
{
    if (divisor.state == attributeState::installedDefault) chooseDivisor(sampleRate, divisors, status);
    // A timebase of 100 MHz and a divisor of 4 give 25 MHz. Without a coerced timebase rate the
    // sample rate becomes 0.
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
    // The limit is told as a rate: with a base rate of 100 MHz and a least divisor of 4, the
    // maximum in the report is 25 MHz.
    if (nearest < divisors.least)
        report(status, statuses::sampleClockRateTooHigh, sourceFile, 394)
            .attributeWithValue(sampleRate.getID(), sampleRate.userDesiredValue)
            .item(reportItem::maximum, getBaseRate() / divisors.least);
    // With a largest divisor of 1000, an exact quotient of 1000.4 becomes 1000 without a word, as
    // rounding would have it. From 1000.5 on the divisor is still 1000, but the clamping is
    // reported.
    if (exact >= divisors.most + 0.5) report(status, statuses::timebaseDivisorClamped, sourceFile, 399);
    divisor.setValueIfChanged(std::min(nearest, divisors.most), status);
}

}
