// The way to the electronic data sheets (TEDS) of the sensors on a device.
#pragma once

#include "kvfwku/tSettingsRecord.h"

namespace nKVMRX100
{

struct tTEDSSettings : tSettingsRecord<tTEDSSettings>
{
    // A module's sensors are reached through its blocks, which these four IDs name. Other devices have none.
    uint32_t miscID = noRuntimePrimitiveID;
    uint32_t processorID = noRuntimePrimitiveID;
    uint32_t spiID = noRuntimePrimitiveID;
    uint32_t batchID = noRuntimePrimitiveID;
    tGeneralIdentifier resource;
    void fields(tFields& f) { f(miscID, processorID, spiID, batchID, resource); }
};

}
