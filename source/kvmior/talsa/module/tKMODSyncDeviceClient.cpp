// Finds out where the cables between sync modules lead. It sends a pulse out of one connector at a time, and counts on
// those that receive. Connector 0 of a module receives, all others send.
#include "kvaqxfu/networkDeviceInterfaces.h"
#include "kvaqxfu/tTask.h"
#include "kvkiwano/configurationStore.h"
#include "kvkiwano/textConversions.h"
#include "kvtmx5ru/counterExperts.h"
#include "numbers/attributes.h"
#include "numbers/values.h"

#include <mutex>

using namespace nKVTDM100;
using nKVEXL200::onChannels;
using nKVEXL200::tTask;

namespace nKVMRX100
{
namespace
{

using tText = tCaseInsensitiveWString;

// The pulse is as long as the pause after it, in ticks of the counter's timebase.
constexpr uint32_t pulseTicks = 100;
// Timeouts are in seconds.
constexpr double pulseTimeout = 10, countTimeout = 1;
// Counter 0 of a chassis sends, and these others count.
constexpr uint32_t countersPerChassis = 3;

// One end of a possible cable. The name and module are views into the names given to
// configureSyncConnections, so those must stay in place during the search. The chassis is a copy,
// because it comes from a lookup in the store.
struct tConnector
{
    bool allocationFailed() const { return chassis.allocationFailed(); }

    tWideView name; // The caller owns it.
    tWideView module;
    tText chassis;
    // _findReceiver clears this for each source, and _startProbes sets it. Without it the rounds
    // for one source would try the same receivers again and never end.
    bool isProbed = false; // It was tried with the present source.
};

// The connectors of one chassis stand together. The chassis follow each other in the order in which they first came.
using tConnectors = tVector<tConnector>;

void addToItsChassis(tConnector connector, tConnectors& list, tStatus2& status)
{
    // The last match wins, so the connector goes right behind its chassis's group, or to the end
    // if the chassis is new. With A1 and B1 in the list, A2 goes between them. _startProbes relies
    // on this grouping when it numbers the counters.
    const tConnector* place = list.end();
    for (const tConnector& other : list)
        if (other.chassis == connector.chassis) place = &other + 1;
    list.insert(place, std::move(connector));
    checkAllocation(list, status);
}

// Finds the chassis of each connector, and tells those that send from those that receive.
void sortConnectors(std::span<const tText> names, const nKVDVC100::tDVHConfiguration& store, tConnectors& sources,
                    tConnectors& receivers, tStatus2& status)
{
    const nKVDVC100::tDeviceConfiguration& devices = store.getDeviceConfiguration();
    for (const tText& name : names)
    {
        // In "Mod1/port0" the slash is at 4, and the module is "Mod1". The allocation is checked
        // first, so that a name that ran out of memory isn't reported as an internalFault for its
        // missing slash.
        const size_t slash = name.find(u"/");
        if (checkAllocation(name, status) && slash == name.npos) report(status, statuses::internalFault);
        if (status.isError()) return;
        const tWideView module = name.substr(0, slash);
        const tGUID chassis = store.getKMODConfiguration().getKMODChassisGUIDFromKMODModule(
            devices.getDeviceGuidByDeviceIdentifier(module, status), status);
        addToItsChassis({name, module, devices.getDeviceIdentifier(chassis, status)},
                        name.endsWith(u"0") ? receivers : sources, status);
    }
}

// Carries out the search, which another thread may cancel.
class tKMODSyncDeviceClient final : public iSyncConnectionsConfigurationStrategy,
                                    public iRemoteTargetSupportInitialization
{
public:
    static inline tClassKey<tKMODSyncDeviceClient> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<iSyncConnectionsConfigurationStrategy, iRemoteTargetSupportInitialization>(this, key);
    }

    void configureSyncConnections(std::span<const tText> connectors, tVector<tText>& connections, tStatus2&) override;
    void cancelConfiguration(tStatus2&) override;
    tObject* getInterface(const tClass&, tStatus2&) override;
    void setRemoteTarget(tWideView host, tStatus2&) override;

private:
    // A task that counts pulses on one receiver.
    struct tProbe
    {
        std::unique_ptr<tTask> task;
        // Points into the receivers of configureSyncConnections. That list is changed only after
        // _endProbes has emptied _probes, so the pointer stays valid as long as the probe exists.
        const tConnector* receiver = nullptr;
    };

