/*
 * Moves digital samples between a buffer and a port, or between a buffer and other supervisors of
 * the same class. setSettings turns any of three records into a list of parts, and forEachPart
 * cuts the buffer up among them for reading and writing alike. A part that is a port gets one
 * masked word through readPort or writePort; any other part gets its bytes as a control operation,
 * which arrives in control of the supervisor there. Everything leaves through send, which needs
 * the runtime that bind provides.
 */
#include "kvdgru/digitalStreams.h"

#include "kvaqxfu/streams.h"
#include "kvfwku/iPrimitiveSupervisor.h"
#include "kvfwku/parameterBlocks.h"
#include "kvfwku/tDriverProxy.h"

#include <optional>

using namespace nKVRTL100;
using namespace nKVSCL100;

namespace nKVDGR100
{

PLATFORM_CLASS_KEY(tImmedDigStreamSettings);
PLATFORM_CLASS_KEY(tDigStreamSettings);
PLATFORM_CLASS_KEY(tSplittingCombiningSettings);

namespace
{

using tPart = tSplittingCombiningSettings::tPart;

// Moves one sample at a time, for the task as a stream and for other primitives as a control operation. It does this by
// asking its parts, which are a port or other supervisors of this class.
class tSampleSupervisor : public iPrimitiveSupervisor,
                          public iInputStreamPrimitiveSupervisor,
                          public iOutputStreamPrimitiveSupervisor,
                          public iInputStream,
                          public iOutputStream
{
public:
    static inline tClassKey<tSampleSupervisor> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        // The stream interfaces aren't among the casts. They are handed out by getInputStream and
        // getOutputStream, which answer this same object.
        return castByKey<iPrimitiveSupervisor, iInputStreamPrimitiveSupervisor, iOutputStreamPrimitiveSupervisor>(this,
                                                                                                                  key);
    }

    void initialize(const iPrimitiveSettings* record, void*, tStatus2& status) override { setSettings(record, status); }
    void setSettings(const iPrimitiveSettings* record, tStatus2& status) override
    {
        if (status.isError()) return;
        _parts.clear();
        // The three kinds of record are tried in turn. Only the last cast is given the status, so
        // the first two may fail quietly.
        if (const auto* port = castTo<tImmedDigStreamSettings>(record))
        {
            _parts.append({port->portID, port->sampleBytes});
            _portLines = port->lines;
        }
        else if (const auto* stream = castTo<tDigStreamSettings>(record))
            _parts.append({stream->sourceID, stream->sampleBytes});
        else if (const auto* several = castTo<tSplittingCombiningSettings>(record, status))
            _parts = several->parts;
        checkAllocation(_parts, status);
    }

    void bind(iDriverProxyProvider& runtime, tStatus2&) override { _runtime = &runtime; }
    // The steps between bind and unbind have nothing to do, because a transfer needs only the
    // runtime and the parts.
    void reserve(tStatus2&) override {}
    void configure(tStatus2&) override {}
    void unconfigure(tStatus2&) override {}
    void unreserve(tStatus2&) override {}
    void unbind(tStatus2&) override { _runtime = nullptr; }
    void reset(tStatus2&) override {}

    void control(uint32_t code, iControlParameterBlock* in, iControlParameterBlock* out, tStatus2& status) override
    {
        // Another supervisor's send arrives here with a single sample. A block in the wrong
        // direction counts as not supported, just like an unknown code. The size of the block must
        // be that of the whole sample, which forEachPart checks.
        if (code == streamOperation::readSample && out)
            read(1, 0, {out->getBufferPtr(), out->getBufferSize()}, nullptr, status);
        else if (code == streamOperation::writeSample && in)
            write(1, 0, {in->getBufferPtr(), in->getBufferSize()}, status);
        else
            report(status, statuses::notSupported);
    }

    iInputStream* getInputStream(tStatus2& status) override { return status.isError() ? nullptr : this; }
    iOutputStream* getOutputStream(tStatus2& status) override { return status.isError() ? nullptr : this; }
    // A sample is moved during the call itself and nothing is buffered, so there is one scan to
    // read, and room for one to write, at any time.
    uint32_t getAvailableScans(tStatus2&) override { return 1; }
    uint32_t getRoomInScans(tStatus2&) override { return 1; }

    uint32_t read(uint32_t scans, uint32_t, std::span<uint8_t> buffer, iReadCompletion*, tStatus2& status) override
    {
        return forEachPart(scans, buffer, status, [&](uint32_t id, std::span<uint8_t> bytes) {
            if (_portLines) return readPort(id, bytes, status);
            // The block lies over the caller's own bytes, so what the other supervisor writes into
            // it needs no copying back.
            tFixedSizeControlParameterBlock sample(bytes.data(), bytes.size(), status);
            send(id, streamOperation::readSample, nullptr, &sample, status);
        });
    }

