// The terminals to which a task exports its signals.
#pragma once

#include "kvmiox/attributeAccess.h"

namespace nKVMEX100
{

struct tExpertContext;

// Refuses a task that exports two signals to one terminal, which can only show one of them. The error names the
// attributes of both.
void refuseExportsToOneTerminal(tAttributeHolder timing, const tExpertContext&, tStatus2&);

}
