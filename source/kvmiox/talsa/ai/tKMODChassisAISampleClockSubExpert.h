// The sample clock of an analog-input task on a chassis, at a rate at which every module can run.
#pragma once

#include "kvmiox/talsa/ai/tKMODChassisAISampleTimebaseSubExpert.h"
#include "kvmiox/talsa/input/tInputSampleClock.h"

namespace nKVMEX100
{

class iKMODCartridgeAITimingExpert;

class tKMODChassisAISampleClockSubExpert final : public tInputSampleClock
{
public:
    // What the timing expert tells before each verification.
    struct tConditions
    {
        int32_t timingType = values::sampleTimingType::onDemand;
        bool sharesTimebase = false;   // the clock is divided from a timebase that the task has in common with others
        bool hasDeltaSigma = false;    // a delta-sigma module has channels
        bool moduleIsTimebase = false; // a module has a timebase of its own
        bool clockedByModule = false;  // and the task runs on the cartridge timer
    };

    // Only once. The modules may come later.
    void initialize(const tSurroundings&, const tVector<iKMODCartridgeAITimingExpert*>& modules, tStatus2&);

    f64k getRequestedRate(tStatus2&) override;

    // Puts the channels into the order of the scan, and verifies the timebase and the modules' clocks too.
    void verify(tStatus2&);
    // Before it was rounded to a whole divisor.
    double getRateLimit() const { return _rateLimit; }
    void verifyModules(tStatus2&);

    tConditions conditions;
    tDoubleAttribute multiTaskRate{attributes::multiTaskSampleClockRate};

private:
    class tVerification;

    bool _isClockedByModule() const override { return conditions.clockedByModule; }

    const tVector<iKMODCartridgeAITimingExpert*>* _modules = nullptr;
    double _rateLimit = std::numeric_limits<double>::max(); // until a verification knows it
};

}
