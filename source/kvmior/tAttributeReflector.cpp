/*
 * Looks up the attribute's number in the general table and in those for the product's kinds of
 * channels, and calls the function that stands beside it. That function gets the whole question in
 * one tQuestion, sends its value to the receiver itself, and returns whether the product has an
 * answer. A number that no table has, a missing device record and a false from the function all
 * end in the same report.
 */
#include "kvmior/tAttributeReflector.h"

#include "kvmior/reflector/tQuestion.h"
#include "kvmiorlp/tModuleAICaps.h"

namespace nKVMRX100
{
namespace
{

using namespace reflector;

const tRegistration<tAttributeReflector> registration{"nKVMRX100::tAttributeReflector"};

constexpr uint32_t notAnsweredLine = 231;

// It stands in for the chassis of a module that hasn't been told its own.
constexpr tProductDescriptor noChassis;

bool busValue(const tQuestion& q)
{
    // Without bus data the left side is false, which means no answer. Otherwise send makes the
    // result true, whatever the value is.
    return q.device.busCaps && q.send(q.device.busCaps->value);
}

bool hasAnalogTrigger(const tQuestion& q)
{
    // A product without analog input data gets the answer false here, not a refusal.
    return q.sendFlag(q.device.aiCaps.module && q.device.aiCaps.module->analogTrigger);
}

bool hasFirmwareFile(const tQuestion& q)
{
    const tChassisFirmwareCaps* firmware = q.device.chassisFirmwareCaps;
    return q.sendFlag((q.isChassis() || q.isModule()) && firmware && firmware->firmwareFile[0] != 0);
}

bool zeroWithTimebase(const tQuestion& q)
{
    return q.device.timebaseCaps && q.sendFlag(false);
}

bool hasFixedRate(const tQuestion& q)
{
    return q.device.timebaseCaps && q.sendFlag(q.device.timebaseCaps->singleReference);
}

bool fixedRate(const tQuestion& q)
{
    const tTimebaseCaps* timebase = q.device.timebaseCaps;
    // Only a product with a single reference has a fixed rate. If its clock rate isn't given, 0 is
    // sent as the answer.
    return timebase && timebase->singleReference && q.send(timebase->referenceClockRate.value_or(0));
}

uint32_t timeTick(const tProductDescriptor& product, size_t part)
{
    // Part 0 is the numerator and part 1 the denominator. A product without time sync has 0 for
    // both, which is why a numerator above 0 shows that time is kept.
    return product.chassisCaps && product.chassisCaps->timeSync ? product.chassisCaps->timeSync->tickRatio[part] : 0;
}

// Whether time is kept is asked of the carrier, so a module answers for its chassis. The two tick
// numbers come from the device itself.
constexpr tAnswer answers[] = {
    {attributes::deviceBusValue, busValue},
    {attributes::deviceHasAnalogTrigger, hasAnalogTrigger},
    {attributes::deviceHasFirmwareFile, hasFirmwareFile},
    {10739, zeroWithTimebase},
    {attributes::deviceHasFixedRate, hasFixedRate},
    {attributes::deviceFixedRate, fixedRate},
    {10743, zeroWithTimebase},
    {attributes::deviceKeepsTime, [](const tQuestion& q) { return q.sendFlag(timeTick(q.carrier, 0) > 0); }},
    {attributes::deviceTimeTickNumerator, [](const tQuestion& q) { return q.send(timeTick(q.device, 0)); }},
    {attributes::deviceTimeTickDenominator, [](const tQuestion& q) { return q.send(timeTick(q.device, 1)); }},
};

// No attribute stands in two tables, so their order doesn't matter.
const tAnswer* findAnswer(const tProductDescriptor& product, uint32_t id)
{
    // The spans are gone after the return, so the pointer has to lead to an entry in the table
    // itself.
    for (const tAnswers table : {tAnswers(answers), analogInputAnswers(product), analogOutputAnswers(product),
                                 digitalAnswers(product), counterAnswers()})
        if (const auto found = std::ranges::find(table, id, &tAnswer::id); found != table.end()) return &*found;
    return nullptr;
}

}

void tAttributeReflector::getAttribute(uint32_t id, tWideView channel, nKVVLU100::iValueReceiver& receiver,
                                       tStatus2& status)
{
    if (!checkAllocation(channel, status)) return;
    if (const tAnswer* answer = deviceRecord ? findAnswer(*deviceRecord, id) : nullptr)
    {
        // A module whose chassis record isn't set gets noChassis below, because the question holds
        // a reference and can't be without a carrier.
        const tProductDescriptor* carrier =
            deviceRecord->familyTag == tFamilyTag::module ? chassisRecord : deviceRecord;
        // True ends the question even if sending has put an error in the status, so that error
        // isn't followed by the report below.
        if (answer->give({id, channel, *deviceRecord, carrier ? *carrier : noChassis, slot, timingChipReflector,
                          receiver, status}))
            return;
    }
    report(status, statuses::deviceAttributeNotAnswered, sourceFile, notAnsweredLine);
}

}
