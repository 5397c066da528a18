/*
 * Ties the sample clock to the chassis's modules, picks the requested rate that counts, and passes
 * coercion on to each module. initialize has to run first, since it stores the module list that
 * the other two methods walk.
 */
#include "kvmiox/talsa/ai/tKMODChassisAISampleClockSubExpert.h"

#include "kvmiox/talsa/chassisTiming.h"
#include "kvmiox/talsa/input/inputModuleInterfaces.h"

namespace nKVMEX100
{

void tKMODChassisAISampleClockSubExpert::initialize(const tSurroundings& around, const tModuleTimingList& modules,
                                                    tStatus2& status)
{
    _modules = &modules;
    _initialize(around, terminalNames::aiSampleClock, status);
    around.attributes.addAttribute(multiTaskRate, status);
    multiTaskRate.setAllValues(0, status);
}

// Rates rank from the shared one, through a divisor, to the base class's answer. A module base
// rate of 12800000 with divisor 256 gives 50000.
f64k tKMODChassisAISampleClockSubExpert::getRequestedRate(tStatus2& status)
{
    if (status.isError()) return {};
    if (isSet(multiTaskRate)) return multiTaskRate.userDesiredValue;
    // A divisor counts for the timebase that a module makes itself, if one of them does.
    for (const iKMODCartridgeAITimingExpert* module : *_modules)
        if (const auto* caps = module->getContext().product->timebaseCaps;
            isSet(divisor) && caps && caps->singleReference)
            return caps->baseRate / divisor.userDesiredValue;
    return tInputSampleClock::getRequestedRate(status);
}

void tKMODChassisAISampleClockSubExpert::verifyModules(tStatus2& status)
{
    // After a failure the remaining modules aren't called.
    for (iKMODCartridgeAITimingExpert* module : *_modules)
        if (!status.isError()) module->analyzeTiming(status);
}

}
