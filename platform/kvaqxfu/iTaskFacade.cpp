/*
 * Supplies the class key that iTaskFacade declares for its casts by key.
 */
#include "kvaqxfu/iTaskFacade.h"

namespace nKVEXL200
{

PLATFORM_CLASS_KEY(iTaskFacade);

}
