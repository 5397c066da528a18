/*
 * Makes the subsystem's own record the source of the data: its settings ID serves as data ID and
 * identifies the terminal, as no separate stream exists.
 */
#include "kvmiox/talsa/input/tKMODChassisInputPolledDataTransferSubExpert.h"

#include "kvmiox/talsa/input/inputSubsystem.h"

namespace nKVMEX100
{

void tKMODChassisInputPolledDataTransferSubExpert::compile(tStatus2& status)
{
    if (status.isError()) return;
    tInputTransferParameters& parameters = _subsystem.parameters;
    _subsystem.data.exportedSignalLine = parameters.exportedSignalLine;
    _subsystem.describeStreams(tInputSubsystem::tStreamUse::polled, status);
    _subsystem.control.widestSampleBytes = parameters.widestSampleBytes;

    parameters.dataID = _subsystem.record.getSettingsID();
    // Comes last because it uses the data ID set just before.
    _terminal = {nKVRTL100::tEnvironmentID::kernelMode(), parameters.scanBytes, parameters.dataID,
                 nKVEXS200::tStreamFlavor::input};
}

}
