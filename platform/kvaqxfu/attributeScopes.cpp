#include "kvaqxfu/attributeScopes.h"

#include "kvaqxfu/channelNames.h"
#include "kvaqxfu/iTimingExpert.h"
#include "kvaqxfu/lineAttributes.h"
#include "kvaqxfu/synchronization.h"
#include "kvaqxfu/tItemList.h"
#include "kvaqxfu/tTaskChannels.h"

using nKVVLU100::iValue;

namespace nKVEXL200
{
namespace
{

using tNode = tExpertTree::tNode;

// One walk through the holders of an attribute. The operations offer each that they find to the visitor, until it has
// enough.
class tSearch
{
public:
    tSearch(uint32_t id, const tExpertTree& experts, const tAttributeVisitor& visit, tStatus2& status)
        : _id(id), _experts(experts), _visit(visit), _status(status)
    {}

    bool hasFound() const { return _found; }

    void inChannel(const tTaskChannels::tChannel* channel, bool mustHaveIt)
    {
        if (!goesOn()) return;
        _holder = {tAttributeScope::oneChannel, channel->name};
        const bool hasIt = inLinesOf(*channel, {}) || inChannelItself(*channel);
        if (!hasIt && mustHaveIt) reportMissing();
        addChannelNameToStatusDescription(channel->name, _status);
    }

    // A name that is no channel's may be that of some lines of one.
    void inChannelOrLines(const tTaskChannels& channels, const tCaseInsensitiveWString& name)
    {
        bool namesLines = false;
        _holder = {tAttributeScope::oneChannel, name};
        if (!channels.find(name))
            for (const tTaskChannels::tChannel* channel : channels.ofUser())
                namesLines = inLinesOf(*channel, name) || namesLines;
        if (!namesLines) inChannel(channels.get(name, _status), true);
    }

    // A chassis hands out the timing attributes of its modules by their names.
    void inTimingOf(const tCaseInsensitiveWString& device)
    {
        _holder = onTiming(device);
        _experts.forEachRoot<iTimingExpert>(_status, [&](iTimingExpert& timing) {
            if (goesOn()) offer(timing.queryTimingAttributePtr(_id, device, _status));
        });
    }

    // The timing of the task as a whole. Some attributes exist only on modules: a chassis says so, and then its modules
    // are asked, if they may be.
    void inTimingOfChassis(nKVSYN100::iMultiDeviceAttributeAccessor* ofAllChassis, bool orOfModules)
    {
        _holder = onTiming();
        bool onlyModulesHaveIt = false;
        const auto take = [&](const tStatus2& own) {
            if (orOfModules && own.code() == statuses::onlyModulesHaveAttribute)
                onlyModulesHaveIt = true;
            else
                _status.merge(own);
        };
        if (ofAllChassis && goesOn())
        {
            tStatus2 own;
            offerAll(ofAllChassis->queryTimingAttributes(_id, {}, own));
            take(own);
        }
        else
            _experts.forEachRoot<iTimingExpert>(_status, [&](iTimingExpert& timing) {
                tStatus2 own;
                iAttribute* attribute = goesOn() ? timing.queryTimingAttributePtr(_id, own) : nullptr;
                take(own);
                offer(attribute);
            });
        for (const tNode& node : _experts.nodes())
            if (onlyModulesHaveIt && isModule(node)) inTimingOf(node.name);
    }

    // Those of the chassis belong to the task as a whole unless one is named.
    template <class Condition> void inDevices(Condition isMeant, const tAttributeScope& ofChassis = onDevice())
    {
        for (const tNode& node : _experts.nodes())
            if (goesOn() && node.channels != 0 && isMeant(node))
            {
                _holder = node.isRoot() ? ofChassis : onDevice(node.name);
                offer(node.expert->queryDeviceAttributePtr(_id, _status));
            }
    }

