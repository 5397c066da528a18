// Puts products of the catalogue into the simulation, which knows nothing of the catalogue. They pass for real devices.
#pragma once

#include "kvmiorlp/tProductDescriptor.h"
#include "sim/tSimulation.h"

// A chassis or controller, with the driver classes that the catalogue names. It wants a detection thread, and its
// sensors read 31.5 degrees, each further one a degree more.
nSimulation::tDevice& addChassis(nSimulation::tSimulation&, const nKVMRX100::tProductDescriptor&, std::string name);

// With its driver classes. Its EEPROM is new, and the store has a copy of it.
nSimulation::tDevice& addModule(nSimulation::tSimulation&, const nSimulation::tDevice& chassis, uint32_t slot,
                                const nKVMRX100::tProductDescriptor&, std::string name);

// All of these modules are cabled in a ring.
inline constexpr uint32_t syncModuleProductID = 0x75EB;

// Null for a device that wasn't added by one of these.
const nKVMRX100::tProductDescriptor* productOf(nSimulation::tDevice&);

std::string nameOf(const nKVMRX100::tChannelCaps&);

// In front of the terminals of one segment, which counts from 0. Empty when the chassis has only one.
std::string segmentPrefix(const nKVMRX100::tChassisCaps&, uint32_t segment);

// Where a module sits on the backplane. All count from 0.
struct tSlotPlace
{
    uint32_t position = 0; // those that take no module count too
    uint32_t segment = 0;
    uint32_t withinSegment = 0;
    std::string name{}; // in front of its terminals: "Slot3", "Segment2/Slot1"
};

tSlotPlace slotPlaceOf(nSimulation::tDevice& chassis, const nSimulation::tDevice& module);
// Null for an empty position.
nSimulation::tDevice* moduleAt(nSimulation::tDevice& chassis, uint32_t position);

struct tInputEngineChoice
{
    std::string name{};           // in front of its terminals
    nSimulation::tBytes answer{}; // to getTimingEngine
};

// By the index of the resource that stands for it. Empty when the chassis has no such engine.
std::optional<tInputEngineChoice> chooseInputEngine(nSimulation::tDevice& chassis, int32_t index, uint32_t segment);
