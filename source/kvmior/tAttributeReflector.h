// Answers questions about a chassis or module outside any task: its rates, ranges and choices. Every answer comes
// afresh from the catalogue, without a word to the hardware.
#pragma once

#include "kvaqxfu/deviceQuestions.h"
#include "kvmiorlp/tProductDescriptor.h"

namespace nKVMRX100
{

class tAttributeReflector final : public nKVTDM100::iDeviceAttributes
{
public:
    static inline tClassKey<tAttributeReflector> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iDeviceAttributes>(this, key); }

    // An attribute that the product has no answer to is deviceAttributeNotAnswered. A few rates and counter attributes
    // can end with neither a value nor an error.
    void getAttribute(uint32_t id, tWideView channel, nKVVLU100::iValueReceiver&, tStatus2&) override;

    // The driver client sets these fields before the first question. None of them is owned.
    const tProductDescriptor* deviceRecord = nullptr;
    nKVTDM100::iDeviceAttributes* timingChipReflector = nullptr; // It answers for the chassis's counters.
    const tProductDescriptor* chassisRecord = nullptr;           // A module has that of its chassis here.
    uint32_t slot = 0;                                           // This is the module's physical index.
};

}
