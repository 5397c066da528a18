#include "kvmior/records/moduleBlocks.h"

#include "kvmior/records/resourceNames.h"
#include "kvmiorlp/moduleCaps.h"
#include "kvmiorlp/tKMODCartridgeCaps.h"
#include "kvmiorlp/tProductDescriptor.h"

namespace nKVMRX100
{
namespace
{

void address(auto& data, std::string_view block, const tSlottedModule& module, tStatus2& status)
{
    data.resource.assign(module.chassis, block, static_cast<int32_t>(module.slotIndex), status);
    data.batchID = module.batchID;
}

void claim(auto& client, const tInterfaceOwner& owner, tStatus2& status)
{
    client.ownerCode = static_cast<int32_t>(owner.code);
    client.ownerName.assign(owner.name);
    checkAllocation(client.ownerName, status);
}

}

void fillBlock(tTandemBatchSettings& batch, const tSlottedModule& module)
{
    batch.batchSize = module.chassisProduct.busCaps->batchSize;
}

void fillBlock(tKMODCartridgeFIFOSettings& fifo, const tSlottedModule& module, tStatus2& status)
{
    address(fifo.runtimeData, resourceNames::cartridgeDataMemory, module, status);
}

void fillBlock(tKMODCartridgeMiscSettings& misc, const tSlottedModule& module, tStatus2& status)
{
    address(misc.runtimeData, resourceNames::cartridgeMiscellaneous, module, status);
    const int32_t kind = module.product.moduleCaps->kindEnumeration;
    misc.kindCode = static_cast<uint32_t>(tKMODCartridgeCaps::lookupKindCode(kind, status));
}

void fillBlock(tKMODCartridgeProcessorSettings& processor, const tSlottedModule& module, tStatus2& status)
{
    address(processor.runtimeData, resourceNames::cartridgeProcessor, module, status);
}

void fillBlock(tKMODCartridgeSPISettings& spi, const tSlottedModule& module, const tInterfaceOwner& owner,
               tStatus2& status)
{
    address(spi.client, resourceNames::cartridgeSPI, module, status);
    claim(spi.client, owner, status);
    const auto& words = module.product.moduleCaps->spi;
    spi.bus.parameter0 = words[0];
    spi.bus.parameter1 = static_cast<int32_t>(words[1]);
    spi.bus.parameter3 = static_cast<int32_t>(words[3]);
    spi.bus.parameter4 = words[4];
    spi.bus.backplane = backplaneLayoutOf(module.chassisProduct);
}

void fillBlock(tKMODCartridgeHSISettings& hsi, const tSlottedModule& module, const tInterfaceOwner& owner,
               tStatus2& status)
{
    address(hsi.client, resourceNames::cartridgeHSI, module, status);
    claim(hsi.client, owner, status);
    hsi.link.backplane = backplaneLayoutOf(module.chassisProduct);
}

void fillOutputModes(tKMODCartridgeMiscSettings& misc, const tProductDescriptor& product, bool isStreamed)
{
    constexpr int32_t outputStream = 3;
    misc.firstMode = 1;
    misc.secondMode = product.aoCaps.module->currentOutput.has_value();
    misc.simultaneousSampling = product.moduleCaps->functionType == moduleFunction::simultaneousInput ? 2 : 0;
    misc.resolutionBits = product.aoCaps.module->resolution;
    misc.streamMode = isStreamed ? outputStream : 0;
}

void fillOutputLink(tKMODCartridgeHSISettings& hsi, const tProductDescriptor& product, bool isTimed,
                    size_t streamedChannels)
{
    const auto& words = *product.moduleCaps->hsi;
    const auto channelsPerFrame = static_cast<uint32_t>(std::max<size_t>(streamedChannels, 1));
    hsi.link.isOutput = 1;
    hsi.link.output = {.hardwareTimed = isTimed,
                       .parameter1 = static_cast<int32_t>(words[1]),
                       .firstMode = 2,
                       .secondMode = 3,
                       .parameter3 = static_cast<int32_t>(words[3]),
                       .parameter2 = words[2],
                       .oneChannelPerFrame = streamedChannels == 0,
                       .frameBits = product.aoCaps.module->resolution * channelsPerFrame,
                       .clockDivisor = product.moduleCaps->spi[0] / 2 - 1};
}

void loadFirmware(tKMODCartridgeProcessorSettings& processor, const tModuleFirmware* image, tStatus2& status)
{
    if (status.isError()) return;
    processor.firmware = {};
    if (!image) return;
    processor.firmware.words.assign(image->words);
    processor.firmware.entryWord = image->entryWord;
    processor.firmware.mask = image->mask;
    checkAllocation(processor.firmware.words, status);
}

tBackplaneLayout backplaneLayoutOf(const tProductDescriptor& chassisProduct)
{
    const tChassisCaps& caps = *chassisProduct.chassisCaps;
    return {.slotCount = caps.slotPositions, .segmentCount = caps.segments, .slotsPerSegment = caps.slotStride};
}

}
