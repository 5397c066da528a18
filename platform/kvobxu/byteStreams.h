// Object streams as bytes: big-endian in the replies of remote calls, little-endian everywhere else. A string is a
// 32-bit count and its units.
//
// Going past the end uses up what is left and gives the warning endOfBlock.
#pragma once

#include "kvobxu/objectStreams.h"

#include <bit>
#include <span>

namespace nKVOBX100
{

// Writes to a range of fixed size, such as a parameter block, or to a list that grows.
class tByteWriter final : public iObjectWriter
{
public:
    // Writes into a fixed range, from its start. A value that doesn't fit isn't written in part.
    explicit tByteWriter(std::span<uint8_t> range, std::endian order = std::endian::little)
        : _range(range), _order(order)
    {}
    // Appends to a list.
    explicit tByteWriter(tVector<uint8_t>& list, std::endian order = std::endian::little) : _list(&list), _order(order)
    {}

    void writeString(tNarrowView, tStatus2&) override;
    void writeWideString(tWideView, tStatus2&) override;
    void writeI8(int8_t value, tStatus2& status) override { put(&value, sizeof value, status); }
    void writeU8(uint8_t value, tStatus2& status) override { put(&value, sizeof value, status); }
    void writeI16(int16_t value, tStatus2& status) override { put(&value, sizeof value, status); }
    void writeU16(uint16_t value, tStatus2& status) override { put(&value, sizeof value, status); }
    void writeI32(int32_t value, tStatus2& status) override { put(&value, sizeof value, status); }
    void writeU32(uint32_t value, tStatus2& status) override { put(&value, sizeof value, status); }
    void writeI64(int64_t value, tStatus2& status) override { put(&value, sizeof value, status); }
    void writeU64(uint64_t value, tStatus2& status) override { put(&value, sizeof value, status); }
    void writeF32(float value, tStatus2& status) override { put(&value, sizeof value, status); }
    void writeF64(double value, tStatus2& status) override { put(&value, sizeof value, status); }

private:
    void put(const void* number, size_t size, tStatus2&);

    std::span<uint8_t> _range;
    tVector<uint8_t>* _list = nullptr;
    std::endian _order;
};

// Reads from a range that has to outlive the reader. The bytes may come from anywhere: nothing in them does harm.
class tByteReader final : public iObjectReader
{
public:
    // A number that is cut reads as 0. So do the missing units of a string, up to as many as the range has bytes.
    explicit tByteReader(std::span<const uint8_t> range, std::endian order = std::endian::little)
        : _rest(range), _fillLimit(range.size()), _order(order)
    {}

    size_t remaining() const override { return _rest.size(); }

    tNarrowString readString(tStatus2&) override;
    tCaseInsensitiveWString readWideString(tStatus2&) override;
    int8_t readI8(tStatus2& status) override { return take<int8_t>(status); }
    uint8_t readU8(tStatus2& status) override { return take<uint8_t>(status); }
    int16_t readI16(tStatus2& status) override { return take<int16_t>(status); }
    uint16_t readU16(tStatus2& status) override { return take<uint16_t>(status); }
    int32_t readI32(tStatus2& status) override { return take<int32_t>(status); }
    uint32_t readU32(tStatus2& status) override { return take<uint32_t>(status); }
    int64_t readI64(tStatus2& status) override { return take<int64_t>(status); }
    uint64_t readU64(tStatus2& status) override { return take<uint64_t>(status); }
    float readF32(tStatus2& status) override { return take<float>(status); }
    double readF64(tStatus2& status) override { return take<double>(status); }

private:
    template <class T> T take(tStatus2& status)
    {
        T value{};
        take(&value, sizeof value, status);
        return value;
    }
    void take(void* number, size_t size, tStatus2&);
    template <class String> String takeString(tStatus2&);

    std::span<const uint8_t> _rest;
    // The most units that a string can have beyond the end of the range, so that a wrong count doesn't fill the memory.
    size_t _fillLimit;
    std::endian _order;
};

}
