#include "kvmiox/tmx5/rvi/tVardoCounterRVIInitializer.h"

#include "kvmiox/initializerFor/sheets/timingChipCounter.h"
#include "kvobxu/tClass.h"

namespace nKVMEX100
{
namespace
{

using nKVEXL200::iAttributeProvider;
using nKVTMX5RLP100::tTMX5Caps;
using nKVTMX5X100::tCounterNameTable;
namespace chip = sheets::timingChip;

const tRegistration<tVardoCounterRVIInitializer> registration{"nKVMEX100::tVardoCounterRVIInitializer"};
const tRegistration<tTimeAwareChassisCounterRVIInitializer> timeAwareRegistration{
    "nKVMEX100::tTimeAwareChassisCounterRVIInitializer"};

// Installs these blocks of the counters' sheet, in their order.
template <const auto&... blocks> void install(iAttributeProvider& provider, tStatus2& status)
{
    (tInstaller{sheets::sheet<blocks>}(provider, status), ...);
}

// An attribute that names a terminal, and the terminal's name on each counter.
struct tTerminalDefault
{
    uint32_t attribute;
    const tCounterNameTable::tNames& names;
};

// Gives attributes the names of one counter's terminals.
void installTerminals(uint32_t counter, std::initializer_list<tTerminalDefault> terminals, iAttributeProvider& provider,
                      tStatus2& status)
{
    if (counter >= tCounterNameTable::counterCount) report(status, statuses::internalFault);
    if (status.isError()) return;
    for (const auto& [attribute, names] : terminals) installTextDefault(attribute, names[counter], provider, status);
}

template <const auto& measurement>
// Installs a measurement that counts ticks of a timebase.
void installTimeMeasurement(uint32_t counter, std::initializer_list<tTerminalDefault> terminals,
                            iAttributeProvider& provider, tStatus2& status)
{
    install<chip::inputChannel, chip::counterTimebase>(provider, status);
    installTerminals(counter, terminals, provider, status);
    install<measurement>(provider, status);
}

void installClocking(const tTMX5Caps& caps, iAttributeProvider& provider, tStatus2& status)
{
    if (caps.singlePoint)
        install<chip::bufferedOrSinglePointAcquisition, chip::timing>(provider, status);
    else
        install<chip::bufferedAcquisition, chip::timing>(provider, status);
}

void installEncoder(uint32_t counter, const tCounterNameTable& names, iAttributeProvider& provider, tStatus2& status)
{
    install<chip::inputChannel>(provider, status);
    installTerminals(counter,
                     {{attributes::positionATerminal, names.counted},
                      {attributes::positionBTerminal, names.auxiliary},
                      {attributes::positionIndexTerminal, names.measured}},
                     provider, status);
    install<chip::encoder>(provider, status);
}

// Pulses are given by their ticks, their times or their frequency.
void checkPulseKind(uint32_t kind, tStatus2& status)
{
    if (kind != pulseSpecification::ticks && kind != pulseSpecification::time && kind != pulseSpecification::frequency)
        report(status, statuses::internalFault);
}

}

void tVardoCounterRVIInitializer::initializeDeviceAttributes(const void*, iAttributeProvider& provider,
                                                             tStatus2& status)
{
    install<chip::device>(provider, status);
}

void tVardoCounterRVIInitializer::initializeTimingAttributes(const tTMX5Caps& caps, iAttributeProvider& provider,
                                                             tStatus2& status)
{
    installClocking(caps, provider, status);
    install<chip::triggers>(provider, status);
}

void tVardoCounterRVIInitializer::initializeChannelAttributes(const void*, const void*, iAttributeProvider& provider,
                                                              tStatus2& status)
{
    install<chip::channel>(provider, status);
}

void tVardoCounterRVIInitializer::initializeCountEdgesChannel(uint32_t counter, const tNames& names,
                                                              iAttributeProvider& provider, tStatus2& status)
{
    install<chip::inputChannel>(provider, status);
    installTerminals(counter,
                     {{attributes::countInputTerminal, names.counted},
                      {attributes::countDirectionTerminal, names.auxiliary},
                      {attributes::countResetTerminal, names.measured}},
                     provider, status);
    install<chip::countEdges>(provider, status);
}

void tVardoCounterRVIInitializer::initializePulseOutputChannel(uint32_t counter, uint32_t kind, const tNames& names,
                                                               iAttributeProvider& provider, tStatus2& status)
{
    install<chip::outputChannel>(provider, status);
    checkPulseKind(kind, status);
    installTerminals(counter, {{attributes::counterOutputTerminal, names.output}}, provider, status);
    if (kind == pulseSpecification::ticks) install<chip::pulseOutputTicks>(provider, status);
    if (kind == pulseSpecification::time) install<chip::pulseOutputTime>(provider, status);
    if (kind == pulseSpecification::frequency) install<chip::pulseOutputFrequency>(provider, status);
}

void tVardoCounterRVIInitializer::initializePeriodChannel(uint32_t counter, const tNames& names,
                                                          iAttributeProvider& provider, tStatus2& status)
{
    installTimeMeasurement<chip::period>(counter, {{attributes::periodTerminal, names.measured}}, provider, status);
}

void tVardoCounterRVIInitializer::initializeFrequencyChannel(uint32_t counter, const tNames& names,
                                                             iAttributeProvider& provider, tStatus2& status)
{
    installTimeMeasurement<chip::frequency>(counter, {{attributes::frequencyTerminal, names.measured}}, provider,
                                            status);
}

void tVardoCounterRVIInitializer::initializeSemiPeriodChannel(uint32_t counter, const tNames& names,
                                                              iAttributeProvider& provider, tStatus2& status)
{
    installTimeMeasurement<chip::semiPeriod>(counter, {{attributes::semiPeriodTerminal, names.measured}}, provider,
                                             status);
}

void tVardoCounterRVIInitializer::initializeTwoEdgeSeparationChannel(uint32_t counter, const tNames& names,
                                                                     iAttributeProvider& provider, tStatus2& status)
{
    installTimeMeasurement<chip::twoEdgeSeparation>(counter,
                                                    {{attributes::twoEdgeSeparationFirstTerminal, names.auxiliary},
                                                     {attributes::twoEdgeSeparationSecondTerminal, names.measured}},
                                                    provider, status);
}

void tVardoCounterRVIInitializer::initializePulseWidthChannel(uint32_t counter, const tNames& names,
                                                              iAttributeProvider& provider, tStatus2& status)
{
    installTimeMeasurement<chip::pulseWidth>(counter, {{attributes::pulseWidthTerminal, names.measured}}, provider,
                                             status);
}

void tVardoCounterRVIInitializer::initializeLinearEncoderChannel(uint32_t counter, const tNames& names,
                                                                 iAttributeProvider& provider, tStatus2& status)
{
    installEncoder(counter, names, provider, status);
    install<chip::linearEncoder>(provider, status);
}

void tVardoCounterRVIInitializer::initializeAngularEncoderChannel(uint32_t counter, const tNames& names,
                                                                  iAttributeProvider& provider, tStatus2& status)
{
    installEncoder(counter, names, provider, status);
    install<chip::angularEncoder>(provider, status);
}

void tVardoCounterRVIInitializer::initializePulseInputChannel(uint32_t counter, uint32_t kind, const tNames& names,
                                                              iAttributeProvider& provider, tStatus2& status)
{
    install<chip::inputChannel, chip::counterTimebase>(provider, status);
    checkPulseKind(kind, status);
    if (kind == pulseSpecification::ticks)
    {
        installTerminals(counter, {{attributes::pulseInputTicksTerminal, names.measured}}, provider, status);
        install<chip::pulseInputTicks>(provider, status);
    }
    else if (kind == pulseSpecification::time)
    {
        installTerminals(counter, {{attributes::pulseInputTimeTerminal, names.measured}}, provider, status);
        install<chip::pulseInputTime>(provider, status);
    }
    else
    {
        installTerminals(counter, {{attributes::pulseInputFrequencyTerminal, names.measured}}, provider, status);
        install<chip::pulseInputFrequency>(provider, status);
    }
}

void tTimeAwareChassisCounterRVIInitializer::initializeDeviceAttributes(const void*, iAttributeProvider& provider,
                                                                        tStatus2& status)
{
    install<chip::timeAwareDevice, chip::device>(provider, status);
}

void tTimeAwareChassisCounterRVIInitializer::initializeTimingAttributes(const tTMX5Caps& caps,
                                                                        iAttributeProvider& provider, tStatus2& status)
{
    install<chip::timeAwareTiming>(provider, status);
    installClocking(caps, provider, status);
}

void tTimeAwareChassisCounterRVIInitializer::initializeChannelAttributes(const void*, const void*,
                                                                         iAttributeProvider& provider, tStatus2& status)
{
    install<chip::timeAwareChannel, chip::channel>(provider, status);
}

}
