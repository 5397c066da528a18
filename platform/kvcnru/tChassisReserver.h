// A network chassis serves one host at a time, which reserves it.
//
// These operations talk to the chassis itself, past its driver: one that doesn't answer within the timeout, in
// milliseconds, has lost its connection.
#pragma once

#include "kvdiagu/tReport.h"
#include "kvobxu/tGUID.h"

namespace nKVCNR100
{

// What a host brings along when it reserves a chassis. The versions are written as "0x" and eight digits.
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

// What a chassis tells of itself.
struct tChassisConfiguration
{
    struct tSlot
    {
        uint32_t slot = 0;
        // The product in the slot. 0 for an empty one.
        uint32_t productID = 0;
    };

    uint32_t firmwareVersion = 0;
    tVector<tSlot> slots;
};

namespace tChassisReserver
{

// Reserves a chassis for this host. One that another host holds is deviceTaken, unless the flags are other than 0.
void reserveChassis(const tGUID&, uint32_t flags, uint32_t timeout, const tReservationInfo&, uint32_t networkKind,
                    tStatus2&);
// Gives the chassis free. Another host's reservation is left alone.
void unreserveChassis(const tGUID&, uint32_t timeout, uint32_t networkKind, tStatus2&);
// Answers one of values::reservationStatus.
int32_t getChassisReservationState(const tGUID&, uint32_t timeout, uint32_t networkKind, tStatus2&);
// Asks the chassis which modules it has.
tChassisConfiguration getChassisConfigurationObject(const tGUID&, uint32_t timeout, uint32_t networkKind, tStatus2&);

// Adds a chassis to the list that the connection library keeps.
void addChassis(uint32_t productID, tWideView identity, uint32_t firmwareVersion, tWideView address,
                uint32_t addressValue, tStatus2&);
// Takes a chassis off that list. One that isn't on it is no error.
void removeChassis(uint32_t productID, tWideView identity, tStatus2&);

}
}
