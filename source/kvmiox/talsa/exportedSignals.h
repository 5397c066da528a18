// The terminals to which a task exports its signals.
#pragma once

#include "kvmiox/attributeAccess.h"

namespace nKVMEX100
{

struct tExpertContext;

// No terminal can show two signals. Which ones is told by their attributes.
void refuseExportsToOneTerminal(tAttributeHolder timing, const tExpertContext&, tStatus2&);

}
