// The library's one way to the service that keeps the clocks of network chassis together, for experts and supervisors
// alike. What sync domains, timescales and correlators are is told in `kvclkapi/kvclkapi.h`.
//
// These functions keep no state, so any thread may call them. A failing service gives the error `syncServiceFailed`,
// except where a function says otherwise.
#pragma once

#include "kvaqxfu/tCaseInsensitiveWString.h"
#include "kvclkapi/kvclkapi.h"
#include "kvdiagu/tStatus2.h"

#include <span>

namespace nKVMEX100::tSyncDomainCoordinator
{

// Makes a domain of the chassis at these addresses, each a JSON string with its quotation marks. Answers the names of
// the domain, of its timescale, and of the timescale of this computer. After a failure there is no domain to delete.
void createSyncDomain(std::span<const tNarrowString> hosts, tCaseInsensitiveWString& domain,
                      tCaseInsensitiveWString& domainTimescale, tCaseInsensitiveWString& systemTimescale, tStatus2&);
// Brings the clocks of the domain's members together. Answers false, without an error, when they don't come together in
// time.
bool startSyncDomain(tWideView domain, tStatus2&);
// Tells whether the clocks are in step now.
bool isCoherent(tWideView domain, tStatus2&);
// Tells whether the clocks have been in step all the time since the last such question.
bool isCoherentSinceLastChecked(tWideView domain, tStatus2&);

// Has the service watch two timescales, so that `correlate` can convert times between them.
void createTimestampCorrelator(tWideView firstTimescale, tWideView secondTimescale, tStatus2&);
// Converts a time from one timescale to another, and writes `out` only on success. Without a correlator of the two, the
// error is `noTimeCorrelation`.
void correlate(tTimescaleTime in, tTimescaleTime& out, tWideView fromTimescale, tWideView toTimescale, tStatus2&);
// Answers what time it is on a timescale, and writes `out` only on success.
void getTimescaleTime(tTimescaleTime& out, tWideView timescale, tStatus2&);

// Deletes a domain, whether it runs or not. This cleans up, so it works under an error too.
void stopAndDeleteSyncDomain(tWideView domain, tStatus2&);
// Ends what `createTimestampCorrelator` began. This cleans up, so it works under an error too.
void deleteTimestampCorrelator(tWideView firstTimescale, tWideView secondTimescale, tStatus2&);
// Has the service forget a chassis that is disconnected. This cleans up, so it works under an error too. An error is
// reported with the service's own code. A busy service is asked again for up to five seconds, and then left alone
// without an error.
void unloadNetworkDeviceResources(tNarrowView host, tStatus2&);

}
