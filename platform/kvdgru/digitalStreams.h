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
// Answers a word with the levels of all lines.
inline constexpr uint32_t read = 0x64696701;
// Takes two words: the lines to set, and their levels.
inline constexpr uint32_t write = 0x64696702;
// Takes two words: the lines that are meant, and those of them that aren't tristated.
inline constexpr uint32_t drive = 0x64696703;
}

// What the primitives of this file take from each other. The block is one sample, to the byte.
namespace streamOperation
{
inline constexpr uint32_t readSample = 0x64696711;
inline constexpr uint32_t writeSample = 0x64696712;
}

// The record of a reader or a writer.
struct tImmedDigStreamSettings : tSettingsRecord<tImmedDigStreamSettings>
{
    static tClassKey<tImmedDigStreamSettings> ___classID;

    // The lines of the port that are read or written. Bit n stands for line n.
    uint32_t lines = 0;
    // The primitive of the port.
    uint32_t portID = noRuntimePrimitiveID;
    uint32_t sampleBytes = 0;
    uint32_t alignment = 4;
    void fields(tFields& f) { f(lines, portID, sampleBytes, alignment); }
};

// The record that makes a task's input stream of one reader.
struct tDigStreamSettings : tSettingsRecord<tDigStreamSettings>
{
    static tClassKey<tDigStreamSettings> ___classID;

    // The primitive of the reader.
    uint32_t sourceID = noRuntimePrimitiveID;
    uint32_t sampleBytes = 0;
    uint32_t alignment = 4;
    uint32_t samplesAtATime = 1;
    void fields(tFields& f) { f(sourceID, sampleBytes, alignment, samplesAtATime); }
};

// The record of a combining reader or a splitting writer.
struct tSplittingCombiningSettings : tSettingsRecord<tSplittingCombiningSettings>
{
    static tClassKey<tSplittingCombiningSettings> ___classID;

    // A reader or writer, and the bytes that it has in a sample.
    struct tPart
    {
        uint32_t id = noRuntimePrimitiveID;
        uint32_t bytes = 0;
        void fields(tFields& f) { f(id, bytes); }
    };

    // The parts in the order of their bytes in a sample.
    tVector<tPart> parts;
    uint32_t alignment = 4;
    void fields(tFields& f) { f(parts, alignment); }
};

}
