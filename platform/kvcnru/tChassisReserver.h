// A network chassis serves one host at a time. These talk to the chassis itself, past its driver: one that doesn't
// answer within the timeout, in milliseconds, has lost its connection.
#pragma once

#include "kvdiagu/tReport.h"
#include "kvobxu/tGUID.h"

namespace nKVCNR100
{

// What a host brings along. The versions are written as "0x" and eight digits.
struct tReservationInfo
{
    tNarrowString driverVersion;
    tNarrowString firmwareImageVersion;
    tNarrowString firmwareVersion;
    tNarrowString reservationVersion;
    tCaseInsensitiveWString firmwareImagePath;
    tCaseInsensitiveWString fpgaPath;
    uint32_t slotPositions = 0;
};

struct tChassisConfiguration
{
    struct tSlot
    {
        uint32_t slot = 0;
        uint32_t productID = 0; // 0 for an empty one
    };

    uint32_t firmwareVersion = 0;
    tVector<tSlot> slots;
};

namespace tChassisReserver
{

// One that another host holds is deviceTaken, unless the flags are other than 0.
void reserveChassis(const tGUID&, uint32_t flags, uint32_t timeout, const tReservationInfo&, uint32_t networkKind,
                    tStatus2&);
// Leaves another host's reservation alone.
void unreserveChassis(const tGUID&, uint32_t timeout, uint32_t networkKind, tStatus2&);
// One of values::reservationStatus.
int32_t getChassisReservationState(const tGUID&, uint32_t timeout, uint32_t networkKind, tStatus2&);
tChassisConfiguration getChassisConfigurationObject(const tGUID&, uint32_t timeout, uint32_t networkKind, tStatus2&);

// The library's own list of chassis. Removing one that isn't in it is no error.
void addChassis(uint32_t productID, tWideView identity, uint32_t firmwareVersion, tWideView address,
                uint32_t addressValue, tStatus2&);
void removeChassis(uint32_t productID, tWideView identity, tStatus2&);

}
}
