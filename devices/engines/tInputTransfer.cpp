#include "engines/tInputTransfer.h"

#include "kvmior/records/transferRecords.h"
#include "kvukpu/tDMAStreamSettings.h"
#include "numbers/controls.h"
#include "records.h"
#include "sim/singlePoint.h"

namespace nSimulation
{

void tInputTransfer::unconfigure(tStatus2& status)
{
    tSimulatedPrimitive::unconfigure(status);
    _reader.forget();
    _isStarted = false;
}

void tInputTransfer::carry(std::shared_ptr<const tEngineRun> run, tScanTaker takeScan, uint32_t scanBytes)
{
    const bool isReady = _isStarted && hasAccepted(controls::supervisor::commit) && scanBytes == _rules.scanBytes;
    _reader.follow(std::move(run), isReady ? std::move(takeScan) : nullptr, _rules);
}

tAnswer tInputTransfer::_answer(tSimulation& simulation, uint32_t code, const tBytes& in)
{
    using namespace controls::supervisor;
    if (code == controls::primitive::readInputOverflow) return {bytesOf(uint32_t{_reader.hasOverflowed()})};
    if (code == start || code == uncommit) _reader.forget();
    if (code == start || code == stop)
    {
        _isStarted = code == start;
        if (onStartOrStop) onStartOrStop(_isStarted);
    }
    return tSimulatedPrimitive::_answer(simulation, code, in);
}

namespace
{

// Plays the DMA stream of a task with a buffer on the host. Its record tells the size of a scan and of the buffer, and
// what happens when the buffer overflows.
class tBufferedInput : public tInputTransfer
{
public:
    using tInputTransfer::tInputTransfer;

    void configure(tStatus2& status) override
    {
        const auto* record = castTo<nKVUKPRL100::tDMAStreamSettings>(getSettings(), status);
        if (!record) return;
        _rules = {.scanBytes = record->scanBytes(),
                  .capacity = record->bufferScans(),
                  .overwrites = record->overwrites(),
                  .overflowError = record->overflowError()};
    }
};

// Plays the transfer of hardware-timed single points, in a controller. It holds only the latest scan. Its record tells
// the size of a scan, and the names by which the library finds the stream and waits for the next tick.
class tSinglePointInput : public tInputTransfer, iSinglePointTransfer
{
public:
    using tInputTransfer::tInputTransfer;
    ~tSinglePointInput() override { withdrawSinglePointTransfer(*this); }

    void bind(nKVRTL100::iDriverProxyProvider&, tStatus2& status) override
    {
        nKVMRX100::tInputHWTSPControllerSettings record;
        readRecord(*this, record, status);
        if (status.isError()) return;
        _rules = {.scanBytes = record.controller.rawDataWidth};
        publishSinglePointTransfer(record.link.waitSupervisorName.c_str(), *this);
        publishSinglePointTransfer(record.link.streamSupervisorName.c_str(), *this);
    }
    void unbind(tStatus2&) override { withdrawSinglePointTransfer(*this); }

private:
    bool waitForSampleClock(uint32_t timeoutMs) override { return _reader.waitForTick(timeoutMs); }
    nKVSCL100::iInputStream* inputStream() override { return &_reader; }
};

constexpr std::string_view singlePointName = "nKVMRX100::tInputHWTSPControllerSupervisor";

const tPrimitiveRegistration<tBufferedInput, nKVUKPRL100::inputStreamSupervisorClassName> bufferedInput;
const tPrimitiveRegistration<tSinglePointInput, singlePointName> singlePointInput;

}
}
