#include "kvmiox/controlLists.h"

using nKVEXL200::iControlProviderExpert;

namespace nKVMEX100
{

uint32_t commandOf(tPhase phase)
{
    using namespace controls::supervisor;
    constexpr uint32_t commands[] = {commit, start, stop, uncommit};
    return commands[static_cast<size_t>(phase)];
}

uint32_t outerCommandOf(tPhase phase)
{
    using namespace controls::supervisor;
    constexpr uint32_t commands[] = {commit, prepareStart, finishStop, uncommit};
    return commands[static_cast<size_t>(phase)];
}

void addOperation(tControlList& list, const tSettingsRegistration& record, uint32_t code, tStatus2& status)
{
    if (record.isAdded() && !status.isError()) list.add({record.getSettingsID(), code}, status);
}

void addOperations(tControlList& list, std::initializer_list<tControlRow> rows, tStatus2& status)
{
    for (const tControlRow& row : rows)
        if (row.condition) addOperation(list, row.record, row.code, status);
}

void addOperationsOf(iControlProviderExpert& expert, tPhase phase, tControlList& list, tStatus2& status)
{
    if (status.isError()) return;
    switch (phase)
    {
    case tPhase::commit: return expert.addCommitControlOperations(list, status);
    case tPhase::start: return expert.addStartControlOperations(list, status);
    case tPhase::stop: return expert.addStopControlOperations(list, status);
    case tPhase::uncommit: return expert.addUncommitControlOperations(list, status);
    }
}

void addOperationsOfDevice(nKVEXL200::iDeviceExpertAccessor& device, tPhase phase, tControlList& list, tStatus2& status)
{
    tObject* found = device.queryExpertInterface(staticGetClass<iControlProviderExpert>(), status);
    if (auto* provider = castTo<iControlProviderExpert>(found)) addOperationsOf(*provider, phase, list, status);
}

}
