/*
 * Checks the sample counts that a user asks for against what the timing engine can count, and
 * writes them into the engine's record. verify looks at the values asked for and reports the first
 * count that doesn't fit, while fill reads the values in effect. Both take the pretrigger count as
 * 0 when there is no reference trigger. fill relies on an earlier verify, because it subtracts the
 * pretrigger count from the total and narrows the result to 32 bits without a check of its own.
 */
#include "kvmiox/talsa/input/tInputAcquisition.h"

#include "kvkiwano/numbers.h"
#include "kvmior/records/timingRecords.h"
#include "kvmiorlp/chassisCaps.h"
#include "kvmiox/settingReports.h"

namespace nKVMEX100
{
namespace
{

void checkCountsAroundTrigger(uint64_t samples, uint32_t pretrigger, const nKVMRX100::tSampleLimits& limits,
                              tStatus2& status)
{
    // The sum is formed in 64 bits so that it can't wrap, and passing this test also keeps the
    // subtraction below from going under zero. With a fewest of 2 and 100 pretrigger samples, 101
    // samples are refused and 102 pass.
    if (samples < uint64_t{pretrigger} + limits.fewest)
    {
        withSetting(report(status, statuses::fewerSamplesThanPretrigger), attributes::pretriggerSamples, pretrigger)
            .setting(attributes::samplesPerChannel, samples)
            .newline()
            .item(reportItem::minimumSampleCount, limits.fewest);
        return;
    }
    if (samples - pretrigger <= limits.mostPosttrigger) return;
    // The limit is reported in terms of the total, since that is what the user sets. With at most
    // 1000 samples after the trigger and 50 before it, the highest total named is 1050.
    if (pretrigger == 0)
        withSetting(report(status, statuses::tooManySamples), attributes::samplesPerChannel, samples)
            .newline()
            .item(reportItem::rangeHigh, limits.mostPosttrigger);
    else
        withSetting(report(status, statuses::tooManyPosttriggerSamples), attributes::pretriggerSamples, pretrigger)
            .newline()
            .item(reportItem::maximumPosttriggerSamples, limits.mostPosttrigger)
            .setting(attributes::samplesPerChannel, samples)
            .newline()
            .item(reportItem::rangeHigh, uint64_t{limits.mostPosttrigger} + pretrigger);
}

}

bool tInputAcquisition::isFinite(tStatus2& status)
{
    // The value is read before the status is tested, so a failure of the reading itself also
    // answers false.
    return type.getValue(status) == values::acquisitionType::finite && !status.isError();
}

bool tInputAcquisition::isSinglePoint(tStatus2& status)
{
    return type.getValue(status) == values::acquisitionType::hardwareTimedSinglePoint && !status.isError();
}

bool tInputAcquisition::isOnDemand(tStatus2& status)
{
    return timingType.getValue(status) == values::sampleTimingType::onDemand && !status.isError();
}

uint32_t tInputAcquisition::getPretriggerCount(int32_t referenceTriggerType, tStatus2& status)
{
    if (status.isError() || referenceTriggerType == values::triggerType::none) return 0;
    return pretriggerSamples.getValue(status);
}

void tInputAcquisition::verify(const nKVMRX100::tSampleLimits& limits, int32_t referenceTriggerType,
                               tStatus2& status) const
{
    if (status.isError()) return;
    const uint32_t pretrigger =
        referenceTriggerType == values::triggerType::none ? 0 : pretriggerSamples.userDesiredValue;
    if (type.userDesiredValue != values::acquisitionType::finite)
    {
        // A reference trigger with a pretrigger count of 0 passes here. The total isn't checked,
        // since fill writes no counts for a task that isn't finite.
        if (pretrigger != 0)
            withSetting(report(status, statuses::referenceTriggerNeedsFinite), attributes::referenceTriggerType,
                        referenceTriggerType)
                .setting(type.getID(), type.userDesiredValue);
        return;
    }

    const uint64_t samples = samplesPerChannel.userDesiredValue;
    const uint64_t most = uint64_t{limits.mostPretrigger} + limits.mostPosttrigger;
    // The split around the trigger is checked after the total has passed, so one mistake gives one
    // error. On demand there is no split to check.
    if (samples < limits.fewest || samples > most)
        report(status, statuses::valueOutOfRange)
            .continuousRangeError<uint64_t>(samplesPerChannel.getID(), samples, limits.fewest, most);
    else if (timingType.userDesiredValue != values::sampleTimingType::onDemand)
        checkCountsAroundTrigger(samples, pretrigger, limits, status);
}

void tInputAcquisition::fill(nKVMRX100::tTimingEngineRecord& engine, int32_t referenceTriggerType, tStatus2& status)
{
    if (status.isError()) return;
    const bool finite = isFinite(status);
    engine.onDemand = isOnDemand(status);
    // Single point shares mode 1 with the endless acquisition, and singlePoint tells them apart.
    engine.acquisitionMode = finite ? 2 : 1;
    engine.singlePoint = isSinglePoint(status);

    // A task on demand takes one scan for each read, and counts nothing.
    const bool counts = finite && !engine.onDemand;
    engine.pretriggerCount = counts ? getPretriggerCount(referenceTriggerType, status) : 0;
    // 1000 samples with 100 before the trigger give the counts 100 and 900.
    engine.postTriggerCount =
        counts ? static_cast<uint32_t>(samplesPerChannel.getValue(status) - engine.pretriggerCount) : 0;
    // The low 30 bits of the word are milliseconds, and its top bit is always set.
    engine.timeoutWord = std::min(floorToInteger(timeout.getValue(status) * 1000.0), 0x3FFFFFFFu) | 0x80000000;
}

}
