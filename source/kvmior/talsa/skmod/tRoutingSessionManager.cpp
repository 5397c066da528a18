#include "kvmior/talsa/skmod/tRoutingSessionManager.h"

namespace nKVMRX100
{
namespace
{

constexpr uint32_t lastHandle = 0xFFFFFFFE;

}

tRoutingSessionManager::~tRoutingSessionManager()
{
    while (!_sessions.empty()) _sessions.erase(&_sessions.back());
}

auto tRoutingSessionManager::placeOf(uint32_t handle) -> tEntry*
{
    return std::ranges::lower_bound(_sessions, handle, {}, &tEntry::handle);
}

auto tRoutingSessionManager::find(uint32_t handle) -> tEntry*
{
    tEntry* entry = placeOf(handle);
    return entry != _sessions.end() && entry->handle == handle ? entry : nullptr;
}

auto tRoutingSessionManager::findSession(uint32_t handle, tStatus2& status) -> tEntry*
{
    tEntry* entry = find(handle);
    if (!entry) report(status, statuses::unknownSession);
    return status.isError() ? nullptr : entry;
}

uint32_t tRoutingSessionManager::nextHandle(tStatus2& status)
{
    if (_sessions.size() >= lastHandle) report(status, statuses::internalFault);
    if (status.isError()) return 0;
    if (!_wrapped && _nextHandle <= lastHandle) return _nextHandle++;

    _wrapped = true;
    while (_nextHandle > lastHandle || find(_nextHandle)) _nextHandle = _nextHandle >= lastHandle ? 1 : _nextHandle + 1;
    return _nextHandle;
}

uint32_t tRoutingSessionManager::createSession(tStatus2& status)
{
    if (status.isError()) return 0;
    auto session = takeNew(new tRoutingSession(status), status);
    if (status.isError()) return 0;

    const std::lock_guard guard(_lock);
    const uint32_t handle = nextHandle(status);
    if (!status.isError() && !_sessions.insert(placeOf(handle), {handle, std::move(session)}))
        report(status, statuses::outOfMemory);
    return status.isError() ? 0 : handle;
}

void tRoutingSessionManager::destroySession(uint32_t handle, tStatus2& status)
{
    // The session is destroyed last, without the lock. So others can use their sessions while its routes come down, and
    // those who waited for it have been told.
    std::unique_ptr<tRoutingSession> session;
    const tUsedSession lastUse = useSession(handle, status);
    if (!lastUse) return;
    const std::lock_guard guard(_lock);
    tEntry* entry = find(handle);
    session = std::move(entry->session);
    _sessions.erase(entry);
}

auto tRoutingSessionManager::useSession(uint32_t handle, tStatus2& status) -> tUsedSession
{
    std::unique_lock guard(_lock);
    // The session may be destroyed while we wait for it.
    while (const tEntry* entry = findSession(handle, status))
    {
        tRoutingSession& session = *entry->session;
        if (!std::exchange(session.isInUse, true)) return tUsedSession(&session, tRelease{this});
        session.released.wait(guard);
    }
    return {};
}

void tRoutingSessionManager::release(tRoutingSession& session)
{
    const std::lock_guard guard(_lock);
    session.isInUse = false;
    session.released.notify_all();
}

}
