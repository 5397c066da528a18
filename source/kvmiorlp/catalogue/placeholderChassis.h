// PLACEHOLDERS (see drafts.h): backplanes, ports, counters and limits of chassis and controllers.
#pragma once

#include "kvmiorlp/catalogue/channelTables.h"
#include "kvmiorlp/catalogue/drafts.h"

namespace nKVMRX100::catalogue::placeholder
{

// It is a guess which product has which backplane, so catalogue.cpp takes them by these names.
inline constexpr const auto& oneSlot = backplanes::oneSlot;
inline constexpr const auto& fourSlots = backplanes::fourSlots;
inline constexpr const auto& fiveSlots = backplanes::fiveSlots;
inline constexpr const auto& eightSlots = backplanes::eightSlots;
inline constexpr const auto& fourteenSlots = backplanes::fourteenSlots;

template <const tBackplaneCaps& backplane>
constexpr auto slotTable = [] {
    std::array<tSlotCaps, backplane.slotPositions> slots{};
    for (uint32_t slot = 0; slot < slots.size(); ++slot)
        slots[slot] = {.portName = slotPortName(slot, 0).view(),
                       .chassisPort = backplane.digitalPorts + slot,
                       .lendsCounters = true};
    return slots;
}();

inline constexpr tUsageTypeList everyMeasurement{22, 23, 24, 25, 26, 27, 28, 29, 30, 31, 32, 33, 34, 35};
// What the counters of the timing chip do: no duty cycles, pairs of values or velocities, but pulses out.
inline constexpr tUsageTypeList chipUsages{22, 24, 25, 26, 27, 28, 32, 33, 39, 40, 41};
inline constexpr tUsageTypeList edgesFrequencyAndPeriod{22, 24, 25};
inline constexpr tUsageTypeList pulseFrequency{39};

inline constexpr const char* chassisCounterExpert = "nKVMEX100::tTMX5CounterDeviceExpert";
inline constexpr auto chassisCounter = channelType(channelCapsKind::counter, chassisCounterExpert, chipUsages);
inline constexpr auto frequencyOutput = channelType(channelCapsKind::counter, chassisCounterExpert, pulseFrequency);

// The chassis's side of the counters that modules have of their own. They are called after their slots, since the
// chassis's own counters have taken the plain names.
inline constexpr auto carriedCounter =
    channelType(channelCapsKind::counter, "nKVMEX100::tKMODChassisCIDeviceExpert", everyMeasurement);
inline constexpr const char16_t* carriedCounterNames[] = {u"_slotCtr0", u"_slotCtr1", u"_slotCtr2", u"_slotCtr3",
                                                          u"_slotCtr4", u"_slotCtr5", u"_slotCtr6", u"_slotCtr7"};

template <tRun... own>
constexpr tChannelList chassisCounters =
    chassisChannels<own..., run(u"_slotCtr0-_slotCtr7", carriedCounter), run(u"_ctrStatus", carriedCounter)>;

inline constexpr tPort eightLines{8, tPortDirection::both};
// Each of a chassis's own ports carries the clocked outputs of four slots.
inline constexpr tPort widePort{32, tPortDirection::both};

constexpr tSubdeviceCaps subdevice(uint32_t kind)
{
    return {.kind = kind,
            .supervisor = "nKVMRX100::tKMODChassisDigSupervisor",
            .hardwareTimed = true,
            .memoryMapped = true};
}

inline constexpr uint32_t mostSamplesAroundTrigger = 0x7FFFFFFF;

// What is made up for all chassis alike.
constexpr tChassisDraft chassis()
{
    tChassisDraft c;
    c.bus = {.outputByDMA = true, .value = 0, .linkVariant = 0, .packetBytes = 0};
    c.firmware = {.fpgaFile = "", .firmwareFile = "", .firmwareVersion = 0x01000000};
    c.timingChip = {.busType = 1, .triggerFilterLines = 4};
    c.chassis.counterScheme = 1;
    c.chassis.syncPulseLines = 2;
    c.chassis.temperatureSensors = 1;
    c.chassis.largestDelayCount = 65535;
    c.chassis.routesOversampleAsNamed = false;
    c.chassis.slowModuleAllowance = 4;
    c.chassis.taskLimits = {3, 3};
    c.chassis.loopback = false;
    c.chassis.unreserveOperation = false;
    c.ai = {.maxChannels = 64,
            .sampleBytes = 4,
            .onboardMemory = {2047, 0},
            .sampleLimits = {.mostPretrigger = mostSamplesAroundTrigger, .mostPosttrigger = mostSamplesAroundTrigger},
            .firstConversionTicks = 2};
    c.ao = {.loopLimits = {16777215, 2, 4096}, .startDelayTicks = {2, noLimit}, .rateCommittal = true};
    c.dio = {.ports = {widePort, widePort}, .slotPorts = {eightLines, widePort}};
    c.cdio.externalTimebaseRate = 20e6;
    c.counter = {.sampleLimits = c.ai.sampleLimits, .onboardMemory = 8188};
    c.channels.counter = chassisCounters<run(u"_ctr0-_ctr3", chassisCounter), run(u"_freqout", frequencyOutput)>;
    return c;
}

constexpr void makeBare(tChassisDraft& c)
{
    c.chassis.temperatureSensors = 0;
}

constexpr void makeTwoSegment(tChassisDraft& c)
{
    c.driver.kernelDriver = "nKVMRX100::tTovinChassisDriver";
    c.ai.subsystemSupervisor = "nKVMRX100::tTovinAISubsystemSupervisor";
    c.ao.bulkSupervisor = c.cdio.outputSupervisor = "nKVMRX100::tTovinOutputBulkTransferSupervisor";
    c.dio.ports = {widePort, widePort, widePort, widePort};
    c.cdio.inputSupervisor = "nKVMRX100::tTovinInputBulkTransferSupervisor";
    c.counter.subsystemSupervisor = "nKVMRX100::tTovinCISubsystemSupervisor";
    c.channels.counter = chassisCounters<run(u"_ctr0-_ctr7", chassisCounter), run(u"_freqout", frequencyOutput),
                                         run(u"_freqout1", frequencyOutput)>;
}

constexpr void makeNetwork(tChassisDraft& c)
{
    c.bus.networkKind = 1;
    c.firmware.fpgaFile = "kvmrx/network/chassis.fpga";
    c.firmware.firmwareFile = "kvmrx/network/chassis.bin";
    c.chassis.unreserveOperation = true;
    c.ao.defaultMechanism = 2;
    c.counter.subsystemSupervisor = "nKVMRX100::tBaseCISubsystemSupervisor";
}

constexpr void makeTimeKeepingNetwork(tChassisDraft& c)
{
    c.driver.kernelDriver = "nKVMRX100::tSorvikDriver";
    c.driver.client = "nKVMRX100::tSorvikDriverClient";
}

constexpr void makeController(tChassisDraft& c)
{
    c.chassis.syncPulseLines = 8;
    c.chassis.slowModuleAllowance = 8;
    c.chassis.taskLimits = {8, 8};
    c.ao.defaultMechanism = 0;
    c.counter.subsystemSupervisor = "nKVMRX100::tBaseCISubsystemSupervisor";
    c.channels.counter = chassisCounters<run(u"_ctr0-_ctr7", chassisCounter), run(u"_freqout", frequencyOutput)>;
}

inline constexpr tTimeSyncCaps timeSync{.tickRatio = {25, 2},
                                        .timeTriggerSupervisor = "nKVMRX100::tChassisPeltoTimeTriggerSupervisor",
                                        .timestampSupervisor = "nKVMRX100::tChassisPeltoTimestampSupervisor"};

}
