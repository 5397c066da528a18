// The expert of a device whose digital lines are only read and written on demand, and the base of the generic expert
// of clocked ones.
#pragma once

#include "kvdgxu/tDigDeviceExpert.h"

namespace nKVMEX100
{

// Names each port's record and its supervisor as the catalogue does.
class tMIODigSettingsBuilder : public nKVDGX100::tImmedDigSettingsBuilder
{
public:
    static inline tClassKey<tMIODigSettingsBuilder> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tImmedDigSettingsBuilder>(this, key); }

protected:
    std::string_view _populateIDAndAdditionalSettings(nKVDGR110::tImmedDigSettings&, const nKVDGX100::tSubdeviceNode&,
                                                      tStatus2&) override;
};

class tMIODigDeviceExpert : public nKVDGX100::tDigDeviceExpert
{
public:
    static inline tClassKey<tMIODigDeviceExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tDigDeviceExpert>(this, key); }

protected:
    void _compile(tStatus2&) override;
    std::unique_ptr<nKVDGX100::tDigDeviceCapabilities> _createDeviceCapabilities(tStatus2&) override;
    std::unique_ptr<nKVDGX100::tImmedDigSettingsBuilder> _createImmedSettingsBuilder(tStatus2&) override;

    // Every line of an output task has to be able to drive.
    void _verifyLineCapabilities(tStatus2&);
};

}
