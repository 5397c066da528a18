#include "kvfwku/tChangeList.h"

namespace nKVRTL100
{

tPrimitiveSpecification::tPrimitiveSpecification(const iPrimitiveSettings& record, std::string_view supervisor,
                                                 const tEnvironmentID& itsEnvironment, tStatus2& status)
{
    if (status.isError()) return;
    id = record.getRuntimePrimitiveID(status);
    if (id == noRuntimePrimitiveID) report(status, statuses::internalFault);
    settings = cloneOf(record, status);
    supervisorClassName.assign(supervisor);
    environment = itsEnvironment;
    checkAllocation(supervisorClassName, status);
    checkAllocation(environment, status);
}

void tChangeList::addPrimitiveSettings(const iPrimitiveSettings& record, std::string_view supervisorClassName,
                                       const tEnvironmentID& environment, tStatus2& status)
{
    append({tKind::add, {record, supervisorClassName, environment, status}}, status);
}

void tChangeList::updatePrimitiveSettings(const iPrimitiveSettings& record, const tEnvironmentID& environment,
                                          uint32_t mode, tStatus2& status)
{
    append({tKind::update, {record, {}, environment, status}, mode}, status);
}

void tChangeList::removePrimitiveSettings(uint32_t id, const tEnvironmentID&, tStatus2& status)
{
    tChange removal{tKind::remove, {}};
    removal.primitive.id = id;
    append(std::move(removal), status);
}

void tChangeList::clear(tStatus2& status)
{
    if (!status.isError()) _changes.clear();
}

void tChangeList::append(tChange change, tStatus2& status)
{
    if (!status.isError() && !_changes.tryAppend(std::move(change))) report(status, statuses::outOfMemory);
}

}
