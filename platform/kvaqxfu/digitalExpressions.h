// How the lines of a digital channel lie in raw scans. The channel's value is its lines as one number without gaps: the
// lowest line of its first port is bit 0, so lines 4 to 7 count from 0 to 15. Writing anything else is valueOutOfRange.
#pragma once

#include "kvaqxfu/iExpression.h"
#include "os/tVector.h"

namespace nKVEXS200
{

// The places of a channel's lines, for inputs and outputs alike.
struct tDigitalDataSpecification
{
    // A channel can have as many lines as a double holds exactly.
    static constexpr size_t mostLines = 53;

    bool allocationFailed() const
    {
        return lacksMemory(portByteOffsets) || lacksMemory(lineBitOffsets) || lacksMemory(waveformBitOffsets);
    }

    // The stream with the channel's samples.
    uint32_t streamID = 0xFFFFFFFF;
    // Where in the stream's scan each byte of the channel's ports lies, the lowest first.
    tVector<uint32_t> portByteOffsets;
    // Where in the stream's scan each line lies, in bits.
    tVector<uint32_t> lineBitOffsets;
    // The place of each line among the signals of a waveform. Tasks here read and write numbers only.
    tVector<uint32_t> waveformBitOffsets;
};

// Reads the lines of a channel out of a scan.
struct tInputDigitalDataSpecification final : iInputExpression, tDigitalDataSpecification
{
    std::unique_ptr<nKVSCL100::iInputScaler> createScaler(const nKVSCL100::iScalerContext&, tStatus2&) const override;
};

// Writes the lines of a channel into a scan.
struct tOutputDigitalDataSpecification final : iOutputExpression, tDigitalDataSpecification
{
    std::unique_ptr<nKVSCL100::iOutputScaler> createScaler(const nKVSCL100::iScalerContext&, tStatus2&) const override;
};

}

// For a module's port that is one byte of a wider port of the chassis. The inner scaler is that of a digital data
// specification; each offset picks one of its port bytes, and the mask tells the channel's lines in that byte.
// The waveform places are those of a data specification, and no more used here.
namespace nKVSCL100::tScalerFactory
{

// Reads the port.
std::unique_ptr<iInputScaler> createPortSplittingDIScaler(std::span<const uint32_t> byteOffsets,
                                                          std::span<const uint8_t> lineMasks,
                                                          std::span<const uint32_t> waveformBitOffsets,
                                                          std::unique_ptr<iInputScaler> inner, tStatus2&);
// Writes the port.
std::unique_ptr<iOutputScaler> createPortSplittingDOScaler(std::span<const uint32_t> byteOffsets,
                                                           std::span<const uint8_t> lineMasks,
                                                           std::span<const uint32_t> waveformBitOffsets,
                                                           std::unique_ptr<iOutputScaler> inner, tStatus2&);
// Writes a port that begins some bits into its byte. The shifts tell how many.
std::unique_ptr<iOutputScaler> createPortSplittingShiftingDOScaler(std::span<const uint32_t> byteOffsets,
                                                                   std::span<const uint8_t> lineMasks,
                                                                   std::span<const uint32_t> waveformBitOffsets,
                                                                   std::span<const uint8_t> shifts,
                                                                   std::unique_ptr<iOutputScaler> inner, tStatus2&);

}
