// The ways in which the report of a refused task names a setting and its value.
#pragma once

#include "kvdiagu/tReport.h"

namespace nKVMEX100
{

// The one at fault. Further ones follow by tReport::setting.
template <class T> nKVDIAG100::tReport withSetting(nKVDIAG100::tReport report, uint32_t id, const T& value)
{
    return report.attribute(reportItem::firstAttributeID, id).valueOf(reportItem::attributeValue, id, value);
}

// One that would do by itself, and then each of those that rule it out.
template <class T> nKVDIAG100::tReport withPremise(nKVDIAG100::tReport report, uint32_t id, const T& value)
{
    return report.attribute(reportItem::firstAttributeID, id).valueOf(reportItem::firstAttributeValue, id, value);
}

template <class T> nKVDIAG100::tReport withConflict(nKVDIAG100::tReport report, uint32_t id, const T& value)
{
    return report.attribute(reportItem::conflictingAttributeID, id).valueOf(reportItem::attributeValue, id, value);
}

}
