// Names the device whose connection is brought back, if it was lost, when a task is committed.
#pragma once

#include "kvfwku/tSettingsRecord.h"

namespace nKVCNR100
{

struct tConnectionReestablishingSettings : tSettingsRecord<tConnectionReestablishingSettings>
{
    static tClassKey<tConnectionReestablishingSettings> ___classID;

    tGUID device;
    void fields(tFields& f) { f(device); }
};

}
