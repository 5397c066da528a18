// What a device expert finds out once about its task and its device: the product, the slot, the chassis. All parts of
// the expert keep a reference to this. So the device expert holds it as its first member, which is destroyed last.
#pragma once

#include "kvaqxfu/iTaskFacade.h"
#include "kvdvcu/tDVHConfiguration.h"
#include "kvmiorlp/tProductDescriptor.h"
#include "kvrte2u/tTerminalUtilities.h"

namespace nKVMEX100
{

struct tExpertContext
{
    // Each of the two begins by letting go of what an earlier call found. After an error only `task`, `configuration`
    // and `device` may be used.
    void openChassis(nKVEXL200::iTaskFacade&, nKVDVC100::IcfsObjectEZPtr configuration, tStatus2&);
    void openModule(nKVEXL200::iTaskFacade&, nKVDVC100::IcfsObjectEZPtr configuration, tStatus2&);
    bool isOpen() const { return chassisProduct != nullptr; }

    const nKVMRX100::tChassisCaps& chassisCaps() const { return *chassisProduct->chassisCaps; }
    // Whether the timing engines have numbers, as in "it0": those of controllers do. Other chassis name theirs, "te0"
    // or "ai".
    bool numbersEngines() const;
    // Whether the chassis has a clock that it can share with others, for triggers at a time and for timestamps.
    bool keepsTime() const { return chassisCaps().timeSync != nullptr; }
    // Whether the chassis can filter triggers and clocks (terminalFilters.h).
    bool hasFilterLines() const;

    // The half of the backplane in which the module sits, counted from 0.
    uint32_t segment() const { return slotIndex / chassisCaps().slotStride; }
    // The module's slot within its segment, counted from 1 as in the terminal "Slot2/Timer".
    uint32_t slotNumber() const { return slotIndex % chassisCaps().slotStride + 1; }

    struct tFinalizer
    {
        void operator()(nKVDVC100::tDVHConfiguration*) const;
    };

    nKVEXL200::iTaskFacade* task = nullptr;
    nKVDVC100::IcfsObjectEZPtr configuration; // This is the device's entry in the store.
    std::unique_ptr<nKVDVC100::tDVHConfiguration, tFinalizer> hardware;
    std::unique_ptr<nKVRTE220::iTerminalUtilities> terminals;
    bool remote = false;    // The task runs on another host.
    bool simulated = false; // The store has an entry for the device, but there is no hardware behind it.

    tGUID device;
    tCaseInsensitiveWString name; // The user knows the device by this name.
    const nKVMRX100::tProductDescriptor* product = nullptr;

    // The chassis in which a module sits. In the context of a chassis this is the device itself.
    tGUID chassis;
    const nKVMRX100::tProductDescriptor* chassisProduct = nullptr;
    uint32_t slotIndex = 0; // Counts the positions of all segments from 0, whether or not they can take a module.
};

}
