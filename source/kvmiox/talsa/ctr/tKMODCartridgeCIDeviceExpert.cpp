// The expert of one counter module in a task. It puts the settings of its channels together, and adds the records of
// the module's digital engine. The expert of the chassis is its parent.
#include "kvaqxfu/physicalChannels.h"
#include "kvkiwano/numbers.h"
#include "kvmior/records/inputSubsystemRecords.h"
#include "kvmior/records/resourceNames.h"
#include "kvmiorlp/moduleCaps.h"
#include "kvmiorlp/tKMODCartridgeCaps.h"
#include "kvmiox/controlLists.h"
#include "kvmiox/ctr/counterAttributeHashes.h"
#include "kvmiox/expertToolbox.h"
#include "kvmiox/initializerFor/productCapabilityTable.h"
#include "kvmiox/linkedChannels.h"
#include "kvmiox/talsa/ctr/sharedLines.h"
#include "kvmiox/talsa/ctr/tKMODCartridgeCIChannelExpert.h"
#include "kvmiox/talsa/ctr/tKMODCartridgeCITimingExpert.h"
#include "kvmiox/talsa/tModuleDeviceExpert.h"

using namespace nKVMRX100;
using namespace nKVEXL200;

namespace nKVMEX100
{
namespace
{

using tChannel = tKMODCartridgeCIChannelExpert;

// Holds the counters and the status channel in two lists, because only counters are analyzed and
// compiled into the module's record. A compile gathers the counters' blocks, adds timing and the
// arm-start trigger, checks the shared lines, commits the record, and then updates the channels'
// expressions and commits the module's blocks. Without counters it takes the settings back
// instead.
class tKMODCartridgeCIDeviceExpert final : public tModuleDeviceExpert, public tControlProvider
{
public:
    static inline tClassKey<tKMODCartridgeCIDeviceExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<iDeviceExpert, iControlProviderExpert, iCapsProvider>(this, key);
    }

    tKMODCartridgeCIDeviceExpert() : tModuleDeviceExpert(statuses::internalFault) {}

    iChannelExpert* createChannel(const tCaseInsensitiveWString& name, const tPhysicalChannelConfigurationItr&,
                                  tStatus2&) override;
    void disableChannel(const tCaseInsensitiveWString& name, tStatus2&) override;
    tObject* queryExpertInterface(const tClass&, tStatus2&) override;
    void addControlOperations(tStep, tControlList&, tStatus2&) override;

private:
    void _setUp(tStatus2&) override;
    void _analyzeChannels(tStatus2&) override;
    void _analyzeTiming(tStatus2&) override;
    void _compile(tStatus2&) override;

    // To be used only after _setUp has found that the product has these caps.
    const tModuleCounterCaps& caps() const { return *_context.product->counterCaps.module; }
    // The number of a channel's counter.
    uint32_t counterOf(tWideView physicalName, tStatus2&) const;
    void refuseIfInUse(tWideView name, const tCaseInsensitiveWString& physicalName, tStatus2&) const;
    // Puts the settings of all counters into the module's record, and lists who uses which line.
    void compileCounters(tVector<tLineUser>&, tStatus2&);
    void withdraw(tStatus2&);
    void commitBlocks(tStatus2&);

    tU32Attribute _settingsID{attributes::counterSettingsID};
    // Made in _setUp, of the class that the caps name. The other methods rely on it once the setup
    // has succeeded.
    std::unique_ptr<tKMODCartridgeCITimingExpert> _timing;
    tSettingsManager<tCISubsystemSettings> _subsystem;
    tModuleBlocks _blocks;
    // The record that compileCounters and the timing expert fill, one after the other. It is
    // committed only when both are done.
    tSettingsManager<tKMODCartridgeCICounterSettings> _counters;
    // The module has one status channel at most.
    tLinkedChannels<tChannel> _statusChannels;
    // The order of this list is the order of the counters in the record, whose last entry is
    // marked.
    tLinkedChannels<tChannel> _channels;
};

const tRegistration<tKMODCartridgeCIDeviceExpert> registration{"nKVMEX100::tKMODCartridgeCIDeviceExpert"};

// On a module whose single-ended inputs have one threshold, those who use it have to agree.
class tSharedThreshold
{
public:
    // Takes in one counter after another and reports the first threshold that is not exactly equal
    // to the one before. With 2 V, 2 V and 3 V the third counter causes an error that names 2 and
    // 3.
    void note(const tCounterSettingsBlock& block, tChannel& channel, tStatus2& status)
    {
        const auto isSingleEnded = [](const tLineUse& use) {
            return use.input && use.settings.terminalConfiguration == counterInput::singleEnded;
        };
        // A counter without single-ended inputs does not use the threshold, so whatever value its
        // attribute holds cannot cause a conflict.
        if (std::ranges::none_of(block.uses, isSingleEnded)) return;
        const double wanted = channel.sharedThreshold.getValue(status);
        if (_volts && *_volts != wanted)
            report(status, statuses::sharedThresholdsDiffer)
                .attributeWithValue(attributes::sharedThreshold, *_volts)
                .attributeWithValue(attributes::sharedThreshold, wanted);
        _volts = wanted;
    }

