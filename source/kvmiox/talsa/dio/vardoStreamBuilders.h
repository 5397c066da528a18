// The timing chip's stream builders for a chassis with slots. They add what joins the slots to the stream: an adaptor
// for each segment, the merger of two segments, and the records by which slots watch their lines.
#pragma once

#include "kvmiox/talsa/dio/tSlotChangeDetectionRecords.h"
#include "kvmiox/talsa/tSegmentAdaptors.h"
#include "kvmiox/talsa/tStreamFpgaSettingsBlock.h"
#include "kvmiox/tmx5/cdio/streamBuilders.h"

namespace nKVMEX100
{

// Streams input samples, whether a sample clock or the events of change detection time them. The
// adaptors and the merger are derived at each compile, while the change records are committed only
// when masks are applied.
class tVardoChassisCDIOInputStreamSettingsBuilder final : public tTMX5CDIOInputStreamSettingsBuilder
{
public:
    static constexpr char className[] = "nKVMEX100::tVardoChassisCDIOInputStreamSettingsBuilder";
    static inline tClassKey<tVardoChassisCDIOInputStreamSettingsBuilder> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<tTMX5CDIOInputStreamSettingsBuilder>(this, key);
    }

    uint32_t getRawDataWidth() const override;
    void addControlOperations(tStep, tControlList&, tStatus2&) override;

private:
    void _initialize(const nKVDGX100::tDigDeviceParts&, tStatus2&) override;
    void _compile(tStatus2&) override;
    // Takes the masks over and commits them for the segment of the timing engine, so the timing
    // has to know its segment by then.
    void _applyChangeDetectionMasks(tEdgeMasks, tStatus2&) override;
    // The two entries are the segments' shares of one sample, and the merger and the raw data
    // width both rely on them. Changing one use without the other would make the sizes disagree.
    std::array<uint32_t, 2> bytesBySegment() const;

    tSegmentAdaptors _adaptors;
    tStreamFpgaSettingsBlock _merger;
    tSlotChangeDetectionRecords _changes;
};

// Streams output samples. Unlike input it can do without adaptors, so their number and the size of
// the FIFO both follow from `needsAdaptors`, and the two have to agree.
class tVardoChassisCDIOOutputStreamSettingsBuilder final : public tTMX5CDIOOutputStreamSettingsBuilder
{
public:
    static constexpr char className[] = "nKVMEX100::tVardoChassisCDIOOutputStreamSettingsBuilder";
    static inline tClassKey<tVardoChassisCDIOOutputStreamSettingsBuilder> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<tTMX5CDIOOutputStreamSettingsBuilder>(this, key);
    }

    uint32_t getRawDataWidth() const override;
    void addControlOperations(tStep, tControlList&, tStatus2&) override;

    // The primitive of the first adaptor. There is none where the samples go straight into the timing chip's memory.
    uint32_t getAdaptorSettingsID() const { return _adaptors.getFirstSettingsID(); }

private:
    void _initialize(const nKVDGX100::tDigDeviceParts&, tStatus2&) override;
    void _compile(tStatus2&) override;
    // Counts the memory that samples really pass through, which is the chassis's with adaptors and
    // the timing chip's without.
    uint32_t _fifoSizeInBytes() const override;
    bool needsAdaptors() const;
    // Affects two results that have to match: the bytes of a segment and, without adaptors, the
    // usable depth of the FIFO.
    bool usesUpperOwnPort(uint32_t segment) const;
    std::array<uint32_t, 2> bytesBySegment() const;

    tSegmentAdaptors _adaptors;
    tStreamFpgaSettingsBlock _merger;
};

// Reports changes on lines without a buffered transfer of its own making: the event record of
// `_changes` serves as the source of the samples, and its ID goes to the terminal and the channel
// group.
class tVardoChassisProgIOChangeDetectionStreamSettingsBuilder final
    : public tTMX5ProgIOChangeDetectionStreamSettingsBuilder
{
public:
    static constexpr char className[] = "nKVMEX100::tVardoChassisProgIOChangeDetectionStreamSettingsBuilder";
    static inline tClassKey<tVardoChassisProgIOChangeDetectionStreamSettingsBuilder> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<tTMX5ProgIOChangeDetectionStreamSettingsBuilder>(this, key);
    }

    void addControlOperations(tStep, tControlList&, tStatus2&) override;

private:
    void _initialize(const nKVDGX100::tDigDeviceParts&, tStatus2&) override;
    // Does the whole compile itself and doesn't call the base class's version.
    void _compile(tStatus2&) override;
    tSlotChangeDetectionRecords _changes;
};

}
