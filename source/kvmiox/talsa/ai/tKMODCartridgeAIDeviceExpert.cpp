// The expert of one analog-input module in a task. Its digitizer has the channels and its timing expert the clocks; it
// adds the records of the module's digital engine. The expert of the chassis is its parent, and sees it only through
// its interfaces.
#include "kvkiwano/statusGuards.h"
#include "kvmior/records/inputSubsystemRecords.h"
#include "kvmior/records/resourceNames.h"
#include "kvmiox/ai/aiAttributeHashes.h"
#include "kvmiox/initializerFor/productCapabilityTable.h"
#include "kvmiox/talsa/ai/tKMODCartridgeAIChannelExpert.h"
#include "kvmiox/talsa/ai/tKMODCartridgeAIDigitizerSubExpert.h"
#include "kvmiox/talsa/ai/tKMODCartridgeAITimingExpert.h"
#include "kvmiox/talsa/tModuleBlocks.h"

using namespace nKVMRX100;
using namespace nKVEXL200;

namespace nKVMEX100
{
namespace
{

using tChannel = tAIScanlist::tChannel;

constexpr const char* sourceFile = "source\\kvmiox\\talsa\\ai\\tKMODCartridgeAIDeviceExpert";

class tKMODCartridgeAIDeviceExpert final : public iKMODSlowAIDeviceProxy,
                                           public iDeviceExpert,
                                           public iControlProviderExpert,
                                           public iCapsProvider
{
public:
    static inline tClassKey<tKMODCartridgeAIDeviceExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<iKMODSlowAIDeviceProxy, iDeviceExpert, iControlProviderExpert, iCapsProvider>(this, key);
    }

    void initialize(iTaskFacade&, nKVDVC100::IcfsObjectEZPtr configuration, tStatus2&) override;
    void setParentExpert(iDeviceExpert&, tStatus2&) override;
    void addChildExpert(iDeviceExpert&, tStatus2&) override;
    iChannelExpert* createChannel(const tCaseInsensitiveWString& name, const tPhysicalChannelConfigurationItr&,
                                  tStatus2&) override;
    void disableChannel(const tCaseInsensitiveWString& name, tStatus2&) override;
    void exportDeviceAttributes(iObjectWriter& out, tStatus2& status) override
    {
        _attributes.exportUserDesiredValues(out, status);
    }
    void analyzeChannels(tStatus2&) override;
    void analyzeTiming(tStatus2&) override;
    void compile(tStatus2&) override;

    tObject* queryExpertInterface(const tClass&, tStatus2&) override;
    iAttribute* queryDeviceAttributePtr(uint32_t, const tCaseInsensitiveWString&, tStatus2&) override
    {
        return nullptr;
    }
    iAttribute* queryDeviceAttributePtr(uint32_t id, tStatus2&) override;

    void addCommitControlOperations(tControlList&, tStatus2&) override;
    void addStartControlOperations(tControlList&, tStatus2&) override;
    void addStopControlOperations(tControlList&, tStatus2&) override;
    void addUncommitControlOperations(tControlList&, tStatus2&) override;

    const tProductDescriptor* getProductDescriptor(tStatus2&) override { return _context.product; }
    const tConnectorCaps* getCapabilityRecord(tStatus2&) override;

    bool isSlowDevice() const override { return caps().slowWord == 0; }
    void setSlowMode(bool slow, tStatus2& status) override { _digitizer.setSlowMode(slow, status); }
    uint32_t getChannelCount() const override { return static_cast<uint32_t>(_digitizer.scanlist().size()); }
    double computeDataRate(uint32_t all, uint32_t fewest, uint32_t most, tStatus2& status) override
    {
        return _digitizer.computeDataRate(all, fewest, most, status);
    }

private:
    const tModuleAICaps& caps() const { return *_context.product->aiCaps.module; }
    // False, with an error, unless initialize has succeeded.
    bool isReady(tStatus2&) const;
    void createRetriever(tStatus2&);
    void bindRecords(tStatus2&);
    uint32_t accessoryOf(tWideView physicalChannel, tStatus2&) const;
    void commitBlocks(tStatus2&);
    void commitFIFO(tStatus2&);
    bool grants(uint32_t id, tStatus2&);
    bool isAnyChannelExcited(bool with2mA, tStatus2&);

