// What an expert knows of the task that it works for. The task outlives its experts.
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

class iTaskFacade : public virtual iPrimitiveSettingsManager
{
public:
    static tClassKey<iTaskFacade> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iPrimitiveSettingsManager>(this, key); }

    // True while the task's settings are committed and it holds the hardware.
    virtual bool isRuntimeAvailable(tStatus2&) = 0;
    virtual void queryControlOperation(const nKVRTL100::tControlOperation&, nKVRTL100::iControlParameterBlock* in,
                                       nKVRTL100::iControlParameterBlock* out, tStatus2&) = 0;
};

}
