// Streams of digital samples that are taken or given on demand. A reader or writer serves some lines of one port; a
// combining reader or splitting writer puts several of them side by side. Each passes a sample on as one control
// operation, down to the port's own primitive, which belongs to the driver.
#pragma once

#include "kvfwku/tSettingsRecord.h"

namespace nKVDGR100
{

inline constexpr std::string_view kImmedDigPrimName = "ImmedDigPrim";

inline constexpr std::string_view kImmedDigReaderSupName = "nKVDGR100::tImmedDigReaderSup";
inline constexpr std::string_view kImmedDigWriterSupName = "nKVDGR100::tImmedDigWriterSup";
inline constexpr std::string_view kDigCombiningReaderSupName = "nKVDGR100::tDigCombiningReaderSup";
inline constexpr std::string_view kDigSplittingWriterSupName = "nKVDGR100::tDigSplittingWriterSup";
inline constexpr std::string_view kDigInputStreamSupName = "nKVDGR100::tDigInputStreamSup";

// What a port's primitive takes, besides commit and uncommit. Bit n stands for line n.
namespace portOperation
{
inline constexpr uint32_t read = 0x64696701;  // out: u32 levels
inline constexpr uint32_t write = 0x64696702; // in: u32 lines, u32 their levels
inline constexpr uint32_t drive = 0x64696703; // in: u32 lines, u32 those of them that aren't tristated
}

// What the primitives of this file take. The block is one sample, to the byte.
namespace streamOperation
{
inline constexpr uint32_t readSample = 0x64696711;
inline constexpr uint32_t writeSample = 0x64696712;
}

// For a reader or a writer.
struct tImmedDigStreamSettings : tSettingsRecord<tImmedDigStreamSettings>
{
    static tClassKey<tImmedDigStreamSettings> ___classID;

    uint32_t lines = 0;
    uint32_t portID = noRuntimePrimitiveID;
    uint32_t sampleBytes = 0;
    uint32_t alignment = 4;
    void fields(tFields& f) { f(lines, portID, sampleBytes, alignment); }
};

// Makes a task's input stream of one reader.
struct tDigStreamSettings : tSettingsRecord<tDigStreamSettings>
{
    static tClassKey<tDigStreamSettings> ___classID;

    uint32_t sourceID = noRuntimePrimitiveID;
    uint32_t sampleBytes = 0;
    uint32_t alignment = 4;
    uint32_t samplesAtATime = 1;
    void fields(tFields& f) { f(sourceID, sampleBytes, alignment, samplesAtATime); }
};

struct tSplittingCombiningSettings : tSettingsRecord<tSplittingCombiningSettings>
{
    static tClassKey<tSplittingCombiningSettings> ___classID;

    struct tPart
    {
        uint32_t id = noRuntimePrimitiveID;
        uint32_t bytes = 0;
        void fields(tFields& f) { f(id, bytes); }
    };

    tVector<tPart> parts; // in the order of their bytes in a sample
    uint32_t alignment = 4;
    void fields(tFields& f) { f(parts, alignment); }
};

}
