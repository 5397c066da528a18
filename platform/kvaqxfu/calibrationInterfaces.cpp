#include "kvaqxfu/calibrationInterfaces.h"

PLATFORM_CLASS_KEY(nKVCLB100::iCalibrationManager);
PLATFORM_CLASS_KEY(nKVCLB100::iCalibrationManagerBroker);
PLATFORM_CLASS_KEY(nKVCLB100::iCalibrationTemperature);
PLATFORM_CLASS_KEY(nKVCLB110::iCalibrationManager);
PLATFORM_CLASS_KEY(nKVCLB110::iCalibrationStorage);
PLATFORM_CLASS_KEY(nKVCLB110::iCalibrationDataCollector);
PLATFORM_CLASS_KEY(nKVCLB110::iCalibrationDataPointStrategy);
PLATFORM_CLASS_KEY(nKVCLB110::iThermocoupleLeadOffsetNullingCalibration);
