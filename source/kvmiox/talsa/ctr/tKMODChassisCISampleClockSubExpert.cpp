/*
 * Settles the sample clock which the chassis and its counter modules share. verify sorts the
 * channels by slot and runs one tVerification, which finds the highest rate, picks a timebase and
 * a divisor for it or for the requested rate, offers the result to the modules, and publishes it
 * once the delay is settled too. The chassis talks to the modules through their attributes and
 * then calls refreshTiming to have them work out their side.
 */
#include "kvmiox/talsa/ctr/tKMODChassisCISampleClockSubExpert.h"

#include "kvmiox/expertToolbox.h"
#include "kvmiox/reportPlaces.h"
#include "kvmiox/talsa/chassisTiming.h"
#include "kvmiox/talsa/ctr/iKMODCartridgeCITimingExpert.h"
#include "kvmiox/talsa/input/tSampleClockVerification.h"

namespace nKVMEX100
{
namespace
{

using namespace statuses;

constexpr char sourceFile[] = "source\\kvmiox\\talsa\\ctr\\tKMODChassisCISampleClockSubExpert";
// For errors of the timebase step, which are reported under a source name of their own.
constexpr char timebaseSourceFile[] = "source\\kvmiox\\talsa\\ctr\\tKMODChassisCISampleTimebaseSubExpert";

}

// One verification. Its steps stand in their order, and each works from what those before it have found.
class tKMODChassisCISampleClockSubExpert::tVerification : tSampleClockVerification
{
public:
    // Dereferences the clock's list of modules, so initialize must have run before.
    tVerification(tKMODChassisCISampleClockSubExpert& itsClock, const nKVMRX100::tChassisCounterCaps& caps,
                  int32_t timingType, tStatus2& itsStatus)
        : tSampleClockVerification(itsClock,
                                   {caps.leastTicksPerChannel, caps.delayTicks.least, caps.sampleClockDivisors,
                                    caps.delayTicks, caps.defaultDelayTicks},
                                   timingType, itsClock.rate.userDesiredValue, itsStatus),
          _modules(*itsClock._modules)
    {}

    void run();

private:
    // Does a step whose errors users know by places of the driver's own numbering.
    template <class Step> void at(std::initializer_list<tLineOfCode> lines, Step step)
    {
        withPlaces(status, sourceFile, lines, step);
    }

    void tellModules(uint32_t id, f64k value);
    void refreshModules(tStatus2& theirStatus);
    void findHighestRate();
    void chooseTimebase();
    void chooseRate();
    void offerRateToModules();

