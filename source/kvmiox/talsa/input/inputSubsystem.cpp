/*
 * Fills in what analog and counter input share in the record of an input subsystem: the claimed
 * engine, the streams of the backplane segments and the widths of a scan. tInputSubsystem holds
 * references into the caller's settings, so its methods change the record and the transfer's
 * parameters in place and leave the commit to others. Only tInputRoutableResource commits a
 * record, and that one is its own.
 */
#include "kvmiox/talsa/input/inputSubsystem.h"

#include "kvmior/records/resourceNames.h"
#include "kvmiox/tExpertContext.h"
#include "kvmiox/talsa/input/iKMODChassisInputDeviceExpert.h"
#include "kvmiox/talsa/input/iKMODChassisInputTimingExpert.h"
#include "kvmiox/talsa/tStreamFpgaSettingsBlock.h"
#include "kvmiox/talsa/transferChoice.h"
#include "numbers/attributes.h"

using namespace nKVMRX100;

namespace nKVMEX100
{

uint32_t inputEngineMask(const tExpertContext& context)
{
    // The engines of a controller are numbered. Other chassis have the three that are called ai, te0 and te1.
    const uint32_t engines = context.numbersEngines() ? std::min<uint32_t>(context.chassisCaps().inputEngines, 8) : 3;
    // Three engines give 0b111, which is 7. The cap of 8 engines keeps the result at 255 or below.
    return (1u << engines) - 1;
}

void claimInputEngine(tTalsaAISubsystemData& data, const tExpertContext& context, std::string_view subsystemName,
                      uint32_t engine, uint32_t engineCount, tStatus2& status)
{
    // The driver counts "ai" first, and then "te0", "te1" and "di".
    constexpr int32_t namedEngines[] = {1, 2, 0, 3};
    int32_t index = tGeneralIdentifier::anyIndex;
    if (context.numbersEngines() && engine < engineCount) index = static_cast<int32_t>(engine);
    // Turns the user's order into the driver's: 0 becomes 1 (te0), 1 becomes 2 (te1), 2 becomes 0
    // (ai) and 3 stays 3 (di). Here the length of the table is the limit, and engineCount plays no
    // part.
    if (!context.numbersEngines() && engine < std::size(namedEngines)) index = namedEngines[engine];

    data.inputSubsystem.assign(context.chassis, resourceNames::inputSubsystem, index, status);
    data.subsystem.assign(context.chassis, subsystemName, index, status);
}

void tInputRoutableResource::initialize(const tExpertContext& context, uint32_t subsystemID, tStatus2& status)
{
    if (status.isError() || !context.numbersEngines()) return;
    _resource.initialize(*context.task, nKVRTL100::tEnvironmentID::kernelMode(),
                         "nKVMRX100::tInputRoutableResourceSupervisor", status);
    _resource.settings.subsystemID = subsystemID;
    _resource.settings.resource.assign(context.chassis, resourceNames::inputRoutableResource,
                                       tGeneralIdentifier::anyIndex, status);
}

void tInputRoutableResource::commit(tStatus2& status)
{
    // Where initialize returned early, the record has no ID and there is nothing to commit.
    if (_resource.getSettingsID() != noRuntimePrimitiveID) _resource.commit(status);
}

void tInputSubsystem::describeStreams(tStreamUse use, tStatus2& status)
{
    const uint32_t slotMask = device.getSlotMask(status);
    const tBackplaneCaps& backplane = context.chassisCaps();
    // Clears what an earlier call left. A segment without channels is skipped below, and would
    // otherwise keep its old stream and adaptor.
    ownSegmentStream = otherSegmentStream = {};
    data.ownSegmentAdaptor = data.otherSegmentAdaptor = {};
    for (uint32_t segment = 0; segment < backplane.segments && !status.isError(); ++segment)
    {
        const uint32_t slots = slotsInSegment(slotMask, segment, backplane);
        if (slots == 0) continue;

        // The record knows the segments by whether they have the task's timing engine, not by their number.
        const bool isOwn = segment == timing.getSegmentIndex();
        (isOwn ? ownSegmentStream : otherSegmentStream) = {.slotMask = slots,
                                                           .reserved1 = 0,
                                                           .transferMode = use == tStreamUse::polled ? 0u : 2u,
                                                           .isInput = 1,
                                                           .singlePoint = use == tStreamUse::singlePoint};
        // A polled stream doesn't touch controllerTransferValue, which keeps what it held before
        // the call.
        if (context.numbersEngines())
        {
            data.isController = 1;
            if (use != tStreamUse::polled)
                data.controllerTransferValue =
                    valueOfAttribute<uint32_t>(timing, attributes::controllerTransferValue, status);
        }
        (isOwn ? data.ownSegmentAdaptor : data.otherSegmentAdaptor)
            .assign(context.chassis, resourceNames::dmaAdaptor, static_cast<int32_t>(segment), status);
    }
    data.usesAdaptors = 1;
}

// With samples of 2 bytes, a scan of 6 bytes becomes 8. A requestResult of 5 gives (5 + 1) * 2 =
// 12 bytes, which are whole words, and so becomes 6. A requestResult of 4 gives 10 bytes, is cut
// to 8, and so stays 4. The product is worked out in 64 bits so that it can't wrap before it is
// narrowed, and a width of 0 is left out because it would be a divisor.
void tInputSubsystem::padScanToWords(tStatus2& status)
{
    parameters.scanBytes = roundUpToWord(parameters.scanBytes, status);
    if (status.isError()) return;
    // The record must get the padded width, so this follows the rounding. After an error it keeps
    // its former widths.
    control.widestSampleBytes = parameters.widestSampleBytes;
    control.bytesPerScan = parameters.scanBytes;

    // One sample more than was asked for, as far as that fills whole words.
    if (const uint64_t width = parameters.widestSampleBytes; width != 0)
        parameters.requestResult =
            countIn32Bits((parameters.requestResult + uint64_t{1}) * width / 4 * 4 / width, status);
}

}
