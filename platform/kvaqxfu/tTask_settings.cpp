// What a task's user wants, and how its experts hear of it.
//
// Experts serve a single verification: what they find out, write down or answer on the way would otherwise take part in
// the next one. So the task remembers the wishes, and says them to new experts whenever the old ones have been used.
#include "kvaqxfu/tTask.h"

#include "kvdvcu/tDVHConfiguration.h"

using nKVDVC100::tDVHConfiguration;

namespace nKVEXL200
{

// Has all wishes said to experts that were used no further than that.
void tTask::provideExperts(tExpertUse most, tStatus2& status)
{
    if (status.isError() || _expertUse <= most || (_keepsExperts() && _expertUse != tExpertUse::gone)) return;
    forgetExperts();
    withConfiguration(status,
                      [&](const tDVHConfiguration& configuration) { _channels.createExperts(configuration, status); });
    _expertUse = tExpertUse::none;
    if (!status.isError()) _completeExperts(status);
    if (status.isError()) return forgetExperts();
    for (const tTaskWish* wish : _wishes.all())
    {
        tStatus2 refusal;
        forEachAttribute(wish->scope(), wish->id, refusal, [&](iAttribute& attribute, const tAttributeScope&) {
            wish->tell(attribute, refusal);
            return true;
        });
        // A wish that another one has made senseless waits until that one changes.
        if (!refusal.isError() || refusal.code() == statuses::attributeNotSupported) continue;
        // The user may be about to take a refused one back. Only a verification can't do without.
        _expertUse = tExpertUse::gone;
        if (most == tExpertUse::none || refusal.code() == statuses::outOfMemory) status.merge(refusal);
    }
}

void tTask::forgetExperts()
{
    _synchronization.forget();
    _channels.forgetExperts();
    _experts.destroyExperts();
    _expertUse = tExpertUse::gone;
    _verified = false;
}

void tTask::setAttribute(const tAttributeScope& scope, uint32_t id, const nKVVLU100::iValue& value, tStatus2& status)
{
    if (!isRunning() && isRuntimeAvailable(status) && !canSetOnHardware(scope, id, status)) unreserve(status);
    tryWish(scope, id, &value, status);
}

void tTask::resetAttribute(const tAttributeScope& scope, uint32_t id, tStatus2& status)
{
    if (isRunning()) report(status, statuses::attributeReadOnly).attribute(reportItem::attributeID, id);
    unreserve(status);
    tryWish(scope, id, nullptr, status);
}

// The experts at hand are tried first. Only what they take becomes a wish, which later experts are told.
void tTask::tryWish(const tAttributeScope& scope, uint32_t id, const nKVVLU100::iValue* value, tStatus2& status)
{
    if (status.isError()) return;
    const bool isHeld = isRuntimeAvailable(status), wasVerified = _verified;
    // The offset of a sensor is taken off each value that is read, so experts needn't hear of it.
    if (!isHeld) provideExperts(tTaskChannels::isSensorOffset(id) ? tExpertUse::verified : tExpertUse::asked, status);

    if (!isHeld && _keepsExperts())
    {
        _synchronization.reset();
        _verified = false;
    }

    tVector<tFormerWish> former;
    tVector<tTaskWish> wishes;
    bool isChanged = false;
    forEachAttribute(scope, id, status, [&](iAttribute& attribute, const tAttributeScope& holder) {
        if (!former.append(tFormerWish(attribute, status)) || lacksMemory(former.back()))
            report(status, statuses::outOfMemory);
        if (value ? setAttributeByUser(attribute, *value, status) : resetAttributeToDefault(attribute, status))
            isChanged = true;
        if (wishes.empty() || wishes.back().scope() != holder)
            wishes.append(
                {holder.kind, tCaseInsensitiveWString(holder.names), id, value ? std::optional(*value) : std::nullopt});
        return true;
    });
    // Experts that were told the wishes in another order are of no more use than those that were asked.
    if (_wishes.remember(std::move(wishes), status)) _expertUse = std::max(_expertUse, tExpertUse::asked);

    if (!status.isError())
    {
        if (!isChanged) return;
        _verified = false;
        // A chassis may show another timing expert now, such as that of outputs.
        if (!isHeld && !_keepsExperts()) _synchronization.forget();
    }
    else if (isHeld || _keepsExperts())
        // An attribute may have been reached twice, so the newest value goes first.
        for (size_t i = former.size(); i-- > 0;) withOwnStatus(status, [&](tStatus2& own) { former[i].restore(own); });
    else
        startOver(wasVerified);
}

void tTask::startOver(bool wasVerified)
{
    forgetExperts();
    if (wasVerified) withDroppedStatus([&](tStatus2& dropped) { verify(dropped); });
}

bool tTask::canSetOnHardware(const tAttributeScope& scope, uint32_t id, tStatus2& status)
{
    bool canAll = true;
    forEachAttribute(scope, id, status, [&](iAttribute& attribute, const tAttributeScope&) {
        return canAll = canAll && attribute.committal;
    });
    return canAll;
}

void tTask::forEachAttribute(const tAttributeScope& scope, uint32_t id, tStatus2& status,
                             const tAttributeVisitor& visit)
{
    const bool isOfChannels = scope.kind == tAttributeScope::channels || scope.kind == tAttributeScope::oneChannel;
    nKVEXL200::forEachAttribute(scope, id, _experts, _channels,
                                isOfChannels ? nullptr : _synchronization.attributes(status), status, visit);
}

void tTask::setAttributeWhereOffered(uint32_t id, const nKVVLU100::iValue& value, tStatus2& status)
{
    if (!isRuntimeAvailable(status)) provideExperts(tExpertUse::verified, status);
    for (const tTaskChannels::tChannel* channel : channels())
        if (!status.isError() && channel->expert->queryChannelAttributePtr(id, status))
            setAttribute(onChannels(channel->name), id, value, status);
}

nKVVLU100::iValue tTask::getAttribute(const tAttributeScope& scope, uint32_t id, tStatus2& status)
{
    iAttribute* attribute = findAttribute(scope, id, status);
    return attribute ? getAttributeValue(*attribute, status) : 0;
}

iAttribute* tTask::findAttribute(const tAttributeScope& scope, uint32_t id, tStatus2& status)
{
    provideExperts(tExpertUse::verified, status);
    _expertUse = std::max(_expertUse, tExpertUse::asked);
    iAttribute* first = nullptr;
    forEachAttribute(scope, id, status, [&](iAttribute& attribute, const tAttributeScope&) {
        first = &attribute;
        return false;
    });
    return first;
}

}
