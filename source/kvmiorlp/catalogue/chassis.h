// The families of chassis and controllers. Within a family the products differ only in their backplane, which stands
// beside their name in catalogue.cpp.
#pragma once

#include "kvmiorlp/catalogue/placeholderChassis.h"
#include "kvmiorlp/inputTypes.h"

namespace nKVMRX100::catalogue
{

inline constexpr auto chassisOutput =
    channelType(channelCapsKind::analogOutput, "nKVMEX100::tKMODChassisAODeviceExpert", usageTypeLists::voltageOutput);

inline constexpr tWatchdogCaps watchdog{.supervisor = "nKVMRX100::tKMODChassisWatchdogSupervisor",
                                        .taskCreationSupervisor =
                                            "nKVMRX100::tKMODChassisWatchdogTaskCreationSupervisor",
                                        .clockRate = clockRate::watchdogClock};

constexpr void setChassisInput(tChassisAICaps& ai)
{
    ai.triggers = {.start = true, .reference = true, .pause = true};
    ai.subsystemSupervisor = "nKVMRX100::tTalsaAISubsystemSupervisor";
    ai.sampleLimits.fewest = 2;
    ai.leastConvertTicks = {3, 3};
    ai.sampleClockDivisors = {1, noLimit};
    ai.delayTicks = {2, noLimit};
    ai.defaultDelayTicks = 4;
}

constexpr void setChassisOutput(tChassisAOCaps& ao)
{
    ao.channelCount = 16;
    ao.triggers = {.start = true, .pause = true};
    ao.fifoDepth = 8191;
    ao.regenerationChannels = 16;
    ao.leastSamplesPerTransfer = 1;
    ao.defaultMechanism = 2;
    ao.dacSupervisor = "nKVMRX100::tMultiAO_DACSupervisor";
    ao.immediateSupervisor = "nKVMRX100::tAOImmedTransferSupervisor";
    ao.immediateFactory = "nKVMRX100::tPolyWriteAOImmedTransferPrimitiveFactory";
    ao.bulkSupervisor = "nKVMRX100::tTandemOutputBulkTransferSupervisor";
    ao.timingExpert = "nKVMEX100::tKMODChassisAOTimingExpert";
    ao.controllerSupervisor = "nKVMRX100::tOutputTimingControllerSupervisor";
    ao.leastUpdateDivisors = {2, 2};
    ao.largestUpdateDivisor = noLimit;
}

constexpr void setChassisDigital(tChassisDIOCaps& dio, tCDIOCaps& cdio)
{
    dio.lineFilterTicks = 4;
    cdio.inputFIFO = 511;
    cdio.outputFIFO = 2047;
    cdio.dataWidth = 4;
    cdio.inputSupervisor = "nKVMRX100::tTandemInputBulkTransferSupervisor";
    cdio.outputSupervisor = "nKVMRX100::tTandemOutputBulkTransferSupervisor";
    cdio.inputTriggers = {.start = true, .reference = true, .pause = true};
    cdio.outputTriggers = {.start = true, .pause = true};
    cdio.rates = {10e6, 10e6};
}

constexpr void setChassisCounters(tChassisCounterCaps& counter)
{
    counter.counters = 4;
    counter.subsystemSupervisor = "nKVMRX100::tTalsaCISubsystemSupervisor";
    counter.sampleLimits.fewest = 2;
    counter.leastTicksPerChannel = 3;
    counter.delayTicks = {2, noLimit};
    counter.defaultDelayTicks = 4;
    counter.sampleClockDivisors = {2, noLimit};
}

// What all chassis have. The families below change what is different.
constexpr tChassisDraft chassisOn(uint32_t bus)
{
    tChassisDraft c = placeholder::chassis();
    c.bus.kind = bus;
    c.bus.streamsByBulk = bus == busKind::usb || bus == busKind::network;
    c.bus.batchSize = 1024;
    c.driver = {.kernelDriver = "nKVMRX100::tVardoDriver",
                .initializer = "nKVMRX100::tKMODChassisDriverInitializer",
                .client = "nKVMRX100::tKMODChassisDriverClient",
                .finalizer = "nKVMRX100::tKMODChassisDriverFinalizer"};
    c.chassis.engineScheme = chassisKind::chassis;
    c.chassis.inputEngines = 3;
    c.chassis.outputEngines = 1;
    c.chassis.counterCount = 4;
    c.chassis.firstConversionOffset = 75e-9;
    c.chassis.conversionOverhead = 75e-9;
    c.chassis.streamFIFOBytes = 1023;
    c.chassis.dmaAdaptorSupervisor = "nKVMRX100::tKMOD_DMAAdaptorSupervisor";
    c.chassis.changeDetectionSupervisor = "nKVMRX100::tKMODCartridgeChangeDetectionSupervisor";
    c.channels.analogInput = chassisChannels<run(u"_ai0-_ai63", inputTypes::chassisSide)>;
    c.channels.analogOutput = chassisChannels<run(u"_ao0-_ao15", chassisOutput)>;
    setChassisInput(c.ai);
    setChassisOutput(c.ao);
    setChassisDigital(c.dio, c.cdio);
    setChassisCounters(c.counter);
    return c;
}

constexpr tChassisDraft usb = chassisOn(busKind::usb);

// A chassis without the timing chip, which can't run tasks.
constexpr tChassisDraft bareUSB = [] {
    tChassisDraft c = usb;
    c.hasTimingChip = false;
    placeholder::makeBare(c);
    return c;
}();

// The largest chassis, whose backplane has two halves.
constexpr tChassisDraft twoSegmentUSB = [] {
    tChassisDraft c = usb;
    c.ai.defaultDelayTicks = 12;
    c.counter.defaultDelayTicks = 12;
    placeholder::makeTwoSegment(c);
    return c;
}();

constexpr tChassisDraft network = [] {
    tChassisDraft c = chassisOn(busKind::network);
    c.driver.kernelDriver = "nKVMRX100::tOrlenDriver";
    c.driver.initializer = "nKVMRX100::tOrlenDriverInitializer";
    c.driver.client = "nKVMRX100::tOrlenDriverClient";
    c.ai.subsystemSupervisor = "nKVMRX100::tOrlenAISubsystemSupervisor";
    c.ao.bulkSupervisor = c.cdio.outputSupervisor = "nKVMRX100::tTandemOutputTCPTransferSupervisor";
    c.cdio.inputSupervisor = "nKVMRX100::tTandemInputTCPTransferSupervisor";
    placeholder::makeNetwork(c);
    return c;
}();

constexpr tChassisDraft networkWithWatchdog = [] {
    tChassisDraft c = network;
    c.chassis.watchdog = &watchdog;
    return c;
}();

// A network chassis with a clock that others can share, so that all start at one time.
constexpr tChassisDraft timeKeepingNetwork = [] {
    tChassisDraft c = networkWithWatchdog;
    c.chassis.timeSync = &placeholder::timeSync;
    placeholder::makeTimeKeepingNetwork(c);
    return c;
}();

inline constexpr tReferenceClock controllerClocks[] = {{clockRate::timebase10MHz, u"10MHzTimebase"},
                                                       {clockRate::timebase12M8Hz, u"12.8MHzTimebase"},
                                                       {clockRate::timebase13M1072Hz, u"13.1072MHzTimebase"}};

// The timing chip's library moves a controller's samples, so it names no transfer supervisors.
constexpr tChassisDraft controller = [] {
    tChassisDraft c = chassisOn(busKind::controller);
    c.driver.kernelDriver = "nKVMRX100::tBrimcoChassisDriver";
    c.driver.client = "nKVMRX100::tBrimcoDriverClient";
    c.timingChip.singlePoint = true;
    c.chassis.engineScheme = chassisKind::controller;
    c.chassis.inputEngines = 8;
    c.chassis.outputEngines = 8;
    c.chassis.counterCount = 8;
    c.chassis.streamFIFOBytes = 2047;
    c.chassis.referenceClocks = controllerClocks;
    c.chassis.watchdog = &watchdog;
    c.chassis.timeSync = &placeholder::timeSync;
    c.ai.singlePoint = c.ao.singlePoint = c.cdio.singlePoint = true;
    c.ai.subsystemSupervisor = "nKVMRX100::tBrimcoAISubsystemSupervisor";
    c.ai.singlePointSupervisor = "nKVMRX100::tInputHWTSPControllerSupervisor";
    c.ao.singlePointSupervisor = "nKVMRX100::tOutputHWTSPControllerSupervisor";
    c.ao.leastUpdateDivisors = {23, 23};
    c.ao.bulkSupervisor = c.cdio.inputSupervisor = c.cdio.outputSupervisor = nullptr;
    placeholder::makeController(c);
    return c;
}();

}
