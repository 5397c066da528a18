/*
 * Carries out each sensor request as one control operation to a primitive, in a runtime that
 * exists just for that request. The public methods lead to _request, which packs the words and
 * then the bytes into an input block and calls the virtual _serve. That builds the runtime and
 * lets _withPrimitive add the primitive, commit it, run the operation and take everything down.
 * For modules, _serve first adds the module's own blocks, and commits them around the operation.
 */
#include "kvmior/talsa/module/tTEDSRuntimeManager.h"

#include "kvmior/records/resourceNames.h"
#include "kvmior/tModuleRuntime.h"
#include "kvmiorlp/moduleCaps.h"
#include "numbers/controls.h"

using nKVRTL100::tFixedSizeControlParameterBlock;

namespace nKVMRX100
{
namespace
{

namespace operations = controls::primitive;

const tRegistration<tTEDSRuntimeManager> general{"nKVMRX100::tTEDSRuntimeManager"};
const tRegistration<tKMODCartridgeTEDSRuntimeManager> ofModules{"nKVMRX100::tKMODCartridgeTEDSRuntimeManager"};

// The blocks of the module, set up to talk to sensors in place of its converters.
void addBlocksForTEDS(tModuleRuntime& runtime, const tTEDSCaps& caps, tStatus2& status)
{
    constexpr int32_t tedsStreamMode = 2, tedsBusMode = 3;
    if (!caps.firmware) report(status, statuses::missingObject);
    const tModuleFirmware* firmware = findModuleFirmwareImage(caps.firmware, status);

    tKMODCartridgeMiscSettings misc;
    fillBlock(misc, runtime.module(), status);
    // These changes must follow fillBlock, which sets the block up from the module and could
    // overwrite them. The same goes for the bus parameters below.
    misc.kindCode = 0; // The link isn't used for what the module measures.
    misc.streamMode = tedsStreamMode;
    runtime.addMisc(misc, status);
    runtime.addProcessor(firmware, status);

    tKMODCartridgeSPISettings spi;
    fillBlock(spi, runtime.module(), {ownerCode::calibration, runtime.productName()}, status);
    spi.bus.parameter3 = tedsBusMode;
    spi.bus.parameter0 = caps.interfaceWords[0];
    spi.bus.parameter1 = static_cast<int32_t>(caps.interfaceWords[1]);
    // Word 2 goes to parameter4, not to parameter2, so the index of a word doesn't always tell its
    // parameter.
    spi.bus.parameter4 = caps.interfaceWords[2];
    runtime.addInterface(spi, status);
    runtime.addBatch(status);
    runtime.addWatchdogManager(status);
}

}

// Only a pointer to the product is kept, so the descriptor must outlive the manager. The host is
// copied.
tTEDSRuntimeManager::tTEDSRuntimeManager(const tProductDescriptor& product, const tGUID& device, tNarrowView host,
                                         tStatus2& status)
    : _product(&product), _device(device), _host(host)
{
    checkAllocation(_host, status);
}

void tTEDSRuntimeManager::readBytes(uint32_t channel, uint32_t count, uint32_t address, uint8_t* buffer,
                                    tStatus2& status)
{
    // A null buffer is accepted when no bytes are wanted.
    if (!buffer && count != 0) report(status, statuses::missingObject);
    // Here the count comes before the address, while writeBytes sends the address first. Reading 4
    // bytes at address 8 of channel 0 sends the words 0, 4, 8 and expects a block of 4 bytes.
    if (!status.isError())
        _request(operations::readTEDSBytes, {channel, count, address}, {}, std::span(buffer, count), status);
}

void tTEDSRuntimeManager::writeBytes(uint32_t channel, uint32_t address, uint32_t count, const uint8_t* bytes,
                                     tStatus2& status)
{
    if (!bytes && count != 0) report(status, statuses::missingObject);
    if (!status.isError()) _request(operations::writeTEDSBytes, {channel, address, count}, {bytes, count}, {}, status);
}

void tTEDSRuntimeManager::queryBytes412(uint32_t channel, std::span<uint8_t, 8> bytes, tStatus2& status)
{
    _query(operations::queryTEDS412, channel, bytes, status);
}

void tTEDSRuntimeManager::queryBytes413(uint32_t channel, std::span<uint8_t, 8> bytes, tStatus2& status)
{
    _query(operations::queryTEDS413, channel, bytes, status);
}

void tTEDSRuntimeManager::sendBytes414(uint32_t channel, std::span<const uint8_t, 8> bytes, tStatus2& status)
{
    _request(operations::sendTEDS414, {channel}, bytes, {}, status);
}

uint32_t tTEDSRuntimeManager::queryWord415(uint32_t channel, tStatus2& status)
{
    uint8_t bytes[sizeof(uint32_t)] = {};
    _query(operations::queryTEDSWord415, channel, bytes, status);
    return nKVOBX100::tByteReader(bytes).readU32(status);
}

void tTEDSRuntimeManager::_query(uint32_t code, uint32_t channel, std::span<uint8_t> answer, tStatus2& status)
{
    // If the request fails later, the caller finds zeros, as _request copies only after success.
    // If the status was an error before, the bytes stay untouched.
    if (!status.isError()) std::ranges::fill(answer, 0);
    _request(code, {channel}, {}, answer, status);
}

void tTEDSRuntimeManager::_request(uint32_t code, std::initializer_list<uint32_t> words, std::span<const uint8_t> bytes,
                                   std::optional<std::span<uint8_t>> answer, tStatus2& status)
{
    // _withPrimitive and the module's _serve use tedsCaps without a check and rely on this one.
    if (!_product || !_product->tedsCaps) report(status, statuses::missingObject);
    // The size is exact: writing 5 bytes takes three words and the bytes, 17 in all.
    tFixedSizeControlParameterBlock in(words.size() * sizeof(uint32_t) + bytes.size(), status);
    tFixedSizeControlParameterBlock out(answer ? answer->size() : 0, status);
    if (status.isError()) return;
    for (const uint32_t word : words) in.writeU32(word, status);
    for (const uint8_t byte : bytes) in.writeU8(byte, status);
    _serve({code, &in, answer ? &out : nullptr}, status);
    if (answer && !status.isError()) std::copy_n(out.getBufferPtr(), answer->size(), answer->begin());
}

template <class Work>
void tTEDSRuntimeManager::_withPrimitive(tPrivateRuntime& runtime, tTEDSSettings& settings, tStatus2& status, Work work)
{
    settings.resource.assign(_device, resourceNames::tedsCommunicator, 0, status);
    const uint32_t id = runtime.add(settings, _product->tedsCaps->supervisor, status);
    runtime.run(status);
    if (status.isError()) return;

    // Moves the primitive to another state, and has the runtime recover if that fails.
    const auto transit = [&](uint32_t code, tStatus2& outcome) {
        runtime.send({{id, code}}, outcome);
        runtime.recoverIfFailed(outcome);
    };
    transit(controls::supervisor::commit, status);
    if (!status.isError())
    {
        work(id);
        // Runs with a status of its own, so that the primitive is uncommitted even when the work
        // has failed.
        withOwnStatus(status, [&](tStatus2& own) { transit(controls::supervisor::uncommit, own); });
    }
    runtime.takeDown(status);
}

void tTEDSRuntimeManager::_serve(const tRequest& request, tStatus2& status)
{
    tPrivateRuntime runtime(_host, status);
    tTEDSSettings settings;
    _withPrimitive(runtime, settings, status, [&](uint32_t id) {
        runtime.runtime().control({id, request.code}, request.in, request.out, status);
    });
}

void tKMODCartridgeTEDSRuntimeManager::_serve(const tRequest& request, tStatus2& status)
{
    const tModulePlace place = findModulePlace(_host, _device, _product, status);
    if (status.isError()) return;
    tModuleRuntime runtime(place, status);
    if (status.isError()) return;
    // The blocks must be in the runtime before their IDs are read below. The primitive needs these
    // IDs in its settings when it is added.
    addBlocksForTEDS(runtime, *_product->tedsCaps, status);

    tTEDSSettings settings;
    settings.miscID = runtime.miscID();
    settings.processorID = runtime.processorID();
    settings.spiID = runtime.interfaceID();
    settings.batchID = runtime.batchID();
    _withPrimitive(runtime, settings, status, [&](uint32_t id) {
        // The steps are nested: the primitive is committed before the blocks, and uncommitted
        // after them. The blocks' uncommit has its own status, so it also runs after a failed
        // operation.
        runtime.commitBlocks(status);
        if (status.isError()) return;
        runtime.runtime().control({id, request.code}, request.in, request.out, status);
        withOwnStatus(status, [&](tStatus2& own) { runtime.uncommitBlocks(own); });
    });
}

}
