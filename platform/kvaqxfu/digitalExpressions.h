// How the lines of a digital channel lie in raw scans. The channel's value is its lines as one number without gaps: the
// lowest line of its first port is bit 0, so lines 4 to 7 count from 0 to 15. Writing anything else is valueOutOfRange.
#pragma once

#include "kvaqxfu/iExpression.h"
#include "os/tVector.h"

namespace nKVEXS200
{

struct tDigitalDataSpecification
{
    // As many as a double holds exactly.
    static constexpr size_t mostLines = 53;

    bool allocationFailed() const
    {
        return lacksMemory(portByteOffsets) || lacksMemory(lineBitOffsets) || lacksMemory(waveformBitOffsets);
    }

    uint32_t streamID = 0xFFFFFFFF;
    // Both from the start of the stream's scan: every byte of the channel's ports, the lowest first, and each line.
    tVector<uint32_t> portByteOffsets;
    tVector<uint32_t> lineBitOffsets;
    // Each line's place among the signals of a waveform. Tasks here read and write numbers only.
    tVector<uint32_t> waveformBitOffsets;
};

struct tInputDigitalDataSpecification final : iInputExpression, tDigitalDataSpecification
{
    std::unique_ptr<nKVSCL100::iInputScaler> createScaler(const nKVSCL100::iScalerContext&, tStatus2&) const override;
};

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

std::unique_ptr<iInputScaler> createPortSplittingDIScaler(std::span<const uint32_t> byteOffsets,
                                                          std::span<const uint8_t> lineMasks,
                                                          std::span<const uint32_t> waveformBitOffsets,
                                                          std::unique_ptr<iInputScaler> inner, tStatus2&);
std::unique_ptr<iOutputScaler> createPortSplittingDOScaler(std::span<const uint32_t> byteOffsets,
                                                           std::span<const uint8_t> lineMasks,
                                                           std::span<const uint32_t> waveformBitOffsets,
                                                           std::unique_ptr<iOutputScaler> inner, tStatus2&);
// The same for a port that begins some bits into its byte.
std::unique_ptr<iOutputScaler> createPortSplittingShiftingDOScaler(std::span<const uint32_t> byteOffsets,
                                                                   std::span<const uint8_t> lineMasks,
                                                                   std::span<const uint32_t> waveformBitOffsets,
                                                                   std::span<const uint8_t> shifts,
                                                                   std::unique_ptr<iOutputScaler> inner, tStatus2&);

}
