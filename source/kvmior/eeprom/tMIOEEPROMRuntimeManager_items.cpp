// What the bytes of an EEPROM mean: dates, texts, constants, and the checksums over them.
#include "kvkiwano/timeValues.h"
#include "kvmior/eeprom/tMIOEEPROMRuntimeManager.h"
#include "kvmiorlp/inputConstants.h"
#include "kvmiorlp/moduleCaps.h"
#include "numbers/attributes.h"
#include "numbers/controls.h"
#include "os/iClock.h"

using nKVCLB110::tCalibrationContext;
using nKVMDP100::numberIn;
using nKVVLU100::iValue;

namespace nKVMRX100
{
namespace
{

uint64_t wholeSecondsOf(tSSTimeAbsolute time, tStatus2& status)
{
    // Half seconds go to the even neighbour: 2.5 becomes 2, and 3.5 becomes 4.
    nKVMEX100::roundTimeToInteger(rounding::nearestEven, INT64_MAX, INT64_MIN, time, status);
    return static_cast<uint64_t>(time.seconds);
}

// Answers the number, and refuses one that doesn't fit into the bits with its sign.
int32_t signedValueOf(const iValue& value, uint32_t bits, tStatus2& status)
{
    const auto number = value.convertTo<int32_t>(status);
    // With 8 bits the range is -128 to 127, and with 24 bits -8388608 to 8388607. The shift is
    // done in an int, so bits has to lie between 1 and 31.
    if (number < -(1 << (bits - 1)) || number >= 1 << (bits - 1)) report(status, statuses::numberTooLarge);
    return number;
}

// The index of the range that the context names, else of the first.
size_t rangeOf(const tCalibrationContext& context, const tCalibrationCaps& calibration, tStatus2& status)
{
    // The upper limit alone decides whether the context names a range. When it is there, the lower
    // one is read as well.
    if (!context.contains(attributes::aiRangeHigh)) return 0;
    const auto low = context.getValue<double>(attributes::aiRangeLow, status);
    const auto high = context.getValue<double>(attributes::aiRangeHigh, status);
    const std::optional<size_t> index = calibration.ranges->indexOfRange(low, high);
    if (!index) report(status, statuses::unknownValue);
    // An unknown range answers 0 along with the error, so the caller has to look at the status
    // before using the index.
    return index.value_or(0);
}

// Which entry of the calibration data belongs to the context's channel.
size_t entryOf(const tCalibrationContext& context, const tProductDescriptor& product, tStatus2& status)
{
    const auto name = context.getValue<tCaseInsensitiveWString>(attributes::physicalChannelName, status);
    // A product with input caps is searched for an input channel, any other for an output channel.
    const tModuleAICaps* ai = product.aiCaps.module;
    const tChannelCaps* channel = nullptr;
    if (product.calibrationCaps && product.channelCaps)
        channel = (ai ? findAIChannelCaps : findAOChannelCaps)(*product.channelCaps, name, status);
    // SIZE_MAX stands for a channel that wasn't found. The check of the status below keeps it out
    // of the calculation of the entry.
    const auto number = channel ? static_cast<size_t>(channel->index) : SIZE_MAX;
    // Internal channels have no constants.
    if (!channel || (ai && number >= ai->channelCount)) report(status, statuses::calibrationChannelOutOfRange);
    if (status.isError()) return 0;
    // An input has an entry for its range and channel together, while an output's entry is simply
    // the channel's index.
    return ai ? inputConstantsEntry(*ai, rangeOf(context, *product.calibrationCaps, status), number) : number;
}

}

uint64_t currentCalibrationTime()
{
    return withDroppedStatus([](tStatus2& dropped) { return wholeSecondsOf(clockInUse().absoluteTime(), dropped); });
}

tKFPXContentMap tMIOEEPROMRuntimeManager::_contentMap(tStatus2& status) const
{
    // This comes first so that a closed EEPROM is reported as missingObject, before the map finds
    // its empty copy unreadable.
    _checkOpen(status);
    // The map can't be copied, so the braces build it directly in the caller's object. It looks
    // into _copy and must not be used after the EEPROM is closed.
    return {_copy, _device, nKVMDP100::readsDamagedEEPROMs(status), status};
}

void tMIOEEPROMRuntimeManager::setCalibrationType(uint32_t area, tStatus2& status)
{
    // The area isn't checked here. An unknown one is refused by locateBlock, when an item of a
    // calibration block is next located.
    if (!status.isError()) _area = area;
}

uint64_t tMIOEEPROMRuntimeManager::readU64BigEndian(uint32_t address, bool fromDevice, tStatus2& status)
{
    uint8_t bytes[sizeof(uint64_t)] = {};
    // readEEPROM also puts the bytes into the copy, so the number below comes from the copy in
    // both cases.
    if (fromDevice) readEEPROM(address, bytes, status);
    return numberIn(_inCopy(address, sizeof bytes, status));
}

void tMIOEEPROMRuntimeManager::_writeNumber(const tEEPROMItem& item, uint64_t number, tStatus2& status)
{
    std::array<uint8_t, sizeof number> bytes{};
    for (size_t i = bytes.size(); i-- > 0; number >>= 8) bytes[i] = static_cast<uint8_t>(number);
    // The last item.size bytes hold the low end of the number, so an item can have at most 8
    // bytes. In two bytes 0x1234 is written as 12 34, and in three bytes -2 becomes FF FF FE.
    writeEEPROM(controls::primitive::writeEEPROMBytes, item.address, std::span(bytes).last(item.size), status);
}

void tMIOEEPROMRuntimeManager::_refreshChecksum(nKVMDP100::tEEPROMSection section, tStatus2& status)
{
    // The sum is computed over the copy, which writeEEPROM has already changed, so this has to
    // follow the write of the item.
    const auto [place, due] = _contentMap(status).checksumOf(section, status);
    // A checksum that already agrees is left alone, which saves a write to the EEPROM.
    if (numberIn(_inCopy(place.address, place.size, status)) != due) _writeNumber(place, due, status);
}

void tMIOEEPROMRuntimeManager::_writeItem(uint32_t item, uint64_t number, tStatus2& status)
{
    const tEEPROMItem place = _contentMap(status).locate(item, _area, status);
    _writeNumber(place, number, status);
    _refreshChecksum(place.section, status);
}

std::span<const uint8_t> tMIOEEPROMRuntimeManager::_readItem(uint32_t item, tStatus2& status)
{
    const tKFPXContentMap map = _contentMap(status);
    const tEEPROMItem place = map.locate(item, _area, status);
    // A wrong checksum only adds a warning, and the item is still answered. The answer points into
    // _copy and not into the map, so it outlives this function.
    map.verify(place.section, status);
    return _inCopy(place.address, place.size, status);
}

void tMIOEEPROMRuntimeManager::writeCalibrationTime(uint64_t seconds, tStatus2& status)
{
    _writeItem(eepromItem::calibrationTime, seconds, status);
}

void tMIOEEPROMRuntimeManager::writeCalibrationTemperature(int8_t degrees, tStatus2& status)
{
    // The cast to an unsigned byte keeps the sign from spreading into the upper bytes: -5 is
    // passed on as 0xFB.
    _writeItem(eepromItem::calibrationTemperature, static_cast<uint8_t>(degrees), status);
}

void tMIOEEPROMRuntimeManager::writeCalibrationReference(uint32_t reference, tStatus2& status)
{
    _writeItem(eepromItem::calibrationReference, reference, status);
}

uint64_t tMIOEEPROMRuntimeManager::readCalibrationTime(tStatus2& status)
{
    return numberIn(_readItem(eepromItem::calibrationTime, status));
}

int8_t tMIOEEPROMRuntimeManager::readCalibrationTemperature(tStatus2& status)
{
    // The number comes back unsigned, and the cast restores the sign: 0xFB, or 251, is -5 again.
    return static_cast<int8_t>(numberIn(_readItem(eepromItem::calibrationTemperature, status)));
}

uint32_t tMIOEEPROMRuntimeManager::readCalibrationReference(tStatus2& status)
{
    return static_cast<uint32_t>(numberIn(_readItem(eepromItem::calibrationReference, status)));
}

void tMIOEEPROMRuntimeManager::checkConstants(uint32_t area, tStatus2& status) const
{
    if (!_checkOpen(status)) return;
    // This doesn't use _contentMap, because a map that allows damage would skip the check.
    const tKFPXContentMap map(_copy, _device, false, status);
    // No bytes are asked for: the call only finds out which data section belongs to the area.
    const tEEPROMItem constants = map.locateData(0, 0, area, status);
    if (status.isError()) return;
    tStatus2 finding;
    map.verify(constants.section, finding);
    // verify gives no more than a warning for a wrong checksum. It is collected apart, so that it
    // can be turned into an error here.
    if (finding.code() != 0) report(status, statuses::eepromUnreadable).item(reportItem::deviceGUID, _device);
}

void tMIOEEPROMRuntimeManager::writeTextItem(uint32_t item, tWideView text, tStatus2& status)
{
    checkAllocation(text, status);
    const tEEPROMItem place = _contentMap(status).locate(item, _area, status);
    // A character takes two bytes, and the last place is kept for the terminator. With 10 bytes
    // there are 5 places: "ABCDEF" is stored as "ABCD" and a zero, and "AB" is filled up with
    // three zeros.
    const uint32_t units = place.size / 2;
    for (uint32_t i = 0; i < units; ++i)
        _writeNumber({place.address + 2 * i, 2}, i < text.size() && i + 1 < units ? text[i] : u'\0', status);
    _refreshChecksum(place.section, status);
}

tCaseInsensitiveWString tMIOEEPROMRuntimeManager::readTextItem(uint32_t item, tStatus2& status)
{
    tCaseInsensitiveWString text;
    // The last character is the terminator, whatever stands there.
    for (auto rest = _readItem(item, status); rest.size() > 2; rest = rest.subspan(2))
    {
        const auto unit = static_cast<char16_t>(numberIn(rest.first(2)));
        if (unit == 0) break;
        text.append(tWideView(&unit, 1));
    }
    checkAllocation(text, status);
    return text;
}

void tMIOEEPROMRuntimeManager::writeValue(const tCalibrationContext& context, const iValue& value, tStatus2& status)
{
    using namespace attributes;
    // Either date goes into the area chosen by setCalibrationType. Which of the two the context
    // contains makes no difference here.
    if (context.contains(selfCalibrationDate) || context.contains(externalCalibrationDate))
        writeCalibrationTime(wholeSecondsOf(value.convertTo<tSSTimeAbsolute>(status), status), status);
    else if (context.contains(calibrationTemperature))
        writeCalibrationTemperature(static_cast<int8_t>(signedValueOf(value, 8, status)), status);
    else if (context.contains(calibrationConstantKind) && !context.contains(calibrationConstantGroup))
        _writeConstant(context, value, status);
    else
        report(status, statuses::calibrationNotSupported);
}

void tMIOEEPROMRuntimeManager::_writeConstant(const tCalibrationContext& context, const iValue& value, tStatus2& status)
{
    // Three bytes hold a signed number of 24 bits, which is the range that signedValueOf checks
    // below.
    constexpr uint32_t zeroCodeBytes = 3;
    const tKFPXContentMap map = _contentMap(status);
    if (status.isError()) return;
    const size_t entry = entryOf(context, *_product, status);
    // The checksum isn't refreshed with each constant. That is left to commitWrites, which has to
    // follow the last one.
    const auto write = [&](size_t offset, uint32_t size, int64_t number) {
        _writeNumber(map.locateData(offset, size, _area, status), static_cast<uint64_t>(number), status);
    };

    namespace kinds = values::calibrationConstantKind;
    const auto kind = context.getValue<int32_t>(attributes::calibrationConstantKind, status);
    const tModuleAOCaps* ao = _product->aoCaps.module;
    // The entries of the channels come first, and the three-byte offsets in output codes stand
    // behind them. With 2 channels, the one of entry 1 begins 3 bytes after the end of the second
    // entry.
    if (kind == kinds::offset)
        write(entry * constantsEntryBytes, 4, value.convertTo<int32_t>(status));
    else if (kind == kinds::gain)
        // An entry has the offset in its first four bytes, and the gain in the next four.
        write(entry * constantsEntryBytes + 4, 4, value.convertTo<uint32_t>(status));
    else if (kind == kinds::offsetInOutputCodes && ao && ao->soundAndVibration)
        write(ao->channelCount * constantsEntryBytes + entry * zeroCodeBytes, zeroCodeBytes,
              signedValueOf(value, 8 * zeroCodeBytes, status));
    else
        report(status, statuses::calibrationNotSupported);
}

void tMIOEEPROMRuntimeManager::commitWrites(tStatus2& status)
{
    if (!_checkOpen(status)) return;
    // A blank EEPROM has no layout yet, and so no checksums to refresh.
    tStatus2 layout;
    _contentMap(layout);
    if (!layout.isError())
        for (const auto section : tKFPXContentMap::sections) _refreshChecksum(section, status);
    // Refreshing a checksum is a write too, so the driver is told to finish only afterwards.
    _control(controls::primitive::finishEEPROMWrites, nullptr, {}, status);
    // From here on the destructor has to renew the store's copy.
    if (!status.isError()) _wasWritten = true;
}

void tMIOEEPROMRuntimeManager::copyCalibrationSection(tStatus2& status)
{
    const tKFPXContentMap map = _contentMap(status);
    const tEEPROMItem from = map.locateBlock(eepromItem::externalCalibrationArea, status);
    const tEEPROMItem to = map.locateBlock(eepromItem::selfCalibrationArea, status);
    // locateBlock gives both blocks the same size, so one index serves for both. With blocks at
    // 0x100 and 0x180, the byte at 0x17F goes to 0x1FF. The checksums lie inside the blocks and
    // are copied along. The first error ends the loop.
    for (uint32_t i = 0; i < to.size && !status.isError(); ++i)
        _writeNumber({to.address + i, 1}, _copy[from.address + i], status);
    commitWrites(status);
}

}
