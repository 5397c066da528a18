#include "kvmiox/talsa/sync/tSyncDomain.h"

#include "kvdiagu/tReport.h"
#include "kvkiwano/timeValues.h"
#include "kvnws/tSyncDomainCoordinator.h"
#include "numbers/values.h"

namespace nKVMEX100
{

using namespace tSyncDomainCoordinator;

void tSyncDomain::start(std::span<const tNarrowString> hosts, tStatus2& status)
{
    if (status.isError()) return;
    tStatus2 service;
    createSyncDomain(hosts, _name, _timescale, _hostTimescale, service);
    _created = !service.isError();
    const bool started = startSyncDomain(_name, service);
    createTimestampCorrelator(_timescale, _hostTimescale, service);
    _hasCorrelator = !service.isError();
    _started = started && _hasCorrelator;
    if (service.code() == statuses::outOfMemory) status.merge(service);
}

bool tSyncDomain::isCoherent(tStatus2& status) const
{
    tStatus2 service;
    const bool coherent = _started && !status.isError() && tSyncDomainCoordinator::isCoherent(_name, service);
    if (service.code() == statuses::outOfMemory) status.merge(service);
    return coherent && !service.isError();
}

tSyncDomain::~tSyncDomain()
{
    tStatus2 dropped;
    if (_created) stopAndDeleteSyncDomain(_name, dropped);
    if (_hasCorrelator) deleteTimestampCorrelator(_timescale, _hostTimescale, dropped);
}

tSSTimeAbsolute tSyncDomain::convert(const tSSTimeAbsolute& time, int32_t fromTimescale, tStatus2& status) const
{
    // The host counts its time from 1601, a domain from 1970.
    const bool fromHost = fromTimescale == values::timescale::hostTime;
    tTimescaleTime converted;
    correlate(splitTime(time, fromHost ? epoch::year1601 : epoch::year1970, rounding::down, status), converted,
              fromHost ? _hostTimescale : _timescale, fromHost ? _timescale : _hostTimescale, status);
    return joinTime(converted, fromHost ? epoch::year1970 : epoch::year1601, status);
}

}