    // The list belongs to the timing expert. This is a reference, not a copy.
    const tCounterModuleList& _modules;
};

void tKMODChassisCISampleClockSubExpert::tVerification::run()
{
    // Comes first because its result stands in for the rate when the user has asked for none.
    findHighestRate();
    chooseTimebase();
    at({{divisorWithExternalClock, 479}, {startDelayConflict, 491}, {internalFault, 506}},
       [&] { _chooseSource(false, startDelayConflict); });
    at({{divisorNeedsTimebaseRate, 530}, {sampleClockRateTooHigh, 543}, {sampleClockRateRaised, 549}},
       [&] { chooseRate(); });
    at({{moduleRefusesRate, 617}}, [&] { offerRateToModules(); });
    // The place of a rate that is too high depends on whether the user set the divisor.
    at({{sampleClockRateTooHigh, isSet(clock.divisor) ? 645u : 656u}, {internalFault, 662}}, [&] { _checkRate(); });
    // Unlike the refresh in offerRateToModules, this one puts errors of the modules straight into
    // the status of the verification.
    refreshModules(status);

    f64k delay;
    at({{delayNeedsTimebaseRate, 700}, {internalFault, 706}, {convertDelayTooShort, 752}, {convertDelayTooLong, 773}},
       [&] { delay = _coerceDelay(); });
    at({{internalFault, 788}}, [&] { _publish(_computeConversions(), delay); });
}

// Without a value, the modules go back to their default, whatever they were told before.
void tKMODChassisCISampleClockSubExpert::tVerification::tellModules(uint32_t id, f64k value)
{
    if (value.isSet()) return handToModules<double>(_modules, id, value.getValue(status), status);
    // A module without this attribute is passed over.
    for (iKMODCartridgeCITimingExpert* module : _modules)
        if (auto* attribute = optionalAttribute<double>(*module, id, status)) attribute->resetToDefault(status);
}

void tKMODChassisCISampleClockSubExpert::tVerification::refreshModules(tStatus2& theirStatus)
{
    // Stops at the first module that fails, so those behind it are not refreshed. The status is a
    // parameter so that offerRateToModules can collect the outcome apart.
    for (iKMODCartridgeCITimingExpert* module : _modules)
        if (!theirStatus.isError()) module->refreshTiming(theirStatus);
}

void tKMODChassisCISampleClockSubExpert::tVerification::findHighestRate()
{
    // The modules have to be up to date before their limits are read.
    refreshModules(status);
    _highestRate = _computeConversions().highestScanRate;
    // The slowest one decides: a chassis limit of 100 kHz with modules of 50 kHz and 80 kHz gives
    // 50 kHz. A module that gives no value does not lower the limit.
    for (iKMODCartridgeCITimingExpert* module : _modules)
        if (const auto highest = moduleValue<double>(*module, attributes::maximumSampleClockRate, status))
            _highestRate = std::min(_highestRate, *highest);
}

void tKMODChassisCISampleClockSubExpert::tVerification::chooseTimebase()
{
    const tTextAttribute& source = _around.timebase.source;
    // The place of a mismatch tells three cases apart: no source set, the onboard clock named by
    // the user, and another source.
    const uint32_t mismatchLine = !isSet(source) ? 286 : isOnboardClock(source.userDesiredValue) ? 252 : 266;
    const f64k wanted = clock.getRequestedRate(status);
    withPlaces(status, timebaseSourceFile, {{timebaseMismatch, mismatchLine}, {internalFault, 337}},
               [&] { _chooseTimebase(wanted.isSet() ? wanted : _highestRate); });
}

void tKMODChassisCISampleClockSubExpert::tVerification::chooseRate()
{
    // An internal clock gets its rate from the divisor: 12.8 MHz divided by 256 gives 50 kHz. With
    // an external clock, the rate can only be the one stated by the user, and is not set here if
    // there is none.
    if (_isInternal)
    {
        _chooseDivisor(isSet(clock.divisor));
        _limitDivisor();
        _rate = _timebaseRate / _divisor;
    }
    else if (!_isOnDemand() && isSet(clock.rate))
        _rate = _requestedRate;

    // Without a known timebase rate there is no divisor to count with, and the highest rate stays
    // as it was found.
    if (status.isError() || !_timebaseRate.isSet()) return;
    // A timebase of 10 MHz and a limit of 3 MHz give 3.33, rounded up to a divisor of 4, and so a
    // highest rate of 2.5 MHz. A divisor of 3 would go above the limit.
    const double timebaseRate = _timebaseRate.getValue(status);
    // The highest rate is one that a divisor can make.
    const uint32_t leastDivisor = ceilToUInt32(timebaseRate / _highestRate, _tolerance);
    // The divisor is 0 when the limit is infinite. The limit then stays infinite, without a
    // division by zero.
    _highestRate = leastDivisor == 0 ? std::numeric_limits<double>::infinity() : timebaseRate / leastDivisor;
}

// The modules coerce the rate, and may refuse it. Their verdict is merged with that of the chassis.
void tKMODChassisCISampleClockSubExpert::tVerification::offerRateToModules()
{
    // An unset rate takes the modules back to their default, so nothing is left over from an
    // earlier verification.
    tellModules(attributes::sampleClockRate, _rate);
    tellModules(attributes::maximumSampleClockRate, _highestRate);
    if (status.isError()) return;
    // Kept apart from status, so that a refusal by a module can still be told from an error of the
    // chassis when the two are merged.
    tStatus2 verdict;
    refreshModules(verdict);
    _mergeVerdictOfModules(verdict);
}

void tKMODChassisCISampleClockSubExpert::initialize(const tSurroundings& around, const tCounterModuleList& modules,
                                                    tStatus2& status)
{
    const uint32_t scheme = around.context.chassisCaps().engineScheme;
    if (scheme != chassisKind::chassis && scheme != chassisKind::controller)
        report(status, unknownValue, sourceFile, 195);
    // Only the address is kept. Modules that join later are therefore seen, and the list has to
    // outlive the clock.
    _modules = &modules;
    _initialize(around, inputEngineTerminal(tEngineSignal::sampleClock, scheme, 0, status), status);
}

// The device expert's compile relies on the sorting done here, for its list of counters as well as
// for its scan. After an earlier error neither the sorting nor the verification takes place.
void tKMODChassisCISampleClockSubExpert::verify(int32_t timingType, tStatus2& status)
{
    if (status.isError()) return;
    // The order comes first, so that the channels' offsets follow the order of their samples.
    sortByInsertion(_around->channels,
                    [](const auto& a, const auto& b) { return a->getSlotNumber() < b->getSlotNumber(); });
    tVerification(*this, *_around->context.product->counterCaps.chassis, timingType, status).run();
}

void tKMODChassisCISampleClockSubExpert::commit(tStatus2& status)
{
    withPlaces(status, sourceFile, {{internalFault, 995}}, [&] { tInputSampleClock::commit(status); });
}

}
