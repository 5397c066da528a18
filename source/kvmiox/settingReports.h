// The ways in which the report of a refused task names a setting and its value. Each function adds to a report that has
// just been made, and answers it so that more can follow:
//
//     withSetting(report(status, statuses::valueOutOfRange), attributes::sampleClockRate, 1e9);
#pragma once

#include "kvdiagu/tReport.h"

namespace nKVMEX100
{

// Names the setting that is at fault. Add further ones with tReport::setting.
template <class T> nKVDIAG100::tReport withSetting(nKVDIAG100::tReport report, uint32_t id, const T& value)
{
    return report.attribute(reportItem::firstAttributeID, id).valueOf(reportItem::attributeValue, id, value);
}

// Names a setting that would be valid by itself. Those that rule it out follow, each by withConflict.
template <class T> nKVDIAG100::tReport withPremise(nKVDIAG100::tReport report, uint32_t id, const T& value)
{
    return report.attribute(reportItem::firstAttributeID, id).valueOf(reportItem::firstAttributeValue, id, value);
}

// Names a setting that rules out the one which was named by withPremise.
template <class T> nKVDIAG100::tReport withConflict(nKVDIAG100::tReport report, uint32_t id, const T& value)
{
    return report.attribute(reportItem::conflictingAttributeID, id).valueOf(reportItem::attributeValue, id, value);
}

}
