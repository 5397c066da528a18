// The expert of one analog-output module in a task. It has the channels and a timing expert of the module's family, and
// fills the records of the converters and of the module's digital engine. The expert of the chassis is its parent.
#include "kvaqxfu/physicalChannels.h"
#include "kvfwku/parameterBlocks.h"
#include "kvkiwano/codeOf.h"
#include "kvmior/records/moduleBlocks.h"
#include "kvmior/records/resourceNames.h"
#include "kvmiox/controlLists.h"
#include "kvmiox/initializerFor/productCapabilityTable.h"
#include "kvmiox/linkedChannels.h"
#include "kvmiox/tBaseKFPX_AO_DSACalibrationDataRetriever.h"
#include "kvmiox/talsa/ao/aoAttributeHashes.h"
#include "kvmiox/talsa/ao/tKMODCartridgeAOChannelExpert.h"
#include "kvmiox/talsa/ao/tKMODCartridgeAO_DSATimingExpert.h"
#include "kvmiox/talsa/tModuleBlocks.h"
#include "kvmiox/talsa/tModuleDeviceExpert.h"

using namespace nKVMRX100;
using namespace nKVEXL200;

namespace nKVMEX100
{
namespace
{

using tChannel = tKMODCartridgeAOChannelExpert;
namespace routeMode = ::outputRouteMode;

// The question that each list of channels with a status asks the running module.
constexpr std::pair<uint32_t, uint32_t> statusQueries[] = {
    {attributes::outputStatus1Channels, controls::primitive::readOutputStatus1},
    {attributes::outputStatus2Channels, controls::primitive::readOutputStatus2},
    {attributes::outputStatus3Channels, controls::primitive::readOutputStatus3},
    {attributes::outputStatus4Channels, controls::primitive::readOutputStatus4}};

// The timing expert made in _setUp is used by each later step without a check for null, so a
// failed _setUp must keep the others from running. _compile turns the channels into records and
// takes _routeMode from them, and addControlOperations then reads that mode. Status lists go
// another way: reading one ends in retrieve, which asks the module at that moment.
class tKMODCartridgeAODeviceExpert final : public iKMODCartridgeAODeviceExpert,
                                           public tModuleDeviceExpert,
                                           public tControlProvider,
                                           private iAttributeRetrievalStrategy
{
public:
    static inline tClassKey<tKMODCartridgeAODeviceExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<iKMODCartridgeAODeviceExpert, iControlProviderExpert>(this, key);
    }

    tKMODCartridgeAODeviceExpert() : tModuleDeviceExpert(statuses::missingObject) {}

    iChannelExpert* createChannel(const tCaseInsensitiveWString& name, const tPhysicalChannelConfigurationItr&,
                                  tStatus2&) override;
    void disableChannel(const tCaseInsensitiveWString& name, tStatus2&) override;
    tObject* queryExpertInterface(const tClass&, tStatus2&) override;
    void addControlOperations(tStep, tControlList&, tStatus2&) override;

    const tExpertContext& getContext() const override { return _context; }
    // commitStream works out the FIFO's frame from this width, so it has to arrive before a
    // streamed task is compiled. After an earlier error the former width stays.
    void setSampleWidth(uint32_t bits, tStatus2& status) override
    {
        if (!status.isError()) _sampleBits = bits;
    }

private:
    void _setUp(tStatus2&) override;
    void _analyzeChannels(tStatus2&) override;
    void _analyzeTiming(tStatus2&) override;
    void _compile(tStatus2&) override;
    void retrieve(iAttribute&, tStatus2&) override;

