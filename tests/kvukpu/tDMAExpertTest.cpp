#include "kvukpu/tDMAExpert.h"

#include "kvaqxfu/tTaskRecords.h"

#include <gtest/gtest.h>

using namespace nKVUKPDX100;
using nKVUKPRL100::tDMAStreamSettings;

namespace
{

TEST(DMAExpert, handsOverOneRecordWithWhatItWasLastToldAndWithdrawsIt)
{
    nKVEXL200::tTaskRecords task;
    tStatus2 status;
    auto expert = tDMAExpert::createOutputExpert(task, {}, status);
    expert->set({{tDMASetting::scanBytes, 4}, {tDMASetting::bufferScans, uint64_t{1} << 40}}, status);
    expert->compile(status);
    expert->set({{tDMASetting::sampleRate, 0.5}, {tDMASetting::scanBytes, 8}}, status);
    expert->compile(status);

    ASSERT_EQ(task.records().size(), 1u);
    EXPECT_TRUE(task.records()[0].supervisorClassName == "nKVUKPRL100::tDMAOutputStreamSupervisor");
    const auto& record = *castTo<tDMAStreamSettings>(task.records()[0].settings.get());
    EXPECT_EQ(record.told.size(), 3u);
    EXPECT_EQ(record.scanBytes(), 8u);
    EXPECT_EQ(record.bufferScans(), uint64_t{1} << 40);
    EXPECT_EQ(record.real(tDMASetting::sampleRate), 0.5);

    expert->release(status);
    EXPECT_TRUE(task.records().empty());
    expert.reset();
    EXPECT_EQ(task.primitiveIDs().count(), 0u);
    EXPECT_EQ(status.code(), 0);
}

TEST(DMAExpert, refusesAStreamWithoutRoomForAScan)
{
    nKVEXL200::tTaskRecords task;
    tStatus2 status;
    const auto expert = tDMAExpert::createInputExpert(task, {}, status);
    expert->set({{tDMASetting::scanBytes, 4}}, status);
    expert->compile(status);
    EXPECT_EQ(status.code(), -50150);
    EXPECT_TRUE(task.records().empty());
}

}
