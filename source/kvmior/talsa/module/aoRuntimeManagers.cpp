// The two ways to bring outputs to zero outside a task. Ordinary converters take one scan of zero codes through a
// stream. Delta-sigma converters take their zero codes from the module's data memory.
#include "kvaqxfu/streams.h"
#include "kvfwku/parameterBlocks.h"
#include "kvkiwano/hosts.h"
#include "kvmior/records/analogOutputRecords.h"
#include "kvmior/records/resourceNames.h"
#include "kvmior/records/timingRecords.h"
#include "kvmior/records/wordLists.h"
#include "kvmior/talsa/module/tKMODCartridgeBaseAORuntimeManager.h"
#include "kvmiorlp/inputConstants.h"
#include "kvmiorlp/moduleCaps.h"
#include "kvmiorlp/tKMODCartridgeCaps.h"
#include "kvukpu/streamProxySettings.h"
#include "numbers/controls.h"

#include <cmath>

using nKVRTL100::tEnvironmentID;
using namespace controls::primitive;
using controls::supervisor::commit;
using controls::supervisor::uncommit;

namespace nKVMRX100
{
namespace
{

// Brings ordinary converters to zero, by a scan of zero codes.
class tKMODCartridgeAORuntimeManager final : public tKMODCartridgeBaseAORuntimeManager
{
public:
    static inline tClassKey<tKMODCartridgeAORuntimeManager> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<tKMODCartridgeBaseAORuntimeManager>(this, key);
    }

    ~tKMODCartridgeAORuntimeManager() override
    {
        withDroppedStatus([&](tStatus2& dropped) { _stop(dropped); });
    }

    void readCalibrationData(uint32_t address, std::span<const uint8_t> image, tStatus2&) override;
    void startRuntime(tStatus2&) override;
    void updateOutputs(tStatus2&) override;
    void stopRuntime(tStatus2& status) override { _stop(status); }

private:
    void _addPrimitives(tStatus2&) override;
    // The answer is the ID of the transfer.
    uint32_t _addConverters(bool usesSPI, tStatus2&);
    template <class Proxy> void _addStream(Proxy, uint32_t transferID, const tEnvironmentID& ofProxy, tStatus2&);
    // The code at which a channel puts out nothing, by its constants at the address.
    uint16_t _zeroCode(uint64_t address, std::span<const uint8_t> image, tStatus2&) const;
    void _uncommit(tStatus2&) override;

