// Objects travel between processes and hosts as a sequence of typed values, without tags or lengths: the reader has to
// know the order.
//
// Under an error a writer does nothing and a reader answers 0 or empty, so nobody tests between two values.
#pragma once

#include "kvaqxfu/tCaseInsensitiveWString.h"
#include "kvdiagu/tReport.h"
#include "os/tSSTimeAbsolute.h"
#include "os/tVector.h"

namespace nKVOBX100
{

// Takes the values of an object, one after the other.
class iObjectWriter
{
public:
    virtual ~iObjectWriter() = default;
    virtual void writeString(tNarrowView, tStatus2&) = 0;
    virtual void writeWideString(tWideView, tStatus2&) = 0;
    virtual void writeI8(int8_t, tStatus2&) = 0;
    virtual void writeU8(uint8_t, tStatus2&) = 0;
    virtual void writeI16(int16_t, tStatus2&) = 0;
    virtual void writeU16(uint16_t, tStatus2&) = 0;
    virtual void writeI32(int32_t, tStatus2&) = 0;
    virtual void writeU32(uint32_t, tStatus2&) = 0;
    virtual void writeI64(int64_t, tStatus2&) = 0;
    virtual void writeU64(uint64_t, tStatus2&) = 0;
    virtual void writeF32(float, tStatus2&) = 0;
    virtual void writeF64(double, tStatus2&) = 0;
};

// Gives the values of an object back, in the order in which they were written.
class iObjectReader
{
public:
    virtual ~iObjectReader() = default;
    virtual tNarrowString readString(tStatus2&) = 0;
    virtual tCaseInsensitiveWString readWideString(tStatus2&) = 0;
    virtual int8_t readI8(tStatus2&) = 0;
    virtual uint8_t readU8(tStatus2&) = 0;
    virtual int16_t readI16(tStatus2&) = 0;
    virtual uint16_t readU16(tStatus2&) = 0;
    virtual int32_t readI32(tStatus2&) = 0;
    virtual uint32_t readU32(tStatus2&) = 0;
    virtual int64_t readI64(tStatus2&) = 0;
    virtual uint64_t readU64(tStatus2&) = 0;
    virtual float readF32(tStatus2&) = 0;
    virtual double readF64(tStatus2&) = 0;
    // The number of bytes that weren't read yet.
    virtual size_t remaining() const = 0;
};

// Writes the number of elements that follow. numberTooLarge when it doesn't fit 32 bits.
void writeCount(iObjectWriter&, size_t count, tStatus2&);
// Reads the number of elements that follow. One that the rest of the stream can't hold is refused like a list without
// memory, before any is reserved: the stream may come from a damaged source.
uint32_t readCount(iObjectReader&, size_t smallestElementBytes, tStatus2&);

// Writes a value by the operation that fits its type: numbers, strings, times, lists of them, and whatever streams
// itself.
template <class T> void writeValue(iObjectWriter& out, const T& value, tStatus2& status)
{
    if constexpr (std::is_same_v<T, tNarrowString>)
        out.writeString(value, status);
    else if constexpr (std::is_same_v<T, tCaseInsensitiveWString>)
        out.writeWideString(value, status);
    else if constexpr (std::is_same_v<T, int8_t>)
        out.writeI8(value, status);
    else if constexpr (std::is_same_v<T, uint8_t>)
        out.writeU8(value, status);
    else if constexpr (std::is_same_v<T, int16_t>)
        out.writeI16(value, status);
    else if constexpr (std::is_same_v<T, uint16_t>)
        out.writeU16(value, status);
    else if constexpr (std::is_same_v<T, int32_t>)
        out.writeI32(value, status);
    else if constexpr (std::is_same_v<T, uint32_t>)
        out.writeU32(value, status);
    else if constexpr (std::is_same_v<T, int64_t>)
        out.writeI64(value, status);
    else if constexpr (std::is_same_v<T, uint64_t>)
        out.writeU64(value, status);
    else if constexpr (std::is_same_v<T, float>)
        out.writeF32(value, status);
    else if constexpr (std::is_same_v<T, double>)
        out.writeF64(value, status);
    else if constexpr (std::is_same_v<T, tSSTimeAbsolute>)
    {
        out.writeU64(value.fraction, status);
        out.writeI64(value.seconds, status);
    }
    else if constexpr (requires { value.begin(); })
    {
        writeCount(out, value.size(), status);
        for (const auto& element : value) writeValue(out, element, status);
    }
    else
        value.writeExternal(out, status);
}

// Reads what writeValue has written for this type.
template <class T> void readValue(iObjectReader& in, T& value, tStatus2& status)
{
    if constexpr (std::is_same_v<T, tNarrowString>)
        value = in.readString(status);
    else if constexpr (std::is_same_v<T, tCaseInsensitiveWString>)
        value = in.readWideString(status);
    else if constexpr (std::is_same_v<T, int8_t>)
        value = in.readI8(status);
    else if constexpr (std::is_same_v<T, uint8_t>)
        value = in.readU8(status);
    else if constexpr (std::is_same_v<T, int16_t>)
        value = in.readI16(status);
    else if constexpr (std::is_same_v<T, uint16_t>)
        value = in.readU16(status);
    else if constexpr (std::is_same_v<T, int32_t>)
        value = in.readI32(status);
    else if constexpr (std::is_same_v<T, uint32_t>)
        value = in.readU32(status);
    else if constexpr (std::is_same_v<T, int64_t>)
        value = in.readI64(status);
    else if constexpr (std::is_same_v<T, uint64_t>)
        value = in.readU64(status);
    else if constexpr (std::is_same_v<T, float>)
        value = in.readF32(status);
    else if constexpr (std::is_same_v<T, double>)
        value = in.readF64(status);
    else if constexpr (requires { value.begin(); })
    {
        // A text takes at least the four bytes of its count.
        using tElement = typename T::value_type;
        value.clear();
        value.resize(readCount(in, std::is_arithmetic_v<tElement> ? sizeof(tElement) : sizeof(uint32_t), status));
        checkAllocation(value, status);
        for (auto& element : value) readValue(in, element, status);
    }
    else
        value.readExternal(in, status);
}

}

using nKVOBX100::iObjectReader;
using nKVOBX100::iObjectWriter;
