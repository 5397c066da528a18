// Modules that are plugged into a chassis are noticed by a thread of the kernel component, one for each chassis. The
// broker tells the component when such a thread is wanted, and when it must hold still. Any thread may use the broker.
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

    // Has a thread made for a local chassis. Even after a failure destroyDetectionThread is owed.
    void createDetectionThread(const tGUID& chassis, tStatus2&);
    // Has a thread made for a chassis on the network, whose code isn't kept loaded here.
    void attachDetectionThread(const tGUID& chassis, tStatus2&);
    // Does no harm to a chassis that has no thread.
    void destroyDetectionThread(const tGUID& chassis, tStatus2&);

    // The thread holds still between these two, such as while its chassis is reset. The host is that of the chassis's
    // driver proxy: empty for this computer.
    void beginRuntimeChange(tNarrowView host, const tGUID& chassis, tStatus2&);
    void endRuntimeChange(tNarrowView host, const tGUID& chassis, tStatus2&);
    // This goes to the component of this computer.
    void endRuntimeChangeForChassis(const tGUID& chassis, tStatus2&);

private:
    struct tEntry
    {
        tGUID chassis;
        iKMODCartridgeDetectionThread* loader = nullptr; // It is owned. A network chassis has none.
    };

    enum class tReach
    {
        local,
        network
    };

    // Notes the chassis, and loads the thread's code for a local one.
    void enter(const tGUID& chassis, tReach, tStatus2&);
    void remove(const tGUID& chassis, tStatus2&);
    tEntry* find(const tGUID& chassis);

    std::mutex _lock; // It guards the entries.
    tVector<tEntry> _entries;
};

}
