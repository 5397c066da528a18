#include "kvfwku/iPrimitiveSupervisor.h"

namespace nKVRTL100
{

PLATFORM_CLASS_KEY(iPrimitiveSupervisor);

}
