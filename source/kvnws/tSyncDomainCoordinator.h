// The library's one way to the service that keeps the clocks of network chassis together, for experts and supervisors
// alike. It has no state, so any thread may use it. Unless told otherwise, a failing service gives syncServiceFailed.
#pragma once

#include "kvaqxfu/tCaseInsensitiveWString.h"
#include "kvclkapi/kvclkapi.h"
#include "kvdiagu/tStatus2.h"

#include <span>

namespace nKVMEX100::tSyncDomainCoordinator
{

// Each host is a JSON string already, in its quotation marks. After a failure there is no domain to delete.
void createSyncDomain(std::span<const tNarrowString> hosts, tCaseInsensitiveWString& domain,
                      tCaseInsensitiveWString& domainTimescale, tCaseInsensitiveWString& systemTimescale, tStatus2&);
// A domain that doesn't start is no error.
bool startSyncDomain(tWideView domain, tStatus2&);
bool isCoherent(tWideView domain, tStatus2&);
bool isCoherentSinceLastChecked(tWideView domain, tStatus2&);

void createTimestampCorrelator(tWideView firstTimescale, tWideView secondTimescale, tStatus2&);
// noTimeCorrelation comes through as it is. This and the next write `out` only on success.
void correlate(tTimescaleTime in, tTimescaleTime& out, tWideView fromTimescale, tWideView toTimescale, tStatus2&);
void getTimescaleTime(tTimescaleTime& out, tWideView timescale, tStatus2&);

// These clean up, so they work under an error too.
void stopAndDeleteSyncDomain(tWideView domain, tStatus2&);
void deleteTimestampCorrelator(tWideView firstTimescale, tWideView secondTimescale, tStatus2&);
// Reports the service's own code. Waits up to five seconds for a busy service, then gives up without an error.
void unloadNetworkDeviceResources(tNarrowView host, tStatus2&);

}
