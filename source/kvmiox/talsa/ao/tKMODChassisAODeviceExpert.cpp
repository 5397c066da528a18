/*
 * Builds the chassis's side of an analog-output task and puts its control operations in order.
 * initialize opens the context, creates the timing expert that the product names, and then
 * prepares the converters, the watchers and the transfers, which share the state in _output.
 * Modules and channels are added after that, and compile picks one of the transfers as _transfer.
 * addControlOperations adds nothing before that choice, and then lists timing, modules, converters
 * and transfer in an order of its own for each step.
 */
#include "kvmiox/talsa/ao/tKMODChassisAODeviceExpert.h"

#include "kvaqxfu/physicalChannels.h"
#include "kvkiwano/statusGuards.h"
#include "kvmiox/initializerFor/productCapabilityTable.h"
#include "kvmiox/talsa/ao/aoAttributeHashes.h"
#include "kvmiox/talsa/ao/tKMODChassisAOTimingExpert.h"
#include "kvobxu/tClass.h"

using namespace nKVEXL200;
using nKVRTL100::tEnvironmentID;

namespace nKVMEX100
{
namespace
{

const tRegistration<tKMODChassisAODeviceExpert> registration{"nKVMEX100::tKMODChassisAODeviceExpert"};

constexpr tStatusIDs moduleStatuses[] = {{attributes::outputStatus1Reported, attributes::outputStatus1Channels},
                                         {attributes::outputStatus2Reported, attributes::outputStatus2Channels},
                                         {attributes::outputStatus3Reported, attributes::outputStatus3Channels},
                                         {attributes::outputStatus4Reported, attributes::outputStatus4Channels}};

}

tKMODChassisAODeviceExpert::tKMODChassisAODeviceExpert()
    : tChassisDeviceExpert(attributes::outputSyncUnlocked, attributes::outputSyncUnlockedChannels)
{}

tKMODChassisAODeviceExpert::~tKMODChassisAODeviceExpert() = default;

void tKMODChassisAODeviceExpert::initialize(iTaskFacade& task, nKVDVC100::IcfsObjectEZPtr configuration,
                                            tStatus2& status)
{
    // A context that already has a task shows that this is a second call.
    if (_context.task) report(status, statuses::internalFault);
    if (status.isError()) return;
    const tDeviceIdentifierStatusAppender guard(_context.device, status);
    _context.openChassis(task, std::move(configuration), status);
    // caps() dereferences this pointer, so a product without output capabilities has to be turned
    // away before the first use of caps() below.
    if (!status.isError() && !_context.product->aoCaps.chassis) report(status, statuses::productNotFound);
    if (status.isError()) return;

    addAttributes(status);
    _timing = newInstanceOf<tKMODChassisAOTimingExpert>(caps().timingExpert, status);
    // Without a timing expert nothing below can work. The return leaves _isInitialized false, so
    // _timingExpert keeps answering null.
    if (!_timing) return;
    _timing->initialize(_context, status);
    // The converters come before the transfers, because the immediate transfer is given their
    // settings ID. The watchers likewise need the ID of the timing's controller, which is why the
    // timing is initialized first.
    _converters.initialize(task, tEnvironmentID::kernelMode(), caps().dacSupervisor, status);
    _initializeWatchers(_timing->controller().getSettingsID(), status);
    initializeTransfers(status);
    _isInitialized = !status.isError();
}

void tKMODChassisAODeviceExpert::addAttributes(tStatus2& status)
{
    _initializeAttributes(hashes::tKMODChassisAODeviceExpertAttributeHash{}, moduleStatuses, status);
    _attributes.addAttributes(listOf(&_output.bufferSize, &_output.onboardBufferSize, &_output.regenerationMode,
                                     &_output.waitMode, &_output.waitTime),
                              status);
    runProductInstaller(tableColumn::aoDevice, *_context.product, _attributes, status);
}

void tKMODChassisAODeviceExpert::initializeTransfers(tStatus2& status)
{
    if (status.isError()) return;
    // The transfers were constructed with a reference to _output, so the timing and its controller
    // are filled in before any of them is initialized.
    _output.timing = _timing.get();
    _output.controller = &_timing->controller();
    _waiting.initialize(*_context.task);
    _onboard.initialize(status);
    _streamed.initialize(status);
    // suitedTransfer asks for the same capability, so a single-point transfer that was left out
    // here is not chosen later.
    if (caps().singlePoint) _singlePoint.initialize(status);
    _immediate.initialize(_converters.getSettingsID(), status);
}

void tKMODChassisAODeviceExpert::addChildExpert(iDeviceExpert& module, tStatus2& status)
{
    // A module for which _addModule answers no timing expert isn't passed on to the chassis's
    // timing.
    if (iTimingExpert* timing = _addModule(module, status)) _timing->addModuleTimingExpert(*timing, status);
}

const nKVMRX100::tChannelCaps* tKMODChassisAODeviceExpert::findChannelCaps(
    const tPhysicalChannelConfigurationItr& place, tStatus2& status) const
{
    const auto& names = place.getPhysicalChannelConfigurationRef().getPhysicalChannelNameVtrRef();
    // Only the first name of the configuration counts. An empty list gives an empty name, because
    // front() must not be called on it.
    const tWideView name = names.empty() ? tWideView() : names.front().view();
    const nKVMRX100::tChannelCaps* found = findAOChannelCaps(*_context.product->channelCaps, name, status);
    if (!found)
        report(status, statuses::physicalChannelNotFound)
            .item(reportItem::deviceGUID, _context.device)
            .item(reportItem::physicalChannelName, name);
    return found;
}

iChannelExpert* tKMODChassisAODeviceExpert::createChannel(const tCaseInsensitiveWString& name,
                                                          const tPhysicalChannelConfigurationItr& place,
                                                          tStatus2& status)
{
    if (!_isReady(status) || !checkAllocation(name, status)) return nullptr;
    const nKVMRX100::tChannelCaps* channelCaps = findChannelCaps(place, status);
    iChannelExpert* parent = createParentChannel(_parent, name, place, status);
    // A failed lookup has put an error into the status, so this return also keeps channelCaps from
    // being dereferenced below while it is null.
    if (status.isError()) return nullptr;

    auto channel = takeNew(new tKMODChassisAOChannelExpert, status);
    if (channel) channel->setUp(_context, name, static_cast<uint32_t>(channelCaps->index), parent, status);
    return keepChannel<tChassisChannelExpert>(_channels, std::move(channel), _parent, name, status);
}

void tKMODChassisAODeviceExpert::disableChannel(const tCaseInsensitiveWString& name, tStatus2& status)
{
    if (!checkAllocation(name, status)) return;
    // The parent is told only if the name was found among the chassis's own channels.
    if (const auto leaving = takeChannel(_channels, name); leaving && _parent) _parent->disableChannel(name, status);
}

tChassisTimingExpert* tKMODChassisAODeviceExpert::_timingExpert()
{
    return _isInitialized ? _timing.get() : nullptr;
}

tObject* tKMODChassisAODeviceExpert::queryExpertInterface(const tClass& wanted, tStatus2& status)
{
    // Before initialize has succeeded, _waiting has no task yet, so the request goes to the base
    // class instead.
    if (!status.isError() && _isInitialized && wanted == staticGetClass<iWaitForNextSampleClockExpert>())
        return &_waiting;
    return tChassisDeviceExpert::queryExpertInterface(wanted, status);
}

// The modules' FIFOs can take samples before the transfer sends any. The engine is made ready before the transfer
// starts, because in a controller a stream sets its engine off itself.
void tKMODChassisAODeviceExpert::addControlOperations(tStep step, tControlList& list, tStatus2& status)
{
    if (status.isError() || !_transfer) return;
    // The timing takes a step of its own, because starting and stopping each call it twice: once
    // for the step itself and once for prepareStart or finishStop.
    const auto addTiming = [&](tStep its) { _timing->addControlOperations(its, list, status); };
    const auto addTransfer = [&] { _transfer->addControlOperations(step, list, status); };
    // The modules keep the order in which they were added in all four steps, also when they are
    // stopped.
    const auto addModules = [&] { addOperationsOfModules(_modules, tOrder::asAdded, step, list, status); };
    if (step == tStep::commit)
    {
        _watchdog.addControlOperations(step, list, status);
        addTiming(step);
        addModules();
        addOperation(list, _converters, step, status);
        addTransfer();
    }
    if (step == tStep::start)
    {
        // The timing's own start comes after modules and transfer, so that no sample clock runs
        // before they are ready. The monitor follows last, when there is something to watch.
        addModules();
        addTiming(tStep::prepareStart);
        addTransfer();
        addTiming(step);
        _syncMonitor.addControlOperations(step, list, status);
    }
    if (step == tStep::stop)
    {
        // This is the exact reverse of the start: the monitor leaves first, the clock stops before
        // the transfer and the modules do, and finishStop undoes prepareStart at the end.
        _syncMonitor.addControlOperations(step, list, status);
        addTiming(step);
        addTransfer();
        addModules();
        addTiming(tStep::finishStop);
    }
    if (step == tStep::uncommit)
    {
        // This isn't a plain reversal of the commit. Timing and modules change places, and so do
        // converters and transfer, but the modules and the timing still come before the transfer.
        // The watchdog, committed first, is released last.
        addModules();
        addTiming(step);
        addTransfer();
        addOperation(list, _converters, step, status);
        _watchdog.addControlOperations(step, list, status);
    }
}

}