    const tModuleAOCaps& caps() const { return *_context.product->aoCaps.module; }
    // This holds for the action bit as well as for streaming. Before the first _compile the mode
    // is none, so the answer is false.
    bool isTimed() const { return _routeMode != routeMode::none; }
    // The number of an output, which no other channel of the task may have.
    uint32_t freeIndexOf(const tCaseInsensitiveWString& physicalName, tWideView name, tStatus2&) const;
    void loadRetriever(tStatus2&);
    void withdraw(tStatus2&);
    void commitConverters(tStatus2&);
    void commitBlocks(tStatus2&);
    // Hands over the order of the channels in a scan, and the FIFO that takes the scans.
    void commitStream(tStatus2&);
    void describeDeltaSigmaChannels(tStatus2&);

    tTextListAttribute _status1{attributes::outputStatus1Channels};
    tTextListAttribute _status2{attributes::outputStatus2Channels};
    tTextListAttribute _status3{attributes::outputStatus3Channels};
    tTextListAttribute _status4{attributes::outputStatus4Channels};

    // The ID of this record is also what each channel gets in createChannel and what retrieve
    // addresses its queries to.
    tSettingsManager<tAORefactorDACSettings> _converters;
    tModuleBlocks _blocks;
    tSettingsManager<tKMODCartridgeAOScanlistSettings> _scanList;
    uint32_t _routeMode = routeMode::none;
    uint32_t _sampleBits = 0;

