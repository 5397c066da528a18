// A short task that the library runs for itself, such as to read a module's temperature. At the end of its scope it
// gives the hardware back, whatever has failed, and merges how that went into the scope's status.
#pragma once

#include "kvaqxfu/tTask.h"

namespace nKVMRX100
{

class tScopedTask : public nKVEXL200::tTask
{
public:
    // An empty host is this computer.
    tScopedTask(tNarrowView host, tStatus2& status) : tTask(host), _host(host), _status(status) {}
    ~tScopedTask() override;

    // The channels have the names that the device has for its own, such as "ai0:3".
    void createChannelsOn(const tGUID& device, tWideView channels, const nKVEXL200::tChannelOptions&, tStatus2&);

private:
    const tNarrowString _host;
    tStatus2& _status;
};

// The name that the user has given the device.
tCaseInsensitiveWString queryDeviceName(tNarrowView host, const tGUID& device, tStatus2&);

}
