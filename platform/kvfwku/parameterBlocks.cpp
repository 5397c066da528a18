#include "kvfwku/parameterBlocks.h"

namespace nKVRTL100
{
namespace
{

template <class T> T read(iObjectReader& in, int32_t& code)
{
    T value = 0;
    if (code < 0) return value;
    tStatus2 status;
    readValue(in, value, status);
    mergeCode(code, status.code());
    return value;
}

template <class T> void write(iObjectWriter& out, T value, int32_t& code)
{
    if (code < 0) return;
    tStatus2 status;
    writeValue(out, value, status);
    mergeCode(code, status.code());
}

bool admitSize(size_t size, tStatus2& status)
{
    if (size > UINT32_MAX) report(status, statuses::numberTooLarge);
    return !status.isError();
}

}

// clang-format off
uint8_t iControlParameterBlock::readU8(int32_t& code) { return read<uint8_t>(_reader, code); }
uint16_t iControlParameterBlock::readU16(int32_t& code) { return read<uint16_t>(_reader, code); }
uint32_t iControlParameterBlock::readU32(int32_t& code) { return read<uint32_t>(_reader, code); }
uint64_t iControlParameterBlock::readU64(int32_t& code) { return read<uint64_t>(_reader, code); }
int32_t iControlParameterBlock::readI32(int32_t& code) { return read<int32_t>(_reader, code); }
int64_t iControlParameterBlock::readI64(int32_t& code) { return read<int64_t>(_reader, code); }
void iControlParameterBlock::writeU8(uint8_t value, int32_t& code) { write(_writer, value, code); }
void iControlParameterBlock::writeU16(uint16_t value, int32_t& code) { write(_writer, value, code); }
void iControlParameterBlock::writeU32(uint32_t value, int32_t& code) { write(_writer, value, code); }
void iControlParameterBlock::writeU64(uint64_t value, int32_t& code) { write(_writer, value, code); }
void iControlParameterBlock::writeI32(int32_t value, int32_t& code) { write(_writer, value, code); }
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
