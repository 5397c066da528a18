// Groups of fields that records of several families share.
//
// In all records, a field that ends in ID holds the runtime primitive ID of another record: by it the supervisor of the
// one finds that of the other. A flag is 0 or 1. A field called reserved has a meaning only on the driver's side:
// experts leave it alone or give it a constant. Neither the order nor the type of any field can change, because the
// driver's side reads the stream.
#pragma once

#include "kvfwku/tSettingsRecord.h"
#include "numbers/values.h"

namespace nKVMRX100
{

// Which block of a module's digital engine a record sets up, and in which batch its messages travel.
struct tGenericTandemRuntimeData
{
    static inline tClassKey<tGenericTandemRuntimeData> ___classID;
    virtual void* ___CPPKRLDynamicCast(const void* key) { return castByKey<>(this, key); }

    tGeneralIdentifier resource;             // It names the chassis, the block and the physical slot.
    uint32_t batchID = noRuntimePrimitiveID; // This is the ID of a tTandemBatchSettings.
    void fields(tFields& f) { f(resource, batchID); }
};

// A converter or counter of a module, and the module's blocks through which the driver reaches it.
struct tModulePartAddress
{
    tGeneralIdentifier resource;
    uint32_t reserved = 0;
    // A module that is reached over a high-speed interface has 0 here, and no spiID.
    uint32_t usesSPI = 1;
    uint32_t miscID = noRuntimePrimitiveID;
    uint32_t processorID = noRuntimePrimitiveID;
    uint32_t spiID = noRuntimePrimitiveID;
    void fields(tFields& f) { f(resource, reserved, usesSPI, miscID, processorID, spiID); }
};

// How the physical slot positions of a chassis are divided among the segments of its backplane.
struct tBackplaneLayout
{
    uint32_t slotCount = 0;
    uint32_t segmentCount = 0;
    uint32_t slotsPerSegment = 0;
    void fields(tFields& f) { f(slotCount, segmentCount, slotsPerSegment); }
};

// The stream that carries samples between the slots of one backplane segment and the host.
struct tSegmentStream
{
    uint32_t slotMask = 0;     // Bit n stands for the segment's slot n.
    uint32_t reserved1 = 3;    // A stream that is in use has 0 here.
    uint32_t transferMode = 0; // 0 is polled, 2 is DMA.
    uint32_t isInput = 0;
    uint32_t reserved2 = 0;
    uint32_t reserved3 = 0;
    uint32_t singlePoint = 0; // Each scan is handled as it comes.
    void fields(tFields& f)
    {
        f(slotMask, lowByte(reserved1), lowByte(transferMode), lowByte(isInput), lowByte(reserved2), lowByte(reserved3),
          lowByte(singlePoint));
    }
};

// The input filter of a channel. The driver gets the choice as indices into its own tables. The response and the values
// at the cutoff are for the experts alone, and aren't streamed.
struct tFilterSettingsBlock
{
    static constexpr int32_t noResponseChosen = 10191;

    uint8_t cutoffIndex = 0; // It counts the cutoff frequencies of the row.
    uint8_t rowIndex = 0;    // It counts the rows of the module's filter table.
    uint32_t order = 1;
    int32_t response = noResponseChosen;
    double cutoff = 0;
    std::array<double, 4> valuesAtCutoff{};
    bool enabled = false;
    void fields(tFields& f) { f(cutoffIndex, rowIndex, order, enabled); }
};

// A 128-bit number, such as a time in 64.64 fixed point.
struct tWord128
{
    std::array<uint32_t, 4> words{}; // The first is the least significant. The stream has it last.
    void fields(tFields& f) { f(words[3], words[2], words[1], words[0]); }
};

}
