// The tools and bases that all experts share, as far as no task of one kind shows them.
#include "fixtures/products.h"
#include "fixtures/refusedAllocations.h"
#include "fixtures/tasks.h"
#include "kvmiox/tChannelExpert.h"
#include "kvmiox/tWaitForNextSampleClockExpert.h"
#include "kvmiox/talsa/tTimingExpert.h"

using namespace nKVMEX100;
using nKVEXL200::iChannelExpert;

namespace
{

// A link of a channel that multiplies by a gain and adds an offset on the way to its child.
struct tLink : tScalingChannelExpert
{
    tLink(double itsGain, double itsOffset) : gain(itsGain), offset(itsOffset) {}

    // The flag is toggled, not set, so that two negative gains on one path cancel out. The two
    // unnamed numbers play no part in the result.
    double scaleForward(double value, uint32_t, uint32_t, bool& inverted, tStatus2&) override
    {
        inverted ^= gain < 0;
        return value * gain + offset;
    }
    double scaleInverse(double value, uint32_t, uint32_t, bool&, tStatus2&) override { return (value - offset) / gain; }

    // Looks only at the number, and returns null without touching the status when it has none to
    // match. The access functions tested below decide whether that absence is an error, so a
    // report made here would spoil the optional case.
    iAttribute* queryChannelAttributePtr(uint32_t id, tStatus2&) override
    {
        for (iAttribute* attribute : listOf(&minimum, &maximum, &scaleName, &leadOffset))
            if (attribute->getID() == id) return attribute;
        return nullptr;
    }
    iAttribute* queryChannelAttributePtr(uint32_t, const tCaseInsensitiveWString&, tStatus2&) override
    {
        return nullptr;
    }
    void exportChannelAttributes(iObjectWriter&, tStatus2&) override {}

    double gain, offset;
    // The numbers run against the order of the names: 6110 is the minimum and 6109 the maximum.
    // The descriptions expected below name the attributes by them.
    tDoubleAttribute minimum{6110}, maximum{6109}, leadOffset{12216};
    tTextAttribute scaleName{6112};
};

// A chassis's link, a module's and a user's scale.
struct tChain : nKVEXL200::tTask
{
    explicit tChain(double scaleGain) : scale(scaleGain, 0)
    {
        tStatus2 status;
        top.initialize(u"a", *this, nullptr, status);
        middle.initialize(u"a", *this, &top, status);
        scale.initialize(u"a", *this, &middle, status);
        top.setChildChannelExpert(&middle);
        middle.setChildChannelExpert(&scale);
    }
    // All three links were initialised with the same name, which therefore can't choose between
    // them. Whatever the name, the answer is the user's end of the chain.
    iChannelExpert* getChannelExpert(const tCaseInsensitiveWString&, tStatus2&) override { return &scale; }

    // The module takes -10 to 10, and finds `atModule` in the place of the user's maximum.
    tStatus2 validate(double atModule)
    {
        tStatus2 status;
        middle.maximum.userDesiredValue = atModule;
        // The 6110 is the opposite limit, the one that takes the maximum's place when the scale
        // inverts.
        middle.validateScaling(middle.maximum, {-10.0, 10.0}, 1e-7, 6110, tLink::tDirection::input, status);
        return status;
    }

    tLink top{2, 1}, middle{3, 5}, scale;
};

}

TEST(ChannelExpert, aValueIsScaledThroughTheLinksOfItsDirection)
{
    tChain chain(10);
    // From middle, starting with 4: direction 0 goes on through the child, 4 * 3 + 5 = 17 and 17 *
    // 10 = 170. Direction 1 goes back through the parent, (4 - 5) / 3 = -1/3 and (-1/3 - 1) / 2 =
    // -2/3. Direction 2 arrives from the parent, 4 * 2 + 1 = 9 and 9 * 3 + 5 = 32. Direction 3
    // arrives from the child, 4 / 10 = 0.4 and (0.4 - 5) / 3. Direction 4 changes nothing.
    const std::pair<uint32_t, double> results[] = {{0, 170}, {1, -2.0 / 3}, {2, 32}, {3, -4.6 / 3}, {4, 4}};
    for (const auto& [direction, result] : results)
    {
        tStatus2 status;
        bool inverted = false;
        EXPECT_DOUBLE_EQ(chain.middle.computeScaling(4, 0, direction, 0, inverted, status), result) << direction;
    }
}

