#include "kvaqxfu/tTaskRecords.h"

#include "os/thisComputer.h"

namespace nKVEXL200
{

using namespace nKVRTL100;
using nKVRTL110::tRuntimeFactory;

PLATFORM_CLASS_KEY(tTaskRecords);

void* tTaskRecords::___CPPKRLDynamicCast(const void* key)
{
    return castByKey<iTaskFacade, iDescriptivePrimitiveSettingsManager>(this, key);
}

void tTaskRecords::reserve(tStatus2& status)
{
    if (_runtime || !checkAllocation(_host, status)) return;
    tChangeList changes;
    for (const tPrimitiveSpecification& record : _records)
        changes.addPrimitiveSettings(*record.settings, record.supervisorClassName.units(), record.environment, status);

    _runtime = tRuntimeFactory::createRuntime(_host, status);
    if (!_runtime) return;
    _runtime->applyChangeList(changes, status);
    _runtime->commit(status);
    _runtime->start(status);
    _runtime->postStart(status);
    unreserveAfterFailure(status);
}

void tTaskRecords::perform(std::span<const tControlOperation> operations, tStatus2& status)
{
    if (!_runtime) report(status, statuses::missingObject);
    if (status.isError()) return;
    withOwnStatus(status, [&](tStatus2& own) {
        _runtime->controlList(operations, own);
        if (own.isError()) checkDevices(status);
    });
    unreserveAfterFailure(status);
}

void tTaskRecords::unreserve(tStatus2& status)
{
    tRuntimeFactory::destroyRuntime(_runtime, status);
}

void tTaskRecords::checkDevices(tStatus2& status)
{
    if (_runtime) _runtime->checkDevices(status);
}

void tTaskRecords::unreserveAfterFailure(tStatus2& status)
{
    if (status.isError()) withOwnStatus(status, [&](tStatus2& own) { unreserve(own); });
}

iPrimitiveSupervisor* tTaskRecords::getSupervisor(uint32_t id, tStatus2& status)
{
    return _runtime ? _runtime->getPrimitiveSupervisor(id, status) : nullptr;
}

uint32_t tTaskRecords::isRemoteHost(tStatus2& status)
{
    return checkAllocation(_host, status) && !namesThisComputer(_host.view());
}

void tTaskRecords::getHostName(tCaseInsensitiveWString& out, tStatus2& status)
{
    if (!checkAllocation(_host, status)) return;
    out.clear();
    // Names of hosts are ASCII.
    for (const char unit : _host) out.append(static_cast<uint8_t>(unit));
    checkAllocation(out, status);
}

void tTaskRecords::getDescriptionText(tCaseInsensitiveWString& out, tStatus2& status)
{
    if (!status.isError()) out.clear();
}

uint32_t tTaskRecords::allocateRuntimePrimitiveID(tStatus2& status)
{
    return _ids.allocate(status);
}

void tTaskRecords::freeRuntimePrimitiveID(uint32_t id, tStatus2& status)
{
    _ids.free(id, status);
    removePrimitiveSettings(id, {}, status);
}

void tTaskRecords::addPrimitiveSettings(const iPrimitiveSettings& settings, std::string_view supervisorClassName,
                                        const tEnvironmentID& environment, tStatus2& status)
{
    tPrimitiveSpecification record(settings, supervisorClassName, environment, status);
    if (find(record.id)) report(status, statuses::internalFault);
    if (!status.isError() && !_records.tryAppend(std::move(record))) report(status, statuses::outOfMemory);
}

void tTaskRecords::updatePrimitiveSettings(const iPrimitiveSettings& settings, const tEnvironmentID&, uint32_t,
                                           tStatus2& status)
{
    tPrimitiveSpecification* record = find(settings.getRuntimePrimitiveID(status));
    if (!record) report(status, statuses::internalFault);
    if (auto copy = cloneOf(settings, status)) record->settings = std::move(copy);
}

void tTaskRecords::removePrimitiveSettings(uint32_t id, const tEnvironmentID&, tStatus2& status)
{
    if (status.isError()) return;
    if (const tPrimitiveSpecification* record = find(id)) _records.erase(record);
}

bool tTaskRecords::isRuntimeAvailable(tStatus2& status)
{
    return !status.isError() && _runtime;
}

void tTaskRecords::queryControlOperation(const tControlOperation& operation, iControlParameterBlock* in,
                                         iControlParameterBlock* out, tStatus2& status)
{
    if (getSupervisor(operation.runtimePrimitiveID, status))
        _runtime->control(operation, in, out, status);
    else if (out)
        report(status, statuses::unknownPrimitive);
}

tPrimitiveSpecification* tTaskRecords::find(uint32_t id)
{
    tPrimitiveSpecification* found = std::ranges::find(_records, id, &tPrimitiveSpecification::id);
    return found == _records.end() ? nullptr : found;
}

}
