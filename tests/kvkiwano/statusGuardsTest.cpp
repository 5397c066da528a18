/*
 * Checks guards that add the device or channel they were made for to an error arising in their
 * scope. They write when they are destroyed, so the innermost speaks first and the outer ones then
 * add nothing.
 */
#include "kvkiwano/statusGuards.h"

#include "fixtures/descriptionText.h"
#include "kvdiagu/tReport.h"

#include <gtest/gtest.h>

using namespace nKVMEX100;

TEST(StatusGuards, nameTheInnermostDeviceOrChannelOfAnErrorOnce)
{
    static constexpr tGUID module = tGUID::fromText("00000000-0000-0000-0000-000000000001"), chassis{{2}};
    const std::string moduleItem = "1:00000000-0000-0000-0000-000000000001";
    const struct
    {
        void (*step)(tStatus2&);
        std::string description;
    } cases[] = {
        {[](tStatus2& s) { report(s, statuses::endOfBlock); }, ""},
        {[](tStatus2& s) { report(s, statuses::outOfMemory); }, moduleItem},
        {[](tStatus2& s) { report(s, statuses::valueOutOfRange).newline().item(36, 1.0); },
         "newline | 36:1 | newline | " + moduleItem},
        {[](tStatus2& s) {
             const tCaseInsensitiveWString name = u"volts/ai0";
             // This guard ends with the step, before both device guards, so the channel is named
             // and the module is not.
             const tChannelNameStatusAppender channel(name, s);
             report(s, statuses::valueOutOfRange);
         },
         "0:\"volts/ai0\""},
    };
    for (const auto& [step, description] : cases)
    {
        tStatus2 status;
        {
            const tDeviceIdentifierStatusAppender outer(chassis, status), inner(module, status);
            step(status);
        }
        EXPECT_EQ(descriptionText(status), description);
    }
}
