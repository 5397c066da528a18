// Lets the tests look at every explanation that the system gives for an error.
#pragma once

#include "kvdiagu/tStatus2.h"

namespace nKVDIAG100
{

// Gets the status after each item that was added to its description, on the thread that reports.
using tReportCheck = void (*)(const tStatus2&);
// Has all reports looked at from now on. Null ends that.
void checkReports(tReportCheck);

}
