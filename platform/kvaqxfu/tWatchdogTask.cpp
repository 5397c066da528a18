#include "kvaqxfu/tWatchdogTask.h"

#include "kvaqxfu/attributeScopes.h"
#include "kvaqxfu/channelNames.h"
#include "kvaqxfu/iWatchdogExpert.h"
#include "kvaqxfu/tItemList.h"
#include "kvdvcu/tDVHConfiguration.h"
#include "kvdvcu/tStorageSession.h"

using namespace nKVDVC100;
using nKVVLU100::iValue;

namespace nKVEXL200
{

PLATFORM_CLASS_KEY(iWatchdogExpert);
PLATFORM_CLASS_KEY(iDeviceExpertMultiAttributeAccessor);

tWatchdogTask::~tWatchdogTask()
{
    withDroppedStatus([&](tStatus2& dropped) { stop(dropped); });
}

void tWatchdogTask::open(tWideView chassis, tStatus2& status)
{
    if (!_chassis.empty()) report(status, statuses::internalFault);
    if (status.isError()) return;
    _chassis = tCaseInsensitiveWString(chassis);
    checkAllocation(_chassis, status);
    provideExpert(status);
    if (status.isError()) _chassis = {};
}

// Makes the expert, unless there is one, and tells it all wishes. It serves a single verification.
void tWatchdogTask::provideExpert(tStatus2& status)
{
    if (_chassis.empty()) report(status, statuses::missingObject);
    if (status.isError() || _expert) return;
    tCaseInsensitiveWString host;
    getHostName(host, status);
    withConfigurationOf(host, status, [&](const tDVHConfiguration& configuration) {
        const tGUID device = configuration.getDeviceConfiguration().getDeviceGuidByDeviceIdentifier(_chassis, status);
        IcfsObjectEZPtr entry;
        if (!status.isError()) report(status, storeStatusCode(configuration.getStorage().getObject(device, entry)));
        _expert = newInstanceOf<iDeviceExpert>("nKVMEX100::tKMODChassisWatchdogTimerDeviceExpert", status);
        if (_expert) _expert->initialize(*this, std::move(entry), status);
    });
    for (const tTaskWish* wish : _wishes.all())
        if (!wish->holder.empty())
            for (iAttribute* attribute : attributesOf(wish->holder, wish->id, status)) wish->tell(*attribute, status);
        else if (iAttribute* attribute = attributeOf(wish->id, status))
            wish->tell(*attribute, status);
    if (status.isError()) _expert.reset();
}

// An expert that has refused a wish is of no more use, unless it serves a running watchdog.
void tWatchdogTask::remember(tVector<tTaskWish> wishes, tStatus2& status)
{
    _wishes.remember(std::move(wishes), status);
    if (status.isError() && !withDroppedStatus([&](tStatus2& own) { return isRuntimeAvailable(own); })) _expert.reset();
}

template <class Interface> Interface* tWatchdogTask::expertAs(tStatus2& status)
{
    provideExpert(status);
    if (status.isError()) return nullptr;
    return castTo<Interface>(_expert->queryExpertInterface(staticGetClass<Interface>(), status), status);
}

iAttribute* tWatchdogTask::attributeOf(uint32_t id, tStatus2& status)
{
    auto* device = expertAs<iDeviceExpertAccessor>(status);
    iAttribute* attribute = device ? device->queryDeviceAttributePtr(id, status) : nullptr;
    if (!attribute) report(status, statuses::attributeNotSupported).attribute(reportItem::attributeID, id);
    return attribute;
}

// The attribute of each channel of a list. The answer isn't empty unless there is an error.
tVector<iAttribute*> tWatchdogTask::attributesOf(tWideView channels, uint32_t id, tStatus2& status)
{
    const tVector<tCaseInsensitiveWString> names = nKVTAI100::parseColonSyntaxStringToVectorW(channels, status);
    auto* accessor = expertAs<iDeviceExpertMultiAttributeAccessor>(status);
    if (!accessor) return {};
    tItemList<iAttribute*> found;
    if (names.empty()) accessor->queryChannelAttributePtrs(id, found, status);
    for (const tCaseInsensitiveWString& name : names) accessor->queryChannelAttributePtrs(id, name, found, status);
    if (found.items.size() < std::max(names.size(), size_t{1}))
        report(status, statuses::attributeNotSupported).attribute(reportItem::attributeID, id);
    return std::move(found.items);
}

void tWatchdogTask::setAttribute(uint32_t id, const iValue& value, tStatus2& status)
{
    if (iAttribute* attribute = attributeOf(id, status)) setAttributeByUser(*attribute, value, status);
    tVector<tTaskWish> wishes;
    wishes.append({tAttributeScope::device, {}, id, value});
    remember(std::move(wishes), status);
}

void tWatchdogTask::setAttribute(tWideView channels, uint32_t id, const iValue& value, tStatus2& status)
{
    for (iAttribute* attribute : attributesOf(channels, id, status)) setAttributeByUser(*attribute, value, status);
    tVector<tTaskWish> wishes;
    for (const tCaseInsensitiveWString& name : nKVTAI100::parseColonSyntaxStringToVectorW(channels, status))
        wishes.append({tAttributeScope::oneChannel, name, id, value});
    remember(std::move(wishes), status);
}

iValue tWatchdogTask::getAttribute(uint32_t id, tStatus2& status)
{
    iAttribute* attribute = attributeOf(id, status);
    return attribute ? getAttributeValue(*attribute, status) : 0;
}

iValue tWatchdogTask::getAttribute(tWideView channel, uint32_t id, tStatus2& status)
{
    const tVector<iAttribute*> found = attributesOf(channel, id, status);
    return status.isError() ? 0 : getAttributeValue(*found.front(), status);
}

void tWatchdogTask::verify(tStatus2& status)
{
    if (status.isError() || isRuntimeAvailable(status)) return;
    if (!_keepsExperts()) _expert.reset();
    provideExpert(status);
    if (!status.isError()) _expert->compile(status);
}

void tWatchdogTask::start(tStatus2& status)
{
    if (status.isError()) return;
    if (isRuntimeAvailable(status)) return checkDevices(status);
    {
        // Nobody calibrates a module that a task holds. Until then, this keeps its constants as they are.
        const nKVRSC100::tStoreLock store(nKVRSC100::tStoreLock::reading);
        verify(status);
        reserve(status);
    }
    tItemList<tControlOperation> commands;
    if (auto* provider = expertAs<iControlProviderExpert>(status))
    {
        provider->addCommitControlOperations(commands, status);
        provider->addStartControlOperations(commands, status);
    }
    perform(commands.items, status);
    if (status.isError()) withOwnStatus(status, [&](tStatus2& own) { unreserve(own); });
}

void tWatchdogTask::stop(tStatus2& status)
{
    if (!isRuntimeAvailable(status)) return;
    tItemList<tControlOperation> commands;
    if (auto* provider = expertAs<iControlProviderExpert>(status))
    {
        provider->addStopControlOperations(commands, status);
        provider->addUncommitControlOperations(commands, status);
    }
    perform(commands.items, status);
    withOwnStatus(status, [&](tStatus2& own) { unreserve(own); });
}

void tWatchdogTask::resetTimer(tStatus2& status)
{
    if (auto* watchdog = expertAs<iWatchdogExpert>(status)) watchdog->resetTimer(status);
}

void tWatchdogTask::clearExpiration(tStatus2& status)
{
    if (auto* watchdog = expertAs<iWatchdogExpert>(status)) watchdog->clearExpiration(status);
}

void tWatchdogTask::queryControlOperation(const tControlOperation& operation, nKVRTL100::iControlParameterBlock* in,
                                          nKVRTL100::iControlParameterBlock* out, tStatus2& status)
{
    if (status.isError()) return;
    withOwnStatus(status, [&](tStatus2& own) {
        tTaskRecords::queryControlOperation(operation, in, out, own);
        checkDevices(status);
    });
}

}
