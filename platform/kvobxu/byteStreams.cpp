#include "kvobxu/byteStreams.h"

namespace nKVOBX100
{
namespace
{

// Copies a number, and turns its bytes round when the stream has them in the other order.
void copyNumber(const void* from, size_t size, void* to, std::endian order)
{
    const auto* first = static_cast<const uint8_t*>(from);
    if (order == std::endian::native)
        std::copy_n(first, size, static_cast<uint8_t*>(to));
    else
        std::reverse_copy(first, first + size, static_cast<uint8_t*>(to));
}

}

void tByteWriter::put(const void* number, size_t size, tStatus2& status)
{
    if (status.isError()) return;
    if (_list)
    {
        uint8_t bytes[sizeof(uint64_t)];
        copyNumber(number, size, bytes, _order);
        if (!_list->appendAll({bytes, size})) report(status, statuses::outOfMemory);
        return;
    }
    if (size <= _range.size())
        copyNumber(number, size, _range.data(), _order);
    else
        report(status, statuses::endOfBlock);
    _range = _range.subspan(std::min(size, _range.size()));
}

void tByteWriter::writeString(tNarrowView text, tStatus2& status)
{
    checkAllocation(text, status);
    writeCount(*this, text.size(), status);
    for (const char unit : text) put(&unit, sizeof unit, status);
}

void tByteWriter::writeWideString(tWideView text, tStatus2& status)
{
    checkAllocation(text, status);
    writeCount(*this, text.size(), status);
    for (const char16_t unit : text) put(&unit, sizeof unit, status);
}

void tByteReader::take(void* number, size_t size, tStatus2& status)
{
    if (status.isError()) return;
    if (size <= _rest.size())
        copyNumber(_rest.data(), size, number, _order);
    else
        report(status, statuses::endOfBlock);
    _rest = _rest.subspan(std::min(size, _rest.size()));
}

// The count may be wrong, so no more units are made than the range can give, and a few to fill up.
template <class String> String tByteReader::takeString(tStatus2& status)
{
    using tUnit = typename String::value_type;
    String text;
    const size_t count = readU32(status);
    text.resize(std::min(count, _rest.size() / sizeof(tUnit) + _fillLimit));
    if (!checkAllocation(text, status)) return {};
    for (size_t i = 0; i < text.size(); ++i) text[i] = take<tUnit>(status);
    return text;
}

tNarrowString tByteReader::readString(tStatus2& status)
{
    return takeString<tNarrowString>(status);
}

tCaseInsensitiveWString tByteReader::readWideString(tStatus2& status)
{
    return takeString<tCaseInsensitiveWString>(status);
}

}
