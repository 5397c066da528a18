/*
 * Turns a missing parameter block, or an access past the end of one, into an error in the caller's
 * status.
 */
#include "kvmior/tParameterBlockValidateHelper.h"

namespace nKVMRX100
{
namespace
{
constexpr char sourceFile[] = "source\\kvmior\\tParameterBlockValidateHelper";
}

bool tParameterBlockValidateHelper::validate(const nKVRTL100::iControlParameterBlock* block, tStatus2& status)
{
    if (!block) report(status, statuses::missingObject, sourceFile, 30);
    // An error from before also gives false, even if the block is there.
    return !status.isError();
}

void tParameterBlockValidateHelper::checkAccess(int32_t accessCode, tStatus2& status)
{
    if (accessCode == statuses::endOfBlock) report(status, statuses::internalFault, sourceFile, 61);
}

}
