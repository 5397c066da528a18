/*
 * Packs the scattered lines of a digital channel into one number, and spreads such a number over
 * the lines again. For a data specification, locate finds the port bytes and gathers a mask of
 * lines for each, and scalerOf puts them into a reader or a writer. Both walk the lines through
 * forEachLine, so they agree on which line is which bit of the value. The port splitting factories
 * start from a finished scaler instead: they pick some of its bytes and replace the masks.
 */
#include "kvaqxfu/digitalExpressions.h"

#include "kvdiagu/tReport.h"

#include <bit>
#include <cmath>

using namespace nKVSCL100;
using nKVEXS200::tDigitalDataSpecification;

namespace
{

// One byte of a port: its place in the scan, and the channel's lines in it.
struct tPortByte
{
    size_t place;
    // Bit n stands for line n of the byte. A byte without lines takes up no bits of the value.
    uint8_t lines;
};

// What reading and writing have in common: the lines in the order of their bits in the value.
struct tLineScaler
{
    // The visitor gets the place of a byte, a line's bit in it, and the line's position in the value.
    template <class Visit> void forEachLine(Visit visit) const
    {
        uint32_t position = 0;
        for (const tPortByte& byte : bytes)
            for (unsigned rest = byte.lines; rest != 0; rest &= rest - 1)
                visit(byte.place, static_cast<uint8_t>(1u << std::countr_zero(rest)), position++);
    }

    // The order matters: the first byte holds the lowest bits of the value.
    tVector<tPortByte> bytes;
    // Has to equal the number of bits set in all masks, because the writer derives its largest
    // value from it. scalerOf sets both together.
    uint32_t lineCount = 0;
};

struct tLineReader final : iInputScaler, tLineScaler
{
    double scale(const uint8_t* scan) override
    {
        uint64_t value = 0;
        forEachLine([&](size_t place, uint8_t bit, uint32_t position) {
            // Widened before the shift, since positions go up to 52.
            value |= uint64_t{(scan[place] & bit) != 0} << position;
        });
        return static_cast<double>(value);
    }
};

struct tLineWriter final : iOutputScaler, tLineScaler
{
    void scale(double value, uint8_t* scan, tStatus2& status) override
    {
        // Four lines give 15.
        const auto largest = static_cast<double>((uint64_t{1} << lineCount) - 1);
        // A word of ones sets all lines, however many there are.
        if (value == UINT32_MAX) value = largest;
        // The range is tested in the positive and then negated, so that NaN fails too. Fractions
        // such as 2.5 are refused by the comparison with floor.
        if (!(value >= 0 && value <= largest) || value != std::floor(value))
            report(status, statuses::valueOutOfRange)
                .item(reportItem::requestedValue, value)
                .item(reportItem::maximum, largest)
                .item(reportItem::minimum, 0.0);
        // Leaves the scan untouched after an error, and keeps values that don't fit away from the
        // cast below, where they would be undefined behaviour.
        if (status.isError()) return;
        const auto number = static_cast<uint64_t>(value);
        forEachLine([&](size_t place, uint8_t bit, uint32_t position) {
            if (number >> position & 1) scan[place] |= bit;
        });
    }
};

// Makes a scaler for the lines in these bytes.
template <class Scaler> std::unique_ptr<Scaler> scalerOf(tVector<tPortByte> bytes, tStatus2& status)
{
    uint32_t lineCount = 0;
    for (const tPortByte& byte : bytes) lineCount += static_cast<uint32_t>(std::popcount(byte.lines));
    if (lineCount > tDigitalDataSpecification::mostLines) report(status, statuses::numberTooLarge);
    // A list that lacks a byte would move all later lines to wrong positions, so it is checked
    // before a scaler is made from it.
    std::unique_ptr<Scaler> scaler = checkAllocation(bytes, status) ? takeNew(new Scaler, status) : nullptr;
    if (!scaler) return nullptr;
    scaler->bytes = std::move(bytes);
    scaler->lineCount = lineCount;
    return scaler;
}

// Turns the places of a data specification into those in the joined scan.
tVector<tPortByte> locate(const tDigitalDataSpecification& channel, const iScalerContext& context, tStatus2& status)
{
    tVector<tPortByte> bytes;
    if (!checkAllocation(channel, status)) return bytes;
    // Entry i of the result belongs to entry i of portByteOffsets, which the search below relies
    // on. The masks start empty.
    for (const uint32_t offset : channel.portByteOffsets)
        bytes.append({context.locate(channel.streamID, offset, 1, status), 0});
    for (const uint32_t bit : channel.lineBitOffsets)
    {
        // With port bytes at 2 and 3, line bit 28 lies in byte 28 / 8 = 3, which is index 1, and
        // 28 % 8 = 4 gives the mask 0x10. Since masks are joined by OR, neither the order of the
        // line offsets nor a repeated one changes the value.
        const auto index =
            static_cast<size_t>(std::ranges::find(channel.portByteOffsets, bit / 8) - channel.portByteOffsets.begin());
        if (index == channel.portByteOffsets.size()) report(status, statuses::internalFault);
        if (checkAllocation(bytes, status)) bytes[index].lines |= static_cast<uint8_t>(1u << bit % 8);
    }
    return bytes;
}

// Makes a scaler for some of the bytes of another one. Each offset picks a byte, and the mask tells the lines in it.
template <class Scaler, class Inner>
std::unique_ptr<Scaler> split(const Inner* inner, std::span<const uint32_t> offsets, std::span<const uint8_t> masks,
                              std::span<const uint8_t> shifts, tStatus2& status)
{
    // The bytes are known only to this file's own scalers, so the inner one has to be of the same
    // kind as the result.
    const auto* ports = dynamic_cast<const Scaler*>(inner);
    if (!ports) report(status, inner ? statuses::wrongInterface : statuses::missingObject);
    if (masks.size() != offsets.size()) report(status, statuses::internalFault);
    tVector<tPortByte> bytes;
    // Testing the status here keeps the loop from using a null `ports` or reading masks that
    // aren't there.
    for (size_t i = 0; i < offsets.size() && !status.isError(); ++i)
    {
        // Missing shifts count as 0, so callers without any pass an empty span.
        const unsigned shift = i < shifts.size() ? shifts[i] : 0;
        // The zeros above the highest line tell how far the mask can move. 0x0F has four, so a
        // shift of 4 gives 0xF0, and 5 would push a line out of the byte.
        if (offsets[i] >= ports->bytes.size() || std::countl_zero(masks[i]) < static_cast<int>(shift))
            report(status, statuses::internalFault);
        else
            bytes.append({ports->bytes[offsets[i]].place, static_cast<uint8_t>(masks[i] << shift)});
    }
    // The places have been copied and already refer to the joined scan, so the new scaler needs
    // nothing of the inner one afterwards.
    return scalerOf<Scaler>(std::move(bytes), status);
}

}

