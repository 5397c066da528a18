#include "kvmiox/talsa/tModuleDeviceExpert.h"

#include "kvkiwano/statusGuards.h"

using namespace nKVEXL200;

namespace nKVMEX100
{

using tExpert = tModuleDeviceExpert;

void tExpert::initialize(iTaskFacade& task, nKVDVC100::IcfsObjectEZPtr configuration, tStatus2& status)
{
    if (status.isError()) return;
    const tDeviceIdentifierStatusAppender guard(_context.device, status);
    if (_context.task) report(status, _refusal, _sourceFile);
    _context.openModule(task, std::move(configuration), status);
    if (status.isError()) return;
    _setUp(status);
    _isInitialized = !status.isError();
}

bool tExpert::_isReady(tStatus2& status) const
{
    if (!_isInitialized) report(status, _refusal, _sourceFile);
    return !status.isError();
}

void tExpert::_run(void (tExpert::*step)(tStatus2&), tStatus2& status)
{
    if (!_isReady(status)) return;
    const tDeviceIdentifierStatusAppender guard(_context.device, status);
    (this->*step)(status);
}

void tExpert::setParentExpert(iDeviceExpert& parent, tStatus2& status)
{
    if (!status.isError()) _parent = &parent;
}

void tExpert::addChildExpert(iDeviceExpert& child, tStatus2& status)
{
    if (!status.isError() && !_children.tryAppend(&child)) report(status, statuses::outOfMemory, _sourceFile);
}

void tExpert::_analyzeTimingOfChildren(tStatus2& status)
{
    for (iDeviceExpert* child : _children) child->analyzeTiming(status);
}

iTimingExpert* tExpert::_timingOfParent(tStatus2& status) const
{
    return castTo<iTimingExpert>(_parent->queryExpertInterface(staticGetClass<iTimingExpert>(), status), status);
}

void tExpert::exportDeviceAttributes(iObjectWriter& out, tStatus2& status)
{
    _attributes.exportUserDesiredValues(out, status);
}

tObject* tExpert::queryExpertInterface(const tClass& wanted, tStatus2& status)
{
    const bool isOwn = wanted == staticGetClass<iDeviceExpert>() || wanted == staticGetClass<iDeviceExpertAccessor>();
    return isOwn && !status.isError() ? this : nullptr;
}

iAttribute* tExpert::queryDeviceAttributePtr(uint32_t id, tStatus2& status)
{
    return _isInitialized ? _queryAttribute(id, status) : nullptr;
}

const nKVMRX100::tConnectorCaps* tExpert::getCapabilityRecord(tStatus2& status)
{
    if (!_isReady(status)) return nullptr;
    const auto& connector = _context.product->moduleCaps->connector;
    return connector ? &*connector : nullptr;
}

}
