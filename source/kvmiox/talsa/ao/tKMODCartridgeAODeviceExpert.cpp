// The expert of one analog-output module in a task. It has the channels and a timing expert of the module's family, and
// fills the records of the converters and of the module's digital engine. The expert of the chassis is its parent.
#include "kvaqxfu/physicalChannels.h"
#include "kvfwku/parameterBlocks.h"
#include "kvkiwano/codeOf.h"
#include "kvkiwano/statusGuards.h"
#include "kvmior/records/moduleBlocks.h"
#include "kvmior/records/resourceNames.h"
#include "kvmiox/initializerFor/productCapabilityTable.h"
#include "kvmiox/tBaseKFPX_AO_DSACalibrationDataRetriever.h"
#include "kvmiox/talsa/ao/aoAttributeHashes.h"
#include "kvmiox/talsa/ao/tKMODCartridgeAOChannelExpert.h"
#include "kvmiox/talsa/ao/tKMODCartridgeAO_DSATimingExpert.h"
#include "kvmiox/talsa/tModuleBlocks.h"

using namespace nKVMRX100;
using namespace nKVEXL200;

namespace nKVMEX100
{
namespace
{

using tChannel = tKMODCartridgeAOChannelExpert;
namespace routeMode = ::outputRouteMode;

constexpr const char* sourceFile = "source\\kvmiox\\talsa\\ao\\tKMODCartridgeAODeviceExpert";

constexpr std::pair<uint32_t, uint32_t> statusQueries[] = {
    {attributes::outputStatus1Channels, controls::primitive::readOutputStatus1},
    {attributes::outputStatus2Channels, controls::primitive::readOutputStatus2},
    {attributes::outputStatus3Channels, controls::primitive::readOutputStatus3},
    {attributes::outputStatus4Channels, controls::primitive::readOutputStatus4}};

class tKMODCartridgeAODeviceExpert final : public iKMODCartridgeAODeviceExpert,
                                           public iControlProviderExpert,
                                           private iAttributeRetrievalStrategy
{
public:
    static inline tClassKey<tKMODCartridgeAODeviceExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<iKMODCartridgeAODeviceExpert, iControlProviderExpert>(this, key);
    }

    void initialize(iTaskFacade&, nKVDVC100::IcfsObjectEZPtr configuration, tStatus2&) override;
    void setParentExpert(iDeviceExpert& parent, tStatus2& status) override
    {
        if (!status.isError()) _parent = &parent;
    }
    void addChildExpert(iDeviceExpert& child, tStatus2& status) override
    {
        if (!status.isError() && !_children.tryAppend(&child)) report(status, statuses::outOfMemory, sourceFile);
    }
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
    iAttribute* queryDeviceAttributePtr(uint32_t id, tStatus2& status) override
    {
        return _attributes.getAttributePtr(id, status);
    }

    void addCommitControlOperations(tControlList&, tStatus2&) override;
    void addStartControlOperations(tControlList& list, tStatus2& status) override
    {
        addOperation(list, _blocks.fifo, controls::supervisor::prepareStart, status);
    }
    void addStopControlOperations(tControlList& list, tStatus2& status) override
    {
        addOperation(list, _blocks.fifo, controls::supervisor::finishStop, status);
    }
    void addUncommitControlOperations(tControlList&, tStatus2&) override;

    const tExpertContext& getContext() const override { return _context; }
    void setSampleWidth(uint32_t bits, tStatus2& status) override
    {
        if (!status.isError()) _sampleBits = bits;
    }

private:
    void retrieve(iAttribute&, tStatus2&) override;

    const tModuleAOCaps& caps() const { return *_context.product->aoCaps.module; }
    bool isTimed() const { return _routeMode != routeMode::none; }
    // False, with an error, unless initialize has succeeded.
    bool isReady(tStatus2&) const;
    uint32_t freeIndexOf(const tCaseInsensitiveWString& physicalName, tWideView name, tStatus2&) const;
    void loadRetriever(tStatus2&);
    void commitConverters(tStatus2&);
    void commitBlocks(tStatus2&);
    void setUpHighSpeedLink();
    void commitStream(tStatus2&);
    void describeDeltaSigmaChannels(tStatus2&);

    tExpertContext _context;
    bool _isInitialized = false;
    iDeviceExpert* _parent = nullptr;
    tVector<iDeviceExpert*> _children;
    tMIOAttributeMap _attributes;
    tTextListAttribute _status1{attributes::outputStatus1Channels};
    tTextListAttribute _status2{attributes::outputStatus2Channels};
    tTextListAttribute _status3{attributes::outputStatus3Channels};
    tTextListAttribute _status4{attributes::outputStatus4Channels};

