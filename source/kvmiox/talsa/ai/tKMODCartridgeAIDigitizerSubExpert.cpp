/*
 * Owns the channels of one analog-input module in a scanlist and builds the module's front-end
 * record from them. Channels are created and removed by name, then arranged, which settles sample
 * width, slot number and scan order. The data rate is worked out next and leaves behind the idle
 * ticks that the commit writes into the record, so with the cartridge timer the rate has to be
 * computed before the commit. The context stored by initialize is used by nearly all later steps.
 * Reading a status list attribute asks the front end for one word per channel and turns the words
 * into channel names.
 */
#include "kvmiox/talsa/ai/tKMODCartridgeAIDigitizerSubExpert.h"

#include "kvfwku/parameterBlocks.h"
#include "kvkiwano/numbers.h"
#include "kvmior/records/resourceNames.h"
#include "kvmiorlp/tIdlePacing.h"
#include "kvmiorlp/tKMODCartridgeCaps.h"
#include "kvmiox/capabilityRecords.h"
#include "kvmiox/tExpertContext.h"
#include "kvmiox/talsa/ai/tKMODCartridgeAIChannelExpert.h"
#include "kvmiox/talsa/tModuleBlocks.h"

using namespace nKVMRX100;
using nKVEXL200::tPhysicalChannelConfiguration;

