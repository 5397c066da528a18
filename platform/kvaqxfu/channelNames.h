// Physical channels as users write them: the device's name, a slash, and the channel's name on that device.
#pragma once

#include "kvaqxfu/tCaseInsensitiveWString.h"
#include "kvdiagu/tStatus2.h"

namespace nKVTAI100
{

// "Mod1/port0/line3" gives "Mod1" and "port0/line3", with or without a slash in front. "ai0" names no device.
void parseNameToComponentsW(tWideView name, tCaseInsensitiveWString& device, tCaseInsensitiveWString& channel,
                            tStatus2&);

}
