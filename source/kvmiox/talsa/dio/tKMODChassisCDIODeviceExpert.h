// The generic correlated expert on a chassis with modules: it passes on what they report, and tells them and the
// records of their ports of each other.
#pragma once

#include "kvmiox/cdio/tCDIODeviceExpert.h"
#include "kvmiox/talsa/tStatusCollectors.h"

namespace nKVMEX100
{

class tKMODChassisCDIODeviceExpert : public tCDIODeviceExpert
{
public:
    static inline tClassKey<tKMODChassisCDIODeviceExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tCDIODeviceExpert>(this, key); }

    using tCDIODeviceExpert::queryDeviceAttributePtr;
    iAttribute* queryDeviceAttributePtr(uint32_t id, tStatus2&) override;

private:
    void _initialize(nKVEXL200::iTaskFacade&, nKVDVC100::IcfsObjectEZPtr configuration, tStatus2&) override;
    void _analyzeChannels(tStatus2&) override;
    void _compile(tStatus2&) override;
    std::unique_ptr<nKVDGX100::tImmedDigSettingsBuilder> _createImmedSettingsBuilder(tStatus2&) override;
    std::unique_ptr<nKVDGX100::tDigChannelExpert> _createChannelExpert(tStatus2&) override;
    std::unique_ptr<nKVDGX100::iDigStreamBuilder> _createInputStreamBuilder(tStatus2&) override;

    tStatusCollectors _statuses;
};

}
