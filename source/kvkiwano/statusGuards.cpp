#include "kvkiwano/statusGuards.h"

#include "kvdiagu/tReport.h"
#include "kvdiagu/tStatus2Description.h"

namespace nKVMEX100
{
namespace
{

template <class Name> void appendName(uint32_t kind, const Name& name, tStatus2& status)
{
    if (!status.isError()) return;
    nKVDIAG100::tReport explanation(&status);
    if (const auto* description = status.description())
    {
        if (description->findMatchingUsageType(reportItem::channelName)) return;
        if (description->findMatchingUsageType(reportItem::deviceGUID)) return;
        explanation.newline();
    }
    explanation.item(kind, name);
}

}

void appendNameReportItem(const tGUID& device, tStatus2& status)
{
    appendName(reportItem::deviceGUID, device, status);
}

void appendNameReportItem(const tCaseInsensitiveWString& channel, tStatus2& status)
{
    appendName(reportItem::channelName, channel, status);
}

}