    void inDevicesOfTask(nKVSYN100::iMultiDeviceAttributeAccessor* ofAllChassis)
    {
        _holder = onDevice();
        if (!ofAllChassis) return inDevices([](const tNode& node) { return node.isRoot(); });
        offerAll(ofAllChassis->queryDeviceAttributes(_id, {}, _status));
    }

    bool isModule(const tNode& node) const { return !node.isRoot() && _experts.nodes()[node.parent].isRoot(); }

    void reportMissing() { report(_status, statuses::attributeNotSupported).attribute(reportItem::attributeID, _id); }

private:
    bool goesOn() const { return _wantsMore && !_status.isError(); }

    bool inChannelItself(const tTaskChannels::tChannel& channel)
    {
        iAttribute* attribute = channel.expert->queryChannelAttributePtr(_id, _status);
        if (iAttribute* offset = attribute ? nullptr : channel.sensorOffset(_status); offset && offset->getID() == _id)
            attribute = offset;
        offer(attribute);
        return attribute != nullptr;
    }

    template <class Interface> Interface* interfaceOf(const tTaskChannels::tChannel& channel)
    {
        return castTo<Interface>(
            channel.expert->queryChannelExpertInterfaceChainToParent(staticGetClass<Interface>(), _status));
    }

    // Without a name, in all of them. False also for a channel that has no lines.
    bool inLinesOf(const tTaskChannels::tChannel& channel, const tCaseInsensitiveWString& name)
    {
        auto* lines = interfaceOf<iChannelExpertMultiAttributeAccessor>(channel);
        tItemList<iAttribute*> found;
        if (lines && name.empty()) lines->queryChannelAttributePtr(_id, found, _status);
        if (lines && !name.empty()) lines->queryChannelAttributePtr(_id, name, found, _status);
        if (found.items.empty()) return false;

        auto* transaction = interfaceOf<iAttributeTransaction>(channel);
        if (transaction) transaction->beginAttributeTransaction(_id, _status);
        for (iAttribute* attribute : found.items) offer(attribute);
        if (transaction) withOwnStatus(_status, [&](tStatus2& own) { transaction->endAttributeTransaction(_id, own); });
        return true;
    }

    void offerAll(const nKVSYN100::tAttributeVector& attributes)
    {
        for (iAttribute* attribute : attributes) offer(attribute);
    }

    void offer(iAttribute* attribute)
    {
        if (!attribute || !goesOn()) return;
        _found = true;
        _wantsMore = _visit(*attribute, _holder);
    }

