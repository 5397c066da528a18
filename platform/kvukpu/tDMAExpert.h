// Sets up a buffered stream for an expert: is told its settings one by one, hands the task a record of them, and tells
// the terminal and the control operations. The timing chip's transfers are served by the same class.
#pragma once

#include "kvaqxfu/iDeviceExpert.h"
#include "kvaqxfu/streamProviders.h"
#include "kvaqxfu/tTerminal.h"
#include "kvukpu/tDMAStreamSettings.h"

#include <bit>

namespace nKVUKPDX100
{

using nKVUKPRL100::tDMASetting;

// A setting and its value. All kinds of numbers travel as 64 bits.
struct tDMAValue
{
    template <std::integral Number>
    tDMAValue(tDMASetting what, Number number) : setting(what), bits(static_cast<uint64_t>(number))
    {}
    tDMAValue(tDMASetting what, double real) : setting(what), bits(std::bit_cast<uint64_t>(real)) {}

    tDMASetting setting;
    uint64_t bits;
};

// The expert of one stream. A transfer sub-expert of the library makes one, and passes the task's questions on to it.
class tDMAExpert final : public nKVEXL200::iControlProviderExpert, public nKVEXS200::iTerminalProviderExpert
{
public:
    using tOperations = nKVEXL200::iItemAdder<nKVRTL100::tControlOperation>;

    static tClassKey<tDMAExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override;

    // Makes the expert of a stream to the host. It takes the stream's ID from the task, which has to outlive it.
    static std::unique_ptr<tDMAExpert> createInputExpert(nKVRTE220::iPrimitiveSettingsManager&, const tGUID& device,
                                                         tStatus2&);
    // Makes the expert of a stream to the device. It takes the stream's ID from the task, which has to outlive it.
    static std::unique_ptr<tDMAExpert> createOutputExpert(nKVRTE220::iPrimitiveSettingsManager&, const tGUID& device,
                                                          tStatus2&);
    ~tDMAExpert() override;

    // Tells settings. Each stays until it is told again.
    void set(std::initializer_list<tDMAValue>, tStatus2&);
    // Takes settings back, for a stream that does without them.
    void forget(std::initializer_list<tDMASetting>);
    // Tells the address of a network chassis.
    void setAddress(const tNarrowString&, tStatus2&);

    // Adds the record or updates it. A stream without room for a scan is refused.
    void compile(tStatus2&);
    void release(tStatus2&);

    uint32_t getStreamID() const { return _terminal.primitiveID; }
    // The primitive by which the driver reaches the stream's buffer. Here the stream's own plays it.
    uint32_t getBufferID() const { return getStreamID(); }
    // The primitive by which the driver reaches the stream's channel. Here the stream's own plays it.
    uint32_t getChannelID() const { return getStreamID(); }
    // The least and the most bytes that the timing chip moves at a time.
    std::array<uint32_t, 2> getControllerValues() const { return {4, 512}; }

    void addTerminals(nKVEXL200::iItemAdder<const nKVEXS200::tTerminal*>&, bool& handled, tStatus2&) override;
    void addCommitControlOperations(tOperations&, tStatus2&) override;
    void addStartControlOperations(tOperations&, tStatus2&) override;
    void addStopControlOperations(tOperations&, tStatus2&) override;
    void addUncommitControlOperations(tOperations&, tStatus2&) override;

private:
    explicit tDMAExpert(nKVRTE220::iPrimitiveSettingsManager& task) : _task(task) {}
    static std::unique_ptr<tDMAExpert> create(nKVEXS200::tStreamFlavor, nKVRTE220::iPrimitiveSettingsManager&,
                                              const tGUID& device, tStatus2&);
    // Adds a command to the stream, if there is one.
    void addOperation(tOperations&, uint32_t code, tStatus2&) const;

    nKVRTE220::iPrimitiveSettingsManager& _task;
    nKVUKPRL100::tDMAStreamSettings _record;
    nKVEXS200::tTerminal _terminal;
    bool _added = false;
};

}
