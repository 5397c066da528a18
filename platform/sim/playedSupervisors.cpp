#include "sim/playedSupervisors.h"

#include "kvchcu/chassisControlRecords.h"
#include "kvrte2u/tRoutingSettings.h"
#include "sim/tSimulation.h"

namespace nSimulation
{
namespace
{

constexpr std::string_view driverSupervisors[] = {
    "nKVMRX100::tKMODCartridgeAIScanningFrontEndSupervisor",
    "nKVMRX100::tKMODCartridgeAITimingControllerSupervisor",
    "nKVMRX100::tKMODCartridgeAO_DSAWatchdogSupervisor",
    "nKVMRX100::tKMODCartridgeAOScanlistSupervisor",
    "nKVMRX100::tKMODCartridgeAOTimingControllerSupervisor",
    "nKVMRX100::tKMODCartridgeActionBitSupervisor",
    "nKVMRX100::tKMODCartridgeAnalogTriggerSupervisor",
    "nKVMRX100::tKMODCartridgeCICounterSupervisor",
    "nKVMRX100::tKMODCartridgeChangeDetectionSupervisor",
    "nKVMRX100::tKMODCartridgeDACSupervisor",
    "nKVMRX100::tKMODCartridgeDIODirectionSupervisor",
    "nKVMRX100::tKMODCartridgeDataMemorySupervisor",
    "nKVMRX100::tKMODCartridgeEEPROMSupervisor",
    "nKVMRX100::tKMODCartridgeFIFOSupervisor",
    "nKVMRX100::tKMODCartridgeHSISupervisor",
    "nKVMRX100::tKMODCartridgeLineFilterSupervisor",
    "nKVMRX100::tKMODCartridgeMiscSupervisor",
    "nKVMRX100::tKMODCartridgeProcessorSupervisor",
    "nKVMRX100::tKMODCartridgeRemovalSupervisor",
    "nKVMRX100::tKMODCartridgeSPISupervisor",
    "nKVMRX100::tKMODCartridgeTEDSSupervisor",
    "nKVMRX100::tKMODCartridgeTimerSupervisor",
    "nKVMRX100::tKMODChassisDigSupervisor",
    "nKVMRX100::tKMODChassisSyncPulseGeneratorSupervisor",
    "nKVMRX100::tKMODChassisWatchdogSupervisor",
    "nKVMRX100::tTandemBatchSupervisor",
    "nKVMRX100::tTandemInputBulkTransferSupervisor",
    "nKVMRX100::tTandemInputTCPTransferSupervisor",
    "nKVMRX100::tTandemKMODCartridgeSyncPulseChangeDetectionSupervisor",
    "nKVMRX100::tTandemMessagePersistenceSupervisor",
    "nKVMRX100::tTandemOutputBulkTransferSupervisor",
    "nKVMRX100::tTandemOutputTCPTransferSupervisor",
    "nKVMRX100::tTovinAISubsystemSupervisor",
    "nKVMRX100::tTovinCISubsystemSupervisor",
    "nKVMRX100::tTovinInputBulkTransferSupervisor",
    "nKVMRX100::tTovinOutputBulkTransferSupervisor",
    "nKVMRX100::tTovinStreamFPGASupervisor",
    "nKVMRX100::tAOImmedTransferSupervisor",
    "nKVMRX100::tBaseAISubsystemSupervisor",
    "nKVMRX100::tBaseCISubsystemSupervisor",
    "nKVMRX100::tBrimcoAISubsystemSupervisor",
    "nKVMRX100::tChangeDetectionSupervisor",
    "nKVMRX100::tChassisPeltoTimeTriggerSupervisor",
    "nKVMRX100::tChassisPeltoTimestampSupervisor",
    "nKVMRX100::tConduoKernelTransferPrimitiveConciergeSupervisor",
    "nKVMRX100::tInputHWTSPControllerSupervisor",
    "nKVMRX100::tInputRoutableResourceSupervisor",
    "nKVMRX100::tKMODMultiCartridgeChangeDetectionSupervisor",
    "nKVMRX100::tKMOD_DMAAdaptorSupervisor",
    "nKVMRX100::tKernelModeTimeTriggerCoordinatorSupervisor",
    "nKVMRX100::tMultiAO_DACSupervisor",
    "nKVMRX100::tOrlenAISubsystemSupervisor",
    "nKVMRX100::tOutputHWTSPControllerSupervisor",
    "nKVMRX100::tOutputTimingControllerSupervisor",
    "nKVMRX100::tTMX5InputTimingControllerSupervisor",
    "nKVMRX100::tTalsaAISubsystemSupervisor",
    "nKVMRX100::tTalsaCISubsystemSupervisor",
    "nKVMRX100::tVardoChassisDOPrimingSupervisor",
    "nKVMRX100::tVardoChassisStaticDOPrimingSupervisor",
    "nKVCNR100::tConnectionReestablishingSupervisor",
    nKVRTE230::terminalOperationSupervisorClassName,
    nKVCHC100::kChassisDeviceResetSentinelSupervisorClassName,
    nKVCHC100::kKMODChassisWatchdogManagerSupervisor,
};

struct tMoreSupervisors : iState
{
    std::set<std::string, std::less<>> names;
};

}

bool isPlayedSupervisor(std::string_view className)
{
    if (std::ranges::count(driverSupervisors, className)) return true;
    tSimulation* simulation = tSimulation::inUse();
    if (!simulation) return false;
    const auto guard = simulation->lock();
    return simulation->states.get<tMoreSupervisors>().names.contains(className);
}

void playSupervisor(tSimulation& simulation, std::string_view className)
{
    const auto guard = simulation.lock();
    simulation.states.get<tMoreSupervisors>().names.emplace(className);
}

}
