// The service that keeps the clocks of network chassis together. A sync domain is a group of chassis that share a
// time, a timescale is a named time, and a correlator converts between two timescales, both ways.
//
// Parameters are a JSON text and the name of its kind. Under an error only kvclkapi_unloadResources does anything.
#pragma once

#include "kvclkapi/tJsonStatus.h"

#include <cstddef>

// A point in time. The system's timescale counts from 1601, that of a domain from 1970.
struct tTimescaleTime
{
    int64_t seconds = 0;
    uint32_t nanoseconds = 0;
    uint8_t reserved = 0;

    friend constexpr bool operator==(const tTimescaleTime&, const tTimescaleTime&) = default;
};

// Makes a domain of the chassis that the parameters name. The output is the URI of the new domain's timescale.
void kvclkapi_syncDomain_createAndAddDevices(const char* kind, const char* parameters, char* output, size_t size,
                                             tJsonStatus*);
// Brings the clocks of the members together. False, and no error, when they didn't come together in time.
bool kvclkapi_syncDomain_start(const char* domain, uint32_t timeoutSeconds, tJsonStatus*);
// Lets the clocks of the members run apart again.
void kvclkapi_syncDomain_stop(const char* domain, tJsonStatus*);
void kvclkapi_syncDomain_delete(const char* domain, tJsonStatus*);
// Whether the clocks are in step now.
bool kvclkapi_syncDomain_isCoherent(const char* domain, tJsonStatus*);
// Whether the clocks were in step all the time since this was last asked.
bool kvclkapi_syncDomain_isCoherentSinceLastChecked(const char* domain, tJsonStatus*);

// Makes a correlator of the two timescales that the parameters name.
void kvclkapi_timestampCorrelator_create(const char* kind, const char* parameters, tJsonStatus*);
// Converts a time. noTimeCorrelation without a correlator of the two timescales.
void kvclkapi_timestampCorrelator_correlate(const char* from, const char* to, tTimescaleTime in, tTimescaleTime* out,
                                            tJsonStatus*);
void kvclkapi_timestampCorrelator_delete(const char* first, const char* second, tJsonStatus*);

// The present time on a timescale.
void kvclkapi_timescale_getTime(const char* timescale, tTimescaleTime*, tJsonStatus*);

// Forgets a network device. syncServiceBusy asks for another try.
void kvclkapi_unloadResources(const char* kind, const char* parameters, tJsonStatus*);
