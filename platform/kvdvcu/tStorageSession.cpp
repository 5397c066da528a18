#include "kvdvcu/tStorageSession.h"

#include "kvdvcu/tStore.h"
#include "os/thisComputer.h"

using namespace nKVDVC100;

namespace nKVRSC100
{

static constinit std::recursive_mutex sessionLock;

tStorageSession::tStorageSession(tWideView host, tStatus2& status)
{
    if (checkAllocation(host, status)) report(status, admitStoreRequest("getSession"));
    if (status.isError()) return;
    _store = tStore::open(host.units());
    if (_store)
        _lock = std::unique_lock(sessionLock);
    else
        report(status, statuses::storeReadFailed).item(reportItem::hostName, host);
}

tNarrowString tStorageSession::getHostURL(tStatus2& status) const
{
    if (!_store) report(status, statuses::missingObject);
    if (status.isError()) return {};
    tNarrowString url(_store->host.empty() ? loopbackAddress : _store->host.c_str());
    checkAllocation(url, status);
    return url;
}

}