    tAORefactorDACSettings _dac;
    uint32_t _dacID = noRuntimePrimitiveID;
    uint32_t _scanListID = noRuntimePrimitiveID;
    uint32_t _streamID = noRuntimePrimitiveID;
    tVector<uint8_t> _scan; // It holds the zero code of each channel.
};

void tKMODCartridgeAORuntimeManager::_addPrimitives(tStatus2& status)
{
    const tModulePlace& place = _runtime->place();
    _scan = {};
    const bool usesSPI = !place.product->moduleCaps->hsi;
    _addBlocks(usesSPI, status);
    const uint32_t transferID = _addConverters(usesSPI, status);
    const bool hasNumberedEngines = place.chassisProduct->chassisCaps->engineScheme == chassisKind::controller;
    _addConvertRoutes(status);
    _addRoute(place.segmentTerminal(hasNumberedEngines ? "ot0/SampleClock" : "ao/SampleClock"), "ActionBitZero",
              status);

    // The scan is written from this process: into the driver of this computer, or over the network into that of another
    // host.
    if (nKVKIWANO_1_0::isLoopbackHostNarrow(place.host, status))
        return _addStream(nKVUKPRL100::tUserKernelProxyPrimitiveSettings(), transferID, tEnvironmentID::userMode(),
                          status);
    nKVSCL100::tNetworkProxyPrimitiveSettings remote;
    remote.host.assign(place.host);
    remote.transport = 2;
    _addStream(std::move(remote), transferID, tEnvironmentID(1, 10, status), status);
}

uint32_t tKMODCartridgeAORuntimeManager::_addConverters(bool usesSPI, tStatus2& status)
{
    const tGUID& module = _runtime->place().module;
    _dac = {};
    _dac.miscID = _runtime->miscID();
    _dac.processorID = _runtime->processorID();
    _dac.usesSPI = usesSPI;
    if (usesSPI) _dac.spiID = _runtime->interfaceID();
    _dacID = _runtime->add(_dac, _caps().dacSupervisor, status);

    tOutputTimingControllerSettings timing;
    timing.controller.resource.assign(module, resourceNames::aoTiming, 0, status);
    timing.controller.interfaceID = _runtime->interfaceID();
    timing.controller.usesSPI = usesSPI;
    const uint32_t timingID = _runtime->add(timing, _caps().timingControllerSupervisor, status);

    tKMODCartridgeAOScanlistSettings list;
    list.resource.assign(module, resourceNames::aoScanlist, 0, status);
    list.interfaceID = _runtime->interfaceID();
    list.usesSPI = usesSPI;
    for (uint32_t channel = 0; channel < _caps().channelCount; ++channel) list.scanList.append(channel);
    _scanListID = _runtime->add(list, _caps().scanListSupervisor, status);

    tAOImmedTransferSettings immediate;
    immediate.format = _caps().format;
    immediate.usesTimingController = 1;
    immediate.transfer = {_dacID, timingID, "nKVMRX100::tPolyWriteAOImmedTransferPrimitiveFactory"};
    return _runtime->add(immediate, "nKVMRX100::tAOImmedTransferSupervisor", status);
}

template <class Proxy>
void tKMODCartridgeAORuntimeManager::_addStream(Proxy proxy, uint32_t transferID, const tEnvironmentID& ofProxy,
                                                tStatus2& status)
{
    // The two ends of the stream find each other by its name.
    const auto guid = _runtime->place().module.toString();
    proxy.streamName = tNarrowString::joined({"nKVMRX100::tKMODCartridgeAORuntimeManager::", guid.data()});
    Proxy dispatcher = proxy;
    dispatcher.targetID = transferID;
    _runtime->add(dispatcher, Proxy::dispatcherSupervisor, status);
    _streamID = _runtime->add(proxy, Proxy::proxySupervisor, ofProxy, status);
}

uint16_t tKMODCartridgeAORuntimeManager::_zeroCode(uint64_t address, std::span<const uint8_t> image,
                                                   tStatus2& status) const
{
    const tOutputConstantsFormat& format = _constantsFormat();
    // The output is zero at the code -offset / gain. Some products store the offset with the opposite sign.
    const double offset = static_cast<int32_t>(_constantAt(address, 4, image, status)) *
                          std::pow(10.0, format.offsetExponent) * (format.offsetIsNegated ? 1 : -1);
    const double gain = _constantAt(address + 4, 4, image, status) * std::pow(10.0, format.gainExponent);
    const double code = std::round(offset / gain);
    if (!(code >= INT32_MIN && code <= INT32_MAX))
        report(status, statuses::eepromUnreadable).item(reportItem::deviceGUID, _runtime->place().module);
    // A current can't flow backwards.
    if (status.isError() || (code < 0 && !_caps().voltageOutput)) return 0;
    return static_cast<uint16_t>(static_cast<int32_t>(code));
}

void tKMODCartridgeAORuntimeManager::readCalibrationData(uint32_t address, std::span<const uint8_t> image,
                                                         tStatus2& status)
{
    if (!_checkConfigured(status)) return;
    const tModulePlace& place = _runtime->place();
    for (uint32_t channel = 0; channel < _caps().channelCount; ++channel)
    {
        const uint16_t code = _zeroCode(address + uint64_t{constantsEntryBytes} * channel, image, status);
        tAORefactorDACSettings::tChannelRecord converter;
        converter.address = place.slotIndex << 5 | (channel & 31);
        converter.timingMode = 2;
        converter.resource.assign(place.module, resourceNames::aoDAC, static_cast<int32_t>(channel), status);
        if (status.isError()) return;
        _dac.channels.append(std::move(converter));
        nKVOBX100::tByteWriter(_scan).writeU16(code, status);
    }
    _dac.checkStatus(status);
    // The record was added without channels, which the runtime gets to know only now.
    _runtime->changes().updatePrimitiveSettings(_dac, tEnvironmentID::kernelMode(), 0, status);
}

void tKMODCartridgeAORuntimeManager::startRuntime(tStatus2& status)
{
    // This writes 128 words of 0 from address 0 on.
    static constexpr std::array<uint32_t, 2 + 128> emptyMemory{0, 128};
    _bringUp(status);
    if (status.isError()) return;
    _runtime->send({_dataMemoryID, writeDataMemory}, emptyMemory, status);
    _connectRoutes(status);
    if (!_isCommitted)
    {
        _runtime->send({{_dacID, commit}, {_scanListID, commit}}, status);
        _runtime->commitBlocks(status);
    }
    _runtime->recoverIfFailed(status);
    if (!status.isError()) _isCommitted = true;
}

void tKMODCartridgeAORuntimeManager::updateOutputs(tStatus2& status)
{
    if (!_checkConfigured(status)) return;
    tObject* proxy = _runtime->runtime().getPrimitiveSupervisor(_streamID, status);
    if (!proxy) return;
    auto* supervisor = castTo<nKVSCL100::iOutputStreamPrimitiveSupervisor>(proxy, status);
    nKVSCL100::iOutputStream* stream = supervisor ? supervisor->getOutputStream(status) : nullptr;
    if (!stream) return;
    if (auto* buffer = castTo<nKVSCL100::iCrossEnvCopyBuffer>(stream))
        // A scan has two bytes for each channel.
        buffer->setCopyBufferSize(2 * _caps().channelCount, status);
    if (stream->write(1, 0, _scan, status) == 0) report(status, statuses::sampleMissing);
    _scan.clear();
}

void tKMODCartridgeAORuntimeManager::_uncommit(tStatus2& status)
{
    withOwnStatus(status, [&](tStatus2& own) {
        _runtime->uncommitBlocks(own);
        _runtime->send({{_dacID, uncommit}}, own);
        _runtime->recoverIfFailed(own);
    });
}

// Brings delta-sigma converters to zero. They have to be told by an action bit that there are new codes in the memory.
class tKMODCartridgeDSA_AORuntimeManager final : public tKMODCartridgeBaseAORuntimeManager
{
public:
    static inline tClassKey<tKMODCartridgeDSA_AORuntimeManager> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<tKMODCartridgeBaseAORuntimeManager>(this, key);
    }

