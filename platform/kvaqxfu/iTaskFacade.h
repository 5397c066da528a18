// What an expert knows of the task that it works for. The task is handed to every expert, and outlives it.
#pragma once

#include "kvfwku/tControlOperation.h"
#include "kvrte2u/iPrimitiveSettingsManager.h"

namespace nKVRTL100
{
class iControlParameterBlock;
}

namespace nKVEXL200
{

using nKVRTE220::iPrimitiveSettingsManager;

// The task takes the expert's settings records, and sends commands to the hardware while it has some.
class iTaskFacade : public virtual iPrimitiveSettingsManager
{
public:
    static tClassKey<iTaskFacade> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iPrimitiveSettingsManager>(this, key); }

    // True while the task's settings are committed and it holds the hardware.
    virtual bool isRuntimeAvailable(tStatus2&) = 0;
    // Sends a command or question to a primitive. Without hardware a question is refused, and a command is dropped: the
    // record will carry its value.
    virtual void queryControlOperation(const nKVRTL100::tControlOperation&, nKVRTL100::iControlParameterBlock* in,
                                       nKVRTL100::iControlParameterBlock* out, tStatus2&) = 0;
};

}
