// Routes that a utility makes outside any task, in a runtime of their own. The exported functions for routing work on
// such a session.
#pragma once

#include "kvmior/tPrivateRuntime.h"
#include "kvrte2u/tRouteSpecifier.h"

#include <condition_variable>

namespace nKVMRX100
{

class tRoutingSession : public tPlatformAllocated
{
public:
    // A terminal has either its full name, or a device and that device's own name for it.
    struct tTerminal
    {
        tWideView fullName{};
        std::optional<tGUID> device{};
        tNarrowView localName{};
    };

    // A session whose construction failed can only be destroyed.
    explicit tRoutingSession(tStatus2& status) : _runtime(status) {}
    ~tRoutingSession();

    // The answer is the route's index, which removeRoute takes. Routes can be neither added nor removed while the
    // session is committed.
    uint32_t addRoute(const tTerminal& source, const tTerminal& destination, uint32_t signalModifiers, tStatus2&);
    void removeRoute(uint32_t index, tStatus2&);

    // A commit that fails takes down what it has made.
    void commit(tStatus2&);
    // The routes stay compiled for the next commit.
    void uncommit(tStatus2&);

    // These two fields are the session manager's.
    bool isInUse = false;
    std::condition_variable released;

private:
    // The runtime has nothing of the routes, their records, or the made routes.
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
    tVector<tRoute> _routes; // They ascend by index.
    tState _state = tState::held;
    bool _hasNewRoute = false; // Then the routes have to be compiled again.
};

}
