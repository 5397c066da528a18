#include "kvfwku/tSettingsRecord.h"

namespace nKVRTL100
{

// The record with its bases, as one field.
struct tSettingsRecordBase::tAllFields
{
    const tSettingsRecordBase& record;

    void fields(tFields& f) { const_cast<tSettingsRecordBase&>(record)._allFields(f); }
};

tSettingsRecordBase& tSettingsRecordBase::operator=(const tSettingsRecordBase& other)
{
    tPrimitiveSettings::operator=(other);
    return *this;
}

bool tSettingsRecordBase::allocationFailed() const
{
    if (_heldFailure) return true;
    if (!anyFieldLacksMemory(tAllFields{*this})) return false;
    _heldFailure = _variations().holdsFailures;
    return true;
}

bool tSettingsRecordBase::checkStatus(tStatus2& status) const
{
    if (!status.isError() && allocationFailed()) _variations().origin.reportNoMemory(status);
    return !status.isError();
}

void tSettingsRecordBase::writeExternal(iObjectWriter& out, tStatus2& status) const
{
    if (checkStatus(status)) writeFields(tAllFields{*this}, out, status);
}

void tSettingsRecordBase::readExternal(iObjectReader& in, tStatus2& status)
{
    if (!checkStatus(status)) return;
    const tVariations variations = _variations();
    readFields(tAllFields{*this}, in, variations.origin, status);
    _heldFailure = variations.holdsFailures && status.code() == statuses::outOfMemory;
}

tVector<const tGeneralIdentifier*> tSettingsRecordBase::getResources(tStatus2& status) const
{
    return identifiersIn(tAllFields{*this}, status);
}

}
