// After a reset or a lost connection, a network chassis finds its modules again one by one, and marks each in the
// store. Whoever has reset or connected it waits here until they are back.
#pragma once

#include "kvdiagu/tReport.h"
#include "kvobxu/tGUID.h"

namespace nKVMRX100
{

// The usual order is: clearMarks, reset or connect the chassis, waitFor.
class tModuleDetectionWatch
{
public:
    // Which of the modules in the chassis are meant.
    enum tWhich
    {
        all,
        present,
        detectedAgain
    };

    // An empty host is this computer.
    tModuleDetectionWatch(tNarrowView host, const tGUID& chassis, tStatus2&);

    // Takes the marks off all those modules, or off none if the store can't be saved. The answer is how many they are.
    size_t clearMarks(tWhich, tStatus2&) const;
    // Waits until this number of modules is marked. Running out of time is no error: a module may be gone for good.
    void waitFor(size_t modules, tStatus2&) const;

private:
    tVector<tGUID> _listModules(tWhich, tStatus2&) const;

    tCaseInsensitiveWString _host;
    const tGUID _chassis;
};

}
