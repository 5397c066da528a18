// The expert of one analog-input module in a task. Its digitizer has the channels and its timing expert the clocks; it
// adds the records of the module's digital engine. The expert of the chassis is its parent, and sees it only through
// its interfaces.
#include "kvmior/records/inputSubsystemRecords.h"
#include "kvmior/records/resourceNames.h"
#include "kvmiorlp/moduleCaps.h"
#include "kvmiorlp/tKMODCartridgeCaps.h"
#include "kvmiox/ai/aiAttributeHashes.h"
#include "kvmiox/controlLists.h"
#include "kvmiox/initializerFor/productCapabilityTable.h"
#include "kvmiox/linkedChannels.h"
#include "kvmiox/talsa/ai/tKMODCartridgeAIChannelExpert.h"
#include "kvmiox/talsa/ai/tKMODCartridgeAIDigitizerSubExpert.h"
#include "kvmiox/talsa/ai/tKMODCartridgeAITimingExpert.h"
#include "kvmiox/talsa/tModuleBlocks.h"
#include "kvmiox/talsa/tModuleDeviceExpert.h"

using namespace nKVMRX100;
using namespace nKVEXL200;

namespace nKVMEX100
{
namespace
{

using tChannel = tAIScanlist::tChannel;

// Runs one analog-input module in a task, from its set-up to the records that are committed for
// it. _setUp builds the calibration retriever, the digitizer and the timing expert. createChannel
// and disableChannel then keep three places in step: the digitizer's scanlist, the timing expert's
// channel count and the channels of the parent. The analysis steps arrange channels and clocks,
// and _compile commits the timing first, then the front end, the expression of each channel and
// the module's own blocks. When no channel is left, _compile withdraws all this instead.
constexpr const char* sourceFile = "source\\kvmiox\\talsa\\ai\\tKMODCartridgeAIDeviceExpert";

class tKMODCartridgeAIDeviceExpert final : public iKMODSlowAIDeviceProxy,
                                           public tModuleDeviceExpert,
                                           public tControlProvider
{
public:
    static inline tClassKey<tKMODCartridgeAIDeviceExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        // The interfaces under which a cast by key finds this object. One that is added to the
        // bases has to be named here too if such casts are to find it.
        return castByKey<iKMODSlowAIDeviceProxy, iDeviceExpert, iControlProviderExpert, iCapsProvider>(this, key);
    }

    tKMODCartridgeAIDeviceExpert() : tModuleDeviceExpert(statuses::missingObject) {}

    iChannelExpert* createChannel(const tCaseInsensitiveWString& name, const tPhysicalChannelConfigurationItr&,
                                  tStatus2&) override;
    void disableChannel(const tCaseInsensitiveWString& name, tStatus2&) override;
    tObject* queryExpertInterface(const tClass&, tStatus2&) override;
    void addControlOperations(tStep, tControlList&, tStatus2&) override;

    bool isSlowDevice() const override { return caps().isSlow; }
    void setSlowMode(bool slow, tStatus2& status) override { _digitizer.setSlowMode(slow, status); }
    uint32_t getChannelCount() const override { return static_cast<uint32_t>(_digitizer.scanlist().size()); }
    double computeDataRate(uint32_t all, uint32_t fewest, uint32_t most, tStatus2& status) override
    {
        return _digitizer.computeDataRate(all, fewest, most, status);
    }

private:
    void _setUp(tStatus2&) override;
    void _analyzeChannels(tStatus2&) override;
    void _analyzeTiming(tStatus2&) override;
    void _compile(tStatus2&) override;
    iAttribute* _queryAttribute(uint32_t id, tStatus2& status) override
    {
        // An attribute that isn't available on this module is answered with null, even if the
        // attribute table knows its ID.
        return _isAvailable(id, status) ? _attributes.getAttributePtr(id, status) : nullptr;
    }

    // Dereferences without a check, so its users count on _setUp having found the capabilities.
    const tModuleAICaps& caps() const { return *_context.product->aiCaps.module; }
    void createRetriever(tStatus2&);
    void bindRecords(tStatus2&);
    void withdraw(tStatus2&);
    uint32_t accessoryOf(tWideView physicalChannel, tStatus2&) const;
    void commitBlocks(tStatus2&);
    void commitFIFO(tStatus2&);
    bool _isAvailable(uint32_t id, tStatus2&);
    bool isAnyChannelExcited(bool with2mA, tStatus2&);