    ~tKMODCartridgeDSA_AORuntimeManager() override
    {
        withDroppedStatus([&](tStatus2& dropped) { _stop(dropped); });
    }

    void readCalibrationData(uint32_t address, std::span<const uint8_t> image, tStatus2&) override;
    void startRuntime(tStatus2&) override;
    void updateOutputs(tStatus2&) override;
    void stopRuntime(tStatus2& status) override { _stop(status); }

private:
    void _addPrimitives(tStatus2&) override;
    uint32_t _actionBit() const { return 1u << (_caps().actionBit.shift & 31); }
    void _tellActionBit(uint32_t code, tStatus2&);
    void _writeDataMemory(tStatus2&);
    void _uncommit(tStatus2&) override;

    uint32_t _actionBitID = noRuntimePrimitiveID;
    // The codes have 24 bits. The memory has room for no more channels.
    std::array<uint32_t, 2> _zeroCodes{};
};

// The size of a stored constant by its storage type, which the catalogue gives.
uint32_t bytesOfConstant(uint32_t storageType, tStatus2& status)
{
    constexpr uint32_t bytes[] = {0, 4, 2, 3, 4, 2, 3, 4};
    if (storageType == 0 || storageType >= std::size(bytes)) report(status, statuses::unknownValue);
    return status.isError() ? 0 : bytes[storageType];
}

void tKMODCartridgeDSA_AORuntimeManager::_addPrimitives(tStatus2& status)
{
    _zeroCodes = {};
    _addBlocks(true, status);
    const tModulePlace& place = _runtime->place();
    tKMODCartridgeActionBitSettings bit;
    bit.resource.assign(place.chassis, resourceNames::cartridgeActionBit, static_cast<int32_t>(place.slotIndex),
                        status);
    bit.batchID = _runtime->batchID();
    bit.bitMask = _actionBit();
    _actionBitID = _runtime->add(bit, _runtime->supervisors().actionBit, status);
    _addConvertRoutes(status);
}

