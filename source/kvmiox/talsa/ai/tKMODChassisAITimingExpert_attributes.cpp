// Which attributes the expert answers for depends on the chassis and on the modules of the task.
#include "kvmiox/talsa/ai/multiTaskSampleClock.h"
#include "kvmiox/talsa/ai/tKMODChassisAITimingExpert.h"

namespace nKVMEX100
{
namespace
{

namespace id = attributes;

bool isAmong(uint32_t attribute, std::initializer_list<uint32_t> ids)
{
    return std::ranges::find(ids, attribute) != ids.end();
}

bool isOfCartridgeTimer(uint32_t attribute)
{
    return attribute == id::startTriggerRecordSwitch ||
           (attribute >= id::startTriggerFirstDuration && attribute <= id::referenceTriggerRecordCount);
}

bool isOfFilter(uint32_t attribute)
{
    return (attribute >= id::sampleClockFilterEnable && attribute <= id::pauseTriggerFilterSecondEnable) ||
           (attribute >= id::referenceTriggerFilterEnable && attribute <= id::referenceTriggerFilterSecondEnable);
}

bool isOfSeveralTasks(uint32_t attribute)
{
    return attribute >= id::multiTaskTimingCaps && attribute <= id::multiTaskTimebaseSource;
}

}

bool tKMODChassisAITimingExpert::isAvailable(uint32_t attribute, tStatus2& status) const
{
    if (isOfCartridgeTimer(attribute))
        return std::ranges::all_of(_modules.all, [](auto* module) { return aiCapsOf(*module).timerLimits != nullptr; });
    if (isOfFilter(attribute)) return _context->hasFilterLines();
    if (isOfSeveralTasks(attribute)) return _context->keepsTime();

    const bool hasReferenceClock = !_modules.withReferenceClock.empty();
    const uint32_t bus = _context->product->busCaps->kind;
    switch (attribute)
    {
    case id::exportedSignal: return !_context->numbersEngines();

    case id::transferValue1:
    case id::transferValue2: return bus != busKind::usb && bus != busKind::network && !_context->simulated;

    case id::startTriggerTimescale:
    case id::startTriggerTime:
    case id::startTriggerTimestampEnable:
    case id::startTriggerTimestampTimescale:
    case id::startTriggerTimestamp:
    case id::referenceTriggerTimestampEnable:
    case id::referenceTriggerTimestampTimescale:
    case id::referenceTriggerTimestamp:
    case id::sampleClockTimestampEnable:
    case id::sampleClockTimestampTimescale:
    case id::sampleClockTimestamp:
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

    // A module that makes its timebase from a reference clock lets nobody choose it, and shares it with no other kind.
    case id::sampleClockTimebaseRate:
        if (_modules.withReferenceClock.size() == _modules.deltaSigma.size()) return true;
        [[fallthrough]];
    case id::sampleClockTimebaseSource:
    case id::sampleClockTimebaseTerminal:
        if (hasReferenceClock) report(status, statuses::timebaseNotForTheseModules);
        return !hasReferenceClock;

    default: return true;
    }
}

void tKMODChassisAITimingExpert::refreshTerminalName(iAttribute& attribute, tStatus2& status)
{
    // Only the driver will know the engine.
    if (_requestedEngine.retrieval) return;
    const tTerminalNameBuilder names(*_context, _segment);
    if (isAmong(attribute.getID(), {id::sampleClockSource, id::sampleClockTimebaseTerminal}))
        names.buildSegmentTerminalName(attribute, status);
    else if (isAmong(attribute.getID(), {id::sampleClockTerminal, id::startTriggerTerminal,
                                         id::referenceTriggerTerminal, id::pauseTriggerTerminal}))
        names.buildTimingEngineTerminalName(attribute, _engine.getValue(status), tEngineSide::input, status);
}

iAttribute* tKMODChassisAITimingExpert::lookUpOwnAttribute(uint32_t attributeID, tStatus2& status)
{
    if (status.isError() || !_context || !isAvailable(attributeID, status)) return nullptr;
    if (attributeID == id::segmentIndex) selectSegment(status);
    if (isOfSeveralTasks(attributeID)) checkSampleClockIsFree(parts(), _deltaSigma.usesReferenceClock, status);
    if (attributeID == id::multiTaskTimingCaps) describeTimingCaps(parts(), _multiTaskCaps, status);

    iAttribute* attribute = _attributes.getAttributePtr(attributeID, status);
    if (attribute) refreshTerminalName(*attribute, status);
    return status.isError() ? nullptr : attribute;
}

iAttribute* tKMODChassisAITimingExpert::queryTimingAttributePtr(uint32_t attributeID, tStatus2& status)
{
    if (iAttribute* own = lookUpOwnAttribute(attributeID, status)) return own;
    for (iKMODCartridgeAITimingExpert* module : _modules.all)
        if (module->queryTimingAttributePtr(attributeID, status))
            report(status, statuses::onlyModulesHaveAttribute).attribute(reportItem::firstAttributeID, attributeID);
    return nullptr;
}

iAttribute* tKMODChassisAITimingExpert::queryTimingAttributePtr(uint32_t attributeID,
                                                                const tCaseInsensitiveWString& device, tStatus2& status)
{
    if (!checkAllocation(device, status) || !_context) return nullptr;
    if (device == _context->name) return lookUpOwnAttribute(attributeID, status);
    iAttribute* found = nullptr;
    for (iKMODCartridgeAITimingExpert* module : _modules.all)
    {
        iAttribute* its = module->queryTimingAttributePtr(attributeID, device, status);
        if (its && std::exchange(found, its)) report(status, statuses::internalFault);
    }
    return status.isError() ? nullptr : found;
}

iAttribute* tKMODChassisAITimingExpert::queryTimingAttributePtr(uint32_t, uint32_t, tStatus2& status)
{
    report(status, statuses::notSupported);
    return nullptr;
}

uint32_t tKMODChassisAITimingExpert::createTimingAttributeContainer(uint32_t, tStatus2& status)
{
    report(status, statuses::notSupported);
    return 0;
}

void tKMODChassisAITimingExpert::destroyTimingAttributeContainer(uint32_t, tStatus2& status)
{
    report(status, statuses::notSupported);
}

void tKMODChassisAITimingExpert::exportTimingAttributes(iObjectWriter& out, tStatus2& status)
{
    _attributes.exportUserDesiredValues(out, status);
    for (iKMODCartridgeAITimingExpert* module : _modules.all) module->exportTimingAttributes(out, status);
}

}