    std::unique_ptr<tTask> _createTask(const tConnector&, uint32_t counter, const nKVEXL200::tChannelOptions&,
                                       uint32_t terminalAttribute, tStatus2&) const;
    void _createSourceTask(const tConnector& source, tStatus2&);
    void _startProbe(const tConnector& receiver, uint32_t counter, tStatus2&);
    void _startProbes(const tConnector& source, tConnectors& receivers, tStatus2&);
    const tConnector* _sendPulse(tStatus2&);
    void _endProbes(tStatus2&);
    const tConnector* _findReceiver(const tConnector& source, tConnectors& receivers, tStatus2&);

    // setRemoteTarget has to come before configureSyncConnections, which takes both the store and
    // the tasks from this host.
    tText _host;
    // This guards the tasks. Only the searching thread changes them, so it may use them without the lock.
    std::mutex _lock;
    std::unique_ptr<tTask> _sourceTask;
    tVector<tProbe> _probes;
    // Keeps a cancellation that comes between two sources, when there is no task to abort. The
    // next _createSourceTask takes it up. It is guarded by _lock like the tasks.
    bool _isCancelled = false;
};

const tRegistration<tKMODSyncDeviceClient> registration{"nKVMRX100::tKMODSyncDeviceClient"};

// Tries the sources one after the other and appends a pair of names for each cable found. The list
// is flat: two cables add four names, each source directly followed by its receiver. A source
// without a cable adds nothing.
void tKMODSyncDeviceClient::configureSyncConnections(std::span<const tText> connectors, tVector<tText>& connections,
                                                     tStatus2& status)
{
    const auto store = readStoreOf(_host, status);
    if (!store) return;
    tConnectors sources, receivers;
    sortConnectors(connectors, *store, sources, receivers, status);

    for (const tConnector& source : sources)
    {
        if (status.isError() || receivers.empty()) return;
        const tConnector* receiver = _findReceiver(source, receivers, status);
        if (!receiver) continue;
        connections.append(tText(source.name));
        connections.append(tText(receiver->name));
        checkAllocation(connections, status);
        // A receiver that has been found isn't offered to later sources. Its name must be copied
        // before this, because the pointer leads into the list that is changed here.
        receivers.erase(receiver);
    }
}

// Answers null when no cable leads from the source to any of the receivers.
const tConnector* tKMODSyncDeviceClient::_findReceiver(const tConnector& source, tConnectors& receivers,
                                                       tStatus2& status)
{
    // The source's task serves all rounds for this source. If it can't be created, the status is
    // an error and the loop isn't entered, so _sendPulse can use _sourceTask without a check.
    _createSourceTask(source, status);
    for (tConnector& receiver : receivers) receiver.isProbed = false;
    const tConnector* found = nullptr;
    // A round tries as many receivers as there are counters for. Five receivers in one chassis,
    // none in the source's module, take a round of three and one of two. If neither counts a
    // pulse, the third _startProbes adds nothing, and the empty _probes end the search.
    while (!found && !status.isError())
    {
        _startProbes(source, receivers, status);
        if (_probes.empty()) break;
        found = _sendPulse(status);
        _endProbes(status);
    }
    // cancelConfiguration may be using the task at this moment, so it is destroyed under the lock.
    const std::scoped_lock guard(_lock);
    _sourceTask = nullptr;
    return found;
}

std::unique_ptr<tTask> tKMODSyncDeviceClient::_createTask(const tConnector& connector, uint32_t counter,
                                                          const nKVEXL200::tChannelOptions& options,
                                                          uint32_t terminalAttribute, tStatus2& status) const
{
    tNarrowString host;
    convertWideToMultiByte(_host, host, status);
    if (status.isError()) return nullptr;
    auto task = takeNew(new tTask(host), status);
    if (!task) return nullptr;
    const auto digit = static_cast<char16_t>(u'0' + counter);
    // The counter runs from 0 to 3, so one digit is enough: counter 2 gives a channel that ends in
    // "/_ctr2".
    task->createChannels(tText::joined({connector.chassis, u"/_ctr", {&digit, 1}}), options, status);
    task->setAttribute(onChannels(), terminalAttribute, tText::joined({u"/", connector.name, u"line0"}), status);
    return status.isError() ? nullptr : std::move(task);
}

void tKMODSyncDeviceClient::_createSourceTask(const tConnector& source, tStatus2& status)
{
    const std::scoped_lock guard(_lock);
    // Reporting this before _createTask makes that answer null, so a cancelled search gets no
    // source task. The exchange clears the flag, so one cancellation is reported once.
    if (std::exchange(_isCancelled, false)) report(status, statuses::configurationCancelled);
    _sourceTask =
        _createTask(source, 0, {values::channelType::counterOutput, values::counterOutputUsageType::pulseTicks},
                    attributes::counterOutputTerminal, status);
    if (!_sourceTask) return;
    _sourceTask->setAttribute(onChannels(), attributes::pulseOutputHighTicks, pulseTicks, status);
    _sourceTask->setAttribute(onChannels(), attributes::pulseOutputLowTicks, pulseTicks, status);
    // The line rests low, so the pulse starts with a rising edge, the one that _startProbe lets
    // its task count.
    _sourceTask->setAttribute(onChannels(), attributes::pulseOutputIdleLevel, values::level::low, status);
}

void tKMODSyncDeviceClient::_startProbe(const tConnector& receiver, uint32_t counter, tStatus2& status)
{
    // Held until the probe is in the list, so that cancelConfiguration never walks a list that is
    // growing. It is released before the start, or a cancellation would have to wait until the
    // start returns.
    std::unique_lock guard(_lock);
    auto task = _createTask(receiver, counter, {values::channelType::counterInput, values::usageTypeCI::countEdges},
                            attributes::countInputTerminal, status);
    if (!task) return;
    task->setAttribute(onChannels(), attributes::countInputActiveEdge, values::edge::rising, status);
    task->setAttribute(onChannels(), attributes::countDirection, values::countDirection::down, status);
    // _sendPulse takes any count other than 0 for a pulse, so counting must begin at exactly 0.
    task->setAttribute(onChannels(), attributes::initialCount, uint32_t{0}, status);
    if (!_probes.tryAppend({std::move(task), &receiver})) report(status, statuses::outOfMemory);
    guard.unlock();
    // After a failed append the status is an error, so back() is used only when it is this probe.
    if (!status.isError()) _probes.back().task->start(status);
}

// Counts on as many of the receivers that are left as their chassis have counters.
void tKMODSyncDeviceClient::_startProbes(const tConnector& source, tConnectors& receivers, tStatus2& status)
{
    tWideView chassis;
    uint32_t counter = 0;
    for (tConnector& receiver : receivers)
    {
        // Compares with the receiver before and remembers this one in the same step. The numbering
        // starts again with each group, as every chassis has counters of its own.
        if (receiver.chassis != std::exchange(chassis, receiver.chassis)) counter = 0;
        // A receiver that finds no free counter stays unmarked and gets its turn in a later round.
        // Receivers in the source's own module are never tried. The increment below comes before
        // the use, so probes get counters 1 to 3 and leave 0 to the source.
        if (receiver.isProbed || receiver.module == source.module || counter == countersPerChassis) continue;
        _startProbe(receiver, ++counter, status);
        receiver.isProbed = true;
    }
}

// Answers the first receiver that counts the pulse.
const tConnector* tKMODSyncDeviceClient::_sendPulse(tStatus2& status)
{
    // The probes must be counting already, or the pulse would pass unnoticed. That is why
    // _findReceiver calls _startProbes first. The wait below lets the pulse finish before the
    // counts are read.
    _sourceTask->start(status);
    if (auto* pulse = _sourceTask->getInterface<nKVSYN100::iTaskDoneAccessor>(status))
        pulse->waitUntilDone(pulseTimeout, status);
    _sourceTask->stop(status);
    for (const tProbe& probe : _probes)
    {
        double count = 0;
        probe.task->read({&count, 1}, countTimeout, status);
        if (status.isError()) break;
        if (count != 0) return probe.receiver;
    }
    return nullptr;
}

void tKMODSyncDeviceClient::_endProbes(tStatus2& status)
{
    const std::scoped_lock guard(_lock);
    for (const tProbe& probe : _probes) probe.task->stop(status);
    // The next round creates tasks on the same counters, so these have to be gone by then.
    _probes = {};
}

void tKMODSyncDeviceClient::cancelConfiguration(tStatus2& status)
{
    if (status.isError()) return;
    const std::scoped_lock guard(_lock);
    // Set in addition to the aborts, because there may be no task right now. The lock keeps the
    // tasks alive while they are aborted.
    _isCancelled = true;
    for (const tProbe& probe : _probes) probe.task->abort(status);
    if (_sourceTask) _sourceTask->abort(status);
}

tObject* tKMODSyncDeviceClient::getInterface(const tClass& wanted, tStatus2& status)
{
    const bool isOffered = wanted == staticGetClass<iSyncConnectionsConfigurationStrategy>() ||
                           wanted == staticGetClass<iRemoteTargetSupportInitialization>();
    // An unknown interface is answered with null and isn't an error.
    return isOffered && !status.isError() ? this : nullptr;
}

void tKMODSyncDeviceClient::setRemoteTarget(tWideView host, tStatus2& status)
{
    if (status.isError()) return;
    _host.assign(host);
    checkAllocation(_host, status);
}

}
}
