#include "kvmiox/tMIOAttributeMap.h"

#include "numbers/attributes.h"

using nKVEXL200::iAttribute;

namespace nKVMEX100
{
namespace
{

constexpr char sourceFile[] = "source\\kvmiox\\tMIOAttributeMap";

}

void tMIOAttributeMap::initialize(nKVEXL200::iTaskFacade* owner, tAttributeHash hash, tStatus2& status)
{
    if (status.isError()) return;
    if (!_attributes.resize(hash.count()))
    {
        report(status, statuses::outOfMemory, sourceFile);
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

void tMIOAttributeMap::markAllAttributes(tStatus2& status)
{
    if (status.isError()) return;
    for (iAttribute* attribute : _attributes)
        if (attribute) attribute->verified = true;
}

int32_t readSyncRole(nKVEXL200::iAttributeProvider& provider, tStatus2& status)
{
    iAttribute* found = provider.getAttributePtr(attributes::syncRole, status);
    auto* role = found ? castTo<nKVEXL200::tAttribute<int32_t>>(found, status) : nullptr;
    const int32_t value = role ? role->getValue(status) : 0;
    return status.isError() ? 0 : value;
}

}
