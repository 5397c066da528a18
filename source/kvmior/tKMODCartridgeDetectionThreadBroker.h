// Modules that are plugged into a chassis are noticed by a thread of the kernel component, one for each chassis. The
// broker tells the component when such a thread is wanted, and when it must hold still. Any thread may use it.
#pragma once

#include "kvmior/iKMODCartridgeDetectionThread.h"
#include "os/tVector.h"

#include <mutex>
#include <string_view>

namespace nKVMRX100
{

class tKMODCartridgeDetectionThreadBroker
{
public:
    static tKMODCartridgeDetectionThreadBroker& instance();
    ~tKMODCartridgeDetectionThreadBroker();

    // For a local chassis, and for one on the network. Even after a failure destroyDetectionThread is owed.
    void createDetectionThread(const tGUID& chassis, tStatus2&);
    void attachDetectionThread(const tGUID& chassis, tStatus2&);
    // Also takes a chassis that has no thread.
    void destroyDetectionThread(const tGUID& chassis, tStatus2&);

    // Around a change of the chassis's runtime. The host is that of its driver proxy: empty for this computer.
    void beginRuntimeChange(tNarrowView host, const tGUID& chassis, tStatus2&);
    void endRuntimeChange(tNarrowView host, const tGUID& chassis, tStatus2&);
    void endRuntimeChangeForChassis(const tGUID& chassis, tStatus2&);

private:
    struct tEntry
    {
        tGUID chassis;
        iKMODCartridgeDetectionThread* loader = nullptr; // owned; a network chassis has none
    };

    enum class tReach
    {
        local,
        network
    };

    void enter(const tGUID& chassis, tReach, tStatus2&);
    void remove(const tGUID& chassis, tStatus2&);
    tEntry* find(const tGUID& chassis);

    std::mutex _lock;
    tVector<tEntry> _entries;
};

}