    const uint32_t _id;
    const tExpertTree& _experts;
    const tAttributeVisitor& _visit;
    tStatus2& _status;
    tAttributeScope _holder{};
    bool _found = false;
    bool _wantsMore = true;
};

// Finds out the type of an attribute by trying all that a value can have.
template <class... Types, class Visit>
void visitTyped(const std::variant<Types...>*, iAttribute& attribute, tStatus2& status, Visit visit)
{
    const auto visitAs = [&]<class T>(tAttribute<T>* typed) { return typed && (visit(*typed), true); };
    if (!(visitAs(castTo<tAttribute<Types>>(&attribute)) || ...)) report(status, statuses::wrongInterface);
}

// Attributes and values have the same types.
template <class Visit> void visitTyped(iAttribute& attribute, tStatus2& status, Visit visit)
{
    if (!status.isError()) visitTyped(static_cast<const iValue::tContent*>(nullptr), attribute, status, visit);
}

// Converts a value to the attribute's type. A number that this would change is refused, and the error tells the limits
// of the type.
template <class T> T valueFor(uint32_t id, const iValue& value, tStatus2& status)
{
    tStatus2 conversion;
    T converted = value.convertTo<T>(conversion);
    if constexpr (std::is_integral_v<T>)
    {
        const double number = value.convertTo<double>(status);
        if (conversion.isError() || static_cast<double>(converted) != number)
            report(status, statuses::valueOutOfRange)
                .continuousRangeError<double>(id, number, std::numeric_limits<T>::min(),
                                              static_cast<double>(std::numeric_limits<T>::max()));
    }
    status.merge(conversion);
    if (status.code() == statuses::wrongInterface) nKVDIAG100::tReport(&status).attribute(reportItem::attributeID, id);
    return converted;
}

}

void forEachAttribute(const tAttributeScope& scope, uint32_t id, const tExpertTree& experts,
                      const tTaskChannels& channels, nKVSYN100::iMultiDeviceAttributeAccessor* ofAllChassis,
                      tStatus2& status, const tAttributeVisitor& visit)
{
    const tCaseInsensitiveWString name(scope.names);
    if (!checkAllocation(name, status)) return;
    tSearch search(id, experts, visit, status);
    const auto isChassis = [](const tNode& node) { return node.isRoot(); };
    switch (scope.kind)
    {
    case tAttributeScope::channels:
        if (name.empty())
            for (const tTaskChannels::tChannel* channel : channels.ofUser()) search.inChannel(channel, true);
        for (const tCaseInsensitiveWString& one : nKVTAI100::parseColonSyntaxStringToVectorW(name, status))
            search.inChannelOrLines(channels, one);
        break;
    case tAttributeScope::oneChannel: search.inChannelOrLines(channels, name); break;
    case tAttributeScope::timing:
        name.empty() ? search.inTimingOfChassis(ofAllChassis, false) : search.inTimingOf(name);
        break;
    case tAttributeScope::device:
        if (name.empty())
            search.inDevicesOfTask(ofAllChassis);
        else
            search.inDevices([&](const tNode& node) { return node.name == name; }, onDevice(name));
        break;
    case tAttributeScope::anywhere:
        for (const tTaskChannels::tChannel* channel : channels.ofUser()) search.inChannel(channel, false);
        if (!search.hasFound()) search.inTimingOfChassis(ofAllChassis, true);
        if (!search.hasFound()) search.inDevices(isChassis);
        if (!search.hasFound()) search.inDevices([&](const tNode& node) { return search.isModule(node); });
        break;
    }
    if (!search.hasFound()) search.reportMissing();
}

bool setAttributeByUser(iAttribute& attribute, const iValue& value, tStatus2& status)
{
    bool changed = false;
    visitTyped(attribute, status, [&]<class T>(tAttribute<T>& typed) {
        const T converted = valueFor<T>(typed.getID(), value, status);
        changed = !status.isError() && typed.set(attributeState::setByUser, converted, status);
    });
    return changed;
}

bool resetAttributeToDefault(iAttribute& attribute, tStatus2& status)
{
    visitTyped(attribute, status, [&](auto& typed) { typed.resetToDefault(status); });
    return !status.isError();
}

iValue getAttributeValue(iAttribute& attribute, tStatus2& status)
{
    iValue value = 0;
    visitTyped(attribute, status, [&](auto& typed) { value = typed.getValue(status); });
    checkAllocation(value, status);
    return value;
}

tFormerWish::tFormerWish(iAttribute& attribute, tStatus2& status)
    : _attribute(&attribute), _state(attribute.state), _verified(attribute.verified)
{
    visitTyped(attribute, status, [&](auto& typed) {
        _desired = typed.userDesiredValue;
        _current = typed.currentValue;
    });
}

void tFormerWish::askAgain(tStatus2& status)
{
    visitTyped(*_attribute, status,
               [&]<class T>(tAttribute<T>& typed) { typed.set(_state, _desired.convertTo<T>(status), status); });
}

void tFormerWish::restore(tStatus2& status)
{
    visitTyped(*_attribute, status, [&]<class T>(tAttribute<T>& typed) {
        if (typed.state == _state && typed.userDesiredValue == _desired.convertTo<T>(status)) return;
        // A default may lie outside the range, so it can't be asked for.
        const bool wasAskedFor = _state == attributeState::setByUser || _state == attributeState::setByExpert;
        wasAskedFor ? askAgain(status) : typed.resetToDefault(status);
        typed.setValueIfChanged(_current.convertTo<T>(status), status);
        if (status.isError()) return;
        typed.state = _state;
        typed.verified = _verified;
    });
}

}
