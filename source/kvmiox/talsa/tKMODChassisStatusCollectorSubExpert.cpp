#include "kvmiox/talsa/tKMODChassisStatusCollectorSubExpert.h"

#include "kvaqxfu/iDeviceExpert.h"

namespace nKVMEX100
{

using tNames = tVector<tCaseInsensitiveWString>;

void tKMODChassisStatusCollectorSubExpert::initialize(const tModules& modules, tMIOAttributeMap& attributes,
                                                      tStatus2& status)
{
    if (status.isError()) return;
    _modules = &modules;
    _status.retrieval = _list.retrieval = this;
    attributes.addAttributes(listOf(&_status, hasList() ? &_list : nullptr), status);
}

bool tKMODChassisStatusCollectorSubExpert::servesAttribute(uint32_t id, tStatus2& status) const
{
    if (status.isError() || !_modules || !ownsAttribute(id)) return false;
    const uint32_t collected = hasList() ? _list.getID() : _status.getID();
    return std::ranges::any_of(*_modules, [&](nKVEXL200::iDeviceExpert* module) {
        return module->queryDeviceAttributePtr(collected, status) != nullptr;
    });
}

void tKMODChassisStatusCollectorSubExpert::retrieve(iAttribute& attribute, tStatus2& status)
{
    if (&attribute == &_list)
        handOutList(status);
    else if (&attribute != &_status)
        report(status, statuses::internalFault);
    else if (hasList())
        collectLists(status);
    else
        collectBits(status);
}

void tKMODChassisStatusCollectorSubExpert::collectLists(tStatus2& status)
{
    tNames all;
    for (nKVEXL200::iDeviceExpert* module : *_modules)
        if (tTextListAttribute* reported = optionalAttribute<tNames>(*module, _list.getID(), status))
            all.appendAll(reported->getValue(status));
    if (status.isError()) return;
    checkAllocation(all, status);
    _status.setValueIfChanged(!all.empty(), status);
    _list.setValueIfChanged(all, status);
    _listIsFresh = true;
}

void tKMODChassisStatusCollectorSubExpert::collectBits(tStatus2& status)
{
    uint32_t all = 0;
    for (nKVEXL200::iDeviceExpert* module : *_modules)
        if (tU32Attribute* reported = optionalAttribute<uint32_t>(*module, _status.getID(), status))
            all |= reported->getValue(status);
    _status.setValueIfChanged(all, status);
}

void tKMODChassisStatusCollectorSubExpert::handOutList(tStatus2& status)
{
    if (std::exchange(_listIsFresh, false)) return;
    _list.currentValue.clear();
    report(status, statuses::statusListReadFirst);
}

}
