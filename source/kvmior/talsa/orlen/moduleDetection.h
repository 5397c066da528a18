// After a reset or a lost connection a network chassis finds its modules again, one by one, and marks each in the
// store.
#pragma once

#include "kvdiagu/tReport.h"
#include "kvobxu/tGUID.h"

namespace nKVMRX100
{

class tModuleDetectionWatch
{
public:
    enum tWhich
    {
        all,
        present,
        detectedAgain
    };

    // The empty host is this computer.
    tModuleDetectionWatch(tNarrowView host, const tGUID& chassis, tStatus2&);

    // Of all those modules, or of none. Answers how many they are.
    size_t clearMarks(tWhich, tStatus2&) const;
    // Running out of time is no error: a module may be gone for good.
    void waitFor(size_t modules, tStatus2&) const;

private:
    tVector<tGUID> _listModules(tWhich, tStatus2&) const;

    tCaseInsensitiveWString _host;
    const tGUID _chassis;
};

}