namespace nKVMEX100
{
namespace
{

using tChannel = tAIScanlist::tChannel;

constexpr const char* sourceFile = "source\\kvmiox\\talsa\\ai\\tKMODCartridgeAIDigitizerSubExpert";

// A list of faulty channels, and the command that asks the front end for it.
struct tStatusList
{
    uint32_t attributeID;
    uint32_t operation;
    // Not 0 means that the list can't be read while the task doesn't hold the hardware. It is the line of that error.
    uint32_t lineWithoutHardware = 0;
};

namespace id = attributes;
namespace ask = controls::primitive;

// The position of a row matters: attribute i in _statusLists is built from row i, and retrieve
// writes its answer back by the same index. The number of rows must equal statusListCount, or the
// constructor doesn't compile.
constexpr tStatusList statusLists[] = {
    {id::aiStatus1Channels, ask::readAIStatus1, 1010}, {id::aiStatus2Channels, ask::readAIStatus2},
    {id::aiStatus3Channels, ask::readAIStatus3},       {id::aiStatus4Channels, ask::readAIStatus4},
    {id::aiStatus5Channels, ask::readAIStatus5},       {id::aiStatus6Channels, ask::readAIStatus6, 874},
    {id::aiStatus7Channels, ask::readAIStatus7},       {id::aiStatus8Channels, ask::readAIStatus8},
    {id::aiStatus9Channels, ask::readAIStatus9, 984},  {id::aiStatus10Channels, ask::readAIStatus10, 1036},
    {id::aiStatus11Channels, ask::readAIStatus11},     {id::aiStatus12Channels, ask::readAIStatus12}};

// The index pack expands to one attribute per row, so the array is built in a single step and each
// attribute gets its ID at construction.
template <size_t... row> std::array<tTextListAttribute, sizeof...(row)> statusAttributes(std::index_sequence<row...>)
{
    return {tTextListAttribute(statusLists[row].attributeID)...};
}

const tCaseInsensitiveWString& physicalChannelOf(tChannel& channel)
{
    return channel.getTerminalSubExpert().getChannelName();
}

}

tKMODCartridgeAIDigitizerSubExpert::tKMODCartridgeAIDigitizerSubExpert()
    : _frontEndID(id::frontEndSettingsID),
      _statusLists(statusAttributes(std::make_index_sequence<std::size(statusLists)>()))
{}

// After an error on entry _context stays null, so the methods that dereference it may only run
// once this has succeeded.
void tKMODCartridgeAIDigitizerSubExpert::initialize(const tExpertContext& context, tMIOAttributeMap& deviceAttributes,
                                                    tStatus2& status)
{
    if (status.isError()) return;
    _context = &context;
    _frontEnd.initialize(*context.task, nKVRTL100::tEnvironmentID::kernelMode(),
                         context.product->aiCaps.module->frontEndSupervisor, status);
    _frontEnd.settings.module.resource.assign(context.device, resourceNames::aiScanningFrontEnd, 0, status);
    deviceAttributes.addAttribute(_frontEndID, status);
    for (tTextListAttribute& list : _statusLists)
    {
        // The list keeps a pointer to this object and reads its value through retrieve. The object
        // must therefore stay at its address, which is one reason why copying is deleted.
        list.retrieval = this;
        deviceAttributes.addAttribute(list, status);
    }
}

void tKMODCartridgeAIDigitizerSubExpert::setModuleSettingsIDs(const tModuleBlocks& blocks)
{
    blocks.enterIDs(_frontEnd.settings.module);
}

// Changes only the record in memory. The setting goes out with the next commitScanningFrontEnd.
void tKMODCartridgeAIDigitizerSubExpert::setSlowMode(bool slow, tStatus2& status)
{
    if (!status.isError()) _frontEnd.settings.frontEnd.slowMode = slow;
}

// The scanlist owns the new channel and the caller gets a borrowed pointer, which is valid until
// the channel is removed. Any failure gives null and leaves the scanlist without the new channel.
tChannel* tKMODCartridgeAIDigitizerSubExpert::createChannelExpert(const tCaseInsensitiveWString& name,
                                                                  const tPhysicalChannelConfiguration& configuration,
                                                                  iCalibrationDataRetriever* retriever,
                                                                  nKVEXL200::iChannelExpert* parent, tStatus2& status)
{
    // rejectDuplicatePhysicalChannel reads the first name, which an empty list doesn't have.
    if (configuration.names.empty()) report(status, statuses::internalFault);
    if (!checkAllocation(name, status)) return nullptr;
    rejectDuplicatePhysicalChannel(name, configuration, status);
    if (status.isError()) return nullptr;

    // Until the scanlist takes it over, owned holds the channel, so a failed setUp destroys it on
    // return. The raw pointer is kept because owned is empty after the move.
    std::unique_ptr<tChannel> owned = takeNew(new tChannel, status);
    tChannel* channel = owned.get();
    if (channel) channel->setUp(*_context, parent, name, configuration, retriever, _frontEnd.getSettingsID(), status);
    if (!status.isError() && !_scanlist.channels.tryAppend(std::move(owned))) report(status, statuses::outOfMemory);
    if (status.isError()) return nullptr;
    // The parent learns of its child last, when nothing can fail any more. Otherwise it could be
    // left pointing to a destroyed channel.
    if (parent) parent->setChildChannelExpert(channel);
    return channel;
}

// Compares only the first physical name of the configuration with the channels already in the
// scanlist. The new channel isn't among them yet, so it can't clash with itself.
void tKMODCartridgeAIDigitizerSubExpert::rejectDuplicatePhysicalChannel(
    const tCaseInsensitiveWString& name, const tPhysicalChannelConfiguration& configuration, tStatus2& status) const
{
    const tCaseInsensitiveWString& physical = configuration.names.front();
    for (const auto& other : _scanlist)
        if (physicalChannelOf(*other) == physical)
            report(status, statuses::physicalChannelUsedTwice, sourceFile, 372)
                .item(reportItem::channelName, other->getName())
                .item(reportItem::newChannelName, name)
                .item(reportItem::physicalChannelInUse, physical)
                .item(reportItem::deviceGUID, configuration.component);
}

// A name that isn't in the scanlist is ignored.
void tKMODCartridgeAIDigitizerSubExpert::removeChannelExpert(const tCaseInsensitiveWString& name)
{
    const auto found = std::ranges::find_if(_scanlist, [&](const auto& channel) { return channel->getName() == name; });
    if (found == _scanlist.end()) return;
    // The channel leaves the scanlist but lives until the end of this method, so its parent can
    // still be reached and told to drop its pointer before the channel is destroyed.
    const std::unique_ptr<tChannel> channel = _scanlist.take(static_cast<size_t>(found - _scanlist.begin()));
    if (channel->getParent()) channel->getParent()->setChildChannelExpert(nullptr);
}

void tKMODCartridgeAIDigitizerSubExpert::arrangeChannels(tStatus2& status)
{
    _scanlist.forEach(status, [&](tChannel& channel) { channel.setADCDataWidthAttribute(status); });
    _scanlist.forEach(status, [&](tChannel& channel) {
        // Slots are counted from 1 for the user and from 0 in the context, so slotIndex 0 becomes
        // slot number 1.
        setByExpert<uint32_t>(channel, id::slotNumber, _context->slotIndex + 1, status);
    });
    // Without channels there is no front end to run, and the attribute says so with
    // noRuntimePrimitiveID.
    _frontEndID.setValueIfChanged(_scanlist.empty() ? noRuntimePrimitiveID : _frontEnd.getSettingsID(), status);
    moveGroundReferenceFirst(status);
}

// Puts the ground reference first that auto-zeroing has added. One that the user has asked for stays where it is.
void tKMODCartridgeAIDigitizerSubExpert::moveGroundReferenceFirst(tStatus2& status)
{
    auto& channels = _scanlist.channels;
    const auto ground = std::ranges::find_if(channels, [&](const auto& channel) {
        return channel->getTerminalSubExpert().measuresGround() &&
               valueOfAttribute<uint32_t>(*channel, id::takesPartInChannelChecks, status) == 0;
    });
    // Rotating keeps the order of the others: a, b, ground, c becomes ground, a, b, c. After an
    // error the search may have stopped at the wrong channel, so nothing is moved.
    if (ground != channels.end() && !status.isError()) std::rotate(channels.begin(), ground, ground + 1);
}

double tKMODCartridgeAIDigitizerSubExpert::computeDataRate(uint32_t all, uint32_t fewest, uint32_t most,
                                                           tStatus2& status)
{
    if (status.isError()) return 0;
    const auto& hsi = _context->product->moduleCaps->hsi;
    const tIdleTimingCaps* caps = _context->product->aiCaps.module->idleTiming;
    // An answer of 0 without an error means that the module has no such rate to offer or that
    // there are no channels to count. It also keeps the division by all below from dividing by 0.
    if (!hsi || !caps || _scanlist.empty() || all == 0 || fewest == 0 || most == 0) return 0;

    const double asked = desiredValueOfAttribute<double>(_scanlist.front(), id::aiDataRate, status);
    if ((*hsi)[1] > 3) report(status, statuses::unknownValue, sourceFile, 710);
    // The stored value counts from 0, so 0 to 3 stand for 1 to 4. Larger values are reported
    // above.
    const tIdlePacing pacing{*caps, (*hsi)[1] + 1, static_cast<uint32_t>(_scanlist.size())};
    // The user sets one rate for the task. The module has to send as much of it as it has of the channels.
    const double share = static_cast<double>(pacing.channels) / all * asked;
    // With 4 of the task's 16 channels here and 1000 asked, share is 4 / 16 * 1000 = 250. The cast
    // to double keeps 4 / 16 from being cut to 0.
    if (!pacing.reaches(share))
    {
        // The error quotes the rate that the user asked for, not this module's share, so the
        // limits have to be given for the whole task as well.
        const tLimits allowed = pacing.ratesOfChassis(all, fewest, most);
        report(status, statuses::valueOutOfRange, sourceFile, 1124)
            .continuousRangeError(id::aiDataRate, asked, allowed.low, allowed.high);
    }
    if (status.isError()) return 0;
    // fillConverter writes these ticks into the record later. They are whole numbers, so the rate
    // returned is the one they really give and can differ from share.
    _idleTicks = pacing.idleTicksFor(share);
    return pacing.rateWith(_idleTicks);
}

void tKMODCartridgeAIDigitizerSubExpert::commitScanningFrontEnd(bool usesCartridgeTimer, double sampleRate,
                                                                tStatus2& status)
{
    // fillConverter reads the first channel, so an empty scanlist must end here.
    if (status.isError() || _scanlist.empty()) return;
    fillChannels(sampleRate, status);
    fillConverter(usesCartridgeTimer, status);
    _frontEnd.commit(tUpdateMode::plain, status);
}

void tKMODCartridgeAIDigitizerSubExpert::fillChannels(double sampleRate, tStatus2& status)
{
    auto& frontEnd = _frontEnd.settings.frontEnd;
    frontEnd.channels.clear();
    // Clearing before resizing gives each channel a fresh record, so nothing from an earlier
    // commit lingers. Record i belongs to channel i in scan order.
    frontEnd.channels.resize(_scanlist.size());
    if (!checkAllocation(frontEnd.channels, status)) return;
    tScanlistContext shared{.scanlist = {_scanlist.begin(), _scanlist.end()}};
    for (size_t i = 0; i < frontEnd.channels.size() && !status.isError(); ++i)
        _scanlist.channels[i]->fillFrontEndRecord(shared, frontEnd.channels[i], frontEnd.power, sampleRate, status);
}

void tKMODCartridgeAIDigitizerSubExpert::fillConverter(bool usesCartridgeTimer, tStatus2& status)
{
    using namespace values::calibrationStepKind;
    const tProductDescriptor& product = *_context->product;
    const tModuleAICaps& caps = *product.aiCaps.module;
    auto& frontEnd = _frontEnd.settings.frontEnd;
    // Without the cartridge timer the least idle time replaces whatever computeDataRate stored. On
    // a module without idle timing neither place sets the ticks, and they stay 0.
    if (!usesCartridgeTimer && caps.idleTiming) _idleTicks = caps.idleTiming->idleTicks.least;
    frontEnd.idleTicks = _idleTicks;

    // The first channel speaks for the whole module here; the steps of the others aren't looked
    // at.
    const int32_t step = valueOfAttribute<int32_t>(_scanlist.front(), id::calibrationStepKind, status);
    if (product.powerCaps) frontEnd.power.isCalibrating = step == outputStep || step == measurementStep;
    frontEnd.conversionFlag =
        step != frequencyResponseConstant1 && step != frequencyResponseConstant2 && step != frequencyResponseConstant3;

    // Rounded up so that the time is never shorter than the converter needs. One tick at 3 MHz is
    // 333.3 ns and becomes 334.
    frontEnd.conversionNanoseconds =
        ceilToInteger(caps.leastConvertTicks.severalChannels * 1e9 / product.timebaseCaps->baseRate);
    frontEnd.moduleID = readModuleID(_context->configuration, status);
    // Every module's record gets the code, but it is written back to the channels, together with
    // its index, only where the module has timing modes to choose from.
    frontEnd.timingModeCode = _scanlist.getADCTimingModeCode(caps.timingModes, tAIScanlist::tValue::current, status);
    if (caps.timingModes)
        _scanlist.setADCTimingMode(frontEnd.timingModeCode, _scanlist.getADCTimingModeIndex(status), status);
}

// Asks the front end for one of the lists of faulty channels.
void tKMODCartridgeAIDigitizerSubExpert::retrieve(iAttribute& attribute, tStatus2& status)
{
    // An attribute without a row in the table is left as it is.
    const tStatusList* list = std::ranges::find(statusLists, attribute.getID(), &tStatusList::attributeID);
    if (status.isError() || list == std::end(statusLists)) return;
    if (list->lineWithoutHardware != 0 && !_context->task->isRuntimeAvailable(status))
        report(status, statuses::taskNotInHardware, sourceFile, list->lineWithoutHardware);

    const tModuleAICaps& caps = *_context->product->aiCaps.module;
    tVector<tCaseInsensitiveWString> names;
    // The list that the product marks as always empty isn't asked for, and names stays empty. For
    // readAIStatus11, modules with a lead-offset switch narrow the answer to channels that have it
    // on.
    if (list->attributeID != caps.alwaysEmptyStatus)
        names =
            askForChannels(list->operation, list->operation == ask::readAIStatus11 && caps.leadOffsetSwitch, status);
    // The distance from the start of the table is the index of the attribute: aiStatus3Channels is
    // in row 2 and sets _statusLists[2].
    if (checkAllocation(names, status))
        _statusLists[static_cast<size_t>(list - statusLists)].setValueIfChanged(names, status);
}

tVector<tCaseInsensitiveWString> tKMODCartridgeAIDigitizerSubExpert::askForChannels(uint32_t operation,
                                                                                    bool onlyWithLeadOffsetSwitch,
                                                                                    tStatus2& status)
{
    // The answer holds one 32-bit word per channel in scan order, so 3 channels need 12 bytes. The
    // words 0, 1, 0 name only the second channel.
    nKVRTL100::tFixedSizeControlParameterBlock answer(_scanlist.size() * sizeof(uint32_t), status);
    _context->task->queryControlOperation({_frontEnd.getSettingsID(), operation}, nullptr, &answer, status);
    tVector<tCaseInsensitiveWString> names;
    _scanlist.forEach(status, [&](tChannel& channel) {
        // Each channel must read its word before any other test, because reading moves on to the
        // next word. Skipping a read would match later words with the wrong channels.
        if (answer.readU32(status) == 0) return;
        if (!onlyWithLeadOffsetSwitch || valueOfAttribute<uint32_t>(channel, id::leadOffsetSwitch, status))
            names.append(channel.getName());
    });
    return names;
}

}