    tSettingsManager<tAORefactorDACSettings> _converters;
    tModuleBlocks _blocks;
    tSettingsManager<tKMODCartridgeAOScanlistSettings> _scanList;
    uint32_t _routeMode = routeMode::none;
    uint32_t _sampleBits = 0;

    std::unique_ptr<iCalibrationDataRetriever> _retriever; // from the first channel on
    std::unique_ptr<tKMODCartridgeAOTimingExpert> _timing;
    tKMODCartridgeAOTimingExpert::tChannels _channels;
};

using tExpert = tKMODCartridgeAODeviceExpert;

const tRegistration<tExpert> registration{"nKVMEX100::tKMODCartridgeAODeviceExpert"};

void tExpert::initialize(iTaskFacade& task, nKVDVC100::IcfsObjectEZPtr configuration, tStatus2& status)
{
    if (status.isError()) return;
    const tDeviceIdentifierStatusAppender guard(_context.device, status);
    _context.openModule(task, std::move(configuration), status);
    if (!status.isError() && (!_context.product->aoCaps.module || !_context.product->calibrationCaps))
        report(status, statuses::missingObject, sourceFile);
    if (status.isError()) return;
    _timing = newInstanceOf<tKMODCartridgeAOTimingExpert>(caps().timingExpert, status);
    if (status.isError()) return;
    _timing->initialize(_context, _channels, status);

    const auto driverSide = nKVRTL100::tEnvironmentID::kernelMode();
    _converters.initialize(task, driverSide, caps().dacSupervisor, status);
    _blocks.initialize(_context, status);
    _scanList.initialize(task, driverSide, caps().scanListSupervisor, status);

    const auto statusLists = listOf(&_status1, &_status2, &_status3, &_status4);
    _attributes.initialize(&task, hashes::tKMODCartridgeAODeviceExpertAttributeHash{}, status);
    _attributes.addAttributes(statusLists, status);
    runProductInstaller(tableColumn::aoDevice, *_context.product, _attributes, status);
    for (iAttribute* list : statusLists) list->retrieval = this;
    _isInitialized = !status.isError();
}

bool tExpert::isReady(tStatus2& status) const
{
    if (!_isInitialized) report(status, statuses::missingObject, sourceFile);
    return !status.isError();
}

uint32_t tExpert::freeIndexOf(const tCaseInsensitiveWString& physicalName, tWideView name, tStatus2& status) const
{
    const tChannelCaps* output = findAOChannelCaps(*_context.product->channelCaps, physicalName, status);
    if (!output)
    {
        report(status, statuses::physicalChannelNotFound, sourceFile)
            .item(reportItem::deviceGUID, _context.device)
            .item(reportItem::physicalChannelName, physicalName);
        return 0;
    }
    const auto index = static_cast<uint32_t>(output->index);
    for (const auto& channel : _channels)
        if (channel->getIndex() == index)
            report(status, statuses::aoChannelUsedTwice, sourceFile)
                .item(reportItem::physicalChannelName, channel->getName())
                .item(reportItem::otherChannelName, name)
                .item(reportItem::deviceGUID, _context.device);
    return index;
}

void tExpert::loadRetriever(tStatus2& status)
{
    if (_retriever) return;
    auto retriever =
        newInstanceOf<iCalibrationDataRetriever>(_context.product->calibrationCaps->retrieverClass, status);
    if (status.isError()) return;
    retriever->initialize(_context.configuration, _context.product, status);
    retriever->load(status);
    if (!status.isError()) _retriever = std::move(retriever);
}

iChannelExpert* tExpert::createChannel(const tCaseInsensitiveWString& name,
                                       const tPhysicalChannelConfigurationItr& place, tStatus2& status)
{
    if (!isReady(status)) return nullptr;
    const tCaseInsensitiveWString& physicalName = place.getPhysicalChannelConfigurationRef().names.front();
    const uint32_t index = freeIndexOf(physicalName, name, status);
    if (status.isError()) return nullptr;
    iChannelExpert* parent =
        _parent ? _parent->createChannel(name, place.getParentPhysicalChannelConfigurationItr(), status) : nullptr;
    if (status.isError()) return nullptr;

    loadRetriever(status);
    std::unique_ptr<tChannel> channel = status.isError() ? nullptr : takeNew(new tChannel, status);
    if (channel)
        channel->setUp(_context, parent, name, physicalName, index, *_retriever, _converters.getSettingsID(), status);
    if (!status.isError() && !_channels.tryAppend(std::move(channel)))
        report(status, statuses::outOfMemory, sourceFile);
    if (status.isError())
    {
        if (parent) withOwnStatus(status, [&](tStatus2& own) { _parent->disableChannel(name, own); });
        return nullptr;
    }
    parent->setChildChannelExpert(_channels.back().get());
    return _channels.back().get();
}

void tExpert::disableChannel(const tCaseInsensitiveWString& name, tStatus2& status)
{
    if (!checkAllocation(name, status)) return;
    const auto found = std::ranges::find(_channels, name, &tChannel::getName);
    if (found == _channels.end()) return;
    // The name may be the channel's own.
    const std::unique_ptr<tChannel> channel = std::move(*found);
    _channels.erase(found);
    channel->getParent()->setChildChannelExpert(nullptr);
    _parent->disableChannel(name, status);
}

void tExpert::analyzeChannels(tStatus2& status)
{
    if (!isReady(status)) return;
    const tDeviceIdentifierStatusAppender guard(_context.device, status);
    for (const auto& channel : _channels)
    {
        channel->analyzeOutputRange(status);
        setByExpert<uint32_t>(*channel, attributes::slotNumber, _context.slotIndex + 1, status);
    }
}

void tExpert::analyzeTiming(tStatus2& status)
{
    if (!isReady(status)) return;
    const tDeviceIdentifierStatusAppender guard(_context.device, status);
    _timing->verifyTiming(status);
    // The chassis needs the formats of the samples before it compiles. The rate doesn't matter to them.
    constexpr double anyRate = 100;
    const auto syncRole = valueOfAttribute<int32_t>(*_timing, attributes::syncRole, status);
    for (const auto& channel : _channels)
    {
        channel->getDACSettings(anyRate, syncRole, status);
        channel->buildOutputScaling(status);
    }
    for (iDeviceExpert* child : _children) child->analyzeTiming(status);
}

void tExpert::compile(tStatus2& status)
{
    if (!isReady(status) || _channels.empty()) return;
    const tDeviceIdentifierStatusAppender guard(_context.device, status);
    _routeMode = static_cast<uint32_t>(valueOfAttribute<int32_t>(*_channels.front(), attributes::aoRouteMode, status));
    commitConverters(status);
    if (_routeMode > routeMode::actionBit) report(status, statuses::internalFault, sourceFile);
    commitBlocks(status);
    commitStream(status);
    if (caps().soundAndVibration) describeDeltaSigmaChannels(status);
    _timing->configureRoutes(_routeMode, status);
}

void tExpert::commitConverters(tStatus2& status)
{
    const auto syncRole = valueOfAttribute<int32_t>(*_timing, attributes::syncRole, status);
    const auto rate = valueOfAttribute<double>(*_timing, attributes::sampleClockRate, status);
    tAORefactorDACSettings& record = _converters.settings;
    tVector<tAORefactorDACSettings::tChannelRecord> converters;
    for (const auto& channel : _channels)
    {
        converters.append(channel->getDACSettings(rate, syncRole, status));
        channel->buildOutputScaling(status);
    }
    // The record would never forget a lack of memory.
    if (nKVRTL100::anyFieldLacksMemory(converters)) report(status, statuses::outOfMemory);
    if (status.isError()) return;
    record.channels = std::move(converters);
    _blocks.enterIDs(record);
    record.usesSPI = _blocks.usesSPI();
    _converters.commit(1, status);
}

void tExpert::commitBlocks(tStatus2& status)
{
    if (caps().voltageOutput == caps().currentOutput.has_value()) report(status, statuses::notSupported, sourceFile);
    if (status.isError()) return;
    fillOutputModes(_blocks.misc.settings, *_context.product, _routeMode == routeMode::streamed);
    _blocks.loadFirmware(isTimed(), status);
    if (!_blocks.usesSPI()) setUpHighSpeedLink();
    _blocks.commit(status);
}

void tExpert::setUpHighSpeedLink()
{
    const tKMODCartridgeCaps& module = *_context.product->moduleCaps;
    const auto& words = *module.hsi;
    const bool isStreamed = _routeMode == routeMode::streamed;
    auto& link = _blocks.hsi.settings.link;
    link.isOutput = 1;
    link.output = {.hardwareTimed = isTimed(),
                   .parameter1 = static_cast<int32_t>(words[1]),
                   .firstMode = 2,
                   .secondMode = 3,
                   .parameter3 = static_cast<int32_t>(words[3]),
                   .parameter2 = words[2],
                   .oneChannelPerFrame = !isStreamed,
                   .frameBits = caps().resolution * static_cast<uint32_t>(isStreamed ? _channels.size() : 1),
                   .clockDivisor = module.spi[0] / 2 - 1};
}

void tExpert::commitStream(tStatus2& status)
{
    if (status.isError()) return;
    tKMODCartridgeAOScanlistSettings& list = _scanList.settings;
    list.scanList.clear();
    for (const auto& channel : _channels) list.scanList.append(outputAddress(_context.slotIndex, channel->getIndex()));
    list.resource.assign(_context.device, resourceNames::aoScanlist, 0, status);
    list.interfaceID = _blocks.link().getSettingsID();
    list.usesSPI = _blocks.usesSPI();
    list.checkStatus(status);
    isTimed() ? _scanList.commit(0, status) : _scanList.uncommit(status);

    if (_routeMode != routeMode::streamed) return _blocks.fifo.uncommit(status);
    tKMODCartridgeFIFOSettings& fifo = _blocks.fifo.settings;
    fifo.isOutput = 1;
    fifo.interfaceKind = fifoInterface::parallel;
    fifo.frameBytes = static_cast<uint16_t>(_sampleBits / 8 * _channels.size());
    fifo.sampleBits = static_cast<uint8_t>(_sampleBits);
    _blocks.fifo.commit(1, status);
}

void tExpert::describeDeltaSigmaChannels(tStatus2& status)
{
    auto* timing = castTo<tKMODCartridgeAO_DSATimingExpert>(_timing.get(), status);
    const auto* retriever = castTo<tBaseKFPX_AO_DSACalibrationDataRetriever>(_retriever.get(), status);
    if (!status.isError()) timing->describeChannels(*retriever, _blocks.misc.getSettingsID(), status);
}

tObject* tExpert::queryExpertInterface(const tClass& wanted, tStatus2& status)
{
    if (status.isError()) return nullptr;
    if (wanted == staticGetClass<iTimingExpert>()) return _timing.get();
    return wanted == staticGetClass<iControlProviderExpert>() ? this : nullptr;
}

// The module answers with a bit for each channel.
void tExpert::retrieve(iAttribute& attribute, tStatus2& status)
{
    if (caps().runtimeQueries && !_context.task->isRuntimeAvailable(status))
        report(status, statuses::taskNotInHardware, sourceFile);
    const uint32_t query = codeOf(statusQueries, attribute.getID(), 0);
    if (query == 0) report(status, statuses::internalFault, sourceFile);
    if (status.isError()) return;

    uint8_t bytes[sizeof(uint32_t)] = {};
    nKVRTL100::tFixedSizeControlParameterBlock answer(bytes, sizeof bytes, status);
    _context.task->queryControlOperation({_converters.getSettingsID(), query}, nullptr, &answer, status);
    const uint32_t mask = answer.readU32(status);
    tVector<tCaseInsensitiveWString> names;
    for (const auto& channel : _channels)
        if (mask >> channel->getIndex() % 32 & 1) names.append(channel->getName());
    auto* list = castTo<tTextListAttribute>(&attribute, status);
    if (checkAllocation(names, status)) list->setValueIfChanged(names, status);
}

void tExpert::addCommitControlOperations(tControlList& list, tStatus2& status)
{
    using namespace controls::primitive;
    constexpr uint32_t up = controls::supervisor::commit;
    if (!isReady(status)) return;
    addOperations(list,
                  {{_converters, up},
                   {_blocks.fifo, up},
                   {_scanList, up},
                   {_blocks.batch, beginBatch, isTimed()},
                   {_blocks.misc, up},
                   {_blocks.link(), up},
                   {_blocks.processor, up},
                   {_blocks.batch, endBatch, isTimed()}},
                  status);
    _timing->addCommitControlOperations(list, status);
}

void tExpert::addUncommitControlOperations(tControlList& list, tStatus2& status)
{
    using namespace controls::primitive;
    constexpr uint32_t down = controls::supervisor::uncommit;
    if (!isReady(status)) return;
    _timing->addUncommitControlOperations(list, status);
    addOperations(list,
                  {{_blocks.batch, beginBatch, isTimed()},
                   {_blocks.processor, down},
                   {_blocks.link(), down},
                   {_blocks.misc, down},
                   {_blocks.batch, endBatch, isTimed()},
                   {_converters, down}},
                  status);
}

}
}
