// What the chassis's experts of analog and counter tasks do alike.
#include "fixtures/tContextBench.h"
#include "kvaqxfu/physicalChannels.h"
#include "kvmiox/talsa/input/iKMODChassisInputDeviceExpert.h"
#include "kvobxu/tClass.h"
#include "numbers/attributes.h"

using namespace nKVEXL200;

TEST(ChassisDeviceExperts, refuseToWorkUninitializedAndAnswerNoQuestions)
{
    for (const char* name : {"nKVMEX100::tKMODChassisAIDeviceExpert", "nKVMEX100::tKMODChassisCIDeviceExpert",
                             "nKVMEX100::tKMODChassisAODeviceExpert"})
    {
        SCOPED_TRACE(name);
        tStatus2 status;
        const auto expert = newInstanceOf<iDeviceExpert>(name, status);
        ASSERT_TRUE(expert);
        for (const uint32_t id : {attributes::inputSyncUnlocked, attributes::outputSyncUnlocked})
            EXPECT_EQ(expert->queryDeviceAttributePtr(id, status), nullptr);
        EXPECT_EQ(status.code(), 0);
        for (const auto step : {&iDeviceExpert::analyzeTiming, &iDeviceExpert::compile})
        {
            tStatus2 refusal;
            ((*expert).*step)(refusal);
            EXPECT_EQ(refusal.code(), -50004);
        }
    }
}

TEST(ChassisDeviceExperts, takeTheChannelOfTheirParentBackWhenTheyCannotMakeTheirOwn)
{
    const std::pair<const char*, const char16_t*> cases[] = {{"nKVMEX100::tKMODChassisAIDeviceExpert", u"_ai0"},
                                                             {"nKVMEX100::tKMODChassisCIDeviceExpert", u"_ctr0"}};
    for (const auto& [name, channel] : cases)
    {
        SCOPED_TRACE(name);
        tContextBench bench{"kMOD-Q142"};
        const auto parent = newInstanceOf<nKVMEX100::iKMODChassisInputDeviceExpert>(name, bench.status);
        const auto child = newInstanceOf<iDeviceExpert>(name, bench.status);
        ASSERT_TRUE(parent && child);
        parent->initialize(bench.task, bench.entryOf("rack1"), bench.status);
        child->initialize(bench.task, bench.entryOf("rack1"), bench.status);
        child->setParentExpert(*parent, bench.status);
        ASSERT_EQ(bench.takeCode(), 0);

        // The child's link names no physical channel at first.
        tPhysicalChannelConfiguration chain[2];
        chain[0].names.append(channel);
        EXPECT_EQ(child->createChannel(u"wanted", tPhysicalChannelConfigurationItr(chain), bench.status), nullptr);
        EXPECT_EQ(bench.takeCode(), -50150);
        EXPECT_EQ(parent->getSlotMask(bench.status), 0);

        chain[1].names.append(channel);
        EXPECT_NE(child->createChannel(u"wanted", tPhysicalChannelConfigurationItr(chain), bench.status), nullptr);
        EXPECT_NE(parent->getSlotMask(bench.status), 0);
        EXPECT_EQ(bench.takeCode(), 0);
    }
}
