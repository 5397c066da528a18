// Checks the parameter blocks of a control operation. They come from the caller, who may have left one out or made it
// too small.
#pragma once

#include "kvfwku/parameterBlocks.h"

namespace nKVMRX100
{

struct tParameterBlockValidateHelper
{
    // A missing block is refused. The answer is true when the status is free of errors afterwards.
    static bool validate(const nKVRTL100::iControlParameterBlock*, tStatus2&);
    // Takes the status code of a read or write on a block, and makes an error of the warning that the block was too
    // short. Other codes are left to the caller.
    static void checkAccess(int32_t accessCode, tStatus2&);
};

}
