/*
 * Runs thermocouple lead offset nulling on a simulated module and checks the offsets it stores and
 * the readings they correct. The fixture feeds three inputs the same 1 mV with different lead
 * offsets, and its helper runs the calibration on the task, keeping the status text for later
 * checks. One test follows a successful run into a corrected reading, the other expects refused
 * and failed runs to change nothing.
 */
#include "analogSignals.h"
#include "fixtures/tasks.h"
#include "kvaqxfu/calibrationInterfaces.h"
#include "numbers/controls.h"
#include "os/iClock.h"

using namespace nSimulation;

namespace
{

struct LeadOffsetNulling : testing::Test
{
    LeadOffsetNulling()
    {
        for (const auto& [input, offset] : {std::pair("ai0", 250e-6), {"ai1", -40e-6}, {"ai2", 90e-6}})
        {
            setSignal(bench.device("mod1"), input, constant(1e-3));
            analogInputOf(bench.device("mod1"), input).leadOffset = offset;
        }
    }
    int32_t null(const std::vector<tCaseInsensitiveWString>& channels)
    {
        tStatus2 status;
        newInstanceOf<nKVCLB110::iThermocoupleLeadOffsetNullingCalibration>(
            "nKVMEX100::tThermocoupleLeadOffsetNullingCalibration", status)
            ->performLeadOffsetNulling(task.task, channels, status);
        explanation = descriptionText(status);
        return status.code();
    }
    double offsetOf(tWideView channel) { return task.peek<double>(onChannels(channel), attributes::leadOffset); }

    std::string explanation;
    tTestBench bench{"kMOD-Q154"};
    tTestTask task{u"mod1/ai0:2", {.usage = values::usageTypeAI::thermocouple, .name = u"oven"}};
};

TEST_F(LeadOffsetNulling, takesTheOffsetOfTheNamedChannelsOutOfTheirReadings)
{
    const auto began = clockInUse().counter();
    // Channel names match whatever their case or order, and a name that the task does not have is
    // passed over without an error.
    ASSERT_EQ(null({u"OVEN2", u"elsewhere", u"oven0"}), 0);
    EXPECT_GE(clockInUse().counter() - began, std::chrono::seconds(12));
    EXPECT_NEAR(offsetOf(u"oven0"), 250e-6, 1e-7);
    EXPECT_EQ(offsetOf(u"oven1"), 0);
    EXPECT_NEAR(offsetOf(u"oven2"), 90e-6, 1e-7);

    const tSamples read = task.set(attributes::leadOffsetSwitch, 1).read();
    EXPECT_NEAR(read.at(0).at(0), 1e-3, 1e-7);
    // oven1 was not named, so its offset stays in the reading: 1e-3 - 40e-6 = 0.96e-3.
    EXPECT_NEAR(read.at(1).at(0), 0.96e-3, 1e-7);
}

TEST_F(LeadOffsetNulling, changesNoOffsetUnlessAllWereMeasured)
{
    const auto heldByTheUser = bench.leftovers();
    EXPECT_EQ(null({}), -200087);
    // The names differ in case alone, so they count as a duplicate.
    EXPECT_EQ(null({u"oven0", u"oven1", u"Oven1"}), -200003);
    EXPECT_EQ(explanation, "31:header | 69:\"oven1\"");
    bench.answer("nKVMRX100::tKMODCartridgeAIScanningFrontEndSupervisor", controls::primitive::readAIStatus11,
                 tBytes(12, 1));
    EXPECT_EQ(null({u"oven0", u"oven1"}), -201372);
    EXPECT_EQ(explanation, "408:\"mod1/ai0, mod1/ai1\"");
    EXPECT_EQ(offsetOf(u"oven0"), 0);
    EXPECT_EQ(bench.leftovers(), heldByTheUser);
}

}
