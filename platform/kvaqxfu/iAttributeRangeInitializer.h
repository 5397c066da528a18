// Defaults and ranges that are chosen by a class name, which stands in a table or in an attribute.
#pragma once

#include "kvaqxfu/tAttribute.h"

namespace nKVEXL200
{

// Installs what a sensor or an accessory allows.
class iAttributeRangeInitializer : public virtual tObject
{
public:
    static tClassKey<iAttributeRangeInitializer> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // Skips the attributes that the provider doesn't have.
    virtual void initializeRanges(iAttributeProvider&, tStatus2&) = 0;
};

}
