// What the initializer and the client of a network chassis share. Only one host at a time can use such a chassis, and
// reserves it for that. It is reached under an address that may change, so some operations carry that along.
#pragma once

#include "kvcnru/tChassisReserver.h"
#include "kvdvcu/tStorageSession.h"
#include "kvfwku/tDriverProxy.h"
#include "kvkiwano/hosts.h"
#include "kvmiorlp/tProductDescriptor.h"

namespace nKVMRX100
{

using nKVKIWANO_1_0::tSockAddrStorage;

// The connection library distinguishes chassis by this number. The second argument is for a product without one.
uint32_t networkKindOf(const tProductDescriptor&, uint32_t otherwise);
// Answers the time-out in milliseconds, as the registry has it now.
uint32_t readConnectionTimeout(tStatus2&);

// Describes this host's driver, and the firmware that belongs to the product. A product without firmware or slots is
// missingObject.
void fillReservationInfo(const tProductDescriptor&, nKVCNR100::tReservationInfo&, tStatus2&);
void requestReservation(const tGUID& chassis, uint32_t flags, uint32_t timeout, const tProductDescriptor&,
                        uint32_t networkKind, tStatus2&);
// Notes in the store whether this host holds the chassis, and saves the store.
void saveReservationFlag(nKVRSC100::tStorageSession&, const tGUID& chassis, bool isHeld, tStatus2&);

// The address is all zero after an error.
tSockAddrStorage getPreferredChassisAddress(const tGUID& chassis, uint32_t networkKind, uint32_t addressOption,
                                            tStatus2&);
// Answers the number that the operation gives. The reset gives none, and so 0.
uint32_t sendWithAddress(nKVRTL120::tDriverProxy& chassis, uint32_t code, const tSockAddrStorage&, tStatus2&);

}
