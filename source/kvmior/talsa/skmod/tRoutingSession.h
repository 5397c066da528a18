// Routes that a utility makes outside any task, in a runtime of their own.
#pragma once

#include "kvmior/tPrivateRuntime.h"
#include "kvrte2u/tRouteSpecifier.h"

#include <condition_variable>

namespace nKVMRX100
{

class tRoutingSession : public tPlatformAllocated
{
public:
    // By its full name, or by the device's own.
    struct tTerminal
    {
        tWideView fullName{};
        std::optional<tGUID> device{};
        tNarrowView localName{};
    };

    // A session whose construction failed can only be destroyed.
    explicit tRoutingSession(tStatus2& status) : _runtime(status) {}
    ~tRoutingSession();

    // Answers the route's index. Both are refused while the session is committed.
    uint32_t addRoute(const tTerminal& source, const tTerminal& destination, uint32_t signalModifiers, tStatus2&);
    void removeRoute(uint32_t index, tStatus2&);

    // Both leave the routes compiled. A commit that fails takes down what it has made.
    void commit(tStatus2&);
    void uncommit(tStatus2&);

    // These two are the session manager's.
    bool isInUse = false;
    std::condition_variable released;

private:
    enum class tState
    {
        held,
        compiled,
        committed
    };

    struct tRoute
    {
        uint32_t index;
        std::unique_ptr<nKVRTE220::tRouteSpecifier> specifier;
    };

    bool checkChangeable(tStatus2&) const;
    void compileRoutes(tStatus2&);
    void disconnectRoutes(tStatus2&);

    tPrivateRuntime _runtime;
    tVector<tRoute> _routes; // ascending
    tState _state = tState::held;
    bool _hasNewRoute = false;
};

}
