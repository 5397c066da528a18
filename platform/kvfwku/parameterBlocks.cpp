#include "kvfwku/parameterBlocks.h"

namespace nKVRTL100
{
namespace
{

template <class T> T read(iObjectReader& in, tStatus2& status)
{
    T value = 0;
    readValue(in, value, status);
    return value;
}

// A block tells its size in 32 bits.
bool admitSize(size_t size, tStatus2& status)
{
    if (size > UINT32_MAX) report(status, statuses::numberTooLarge);
    return !status.isError();
}

}

// clang-format off
uint8_t iControlParameterBlock::readU8(tStatus2& status) { return read<uint8_t>(_reader, status); }
uint16_t iControlParameterBlock::readU16(tStatus2& status) { return read<uint16_t>(_reader, status); }
uint32_t iControlParameterBlock::readU32(tStatus2& status) { return read<uint32_t>(_reader, status); }
uint64_t iControlParameterBlock::readU64(tStatus2& status) { return read<uint64_t>(_reader, status); }
int32_t iControlParameterBlock::readI32(tStatus2& status) { return read<int32_t>(_reader, status); }
int64_t iControlParameterBlock::readI64(tStatus2& status) { return read<int64_t>(_reader, status); }
void iControlParameterBlock::writeU8(uint8_t value, tStatus2& status) { writeValue(_writer, value, status); }
void iControlParameterBlock::writeU16(uint16_t value, tStatus2& status) { writeValue(_writer, value, status); }
void iControlParameterBlock::writeU32(uint32_t value, tStatus2& status) { writeValue(_writer, value, status); }
void iControlParameterBlock::writeU64(uint64_t value, tStatus2& status) { writeValue(_writer, value, status); }
void iControlParameterBlock::writeI32(int32_t value, tStatus2& status) { writeValue(_writer, value, status); }
// clang-format on

void iControlParameterBlock::_useBuffer(std::span<uint8_t> buffer)
{
    _buffer = buffer;
    _reader = nKVOBX100::tByteReader(buffer);
    _writer = nKVOBX100::tByteWriter(buffer);
}

tFixedSizeControlParameterBlock::tFixedSizeControlParameterBlock(size_t size, tStatus2& status)
{
    if (!admitSize(size, status)) return;
    _ownBytes.resize(size);
    if (checkAllocation(_ownBytes, status)) _useBuffer(_ownBytes);
}

tFixedSizeControlParameterBlock::tFixedSizeControlParameterBlock(void* buffer, size_t size, tStatus2& status)
{
    if (admitSize(size, status)) _useBuffer({static_cast<uint8_t*>(buffer), size});
}

}
