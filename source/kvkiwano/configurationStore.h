// How the library uses the framework's store of devices: reading attributes, and uses that end on every path.
#pragma once

#include "kvdvcu/tDVHConfiguration.h"

namespace nKVMRX100
{

// By storeProperty. 0 after a failure.
uint32_t getDVHAttributeU32(const nKVDVC100::IcfsObjectEZPtr& device, uint32_t id, tStatus2&);

// Takes what tDVHConfiguration::initialize answered, null too, and closes it at the end of the scope, whatever the
// status holds by then.
class tDVHConfigurationScope
{
public:
    enum tEnding
    {
        finalizeOnly,
        revertAndFinalize
    };

    tDVHConfigurationScope(nKVDVC100::tDVHConfiguration* configuration, tEnding ending, tStatus2& status)
        : _configuration(configuration), _ending(ending), _status(status)
    {}
    ~tDVHConfigurationScope();
    tDVHConfigurationScope(const tDVHConfigurationScope&) = delete;
    tDVHConfigurationScope& operator=(const tDVHConfigurationScope&) = delete;

    explicit operator bool() const { return _configuration != nullptr; }
    nKVDVC100::tDVHConfiguration& operator*() const { return *_configuration; }
    nKVDVC100::tDVHConfiguration* operator->() const { return _configuration; }

private:
    nKVDVC100::tDVHConfiguration* _configuration;
    tEnding _ending;
    tStatus2& _status;
};

// Opens the store of a host, and takes back at the end whatever was changed in it. The empty host is this computer.
tDVHConfigurationScope readStoreOf(tWideView host, tStatus2&);
tDVHConfigurationScope readStoreOf(tNarrowView host, tStatus2&);

}
