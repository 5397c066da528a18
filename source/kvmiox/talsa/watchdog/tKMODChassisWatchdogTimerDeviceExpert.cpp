// The expert of a chassis's watchdog, which brings outputs to safe states when the host stops resetting its timer. It
// keeps the timeout and a state for each channel that the user names, and makes the records of them.
//
// How a state reaches its output depends on the output. Those of counters go into the watchdog's own record. Analog
// outputs and lines learn theirs from short tasks that write them while the watchdog listens. Delta-sigma modules are
// told by a sub-expert of their own.
#include "kvaqxfu/channelNames.h"
#include "kvaqxfu/iWatchdogExpert.h"
#include "kvaqxfu/tTask.h"
#include "kvfwku/parameterBlocks.h"
#include "kvkiwano/textConversions.h"
#include "kvmior/records/resourceNames.h"
#include "kvmiorlp/findModuleProduct.h"
#include "kvmiorlp/moduleCaps.h"
#include "kvmiox/controlLists.h"
#include "kvmiox/expertToolbox.h"
#include "kvmiox/initializerFor/productCapabilityTable.h"
#include "kvmiox/talsa/tChassisLink.h"
#include "kvmiox/talsa/watchdog/tKMODCartridgeAO_DSAWatchdogDeviceSubExpert.h"
#include "kvmiox/talsa/watchdog/tKMODChannelExpirationState.h"
#include "kvrtk/driverParameters.h"

using namespace nKVEXL200;
using namespace nKVMRX100;
using nKVRTL100::tEnvironmentID;

namespace nKVMEX100
{
namespace
{

namespace id = attributes;

constexpr double noTimeout = -1;

using tState = tKMODChannelExpirationState;
using tModuleWatchdog = tKMODCartridgeAO_DSAWatchdogDeviceSubExpert;
using tRemoval = tSettingsManager<tKMODCartridgeRemovalSettings>;
using tOutputLists = tKMODChassisWatchdogTaskCreationSettings;

// What a counter's output does when the watchdog expires.
struct tCounterState
{
    tWideView channel;
    // One of counterExpiration.
    uint8_t expiration;
};

// The device in a channel's name: "mod1" of "mod1/ao0".
tCaseInsensitiveWString deviceOf(tWideView channel, tStatus2& status)
{
    tCaseInsensitiveWString device, rest;
    nKVTAI100::parseNameToComponentsW(channel, device, rest, status);
    return device;
}

// Puts the item into a list that is in the order of the names. After a failure the list is still good, and only lacks
// the item.
template <class T, class Name> void insertByName(tVector<T>& list, T item, Name nameOf, tStatus2& status)
{
    if (status.isError()) return;
    const auto place = std::ranges::count_if(list, [&](const T& other) { return nameOf(other) < nameOf(item); });
    if (list.tryAppend(std::move(item)))
        std::rotate(list.begin() + place, list.end() - 1, list.end());
    else
        report(status, statuses::outOfMemory);
}

// Adds an analog output to those that short tasks will write. A module that keeps its voltages itself needs no task.
void listOutput(tState& output, tOutputLists& lists, tStatus2& status)
{
    const int32_t type = output.state.getValue(status);
    const bool isCurrent = type == values::watchdogAOExpirState::current;
    if (!isCurrent && (type != values::watchdogAOExpirState::voltage || output.isKeptByModule)) return;
    (isCurrent ? lists.currentChannels : lists.voltageChannels).append(output.name);
    (isCurrent ? lists.currents : lists.voltages).append(output.level.getValue(status));
}

// Adds digital lines to those that short tasks will write. The others keep their levels.
void listLines(tState& lines, tOutputLists& lists, tStatus2& status)
{
    const int32_t level = lines.state.getValue(status);
    if (level == values::level::tristate) lists.tristatedLines.append(lines.name);
    if (level != values::level::high && level != values::level::low) return;
    lists.digitalLines.append(lines.name);
    lists.digitalValues.append(level == values::level::high ? UINT32_MAX : 0);
}

uint8_t counterStateOf(int32_t level, tStatus2& status)
{
    if (level == values::level::low) return counterExpiration::low;
    if (level == values::level::high) return counterExpiration::high;
    if (level != values::level::noExpiration) report(status, statuses::internalFault);
    return counterExpiration::unchanged;
}

class tKMODChassisWatchdogTimerDeviceExpert final : public iAttributeProvider,
                                                    public iAttributeRetrievalStrategy,
                                                    public tControlProvider,
                                                    public iDeviceExpert,
                                                    public iDeviceExpertMultiAttributeAccessor,
                                                    public iTimingExpert,
                                                    public iWatchdogExpert
{
public:
    using tName = tCaseInsensitiveWString;

    static inline tClassKey<tKMODChassisWatchdogTimerDeviceExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<iControlProviderExpert, iDeviceExpert, iDeviceExpertMultiAttributeAccessor, iTimingExpert,
                         iWatchdogExpert>(this, key);
    }