TEST(ChannelExpert, aLimitOutsideTheHardwaresRangeIsRefusedInTheUsersTerms)
{
    tChain chain(10);
    // An excess of 5e-8 is within the tolerance of 1e-7. NaN compares false with both bounds, so a
    // plain test for being outside would let it through.
    EXPECT_EQ(chain.validate(10 + 5e-8).code(), 0);
    EXPECT_LT(chain.validate(NAN).code(), 0);

    chain.scale.maximum.userDesiredValue = 120;
    EXPECT_EQ(chain.validate(12).code(), -200077);
    // The gain of 10 turns the module's -10 to 10 into -100 to 100, and the message sets the
    // user's own 120 against that, not the 12 found at the module.
    EXPECT_EQ(descriptionText(chain.validate(12)), "166:attribute 6109 | 36:120 | 152:-100 | 153:100 | newline");
    chain.scale.leadOffset.userDesiredValue = 1;
    EXPECT_EQ(chain.validate(12).code(), -201398);

    // Inside the scaled range, and yet outside the hardware's.
    chain.scale.maximum.userDesiredValue = 50;
    // 12 is above 10 and -12 below -10, which gives each side its own code. A scale name then
    // replaces both codes by a third. The lead offset is still set but no longer matters, as 50
    // lies within -100 to 100.
    chain.scale.maximum.currentValue = 12;
    EXPECT_EQ(chain.validate(12).code(), -200535);
    chain.scale.maximum.currentValue = -12;
    EXPECT_EQ(chain.validate(-12).code(), -200536);
    chain.scale.scaleName.currentValue = u"mine";
    EXPECT_EQ(chain.validate(12).code(), -200537);

    // With a gain of -10 the module's 12 stems from the user's -120, so the minimum is blamed for
    // the module's maximum. For the same reason a current value of 12 now gives the code that -12
    // gave above.
    tChain inverting(-10);
    inverting.scale.minimum.userDesiredValue = -120;
    EXPECT_EQ(descriptionText(inverting.validate(12)), "166:attribute 6110 | 36:-120 | 152:-100 | 153:100 | newline");
    inverting.scale.minimum.userDesiredValue = -50;
    inverting.scale.minimum.currentValue = 12;
    EXPECT_EQ(inverting.validate(12).code(), -200536);
    EXPECT_EQ(tChain(0).validate(12).code(), -200357);
}

TEST(AttributeAccess, aMissingAttributeIsAnErrorUnlessItIsOptional)
{
    tLink link(1, 0);
    tStatus2 status;
    // The setters fill different places, 5 the desired value and 10 the current one, and
    // valueOfAttribute prefers the current one.
    setByExpert<double>(link, 6109, 5, status);
    setCurrentValue<double>(link, 6109, 10, status);
    EXPECT_EQ(link.maximum.state, 2u);
    EXPECT_EQ(desiredValueOfAttribute<double>(link, 6109, status), 5);
    EXPECT_EQ(valueOfAttribute<double>(link, 6109, status), 10);
    EXPECT_EQ(optionalAttribute<double>(link, 1, status), nullptr);
    EXPECT_EQ(status.code(), 0);

    EXPECT_EQ(valueOfAttribute<double>(link, 1, status), 0);
    // The exchange leaves a fresh status behind, so the next check can't be met by this error.
    EXPECT_EQ(std::exchange(status, {}).code(), -89000);
    // Attribute 6109 is there but holds a double. Being optional excuses an absence, not a wrong
    // type.
    EXPECT_EQ(optionalAttribute<int32_t>(link, 6109, status), nullptr);
    EXPECT_EQ(status.code(), -89000);
}

TEST(ExpertContext, aModuleKnowsItsPlaceInTheSecondSegment)
{
    std::vector<std::string> products = {"kMOD-Q123"};
    for (const auto& product : nKVMRX100::productDescriptors())
        if (product.chassisCaps && product.chassisCaps->segments == 2) products[0] = product.productName.c_str();
    const uint32_t firstSegment = productNamed(products[0]).chassisCaps->slotsPerSegment;
    // Index 0 is the chassis and the others are its slots, with empty names up to the module. With
    // 8 slots to a segment, the module would land at index 10, which is slot 2 of the second
    // segment.
    products.resize(firstSegment + 2);
    products.push_back("kMOD-Q142");
    tTestBench bench(products);

    expectEveryRefusedAllocationReported([&] {
        tStatus2 status;
        nKVEXL200::tTask task;
        // Declared before the entry and the context, the store outlives both. It may be null after
        // a failure; the entry then stays empty and the status already carries the error.
        const std::unique_ptr<nKVDVC100::tDVHConfiguration, tExpertContext::tFinalizer> store(
            nKVDVC100::tDVHConfiguration::initialize({}, 0, status));
        nKVDVC100::IcfsObjectEZPtr entry;
        if (store) store->getStorage().getObject(bench.device("mod1").guid, entry);

        tExpertContext context;
        context.openModule(task, entry, status);
        // Opening the same module again must change nothing that is checked below.
        context.openModule(task, entry, status);
        if (status.isError()) return status.code();
        EXPECT_EQ(context.chassis, bench.device("rack1").guid);
        EXPECT_EQ(context.name, u"mod1");
        // Segments count from 0 and slots from 1, afresh in each segment.
        EXPECT_EQ(context.segment(), 1u);
        EXPECT_EQ(context.slotNumber(), 2u);
        return 0;
    });
}

