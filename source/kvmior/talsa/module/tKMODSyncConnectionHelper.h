// Tells the driver of a module with sync connectors where each of them leads.
#pragma once

#include "kvmior/records/syncRecords.h"

#include <functional>

namespace nKVMRX100
{

class tKMODSyncConnectionHelper
{
public:
    // The store lists a connector's peer as "device/port1", or as this.
    static constexpr tWideView noPeer = u"None";

    tKMODSyncConnectionHelper(const tGUID& module, tNarrowView host, tStatus2&);

    // The null GUID for a connector without a peer.
    void addConnection(const tGUID& peer, uint32_t ownConnector, uint32_t peerConnector, tStatus2&);
    // One for each connector, as the store lists them.
    void addEntries(std::span<const tCaseInsensitiveWString>, const std::function<tGUID(tWideView)>& findDevice,
                    tStatus2&);
    // Nothing without connections.
    void sendConnections(tStatus2&) const;

    // For noPeer: noPeer and -1.
    static tCaseInsensitiveWString getPeerDeviceName(tWideView entry, tStatus2&);
    static int32_t getPeerConnectorNumber(tWideView entry, tStatus2&);

private:
    const tGUID _module;
    const tNarrowString _host;
    tKMODSyncConnectionSettings _connections;
};

// Those that the module's entry in the store lists.
void sendStoredSyncConnections(const tGUID& module, tNarrowView host, tStatus2&);

}