    void initialize(iTaskFacade&, nKVDVC100::IcfsObjectEZPtr configuration, tStatus2&) override;
    void compile(tStatus2&) override;
    tObject* queryExpertInterface(const tClass&, tStatus2&) override;

    iAttribute* getAttributePtr(uint32_t id, tStatus2&) override;
    iAttribute* queryDeviceAttributePtr(uint32_t id, tStatus2& status) override { return getAttributePtr(id, status); }
    void queryChannelAttributePtrs(uint32_t id, const tName& channel, tAttributes&, tStatus2&) override;
    void queryChannelAttributePtrs(uint32_t, tAttributes&, tStatus2& status) override
    {
        report(status, statuses::channelNameNeeded);
    }

    void addControlOperations(tStep step, tControlList& list, tStatus2& status) override
    {
        addOperation(list, _watchdog, step, status);
    }

    void resetTimer(tStatus2& status) override
    {
        send(controls::primitive::resetWatchdogTimer, nullptr, statuses::notAvailableWhileStopped, status);
    }
    void clearExpiration(tStatus2& status) override
    {
        send(controls::primitive::clearWatchdogExpiration, nullptr, statuses::notAvailableWhileStopped, status);
    }
    void retrieve(iAttribute&, tStatus2&) override;

    // It stands alone in its task, which has neither channels nor timing.
    iAttribute* getAttributePtr(uint32_t, const tName&, tStatus2&) override { return nullptr; }
    iAttribute* queryDeviceAttributePtr(uint32_t, const tName&, tStatus2&) override { return nullptr; }
    void setParentExpert(iDeviceExpert&, tStatus2&) override {}
    void addChildExpert(iDeviceExpert&, tStatus2&) override {}
    iChannelExpert* createChannel(const tName&, const tPhysicalChannelConfigurationItr&, tStatus2&) override
    {
        return nullptr;
    }
    void disableChannel(const tName&, tStatus2&) override {}
    void exportDeviceAttributes(iObjectWriter&, tStatus2&) override {}
    void analyzeChannels(tStatus2&) override {}
    void analyzeTiming(tStatus2&) override {}
    using iTimingExpert::queryTimingAttributePtr;
    iAttribute* queryTimingAttributePtr(uint32_t, tStatus2&) override { return nullptr; }
    void exportTimingAttributes(iObjectWriter&, tStatus2&) override {}

private:
    bool isController() const { return _context.chassisCaps().engineScheme == chassisKind::controller; }
    bool isOnNetwork() const { return _context.isOpen() && _context.product->busCaps->kind == busKind::network; }
    const nKVDVC100::tDeviceConfiguration& devices() const { return _context.hardware->getDeviceConfiguration(); }
    bool checkIsReady(tStatus2&) const;
    // Sends a command to the running watchdog. If it doesn't run, it reports the refusal.
    void send(uint32_t code, nKVRTL100::iControlParameterBlock* out, int32_t refusal, tStatus2&);

    // Keeps a new state for a channel. The attribute that the user asked for tells what kind of channel it is.
    tState* addState(const tName& channel, uint32_t stateID, tStatus2&);
    // Finds the module of an analog output, which has to be one that the watchdog can serve.
    const tModuleAOCaps* findOutputModule(const tName& name, tGUID& module, tStatus2&) const;
    // Hands the state to its module's sub-expert, if the module keeps such states itself.
    void tellModule(tState&, tStatus2&);

    // Refuses a channel of another chassis.
    void checkDevice(const tName& channel, tStatus2&);
    // Has the task hear when a module with guarded outputs is taken out.
    void watchForRemoval(const tGUID& module, tStatus2&);
    // Refuses counters whose outputs can't make pulses.
    void checkCounters(std::span<const tCounterState>, tStatus2&);
    // The states of all counters of the chassis, by their numbers. Those that the user didn't name stay as they are.
    tVector<uint8_t> counterStates(std::span<const tCounterState>, tStatus2&);
    // The timeout in ticks of the watchdog's clock, or 0 for none.
    uint32_t timeoutTicks(tStatus2&);
    void commitRecords(tStatus2&);

