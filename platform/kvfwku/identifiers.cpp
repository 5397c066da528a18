#include "kvfwku/identifiers.h"

namespace nKVRTL100
{

PLATFORM_CLASS_KEY(iResourceIdentifier);
PLATFORM_CLASS_KEY(tGUIDIdentifier);
PLATFORM_CLASS_KEY(tStringIdentifier);
PLATFORM_CLASS_KEY(tNumberIdentifier);
PLATFORM_CLASS_KEY(tGeneralIdentifier);

namespace
{

const tRegistration<tGUIDIdentifier> guidRegistration{"nKVRTL100::tGUIDIdentifier"};
const tRegistration<tStringIdentifier> stringRegistration{"nKVRTL100::tStringIdentifier"};
const tRegistration<tNumberIdentifier> numberRegistration{"nKVRTL100::tNumberIdentifier"};
const tRegistration<tGeneralIdentifier> generalRegistration{"nKVRTL100::tGeneralIdentifier"};

// Depends on the order of the units, too.
template <class Units> uint32_t combinedHash(const Units& units)
{
    uint32_t hash = 0;
    for (const auto unit : units) hash = hash * 31 + static_cast<uint32_t>(unit);
    return hash;
}

}

uint32_t hashOf(uint32_t number)
{
    return number;
}

uint32_t hashOf(const tGUID& guid)
{
    return combinedHash(guid.bytes);
}

uint32_t hashOf(const tNarrowString& text)
{
    return combinedHash(text);
}

void* iResourceIdentifier::___CPPKRLDynamicCast(const void* key)
{
    return castByKey<iCloneableExternalizable>(this, key);
}

tGeneralIdentifier::tGeneralIdentifier() = default;
tGeneralIdentifier::tGeneralIdentifier(const tGeneralIdentifier&) = default;
tGeneralIdentifier& tGeneralIdentifier::operator=(const tGeneralIdentifier&) = default;
tGeneralIdentifier::~tGeneralIdentifier() = default;

tGeneralIdentifier::tGeneralIdentifier(const tGUID& device, tNarrowView name, int32_t index, tStatus2& status)
{
    assign(device, name, index, status);
}

void tGeneralIdentifier::assign(const tGUID& device, tNarrowView name, int32_t index, tStatus2& status)
{
    if (status.isError()) return;
    _device.value = device;
    _name.value.assign(name);
    _index.value = static_cast<uint32_t>(index);
    checkAllocation(*this, status);
}

void* tGeneralIdentifier::___CPPKRLDynamicCast(const void* key)
{
    return castByKey<iResourceIdentifier>(this, key);
}

tClass tGeneralIdentifier::getClass(tStatus2& status) const
{
    return status.isError() ? tClass() : staticGetClass<tGeneralIdentifier>();
}

uint32_t tGeneralIdentifier::getHashCode() const
{
    return combinedHash(std::array{_device.getHashCode(), _name.getHashCode(), _index.getHashCode()});
}

bool tGeneralIdentifier::equalTo(const iResourceIdentifier* other) const
{
    const auto* general = castTo<tGeneralIdentifier>(other);
    return general && *general == *this;
}

bool tGeneralIdentifier::operator==(const tGeneralIdentifier& other) const
{
    return getGUID() == other.getGUID() && getName() == other.getName() && getIndex() == other.getIndex();
}

std::unique_ptr<nKVOBX100::iCloneable> tGeneralIdentifier::clone(tStatus2& status) const
{
    if (status.isError()) return nullptr;
    auto copy = takeNew(new tGeneralIdentifier(*this), status);
    return copy && checkAllocation(*copy, status) ? std::move(copy) : nullptr;
}

void tGeneralIdentifier::writeExternal(iObjectWriter& out, tStatus2& status) const
{
    if (!checkAllocation(*this, status)) return;
    _device.writeExternal(out, status);
    _name.writeExternal(out, status);
    _index.writeExternal(out, status);
}

void tGeneralIdentifier::readExternal(iObjectReader& in, tStatus2& status)
{
    _device.readExternal(in, status);
    _name.readExternal(in, status);
    _index.readExternal(in, status);
}

}
