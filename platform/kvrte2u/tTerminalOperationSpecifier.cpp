#include "kvrte2u/tTerminalOperationSpecifier.h"

#include "kvfwku/tEnvironmentID.h"
#include "kvrte2u/tRoutingSettings.h"
#include "kvrte2u/tTerminalUtilities.h"
#include "numbers/controls.h"

namespace nKVRTE230
{

using namespace nKVRTE220;
using nKVRTL100::tControlOperation;
using nKVRTL100::tEnvironmentID;

PLATFORM_CLASS_KEY(tTerminalOperationSettings);
static const tRegistration<tTerminalOperationSettings> registration{"nKVRTE230::tTerminalOperationSettings"};

tTerminalOperationSpecifier::~tTerminalOperationSpecifier()
{
    if (_manager) withDroppedStatus([&](tStatus2& dropped) { _manager->freeRuntimePrimitiveID(_id, dropped); });
}

void tTerminalOperationSpecifier::initialize(iPrimitiveSettingsManager& manager, tStatus2& status)
{
    if (_manager) report(status, statuses::internalFault);
    if (status.isError()) return;
    _id = manager.allocateRuntimePrimitiveID(status);
    if (!status.isError()) _manager = &manager;
}

void tTerminalOperationSpecifier::setDefaultDevice(const tGUID& device, tStatus2& status)
{
    if (!status.isError()) _defaultDevice = device;
}

void tTerminalOperationSpecifier::setWhatToDo(uint32_t what, tStatus2& status)
{
    if (!status.isError()) _whatToDo = what;
}

void tTerminalOperationSpecifier::setTerminals(std::span<const tCaseInsensitiveWString> names, tStatus2& status)
{
    if (status.isError()) return;
    _terminals.assign(names);
    checkAllocation(_terminals, status);
}

void tTerminalOperationSpecifier::compile(tStatus2& status)
{
    if (!_manager) report(status, statuses::missingObject);
    if (!checkAllocation(_terminals, status)) return;
    if (_terminals.empty()) return release(status);

    const auto utilities = tTerminalUtilitiesFactory::createTerminalUtilities(*_manager, status);
    tTerminalOperationSettings record;
    record.setRuntimePrimitiveID(_id, status);
    record.whatToDo = _whatToDo;
    record.terminals.resize(_terminals.size());
    if (!checkAllocation(record, status)) return;
    for (size_t i = 0; i < _terminals.size(); ++i)
        utilities->splitTerminalNameForDevice(_terminals[i], _defaultDevice, record.terminals[i].device,
                                              record.terminals[i].localName, status);

    if (_added)
        _manager->updatePrimitiveSettings(record, tEnvironmentID::kernelMode(), 1, status);
    else
        _manager->addPrimitiveSettings(record, terminalOperationSupervisorClassName, tEnvironmentID::kernelMode(),
                                       status);
    if (!status.isError()) _added = true;
}

void tTerminalOperationSpecifier::release(tStatus2& status)
{
    if (status.isError() || !_added) return;
    _manager->removePrimitiveSettings(_id, tEnvironmentID::kernelMode(), status);
    _added = false;
}

tControlOperation tTerminalOperationSpecifier::getCommitControlOperation(tStatus2& status) const
{
    return status.isError() ? tControlOperation() : tControlOperation{_id, controls::supervisor::commit};
}

tControlOperation tTerminalOperationSpecifier::getUncommitControlOperation(tStatus2& status) const
{
    return status.isError() ? tControlOperation() : tControlOperation{_id, controls::supervisor::uncommit};
}

}
