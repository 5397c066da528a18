// Puts products of the catalogue into the simulation. The simulation itself (`platform/sim`) knows only devices with a
// product ID, clocks and terminals; this file builds these from the caps, so that the library takes them for real
// chassis and modules. Every simulated device of a test or a program begins here.
#pragma once

#include "kvmiorlp/tProductDescriptor.h"
#include "sim/tSimulation.h"

// Adds a chassis or controller with the driver classes that the catalogue names, its clocks, its topography, and its
// place on the network if it is a network chassis. It waits for a thread that detects its modules. The first of its
// temperature sensors reads 31.5 degrees, each further one a degree more.
nSimulation::tDevice& addChassis(nSimulation::tSimulation&, const nKVMRX100::tProductDescriptor&, std::string name);

// Adds a module to a slot, which counts from 0, with its driver classes and clocks. Its EEPROM is new, and the store
// has a copy of it. Without a variant it is the module's first.
nSimulation::tDevice& addModule(nSimulation::tSimulation&, const nSimulation::tDevice& chassis, uint32_t slot,
                                const nKVMRX100::tProductDescriptor&, std::string name,
                                const nKVMRX100::tModuleVariant* = nullptr);

// The module through which several chassis share their clocks and triggers by cables. Adding one cables all of them in
// a ring.
inline constexpr uint32_t syncModuleProductID = 0x75EB;

// Answers the catalogue's descriptor of a device. Null for a device that wasn't added by `addChassis` or `addModule`,
// such as an accessory.
const nKVMRX100::tProductDescriptor* productOf(nSimulation::tDevice&);

// Answers a channel's name as narrow text, which the simulation uses for terminals and signals.
std::string nameOf(const nKVMRX100::tChannelCaps&);

// Answers what stands in front of the terminals of one segment, such as "Segment2/". Segments count from 0. The answer
// is empty when the chassis has only one.
std::string segmentPrefix(const nKVMRX100::tChassisCaps&, uint32_t segment);

// Where a module sits on the backplane. All numbers count from 0.
struct tSlotPlace
{
    // The place among all slot positions, those that take no module included. Records and resources know a slot by this
    // number.
    uint32_t position = 0;
    uint32_t segment = 0;
    uint32_t withinSegment = 0;
    // What stands in front of the slot's terminals: "Slot3", or "Segment2/Slot1".
    std::string name{};
};

tSlotPlace slotPlaceOf(nSimulation::tDevice& chassis, const nSimulation::tDevice& module);
// Finds the module in a slot position. Null for an empty one.
nSimulation::tDevice* moduleAt(nSimulation::tDevice& chassis, uint32_t position);

// The input timing engine that a task gets.
struct tInputEngineChoice
{
    // What stands in front of the engine's terminals, such as "te0".
    std::string name{};
    // What the engine's primitive answers when a deferred route asks for its number (`getTimingEngine`).
    nSimulation::tBytes answer{};
};

// Picks the engine by the index of the resource that stands for it. Empty when the chassis has no such engine.
std::optional<tInputEngineChoice> chooseInputEngine(nSimulation::tDevice& chassis, int32_t index, uint32_t segment);
