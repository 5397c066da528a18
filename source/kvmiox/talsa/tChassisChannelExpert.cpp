/*
 * Registers the attributes of a channel's chassis link, answers lookups for them and takes in the
 * values the task has settled on. The constructor only binds attribute IDs. A derived link has to
 * call _setUp before _heedRemoteChassis, which reads the context stored there. A lookup tries the
 * link's own map first and then climbs to the parent.
 */
#include "kvmiox/talsa/tChassisChannelExpert.h"

#include "kvmiox/tExpertContext.h"
#include "numbers/values.h"

namespace nKVMEX100
{

tChassisChannelExpert::tChassisChannelExpert(const tAttributeIDs& ids)
    : mechanism(ids.mechanism), condition(ids.condition), usbRequestSize(ids.usbRequestSize),
      usbRequestCount(ids.usbRequestCount), _rawFormat(ids.rawFormat)
{}

void tChassisChannelExpert::_setUp(const tExpertContext& context, tAttributeHash hash,
                                   const tCaseInsensitiveWString& name, iChannelExpert* parent, tStatus2& status)
{
    initialize(name, *context.task, parent, status);
    _context = &context;
    _attributes.initialize(context.task, hash, status);
    // Where the context keeps no time, a null stands in for _onSyncUnlock, so the map doesn't hold
    // it. _ignoreSyncLoss tests the same condition before it sets a value, and the two have to
    // stay in step.
    _attributes.addAttributes(listOf(&_text, &_channelType, &_rawFormat, &_slotNumber, &mechanism, &condition,
                                     &usbRequestSize, &usbRequestCount, context.keepsTime() ? &_onSyncUnlock : nullptr),
                              status);
}

// Nobody watches the synchronisation of another host's chassis.
void tChassisChannelExpert::_heedRemoteChassis(tStatus2& status)
{
    if (_context->remote) _ignoreSyncLoss(status);
}

void tChassisChannelExpert::_ignoreSyncLoss(tStatus2& status)
{
    if (_context->keepsTime()) _onSyncUnlock.setValueIfChanged(values::syncUnlockBehavior::ignore, status);
}

void tChassisChannelExpert::applyTransferValues(const tTransferValues& task, tStatus2& status)
{
    mechanism.setValueIfChanged(task.mechanism, status);
    condition.setValueIfChanged(task.condition, status);
    usbRequestSize.setValueIfChanged(task.usbRequestSize, status);
    usbRequestCount.setValueIfChanged(task.usbRequestCount, status);
}

iAttribute* tChassisChannelExpert::queryChannelAttributePtr(uint32_t id, tStatus2& status)
{
    if (status.isError()) return nullptr;
    const bool isOfRequests = id == usbRequestSize.getID() || id == usbRequestCount.getID();
    // Before _setUp there is no context, and the link then counts as not being on USB.
    const bool isOnUsb = _context && _context->product->busCaps->kind == busKind::usb;
    // A USB request ID on another bus skips the own map, although _setUp has added the attribute
    // there. The answer then comes from the parent, or is null without one.
    iAttribute* own = isOfRequests && !isOnUsb ? nullptr : _attributes.getAttributePtr(id, status);
    return own || !_parent ? own : _parent->queryChannelAttributePtr(id, status);
}

void tChassisChannelExpert::exportChannelAttributes(iObjectWriter& out, tStatus2& status)
{
    _attributes.exportUserDesiredValues(out, status);
}

}
