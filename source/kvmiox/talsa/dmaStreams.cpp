/*
 * Translates what a transfer knows about its task, chassis and buffer into settings of its DMA
 * expert. The functions keep no state and don't call each other: each writes its few settings into
 * the expert it is given, and the caller decides which it needs and in what order. Some also look
 * up the host, the endpoint buffers or the network address first, and failures go into the status.
 */
#include "kvmiox/talsa/dmaStreams.h"

#include "kvchcu/tDMAEndpointBufferSizeAccessor.h"
#include "kvcnru/tChassisIPAddressRetriever.h"
#include "kvkiwano/numbers.h"
#include "kvmiox/tExpertContext.h"
#include "numbers/attributes.h"
#include "numbers/values.h"

namespace nKVMEX100
{

using nKVUKPDX100::tDMASetting;

uint32_t wholeMilliseconds(double seconds)
{
    // A time of 0.25 s gives 250. The limit is 4294967295 ms, which is a little under 50 days.
    return clampedCast<uint32_t>(seconds * 1000.0);
}

void tellWaitMode(tDMAExpert& dma, int32_t waitMode, uint32_t milliseconds, tStatus2& status)
{
    namespace kind = nKVUKPRL100::dmaWaitKind;
    if (waitMode == values::waitMode::waitMode1) dma.set({{tDMASetting::waitKind, kind::waitMode1}}, status);
    if (waitMode == values::waitMode::waitMode2) dma.set({{tDMASetting::waitKind, kind::waitMode2}}, status);
    // The sleep time matters to one mode only. Every other mode drops it, so that a time told by
    // an earlier call doesn't stay behind, and `milliseconds` is then ignored. A mode that none of
    // the comparisons knows leaves the wait kind as it was.
    if (waitMode != values::waitMode::sleep) return dma.forget({tDMASetting::sleepMilliseconds});
    dma.set({{tDMASetting::waitKind, kind::sleep}, {tDMASetting::sleepMilliseconds, milliseconds}}, status);
}

void tellBlockSize(tDMAExpert& dma, uint32_t blockSizeID, uint64_t blockSize, uint64_t bufferSize, tStatus2& status,
                   const char* path, uint32_t line)
{
    // The test for 0 also keeps the remainder from dividing by zero. A buffer of 1000 scans takes
    // blocks of 250, but blocks of 300 leave 100 over and give the error. The error carries the
    // caller's file and line, since the defaults of `path` and `line` are evaluated where the
    // function is called.
    if (blockSize != 0 && bufferSize % blockSize != 0)
        report(status, statuses::bufferNotMultipleOfBlock, path, line)
            .attribute(reportItem::firstAttributeID, blockSizeID)
            .item(reportItem::requestedValue, blockSize)
            .item(reportItem::bufferSize, bufferSize);
    dma.set({{tDMASetting::blockScans, countIn32Bits(blockSize, status)}, {tDMASetting::usesBlocks, blockSize != 0}},
            status);
}

void tellBursts(tDMAExpert& dma, tStatus2& status)
{
    dma.set({{tDMASetting::largestBurst, 255}, {tDMASetting::burstKind, 2}}, status);
}

void tellUsbRequests(tDMAExpert& dma, uint32_t size, uint32_t count, tStatus2& status)
{
    dma.set({{tDMASetting::requestSize, size}, {tDMASetting::requestCount, count}}, status);
}

void tellPacketLayout(tDMAExpert& dma, uint32_t sampleBytes, uint32_t scanBytes, tStatus2& status)
{
    dma.set({{tDMASetting::packetSampleBytes, sampleBytes},
             {tDMASetting::packetAlignment, streamWordBytes},
             {tDMASetting::packetScanBytes, scanBytes}},
            status);
}

void tellOnboardBytes(tDMAExpert& dma, const tExpertContext& context, uint32_t fifoBytes, tStatus2& status)
{
    tCaseInsensitiveWString host;
    // For a local chassis the host name stays empty.
    if (context.remote) context.task->getHostName(host, status);
    const tVector<uint32_t> sizes =
        nKVCHC100::tDMAEndpointBufferSizeAccessor::getDMAEndpointBufferSizes(context.chassis, host, status);
    if (status.isError()) return;
    // The sum wraps, also with what stands for the buffers of a driver that has none.
    uint32_t smallest = 0xFFFFFFFF;
    for (const uint32_t size : sizes) smallest = std::min(smallest, size);
    dma.set({{tDMASetting::onboardBytes, fifoBytes + smallest}}, status);
}

void tellProgressQuery(tDMAExpert& dma, uint32_t timingControllerID, tStatus2& status)
{
    constexpr uint32_t readGeneratedCount = 258;
    dma.set({{tDMASetting::engineID, timingControllerID}, {tDMASetting::progressCode, readGeneratedCount}}, status);
}

void tellLinkVariant(tDMAExpert& dma, const tExpertContext& context, tStatus2& status)
{
    constexpr uint32_t lastKnownVariant = 2;
    const uint32_t variant = context.chassisProduct->busCaps->linkVariant;
    // A variant above 2 isn't passed on, and the expert keeps the setting it has. The product must
    // have bus capabilities, because they are read without a test.
    if (variant <= lastKnownVariant) dma.set({{tDMASetting::linkVariant, variant}}, status);
}

void tellNetworkAddress(tDMAExpert& dma, const tExpertContext& context, uint32_t transferClass, tStatus2& status)
{
    tCaseInsensitiveWString host;
    // The host name is asked for in every case here, as the address is looked up by host and
    // chassis together.
    context.task->getHostName(host, status);
    // A product that names no network kind is looked up with kind 1. That value only steers the
    // search for the address, and the setting of the same name below is independent of it.
    dma.setAddress(nKVCNR100::tChassisIPAddressRetriever::getPreferredChassisIPAddress(
                       host, context.chassis, context.chassisProduct->busCaps->networkKind.value_or(1), status),
                   status);
    dma.set({{tDMASetting::transferClass, transferClass}, {tDMASetting::networkKind, 2}, {tDMASetting::networkFlag, 1}},
            status);
}

void tellChipEngine(tDMAExpert& dma, const tExpertContext& context, uint32_t transferKind, uint32_t engineID,
                    tStatus2& status)
{
    dma.set({{tDMASetting::simulated, context.simulated},
             {tDMASetting::transferKind, transferKind},
             {tDMASetting::engineID, engineID}},
            status);
}

void showChipLimits(const tDMAExpert& dma, const tExpertContext& context, tAttributeHolder timing, tStatus2& status)
{
    // Leaving early keeps the timing's attributes untouched for a simulated chassis, rather than
    // showing values that no chip gave.
    if (context.simulated) return;
    setCurrentValue<uint32_t>(timing, attributes::transferValue1, dma.getControllerValues()[0], status);
    setCurrentValue<uint32_t>(timing, attributes::transferValue2, dma.getControllerValues()[1], status);
}

void initializeChipAdaptor(tSettingsManager<nKVMRX100::tKMOD_DMAAdaptorSettings>& adaptor,
                           const tExpertContext& context, tStatus2& status)
{
    // The record lives in the kernel's environment and is tied to the task, so the context must
    // already have one.
    adaptor.initialize(*context.task, nKVRTL100::tEnvironmentID::kernelMode(),
                       "nKVMRX100::tConduoKernelTransferPrimitiveConciergeSupervisor", status);
}

}
