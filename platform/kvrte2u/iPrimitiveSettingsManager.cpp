#include "kvrte2u/iPrimitiveSettingsManager.h"

namespace nKVRTE220
{

PLATFORM_CLASS_KEY(iPrimitiveSettingsManager);
PLATFORM_CLASS_KEY(iDescriptivePrimitiveSettingsManager);

}
