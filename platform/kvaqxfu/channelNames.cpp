#include "kvaqxfu/channelNames.h"

#include "kvdiagu/tReport.h"

namespace nKVTAI100
{

void parseNameToComponentsW(tWideView name, tCaseInsensitiveWString& device, tCaseInsensitiveWString& channel,
                            tStatus2& status)
{
    if (status.isError()) return;
    if (name.startsWith(u"/")) name = name.substr(1);
    const size_t slash = name.find(u"/");
    const bool hasDevice = slash != name.npos;

    // The name may be the text of either result.
    tCaseInsensitiveWString before(hasDevice ? name.substr(0, slash) : tWideView());
    tCaseInsensitiveWString after(hasDevice ? name.substr(slash + 1) : name);
    if (!checkAllocation(before, status) || !checkAllocation(after, status)) return;
    device = std::move(before);
    channel = std::move(after);
}

}
