/*
 * Turns a new sample-clock rate into a divisor for the engine and keeps the attributes in step
 * with what the engine has taken. After initialize, computeRateRange stores the starting rate and
 * the limits; commit then checks each new rate against them, sends the divisor and records the
 * outcome. _committedRate links these steps: it is the rate last known to be in force.
 */
#include "kvmiox/tUpdateRateCommittalStrategy.h"

#include "kvfwku/parameterBlocks.h"
#include "kvkiwano/numbers.h"
#include "numbers/attributes.h"
#include "numbers/controls.h"

namespace nKVMEX100
{
namespace
{

constexpr char sourceFile[] = "source\\kvmiox\\tUpdateRateCommittalStrategy";

}

// Only pointers are kept, so the task and both attributes have to outlive the strategy.
void tUpdateRateCommittalStrategy::initialize(uint32_t controllerSettingsID, nKVEXL200::iTaskFacade& task,
                                              iAttribute* timebaseRate, iAttribute* divisor, tStatus2& status)
{
    _controllerID = controllerSettingsID;
    _task = &task;
    _timebaseRate = castTo<tDoubleAttribute>(timebaseRate, status);
    _divisor = castTo<tU32Attribute>(divisor, status);
}

// With a timebase of 20 MHz, divisors from 2 to 1000 and a fastest rate of 1 MHz, the range is 20
// kHz to 1 MHz: the 10 MHz of divisor 2 gives way to the task's limit.
void tUpdateRateCommittalStrategy::computeRateRange(double rate, double fastest, nKVMRX100::tCountLimits divisors,
                                                    tStatus2& status)
{
    if (!_divisor) report(status, statuses::missingObject);
    if (status.isError()) return;
    _committedRate = rate;
    const double timebase = _timebaseRate->getValue(status);
    _rates = {timebase / divisors.most, std::min(timebase / divisors.least, fastest)};
}

double tUpdateRateCommittalStrategy::limitRate(double rate, tStatus2& status)
{
    const double fastest = _rates.high.getValue(status);
    const double slowest = _rates.low.getValue(status);
    if (status.isError()) return 0;
    // The rate that the user would get counts too, since that can be higher.
    const double timebase = _timebaseRate->currentValue;
    // With a timebase of 100 kHz and a limit of 30 kHz, a wish for 30 kHz is refused: 3.33 rounds
    // to 3, which gives 33.3 kHz. The negated comparison also refuses a rate that is not a number.
    if (!(std::max(rate, timebase / roundToNearestUInt32(timebase / rate)) <= fastest))
        report(status, statuses::updateRateTooHigh, sourceFile, 130)
            .attributeWithValue(_timebaseRate->getID(), timebase)
            .item(reportItem::sampleClockRate, rate)
            .item(reportItem::referenceMinimum, slowest)
            .item(reportItem::referenceMaximum, fastest);
    if (rate < slowest) report(status, statuses::sampleClockRateRaised, sourceFile, 137);
    return std::max(rate, slowest);
}

// Answers whether the engine has taken the divisor.
bool tUpdateRateCommittalStrategy::sendDivisor(uint32_t divisor, tStatus2& status)
{
    // Both start as zeros, so an answer that nobody writes reads as a refusal.
    uint8_t bytes[2][sizeof(uint32_t)] = {};
    nKVRTL100::tFixedSizeControlParameterBlock request(bytes[0], sizeof bytes[0], status);
    nKVRTL100::tFixedSizeControlParameterBlock answer(bytes[1], sizeof bytes[1], status);
    request.writeU32(divisor, status);
    _task->queryControlOperation({_controllerID, controls::primitive::setSampleClockDivisor}, &request, &answer,
                                 status);
    return answer.readU32(status) != 0 && !status.isError();
}

void tUpdateRateCommittalStrategy::commit(iAttribute& attribute, tStatus2& status)
{
    // Until the task holds its hardware there is nothing to send: the next compile puts the rate into the record.
    if (attribute.getID() != attributes::sampleClockRate || !_task->isRuntimeAvailable(status)) return;
    auto* rate = castTo<tDoubleAttribute>(&attribute, status);
    if (!rate) return;
    const double wanted = limitRate(rate->getValue(status), status);
    if (status.isError()) return;

    // A rate that is in force already sends nothing.
    if (wanted != _committedRate)
    {
        const double timebase = _timebaseRate->getValue(status);
        const uint32_t divisor = roundToNearestUInt32(timebase / wanted);
        if (sendDivisor(divisor, status))
        {
            // Recorded only once the engine has agreed, with the rate that the whole divisor gives
            // and not the one wished for.
            _divisor->currentValue = divisor;
            _committedRate = timebase / divisor;
        }
    }
    // Also runs after a refusal, and then puts the old rate back in place of the wish. An error in
    // limitRate has returned before this and leaves the attribute untouched.
    rate->currentValue = _committedRate;
}

}
