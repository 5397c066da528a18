// Tells the framework which sample clocks an analog-input task could share with other tasks: what each of its modules
// accepts, and from that what all of them do.
#pragma once

#include "kvaqxfu/tAttribute.h"
#include "kvmiorlp/tProductDescriptor.h"
#include "kvmiox/talsa/ai/tTaskTimingCaps.h"

#include <limits>

namespace nKVMEX100::tMultiTaskSyncUtility
{

// What is the same for all modules of the task.
struct tChassisClock
{
    tWideView deviceName;
    const nKVMRX100::tProductDescriptor& product;
    // Once the user has set either, only a timebase of this rate is offered.
    const nKVEXL200::tAttribute<double>& timebaseRate;
    const nKVEXL200::tAttributeBase& timebaseSource;
    double maximumSampleRate = std::numeric_limits<double>::max(); // unknown until the task has been verified
};

struct tModuleScan
{
    const nKVMRX100::tProductDescriptor& product;
    std::span<const tCaseInsensitiveWString> channelNames{};
    uint32_t channelCount = 0;
    int32_t adcTimingMode = 1; // one of tTimingMode::mode; 1 is automatic
};

// Tells what one module accepts, in the one list that suits its kind. What was appended before a failure stays.
void fillModuleCaps(tTaskTimingCaps&, const tChassisClock&, const tModuleScan&, tStatus2&);
// Tells what all of the modules accept.
void mergeModuleCaps(std::span<const tTaskTimingCaps> modules, tTaskTimingCaps& merged, tStatus2&);
// Merges what the modules accept, and writes the result as JSON.
void writeCapsJSON(std::span<const tTaskTimingCaps> modules, tCaseInsensitiveWString& json, tStatus2&);

}
