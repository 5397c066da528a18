#include "kvmiox/talsa/transferChoice.h"

#include "kvaqxfu/bufferSizes.h"
#include "kvchcu/tDMAEndpointBufferSizeAccessor.h"
#include "kvcnru/tChassisIPAddressRetriever.h"
#include "kvkiwano/numbers.h"
#include "kvmiox/tExpertContext.h"
#include "kvukpu/tDMAExpert.h"
#include "numbers/values.h"

namespace nKVMEX100
{

using nKVUKPDX100::tDMAExpert;
using nKVUKPDX100::tDMASetting;

static const nKVMRX100::tBusCaps& busOf(const tExpertContext& context)
{
    return *context.chassisProduct->busCaps;
}

bool streamsOverLink(const tExpertContext& context)
{
    return busOf(context).kind == busKind::usb || busOf(context).kind == busKind::network;
}

int32_t defaultMechanism(const tExpertContext& context, bool onDemand)
{
    using namespace values::dataTransferActiveTransferMode;
    if (onDemand) return programmedIO;
    return busOf(context).streamEntry ? usbBulk : dma;
}

int32_t streamedTransferKind(const tExpertContext& context)
{
    return busOf(context).streamEntry ? dataTransfer::bulkDMA : dataTransfer::dma;
}

void refuseRequestSettingOffUsb(const tExpertContext& context, uint32_t attributeID, tStatus2& status)
{
    if (busOf(context).kind != busKind::usb)
        report(status, statuses::requestSettingOnlyOnUsb).attribute(reportItem::attributeID, attributeID);
}

tBufferWish bufferWishOf(tU64Attribute& bufferSize, tStatus2& status)
{
    if (status.isError() || !bufferSize.isSetByUser()) return tBufferWish::byDefault;
    return bufferSize.getValue(status) == 0 ? tBufferWish::none : tBufferWish::sized;
}

uint64_t defaultInputBufferSize(bool continuous, uint64_t samplesPerChannel, f64k rate, tStatus2& status)
{
    if (!continuous) return samplesPerChannel;
    const uint64_t size = rate.isSet() ? nKVEXS200::getDefaultContinuousBufferSize(rate.getValue(status))
                                       : nKVEXS200::leastContinuousBufferSize;
    return std::max(size, samplesPerChannel);
}

void defaultOverwriteMode(tEnumAttribute& overwriteMode, bool continuous, uint64_t pretriggerSamples, tStatus2& status)
{
    using namespace values::overwriteMode;
    if (overwriteMode.isSetByUser()) return;
    overwriteMode.setValueIfChanged(continuous || pretriggerSamples != 0 ? overwrite : doNotOverwrite, status);
}

uint32_t countIn32Bits(uint64_t count, tStatus2& status)
{
    if (count > UINT32_MAX) report(status, statuses::numberTooLarge);
    return static_cast<uint32_t>(count);
}

uint32_t roundUpToWord(uint64_t bytes, tStatus2& status)
{
    return countIn32Bits((uint64_t{countIn32Bits(bytes, status)} + 3) / 4 * 4, status);
}

void setWaitMode(tDMAExpert& dma, int32_t waitMode, double sleepSeconds, tStatus2& status)
{
    setWaitKind(dma, waitMode, clampedCast<uint32_t>(sleepSeconds * 1000.0), status);
}

void setWaitKind(tDMAExpert& dma, int32_t waitMode, uint32_t milliseconds, tStatus2& status)
{
    namespace kind = nKVUKPRL100::dmaWaitKind;
    if (waitMode == values::waitMode::waitMode1) dma.set({{tDMASetting::waitKind, kind::poll}}, status);
    if (waitMode == values::waitMode::waitMode2) dma.set({{tDMASetting::waitKind, kind::yield}}, status);
    if (waitMode != values::waitMode::sleep) return;
    dma.set({{tDMASetting::waitKind, kind::sleep}, {tDMASetting::sleepMilliseconds, milliseconds}}, status);
}

void setBlockSize(tDMAExpert& dma, uint32_t blockSizeID, uint64_t blockSize, uint64_t bufferSize, tStatus2& status,
                  const char* path, uint32_t line)
{
    if (blockSize != 0 && bufferSize % blockSize != 0)
        report(status, statuses::bufferNotMultipleOfBlock, path, line)
            .attribute(reportItem::firstAttributeID, blockSizeID)
            .item(reportItem::requestedValue, blockSize)
            .item(reportItem::bufferSize, bufferSize);
    dma.set({{tDMASetting::blockScans, countIn32Bits(blockSize, status)}, {tDMASetting::usesBlocks, blockSize != 0}},
            status);
}

void setOnboardBytes(tDMAExpert& dma, const tExpertContext& context, uint32_t fifoBytes, tStatus2& status)
{
    tCaseInsensitiveWString host;
    if (context.remote) context.task->getHostName(host, status);
    const tVector<uint32_t> sizes =
        nKVCHC100::tDMAEndpointBufferSizeAccessor::getDMAEndpointBufferSizes(context.chassis, host, status);
    if (status.isError()) return;
    dma.set({{tDMASetting::onboardBytes, countIn32Bits(uint64_t{fifoBytes} + std::ranges::min(sizes), status)}},
            status);
}

void setProgressQuery(tDMAExpert& dma, uint32_t timingControllerID, tStatus2& status)
{
    constexpr uint32_t readGeneratedCount = 258;
    dma.set({{tDMASetting::engineID, timingControllerID}, {tDMASetting::progressCode, readGeneratedCount}}, status);
}

void setLinkVariant(tDMAExpert& dma, const tExpertContext& context, tStatus2& status)
{
    constexpr uint32_t lastKnownVariant = 2;
    const uint32_t variant = busOf(context).linkVariant;
    if (variant <= lastKnownVariant) dma.set({{tDMASetting::linkVariant, variant}}, status);
}

void setNetworkAddress(tDMAExpert& dma, const tExpertContext& context, uint32_t transferClass, tStatus2& status)
{
    tCaseInsensitiveWString host;
    context.task->getHostName(host, status);
    dma.setAddress(nKVCNR100::tChassisIPAddressRetriever::getPreferredChassisIPAddress(
                       host, context.chassis, busOf(context).networkKind.value_or(1), status),
                   status);
    dma.set({{tDMASetting::transferClass, transferClass}, {tDMASetting::networkKind, 2}, {tDMASetting::networkFlag, 1}},
            status);
}

}
