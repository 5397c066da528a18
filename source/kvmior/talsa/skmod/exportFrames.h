// What the exported functions have in common: they carry a utility's status and texts over the boundary, and find
// devices in the store.
#pragma once

#include "kvdvcu/tDVHConfiguration.h"
#include "kvkiwano/tPlainStatus.h"
#include "kvmior/talsa/skmod/exports.h"

namespace nKVMRX100
{

// Runs the work with the record's code as its status, under an error too, and merges the outcome back. Without a record
// there is nobody to tell, and nothing is done.
template <class Work> void withStatusRecord(tPlainStatus* record, Work work)
{
    if (!record) return;
    tStatus2 status;
    statusRecordMerge(status, *record);
    work(status);
    statusRecordMerge(*record, status);
}

// A null pointer is missingObject. The answer is true when the status is free of errors afterwards.
bool checkPointer(const void*, tStatus2&);

// The caller's texts and GUIDs in our own types. They are empty after an error.
tWideView viewOf(const tPlainWideText*, tStatus2&);
tNarrowView viewOf(const tPlainText*, tStatus2&);
tGUID guidOf(const tPlainGUID*, tStatus2&);

// The configuration of this computer. It stays open from its first use until the library is unloaded.
nKVDVC100::tDVHConfiguration* getDVHConfigInstance(tStatus2&);

}
