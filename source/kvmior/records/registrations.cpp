// The framework creates a record by its name: on the far side of a stream, and for every clone.
#include "kvmior/records/analogInputRecords.h"
#include "kvmior/records/analogOutputRecords.h"
#include "kvmior/records/counterRecords.h"
#include "kvmior/records/digitalLineRecords.h"
#include "kvmior/records/digitalTransferRecords.h"
#include "kvmior/records/inputSubsystemRecords.h"
#include "kvmior/records/moduleRecords.h"
#include "kvmior/records/syncRecords.h"
#include "kvmior/records/tDeferredRoutingSettings.h"
#include "kvmior/records/tTEDSSettings.h"
#include "kvmior/records/timingRecords.h"
#include "kvmior/records/transferRecords.h"
#include "kvmior/records/userSideRecords.h"
#include "kvmior/records/watchdogRecords.h"

namespace nKVMRX100
{
namespace
{

#define REGISTER(Class) const tRegistration<Class> Class##Registration("nKVMRX100::" #Class)

REGISTER(tAIScanningFrontEndSettings);
REGISTER(tAnalogTriggerSettings);

REGISTER(tAORefactorDACSettings);
REGISTER(tMultiAO_DACSettings);
REGISTER(tKMODCartridgeAOScanlistSettings);
REGISTER(tAOImmedTransferSettings);

REGISTER(tKMODCartridgeCICounterSettings);

REGISTER(tKMODCartridgeLineFilterIdentifier);
REGISTER(tChangeDetectionResourceIdentifier);
REGISTER(tKMODCartridgeLineFilterSettings);
REGISTER(tKMODCartridgeDIODirectionSettings);
REGISTER(tKMODChassisImmedDigSettings);
REGISTER(tVardoChassisDOPrimingSettings);
REGISTER(tChangeDetectionSettings);
REGISTER(tTMX5ChangeDetectionSettings);
REGISTER(tKMODMultiCartridgeChangeDetectionSettings);

REGISTER(tCDI_DMATransferSettings);
REGISTER(tCDO_DMATransferSettings);
REGISTER(tCDI_FIFOSettings);
REGISTER(tCDO_FIFOSettings);
REGISTER(tCDIImmediateTransferSettings);
REGISTER(tCDOImmediateTransferSettings);

REGISTER(tTalsaAISubsystemSettings);
REGISTER(tTalsaCISubsystemSettings);
REGISTER(tAISubsystemSettings);
REGISTER(tCISubsystemSettings);
REGISTER(tInputRoutableResourceSettings);

REGISTER(tTandemBatchSettings);
REGISTER(tKMODCartridgeFIFOSettings);
REGISTER(tKMODCartridgeMiscSettings);
REGISTER(tKMODCartridgeTimerSettings);
REGISTER(tKMODCartridgeProcessorSettings);
REGISTER(tKMODCartridgeSPISettings);
REGISTER(tKMODCartridgeHSISettings);
REGISTER(tKMODCartridgeActionBitSettings);
REGISTER(tKMODCartridgeDataMemorySettings);
REGISTER(tKMODCartridgeDetectionSettings);
REGISTER(tKMODCartridgeRemovalSettings);
REGISTER(tEEPROMSettings);
REGISTER(tTEDSSettings);
REGISTER(tKMODCartridgeBaseEEPROMSettings);

REGISTER(tKMODCartridgeSyncPulseSettings);
REGISTER(tKMODChassisSyncPulseGeneratorSettings);
REGISTER(tTandemKMODCartridgeSyncPulseChangeDetectionSettings);
REGISTER(tKMODSyncConnectionSettings);
REGISTER(tChassisPeltoTimeTriggerSettings);
REGISTER(tChassisPeltoTimestampSettings);
REGISTER(tKMODDeferredFilterRouteSettings);
REGISTER(tUserModeTimeTriggerCoordinatorSettings);
REGISTER(tUserModeTimeSyncPulseCoordinatorSettings);
REGISTER(tEmptySettings);

REGISTER(tDeferredRoutingSettings);
REGISTER(tSyncPulseAndTriggerRoutingSettings);
REGISTER(tKMODChassisSyncMonitorSettings);
REGISTER(tHWTSPUserControllerSettings);
REGISTER(tTimestampCorrelationSettings);

REGISTER(tInputTimingControllerSettings);
REGISTER(tOutputTimingControllerSettings);
REGISTER(tTMX5InputTimingControllerSettings);
REGISTER(tKMODCartridgeDSA_AOTimingControllerSettings);

REGISTER(tKMOD_DMAAdaptorSettings);
REGISTER(tStreamFpgaSettings);
REGISTER(tOutputDMATransferSettings);
REGISTER(tTMX5InputDMATransferSettings);
REGISTER(tInputHWTSPControllerSettings);
REGISTER(tOutputHWTSPControllerSettings);
REGISTER(tBufferCoordinatorSettings);
REGISTER(tQernoSettings);

REGISTER(tKMODChassisWatchdogSettings);
REGISTER(tKMODChassisWatchdogTaskCreationSettings);
REGISTER(tKMODCartridgeAO_DSAWatchdogSettings);
REGISTER(tTandemMessagePersistenceSettings);

}
}