    uint32_t write(uint32_t scans, uint32_t, std::span<const uint8_t> buffer, tStatus2& status) override
    {
        return forEachPart(scans, buffer, status, [&](uint32_t id, std::span<const uint8_t> bytes) {
            if (_portLines) return writePort(id, bytes, status);
            // The receiver only reads the block.
            tFixedSizeControlParameterBlock sample(const_cast<uint8_t*>(bytes.data()), bytes.size(), status);
            send(id, streamOperation::writeSample, &sample, nullptr, status);
        });
    }

private:
    // Hands each part its bytes of each scan. Answers the number of scans that went without an error.
    template <class Byte, class Move>
    uint32_t forEachPart(uint32_t scans, std::span<Byte> buffer, tStatus2& status, Move move) const
    {
        uint64_t sampleBytes = 0;
        for (const tPart& part : _parts) sampleBytes += part.bytes;
        // The limit on the sample comes first because it keeps the product within 64 bits: two
        // factors below 2^32 can't overflow it. Parts of 1 and 2 bytes make a sample of 3, so 4
        // scans need a buffer of exactly 12 bytes.
        if (sampleBytes > UINT32_MAX || buffer.size() != sampleBytes * scans) report(status, statuses::internalFault);
        for (uint32_t scan = 0; scan < scans; ++scan)
        {
            // Stops at the first part that fails. The parts before it have already moved their
            // bytes of this scan, although the scan isn't counted.
            for (size_t i = 0; i < _parts.size() && !status.isError(); ++i)
            {
                move(_parts[i].id, buffer.first(_parts[i].bytes));
                // The buffer shrinks from the front across parts and scans. Parts of 1 and 2 bytes
                // therefore take byte 0 and bytes 1 to 2 in the first scan, then byte 3 and bytes
                // 4 to 5 in the second.
                buffer = buffer.subspan(_parts[i].bytes);
            }
            // An error in the third scan answers 2, and one from before the call answers 0.
            if (status.isError()) return scan;
        }
        return scans;
    }

    // A port answers the levels of all lines as one word. Its bytes are those of the sample, the lowest first.
    void readPort(uint32_t id, std::span<uint8_t> bytes, tStatus2& status) const
    {
        uint8_t word[4] = {};
        tFixedSizeControlParameterBlock answer(word, sizeof word, status);
        send(id, portOperation::read, nullptr, &answer, status);
        uint32_t levels = answer.readU32(status) & *_portLines;
        // Stores the lowest byte and moves the rest down in one step. Levels of 0x1234 fill two
        // bytes with 0x34 and 0x12, and bytes beyond the fourth become 0.
        for (uint8_t& byte : bytes) byte = static_cast<uint8_t>(std::exchange(levels, levels >> 8));
    }

    void writePort(uint32_t id, std::span<const uint8_t> bytes, tStatus2& status) const
    {
        uint32_t levels = 0;
        // The reverse of readPort: starts at the highest byte and shifts up, so 0x34 and 0x12 give
        // 0x12 first and then 0x1234.
        for (size_t i = bytes.size(); i-- > 0;) levels = levels << 8 | bytes[i];
        uint8_t words[8] = {};
        tFixedSizeControlParameterBlock request(words, sizeof words, status);
        request.writeU32(*_portLines, status);
        request.writeU32(levels & *_portLines, status);
        send(id, portOperation::write, &request, nullptr, status);
    }

    void send(uint32_t id, uint32_t code, iControlParameterBlock* in, iControlParameterBlock* out,
              tStatus2& status) const
    {
        // Using the stream before bind or after unbind ends here as an error.
        if (!_runtime) report(status, statuses::notBound);
        if (status.isError()) return;
        // The proxy is fetched for each operation and not kept, so nothing of it outlasts unbind.
        if (auto* primitive = castTo<tDriverProxy>(_runtime->getDriverProxy(id, status), status))
            primitive->control(code, in, out, status);
    }

    // Borrowed from the caller of bind, and null outside the time between bind and unbind.
    iDriverProxyProvider* _runtime = nullptr;
    // In the order in which their bytes follow each other in a sample.
    tVector<tPart> _parts;
    // The lines of the port, if the one part is a port. Empty when the parts are other supervisors.
    std::optional<uint32_t> _portLines;
};

// The record tells a supervisor what it is, so the names differ in nothing but their key.
template <const std::string_view& name> struct tNamed final : tSampleSupervisor
{
    // Each name makes a type of its own with its own key. A cast to any other key is passed on to
    // tSampleSupervisor.
    static inline tClassKey<tNamed> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tSampleSupervisor>(this, key); }
};

const tRegistration<tNamed<kImmedDigReaderSupName>> reader{kImmedDigReaderSupName};
const tRegistration<tNamed<kImmedDigWriterSupName>> writer{kImmedDigWriterSupName};
const tRegistration<tNamed<kDigCombiningReaderSupName>> combiningReader{kDigCombiningReaderSupName};
const tRegistration<tNamed<kDigSplittingWriterSupName>> splittingWriter{kDigSplittingWriterSupName};
const tRegistration<tNamed<kDigInputStreamSupName>> inputStream{kDigInputStreamSupName};

const tRegistration<tImmedDigStreamSettings> portRecord{"nKVDGR100::tImmedDigStreamSettings"};
const tRegistration<tDigStreamSettings> streamRecord{"nKVDGR100::tDigStreamSettings"};
const tRegistration<tSplittingCombiningSettings> combiningRecord{"nKVDGR100::tSplittingCombiningSettings"};

}
}
