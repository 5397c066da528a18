/*
 * Gathers the modules of a chassis, picks the transfer of a compile and routes queries to whoever
 * can answer them. A derived expert supplies the timing expert and runs the protected steps: first
 * the attributes and watchers are initialized, then modules are added, and later the transfer is
 * picked and the watchers are committed. Queries read what these steps have left in
 * _isInitialized, _transfer and the attribute map.
 */
#include "kvmiox/talsa/tChassisDeviceExpert.h"

#include "kvmiox/talsa/tChassisTimingExpert.h"
#include "numbers/values.h"

using namespace nKVEXL200;

namespace nKVMEX100
{

void* tChassisDeviceExpert::___CPPKRLDynamicCast(const void* key)
{
    return castByKey<iDeviceExpert, iTerminalProviderExpert, iControlProviderExpert>(this, key);
}

bool tChassisDeviceExpert::_isReady(tStatus2& status) const
{
    // A status that already carries an error gives false as well, even when the expert is
    // initialized.
    if (!_isInitialized) report(status, statuses::missingObject);
    return !status.isError();
}

void tChassisDeviceExpert::_initializeAttributes(tAttributeHash hash, std::span<const tStatusIDs> collected,
                                                 tStatus2& status)
{
    // The map has to be initialized before it takes attributes, and before the status collectors
    // are given it.
    _attributes.initialize(_context.task, hash, status);
    _attributes.addAttributes(listOf(&_syncUnlock.unlocked, &_syncUnlock.channels), status);
    _statuses.initialize(collected, _modules, _attributes, status);
}

void tChassisDeviceExpert::_initializeWatchers(uint32_t engineSettingsID, tStatus2& status)
{
    _link.initialize(_context, status);
    _syncMonitor.initialize(_context, nKVRTL100::tEnvironmentID::userMode(), engineSettingsID, status);
    _watchdog.initialize(_context, status);
}

void tChassisDeviceExpert::setParentExpert(iDeviceExpert& parent, tStatus2& status)
{
    if (!status.isError()) _parent = &parent;
}

iTimingExpert* tChassisDeviceExpert::_addModule(iDeviceExpert& module, tStatus2& status)
{
    // The timing expert is looked up before the module is appended, so a module without one never
    // enters _modules. If appending fails, the caller gets null although a timing expert was
    // found.
    iTimingExpert* timing = _isReady(status) ? timingExpertOf(module, status) : nullptr;
    if (timing && !_modules.tryAppend(&module)) report(status, statuses::outOfMemory);
    return status.isError() ? nullptr : timing;
}

void tChassisDeviceExpert::_verifySyncMonitor(tStatus2& status)
{
    _syncMonitor.verify(*_timingExpert(), {values::sampleTimingType::onDemand}, _channels, status);
}

void tChassisDeviceExpert::_pickTransfer(iDataTransferSubExpert& chosen,
                                         std::initializer_list<iDataTransferSubExpert*> all, tStatus2& status)
{
    _transfer = &chosen;
    // Transfers are compared by address, so the chosen one may stand in the list and still keeps
    // what it holds. Picking the second of two releases just the first.
    for (iDataTransferSubExpert* other : all)
        if (other != _transfer) other->release(status);
}

void tChassisDeviceExpert::_commitWatchers(tStatus2& status)
{
    // The timing expert is dereferenced unchecked, so this may run only once the expert is ready.
    tChassisTimingExpert& timing = *_timingExpert();
    _watchdog.commit(timing, status);
    _syncMonitor.compile(_syncUnlock, timing, timing.timeSynchronisation(), _channels, status);
}

tObject* tChassisDeviceExpert::queryExpertInterface(const tClass& wanted, tStatus2& status)
{
    if (status.isError()) return nullptr;
    if (wanted == staticGetClass<iTerminalProviderExpert>() || wanted == staticGetClass<iControlProviderExpert>())
        return this;
    // Timing interfaces are answered by the timing expert, which may still be null before
    // initialization. Waiting for a timestamp is offered only after it, because the answer depends
    // on a context that must be filled in first.
    if (wanted == staticGetClass<iTimingExpert>() || wanted == staticGetClass<iSupportedSyncStrategies>() ||
        (wanted == staticGetClass<iWaitForValidTimestamp>() && _isInitialized && _context.keepsTime()))
        return _timingExpert();
    return nullptr;
}

iAttribute* tChassisDeviceExpert::queryDeviceAttributePtr(uint32_t id, tStatus2& status)
{
    if (status.isError() || !_isInitialized) return nullptr;
    // The two sync attributes are in _attributes too, so they have to be caught first. A plain map
    // lookup would bypass the monitor, which needs the timing expert and the channels for its
    // answer.
    if (_syncUnlock.holds(id))
        return _syncMonitor.queryUnlockAttribute(_syncUnlock, id, *_timingExpert(), _channels, status);
    return _statuses.holds(id) ? _statuses.queryAttribute(id, status) : _attributes.getAttributePtr(id, status);
}

void tChassisDeviceExpert::exportDeviceAttributes(iObjectWriter& out, tStatus2& status)
{
    _attributes.exportUserDesiredValues(out, status);
}

void tChassisDeviceExpert::addTerminals(tTerminalList& terminals, bool& handled, tStatus2& status)
{
    if (_transfer) _transfer->addTerminals(terminals, handled, status);
}

}
