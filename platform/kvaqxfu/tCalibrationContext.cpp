/*
 * Keeps the entries in a vector that is searched from its beginning, with at most one entry per
 * key, because storing a value erases the old one first.
 */
#include "kvaqxfu/tCalibrationContext.h"

namespace nKVCLB110
{

void tCalibrationContext::assign(const tCalibrationContext& source, tStatus2& status)
{
    if (status.isError()) return;
    _entries = tVector<tEntry>(source._entries);
    checkAllocation(_entries, status);
}

void tCalibrationContext::setValuePtr(uint32_t key, const nKVVLU100::iValue& value, tStatus2& status)
{
    const tEntry* old = std::ranges::find(_entries, key, &tEntry::key);
    if (old != _entries.end()) _entries.erase(old);
    _entries.append({key, value});
    checkAllocation(_entries, status);
}

const nKVVLU100::iValue* tCalibrationContext::find(uint32_t key, tStatus2& status) const
{
    const tEntry* entry = std::ranges::find(_entries, key, &tEntry::key);
    if (entry == _entries.end()) report(status, statuses::internalFault);
    // An error from before the call gives null too, even if the key is present.
    return status.isError() ? nullptr : &entry->value;
}

}
