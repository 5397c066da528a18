/*
 * Fills the control lists of a task, either from settings records or by asking an expert for its
 * own operations. Operations are appended in the order of the calls, so callers decide the
 * sequence.
 */
#include "kvmiox/controlLists.h"

using nKVEXL200::iControlProviderExpert;

namespace nKVMEX100
{

void addOperation(tControlList& list, const tSettingsRegistration& record, tCommand command, tStatus2& status)
{
    // Rows pass through here too, so a record that wasn't added or an earlier error leaves the
    // list unchanged.
    if (record.isAdded() && !status.isError()) list.add({record.getSettingsID(), command.code}, status);
}

void addOperations(tControlList& list, std::initializer_list<tControlRow> rows, tStatus2& status)
{
    for (const tControlRow& row : rows)
        if (row.condition) addOperation(list, row.record, row.command, status);
}

void addOperationsOf(iControlProviderExpert& expert, tStep step, tControlList& list, tStatus2& status)
{
    if (status.isError()) return;
    switch (step)
    {
    case tStep::commit: return expert.addCommitControlOperations(list, status);
    case tStep::start: return expert.addStartControlOperations(list, status);
    case tStep::stop: return expert.addStopControlOperations(list, status);
    case tStep::uncommit: return expert.addUncommitControlOperations(list, status);
    // An expert has no list for these two steps.
    case tStep::prepareStart:
    case tStep::finishStop: return;
    }
}

void addOperationsOfDevice(nKVEXL200::iDeviceExpertAccessor& device, tStep step, tControlList& list, tStatus2& status)
{
    tObject* found = device.queryExpertInterface(staticGetClass<iControlProviderExpert>(), status);
    // The cast gives null for an expert without this interface, which then contributes nothing.
    if (auto* provider = castTo<iControlProviderExpert>(found)) addOperationsOf(*provider, step, list, status);
}

}
