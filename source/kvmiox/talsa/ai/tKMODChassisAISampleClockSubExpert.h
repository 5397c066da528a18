// The sample clock of an analog-input task on a chassis. Its verification finds a rate at which every module can run.
#pragma once

#include "kvmiox/talsa/ai/tKMODChassisAISampleTimebaseSubExpert.h"
#include "kvmiox/talsa/input/inputModuleInterfaces.h"
#include "kvmiox/talsa/input/tInputSampleClock.h"

namespace nKVMEX100
{

class tKMODChassisAISampleClockSubExpert final : public tInputSampleClock
{
public:
    // What the timing expert tells before each verification.
    struct tConditions
    {
        int32_t timingType = values::sampleTimingType::onDemand;
        bool sharesTimebase = false;   // delta-sigma modules make the clock from an onboard timebase
        bool hasDeltaSigma = false;    // a delta-sigma module has channels
        bool moduleIsTimebase = false; // a module makes its timebase itself, from a reference clock
        bool clockedByModule = false;  // such a module paces the task by its cartridge timer
    };

    // May be called only once. The list may still be empty, and get its modules later.
    void initialize(const tSurroundings&, const tModuleTimingList& modules, tStatus2&);

    f64k getRequestedRate(tStatus2&) override;

    // Puts the channels into the order of the scan, and verifies the timebase and the modules' clocks too.
    void verify(tStatus2&);
    // The highest rate that the last verification found possible, in hertz, before it was rounded to a whole divisor.
    double getRateLimit() const { return _rateLimit; }
    // Has each module coerce its own clocks to what it was told last.
    void verifyModules(tStatus2&);

    tConditions conditions;
    tDoubleAttribute multiTaskRate{attributes::multiTaskSampleClockRate};

private:
    class tVerification;

    bool _isClockedByModule() const override { return conditions.clockedByModule; }

    const tModuleTimingList* _modules = nullptr;
    double _rateLimit = std::numeric_limits<double>::max(); // no limit is known before the first verification
};

}
