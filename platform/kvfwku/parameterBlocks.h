// The arguments and the answer of a control operation, as little-endian bytes without padding. The sender makes the
// blocks, and the receiver reads one and writes the other.
//
// Each access goes on where the last one ended. Reading and writing have places of their own, so an answer reads from
// its start. An access past the end touches nothing, answers 0 and gives the warning endOfBlock.
#pragma once

#include "kvobxu/byteStreams.h"

namespace nKVRTL100
{

// A block, whoever has the bytes.
class iControlParameterBlock
{
public:
    iControlParameterBlock(const iControlParameterBlock&) = delete;
    iControlParameterBlock& operator=(const iControlParameterBlock&) = delete;

    uint8_t* getBufferPtr() const { return _buffer.data(); }
    uint32_t getBufferSize() const { return static_cast<uint32_t>(_buffer.size()); }

    uint8_t readU8(tStatus2&);
    uint16_t readU16(tStatus2&);
    uint32_t readU32(tStatus2&);
    uint64_t readU64(tStatus2&);
    int32_t readI32(tStatus2&);
    int64_t readI64(tStatus2&);
    void writeU8(uint8_t, tStatus2&);
    void writeU16(uint16_t, tStatus2&);
    void writeU32(uint32_t, tStatus2&);
    void writeU64(uint64_t, tStatus2&);
    void writeI32(int32_t, tStatus2&);

    // Writes at the same place as the operations above, for objects that stream themselves.
    nKVOBX100::tByteWriter& writer() { return _writer; }

protected:
    iControlParameterBlock() = default;
    ~iControlParameterBlock() = default;

    // Takes other bytes, and goes back to their start.
    void _useBuffer(std::span<uint8_t>);

private:
    std::span<uint8_t> _buffer;
    nKVOBX100::tByteReader _reader{_buffer};
    nKVOBX100::tByteWriter _writer{_buffer};
};

// A block of a size that is known beforehand. Under an error, and without memory, it is empty.
class tFixedSizeControlParameterBlock final : public iControlParameterBlock
{
public:
    // Has bytes of its own, which are 0 at first.
    tFixedSizeControlParameterBlock(size_t size, tStatus2&);
    // Uses the caller's bytes, as they are. They have to outlive the block.
    tFixedSizeControlParameterBlock(void* buffer, size_t size, tStatus2&);

private:
    tVector<uint8_t> _ownBytes;
};

}
