// Keeps the routing sessions under the handles by which utilities know them. Any thread may use it.
#pragma once

#include "kvmior/talsa/skmod/tRoutingSession.h"

namespace nKVMRX100
{

class tRoutingSessionManager
{
public:
    // Gives a session free for other threads.
    struct tRelease
    {
        void operator()(tRoutingSession* session) const { manager->release(*session); }

        tRoutingSessionManager* manager = nullptr;
    };
    // Keeps every other thread from the session as long as it exists.
    using tUsedSession = std::unique_ptr<tRoutingSession, tRelease>;

    explicit constexpr tRoutingSessionManager(uint32_t firstHandle = 1) : _nextHandle(firstHandle) {}
    // Destroys the sessions that are left, from the highest handle down.
    ~tRoutingSessionManager();

    // The answer is 0 after an error. No handle comes twice before the count has wrapped.
    uint32_t createSession(tStatus2&);
    // Waits for the session's present user.
    void destroySession(uint32_t handle, tStatus2&);
    // Waits for the session's present user too. The answer is null after an error.
    tUsedSession useSession(uint32_t handle, tStatus2&);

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
    void release(tRoutingSession&);

    // This is never held during work on a session.
    std::mutex _lock;
    tVector<tEntry> _sessions; // They ascend by handle.
    uint32_t _nextHandle;
    bool _wrapped = false; // From then on a handle may still be in use.
};

}
