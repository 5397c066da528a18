// What the experts of all modules do alike.
#include "kvaqxfu/iDeviceExpert.h"
#include "kvobxu/tClass.h"
#include "numbers/attributes.h"

#include <gtest/gtest.h>

using nKVEXL200::iDeviceExpert;

TEST(ModuleDeviceExperts, refuseToWorkUninitializedAndAnswerNoQuestions)
{
    // Experts are made by class name, and the code beside it is what all three steps must give on
    // an instance that nobody has initialized.
    const std::pair<const char*, int32_t> cases[] = {{"nKVMEX100::tKMODCartridgeAIDeviceExpert", -50004},
                                                     {"nKVMEX100::tKMODCartridgeAODeviceExpert", -50004},
                                                     {"nKVMEX100::tKMODCartridgeDIODeviceExpert", -50004},
                                                     {"nKVMEX100::tKMODCartridgeCIDeviceExpert", -50150},
                                                     {"nKVMEX100::tKMODCartridgeParallelCtrDeviceExpert", -50150}};
    for (const auto& [name, code] : cases)
    {
        SCOPED_TRACE(name);
        tStatus2 status;
        const auto expert = newInstanceOf<iDeviceExpert>(name, status);
        ASSERT_TRUE(expert);
        // Having no answer is no error: the result is null and the status stays clean, so a caller
        // can go on to ask elsewhere.
        EXPECT_EQ(expert->queryDeviceAttributePtr(attributes::slotNumber, status), nullptr);
        EXPECT_EQ(status.code(), 0);
        for (const auto step :
             {&iDeviceExpert::analyzeChannels, &iDeviceExpert::analyzeTiming, &iDeviceExpert::compile})
        {
            // A fresh status for each step keeps the code of one step from passing as that of the
            // next.
            tStatus2 refusal;
            ((*expert).*step)(refusal);
            EXPECT_EQ(refusal.code(), code);
        }
    }
}