    // The module takes the threshold as a fixed-point number of volts. Nobody who uses it leaves it at 4 V.
    uint32_t withElevenFractionBits() const { return floorToInteger(_volts.value_or(4.0) * 2048); }

private:
    // Empty until a counter with a single-ended input is noted. The record then gets 4 * 2048 =
    // 8192. A threshold of 1.5 V gives 3072, and fractions of a step are rounded down.
    std::optional<double> _volts;
};

// Prepares the timing expert and the settings managers, and gives their records the resources of
// this device. Nothing is committed yet.
void tKMODCartridgeCIDeviceExpert::_setUp(tStatus2& status)
{
    if (!_context.product->counterCaps.module) report(status, statuses::internalFault);
    if (!_context.product->moduleCaps->hsi) report(status, statuses::notSupported);
    _attributes.initialize(_context.task, hashes::tKMODCartridgeCIDeviceExpertAttributeHash{}, status);
    // Has to come before the first use of caps(), which would follow a null pointer if the product
    // has no counter module caps.
    if (status.isError()) return;
    _timing = newInstanceOf<tKMODCartridgeCITimingExpert>(caps().timingExpert, status);
    if (_timing) _timing->initialize(_context, status);

    const auto environment = nKVRTL100::tEnvironmentID::kernelMode();
    _subsystem.initialize(*_context.task, environment, caps().subsystemSupervisor, status);
    _subsystem.settings.subsystem.assign(_context.device, resourceNames::ciSubsystem, 0, status);
    _subsystem.settings.inputSubsystem.assign(_context.device, resourceNames::inputSubsystem, 0, status);
    _blocks.initialize(_context, status);
    _counters.initialize(*_context.task, environment, caps().counterSupervisor, status);
    _counters.settings.module.resource.assign(_context.device, resourceNames::ciCounter, 0, status);
    // The timing expert may be null after an error, and is used without a test below.
    if (status.isError()) return;
    // The blocks have to be initialized before their IDs can be entered in the counters' record
    // and handed to the timing expert.
    _blocks.enterIDs(_counters.settings.module);
    _timing->setModuleSettingsIDs(_blocks);

    _attributes.addAttribute(_settingsID, status);
    runProductInstaller(tableColumn::ciDevice, *_context.product, _attributes, status);
}

// Makes the parent's channel, then this module's channel on top of it, and files it under counters
// or status channels. The caller gets a pointer to a channel that the list keeps.
iChannelExpert* tKMODCartridgeCIDeviceExpert::createChannel(const tCaseInsensitiveWString& name,
                                                            const tPhysicalChannelConfigurationItr& place,
                                                            tStatus2& status)
{
    if (!_isReady(status)) return nullptr;
    const tPhysicalChannelConfiguration& physical = place.getPhysicalChannelConfigurationRef();
    // A place without a name goes on as an empty text, which counterOf reports as a fault. The
    // return below then keeps front() from being called on an empty list.
    const uint32_t counter = counterOf(physical.names.empty() ? tWideView() : physical.names.front().view(), status);
    if (status.isError()) return nullptr;
    refuseIfInUse(name, physical.names.front(), status);
    // The channel's setUp reports an internal fault without a parent, so the parent has to be
    // there first.
    iChannelExpert* parent = createParentChannel(_parent, name, place, status);
    if (status.isError()) return nullptr;

    auto channel = takeNew(new tChannel, status);
    if (channel) channel->setUp(_context, name, physical, counter, parent, status);
    // Can be decided only after setUp, which stores the physical name that isStatusChannel looks
    // at.
    tLinkedChannels<tChannel>& list = channel && channel->isStatusChannel() ? _statusChannels : _channels;
    tChannel* kept = keepChannel(list, std::move(channel), _parent, name, status);
    // The timing expert keeps no list of its own, so it has to be told the counts after every
    // change to the lists.
    _timing->setChannelCounts(_channels.size(), _statusChannels.size(), status);
    return kept;
}

// The status channel has no number, and goes as 0.
uint32_t tKMODCartridgeCIDeviceExpert::counterOf(tWideView physicalName, tStatus2& status) const
{
    // The number at the end of the name is the counter: "ctr2" gives 2. With four counters, 0 to 3
    // are accepted and "ctr4" is refused.
    const uint32_t number = parseTrailingNumber(physicalName, status);
    // A name that is empty or has nothing but digits, such as "3", does not name a counter.
    if (physicalName.units().find_first_not_of(u"0123456789") == std::u16string_view::npos)
        report(status, statuses::internalFault);
    const uint32_t counter = number == specialValue::none ? 0 : number;
    if (counter >= caps().counters) report(status, statuses::noSuchCounter);
    return counter;
}

// Compares physical names and not channel names, so one counter cannot be in the task twice under
// two names. Both lists are searched, which also limits the module to one status channel.
void tKMODCartridgeCIDeviceExpert::refuseIfInUse(tWideView name, const tCaseInsensitiveWString& physicalName,
                                                 tStatus2& status) const
{
    const auto refuseIfSame = [&](const tChannel& other) {
        if (other.physicalName() == physicalName)
            report(status, statuses::physicalChannelUsedTwice)
                .item(reportItem::channelName, other.getName())
                .item(reportItem::newChannelName, name)
                .item(reportItem::physicalChannelInUse, physicalName)
                .item(reportItem::deviceGUID, _context.device);
    };
    for (const auto& other : _channels) refuseIfSame(*other);
    for (const auto& other : _statusChannels) refuseIfSame(*other);
}

// The last counter that goes has the task disable the status channel, so the list has to be in order by then.
void tKMODCartridgeCIDeviceExpert::disableChannel(const tCaseInsensitiveWString& name, tStatus2& status)
{
    if (!_isReady(status) || !checkAllocation(name, status)) return;
    // The name belongs to one list or the other. The status channels are searched only if no
    // counter has it.
    if (!takeChannel(_channels, name)) takeChannel(_statusChannels, name);
    _timing->setChannelCounts(_channels.size(), _statusChannels.size(), status);
    // The parent's channel goes last, the reverse of the order in createChannel.
    disableParentChannel(_parent, name, status);
}

// The status channel only gets its slot number. It is not analyzed, because analyzeChannel demands
// a measurement.
void tKMODCartridgeCIDeviceExpert::_analyzeChannels(tStatus2& status)
{
    const auto tellSlot = [&](tChannel& channel) {
        // Slots are counted from 0 inside and from 1 for the user, so index 0 is shown as slot 1.
        setByExpert<uint32_t>(channel, attributes::slotNumber, _context.slotIndex + 1, status);
    };
    for (const auto& channel : _channels) channel->analyzeChannel(status);
    for (const auto& channel : _channels) tellSlot(*channel);
    for (const auto& channel : _statusChannels) tellSlot(*channel);
    // Without counters _compile takes the record back, so there is no ID to show.
    _settingsID.setValueIfChanged(_channels.empty() ? noRuntimePrimitiveID : _counters.getSettingsID(), status);
}

void tKMODCartridgeCIDeviceExpert::_analyzeTiming(tStatus2& status)
{
    _analyzeTimingOfChildren(status);
    _timing->refreshTiming(status);
}

// Turns the channels' settings into committed records. The steps depend on each other: the record
// has to be complete before its commit, and the status channel has to know its sample before the
// counters copy it.
void tKMODCartridgeCIDeviceExpert::_compile(tStatus2& status)
{
    // A status channel alone does not keep the module's settings in place.
    if (_channels.empty()) return withdraw(status);
    tVector<tLineUser> users;
    // Has to run before fillArmStart, because it empties the record that fillArmStart writes into.
    compileCounters(users, status);
    _timing->compileTiming(status);
    // The arm-start trigger comes first in the list, so that errors name it before the counters.
    if (const auto line = _timing->fillArmStart(_counters.settings.configuration, status))
    {
        // The null input marks the entry as the arm-start trigger for the line checks. It is
        // appended and then rotated to the front: counter 0, counter 1, trigger becomes trigger,
        // counter 0, counter 1. If the append fails, the last entry is not the trigger, so nothing
        // is rotated.
        users.append(tLineUser{{nullptr, *line}, _timing->armStartSource()});
        if (checkAllocation(users, status)) std::rotate(users.begin(), users.end() - 1, users.end());
    }
    if (checkAllocation(users, status)) checkSharedLines(users, caps(), status);

    _counters.commit(tUpdateMode::plain, status);
    tChannel* statusChannel = _statusChannels.empty() ? nullptr : _statusChannels.front().get();
    // Runs before the loop over the counters, since each of them copies the status channel's
    // sample. The status channel itself is given no other status channel.
    if (statusChannel) statusChannel->updateInputExpression(nullptr, status);
    for (const auto& channel : _channels) channel->updateInputExpression(statusChannel, status);
    commitBlocks(status);
}

// Adds one block per counter to the record and collects the users of lines for checkSharedLines.
// The timing expert's clock is passed to each counter, so they share one rate.
void tKMODCartridgeCIDeviceExpert::compileCounters(tVector<tLineUser>& users, tStatus2& status)
{
    tCounterConfigurationList& record = _counters.settings.configuration;
    // A task can be compiled again, and the counters of the earlier compile would otherwise stay
    // in the list.
    record = {};
    const bool sharesThreshold = !caps().thresholdPerInput;
    tSharedThreshold threshold;
    // Counters that disagree are refused only when each of them is sound by itself.
    tStatus2 disagreement;
    for (const auto& channel : _channels)
    {
        tCounterSettingsBlock block;
        channel->compileCounterSettings(block, _timing->clock(), status);
        // True for one counter only: with three counters the marks are false, false, true.
        block.words.isLast = channel == _channels.back();
        record.counters.append(block.words);
        if (sharesThreshold) threshold.note(block, *channel, disagreement);
        // A use without an input belongs to no terminal of this counter and is left out.
        for (const tLineUse& use : block.uses)
            if (use.input) users.append(tLineUser{use, use.input->terminal.currentValue, channel->getName()});
    }
    checkAllocation(record.counters, status);
    // Merged after the loop, so that errors of single counters are already in the status when the
    // disagreement is added.
    status.merge(disagreement);
    // Where each input has its own threshold, the field keeps the value it got when the record was
    // emptied.
    if (sharesThreshold) record.sharedThreshold = threshold.withElevenFractionBits();
}

// A module that has lost its counters is free for other tasks.
void tKMODCartridgeCIDeviceExpert::withdraw(tStatus2& status)
{
    // Takes back the counters, the subsystem and the blocks that a compile commits, along with the
    // timing.
    _timing->withdraw(status);
    _counters.uncommit(status);
    _subsystem.uncommit(status);
    _blocks.uncommit(status);
}

// Commits what the module needs besides the counters' record. The miscellaneous settings have to
// be filled in before the blocks are committed. The FIFO has its own commit at the end.
void tKMODCartridgeCIDeviceExpert::commitBlocks(tStatus2& status)
{
    _subsystem.commit(tUpdateMode::plain, status);
    _blocks.loadFirmware(true, status);
    _blocks.setUpInput();
    tKMODCartridgeMiscSettings& misc = _blocks.misc.settings;
    misc.firstMode = 1;
    misc.secondMode = 0;
    misc.simultaneousSampling = 1;
    // The resolution of a counter module is the width of its counters.
    misc.resolutionBits = caps().counterWidth;
    misc.streamMode = 0;
    _blocks.commit(status);

    // A frame holds one sample of each channel, the status channel included. Three counters and a
    // status channel with samples of 8 bytes make 32 bytes.
    _blocks.fifo.settings.frameBytes =
        static_cast<uint16_t>(caps().sampleSize * (_channels.size() + _statusChannels.size()));
    // At most 32 bits are entered here: samples of 8 bytes give min(8, 4) * 8 = 32, and samples of
    // 2 bytes give 16. The frame size above still counts the full sample.
    _blocks.fifo.settings.sampleBits = static_cast<uint8_t>(std::min(caps().sampleSize, 4u) * 8);
    _blocks.fifo.commit(tUpdateMode::plain, status);
}

// Timing is answered by a separate object, which this expert goes on owning. Control operations
// and caps are answered by this object, and any other class gets null without an error.
tObject* tKMODCartridgeCIDeviceExpert::queryExpertInterface(const tClass& wanted, tStatus2& status)
{
    if (status.isError()) return nullptr;
    if (wanted == staticGetClass<iTimingExpert>()) return _timing.get();
    return wanted == staticGetClass<iControlProviderExpert>() || wanted == staticGetClass<iCapsProvider>() ? this
                                                                                                           : nullptr;
}

// On commit the timing expert's operations come before those of the blocks, and on uncommit after
// them, so that what was set up first is taken down last. In other steps only the blocks add
// operations.
void tKMODCartridgeCIDeviceExpert::addControlOperations(tStep step, tControlList& list, tStatus2& status)
{
    if (!_isReady(status)) return;
    if (step == tStep::commit) _timing->addControlOperations(step, list, status);
    _blocks.addControlOperations(step, {.withFIFO = true}, list, status);
    if (step == tStep::uncommit) _timing->addControlOperations(step, list, status);
}

}
}
