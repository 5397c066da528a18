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

struct tDMAValue
{
    template <std::integral Number>
    tDMAValue(tDMASetting what, Number number) : setting(what), bits(static_cast<uint64_t>(number))
    {}
    tDMAValue(tDMASetting what, double real) : setting(what), bits(std::bit_cast<uint64_t>(real)) {}

    tDMASetting setting;
    uint64_t bits;
};

class tDMAExpert final : public nKVEXL200::iControlProviderExpert, public nKVEXS200::iTerminalProviderExpert
{
public:
    using tOperations = nKVEXL200::iItemAdder<nKVRTL100::tControlOperation>;

    static tClassKey<tDMAExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override;

    // Both take the stream's ID from the task, which has to outlive the expert.
    static std::unique_ptr<tDMAExpert> createInputExpert(nKVRTE220::iPrimitiveSettingsManager&, const tGUID& device,
                                                         tStatus2&);
    static std::unique_ptr<tDMAExpert> createOutputExpert(nKVRTE220::iPrimitiveSettingsManager&, const tGUID& device,
                                                          tStatus2&);
    ~tDMAExpert() override;

    // A setting stays until it is told again.
    void set(std::initializer_list<tDMAValue>, tStatus2&);
    void setAddress(const tNarrowString&, tStatus2&);

    // Hands the record to the task, once. A stream without room for a scan is refused.
    void compile(tStatus2&);

    uint32_t getStreamID() const { return _terminal.primitiveID; }
    // The primitives by which the driver reaches the stream's buffer and its channel. Here one plays both.
    uint32_t getBufferID() const { return getStreamID(); }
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
    void addOperation(tOperations&, uint32_t code, tStatus2&) const;

    nKVRTE220::iPrimitiveSettingsManager& _task;
    nKVUKPRL100::tDMAStreamSettings _record;
    nKVEXS200::tTerminal _terminal;
    bool _added = false;
};

}
