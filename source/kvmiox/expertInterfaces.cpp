/*
 * Ties interfaces through which experts ask each other to their class names. The constants are in
 * an unnamed namespace and nothing here reads them, so constructing them is their whole purpose.
 */
#include "kvmiox/expertInterfaces.h"

namespace nKVMEX100
{
namespace
{

const tAbstractRegistration<iCapsProvider> capsProvider{"nKVMEX100::iCapsProvider"};
const tAbstractRegistration<iSyncStrategyTaskInfoProvider> syncStrategyTaskInfoProvider{
    "nKVMEX100::iSyncStrategyTaskInfoProvider"};
const tAbstractRegistration<iTimingExpertWithQueryInterface> timingExpertWithQueryInterface{
    "nKVMEX100::iTimingExpertWithQueryInterface"};
const tAbstractRegistration<iCalibrationDataRetriever> calibrationDataRetriever{"nKVMEX100::iCalibrationDataRetriever"};
const tAbstractRegistration<iHardwareCalibrationDataRetriever> hardwareCalibrationDataRetriever{
    "nKVMEX100::iHardwareCalibrationDataRetriever"};

}
}
