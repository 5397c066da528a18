/*
 * Turns the sync entries of a module into the block that its driver takes. addEntries splits an
 * entry into a device name and a port, asks findDevice for the GUID, and passes both to
 * addConnection, which collects them until sendConnections writes them into one control operation.
 * sendStoredSyncConnections runs this whole path with entries from the storage of the host. One
 * status runs through the steps, and an error in it stops further connections from being
 * collected.
 */
#include "kvmior/talsa/module/tKMODSyncConnectionHelper.h"

#include "kvdvcu/tStorageSession.h"
#include "kvfwku/parameterBlocks.h"
#include "kvfwku/tDriverBroker.h"
#include "kvkiwano/hosts.h"
#include "kvkiwano/textConversions.h"
#include "numbers/controls.h"

namespace nKVMRX100
{

tKMODSyncConnectionHelper::tKMODSyncConnectionHelper(const tGUID& module, tNarrowView host, tStatus2& status)
    : _module(module), _host(host)
{
    checkAllocation(_host, status);
}

void tKMODSyncConnectionHelper::addConnection(const tGUID& peer, uint32_t ownConnector, uint32_t peerConnector,
                                              tStatus2& status)
{
    if (status.isError()) return;
    // Index i means the same connection in the three lists, so they must grow together.
    _connections.peers.append(peer);
    _connections.ownConnectors.append(ownConnector);
    _connections.peerConnectors.append(peerConnector);
    _connections.checkStatus(status);
}

void tKMODSyncConnectionHelper::addEntries(std::span<const tCaseInsensitiveWString> entries,
                                           const std::function<tGUID(tWideView)>& findDevice, tStatus2& status)
{
    // An entry's position is the number of its own connector, so unconnected ones count too: with
    // "None" and "Dev2/port1", Dev2 belongs to connector 1.
    uint32_t connector = 0;
    for (const tCaseInsensitiveWString& entry : entries)
    {
        const tCaseInsensitiveWString peer = getPeerDeviceName(entry, status);
        // Once the status is an error, getPeerDeviceName answers noPeer, so the remaining entries
        // cause no lookups and addConnection drops them.
        if (peer == noPeer)
            addConnection({}, connector++, 0, status);
        else
            addConnection(findDevice(peer), connector++, static_cast<uint32_t>(getPeerConnectorNumber(entry, status)),
                          status);
    }
}

void tKMODSyncConnectionHelper::sendConnections(tStatus2& status) const
{
    // The driver expects a block of this size, of which the record fills only a part.
    constexpr size_t bytesPerConnection = 88;
    _connections.checkStatus(status);
    if (_connections.peers.empty()) return;
    nKVRTL100::tFixedSizeControlParameterBlock block(bytesPerConnection * _connections.peers.size(), status);
    _connections.writeExternal(block.writer(), status);
    nKVRTL120::tDriverBroker::controlDriver(_module, _host, controls::device::setSyncConnections, &block, nullptr,
                                            status);
}

tCaseInsensitiveWString tKMODSyncConnectionHelper::getPeerDeviceName(tWideView entry, tStatus2& status)
{
    if (status.isError() || entry == noPeer) return tCaseInsensitiveWString(noPeer);
    return nKVKIWANO_1_0::splitNameAndPort(entry, status).name;
}

int32_t tKMODSyncConnectionHelper::getPeerConnectorNumber(tWideView entry, tStatus2& status)
{
    // addEntries sorts out noPeer before it asks for the port, so the -1 never gets into the
    // driver's block as 4294967295.
    return entry == noPeer ? -1 : static_cast<int32_t>(nKVKIWANO_1_0::splitNameAndPort(entry, status).port);
}

void sendStoredSyncConnections(const tGUID& module, tNarrowView host, tStatus2& status)
{
    tCaseInsensitiveWString wideHost;
    convertMultiByteToWide(host, wideHost, status);
    const nKVRSC100::tStorageReader session(wideHost, status);
    tKMODSyncConnectionHelper helper(module, host, status);
    helper.addEntries(
        session.getAttributeStringVtr(module, storeProperty::syncConnections, status),
        [&](tWideView peer) { return session.getObjectGUIDFromName(peer, status); }, status);
    helper.sendConnections(status);
}

}
