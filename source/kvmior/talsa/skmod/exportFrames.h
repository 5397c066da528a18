// What the exported functions have in common: they carry a utility's status and texts over the boundary, and find
// devices in the store.
#pragma once

#include "kvdvcu/tDVHConfiguration.h"
#include "kvkiwano/tPlainStatus.h"
#include "kvmior/talsa/skmod/exports.h"

namespace nKVMRX100
{

// Runs the work with the record's code as its status, under an error too, and merges the outcome back.
template <class Work> void withStatusRecord(tPlainStatus* record, Work work)
{
    if (!record) return;
    tStatus2 status;
    statusRecordMerge(status, *record);
    work(status);
    statusRecordMerge(*record, status);
}

// Null is missingObject. True when the status is free of errors afterwards.
bool checkPointer(const void*, tStatus2&);

// Empty, and null, after an error.
tWideView viewOf(const tPlainWideText*, tStatus2&);
tNarrowView viewOf(const tPlainText*, tStatus2&);
tGUID guidOf(const tPlainGUID*, tStatus2&);

// The configuration that stays open from its first use until the library is unloaded.
nKVDVC100::tDVHConfiguration* getDVHConfigInstance(tStatus2&);

}
