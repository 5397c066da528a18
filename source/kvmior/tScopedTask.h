// A short task that the library runs for itself. At the end of its scope it gives the hardware back, whatever has
// failed, and merges how that went into the scope's status.
#pragma once

#include "kvaqxfu/tTask.h"

namespace nKVMRX100
{

class tScopedTask : public nKVEXL200::tTask
{
public:
    // The empty host is this computer.
    tScopedTask(tNarrowView host, tStatus2& status) : tTask(host), _host(host), _status(status) {}
    ~tScopedTask() override;

    // By the names that the device has for its own channels, such as "ai0:3".
    void createChannelsOn(const tGUID& device, tWideView channels, const nKVEXL200::tChannelOptions&, tStatus2&);

private:
    const tNarrowString _host;
    tStatus2& _status;
};

// What the user calls the device.
tCaseInsensitiveWString queryDeviceName(tNarrowView host, const tGUID& device, tStatus2&);

}