    tSettingsManager<tAISubsystemSettings> _subsystem;
    tModuleBlocks _blocks;
    // Lent to the channels as a bare pointer, so it has to outlive the digitizer that holds them.
    std::unique_ptr<iCalibrationDataRetriever> _retriever;
    std::unique_ptr<tKMODCartridgeAITimingExpert> _timing;
    // This comes last, so that it is destroyed while the rest still stands: a channel that goes may have the task
    // disable its companion.
    tKMODCartridgeAIDigitizerSubExpert _digitizer;
};

const tRegistration<tKMODCartridgeAIDeviceExpert> registration{"nKVMEX100::tKMODCartridgeAIDeviceExpert"};
const tAbstractRegistration<iKMODSlowAIDeviceProxy> slowProxy{"nKVMEX100::iKMODSlowAIDeviceProxy"};

void tKMODCartridgeAIDeviceExpert::_setUp(tStatus2& status)
{
    if (!_context.product->aiCaps.module) report(status, statuses::missingObject);
    createRetriever(status);
    if (status.isError()) return;

    _attributes.initialize(_context.task, hashes::tKMODCartridgeAIDeviceExpertAttributeHash{}, status);
    // The attributes must be initialized by now, since the digitizer is handed them here.
    _digitizer.initialize(_context, _attributes, status);
    // The class of the timing expert comes from the module's capabilities, so products can differ
    // in their clocks without a branch here.
    _timing = newInstanceOf<tKMODCartridgeAITimingExpert>(caps().timingExpert, status);
    // Without this check, a timing expert that couldn't be made would be used through a null
    // pointer in the next line.
    if (status.isError()) return;
    _timing->initializeForModule(_context, _digitizer.scanlist(), status);
    bindRecords(status);
    runProductInstaller(tableColumn::aiDevice, *_context.product, _attributes, status);
}

// A module that isn't calibrated gets a retriever that works the constants out from the range. That one needs nothing
// from the store.
void tKMODCartridgeAIDeviceExpert::createRetriever(tStatus2& status)
{
    if (status.isError()) return;
    const tCalibrationCaps* calibration = _context.product->calibrationCaps;
    // Missing calibration capabilities and a missing class name come to the same: the name stays
    // null, which selects the substitute and, further down, its own way of initializing.
    const char* name = calibration ? calibration->retrieverClass : nullptr;
    _retriever =
        newInstanceOf<iCalibrationDataRetriever>(name ? name : "nKVMEX100::tDummyAICalibrationDataRetriever", status);
    if (status.isError()) return;
    // The substitute is given an empty configuration, and a failure of its initialization is
    // ignored, so it can't keep the task from being set up.
    if (!name)
        return withDroppedStatus([&](tStatus2& dropped) { _retriever->initialize({}, _context.product, dropped); });
    _retriever->initialize(_context.configuration, _context.product, status);
}

void tKMODCartridgeAIDeviceExpert::bindRecords(tStatus2& status)
{
    _subsystem.initialize(*_context.task, nKVRTL100::tEnvironmentID::kernelMode(), caps().subsystemSupervisor, status);
    _subsystem.settings.subsystem.assign(_context.device, resourceNames::aiSubsystem, 0, status);
    _subsystem.settings.inputSubsystem.assign(_context.device, resourceNames::inputSubsystem, 0, status);
    _blocks.initialize(_context, status);
    if (status.isError()) return;
    // The blocks are handed on only after they have been initialized without an error, as both
    // experts take the IDs of the module's settings from them.
    _digitizer.setModuleSettingsIDs(_blocks);
    _timing->setModuleSettingsIDs(_blocks);
}

// The parent's channel is made first, because the new one is linked to it. If a later step fails,
// disableChannel takes both back, so a null answer isn't meant to leave a half-made channel
// behind.
iChannelExpert* tKMODCartridgeAIDeviceExpert::createChannel(const tCaseInsensitiveWString& name,
                                                            const tPhysicalChannelConfigurationItr& place,
                                                            tStatus2& status)
{
    if (!_isReady(status)) return nullptr;
    iChannelExpert* parent = createParentChannel(_parent, name, place, status);
    if (status.isError()) return nullptr;

    const tPhysicalChannelConfiguration& configuration = place.getPhysicalChannelConfigurationRef();
    tChannel* channel = _digitizer.createChannelExpert(name, configuration, _retriever.get(), parent, status);
    if (channel && caps().accessoryPerChannel) channel->setAccessory(accessoryOf(configuration.names.front(), status));
    // The count is taken from the scanlist rather than counted up, so it follows the list even
    // when the creation has failed.
    _timing->setChannelCount(getChannelCount(), status);
    if (!status.isError()) return channel;
    // disableChannel begins by testing the status it gets, and the one at hand already holds the
    // error. The clean-up therefore runs with its own.
    withOwnStatus(status, [&](tStatus2& own) { disableChannel(name, own); });
    return nullptr;
}

// Answers the product number of the accessory at the channel's connector, or 0 for none. The number at the end of the
// channel's name is that of its connector, and is read as a binary one.
uint32_t tKMODCartridgeAIDeviceExpert::accessoryOf(tWideView physicalChannel, tStatus2& status) const
{
    // In a name that ends in ai10, this finds the i and leaves the digits 1 and 0 for the loop. A
    // name with nothing but digits is reported as a fault.
    const size_t stemEnd = physicalChannel.units().find_last_not_of(u"0123456789");
    if (stemEnd == tWideView::npos) report(status, statuses::internalFault, sourceFile, 700);
    uint32_t connector = 0;
    for (const char16_t digit : physicalChannel.substr(stemEnd + 1))
    {
        // A digit above 1 ends the number. The digits 1 and 0 give 2 * 1 + 0 = 2, a single 1 gives
        // 1, and a name without digits at its end gives connector 0.
        if (digit > u'1') break;
        connector = 2 * connector + (digit == u'1');
    }

    const nKVDVC100::tDeviceConfiguration& devices = _context.hardware->getDeviceConfiguration();
    tGUID accessory, coldJunction;
    devices.getConnectedAccessoryForDeviceConnector(_context.device, connector, accessory, coldJunction, status);
    // The channel's checkAccessoryRules also takes 0 for no accessory, so the two must keep to the
    // same value.
    return accessory.isNull() ? 0 : devices.getProductNumber(accessory, status);
}

// Goes the opposite way from createChannel: the digitizer's channel is removed before the
// parent's, to which it is linked.
void tKMODCartridgeAIDeviceExpert::disableChannel(const tCaseInsensitiveWString& name, tStatus2& status)
{
    if (!_isReady(status) || !checkAllocation(name, status)) return;
    _digitizer.removeChannelExpert(name);
    _timing->setChannelCount(getChannelCount(), status);
    disableParentChannel(_parent, name, status);
}

void tKMODCartridgeAIDeviceExpert::_analyzeChannels(tStatus2& status)
{
    // The constants are read here, and not when the task is made, since the module may have been calibrated in between.
    _retriever->load(status);
    _digitizer.arrangeChannels(status);
}

void tKMODCartridgeAIDeviceExpert::_analyzeTiming(tStatus2& status)
{
    _analyzeTimingOfChildren(status);
    // Comes before the analysis, so that this can't rest on a verification made for earlier
    // settings.
    _timing->forgetLastVerification(status);
    _timing->analyzeTiming(status);
}

// Each step builds on those before it. The rate, the choice of timer and the gain are all read
// after the timing expert has been committed, so moving that commit down would feed the front end
// and the expressions with values that aren't settled.
void tKMODCartridgeAIDeviceExpert::_compile(tStatus2& status)
{
    if (getChannelCount() == 0) return withdraw(status);
    _timing->commit(status);
    const double rate = desiredValueOfAttribute<double>(*_timing, attributes::sampleClockRate, status);
    _digitizer.commitScanningFrontEnd(_timing->usesCartridgeTimer(), rate, status);
    const double gain = _timing->sampleClock().getInputGain();
    // calibrate multiplies the gain into each channel's second coefficient, so the gain has to be
    // final before the expressions are built.
    _digitizer.scanlist().forEach(status, [&](tChannel& channel) { channel.commitInputExpression(gain, status); });
    // The clock can only now tell the delay of each channel, which depends on its range and filter.
    _timing->sampleClock().completeCommit(status);
    commitBlocks(status);
    commitFIFO(status);
}

// A module that has lost its channels is free for other tasks.
void tKMODCartridgeAIDeviceExpert::withdraw(tStatus2& status)
{
    // The counterpart of _compile. A record that is newly committed there needs to be withdrawn
    // here too, or it would stay behind when the last channel goes.
    _timing->withdraw(status);
    _digitizer.withdrawScanningFrontEnd(status);
    _subsystem.uncommit(status);
    _blocks.uncommit(status);
}

// Fills in the settings of the blocks completely before _blocks.commit is called. The sizes of the
// FIFO are left to commitFIFO, as they depend on the channels.
void tKMODCartridgeAIDeviceExpert::commitBlocks(tStatus2& status)
{
    _subsystem.commit(tUpdateMode::plain, status);
    _blocks.loadFirmware(true, status);
    _blocks.setUpInput();
    tKMODCartridgeMiscSettings& misc = _blocks.misc.settings;
    // Exactly one of the two modes is on: the first for a mode word of 0, the second for any
    // other.
    misc.firstMode = caps().modeWord == 0;
    misc.secondMode = caps().modeWord != 0;
    misc.simultaneousSampling = _context.product->moduleCaps->functionType == moduleFunction::simultaneousInput;
    misc.resolutionBits = caps().resolution;
    misc.streamMode = 2;
    _blocks.commit(status);
}

// Derives the frame from the sample sizes of the channels. Samples of 32, 16 and 64 bits make a
// frame of 4 + 2 + 8 = 14 bytes, while the sample width is 32, because the width is limited to 32
// bits and the byte count isn't.
void tKMODCartridgeAIDeviceExpert::commitFIFO(tStatus2& status)
{
    uint32_t scanBytes = 0, widestBits = 0;
    _digitizer.scanlist().forEach(status, [&](tChannel& channel) {
        const uint32_t bits = valueOfAttribute<uint32_t>(channel, attributes::aiRawSampleSize, status);
        // The division drops a remainder, so sample sizes are taken to be whole bytes.
        scanBytes += bits / 8;
        widestBits = std::max(widestBits, std::min(bits, 32u));
    });
    // A size that couldn't be read would falsify both sums, so nothing is committed after an
    // error.
    if (status.isError()) return;
    // The frame size is narrowed to 16 bits, so the samples of one scan have to stay below 65536
    // bytes.
    _blocks.fifo.settings.frameBytes = static_cast<uint16_t>(scanBytes);
    _blocks.fifo.settings.sampleBits = static_cast<uint8_t>(widestBits);
    _blocks.fifo.commit(tUpdateMode::plain, status);
}

// The timing expert is an object of its own and is answered in place of this one. An interface
// that neither of them serves gives null, without an error.
tObject* tKMODCartridgeAIDeviceExpert::queryExpertInterface(const tClass& wanted, tStatus2& status)
{
    if (status.isError()) return nullptr;
    if (wanted == staticGetClass<iTimingExpert>()) return _timing.get();
    const bool isOwn = wanted == staticGetClass<iControlProviderExpert>() ||
                       wanted == staticGetClass<iCapsProvider>() || wanted == staticGetClass<iKMODSlowAIDeviceProxy>();
    return isOwn ? this : nullptr;
}

// Besides its front end's ID, the module has only the lists of faulty channels.
bool tKMODCartridgeAIDeviceExpert::_isAvailable(uint32_t id, tStatus2& status)
{
    if (id == attributes::frontEndSettingsID) return true;
    // A status must be in the product's list in any case. With accessories per channel,
    // aiStatus4Channels also needs a channel fed with 2 mA, and any other listed status a channel
    // fed with something else.
    if (!caps().channelStatuses.contains(id)) return false;
    // What an accessory's sensor is fed with decides which of its faults can be told.
    return !caps().accessoryPerChannel || isAnyChannelExcited(id == attributes::aiStatus4Channels, status);
}

// Whether any channel feeds its sensor with 2 mA, or otherwise with anything but that.
bool tKMODCartridgeAIDeviceExpert::isAnyChannelExcited(bool with2mA, tStatus2& status)
{
    return std::ranges::any_of(_digitizer.scanlist(), [&](const auto& channel) {
        const double excitation = valueOfAttribute<double>(*channel, attributes::excitationValue, status);
        // An excitation of 0 counts for neither case. The comparison is exact: 0.002 answers the
        // question for 2 mA, and 0.004 only the other one.
        return excitation != 0 && (excitation == 0.002) == with2mA;
    });
}

void tKMODCartridgeAIDeviceExpert::addControlOperations(tStep step, tControlList& list, tStatus2& status)
{
    if (!_isReady(status)) return;
    // The timing expert's operations go ahead of the blocks' at the commit and behind them at
    // every other step, so just one of the two timing calls runs.
    if (step == tStep::commit) _timing->addControlOperations(step, list, status);
    _blocks.addControlOperations(step, {.withFIFO = true}, list, status);
    if (step != tStep::commit) _timing->addControlOperations(step, list, status);
}

}
}
