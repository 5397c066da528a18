// Measures what unloaded bridges put out, and keeps that as their initial voltage.
#pragma once

#include "kvaqxfu/tCaseInsensitiveWString.h"
#include "kvobxu/tObject.h"

#include <span>

namespace nKVCLB100
{

// The attribute bridgeNullCalibrationClass of a channel names the class that can do this for it.
class iBridgeNullCalibration : public virtual tObject
{
public:
    static tClassKey<iBridgeNullCalibration> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // Nulls the named channels of a task, which is a tTask.
    virtual void performBridgeNull(tObject& task, std::span<const tCaseInsensitiveWString> channels, tStatus2&) = 0;
};

}
