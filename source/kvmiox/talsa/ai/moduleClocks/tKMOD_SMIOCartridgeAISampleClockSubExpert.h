// The clock of a module with a converter for each channel, all of which sample at the same instant.
#pragma once

#include "kvmiox/talsa/ai/moduleClocks/tModuleSampleClock.h"

namespace nKVMEX100
{

class tKMOD_SMIOCartridgeAISampleClockSubExpert final : public tTriggeredConverterClock
{
public:
    using tTriggeredConverterClock::tTriggeredConverterClock;

    void initialize(tStatus2&) override;
    void coerce(tStatus2&) override;
    void commit(tStatus2&) override;

private:
    struct tConversion
    {
        double delay = 0; // seconds from the sample clock until the result is there
        double highestRate = std::numeric_limits<double>::infinity(); // scans per second
    };

    uint32_t addedTicks(tStatus2&) const;
    tConversion planConversion(tChannel&, uint32_t added, tStatus2&);
    void planOwnPace(uint32_t added, tStatus2&);
    tConversion conversionInMode(uint32_t added, tStatus2&);
    tConversion conversionOf(uint32_t ticks) const;
    void sortChannelsByPhysicalChannel(tStatus2&);
    uint32_t timerDivisor(tStatus2&);

    tDoubleAttribute _delay{attributes::moduleSampleClockDelay}; // seconds
};

}