    tExpertContext _context;
    bool _isInitialized = false;
    iDeviceExpert* _parent = nullptr;
    tVector<iDeviceExpert*> _children;
    tMIOAttributeMap _attributes;
    tSettingsManager<tAISubsystemSettings> _subsystem;
    tModuleBlocks _blocks;
    std::unique_ptr<iCalibrationDataRetriever> _retriever;
    std::unique_ptr<tKMODCartridgeAITimingExpert> _timing;
    // Goes first: a channel that goes may still have the task disable its companion.
    tKMODCartridgeAIDigitizerSubExpert _digitizer;
};

using tExpert = tKMODCartridgeAIDeviceExpert;

const tRegistration<tExpert> registration{"nKVMEX100::tKMODCartridgeAIDeviceExpert"};
const tAbstractRegistration<iKMODSlowAIDeviceProxy> slowProxy{"nKVMEX100::iKMODSlowAIDeviceProxy"};

void tExpert::initialize(iTaskFacade& task, nKVDVC100::IcfsObjectEZPtr configuration, tStatus2& status)
{
    if (status.isError()) return;
    const tDeviceIdentifierStatusAppender guard(_context.device, status);
    _context.openModule(task, std::move(configuration), status);
    if (!status.isError() && !_context.product->aiCaps.module) report(status, statuses::missingObject);
    createRetriever(status);
    if (status.isError()) return;

    _attributes.initialize(&task, hashes::tKMODCartridgeAIDeviceExpertAttributeHash{}, status);
    _digitizer.initialize(_context, _attributes, status);
    _timing = newInstanceOf<tKMODCartridgeAITimingExpert>(caps().timingExpert, status);
    if (status.isError()) return;
    _timing->initializeForModule(_context, _digitizer.scanlist(), status);
    bindRecords(status);
    runProductInstaller(tableColumn::aiDevice, *_context.product, _attributes, status);
    _isInitialized = !status.isError();
}

bool tExpert::isReady(tStatus2& status) const
{
    if (!_isInitialized) report(status, statuses::missingObject);
    return !status.isError();
}

void tExpert::createRetriever(tStatus2& status)
{
    if (status.isError()) return;
    const tCalibrationCaps* calibration = _context.product->calibrationCaps;
    const char* name = calibration ? calibration->retrieverClass : nullptr;
    _retriever =
        newInstanceOf<iCalibrationDataRetriever>(name ? name : "nKVMEX100::tDummyAICalibrationDataRetriever", status);
    if (status.isError()) return;
    if (!name)
        return withDroppedStatus([&](tStatus2& dropped) { _retriever->initialize({}, _context.product, dropped); });
    _retriever->initialize(_context.configuration, _context.product, status);
    _retriever->load(status);
}

void tExpert::bindRecords(tStatus2& status)
{
    _subsystem.initialize(*_context.task, nKVRTL100::tEnvironmentID::kernelMode(), caps().subsystemSupervisor, status);
    _subsystem.settings.subsystem.assign(_context.device, resourceNames::aiSubsystem, 0, status);
    _subsystem.settings.inputSubsystem.assign(_context.device, resourceNames::inputSubsystem, 0, status);
    _blocks.initialize(_context, status);
    if (status.isError()) return;
    _digitizer.setModuleSettingsIDs(_blocks);
    _timing->setModuleSettingsIDs(_blocks);
}

void tExpert::setParentExpert(iDeviceExpert& parent, tStatus2& status)
{
    if (!isReady(status)) return;
    _parent = &parent;
    _timing->setParent(
        castTo<iTimingExpert>(parent.queryExpertInterface(staticGetClass<iTimingExpert>(), status), status));
}

void tExpert::addChildExpert(iDeviceExpert& child, tStatus2& status)
{
    if (!status.isError() && !_children.tryAppend(&child)) report(status, statuses::outOfMemory);
}

iChannelExpert* tExpert::createChannel(const tCaseInsensitiveWString& name,
                                       const tPhysicalChannelConfigurationItr& place, tStatus2& status)
{
    if (!isReady(status)) return nullptr;
    iChannelExpert* parent =
        _parent ? _parent->createChannel(name, place.getParentPhysicalChannelConfigurationItr(), status) : nullptr;
    if (status.isError()) return nullptr;

    const tPhysicalChannelConfiguration& configuration = place.getPhysicalChannelConfigurationRef();
    tChannel* channel = _digitizer.createChannelExpert(name, configuration, _retriever.get(), parent, status);
    if (channel && caps().kind == moduleKind::withAccessories)
        channel->setAccessory(accessoryOf(configuration.names.front(), status));
    _timing->setChannelCount(getChannelCount(), status);
    if (!status.isError()) return channel;
    withOwnStatus(status, [&](tStatus2& own) { disableChannel(name, own); });
    return nullptr;
}

// 0 for none. The number at the end of the channel's name is that of its connector, and is read as a binary one.
uint32_t tExpert::accessoryOf(tWideView physicalChannel, tStatus2& status) const
{
    const size_t stemEnd = physicalChannel.units().find_last_not_of(u"0123456789");
    if (stemEnd == tWideView::npos) report(status, statuses::internalFault, sourceFile, 700);
    uint32_t connector = 0;
    for (const char16_t digit : physicalChannel.substr(stemEnd + 1))
    {
        if (digit > u'1') break;
        connector = 2 * connector + (digit == u'1');
    }

    const nKVDVC100::tDeviceConfiguration& devices = _context.hardware->getDeviceConfiguration();
    tGUID accessory, coldJunction;
    devices.getConnectedAccessoryForDeviceConnector(_context.device, connector, accessory, coldJunction, status);
    return accessory.isNull() ? 0 : devices.getProductNumber(accessory, status);
}

void tExpert::disableChannel(const tCaseInsensitiveWString& name, tStatus2& status)
{
    if (!isReady(status) || !checkAllocation(name, status)) return;
    _digitizer.removeChannelExpert(name);
    _timing->setChannelCount(getChannelCount(), status);
    if (_parent) withOwnStatus(status, [&](tStatus2& own) { _parent->disableChannel(name, own); });
}

void tExpert::analyzeChannels(tStatus2& status)
{
    if (!isReady(status)) return;
    const tDeviceIdentifierStatusAppender guard(_context.device, status);
    _digitizer.arrangeChannels(status);
    _timing->sampleClock().beginVerification(status);
}

void tExpert::analyzeTiming(tStatus2& status)
{
    if (!isReady(status)) return;
    const tDeviceIdentifierStatusAppender guard(_context.device, status);
    for (iDeviceExpert* child : _children) child->analyzeTiming(status);
    _timing->analyzeTiming(status);
}

void tExpert::compile(tStatus2& status)
{
    if (!isReady(status) || getChannelCount() == 0) return;
    const tDeviceIdentifierStatusAppender guard(_context.device, status);
    _timing->commit(status);
    const double rate = desiredValueOfAttribute<double>(*_timing, attributes::sampleClockRate, status);
    _digitizer.commitScanningFrontEnd(_timing->usesCartridgeTimer(), rate, status);
    const double gain = _timing->sampleClock().getInputGain();
    _digitizer.scanlist().forEach(status, [&](tChannel& channel) { channel.commitInputExpression(gain, status); });
    _timing->sampleClock().completeCommit(status);
    commitBlocks(status);
    commitFIFO(status);
}

void tExpert::commitBlocks(tStatus2& status)
{
    _subsystem.commit(0, status);
    _blocks.loadFirmware(true, status);
    _blocks.setUpInput();
    tKMODCartridgeMiscSettings& misc = _blocks.misc.settings;
    misc.firstMode = caps().modeWord == 0;
    misc.secondMode = caps().modeWord != 0;
    misc.simultaneousSampling = _context.product->moduleCaps->functionType == moduleFunction::simultaneousInput;
    misc.resolutionBits = caps().resolution;
    misc.streamMode = 2;
    _blocks.commit(status);
}

void tExpert::commitFIFO(tStatus2& status)
{
    uint32_t scanBytes = 0, widestBits = 0;
    _digitizer.scanlist().forEach(status, [&](tChannel& channel) {
        const uint32_t bits = valueOfAttribute<uint32_t>(channel, attributes::aiRawSampleSize, status);
        scanBytes += bits / 8;
        widestBits = std::max(widestBits, std::min(bits, 32u));
    });
    if (status.isError()) return;
    _blocks.fifo.settings.frameBytes = static_cast<uint16_t>(scanBytes);
    _blocks.fifo.settings.sampleBits = static_cast<uint8_t>(widestBits);
    _blocks.fifo.commit(0, status);
}

tObject* tExpert::queryExpertInterface(const tClass& wanted, tStatus2& status)
{
    if (status.isError()) return nullptr;
    if (wanted == staticGetClass<iTimingExpert>()) return _timing.get();
    const bool isOwn = wanted == staticGetClass<iControlProviderExpert>() ||
                       wanted == staticGetClass<iCapsProvider>() || wanted == staticGetClass<iKMODSlowAIDeviceProxy>();
    return isOwn ? this : nullptr;
}

iAttribute* tExpert::queryDeviceAttributePtr(uint32_t id, tStatus2& status)
{
    return _isInitialized && grants(id, status) ? _attributes.getAttributePtr(id, status) : nullptr;
}

// Which faults a module can tell of its channels.
bool tExpert::grants(uint32_t id, tStatus2& status)
{
    using namespace attributes;
    const tModuleAICaps& ai = caps();
    const bool dependsOnExcitation = ai.kind == moduleKind::withAccessories;
    switch (id)
    {
    case aiStatus2Channels: return dependsOnExcitation && isAnyChannelExcited(false, status);
    case aiStatus3Channels: return _context.product->timebaseCaps->singleReference;
    case aiStatus4Channels:
        return ai.isOfKind({13, 18, 24}) || (dependsOnExcitation && isAnyChannelExcited(true, status));
    case aiStatus5Channels: return ai.isOfKind({6, 13, 18, 24, 26});
    case aiStatus6Channels: return ai.multiplexerExtended && ai.timingKindWord == 5;
    case aiStatus7Channels:
    case aiStatus8Channels: return ai.isOfKind({moduleKind::withThresholds});
    case aiStatus1Channels:
    case aiStatus9Channels:
    case aiStatus10Channels: return ai.extendedTiming && ai.timingKindWord == 5;
    case aiStatus11Channels:
    case aiStatus12Channels: return ai.isOfKind({8, 12, 16});
    default: return true;
    }
}

// With 2 mA, or else with anything but that.
bool tExpert::isAnyChannelExcited(bool with2mA, tStatus2& status)
{
    return std::ranges::any_of(_digitizer.scanlist(), [&](const auto& channel) {
        const double excitation = valueOfAttribute<double>(*channel, attributes::excitationValue, status);
        return excitation != 0 && (excitation == 0.002) == with2mA;
    });
}

const tConnectorCaps* tExpert::getCapabilityRecord(tStatus2& status)
{
    if (!isReady(status)) return nullptr;
    const auto& connector = _context.product->moduleCaps->connector;
    return connector ? &*connector : nullptr;
}

void tExpert::addCommitControlOperations(tControlList& list, tStatus2& status)
{
    if (!isReady(status)) return;
    _timing->addControlOperations(tPhase::commit, list, status);
    _blocks.addInputOperations(tPhase::commit, list, status);
}

void tExpert::addStartControlOperations(tControlList& list, tStatus2& status)
{
    if (!isReady(status)) return;
    _blocks.addInputOperations(tPhase::start, list, status);
    _timing->addControlOperations(tPhase::start, list, status);
}

void tExpert::addStopControlOperations(tControlList& list, tStatus2& status)
{
    if (isReady(status)) _blocks.addInputOperations(tPhase::stop, list, status);
}

void tExpert::addUncommitControlOperations(tControlList& list, tStatus2& status)
{
    if (!isReady(status)) return;
    _blocks.addInputOperations(tPhase::uncommit, list, status);
    _timing->addControlOperations(tPhase::uncommit, list, status);
}

}
}
