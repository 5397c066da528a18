// The record that has a lost connection brought back. It names the device whose connection that is; the work is done
// when the task is committed.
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