    tExpertContext _context;
    bool _isInitialized = false;
    tDoubleAttribute _timeout{id::watchdogTimeout};
    tU32Attribute _expired{id::watchdogExpired};
    tU32Attribute _networkFlag{id::watchdogNetworkFlag};
    tU32Attribute _fixedFlag{id::watchdogFixedFlag};
    // Both lists are in the order of their names. The modules refer to the states.
    tVector<std::unique_ptr<tState>> _states;
    tVector<std::unique_ptr<tModuleWatchdog>> _modules;

    tSettingsManager<tKMODChassisWatchdogSettings> _watchdog;
    tSettingsManager<tOutputLists> _taskCreation;
    tConnectionKeeper _connection;
    tVector<std::unique_ptr<tRemoval>> _removals;
};

const tRegistration<tKMODChassisWatchdogTimerDeviceExpert> registration{
    "nKVMEX100::tKMODChassisWatchdogTimerDeviceExpert"};

void tKMODChassisWatchdogTimerDeviceExpert::initialize(iTaskFacade& task, nKVDVC100::IcfsObjectEZPtr configuration,
                                                       tStatus2& status)
{
    using namespace nKVRTK100;
    _context.openChassis(task, std::move(configuration), status);
    if (status.isError()) return;
    if (isController() &&
        !getGlobalDriverParameter(driverParameters::enableComboWatchdogSupport, tRead::cached, status))
        report(status, statuses::watchdogNotSupported).item(reportItem::deviceGUID, _context.device);
    if (status.isError()) return;

    for (iAttribute* attribute : listOf(&_timeout, &_fixedFlag, &_expired, &_networkFlag)) attribute->owner = &task;
    _expired.retrieval = this;
    runProductInstaller(tableColumn::watchdogDevice, *_context.product, *this, status);
    const tWatchdogCaps* caps = _context.chassisCaps().watchdog;
    if (!caps) report(status, statuses::missingObject);
    if (status.isError()) return;

    _watchdog.initialize(task, tEnvironmentID::kernelMode(), caps->supervisor, status);
    _taskCreation.initialize(task, tEnvironmentID::userMode(), caps->taskCreationSupervisor, status);
    _connection.initialize(_context, status);
    _isInitialized = !status.isError();
}

bool tKMODChassisWatchdogTimerDeviceExpert::checkIsReady(tStatus2& status) const
{
    if (!_isInitialized) report(status, statuses::missingObject);
    return !status.isError();
}

tObject* tKMODChassisWatchdogTimerDeviceExpert::queryExpertInterface(const tClass& wanted, tStatus2& status)
{
    for (const tClass& offered : {staticGetClass<iWatchdogExpert>(), staticGetClass<iDeviceExpertAccessor>(),
                                  staticGetClass<iDeviceExpertMultiAttributeAccessor>(),
                                  staticGetClass<iControlProviderExpert>(), staticGetClass<iTimingExpert>()})
        if (!status.isError() && wanted == offered) return this;
    return nullptr;
}

iAttribute* tKMODChassisWatchdogTimerDeviceExpert::getAttributePtr(uint32_t wanted, tStatus2& status)
{
    return attributeWithID(listOf(&_expired, &_timeout, &_fixedFlag, isOnNetwork() ? &_networkFlag : nullptr), wanted,
                           status);
}

void tKMODChassisWatchdogTimerDeviceExpert::send(uint32_t code, nKVRTL100::iControlParameterBlock* out, int32_t refusal,
                                                 tStatus2& status)
{
    if (!checkIsReady(status)) return;
    if (_context.task->isRuntimeAvailable(status))
        _context.task->queryControlOperation({_watchdog.getSettingsID(), code}, nullptr, out, status);
    else
        report(status, refusal);
}

void tKMODChassisWatchdogTimerDeviceExpert::retrieve(iAttribute&, tStatus2& status)
{
    uint32_t room = 0;
    nKVRTL100::tFixedSizeControlParameterBlock answer(&room, sizeof room, status);
    send(controls::primitive::readWatchdogExpired, &answer, statuses::notReadableNow, status);
    _expired.setValueIfChanged(answer.readU32(status), status);
}

void tKMODChassisWatchdogTimerDeviceExpert::queryChannelAttributePtrs(uint32_t wanted, const tName& channel,
                                                                      tAttributes& found, tStatus2& status)
{
    if (!checkIsReady(status) || !checkAllocation(channel, status)) return;
    const auto* known = std::ranges::find(_states, channel, &tState::name);
    tState* state = known != _states.end()
                        ? known->get()
                        : addState(channel, wanted == id::aoExpirationLevel ? id::aoExpirationType : wanted, status);
    if (iAttribute* attribute = state ? state->find(wanted) : nullptr) found.add(attribute, status);
}

tState* tKMODChassisWatchdogTimerDeviceExpert::addState(const tName& channel, uint32_t stateID, tStatus2& status)
{
    if (stateID != id::aoExpirationType && stateID != id::doExpirationState && stateID != id::coExpirationState)
        return nullptr;
    auto created = takeNew(new tState(channel, stateID, _context.task, status), status);
    tState* state = created.get();
    // The list comes first, so that no module is left with a state that the list couldn't take.
    insertByName(
        _states, std::move(created), [](const auto& each) -> const tName& { return each->name; }, status);
    if (status.isError()) return nullptr;
    if (state->isAnalog()) tellModule(*state, status);
    if (!status.isError()) return state;
    _states.erase(std::ranges::find(_states, channel, &tState::name));
    return nullptr;
}

const tModuleAOCaps* tKMODChassisWatchdogTimerDeviceExpert::findOutputModule(const tName& name, tGUID& module,
                                                                             tStatus2& status) const
{
    if (status.isError()) return nullptr;
    tStatus2 search;
    module = devices().getDeviceGuidByDeviceIdentifier(name, search);
    const uint32_t productID = devices().getProductNumber(module, search);
    const tProductDescriptor* product = findModuleProduct(productID, isController(), search);
    if ((!product || !product->aoCaps.module) && search.code() != statuses::outOfMemory)
        report(status, statuses::watchdogNotSupported).item(reportItem::channelName, name);
    status.merge(search);
    return status.isError() ? nullptr : product->aoCaps.module;
}

void tKMODChassisWatchdogTimerDeviceExpert::tellModule(tState& state, tStatus2& status)
{
    const tName name = deviceOf(state.name, status);
    tGUID guid;
    const tModuleAOCaps* caps = findOutputModule(name, guid, status);
    if (!caps || *caps->watchdogSupervisor == 0) return;
    state.isKeptByModule = true;
    if (auto* known = std::ranges::find(_modules, name, &tModuleWatchdog::name); known != _modules.end())
        return (*known)->addChannel(state, status);

    // A module without a single channel would fail every compile, so it is kept only with its first.
    auto module = takeNew(new tModuleWatchdog(_context, guid, status), status);
    if (!status.isError()) module->addChannel(state, status);
    insertByName(
        _modules, std::move(module), [](const auto& each) -> const tName& { return each->name(); }, status);
}

void tKMODChassisWatchdogTimerDeviceExpert::compile(tStatus2& status)
{
    if (!checkIsReady(status)) return;
    tOutputLists& lists = _taskCreation.settings;
    for (auto* names : {&lists.currentChannels, &lists.voltageChannels, &lists.tristatedLines, &lists.digitalLines})
        names->clear();
    lists.currents.clear();
    lists.voltages.clear();
    lists.digitalValues.clear();
    lists.usesParentProductDescriptor = isController();
    lists.watchdogPrimitiveID = _watchdog.getSettingsID();

    tVector<tCounterState> counters;
    for (const auto& state : _states)
    {
        checkDevice(state->name, status);
        if (state->isAnalog())
            listOutput(*state, lists, status);
        else if (state->state.getID() == id::doExpirationState)
            listLines(*state, lists, status);
        else
            counters.append({state->name, counterStateOf(state->state.getValue(status), status)});
    }
    checkAllocation(lists, status);
    checkAllocation(counters, status);

    tKMODChassisWatchdogSettings& record = _watchdog.settings;
    record.expiration.counterStates = counterStates(counters, status);
    record.resource.assign(_context.device, resourceNames::chassisWatchdogTimer, 0, status);
    record.expiration.timeoutTicks = timeoutTicks(status);
    record.expiration.networkFlag = _networkFlag.getValue(status);
    commitRecords(status);
}

void tKMODChassisWatchdogTimerDeviceExpert::checkDevice(const tName& channel, tStatus2& status)
{
    const tName name = deviceOf(channel, status);
    if (status.isError() || name == _context.name) return;
    const tGUID device = devices().getDeviceGuidByDeviceIdentifier(name, status);
    if (status.isError()) return;

    // A device that is no module has no chassis.
    tStatus2 search;
    const tGUID chassis = _context.hardware->getKMODConfiguration().getKMODChassisGUIDFromKMODModule(device, search);
    if (search.code() != statuses::deviceNotFound) status.merge(search);
    if (chassis != _context.device)
        report(status, statuses::channelNotOnDevice)
            .item(reportItem::deviceGUID, _context.device)
            .item(reportItem::physicalChannelInUse, channel);
    watchForRemoval(device, status);
}

void tKMODChassisWatchdogTimerDeviceExpert::watchForRemoval(const tGUID& module, tStatus2& status)
{
    const auto watchesIt = [&](const auto& removal) { return removal->settings.resource.getGUID() == module; };
    if (status.isError() || std::ranges::any_of(_removals, watchesIt)) return;
    auto removal = takeNew(new tRemoval, status);
    if (!removal) return;
    removal->initialize(*_context.task, tEnvironmentID::kernelMode(), "nKVMRX100::tKMODCartridgeRemovalSupervisor",
                        status);
    removal->settings.resource.assign(module, resourceNames::removal, 0, status);
    if (!status.isError() && !_removals.tryAppend(std::move(removal))) report(status, statuses::outOfMemory);
}

// Only a counter that can make pulses has an output. A task that is verified, but never run, finds out.
void tKMODChassisWatchdogTimerDeviceExpert::checkCounters(std::span<const tCounterState> counters, tStatus2& status)
{
    if (status.isError() || counters.empty()) return;
    tName wideHost;
    tNarrowString host;
    _context.task->getHostName(wideHost, status);
    convertWideToMultiByte(wideHost, host, status);
    tTask task(host);
    for (const tCounterState& counter : counters)
        task.createChannels(counter.channel,
                            {values::channelType::counterOutput, values::counterOutputUsageType::pulseFrequency},
                            status);
    task.setAttribute(onChannels(), id::pulseOutputFrequency, 1.0, status);
    task.setAttribute(onChannels(), id::pulseOutputDutyCycle, 0.5, status);
    task.setAttribute(onChannels(), id::pulseOutputFrequencyDelay, 0.0, status);
    task.setAttribute(onChannels(), id::pulseOutputIdleLevel, values::level::low, status);
    task.setAttribute(onChannels(), id::pulseOutputFrequencyUnits, values::frequencyUnits::hertz, status);
    task.verify(status);
}

tVector<uint8_t> tKMODChassisWatchdogTimerDeviceExpert::counterStates(std::span<const tCounterState> counters,
                                                                      tStatus2& status)
{
    checkCounters(counters, status);
    const tChassisCounterCaps* caps = _context.product->counterCaps.chassis;
    tVector<uint8_t> states;
    states.resize(caps ? caps->counters : 0, counterExpiration::unchanged);
    checkAllocation(states, status);
    for (const tCounterState& counter : counters)
    {
        const uint32_t index = parseTrailingNumber(counter.channel, status);
        if (index >= states.size()) report(status, statuses::internalFault);
        if (!status.isError()) states[index] = counter.expiration;
    }
    return states;
}

uint32_t tKMODChassisWatchdogTimerDeviceExpert::timeoutTicks(tStatus2& status)
{
    const double seconds = _timeout.getValue(status);
    const double rate = _context.chassisCaps().watchdog->clockRate;
    const double shortest = 1 / rate, longest = UINT32_MAX / rate;
    if (seconds == noTimeout) return 0;
    if (seconds >= shortest && seconds <= longest) return static_cast<uint32_t>(seconds * rate);
    report(status, statuses::watchdogTimeoutOutOfRange)
        .continuousRangeError(id::watchdogTimeout, seconds, shortest, longest);
    return 0;
}

void tKMODChassisWatchdogTimerDeviceExpert::commitRecords(tStatus2& status)
{
    _watchdog.commit(status);
    _taskCreation.commit(status);
    for (const auto& module : _modules) module->compile(status);
    for (const auto& removal : _removals) removal->commit(status);
    _connection.commit(status);
}

}
}
