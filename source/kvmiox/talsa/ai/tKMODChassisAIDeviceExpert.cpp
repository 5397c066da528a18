/*
 * Runs the chassis's side of an analog-input task, from opening the chassis to arming its
 * subsystem. initialize fills the context first, then the subsystem's record, the transfers and
 * the timing, and sets _isInitialized only if all of that went well. createChannel and
 * disableChannel keep the chassis's channels in step with those of the parent device, and the
 * analyze methods then order the channels and check the timing before a compile. The timing, the
 * subsystem's settings and the channel list are shared with the sub-experts, which refer to them
 * in place.
 */
#include "kvmiox/talsa/ai/tKMODChassisAIDeviceExpert.h"

#include "kvaqxfu/physicalChannels.h"
#include "kvkiwano/statusGuards.h"
#include "kvmiox/ai/aiAttributeHashes.h"
#include "kvmiox/initializerFor/productCapabilityTable.h"

using namespace nKVEXL200;

namespace nKVMEX100
{
namespace
{

const tRegistration<tKMODChassisAIDeviceExpert> registration{"nKVMEX100::tKMODChassisAIDeviceExpert"};

// Each row pairs the attribute that tells whether a status was reported with the one that lists
// the channels concerned. A mismatched row would name the wrong channels for a status.
constexpr tStatusIDs moduleStatuses[] = {{attributes::aiStatus1Reported, attributes::aiStatus1Channels},
                                         {attributes::aiStatus2Reported, attributes::aiStatus2Channels},
                                         {attributes::aiStatus3Reported, attributes::aiStatus3Channels},
                                         {attributes::aiStatus4Reported, attributes::aiStatus4Channels},
                                         {attributes::aiStatus5Reported, attributes::aiStatus5Channels},
                                         {attributes::aiStatus6Reported, attributes::aiStatus6Channels},
                                         {attributes::aiStatus7Reported, attributes::aiStatus7Channels},
                                         {attributes::aiStatus8Reported, attributes::aiStatus8Channels},
                                         {attributes::aiStatus9Reported, attributes::aiStatus9Channels},
                                         {attributes::aiStatus10Reported, attributes::aiStatus10Channels},
                                         {attributes::aiStatus11Reported, attributes::aiStatus11Channels},
                                         {attributes::aiStatus12Reported, attributes::aiStatus12Channels}};

}

void tKMODChassisAIDeviceExpert::initialize(iTaskFacade& task, nKVDVC100::IcfsObjectEZPtr configuration,
                                            tStatus2& status)
{
    if (status.isError()) return;
    const tDeviceIdentifierStatusAppender guard(_context.device, status);
    if (_context.task) forgetEarlierTask();
    _context.openChassis(task, std::move(configuration), status);
    // caps() dereferences this pointer, so a product without analog-input capabilities of a
    // chassis has to be turned away before the lines below use it.
    if (!status.isError() && !_context.product->aiCaps.chassis) report(status, statuses::productNotFound);
    if (status.isError()) return;

    _addAttributes(hashes::tKMODChassisAIDeviceExpertAttributeHash{}, moduleStatuses, status);
    if (caps().singlePoint) _attributes.addAttribute(_singlePointSetting, status);
    _subsystem.initialize(task, nKVRTL100::tEnvironmentID::kernelMode(), caps().subsystemSupervisor, status);
    _initializeSubsystem(_subsystem.settings.data, inputEngineMask(_context), status);
    _waiting.initialize(task);
    _dma.initialize(status);
    if (caps().singlePoint) _singlePoint.initialize(status);
    runProductInstaller(tableColumn::aiDevice, *_context.product, _attributes, status);

    _timing.initialize(_context, _channels, _subsystem, _filterLines, status);

    // The modules' timing experts are added after _timing has been initialized. On a repeated call
    // they have to be added again, because forgetEarlierTask has replaced _timing by a new object.
    for (iDeviceExpert* module : _modules)
        if (iTimingExpert* timing = timingExpertOf(*module, status)) _timing.addModuleTimingExpert(*timing, status);
    _isInitialized = !status.isError();
}

void tKMODChassisAIDeviceExpert::forgetEarlierTask()
{
    // Cleared first, so that an initialization that fails later doesn't leave the expert looking
    // ready from the earlier task.
    _isInitialized = false;
    _transfer = nullptr;
    _waiting.setSupervisorID(noRuntimePrimitiveID);
    // In place, because the modules and the transfers point to it.
    std::destroy_at(&_timing);
    // The new object gets the address of the old one, so references such as the one in _input stay
    // usable. Its state is that of a fresh object, and it needs initialize again.
    std::construct_at(&_timing);
    _subsystem.settings.subsystem = {};
    _subsystem.settings.data = {};
}

iChannelExpert* tKMODChassisAIDeviceExpert::createChannel(const tCaseInsensitiveWString& name,
                                                          const tPhysicalChannelConfigurationItr& place,
                                                          tStatus2& status)
{
    if (!_isReady(status)) return nullptr;
    // The parent's channel is made first because setUp takes it as an argument. If that fails, no
    // chassis channel is created.
    iChannelExpert* parent = createParentChannel(_parent, name, place, status);
    if (status.isError()) return nullptr;
    auto channel = takeNew(new tKMODChassisAIChannelExpert, status);
    // takeNew can give back nothing, and then there is no channel to set up. keepChannel gets the
    // status either way.
    if (channel) channel->setUp(_context, name, place.getPhysicalChannelConfigurationRef(), parent, status);
    return keepChannel<tChassisChannelExpert>(_channels, std::move(channel), _parent, name, status);
}

void tKMODChassisAIDeviceExpert::disableChannel(const tCaseInsensitiveWString& name, tStatus2& status)
{
    if (!checkAllocation(name, status)) return;
    // What was taken out of the list is held until the method ends, so it is released only after
    // the parent has disabled its own channel.
    const auto leaving = takeChannel(_channels, name);
    if (_parent) _parent->disableChannel(name, status);
}

void tKMODChassisAIDeviceExpert::analyzeChannels(tStatus2& status)
{
    if (status.isError()) return;
    const tDeviceIdentifierStatusAppender guard(_context.device, status);
    // The offsets in the scan follow the order of _channels, so the order has to be settled before
    // a compile lays out the samples.
    _digitizer.moveGroundReferenceChannelFirst(status);
}

void tKMODChassisAIDeviceExpert::analyzeTiming(tStatus2& status)
{
    if (!_isReady(status)) return;
    const tDeviceIdentifierStatusAppender guard(_context.device, status);
    // The modules go first, so the chassis analyzes its timing after they have dealt with theirs.
    for (iDeviceExpert* module : _modules) module->analyzeTiming(status);
    _timing.analyzeTiming(status);
    _verifySyncMonitor(status);
}

tObject* tKMODChassisAIDeviceExpert::queryExpertInterface(const tClass& wanted, tStatus2& status)
{
    // The waiting expert is offered only after a successful initialize. Before that, or with an
    // error in the status, the question goes to the base class.
    if (!status.isError() && _isInitialized && wanted == staticGetClass<iWaitForNextSampleClockExpert>())
        return &_waiting;
    return tChassisInputDeviceExpert::queryExpertInterface(wanted, status);
}

void tKMODChassisAIDeviceExpert::addControlOperations(tStep step, tControlList& list, tStatus2& status)
{
    tChassisInputDeviceExpert::addControlOperations(step, list, status);
    // The cartridge timer is connected when all else is set up.
    if (step == tStep::commit) _timing.addTimerRoutes(list, status);
}

void tKMODChassisAIDeviceExpert::_addArmingOperations(tControlList& list, tStatus2& status)
{
    addOperation(list, _subsystem, controls::primitive::armAISubsystem, status);
}

}
