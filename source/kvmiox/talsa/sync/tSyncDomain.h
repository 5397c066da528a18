// The clocks of several chassis, kept together by the sync service, and the correlation of their time with the host's.
// Whatever fails in the service only makes the domain unusable: the task may still be served by signals.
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

    // Only once. The hosts stand in quotation marks. Only a lack of memory is reported.
    void start(std::span<const tNarrowString> hosts, tStatus2&);
    bool isCoherent(tStatus2&) const;

    // From one of values::timescale into the other.
    tSSTimeAbsolute convert(const tSSTimeAbsolute&, int32_t fromTimescale, tStatus2&) const;

    const tCaseInsensitiveWString& name() const { return _name; }
    const tCaseInsensitiveWString& timescale() const { return _timescale; }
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
