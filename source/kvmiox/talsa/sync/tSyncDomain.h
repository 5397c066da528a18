// The clocks of several chassis, kept together by the sync service, and the correlation of their time with the host's.
// Each strategy of a task over several chassis has one, and finds out with it whether they can go by a common time.
// Whatever fails in the service only makes the domain unusable: cables may still keep the task in step.
#pragma once

#include "kvaqxfu/tCaseInsensitiveWString.h"
#include "kvdiagu/tStatus2.h"
#include "os/tSSTimeAbsolute.h"

#include <span>

namespace nKVMEX100
{

class tSyncDomain
{
public:
    tSyncDomain() = default;
    tSyncDomain(const tSyncDomain&) = delete;
    tSyncDomain& operator=(const tSyncDomain&) = delete;
    ~tSyncDomain();

    // Makes and starts a domain of the chassis at these addresses, which stand in quotation marks. It may be called
    // only once. Of all errors, only a lack of memory is reported.
    void start(std::span<const tNarrowString> hosts, tStatus2&);
    bool isStarted() const { return _started; }
    // Whether the clocks of all members agree at this moment. Those of a domain that didn't start never do.
    bool isCoherent(tStatus2&) const;

    // Converts a time from the given one of values::timescale into the other.
    tSSTimeAbsolute convert(const tSSTimeAbsolute&, int32_t fromTimescale, tStatus2&) const;

    const tCaseInsensitiveWString& name() const { return _name; }
    // The service's name for the time that the members share.
    const tCaseInsensitiveWString& timescale() const { return _timescale; }
    // The service's name for the host's own time.
    const tCaseInsensitiveWString& hostTimescale() const { return _hostTimescale; }

private:
    tCaseInsensitiveWString _name;
    tCaseInsensitiveWString _timescale;
    tCaseInsensitiveWString _hostTimescale;
    bool _created = false;
    bool _hasCorrelator = false;
    bool _started = false;
};

}
