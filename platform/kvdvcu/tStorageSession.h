// A use of a host's store during which no other thread changes it.
#pragma once

#include "kvdiagu/tReport.h"

#include <mutex>

namespace nKVDVC100
{
struct tStore;
}

namespace nKVRSC100
{

class tStorageSession
{
public:
    // The empty host is this computer. A thread may have several sessions at once.
    tStorageSession(tWideView host, tStatus2&);

    // The loopback address for this computer.
    tNarrowString getHostURL(tStatus2&) const;

private:
    std::unique_lock<std::recursive_mutex> _lock;
    std::shared_ptr<const nKVDVC100::tStore> _store;
};

}
