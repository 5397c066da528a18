/*
 * Defines the class keys of the two RVI initializer interfaces.
 */
#include "kvtmx5ru/rviInitializers.h"

namespace nKVTMX5X100
{

PLATFORM_CLASS_KEY(iCounterRVIInitializer);
PLATFORM_CLASS_KEY(iFREQOUTRVIInitializer);

}
