// The checks on the parameter blocks of a control operation, which come from somebody else.
#pragma once

#include "kvfwku/parameterBlocks.h"

namespace nKVMRX100
{

struct tParameterBlockValidateHelper
{
    // Refuses a missing block. True when the status is free of errors afterwards.
    static bool validate(const nKVRTL100::iControlParameterBlock*, tStatus2&);
    // Takes the code of a read or write: a block that was too short for it is an error. Other codes are left to the
    // caller.
    static void checkAccess(int32_t accessCode, tStatus2&);
};

}
