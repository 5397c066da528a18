// What a device expert finds out once about its task and its device, and what all of its parts then refer to. The
// device expert holds it as its first member, so that it outlives them.
#pragma once

#include "kvaqxfu/iTaskFacade.h"
#include "kvdvcu/tDVHConfiguration.h"
#include "kvmiorlp/tProductDescriptor.h"
#include "kvrte2u/tTerminalUtilities.h"

namespace nKVMEX100
{

struct tExpertContext
{
    // Both give back what an earlier call found. After an error only `task`, `configuration` and `device` may be used.
    void openChassis(nKVEXL200::iTaskFacade&, nKVDVC100::IcfsObjectEZPtr configuration, tStatus2&);
    void openModule(nKVEXL200::iTaskFacade&, nKVDVC100::IcfsObjectEZPtr configuration, tStatus2&);
    bool isOpen() const { return chassisProduct != nullptr; }

    const nKVMRX100::tChassisCaps& chassisCaps() const { return *chassisProduct->chassisCaps; }
    // Controllers number their timing engines; chassis name them.
    bool numbersEngines() const;
    bool keepsTime() const { return chassisCaps().timeSync != nullptr; }
    bool hasFilterLines() const;

    // Where a module sits on the backplane: the segment counts from 0, the slot in it from 1, as in "Slot2/Timer".
    uint32_t segment() const { return slotIndex / chassisCaps().slotStride; }
    uint32_t slotNumber() const { return slotIndex % chassisCaps().slotStride + 1; }

    struct tFinalizer
    {
        void operator()(nKVDVC100::tDVHConfiguration*) const;
    };

    nKVEXL200::iTaskFacade* task = nullptr;
    nKVDVC100::IcfsObjectEZPtr configuration; // the device's entry in the store
    std::unique_ptr<nKVDVC100::tDVHConfiguration, tFinalizer> hardware;
    std::unique_ptr<nKVRTE220::iTerminalUtilities> terminals;
    bool remote = false;
    bool simulated = false;

    tGUID device;
    tCaseInsensitiveWString name; // by which the user knows the device
    const nKVMRX100::tProductDescriptor* product = nullptr;

    // For a chassis these are the device's own.
    tGUID chassis;
    const nKVMRX100::tProductDescriptor* chassisProduct = nullptr;
    uint32_t slotIndex = 0; // physical
};

}
