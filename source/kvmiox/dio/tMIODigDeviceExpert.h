// The expert of a device whose digital lines are only read and written on demand. It is also the base of the generic
// expert of clocked lines, cdio/tCDIODeviceExpert.h.
#pragma once

#include "kvdgxu/tDigDeviceExpert.h"

namespace nKVMEX100
{

// Fills the records by which ports are read and written on demand. The library's builder does most of it, and this adds
// the supervisor that the catalogue names for the port.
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

    // Refuses an output task on a line that can only be read.
    void _verifyLineCapabilities(tStatus2&);
};

}