TEST(TimingExpert, timebasesAreNarrowedToThoseThatReachTheRate)
{
    // 80 MHz, 20 MHz and 100 kHz, each divided by 2 to 1000.
    const uint32_t divisors[] = {1, 4, 800};
    // The timebases reach 80 kHz to 40 MHz, 20 kHz to 10 MHz and 100 Hz to 50 kHz, ends included.
    // So 50 kHz leaves out only the first. A rate beyond them all keeps the nearest: the fastest
    // for 50 MHz, the slowest for 1 Hz. Without a rate nothing is narrowed.
    const std::pair<f64k, std::vector<uint32_t>> cases[] = {
        {{}, {1, 4, 800}}, {50e6, {1}}, {40e6, {1}}, {10e6, {1, 4}}, {50e3, {4, 800}}, {100.0, {800}}, {1.0, {800}}};
    for (const auto& [rate, left] : cases)
    {
        tStatus2 status;
        const auto range = selectDivisorRange(divisors, 80e6, rate, 2, 1000, status);
        EXPECT_EQ(std::vector(range.begin(), range.end()), left);
    }
}

TEST(WaitForNextSampleClock, timeoutsBecomeMillisecondsRoundedUp)
{
    // A tenth of a millisecond becomes 1, not 0. Both -1 and infinity give 0xFFFFFFFF, so
    // 4294967294 is the longest finite wait, and one millisecond more is refused below.
    const std::pair<double, uint32_t> good[] = {
        {0, 0}, {0.0001, 1}, {10, 10000}, {4294967.294, 4294967294}, {-1, 0xFFFFFFFF}, {INFINITY, 0xFFFFFFFF}};
    tStatus2 status;
    for (const auto& [seconds, milliseconds] : good) EXPECT_EQ(convertTimeout(seconds, status), milliseconds);
    EXPECT_EQ(status.code(), 0);
    for (const double seconds : {-0.5, 4294967.295, double{NAN}})
    {
        convertTimeout(seconds, status);
        EXPECT_EQ(std::exchange(status, {}).code(), -200453) << seconds;
    }
}

TEST(WaitForNextSampleClock, aTaskWaitsOnlyWhileItHoldsItsHardwareAndAgainAfterTakingItAnew)
{
    tTestBench bench{"kFPX-Q108", "kMOD-Q142"};
    tTestTask task(u"mod1/ai0");
    task.clock(1000).set(attributes::acquisitionType, values::acquisitionType::hardwareTimedSinglePoint).verify();
    auto* expert = task.task.getInterface<nKVEXL200::iWaitForNextSampleClockExpert>(task.status);
    ASSERT_NE(expert, nullptr);
    const auto wait = [&](double timeout) {
        bool isLate = false;
        expert->waitForNextSampleClock(timeout, isLate, task.status);
        return task.takeCode();
    };

    // The expert is fetched once and must serve both rounds, although the task gives up its
    // hardware in between.
    for (int round = 0; round < 2; ++round)
    {
        EXPECT_EQ(wait(1), -200475);
        task.start();
        bench.clearLog();
        for (const double timeout : {1, 1, 2}) EXPECT_EQ(wait(timeout), 0);
        EXPECT_EQ(wait(-3), -200453);
        EXPECT_EQ(wait(-3), -200453);
        // Five calls make three requests: 401 for the first timeout, 400 when it is repeated, 401
        // when it changes. A refused timeout sends nothing.
        EXPECT_EQ(bench.codes(tRequest::service), (std::vector<uint32_t>{401, 400, 401}));
        task.unreserve();
    }

    // Also when the task never got as far as being committed.
    for (const bool commitFails : {false, true})
    {
        task.reserve();
        // Reserved but not started has a code of its own. A failed commit must then lead back to
        // the same state as unreserving, where the wait finds no hardware held.
        EXPECT_EQ(wait(1), -200697);
        if (commitFails) bench.refuse(tRequest::primitiveOperation, 1, scriptedRefusal);
        EXPECT_EQ((commitFails ? task.commit() : task.unreserve()).takeCode(), commitFails ? scriptedRefusal : 0);
        EXPECT_EQ(wait(1), -200475);
    }
}

TEST(WaitForNextSampleClock, isLateByAWarningOrAnError)
{
    tTestBench bench{"kFPX-Q108", "kMOD-Q142"};
    tTestTask task(u"mod1/ai0");
    task.clock(1000).set(attributes::acquisitionType, values::acquisitionType::hardwareTimedSinglePoint).start();
    auto* expert = task.task.getInterface<nKVEXL200::iWaitForNextSampleClockExpert>(task.status);
    ASSERT_NE(expert, nullptr);
    for (const auto& [code, expected] : {std::pair(209792, true), {-209792, true}, {200000, false}})
    {
        // Starts as the opposite of what is expected, so the expert has to write it in each case.
        // The warning 200000 shows that not every warning means late.
        bool isLate = !expected;
        bench.refuse(tRequest::service, 1, code);
        expert->waitForNextSampleClock(1, isLate, task.status);
        EXPECT_EQ(task.takeCode(), code);
        EXPECT_EQ(isLate, expected) << code;
    }

    bool isLate = false;
    tWaitForNextSampleClockExpert().waitForNextSampleClock(1, isLate, task.status);
    EXPECT_EQ(task.takeCode(), -50004) << "one that has no task";
}
