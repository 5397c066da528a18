#include "sim/playedSupervisors.h"

#include "kvchcu/chassisControlRecords.h"
#include "kvrte2u/tRoutingSettings.h"
#include "sim/tSimulation.h"

namespace nSimulation
{
namespace
{

// The supervisors that need no answers. Those that have more to do are simulated, and register their names themselves.
constexpr std::string_view driverSupervisors[] = {
    "nKVMRX100::tKMODCartridgeAITimingControllerSupervisor",
    "nKVMRX100::tKMODCartridgeAOScanlistSupervisor",
    "nKVMRX100::tKMODCartridgeAOTimingControllerSupervisor",
    "nKVMRX100::tKMODCartridgeAnalogTriggerSupervisor",
    "nKVMRX100::tKMODCartridgeCICounterSupervisor",
    "nKVMRX100::tKMODCartridgeFIFOSupervisor",
    "nKVMRX100::tKMODCartridgeMiscSupervisor",
    "nKVMRX100::tKMODCartridgeProcessorSupervisor",
    "nKVMRX100::tKMODCartridgeRemovalSupervisor",
    "nKVMRX100::tTandemBatchSupervisor",
    "nKVMRX100::tTandemInputBulkTransferSupervisor",
    "nKVMRX100::tTandemInputTCPTransferSupervisor",
    "nKVMRX100::tTandemKMODCartridgeSyncPulseChangeDetectionSupervisor",
    "nKVMRX100::tTandemOutputBulkTransferSupervisor",
    "nKVMRX100::tTandemOutputTCPTransferSupervisor",
    "nKVMRX100::tTovinInputBulkTransferSupervisor",
    "nKVMRX100::tTovinOutputBulkTransferSupervisor",
    "nKVMRX100::tTovinStreamFPGASupervisor",
    "nKVMRX100::tBaseAISubsystemSupervisor",
    "nKVMRX100::tChangeDetectionSupervisor",
    "nKVMRX100::tConduoKernelTransferPrimitiveConciergeSupervisor",
    "nKVMRX100::tInputRoutableResourceSupervisor",
    "nKVMRX100::tKMOD_DMAAdaptorSupervisor",
    "nKVMRX100::tMultiAO_DACSupervisor",
    nKVRTE230::terminalOperationSupervisorClassName,
    nKVCHC100::kKMODChassisWatchdogManagerSupervisor,
};

// The state of the simulation: names that a test has added.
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