    // Reads the calibration constants. It is made with the first channel.
    std::unique_ptr<iCalibrationDataRetriever> _retriever;
    std::unique_ptr<tKMODCartridgeAOTimingExpert> _timing;
    // The timing expert keeps a pointer to this very vector and so sees channels come and go
    // without being told. The order of its elements is the order of the scan.
    tKMODCartridgeAOTimingExpert::tChannels _channels;
};

const tRegistration<tKMODCartridgeAODeviceExpert> registration{"nKVMEX100::tKMODCartridgeAODeviceExpert"};

void tKMODCartridgeAODeviceExpert::_setUp(tStatus2& status)
{
    // caps() and loadRetriever dereference these two pointers without a test of their own, so a
    // product that lacks either must fail here.
    if (!_context.product->aoCaps.module || !_context.product->calibrationCaps) report(status, statuses::missingObject);
    if (status.isError()) return;
    // The product's table names the class, so the same code gets a plain, a multifunction or a
    // delta-sigma timing expert.
    _timing = newInstanceOf<tKMODCartridgeAOTimingExpert>(caps().timingExpert, status);
    if (status.isError()) return;
    _timing->initialize(_context, _channels, status);

    const auto driverSide = nKVRTL100::tEnvironmentID::kernelMode();
    _converters.initialize(*_context.task, driverSide, caps().dacSupervisor, status);
    _blocks.initialize(_context, status);
    _scanList.initialize(*_context.task, driverSide, caps().scanListSupervisor, status);

    const auto statusLists = listOf(&_status1, &_status2, &_status3, &_status4);
    _attributes.initialize(_context.task, hashes::tKMODCartridgeAODeviceExpertAttributeHash{}, status);
    _attributes.addAttributes(statusLists, status);
    runProductInstaller(tableColumn::aoDevice, *_context.product, _attributes, status);
    // From here on, reading one of the four lists calls retrieve instead of giving a stored value.
    for (iAttribute* list : statusLists) list->retrieval = this;
}

// Finds the output in the product's table and compares its index with those of the channels kept
// so far; the new channel isn't among them yet. The caller must look at the status and not at the
// result: 0 is returned for an unknown name, but it can be a real index too.
uint32_t tKMODCartridgeAODeviceExpert::freeIndexOf(const tCaseInsensitiveWString& physicalName, tWideView name,
                                                   tStatus2& status) const
{
    const tChannelCaps* output = findAOChannelCaps(*_context.product->channelCaps, physicalName, status);
    if (!output)
    {
        report(status, statuses::physicalChannelNotFound)
            .item(reportItem::deviceGUID, _context.device)
            .item(reportItem::physicalChannelName, physicalName);
        return 0;
    }
    const auto index = static_cast<uint32_t>(output->index);
    // Indexes are compared, not channel names, because two channels with different names may still
    // mean one output. If "a" is on the output with index 1, a channel "b" on the same output also
    // gets index 1 and is refused.
    for (const auto& channel : _channels)
        if (channel->getIndex() == index)
            report(status, statuses::aoChannelUsedTwice)
                .item(reportItem::physicalChannelName, channel->getName())
                .item(reportItem::otherChannelName, name)
                .item(reportItem::deviceGUID, _context.device);
    return index;
}

void tKMODCartridgeAODeviceExpert::loadRetriever(tStatus2& status)
{
    // The constants belong to the module, so its channels share one retriever.
    if (_retriever) return;
    auto retriever =
        newInstanceOf<iCalibrationDataRetriever>(_context.product->calibrationCaps->retrieverClass, status);
    if (status.isError()) return;
    retriever->initialize(_context.configuration, _context.product, status);
    retriever->load(status);
    // The retriever is kept only once it has loaded. After a failure the member stays null, and
    // the next channel that is created tries again.
    if (!status.isError()) _retriever = std::move(retriever);
}

// The output is looked up before the chassis makes its channel of the same name, and the module's
// own channel comes last because it is set up with that parent.
iChannelExpert* tKMODCartridgeAODeviceExpert::createChannel(const tCaseInsensitiveWString& name,
                                                            const tPhysicalChannelConfigurationItr& place,
                                                            tStatus2& status)
{
    if (!_isReady(status)) return nullptr;
    const tCaseInsensitiveWString& physicalName = place.getPhysicalChannelConfigurationRef().names.front();
    const uint32_t index = freeIndexOf(physicalName, name, status);
    iChannelExpert* parent = createParentChannel(_parent, name, place, status);
    if (status.isError()) return nullptr;

    loadRetriever(status);
    // A channel is made only when loadRetriever has succeeded, which is what allows _retriever to
    // be dereferenced in the call of setUp.
    std::unique_ptr<tChannel> channel = status.isError() ? nullptr : takeNew(new tChannel, status);
    if (channel)
        channel->setUp(_context, parent, name, physicalName, index, *_retriever, _converters.getSettingsID(), status);
    // This is reached with a null channel too, when the retriever or the memory has failed. By
    // then the parent already has its channel of this name, so the call can't be skipped by an
    // early return.
    return keepChannel(_channels, std::move(channel), _parent, name, status);
}

void tKMODCartridgeAODeviceExpert::disableChannel(const tCaseInsensitiveWString& name, tStatus2& status)
{
    if (!checkAllocation(name, status)) return;
    // The channel is out of the list before the parent is told, but "leaving" keeps it alive until
    // the parent has finished. If no channel was taken, the parent isn't asked at all. When the
    // last one goes, the next _compile takes the path through withdraw.
    if (const auto leaving = takeChannel(_channels, name)) _parent->disableChannel(name, status);
}

void tKMODCartridgeAODeviceExpert::_analyzeChannels(tStatus2& status)
{
    // The module may have been calibrated since its first channel was made.
    if (_retriever) _retriever->load(status);
    for (const auto& channel : _channels)
    {
        channel->analyzeOutputRange(status);
        // Slots are counted from 0 inside and from 1 in the attribute, so slotIndex 0 gives slot
        // number 1.
        setByExpert<uint32_t>(*channel, attributes::slotNumber, _context.slotIndex + 1, status);
    }
}

void tKMODCartridgeAODeviceExpert::_analyzeTiming(tStatus2& status)
{
    if (_channels.empty()) return;
    _timing->verifyTiming(status);
    // The chassis needs the formats of the samples before it compiles. The rate doesn't matter to them.
    constexpr double anyRate = 100;
    const auto syncRole = valueOfAttribute<int32_t>(*_timing, attributes::syncRole, status);
    for (const auto& channel : _channels)
    {
        // The returned record is dropped; the call is made for what it settles in the channel, on
        // which buildOutputScaling then works. commitConverters repeats both calls, in the same
        // order, with the real rate.
        channel->getDACSettings(anyRate, syncRole, status);
        channel->buildOutputScaling(status);
    }
    _analyzeTimingOfChildren(status);
}

// The order matters. The mode must be known before the blocks and the stream are filled, and the
// delta-sigma channels must be described before configureRoutes, which commits the controller's
// record that holds them.
void tKMODCartridgeAODeviceExpert::_compile(tStatus2& status)
{
    if (_channels.empty()) return withdraw(status);
    // The first channel speaks for all of them. The cast to unsigned lets the one comparison below
    // catch negative values too: -1 becomes 4294967295, which is above actionBit.
    _routeMode = static_cast<uint32_t>(valueOfAttribute<int32_t>(*_channels.front(), attributes::aoRouteMode, status));
    commitConverters(status);
    if (_routeMode > routeMode::actionBit) report(status, statuses::internalFault);
    commitBlocks(status);
    commitStream(status);
    if (caps().soundAndVibration) describeDeltaSigmaChannels(status);
    // This also hands over the records of routes that the chassis has lent, so it comes when nothing is added to them
    // any more.
    _timing->configureRoutes(_routeMode, status);
}

// A module that has lost its channels is free for other tasks.
void tKMODCartridgeAODeviceExpert::withdraw(tStatus2& status)
{
    _timing->withdraw(status);
    _converters.uncommit(status);
    _scanList.uncommit(status);
    _blocks.uncommit(status);
}

void tKMODCartridgeAODeviceExpert::commitConverters(tStatus2& status)
{
    const auto syncRole = valueOfAttribute<int32_t>(*_timing, attributes::syncRole, status);
    // This is the rate that the timing expert has settled on, which can differ from the one that
    // was asked for.
    const auto rate = valueOfAttribute<double>(*_timing, attributes::sampleClockRate, status);
    tAORefactorDACSettings& record = _converters.settings;
    tVector<tAORefactorDACSettings::tChannelRecord> converters;
    // The list is built apart from the record and moved in only when each channel has succeeded,
    // so a failed compilation leaves the record's former channels in place.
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
    _converters.commit(status);
}

void tKMODCartridgeAODeviceExpert::commitBlocks(tStatus2& status)
{
    // Exactly one kind of output must be present. With voltage only, true is compared with false
    // and passes; with both kinds or with neither, the two sides are equal and the module is
    // refused.
    if (caps().voltageOutput == caps().currentOutput.has_value()) report(status, statuses::notSupported);
    if (status.isError()) return;
    const bool isStreamed = _routeMode == routeMode::streamed;
    fillOutputModes(_blocks.misc.settings, *_context.product, isStreamed);
    _blocks.loadFirmware(isTimed(), status);
    // The link needs the number of channels only when samples are streamed: four channels give 4
    // then, but 0 with the action bit. The settings have to be complete before the commit below,
    // which hands over the blocks together.
    if (!_blocks.usesSPI())
        fillOutputLink(_blocks.hsi.settings, *_context.product, isTimed(), isStreamed ? _channels.size() : 0);
    _blocks.commit(status);
}

void tKMODCartridgeAODeviceExpert::commitStream(tStatus2& status)
{
    if (status.isError()) return;
    tKMODCartridgeAOScanlistSettings& list = _scanList.settings;
    // The record lives on between compilations, so without this a second one would append the same
    // outputs again.
    list.scanList.clear();
    for (const auto& channel : _channels) list.scanList.append(outputAddress(_context.slotIndex, channel->getIndex()));
    list.resource.assign(_context.device, resourceNames::aoScanlist, 0, status);
    list.interfaceID = _blocks.link().getSettingsID();
    list.usesSPI = _blocks.usesSPI();
    list.checkStatus(status);
    // The scan list serves both timed modes, whereas the FIFO below is for streaming only. Each is
    // uncommitted when its mode doesn't apply, so that nothing remains of an earlier compilation.
    isTimed() ? _scanList.commit(tUpdateMode::plain, status) : _scanList.uncommit(status);

    if (_routeMode != routeMode::streamed) return _blocks.fifo.uncommit(status);
    tKMODCartridgeFIFOSettings& fifo = _blocks.fifo.settings;
    fifo.isOutput = 1;
    fifo.interfaceKind = fifoInterface::parallel;
    // One frame holds a sample of each channel: 16 bits and four channels give 2 * 4 = 8 bytes.
    // The width has to be a multiple of 8, since the division drops any remainder.
    fifo.frameBytes = static_cast<uint16_t>(_sampleBits / 8 * _channels.size());
    fifo.sampleBits = static_cast<uint8_t>(_sampleBits);
    _blocks.fifo.commit(status);
}

// Products with sound-and-vibration capabilities must name the delta-sigma classes for both the
// timing expert and the retriever. The casts check that, and both pointers are used only if the
// status is still good.
void tKMODCartridgeAODeviceExpert::describeDeltaSigmaChannels(tStatus2& status)
{
    auto* timing = castTo<tKMODCartridgeAO_DSATimingExpert>(_timing.get(), status);
    const auto* retriever = castTo<tBaseKFPX_AO_DSACalibrationDataRetriever>(_retriever.get(), status);
    if (!status.isError()) timing->describeChannels(*retriever, _blocks.misc.getSettingsID(), status);
}

// An unknown interface gives null without an error, so the caller has to test the pointer. The
// objects stay the property of this expert.
tObject* tKMODCartridgeAODeviceExpert::queryExpertInterface(const tClass& wanted, tStatus2& status)
{
    if (status.isError()) return nullptr;
    if (wanted == staticGetClass<iTimingExpert>()) return _timing.get();
    return wanted == staticGetClass<iControlProviderExpert>() ? this : nullptr;
}

// The module answers with a bit for each of its outputs.
void tKMODCartridgeAODeviceExpert::retrieve(iAttribute& attribute, tStatus2& status)
{
    if (caps().runtimeQueries && !_context.task->isRuntimeAvailable(status))
        report(status, statuses::taskNotInHardware);
    // An attribute that isn't in the table gives 0, so 0 can't serve as the code of a query.
    const uint32_t query = codeOf(statusQueries, attribute.getID(), 0);
    if (query == 0) report(status, statuses::internalFault);
    if (status.isError()) return;

    uint8_t bytes[sizeof(uint32_t)] = {};
    nKVRTL100::tFixedSizeControlParameterBlock answer(bytes, sizeof bytes, status);
    _context.task->queryControlOperation({_converters.getSettingsID(), query}, nullptr, &answer, status);
    const uint32_t mask = answer.readU32(status);
    tVector<tCaseInsensitiveWString> names;
    // The remainder keeps the shift below 32, where it is defined. A mask of 5 has bits 0 and 2
    // set, so the channels with index 0 and 2 are listed; outputs that the task doesn't use are
    // passed over.
    for (const auto& channel : _channels)
        if (mask >> channel->getIndex() % 32 & 1) names.append(channel->getName());
    auto* list = castTo<tTextListAttribute>(&attribute, status);
    if (checkAllocation(names, status)) list->setValueIfChanged(names, status);
}

// Committing runs from the converters, the FIFO and the scan list through the blocks to the
// timing, and uncommitting goes back from the timing to the converters. For other steps only the
// blocks add something.
void tKMODCartridgeAODeviceExpert::addControlOperations(tStep step, tControlList& list, tStatus2& status)
{
    if (!_isReady(status)) return;
    if (step == tStep::commit)
        addOperations(list, {{_converters, step}, {_blocks.fifo, step}, {_scanList, step}}, status);
    if (step == tStep::uncommit) _timing->addControlOperations(step, list, status);
    _blocks.addControlOperations(step, {.inBatch = isTimed()}, list, status);
    if (step == tStep::commit) _timing->addControlOperations(step, list, status);
    if (step == tStep::uncommit) addOperation(list, _converters, step, status);
}

}
}
