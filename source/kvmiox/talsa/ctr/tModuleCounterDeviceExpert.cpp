/*
 * Opens a module for a counter task and links the module's channels with the expert in _parent.
 * initialize opens the shared context, checks that the product has counter caps, lets the subclass
 * set itself up in _setUp, and only then marks the expert ready. Timing analysis is refused until
 * that has succeeded; it then goes to the child experts in the order they were added.
 */
#include "kvmiox/talsa/ctr/tModuleCounterDeviceExpert.h"

#include "kvaqxfu/physicalChannels.h"
#include "kvkiwano/statusGuards.h"

using namespace nKVEXL200;

namespace nKVMEX100
{

using tExpert = tModuleCounterDeviceExpert;

void tExpert::initialize(iTaskFacade& task, nKVDVC100::IcfsObjectEZPtr configuration, tStatus2& status)
{
    if (status.isError()) return;
    const tDeviceIdentifierStatusAppender guard(_context.device, status);
    if (_context.task) report(status, statuses::internalFault);
    _context.openModule(task, std::move(configuration), status);
    if (!status.isError() && !_context.product->counterCaps.module) report(status, statuses::internalFault);
    if (status.isError()) return;
    _setUp(status);
    // Set last, so that a failed _setUp leaves an expert that _isReady refuses.
    _isInitialized = !status.isError();
}

bool tExpert::_isReady(tStatus2& status) const
{
    if (!_isInitialized) report(status, statuses::internalFault);
    return !status.isError();
}

void tExpert::addChildExpert(iDeviceExpert& child, tStatus2& status)
{
    // Only the pointer is kept, so the child has to live as long as this expert may call it.
    if (!status.isError() && !_children.tryAppend(&child)) report(status, statuses::outOfMemory);
}

void tExpert::analyzeTiming(tStatus2& status)
{
    if (!_isReady(status)) return;
    const tDeviceIdentifierStatusAppender guard(_context.device, status);
    for (iDeviceExpert* child : _children) child->analyzeTiming(status);
}

iChannelExpert* tExpert::_createParentChannel(const tCaseInsensitiveWString& name,
                                              const tPhysicalChannelConfigurationItr& place, tStatus2& status)
{
    if (!_parent) report(status, statuses::internalFault);
    if (status.isError()) return nullptr;
    iChannelExpert* channel = _parent->createChannel(name, place.getParentPhysicalChannelConfigurationItr(), status);
    if (!channel) report(status, statuses::internalFault);
    return status.isError() ? nullptr : channel;
}

void tExpert::_disableParentChannel(const tCaseInsensitiveWString& name, tStatus2& status)
{
    if (_parent) withOwnStatus(status, [&](tStatus2& own) { _parent->disableChannel(name, own); });
}

}
