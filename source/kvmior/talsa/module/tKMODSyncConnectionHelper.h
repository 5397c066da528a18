// Tells the driver of a module with sync connectors where the cable of each connector leads.
#pragma once

#include "kvmior/records/syncRecords.h"

#include <functional>

namespace nKVMRX100
{

// Collects the connections of one module, and sends them in one operation.
class tKMODSyncConnectionHelper
{
public:
    // The store has an entry for each connector: "device/port1" if a cable leads to that connector, else this.
    static constexpr tWideView noPeer = u"None";

    tKMODSyncConnectionHelper(const tGUID& module, tNarrowView host, tStatus2&);

    // A connector without a peer has the null GUID.
    void addConnection(const tGUID& peer, uint32_t ownConnector, uint32_t peerConnector, tStatus2&);
    // Adds the module's connectors, each with its entry of the store.
    void addEntries(std::span<const tCaseInsensitiveWString>, const std::function<tGUID(tWideView)>& findDevice,
                    tStatus2&);
    // Without any connection this does nothing.
    void sendConnections(tStatus2&) const;

    // The two parts of an entry. For noPeer they are noPeer and -1.
    static tCaseInsensitiveWString getPeerDeviceName(tWideView entry, tStatus2&);
    static int32_t getPeerConnectorNumber(tWideView entry, tStatus2&);

private:
    const tGUID _module;
    const tNarrowString _host;
    tKMODSyncConnectionSettings _connections;
};

// Sends the connections that the module's entry in the store lists.
void sendStoredSyncConnections(const tGUID& module, tNarrowView host, tStatus2&);

}
