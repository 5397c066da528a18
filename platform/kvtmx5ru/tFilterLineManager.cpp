#include "kvtmx5ru/tFilterLineManager.h"

#include "kvfwku/tEnvironmentID.h"
#include "kvobxu/tClass.h"
#include "kvtmx5ru/chipTimebases.h"
#include "numbers/controls.h"

#include <cmath>
#include <limits>

using nKVRTL100::tEnvironmentID;

namespace nKVTMX5X100
{

PLATFORM_CLASS_KEY(tFilterLineSettings);

namespace
{

const tRegistration<tFilterLineSettings> registration{"nKVTMX5R100::tFilterLineSettings"};

// The rate in hertz of the timebase that a filter has when it is told no other.
constexpr double ownTimebaseRate = 80e6;

// Rounds a pulse width up to whole periods of the timebase, since the filter counts these. The small subtraction keeps
// a width that is whole already, but for an error of the last digits.
double coercePulseWidth(nKVEXL200::tAttribute<double>& width, double timebaseRate, tStatus2& status)
{
    const double asked = width.userDesiredValue;
    if (!(asked >= 0) || std::isinf(asked))
        report(status, statuses::valueOutOfRange)
            .continuousRangeError(width.getID(), asked, 0.0, std::numeric_limits<double>::max());
    const double periods = std::ceil(asked * timebaseRate - 1e-7);
    width.setValueIfChanged(periods > 0 && std::isfinite(periods) ? periods / timebaseRate : asked, status);
    return width.currentValue;
}

}

std::unique_ptr<tFilterLineManager> tFilterLineManager::create(nKVRTE220::iPrimitiveSettingsManager& task,
                                                               const tGUID& device, uint32_t filterCount,
                                                               tStatus2& status)
{
    if (status.isError()) return nullptr;
    auto manager = takeNew(new tFilterLineManager(task, filterCount), status);
    if (!manager) return nullptr;
    manager->_record.device = device;
    manager->_id = task.allocateRuntimePrimitiveID(status);
    manager->_record.setRuntimePrimitiveID(manager->_id, status);
    return status.isError() ? nullptr : std::move(manager);
}

tFilterLineManager::~tFilterLineManager()
{
    if (getPrimitiveID() == noRuntimePrimitiveID) return;
    withDroppedStatus([&](tStatus2& dropped) { _task.freeRuntimePrimitiveID(getPrimitiveID(), dropped); });
}

// Without the first flag, but with the second, the line brings its signal into step with the clock and filters nothing.
void tFilterLineManager::addFilterLine(const tTriggerFilterLineSpecification& wanted, tStatus2& status)
{
    releaseFilterLine(wanted.line, status);
    const bool filters = wanted.enable.getValue(status) != 0;
    if (status.isError() || (!filters && wanted.secondEnable.getValue(status) == 0)) return;

    tFilterLine line{wanted.line,     wanted.source.currentValue, wanted.from, wanted.to,
                     wanted.timebase, wanted.attachedAtRunTime};
    if (filters)
    {
        if (!wanted.timebaseSource.currentValue.empty())
            settleTimebaseRate(wanted.timebaseSource, wanted.timebaseRate, status);
        else if (wanted.timebaseRate.userDesiredValue == 0)
            wanted.timebaseRate.setValueIfChanged(ownTimebaseRate, status);
        line.minimumPulseWidth =
            coercePulseWidth(wanted.minimumPulseWidth, wanted.timebaseRate.getValue(status), status);
    }
    if (checkAllocation(line, status) && !_record.lines.tryAppend(std::move(line)))
        report(status, statuses::outOfMemory);
}

void tFilterLineManager::releaseFilterLine(uint32_t line, tStatus2& status)
{
    if (status.isError()) return;
    tVector<tFilterLine>& lines = _record.lines;
    const auto held = std::find_if(lines.begin(), lines.end(), [&](const auto& each) { return each.line == line; });
    if (held != lines.end()) lines.erase(held);
}

void tFilterLineManager::compile(tStatus2& status)
{
    if (_record.lines.size() > _filterCount) report(status, statuses::deviceTaken);
    if (status.isError()) return;
    const bool needed = !_record.lines.empty();
    if (needed && _added)
        _task.updatePrimitiveSettings(_record, tEnvironmentID::kernelMode(), 1, status);
    else if (needed)
        _task.addPrimitiveSettings(_record, filterLineSupervisorClassName, tEnvironmentID::kernelMode(), status);
    else if (_added)
        _task.removePrimitiveSettings(getPrimitiveID(), tEnvironmentID::kernelMode(), status);
    if (!status.isError()) _added = needed;
}

void tFilterLineManager::addCommitControlOperations(tControlList& list, tStatus2& status) const
{
    if (_added && !status.isError()) list.add({getPrimitiveID(), controls::supervisor::commit}, status);
}

void tFilterLineManager::addUncommitControlOperations(tControlList& list, tStatus2& status) const
{
    if (_added && !status.isError()) list.add({getPrimitiveID(), controls::supervisor::uncommit}, status);
}

}
