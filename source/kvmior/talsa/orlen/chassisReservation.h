// What initializer and client of a network chassis share: the request for it, and the operations that carry its
// address.
#pragma once

#include "kvcnru/tChassisReserver.h"
#include "kvdvcu/tStorageSession.h"
#include "kvfwku/tDriverProxy.h"
#include "kvkiwano/hosts.h"
#include "kvmiorlp/tProductDescriptor.h"

namespace nKVMRX100
{

using nKVKIWANO_1_0::tSockAddrStorage;

uint32_t networkKindOf(const tProductDescriptor&, uint32_t otherwise);
// Milliseconds, as the registry has them now.
uint32_t readConnectionTimeout(tStatus2&);

// A product without firmware or slots is missingObject.
void fillReservationInfo(const tProductDescriptor&, nKVCNR100::tReservationInfo&, tStatus2&);
void requestReservation(const tGUID& chassis, uint32_t flags, uint32_t timeout, const tProductDescriptor&,
                        uint32_t networkKind, tStatus2&);
// Notes in the store whether this host holds the chassis, and saves.
void saveReservationFlag(nKVRSC100::tStorageSession&, const tGUID& chassis, bool isHeld, tStatus2&);

// All zero after an error.
tSockAddrStorage getPreferredChassisAddress(const tGUID& chassis, uint32_t networkKind, uint32_t addressOption,
                                            tStatus2&);
// Answers the operation's number; the reset has none, and gives 0.
uint32_t sendWithAddress(nKVRTL120::tDriverProxy& chassis, uint32_t code, const tSockAddrStorage&, tStatus2&);

}
