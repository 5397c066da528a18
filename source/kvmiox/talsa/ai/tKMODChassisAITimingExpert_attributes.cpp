// Which attributes the expert answers for depends on the chassis and on the modules of the task.
#include "kvmiorlp/tModuleAICaps.h"
#include "kvmiox/talsa/ai/multiTaskSampleClock.h"
#include "kvmiox/talsa/ai/tKMODChassisAITimingExpert.h"

namespace nKVMEX100
{
namespace
{

namespace id = attributes;

bool isOfCartridgeTimer(uint32_t attribute)
{
    return attribute == id::startTriggerRecordSwitch ||
           (attribute >= id::startTriggerFirstDuration && attribute <= id::referenceTriggerRecordCount);
}

bool isOfSeveralTasks(uint32_t attribute)
{
    return attribute >= id::multiTaskTimingCaps && attribute <= id::multiTaskTimebaseSource;
}

}

bool tKMODChassisAITimingExpert::_isAvailable(uint32_t attribute, tStatus2& status) const
{
    if (isOfCartridgeTimer(attribute))
        return std::ranges::all_of(_modules.all, [](auto* module) { return aiCapsOf(*module).timerLimits != nullptr; });
    if (isOfSeveralTasks(attribute)) return _context->keepsTime();

    const bool hasReferenceClock = !_modules.withReferenceClock.empty();
    switch (attribute)
    {
    case id::absoluteStartTime:
    case id::absoluteStartTimescale:
    case id::absoluteStartTimeOffset: return _context->keepsTime();

    case id::syncPulseTime:
    case id::syncPulseTimescale: return _context->keepsTime() && !_modules.deltaSigma.empty();

    case id::syncPulseType:
    case id::syncPulseSource:
    case id::syncPulseExportTerminals:
    case id::syncPulseMinimumDelay:
    case id::syncPulseDelay:
    case id::moduleDelay:
    case id::addedModuleDelay: return !_modules.deltaSigma.empty();

    case id::dsaTimebaseRate:
    case id::dsaTimebaseSource: return hasReferenceClock;

    // Nobody can choose the timebase of a module that makes it from a reference clock. Its rate is told only when all
    // delta-sigma modules of the task are of that kind.
    case id::sampleClockTimebaseRate:
        if (_modules.withReferenceClock.size() == _modules.deltaSigma.size()) return true;
        [[fallthrough]];
    case id::sampleClockTimebaseSource:
    case id::sampleClockTimebaseTerminal:
        if (hasReferenceClock) report(status, statuses::timebaseNotForTheseModules);
        return !hasReferenceClock;

    default: return tChassisInputTimingExpert::_isAvailable(attribute, status);
    }
}

void tKMODChassisAITimingExpert::_bringUpToDate(uint32_t attributeID, tStatus2& status)
{
    // The segment depends on channels and triggers, which may have changed since the last verification.
    if (attributeID == id::segmentIndex) selectSegment(status);
    // Whoever asks for these wants the task to share a clock with others, so the task has to leave its clock open.
    if (isOfSeveralTasks(attributeID)) checkSampleClockIsFree(parts(), status);
    if (attributeID == id::multiTaskTimingCaps) describeTimingCaps(parts(), _multiTaskCaps, status);
}

}