void tKMODCartridgeDSA_AORuntimeManager::readCalibrationData(uint32_t address, std::span<const uint8_t> image,
                                                             tStatus2& status)
{
    constexpr uint32_t soundAndVibrationFormat = 3, zeroCodeBytes = 3;
    if (!_checkConfigured(status)) return;
    const uint64_t entryBytes = bytesOfConstant(_constantsFormat().gainStorageType, status) +
                                bytesOfConstant(_constantsFormat().offsetStorageType, status);
    if (_caps().format != soundAndVibrationFormat) report(status, statuses::internalFault);
    // The zero codes stand behind the gains and offsets of all channels.
    const uint64_t first = address + entryBytes * _caps().channelCount;
    for (uint32_t channel = 0; channel < _caps().channelCount; ++channel)
    {
        const uint32_t code = _constantAt(first + zeroCodeBytes * channel, zeroCodeBytes, image, status);
        if (channel < _zeroCodes.size()) _zeroCodes[channel] = code;
    }
}

void tKMODCartridgeDSA_AORuntimeManager::_tellActionBit(uint32_t code, tStatus2& status)
{
    _runtime->send({_actionBitID, code}, std::array{_actionBit()}, status);
}

// Four words that the module's firmware reads: a code for each of two channels, the modes of both, and a parameter of
// the timing.
void tKMODCartridgeDSA_AORuntimeManager::_writeDataMemory(tStatus2& status)
{
    const tSoundAndVibrationCaps* timing = _caps().soundAndVibration;
    const uint32_t parameter = timing ? timing->dataMemoryParameter.value_or(1) : 1;
    uint32_t modes = 0b11;
    for (uint32_t channel = 0; channel < std::min(_caps().channelCount, 2u); ++channel)
        modes |= 1u << (2 + 2 * channel);
    const tWordsWithStatus memory{{_zeroCodes[0], _zeroCodes[1], modes, 2u << 16 | (parameter & 0x3F) << 18}, {}};
    tVector<uint8_t> bytes;
    if (checkAllocation(memory.words, status)) packWordsBigEndian(memory, bytes, status);
    checkAllocation(bytes, status);

    nKVRTL100::tFixedSizeControlParameterBlock in(2 * sizeof(uint32_t) + bytes.size(), status);
    in.writeU32(_caps().actionBit.dataMemoryAddress, status);
    in.writeU32(static_cast<uint32_t>(memory.words.size()), status);
    for (const uint8_t byte : bytes) in.writeU8(byte, status);
    _runtime->runtime().control({_dataMemoryID, writeDataMemory}, &in, nullptr, status);
}

void tKMODCartridgeDSA_AORuntimeManager::startRuntime(tStatus2& status)
{
    _bringUp(status);
    if (status.isError()) return;
    _connectRoutes(status);
    _runtime->sendBatch(commit, {_runtime->processorID(), _runtime->interfaceID(), _runtime->miscID()}, status);
    _writeDataMemory(status);
    _tellActionBit(startActionBit, status);
    if (!status.isError()) _isCommitted = true;
}

void tKMODCartridgeDSA_AORuntimeManager::updateOutputs(tStatus2& status)
{
    if (!_checkConfigured(status)) return;
    _tellActionBit(updateActionBit, status);
    _runtime->send({_actionBitID, updateActionBitTimed}, std::array{_actionBit(), 10000u}, status);
}

void tKMODCartridgeDSA_AORuntimeManager::_uncommit(tStatus2& status)
{
    withOwnStatus(status, [&](tStatus2& own) { _tellActionBit(stopActionBit, own); });
    withOwnStatus(status, [&](tStatus2& own) {
        _runtime->uncommitBlocks(own);
        _runtime->recoverIfFailed(own);
    });
}

const tRegistration<tKMODCartridgeAORuntimeManager> ordinary{"nKVMRX100::tKMODCartridgeAORuntimeManager"};
const tRegistration<tKMODCartridgeDSA_AORuntimeManager> deltaSigma{"nKVMRX100::tKMODCartridgeDSA_AORuntimeManager"};

}
}
