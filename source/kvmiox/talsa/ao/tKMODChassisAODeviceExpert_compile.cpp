// Checks that the channels agree, settles buffer and mechanism, and picks the transfer.
#include "kvmiox/talsa/ao/tKMODChassisAODeviceExpert.h"

#include "kvkiwano/statusGuards.h"
#include "kvmiorlp/moduleCaps.h"
#include "kvmiox/expertToolbox.h"
#include "kvmiox/talsa/ao/tKMODChassisAOTimingExpert.h"

namespace nKVMEX100
{
namespace
{

using tChannel = tKMODChassisAOChannelExpert;
namespace mechanism = values::dataTransferActiveTransferMode;

constexpr uint64_t defaultBufferSize = 1000;
constexpr uint32_t defaultUsbRequestSize = 32768;
constexpr uint32_t defaultUsbRequestCount = 4;

// Takes a span, so that orderChannelsBySlot can sort the channels of one slot without touching the
// rest. The key is a member function of the output channel, such as getSlotIndex.
template <class Key> void sortBy(std::span<std::unique_ptr<tChassisChannelExpert>> channels, Key keyOf)
{
    sortByInsertion(
        channels, [&](const auto& a, const auto& b) { return (asAOChannel(a).*keyOf)() < (asAOChannel(b).*keyOf)(); });
}

}

bool tKMODChassisAODeviceExpert::isOnboardOnly() const
{
    // The first channel speaks for all, because shareTransferWishes refuses channels that differ
    // from it. Without channels the answer is false, and firstChannel isn't called.
    return !_channels.empty() && _output.firstChannel().onboardOnly.currentValue != 0;
}

void tKMODChassisAODeviceExpert::analyzeChannels(tStatus2& status)
{
    // A chassis without channels is no error here, but compile reports one for it.
    if (!_isReady(status) || _channels.empty()) return;
    const tDeviceIdentifierStatusAppender guard(_context.device, status);
    for (const auto& channel : _channels)
        if (asAOChannel(channel).mappedIntoUser.currentValue != 0) report(status, statuses::notSupported);
    // On-demand tasks are exempt, since they don't play from onboard memory. With a limit of 16, a
    // clocked task of 16 channels passes and one of 17 is refused.
    if (isOnboardOnly() && !_timing->isOnDemand() && _channels.size() > caps().regenerationChannels)
        report(status, statuses::tooManyChannelsForOnboardMemory);

    // This has to come before checkOnboardMemory, which reads mechanismIsSet and takes the first
    // channel's mechanism for that of all.
    shareTransferWishes(status);
    if (isOnboardOnly()) checkOnboardMemory(status);
    _timing->beginVerification(slotMaskOf(_channels, status), status);
}

void tKMODChassisAODeviceExpert::shareTransferWishes(tStatus2& status)
{
    // The answers are kept because compile needs them later: it fills in a mechanism or a USB
    // request value of its own only where the user has set none.
    _output.mechanismIsSet = shareWish(&tChannel::mechanism, status);
    shareWish(&tChannel::condition, status);
    _output.usbRequestSizeIsSet = shareWish(&tChannel::usbRequestSize, status);
    _output.usbRequestCountIsSet = shareWish(&tChannel::usbRequestCount, status);
    // Here the plain values are compared, whether the user has set them or not. So if one of two
    // channels asks for onboard memory and the other is left at 0, the task is refused, whereas a
    // mechanism set on one channel would spread to the other.
    const tU32Attribute& ofFirst = _output.firstChannel().onboardOnly;
    for (const auto& channel : _channels)
        if (asAOChannel(channel).onboardOnly.currentValue != ofFirst.currentValue)
            refuseDifference(*channel, ofFirst.getID(), status);
}

// What the user has set on some channels holds for all. Answers whether the user has set anything.
template <class T>
bool tKMODChassisAODeviceExpert::shareWish(tAttribute<T> tChassisChannelExpert::*member, tStatus2& status)
{
    // Points to the first value that the user has set, against which the later ones are compared.
    // If A is unset, B asks for DMA and C for USB bulk, then B becomes the wish, C is refused, and
    // A doesn't count.
    const tAttribute<T>* wish = nullptr;
    for (const auto& channel : _channels)
    {
        const tAttribute<T>& its = (*channel).*member;
        if (!its.isSetByUser()) continue;
        if (!wish) wish = &its;
        if (its.currentValue != wish->currentValue) refuseDifference(*channel, its.getID(), status);
    }
    followUser(_channels, member, status);
    return wish != nullptr;
}

void tKMODChassisAODeviceExpert::refuseDifference(const tChassisChannelExpert& channel, uint32_t attributeID,
                                                  tStatus2& status) const
{
    // An earlier error stands, and the name of this channel isn't added to it.
    if (status.isError()) return;
    const tChannelNameStatusAppender guard(channel.getName(), status);
    report(status, statuses::channelsDiffer)
        .item(reportItem::attributeID, attributeID)
        .item(reportItem::deviceGUID, _context.device);
}

void tKMODChassisAODeviceExpert::checkOnboardMemory(tStatus2& status)
{
    if (status.isError()) return;
    const tChannelNameStatusAppender guard(_output.firstChannel().getName(), status);
    // Onboard memory is played over and over without new samples from the host, so the task has to
    // allow regeneration.
    if (_output.regenerationMode.currentValue != values::regenerationMode::allow)
        report(status, statuses::onboardMemoryNeedsRegeneration);
    if (_output.mechanismIsSet && _output.firstChannel().mechanism.currentValue == mechanism::programmedIO)
        report(status, statuses::onboardMemoryWithProgrammedIO);

    const tU32Attribute& wish = _output.firstChannel().onboardOnly;
    const uint32_t slots = slotMaskOf(_channels, status);
    for (iDeviceExpert* expert : _modules)
    {
        // Only modules whose slot has a channel in the task are asked. The error names 0 as the
        // one value that is allowed, because such a module can't do with onboard memory alone.
        const auto* module = castTo<iKMODCartridgeAODeviceExpert>(expert, status);
        if (module && slots & bitOfSlot(module->getContext().slotIndex) &&
            !module->getContext().product->aoCaps.module->onboardOnly)
            report(status, statuses::valueOutOfRange)
                .discreteRangeError(wish.getID(), wish.currentValue, std::array{0u});
    }
}

void tKMODChassisAODeviceExpert::analyzeTiming(tStatus2& status)
{
    if (!_isReady(status)) return;
    const tDeviceIdentifierStatusAppender guard(_context.device, status);
    // The modules need the task's clock to verify their timing, and the chassis then needs what they made of it.
    _timing->analyzeOutputTimingEngine(isOnboardOnly(), status);
    for (iDeviceExpert* module : _modules) module->analyzeTiming(status);
    _timing->analyzeModuleTiming(status);
    _verifySyncMonitor(status);
}

void tKMODChassisAODeviceExpert::compile(tStatus2& status)
{
    if (!_isReady(status)) return;
    const tDeviceIdentifierStatusAppender guard(_context.device, status);
    // The steps below call firstChannel and divide by the number of channels, so there must be at
    // least one.
    if (_channels.empty()) report(status, statuses::internalFault);
    if (status.isError()) return;

    // The timing has to know whether there is a buffer, and the order of the channels has to stand before they are
    // described.
    const int32_t chosenMechanism = settleBufferSize(status);
    orderChannelsBySlot(status);
    _timing->compile(_output.channelCount(), _output.bufferSize.currentValue != 0, status);
    settleTransferAttributes(chosenMechanism, status);
    describeChannels(status);
    describeModules(status);
    // The converters are committed only now, because describeChannels has just filled their lists
    // of addresses and primitives.
    _converters.commit(status);
    _link.commit(status);

    // The transfer fills its part of the engine's record. So the engine is handed over after it.
    selectTransfer(status);
    // After an error selectTransfer may have left without choosing, and _transfer must not be
    // dereferenced then.
    if (status.isError()) return;
    _transfer->compile(status);
    _transfer->commit(status);
    _timing->commitAfterTransfer(status);
    _commitWatchers(status);
}

// A user who has set no mechanism gets the one that goes with the buffer's size.
int32_t tKMODChassisAODeviceExpert::settleBufferSize(tStatus2& status)
{
    tU64Attribute& buffer = _output.bufferSize;
    // shareTransferWishes has already made the channels agree, so the first one's mechanism holds
    // for all.
    int32_t chosen = _output.firstChannel().mechanism.currentValue;
    const bool wantsProgrammedIO = _output.mechanismIsSet && chosen == mechanism::programmedIO;
    const bool isUnbuffered = _timing->isOnDemand() || _timing->isSinglePoint();

    uint64_t size = buffer.userDesiredValue;
    // The default applies only if the user has set no size, none is desired otherwise, and
    // programmed I/O isn't asked for. A size of 0 that the user has set stays 0.
    if (!buffer.isSetByUser() && size == 0 && !wantsProgrammedIO) size = defaultBufferSize;
    // Hardware-timed single point has no buffer. A default size is dropped silently, but a nonzero
    // size from the user is a conflict that gets reported.
    if (caps().singlePoint && _timing->isSinglePoint())
    {
        if (buffer.isSetByUser() && size != 0)
            report(status, statuses::bufferWithSinglePoint)
                .conflictingAttribute(buffer.getID(), size)
                .conflictingAttribute(attributes::acquisitionType, values::acquisitionType::hardwareTimedSinglePoint);
        size = 0;
    }
    // An on-demand task with nothing set arrives here with the 1000 from above. It goes back to
    // the attribute's own default, and if that is 0, programmed I/O is what the function answers.
    // A size or a mechanism from the user keeps this from happening.
    if (isUnbuffered && size != 0 && !buffer.isSetByUser() && !_output.mechanismIsSet)
    {
        size = buffer.defaultValue;
        chosen = mechanism::programmedIO;
    }
    if (wantsProgrammedIO && !isUnbuffered) report(status, statuses::programmedIOWhenClocked);
    buffer.setValueIfChanged(size, status);

    // Without a buffer, or with a mechanism from the user, the choice made so far stands. In
    // single point the size became 0 before the block above, so there the channels' current
    // mechanism is answered, not programmed I/O.
    if (size == 0 || _output.mechanismIsSet) return chosen;
    return caps().defaultMechanism == 0 ? mechanism::dma : mechanism::usbBulk;
}

void tKMODChassisAODeviceExpert::orderChannelsBySlot(tStatus2& status)
{
    // getSlotIndex subtracts 1 from the slot number. A number that is still 0 wraps to 4294967295,
    // so this one comparison catches both an unknown slot and one beyond the chassis.
    for (const auto& channel : _channels)
        if (asAOChannel(channel).getSlotIndex() >= _context.chassisCaps().slotPositions)
            report(status, statuses::internalFault).item(reportItem::channelName, channel->getName());
    if (status.isError()) return;

    // A scan has the samples of each slot together.
    sortBy(_channels, &tChannel::getSlotIndex);
    // Walks over the stretches of channels that share a slot. Slots 2, 1, 2 have been sorted to 1,
    // 2, 2, which makes a stretch of one channel and a stretch of two. The search starts at a
    // channel that matches itself, so each stretch has at least one channel and the loop moves on.
    for (auto* first = _channels.begin(); first != _channels.end();)
    {
        auto* end = std::find_if(first, _channels.end(), [&](const auto& channel) {
            return asAOChannel(channel).getSlotIndex() != asAOChannel(*first).getSlotIndex();
        });
        // The channels of a stretch belong to one module, so asking the first is enough. Where the
        // module doesn't need the order of its outputs, no sort by address takes place.
        if (asAOChannel(*first).needsChannelOrder()) sortBy({first, end}, &tChannel::getAddress);
        first = end;
    }
}

void tKMODChassisAODeviceExpert::settleTransferAttributes(int32_t chosenMechanism, tStatus2& status)
{
    // A buffer makes sense only if the timing engine clocks samples out of it, so a size that
    // remains without the engine is reported as a conflict with on-demand timing.
    if (const uint64_t size = _output.bufferSize.currentValue; size != 0 && !_timing->usesEngine())
        report(status, statuses::bufferOnDemand)
            .conflictingAttribute(attributes::outputBufferSize, size)
            .conflictingAttribute(attributes::sampleTimingType, values::sampleTimingType::onDemand);

    // The request size and count mean something only on USB, and what the user has set was already
    // spread to all channels by shareTransferWishes.
    const bool isUsb = _context.product->busCaps->kind == busKind::usb;
    for (const auto& each : _channels)
    {
        tChannel& channel = asAOChannel(each);
        channel.mechanism.setValueIfChanged(chosenMechanism, status);
        if (isUsb && !_output.usbRequestSizeIsSet)
            channel.usbRequestSize.setValueIfChanged(defaultUsbRequestSize, status);
        if (isUsb && !_output.usbRequestCountIsSet)
            channel.usbRequestCount.setValueIfChanged(defaultUsbRequestCount, status);
    }
}

void tKMODChassisAODeviceExpert::describeChannels(tStatus2& status)
{
    if (status.isError()) return;
    // usesEngineOnDemand is asked first, so it decides if both questions are answered with yes.
    const uint32_t mode = _timing->usesEngineOnDemand() ? outputRouteMode::actionBit
                          : _timing->usesEngine()       ? outputRouteMode::streamed
                                                        : outputRouteMode::none;
    tVector<uint32_t> addresses, dacIDs;
    // compile may run again with other channels, and the maximum below would otherwise keep the
    // width of an earlier run.
    _output.widestSampleBytes = 0;
    for (const auto& each : _channels)
    {
        tChannel& channel = asAOChannel(each);
        channel.setRouteMode(mode, status);
        // Both lists are filled in the order of _channels, so entries with the same index belong
        // to the same channel. The sort by slot therefore has to be done before.
        addresses.append(channel.getAddress());
        dacIDs.append(channel.getDACSettingsID());
        _output.widestSampleBytes = std::max(_output.widestSampleBytes, channel.getRawSampleBytes());
    }
    // The width is 0 only if no channel has a known format. The error also protects
    // selectTransfer, which divides by the width.
    if (_output.widestSampleBytes == 0)
        report(status, statuses::internalFault).item(reportItem::channelName, _channels.front()->getName());
    // Both lists are checked before either is moved, so a failed allocation doesn't leave the
    // settings with lists of different lengths.
    if (!checkAllocation(addresses, status) || !checkAllocation(dacIDs, status)) return;
    _converters.settings.addresses = std::move(addresses);
    _converters.settings.dacIDs = std::move(dacIDs);
}

void tKMODChassisAODeviceExpert::describeModules(tStatus2& status)
{
    for (iDeviceExpert* expert : _modules)
    {
        auto* module = castTo<iKMODCartridgeAODeviceExpert>(expert, status);
        if (!module) return;
        // All samples of the task are announced with the width of the widest. If channels have 2
        // and 4 bytes, each module is told 32 bits.
        module->setSampleWidth(_output.widestSampleBytes * 8, status);
        const tExpertContext& context = module->getContext();
        if (context.product->aoCaps.module->soundAndVibration)
            _output.deltaSigmaSlots |= static_cast<uint16_t>(bitOfSlot(context.slotIndex));
    }
    // The channels of some may have left.
    _output.deltaSigmaSlots &= slotMaskOf(_channels, status);
}

iDataTransferSubExpert& tKMODChassisAODeviceExpert::suitedTransfer()
{
    // The order of the questions matters. An on-demand task gets the immediate transfer even if
    // its channels ask for onboard memory, and a single-point task on a chassis without that
    // capability falls through to the onboard or the streamed transfer.
    if (_timing->isOnDemand()) return _immediate;
    if (caps().singlePoint && _timing->isSinglePoint()) return _singlePoint;
    if (isOnboardOnly()) return _onboard;
    return _streamed;
}

void tKMODChassisAODeviceExpert::selectTransfer(tStatus2& status)
{
    if (status.isError()) return;
    _pickTransfer(suitedTransfer(), {&_onboard, &_streamed, &_singlePoint, &_immediate}, status);
    // The other two pass through the chassis's stream memory, of which output has half.
    const bool hasOwnMemory = _transfer == &_immediate || _transfer == &_onboard;
    // With 8192 bytes of stream memory and samples of 2 bytes, 4096 samples fit and output gets
    // 2048. Four channels then have 512 each. The divisions round down, and neither divisor is 0,
    // because describeChannels and compile have reported those cases before.
    const uint32_t samples =
        hasOwnMemory ? caps().fifoDepth : _context.chassisCaps().streamFIFOBytes / _output.widestSampleBytes / 2;
    settleOnboardBufferSize(samples / _output.channelCount(), status);
}

void tKMODChassisAODeviceExpert::settleOnboardBufferSize(uint32_t samples, tStatus2& status)
{
    tU64Attribute& size = _output.onboardBufferSize;
    // The size follows from the hardware and the number of channels, so the user can only confirm
    // it. If 512 samples per channel come out, a wish for 512 passes, and a smaller or larger one
    // is refused.
    if (size.isSetByUser() && size.userDesiredValue != samples)
        report(status, statuses::valueOutOfRange)
            .item(reportItem::deviceGUID, _context.device)
            .newline()
            .attribute(reportItem::attributeID, size.getID())
            .item(reportItem::requestedValue, size.userDesiredValue)
            .newline()
            .item(reportItem::allowedValues, uint64_t{samples});
    size.setValueIfChanged(samples, status);
}

}
