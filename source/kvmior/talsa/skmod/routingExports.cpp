#include "kvdvcu/tStorageSession.h"
#include "kvmior/talsa/skmod/exportFrames.h"
#include "kvmior/talsa/skmod/tRoutingSessionManager.h"
#include "kvrte2u/topographies.h"
#include "os/thisComputer.h"

using namespace nKVMRX100;

namespace
{

constinit tRoutingSessionManager sessions;

template <class Work> void withSession(uint32_t handle, tPlainStatus* record, Work work)
{
    withStatusRecord(record, [&](tStatus2& status) {
        if (const auto session = sessions.useSession(handle, status)) work(*session, status);
    });
}

void handOver(tCaseInsensitiveWString& terminal, tTerminalCallback& callback, tStatus2& status)
{
    if (status.isError()) return;
    char16_t* end = terminal.data() + terminal.size();
    const tPlainWideText name{terminal.data(), end, false, end + 1};
    tPlainStatus record;
    callback.operations->takeTerminal(&callback, &name, &record);
    statusRecordMerge(status, record);
}

void queryTerminals(uint32_t selector, tTerminalCallback* callback, tStatus2& status)
{
    if (!checkPointer(callback, status) || !checkPointer(callback->operations, status)) return;
    if (!checkPointer(reinterpret_cast<const void*>(callback->operations->takeTerminal), status)) return;
    const nKVRSC100::tStorageReader store({}, status);
    const nKVDVC100::tDVHConfiguration* configuration = getDVHConfigInstance(status);
    tNarrowString host = store.getHostURL(status);
    if (status.isError()) return;
    if (host == loopbackAddress) host.clear();

    const nKVDVC100::tDeviceConfiguration& devices = configuration->getDeviceConfiguration();
    for (const tGUID& device : devices.getDevices(status))
    {
        if (status.isError()) return;
        tStatus2 dropped;
        const tCaseInsensitiveWString name = devices.getDeviceIdentifier(device, dropped);
        for (tCaseInsensitiveWString& terminal : nKVRTE230::QueryTerminals2(host, name, device, selector, dropped))
            handOver(terminal, *callback, status);
    }
}

}

uint32_t createRoutingSession(tPlainStatus* record)
{
    uint32_t handle = 0;
    withStatusRecord(record, [&](tStatus2& status) { handle = sessions.createSession(status); });
    return handle;
}

void destroyRoutingSession(uint32_t handle, tPlainStatus* record)
{
    withStatusRecord(record, [&](tStatus2& status) { sessions.destroySession(handle, status); });
}

void addRoute(uint32_t handle, const tPlainWideText* source, const tPlainWideText* destination,
              uint32_t signalModifiers, uint32_t* route, tPlainStatus* record)
{
    if (route) *route = 0;
    withSession(handle, record, [&](tRoutingSession& session, tStatus2& status) {
        if (!checkPointer(route, status)) return;
        const tRoutingSession::tTerminal from{viewOf(source, status)}, to{viewOf(destination, status)};
        *route = session.addRoute(from, to, signalModifiers, status);
    });
}

void addRouteWithGUID(uint32_t handle, const tPlainGUID* sourceDevice, const tPlainText* source,
                      const tPlainGUID* destinationDevice, const tPlainText* destination, uint32_t signalModifiers,
                      uint32_t* route, tPlainStatus* record)
{
    withSession(handle, record, [&](tRoutingSession& session, tStatus2& status) {
        if (!checkPointer(route, status)) return;
        const tRoutingSession::tTerminal from{.device = guidOf(sourceDevice, status),
                                              .localName = viewOf(source, status)};
        const tRoutingSession::tTerminal to{.device = guidOf(destinationDevice, status),
                                            .localName = viewOf(destination, status)};
        *route = session.addRoute(from, to, signalModifiers, status);
    });
}

void removeRoute(uint32_t handle, uint32_t route, tPlainStatus* record)
{
    withSession(handle, record,
                [&](tRoutingSession& session, tStatus2& status) { session.removeRoute(route, status); });
}

void commit(uint32_t handle, tPlainStatus* record)
{
    withSession(handle, record, [](tRoutingSession& session, tStatus2& status) { session.commit(status); });
}

void uncommit(uint32_t handle, tPlainStatus* record)
{
    withSession(handle, record, [](tRoutingSession& session, tStatus2& status) { session.uncommit(status); });
}

void queryRTETerminals(uint32_t selector, tTerminalCallback* callback, tPlainStatus* record)
{
    withStatusRecord(record, [&](tStatus2& status) { queryTerminals(selector, callback, status); });
}
