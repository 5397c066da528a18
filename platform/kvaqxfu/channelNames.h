// Physical channels as users write them: the device's name, a slash, and the channel's name on that device.
#pragma once

#include "kvaqxfu/tCaseInsensitiveWString.h"
#include "kvdiagu/tStatus2.h"
#include "os/tVector.h"

namespace nKVTAI100
{

// Splits a name: "Mod1/port0/line3" gives "Mod1" and "port0/line3", with or without a slash in front. "ai0" names no
// device.
void parseNameToComponentsW(tWideView name, tCaseInsensitiveWString& device, tCaseInsensitiveWString& channel,
                            tStatus2&);

// Writes a list out: "mod1/ai0:2, mod2/ai7" gives four names. A range may run backwards and may repeat its stem, as in
// "ai2:ai0".
tVector<tCaseInsensitiveWString> parseColonSyntaxStringToVectorW(tWideView list, tStatus2&);

// Puts a number behind a name: ("ai", 3) gives "ai3".
tCaseInsensitiveWString numberedName(tWideView stem, uint32_t number);

}
