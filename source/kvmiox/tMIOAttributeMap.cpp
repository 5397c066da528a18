#include "kvmiox/tMIOAttributeMap.h"

#include "numbers/attributes.h"

namespace nKVMEX100
{
namespace
{

constexpr char sourceFile[] = "source\\kvmiox\\tMIOAttributeMap";

}

void tMIOAttributeMap::initialize(nKVEXL200::iTaskFacade* owner, tAttributeHash hash, tStatus2& status)
{
    if (status.isError()) return;
    _hash = {};
    _attributes.clear();
    if (!_attributes.resize(hash.count()))
    {
        report(status, statuses::outOfMemory);
        return;
    }
    _owner = owner;
    _hash = hash;
}

void tMIOAttributeMap::addAttribute(iAttribute& attribute, tStatus2& status)
{
    if (status.isError()) return;
    attribute.owner = _owner;
    const uint32_t index = _hash.indexOf(attribute.getID());
    if (index == tAttributeHash::notServed)
        report(status, statuses::internalFault, sourceFile, 84);
    else if (_attributes[index])
        report(status, statuses::internalFault, sourceFile, 90);
    else
        _attributes[index] = &attribute;
}

void tMIOAttributeMap::addAttributes(tAttributeList list, tStatus2& status)
{
    for (iAttribute* attribute : list)
        if (attribute) addAttribute(*attribute, status);
}

iAttribute* tMIOAttributeMap::getAttributePtr(uint32_t id, tStatus2& status)
{
    if (status.isError()) return nullptr;
    const uint32_t index = _hash.indexOf(id);
    return index == tAttributeHash::notServed ? nullptr : _attributes[index];
}

void tMIOAttributeMap::exportUserDesiredValues(iObjectWriter& out, tStatus2& status) const
{
    for (const iAttribute* attribute : _attributes)
        if (attribute && !status.isError()) attribute->exportUserDesiredValue(out, status);
}

const iAttribute* tMIOAttributeMap::firstSetByUser() const
{
    for (const iAttribute* attribute : _attributes)
        if (attribute && attribute->isSetByUser()) return attribute;
    return nullptr;
}

void tMIOAttributeMap::markAllAttributes(tStatus2& status)
{
    markVerified(_attributes, status);
}

int32_t readSyncRole(nKVEXL200::iAttributeProvider& provider, tStatus2& status)
{
    auto* role = optionalAttribute<int32_t>(provider, attributes::syncRole, status);
    const int32_t value = role ? role->getValue(status) : 0;
    return status.isError() ? 0 : value;
}

}
