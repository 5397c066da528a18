#include "kvfwku/tSettingsRecord.h"

namespace nKVRTL100
{

PLATFORM_CLASS_KEY(tSettingsRecordBase);

// The record with its bases, as one field.
struct tSettingsRecordBase::tAllFields
{
    const tSettingsRecordBase& record;

    void fields(tFields& f) { const_cast<tSettingsRecordBase&>(record)._allFields(f); }
};

void* tSettingsRecordBase::___CPPKRLDynamicCast(const void* key)
{
    return castByKey<tPrimitiveSettings>(this, key);
}

tSettingsRecordBase::tSettingsRecordBase() = default;
tSettingsRecordBase::~tSettingsRecordBase() = default;

// Copies don't inherit a failure that the original holds.
tSettingsRecordBase::tSettingsRecordBase(const tSettingsRecordBase& other) : tObject(), tPrimitiveSettings(other) {}

tSettingsRecordBase& tSettingsRecordBase::operator=(const tSettingsRecordBase& other)
{
    tPrimitiveSettings::operator=(other);
    return *this;
}

bool tSettingsRecordBase::allocationFailed() const
{
    if (_heldFailure) return true;
    if (!anyFieldLacksMemory(tAllFields{*this})) return false;
    _heldFailure = _traits().holdsFailures;
    return true;
}

bool tSettingsRecordBase::checkStatus(tStatus2& status) const
{
    if (!status.isError() && allocationFailed()) _traits().origin.reportNoMemory(status);
    return !status.isError();
}

tClass tSettingsRecordBase::getClass(tStatus2& status) const
{
    return status.isError() ? tClass() : _traits().itsClass;
}

// Creates the copy by the class's registration, since this part of a record doesn't know its class.
std::unique_ptr<nKVOBX100::iCloneable> tSettingsRecordBase::clone(tStatus2& status) const
{
    if (!checkStatus(status)) return nullptr;
    auto copy = newInstanceOf<tSettingsRecordBase>(getClass(status), status);
    if (!copy) return nullptr;
    copy->_assignFromSameClass(*this);
    return copy->checkStatus(status) ? std::move(copy) : nullptr;
}

void tSettingsRecordBase::writeExternal(iObjectWriter& out, tStatus2& status) const
{
    if (checkStatus(status)) writeFields(tAllFields{*this}, out, status);
}

void tSettingsRecordBase::readExternal(iObjectReader& in, tStatus2& status)
{
    if (!checkStatus(status)) return;
    const tTraits traits = _traits();
    readFields(tAllFields{*this}, in, traits.origin, status);
    _heldFailure = traits.holdsFailures && status.code() == statuses::outOfMemory;
}

tVector<const tGeneralIdentifier*> tSettingsRecordBase::getResources(tStatus2& status) const
{
    return identifiersIn(tAllFields{*this}, status);
}

}
