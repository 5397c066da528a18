// Helpers for the framework's store of devices, where a driver finds which chassis and modules there are and what is
// known of each. They read single properties, and close the store again on every path.
#pragma once

#include "kvdvcu/tDVHConfiguration.h"

namespace nKVMRX100
{

// Reads a number that the store keeps for a device. The ID is one of `storeProperty`. Answers 0 after a failure.
uint32_t getDVHAttributeU32(const nKVDVC100::IcfsObjectEZPtr& device, uint32_t id, tStatus2&);

// An open store that is closed at the end of the scope, also when the status holds an error by then. It takes what
// `tDVHConfiguration::initialize` answered, which is null when the store couldn't be opened: test it before use.
class tDVHConfigurationScope
{
public:
    enum tEnding
    {
        // The store is closed as it is.
        finalizeOnly,
        // Changes that weren't saved are taken back first.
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

// Opens the store of a host only to read it: at the end of the scope, whatever was changed is taken back. The empty
// name stands for this computer.
tDVHConfigurationScope readStoreOf(tWideView host, tStatus2&);
tDVHConfigurationScope readStoreOf(tNarrowView host, tStatus2&);

}
