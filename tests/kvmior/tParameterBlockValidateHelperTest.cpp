/*
 * Checks that the helper turns a missing block or a failed read into an error with its own source
 * position.
 */
#include "kvmior/tParameterBlockValidateHelper.h"

using nKVMRX100::tParameterBlockValidateHelper;

namespace
{

TEST(ParameterBlockValidateHelper, aMissingBlockIsAnErrorEvenAfterAWarning)
{
    tStatus2 status;
    report(status, statuses::endOfBlock);
    const nKVRTL100::tFixedSizeControlParameterBlock empty(0, status);
    // The status already carries a code that is no error. It must not make a present block fail,
    // nor keep the -50004 from replacing it below.
    EXPECT_TRUE(tParameterBlockValidateHelper::validate(&empty, status));
    EXPECT_FALSE(tParameterBlockValidateHelper::validate(nullptr, status));
    EXPECT_EQ(status.code(), -50004);
    EXPECT_STREQ(status.path(), "source\\kvmior\\tParameterBlockValidateHelper");
    EXPECT_EQ(status.line(), 30u);
}

TEST(ParameterBlockValidateHelper, aBlockThatIsTooShortIsAnError)
{
    tStatus2 status;
    nKVRTL100::tFixedSizeControlParameterBlock block(3, status);
    // Three bytes hold one U16. The second read finds a single byte left, so the codes are 0, then
    // -50150.
    for (const int32_t expected : {0, -50150})
    {
        tStatus2 access;
        block.readU16(access);
        tParameterBlockValidateHelper::checkAccess(access.code(), status);
        EXPECT_EQ(status.code(), expected);
    }
    EXPECT_EQ(status.line(), 61u);
}

}
