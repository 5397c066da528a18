/*
 * Gives three interfaces the class keys that identify them in casts.
 */
#include "kvaqxfu/deviceQuestions.h"

#include "kvaqxfu/iTEDSCommunicator.h"

namespace nKVTDM100
{

PLATFORM_CLASS_KEY(iDeviceAttributes);
PLATFORM_CLASS_KEY(iDeviceTempSensor);
PLATFORM_CLASS_KEY(iTEDSCommunicator);

}
