#include "kvmiox/talsa/tModuleDeviceExpert.h"

#include "kvkiwano/statusGuards.h"
#include "kvmiorlp/tKMODCartridgeCaps.h"
#include "kvmiox/capabilityRecords.h"

using namespace nKVEXL200;

namespace nKVMEX100
{

void tModuleDeviceExpert::initialize(iTaskFacade& task, nKVDVC100::IcfsObjectEZPtr configuration, tStatus2& status)
{
    if (status.isError()) return;
    const tDeviceIdentifierStatusAppender guard(_context.device, status);
    if (_context.task) report(status, _refusal);
    _context.openModule(task, std::move(configuration), status);
    if (status.isError()) return;
    _setUp(status);
    _isInitialized = !status.isError();
}

bool tModuleDeviceExpert::_isReady(tStatus2& status) const
{
    if (!_isInitialized) report(status, _refusal);
    return !status.isError();
}

void tModuleDeviceExpert::_run(void (tModuleDeviceExpert::*step)(tStatus2&), tStatus2& status)
{
    if (!_isReady(status)) return;
    const tDeviceIdentifierStatusAppender guard(_context.device, status);
    (this->*step)(status);
}

void tModuleDeviceExpert::setParentExpert(iDeviceExpert& parent, tStatus2& status)
{
    if (!status.isError()) _parent = &parent;
}

void tModuleDeviceExpert::addChildExpert(iDeviceExpert& child, tStatus2& status)
{
    if (!status.isError() && !_children.tryAppend(&child)) report(status, statuses::outOfMemory);
}

void tModuleDeviceExpert::_analyzeTimingOfChildren(tStatus2& status)
{
    for (iDeviceExpert* child : _children) child->analyzeTiming(status);
}

iTimingExpert* tModuleDeviceExpert::_timingOfParent(tStatus2& status) const
{
    return castTo<iTimingExpert>(_parent->queryExpertInterface(staticGetClass<iTimingExpert>(), status), status);
}

void tModuleDeviceExpert::exportDeviceAttributes(iObjectWriter& out, tStatus2& status)
{
    _attributes.exportUserDesiredValues(out, status);
}

tObject* tModuleDeviceExpert::queryExpertInterface(const tClass& wanted, tStatus2& status)
{
    const bool isOwn = wanted == staticGetClass<iDeviceExpert>() || wanted == staticGetClass<iDeviceExpertAccessor>();
    return isOwn && !status.isError() ? this : nullptr;
}

iAttribute* tModuleDeviceExpert::queryDeviceAttributePtr(uint32_t id, tStatus2& status)
{
    return _isInitialized ? _queryAttribute(id, status) : nullptr;
}

const nKVMRX100::tConnectorCaps* tModuleDeviceExpert::getCapabilityRecord(tStatus2& status)
{
    return _isReady(status) ? getConnector(_context.configuration, *_context.product, status) : nullptr;
}

}
