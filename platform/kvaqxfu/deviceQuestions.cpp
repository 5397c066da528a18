#include "kvaqxfu/deviceQuestions.h"

namespace nKVTDM100
{

PLATFORM_CLASS_KEY(iDeviceAttributes);
PLATFORM_CLASS_KEY(iDeviceTempSensor);

}
