/*
 * Brings the chassis of one task into line before and after they analyse their timing. The methods
 * read what each timing expert holds, compare it with the master or take the largest value, and
 * write the common answer back to the chassis; what the task as a whole answers goes into results.
 * The loops over devices().subspan(1) rely on the master being the first device. Faults are
 * gathered in the status that is passed along, so a step may run on after an error and leaves it
 * to the caller to look. The sync domain is state of its own: _isSyncDomainCoherent starts it, and
 * _tellSyncDomain hands out its names.
 */
#include "kvmiox/talsa/sync/tKMODBaseSyncStrategy.h"

#include "kvdvcu/tStorageSession.h"
#include "kvkiwano/codeOf.h"
#include "kvkiwano/numbers.h"
#include "kvkiwano/textConversions.h"
#include "kvmiox/chassisAddress.h"
#include "kvmiox/expertInterfaces.h"
#include "kvmiox/talsa/chassisTiming.h"
#include "numbers/values.h"

namespace channelType = values::channelType;

namespace nKVMEX100
{
namespace
{

const tAbstractRegistration<tKMODBaseSyncStrategy> registration{"nKVMEX100::tKMODBaseSyncStrategy"};

// Each entry is what one connector of a sync module leads to. The first connector carries nothing that a task shares.
bool hasCableForSignals(const tVector<tCaseInsensitiveWString>& connections)
{
    // The size is tested first because entries 1 and 2 are read next. {"None", "None", "B"} passes
    // by its last entry, while {"A", "None", "None"} fails, since a cable on the first connector
    // doesn't count.
    return connections.size() >= 3 && (connections[1] != u"None" || connections[2] != u"None");
}

}

bool hasAttribute(const tSyncDevice& device, uint32_t id, tStatus2& status)
{
    return device.timing->queryTimingAttributePtr(id, status) != nullptr;
}

// An attribute that the chassis lacks counts as not set. A false answer therefore doesn't mean
// that the attribute can be written; ask hasAttribute for that.
bool isSetByUser(const tSyncDevice& device, uint32_t id, tStatus2& status)
{
    const iAttribute* attribute = device.timing->queryTimingAttributePtr(id, status);
    return attribute && attribute->isSetByUser();
}

// Goes by whether the expert offers a start time at all, not by whether one has been set.
bool keepsTime(const tSyncDevice& device, tStatus2& status)
{
    return hasAttribute(device, attributes::startTriggerTime, status);
}

// A user who sets the onboard clock explicitly gets the same answer as one who sets nothing, and
// so does an empty name.
bool hasChosenSource(const tSyncDevice& device, uint32_t id, tStatus2& status)
{
    const auto* source = optionalAttribute<tCaseInsensitiveWString>(*device.timing, id, status);
    return source && source->isSetByUser() && !source->userDesiredValue.empty() &&
           source->userDesiredValue != terminalNames::onboardClock;
}

// An answer that isn't null always has chassisCaps, which callers dereference without a test. The
// answer is also null when the status already held an error on entry, even if the product was
// found.
const nKVMRX100::tProductDescriptor* productOf(const tSyncDevice& device, tStatus2& status)
{
    auto* provider = castTo<iSyncStrategyTaskInfoProvider>(device.timing);
    const nKVMRX100::tProductDescriptor* product = provider ? provider->getProductDescriptor(status) : nullptr;
    if (!product || !product->chassisCaps) report(status, statuses::internalFault);
    return status.isError() ? nullptr : product;
}

// The base has to come first, because results is built from its devices(). After an error results
// is left alone.
void tKMODBaseSyncStrategy::initialize(nKVSYN100::iSyncStrategyTaskFacade& facade, tStatus2& status)
{
    tBaseSyncStrategy::initialize(facade, status);
    if (!status.isError()) results.initialize(devices());
}

void tKMODBaseSyncStrategy::reset()
{
    tBaseSyncStrategy::reset();
    results.clear();
}

// The master times the task, so it is the one that answers for it.
tObject* tKMODBaseSyncStrategy::queryExpertInterface(const tClass& wanted, tStatus2& status)
{
    // Any other interface is refused before the check for initialization, so asking for one leaves
    // no error from that check. The check in turn has to come before master() is used.
    if (wanted != staticGetClass<nKVEXL200::iWaitForValidTimestamp>() || !_checkInitialized(status)) return nullptr;
    return master().expert->queryExpertInterface(wanted, status);
}

tCaseInsensitiveWString tKMODBaseSyncStrategy::terminalOfMaster(std::initializer_list<tWideView> localName,
                                                                tStatus2& status) const
{
    // If the segment can't be read, the method still ends with an empty name, since productOf
    // answers null whenever the status holds an error.
    const auto segment = valueOfAttribute<uint32_t>(*master().timing, attributes::segmentIndex, status);
    const nKVMRX100::tProductDescriptor* product = productOf(master(), status);
    if (!product) return {};
    return tTerminalNameBuilder(terminals(), *product, master().guid, segment, master().guid)
        .qualifyTerminalName(tCaseInsensitiveWString::joined(localName), status);
}

// With "PFI0" set on the task, each chassis gets the full name of the master's PFI0.
// "/rack2/PFI0", or "PFI0" set for this chassis alone, gives an empty name, and the caller then
// leaves the setting as it is. The onboard clock is left out too, as each chassis is to use its
// own.
tCaseInsensitiveWString tKMODBaseSyncStrategy::terminalMeantForAll(uint32_t sourceID, const tSyncDevice& device,
                                                                   tStatus2& status) const
{
    const auto* source = optionalAttribute<tCaseInsensitiveWString>(*device.timing, sourceID, status);
    if (!source || isOnboardClock(source->userDesiredValue)) return {};
    // A value that comes from the user but isn't set on the task must have been set for this
    // chassis.
    const bool isOfChassis = source->isSetByUser() && !task().isSetOnTask(sourceID, device);
    const bool hasDevice = source->userDesiredValue.view().substr(0, 1) == u"/";
    return isOfChassis || hasDevice ? tCaseInsensitiveWString() : terminalOfMaster({source->userDesiredValue}, status);
}

// Rate and source are independent: a rate is answered even when no source was chosen, and
// isOnMaster tells something only when source has a value.
auto tKMODBaseSyncStrategy::timebaseWish(tStatus2& status) const -> tTimebaseWish
{
    tTimebaseWish wish;
    if (isSetByUser(master(), attributes::sampleClockTimebaseRate, status))
        wish.rate = desiredValueOfAttribute<double>(*master().timing, attributes::sampleClockTimebaseRate, status);
    if (!hasChosenSource(master(), attributes::sampleClockTimebaseSource, status)) return wish;

    tGUID owner;
    tNarrowString local;
    terminals().splitTerminalNameForDevice(desiredValueOfAttribute<tCaseInsensitiveWString>(
                                               *master().timing, attributes::sampleClockTimebaseSource, status),
                                           master().guid, owner, local, status);
    tCaseInsensitiveWString name;
    nKVMRX100::convertMultiByteToWide(local, name, status);
    // hasChosenSource compared the name as the user wrote it, perhaps with a device in front. Only
    // now, with the device split off, can a qualified onboard clock be recognised. It counts as no
    // choice, as does the timebase named as its own source.
    if (name == terminalNames::onboardClock || name == u"SampleClockTimebase") return wish;
    wish.source = std::move(name);
    wish.isOnMaster = owner == master().guid;
    return wish;
}

void tKMODBaseSyncStrategy::errorIfRateIsOfAnother(const nKVMRX100::tReferenceClock& clock, const tTimebaseWish& wish,
                                                   tStatus2& status) const
{
    // Without a rate from the user there is nothing to refuse. The comparison has no tolerance:
    // for a clock of 10000000 Hz, a wish of 10000001 is a mismatch.
    if (wish.rate && *wish.rate != clock.rate)
        report(status, statuses::timebaseMismatch)
            .conflictingAttribute(attributes::sampleClockTimebaseSource, clock.name)
            .conflictingAttribute(attributes::sampleClockTimebaseRate, *wish.rate);
}

void tKMODBaseSyncStrategy::_distributeSettings(tStatus2& status)
{
    constexpr uint32_t delayID = attributes::addedModuleDelay;
    // A delay that the user adds on the task as a whole reaches only the master, as tKMODShadowedTimingAttributes has
    // it.
    const bool addsDelay = isSetByUser(master(), delayID, status) && task().isSetOnTask(delayID, master());
    for (const tSyncDevice& device : devices().subspan(1))
    {
        // The source of a pause trigger counts only if the user has also chosen the trigger's type.
        for (const auto& [id, decidingID] : {std::pair(attributes::sampleClockSource, attributes::sampleClockSource),
                                             {attributes::pauseTriggerDigitalSource, attributes::pauseTriggerType}})
        {
            // For the sample clock the source decides for itself; for the pause trigger another
            // attribute does, hence the pairs.
            if (!isSetByUser(device, decidingID, status)) continue;
            const tCaseInsensitiveWString terminal = terminalMeantForAll(id, device, status);
            if (!terminal.empty()) setForUser<tCaseInsensitiveWString>(device, id, terminal, status);
        }
        // hasAttribute is needed besides isSetByUser, which is false for a missing attribute as
        // well. With 0.002 s on the task, a chassis without a delay of its own gets 0.002, and one
        // set to 0.001 keeps that.
        if (addsDelay && hasAttribute(device, delayID, status) && !isSetByUser(device, delayID, status))
            setForUser<double>(device, delayID, desiredValueOfAttribute<double>(*master().timing, delayID, status),
                               status);
    }
}

tCaseInsensitiveWString tKMODBaseSyncStrategy::findSyncModule(tStatus2& status) const
{
    tCaseInsensitiveWString host;
    task().getTask().getHostName(host, status);
    const nKVRSC100::tStorageReader store(host, status);
    // The first module that is both capable and cabled wins, in the order in which the store lists
    // the master's children.
    for (const tGUID& module : store.getChildren(master().guid, status))
        if (store.getAttributeU32(module, attributes::syncCapable, status) != 0 &&
            hasCableForSignals(store.getAttributeStringVtr(module, attributes::syncConnections, status)))
            return store.getName(module, status);
    report(status, statuses::noSyncCapableModule);
    return {};
}

bool tKMODBaseSyncStrategy::_areAllChannelsOfType(int32_t type, tStatus2& status) const
{
    if (!_checkInitialized(status)) return false;
    // One channel that differs, or can't be read as an enumeration, settles the answer. A task
    // without channels passes, unless an error has been recorded.
    for (iAttribute* each : task().getChannelAttributes(attributes::channelType, status))
        if (auto* typed = castTo<tEnumAttribute>(each, status); !typed || typed->getValue(status) != type) return false;
    return !status.isError();
}

void tKMODBaseSyncStrategy::_errorIfTransfersDiffer(int32_t type, tStatus2& status) const
{
    constexpr std::pair<int32_t, uint32_t> mechanisms[] = {
        {channelType::analogInput, attributes::aiTransferMechanism},
        {channelType::analogOutput, attributes::aoTransferMechanism},
        {channelType::digitalInput, attributes::diTransferMechanism},
        {channelType::digitalOutput, attributes::doTransferMechanism}};
    // The 0 stands for a type that isn't in the table.
    const uint32_t id = codeOf(mechanisms, type, 0);
    const nKVSYN100::tAttributeVector all = task().getChannelAttributes(id, status);
    // An empty list is reported here, and all.front() below is reached only from inside the loop,
    // so it isn't called on one.
    if (all.empty()) report(status, statuses::internalFault);
    for (iAttribute* each : all)
    {
        // Comparing each channel with the first is enough, since values that equal the first equal
        // each other.
        const auto* first = castTo<tEnumAttribute>(all.front(), status);
        const auto* typed = castTo<tEnumAttribute>(each, status);
        if (typed && typed->userDesiredValue != first->userDesiredValue)
            report(status, statuses::taskChannelsDiffer).attribute(reportItem::firstAttributeID, id);
    }
}

// Every chassis has to treat its slow modules as the others do. How it may treat them depends on whether any chassis
// has a module that isn't slow, and on whether any is a controller.
void tKMODBaseSyncStrategy::_setMultiTaskSyncAttributes(int32_t type, tStatus2& status)
{
    if (type != channelType::analogInput) return;
    bool anyController = false;
    bool anyHasFastModule = false;
    // Two passes are needed, because the last chassis can still change the answer for the first.
    // If only the second has a fast module and only the first is a controller, both are told yes
    // to both.
    for (const tSyncDevice& device : devices())
    {
        const nKVMRX100::tProductDescriptor* product = productOf(device, status);
        auto* hasFastModule = typedAttribute<uint32_t>(*device.timing, attributes::hasFastModule, status);
        // This has to come before product and hasFastModule are dereferenced.
        if (status.isError()) return;
        anyController |= product->chassisCaps->engineScheme == chassisKind::controller;
        // One fast module settles that question, so later chassis are asked only whether they are
        // controllers. That is also why the plain assignment below can't undo a yes.
        if (anyHasFastModule) continue;
        // The chassis must have filled in this attribute before the strategy gets here; an unset
        // one is no answer, and isn't taken for a no.
        if (!isSet(*hasFastModule)) report(status, statuses::internalFault);
        anyHasFastModule = hasFastModule->getValue(status) != 0;
    }
    for (const tSyncDevice& device : devices())
    {
        setForDriver<uint32_t>(device, attributes::anyDeviceHasFastModule, anyHasFastModule, status);
        setForDriver<uint32_t>(device, attributes::anyDeviceIsController, anyController, status);
    }
}

void tKMODBaseSyncStrategy::_distributeExportedSignals(tModules modules, tStatus2& status)
{
    for (const uint32_t id : {attributes::startTriggerExportTerminals, attributes::referenceTriggerExportTerminals,
                              attributes::pauseTriggerExportTerminals, attributes::sampleClockExportTerminals,
                              attributes::sampleClockTimebaseExportTerminals})
        distributeExportedSignal(id, master(), status);
    // Mixed tasks take this way too, and end with the sync pulse. For sample-clocked ones the loop
    // below stops at the first chassis that has the signal, so that no two export it.
    if (modules != tModules::sampleClocked)
        return distributeExportedSignal(attributes::syncPulseExportTerminals, master(), status);

    // Not every chassis has this signal.
    for (const tSyncDevice& device : devices())
        if (hasAttribute(device, attributes::optionalSignalExportTerminals, status))
            return distributeExportedSignal(attributes::optionalSignalExportTerminals, device, status);
}

bool tKMODBaseSyncStrategy::_isSyncDomainCoherent(tSyncDevices members, tStatus2& status)
{
    if (valueOfAttribute<uint32_t>(*master().timing, attributes::syncDomainSuppressed, status) != 0) return false;
    // A domain that is already running is only asked for its state again; the members are not
    // looked at then.
    if (_domain.isStarted()) return _domain.isCoherent(status);
    tCaseInsensitiveWString host;
    task().getTask().getHostName(host, status);
    tVector<tNarrowString> addresses;
    for (const tSyncDevice& device : members)
        if (const nKVMRX100::tProductDescriptor* product = productOf(device, status))
            addresses.append(getPreferredChassisIPAddress(*product->chassisCaps, device.guid, host, status));
    // append takes no status, so a failed allocation has to be carried into it before the list is
    // used.
    checkAllocation(addresses, status);
    _domain.start(addresses, status);
    return _domain.isCoherent(status);
}

void tKMODBaseSyncStrategy::_tellSyncDomain(const tSyncDevice& device, bool joins, tStatus2& status)
{
    if (joins)
    {
        setForDriver<uint32_t>(device, attributes::syncDomainStarted, 1, status);
        setForDriver<tCaseInsensitiveWString>(device, attributes::syncDomainName, _domain.name(), status);
    }
    // The timescale names go to chassis that stay outside the domain as well.
    setForDriver<tCaseInsensitiveWString>(device, attributes::domainTimescaleName, _domain.timescale(), status);
    setForDriver<tCaseInsensitiveWString>(device, attributes::systemTimescaleName, _domain.hostTimescale(), status);
}

void tKMODBaseSyncStrategy::_suppressSyncDomain(tStatus2& status)
{
    // _isSyncDomainCoherent reads this flag from the master before it does anything else, and
    // gives up if it is set.
    for (const tSyncDevice& device : devices())
        if (hasAttribute(device, attributes::syncDomainSuppressed, status))
            setByExpert<uint32_t>(*device.timing, attributes::syncDomainSuppressed, 1, status);
}

double tKMODBaseSyncStrategy::largestOf(uint32_t id, tStatus2& status) const
{
    // Starting from 0 makes 0 the answer when no chassis has the attribute. Those that lack it are
    // passed over: 0.0005, none and 0.0012 give 0.0012.
    double largest = 0;
    for (const tSyncDevice& device : devices())
        if (auto* attribute = optionalAttribute<double>(*device.timing, id, status))
            largest = std::max(largest, attribute->getValue(status));
    return largest;
}

void tKMODBaseSyncStrategy::_errorIfConverterRatesDiffer(tStatus2& status) const
{
    constexpr uint32_t id = attributes::sampleClockRate;
    const tTolerantDouble ofMaster{valueOfAttribute<double>(*master().timing, id, status)};
    // Having a module delay is what marks a chassis with delta-sigma modules here. Others may run
    // at another rate without being refused.
    for (const tSyncDevice& device : devices().subspan(1))
        if (hasAttribute(device, attributes::moduleDelay, status) &&
            ofMaster != valueOfAttribute<double>(*device.timing, id, status))
            report(status, statuses::taskChannelsDiffer).attribute(reportItem::firstAttributeID, id);
}

// With minimums of 0.1 and 0.3 s, a wish of 0.2 on the master becomes 0.3 for all, and a wish of
// 0.5 stays 0.5.
void tKMODBaseSyncStrategy::_shareLargestSyncPulseDelay(tStatus2& status)
{
    const double least = largestOf(attributes::syncPulseMinimumDelay, status);
    // The user may ask for a longer delay, but not for a shorter one.
    double delay = least;
    if (isSetByUser(master(), attributes::syncPulseDelay, status))
        delay = std::max(least, desiredValueOfAttribute<double>(*master().timing, attributes::syncPulseDelay, status));
    for (const tSyncDevice& device : devices()) setIfPresent<double>(device, attributes::syncPulseDelay, delay, status);
    // The task answers with the minimum itself, not with the delay in use, so a longer wish
    // doesn't raise it.
    results.publish(attributes::syncPulseMinimumDelay, least, status);
}

double tKMODBaseSyncStrategy::_compensateToLargestModuleDelay(tStatus2& status)
{
    const double largest = largestOf(attributes::moduleDelay, status);
    for (const tSyncDevice& device : devices())
    {
        const auto* own = optionalAttribute<double>(*device.timing, attributes::moduleDelay, status);
        const auto* added = optionalAttribute<double>(*device.timing, attributes::addedModuleDelay, status);
        // With module delays of 0.002 and 0.005 s and 0.001 added by the user, the faster chassis
        // gets 0.005 - 0.002 + 0.001 = 0.004. Both then come to 0.006, as the slowest isn't
        // touched and keeps the user's 0.001. The sum starts from the user's value and not from
        // the current one, so a second run gives the same result instead of adding up.
        if (own && added && own->currentValue < largest)
            setCurrent<double>(device, attributes::addedModuleDelay,
                               largest - own->currentValue + (added->isSetByUser() ? added->userDesiredValue : 0),
                               status);
    }
    results.publish(attributes::moduleDelay, largest, status);
    return largest;
}

}
