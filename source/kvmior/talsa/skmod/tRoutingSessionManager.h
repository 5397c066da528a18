// Keeps the routing sessions under the handles by which utilities know them.
#pragma once

#include "kvmior/talsa/skmod/tRoutingSession.h"

namespace nKVMRX100
{

class tRoutingSessionManager
{
public:
    // Keeps every other thread from the session as long as it exists.
    struct tLockedSession
    {
        tRoutingSession* session = nullptr;
        std::unique_lock<std::mutex> lock{};
    };

    explicit constexpr tRoutingSessionManager(uint32_t firstHandle = 1) : _nextHandle(firstHandle) {}
    // Destroys the sessions that are left, from the highest handle down.
    ~tRoutingSessionManager();

    // 0 after an error. No handle comes twice before the count has wrapped.
    uint32_t createSession(tStatus2&);
    void destroySession(uint32_t handle, tStatus2&);
    // Without a session after an error.
    tLockedSession lockSession(uint32_t handle, tStatus2&);

private:
    struct tEntry
    {
        uint32_t handle;
        std::unique_ptr<tRoutingSession> session;
    };

    tEntry* placeOf(uint32_t handle);
    tEntry* find(uint32_t handle);
    tEntry* findSession(uint32_t handle, tStatus2&);
    uint32_t nextHandle(tStatus2&);

    // Taken before the lock of a session, and never held during work on one.
    std::mutex _lock;
    tVector<tEntry> _sessions; // ascending
    uint32_t _nextHandle;
    bool _wrapped = false;
};

}
