/*
 * Answers how a task moves its data, from the capabilities of the chassis's bus and from what the
 * user has set. The functions keep no state, and defaults give way to a user's setting. Those that
 * narrow a number still return one after reporting a fault, so the caller has to look at the
 * status before using it.
 */
#include "kvmiox/talsa/transferChoice.h"

#include "kvaqxfu/bufferSizes.h"
#include "kvmiox/tExpertContext.h"
#include "numbers/attributes.h"
#include "numbers/values.h"

namespace nKVMEX100
{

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
    // The bus's flag for bulk streaming decides here, not its kind, which is what streamsOverLink
    // goes by.
    return busOf(context).streamsByBulk ? usbBulk : dma;
}

int32_t streamedTransferKind(const tExpertContext& context)
{
    return busOf(context).streamsByBulk ? dataTransfer::bulkDMA : dataTransfer::dma;
}

void refuseRequestSettingOffUsb(const tExpertContext& context, uint32_t attributeID, tStatus2& status)
{
    if (busOf(context).kind != busKind::usb)
        report(status, statuses::requestSettingOnlyOnUsb).attribute(reportItem::attributeID, attributeID);
}

nKVDIAG100::tReport refuseSleeping(tStatus2& status)
{
    using namespace values::waitMode;
    constexpr int32_t wakeful[] = {waitMode0, waitMode1, waitMode2};
    return report(status, statuses::sleepNotAllowed)
        .attribute(reportItem::attributeID, attributes::inputWaitMode)
        .valueOf(reportItem::requestedValue, attributes::inputWaitMode, values::waitMode::sleep)
        .enumValues(reportItem::attributeAllowedValues, attributes::inputWaitMode, wakeful);
}

tBufferWish bufferWishOf(tU64Attribute& bufferSize, tStatus2& status)
{
    // An earlier error reads as byDefault too, so none always stands for a 0 that the user has
    // set.
    if (status.isError() || !bufferSize.isSetByUser()) return tBufferWish::byDefault;
    return bufferSize.getValue(status) == 0 ? tBufferWish::none : tBufferWish::sized;
}

uint64_t defaultInputBufferSize(bool continuous, uint64_t samplesPerChannel, f64k rate, tStatus2& status)
{
    if (!continuous) return samplesPerChannel;
    const uint64_t size = rate.isSet() ? nKVEXS200::getDefaultContinuousBufferSize(rate.getValue(status))
                                       : nKVEXS200::leastContinuousBufferSize;
    // In a continuous task samplesPerChannel is a lower bound: with a default of 1000 and 5000
    // samples asked for, the size is 5000.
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
    // 5 bytes become (5 + 3) / 4 * 4 = 8. The sum is taken in 64 bits so that it can't wrap, and
    // the outer check catches 4294967293, which rounds up to one more than 32 bits hold.
    return countIn32Bits((uint64_t{countIn32Bits(bytes, status)} + 3) / 4 * 4, status);
}

}