namespace nKVEXS200
{

std::unique_ptr<iInputScaler> tInputDigitalDataSpecification::createScaler(const iScalerContext& context,
                                                                           tStatus2& status) const
{
    return scalerOf<tLineReader>(locate(*this, context, status), status);
}

std::unique_ptr<iOutputScaler> tOutputDigitalDataSpecification::createScaler(const iScalerContext& context,
                                                                             tStatus2& status) const
{
    return scalerOf<tLineWriter>(locate(*this, context, status), status);
}

}

namespace nKVSCL100::tScalerFactory
{

std::unique_ptr<iInputScaler> createPortSplittingDIScaler(std::span<const uint32_t> byteOffsets,
                                                          std::span<const uint8_t> lineMasks,
                                                          std::span<const uint32_t> /*waveformBitOffsets*/,
                                                          std::unique_ptr<iInputScaler> inner, tStatus2& status)
{
    // The inner scaler is owned by this call and goes when it returns.
    return split<tLineReader>(inner.get(), byteOffsets, lineMasks, {}, status);
}

std::unique_ptr<iOutputScaler> createPortSplittingDOScaler(std::span<const uint32_t> byteOffsets,
                                                           std::span<const uint8_t> lineMasks,
                                                           std::span<const uint32_t> /*waveformBitOffsets*/,
                                                           std::unique_ptr<iOutputScaler> inner, tStatus2& status)
{
    return split<tLineWriter>(inner.get(), byteOffsets, lineMasks, {}, status);
}

std::unique_ptr<iOutputScaler> createPortSplittingShiftingDOScaler(std::span<const uint32_t> byteOffsets,
                                                                   std::span<const uint8_t> lineMasks,
                                                                   std::span<const uint32_t> /*waveformBitOffsets*/,
                                                                   std::span<const uint8_t> shifts,
                                                                   std::unique_ptr<iOutputScaler> inner,
                                                                   tStatus2& status)
{
    return split<tLineWriter>(inner.get(), byteOffsets, lineMasks, shifts, status);
}

}
