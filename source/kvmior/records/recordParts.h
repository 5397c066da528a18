// The groups of fields that records of several families share.
//
// In all records, a field that ends in ID holds the runtime primitive ID of another record. One called reserved has a
// meaning only on the driver's side: experts leave it alone or give it a constant, but its place and default are part
// of the stream.
#pragma once

#include "kvfwku/tSettingsRecord.h"
#include "numbers/values.h"

namespace nKVMRX100
{

// The block of a module that a record sets up, and the batch in which its messages travel.
struct tGenericTandemRuntimeData
{
    static inline tClassKey<tGenericTandemRuntimeData> ___classID;
    virtual void* ___CPPKRLDynamicCast(const void* key) { return castByKey<>(this, key); }

    tGeneralIdentifier resource;
    uint32_t batchID = noRuntimePrimitiveID;
    void fields(tFields& f) { f(resource, batchID); }
};

// A converter or counter of a module, and the module's blocks through which the driver reaches it.
struct tIdentifierWordsRecord
{
    tGeneralIdentifier resource;
    uint32_t reserved = 0;
    uint32_t usesSPI = 1;
    uint32_t miscID = noRuntimePrimitiveID;
    uint32_t processorID = noRuntimePrimitiveID;
    uint32_t spiID = noRuntimePrimitiveID;
    void fields(tFields& f) { f(resource, reserved, usesSPI, miscID, processorID, spiID); }
};

struct tBackplaneLayout
{
    uint32_t slotCount = 0;
    uint32_t segmentCount = 0;
    uint32_t slotsPerSegment = 0;
    void fields(tFields& f) { f(slotCount, segmentCount, slotsPerSegment); }
};

// The stream between the slots of one backplane segment and the host.
struct tWordAndBytesRecord
{
    uint32_t slotMask = 0;
    uint32_t reserved1 = 3;    // 0 in a stream that is in use
    uint32_t transferMode = 0; // 0 polled, 2 DMA
    uint32_t isInput = 0;
    uint32_t reserved2 = 0;
    uint32_t reserved3 = 0;
    uint32_t singlePoint = 0;
    void fields(tFields& f)
    {
        f(slotMask, lowByte(reserved1), lowByte(transferMode), lowByte(isInput), lowByte(reserved2), lowByte(reserved3),
          lowByte(singlePoint));
    }
};

// The input filter of a channel. The driver gets the choice as indices into its own tables; what was worked out for it
// stays with the experts.
struct tFilterSettingsBlock
{
    static constexpr int32_t noResponseChosen = 10191;

    uint8_t cutoffIndex = 0;
    uint8_t rowIndex = 0;
    uint32_t order = 1;
    int32_t response = noResponseChosen;
    double cutoff = 0;
    std::array<double, 4> valuesAtCutoff{};
    bool enabled = false;
    void fields(tFields& f) { f(cutoffIndex, rowIndex, order, enabled); }
};

struct tWord128
{
    std::array<uint32_t, 4> words{}; // least significant first
    void fields(tFields& f) { f(words[3], words[2], words[1], words[0]); }
};

}
