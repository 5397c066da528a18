// PLACEHOLDERS. What this file says about a product is not known of the hardware: it was made up to fit what is, and
// the simulated devices follow it. The files of the families hold the known facts and say "placeholder::" wherever they
// lack one. When a real value turns up, write it there and take it out of here.
//
// The program words of the module firmware are placeholders too; they are at the end. So is all of placeholderRanges.h.
#pragma once

#include "kvmiorlp/catalogue/channelTables.h"
#include "kvmiorlp/catalogue/drafts.h"

namespace nKVMRX100::catalogue::placeholder
{

// Chassis and controllers

// Which product has which backplane.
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
                       .counterFlag = true};
    return slots;
}();

inline constexpr tUsageTypeList everyMeasurement{22, 23, 24, 25, 26, 27, 28, 29, 30, 31, 32, 33, 34, 35};
// Of the timing chip: no duty cycle, pairs of values or velocity, but pulses out.
inline constexpr tUsageTypeList chipUsages{22, 24, 25, 26, 27, 28, 32, 33, 39, 40, 41};
inline constexpr tUsageTypeList edgesFrequencyAndPeriod{22, 24, 25};
inline constexpr tUsageTypeList pulseFrequency{39};

inline constexpr const char* chassisCounterExpert = "nKVMEX100::tTMX5CounterDeviceExpert";
inline constexpr auto chassisCounter = channelType(channelCapsKind::counter, chassisCounterExpert, chipUsages);
inline constexpr auto frequencyOutput = channelType(channelCapsKind::counter, chassisCounterExpert, pulseFrequency);

// The chassis's side of the counters that modules have of their own. Its own counters have taken the plain names.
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

constexpr tChassisDraft chassis()
{
    tChassisDraft c;
    c.bus = {.flag = true, .value = 0, .linkVariant = 0, .linkWord = 0};
    c.firmware = {.fpgaFile = "", .firmwareFile = "", .firmwareVersion = 0x01000000};
    c.timingChip = {.kind = 0, .busType = 1, .triggerFilterLines = 4};
    c.chassis.counterScheme = 1;
    c.chassis.syncPulseLines = 1;
    c.chassis.temperatureSensors = 1;
    c.chassis.largestDelayCount = 65535;
    c.chassis.validationFlag = false;
    c.chassis.slowModuleAllowance = 4;
    c.chassis.taskLimits = {3, 3};
    c.chassis.loopback = false;
    c.chassis.unreserveOperation = false;
    c.chassis.extension = false;
    c.ai = {.maxChannels = 64,
            .sampleWords = 4,
            .onboardMemory = {2047, 0},
            .sampleLimits = {.mostPretrigger = mostSamplesAroundTrigger, .mostPosttrigger = mostSamplesAroundTrigger},
            .firstConversionTicks = 2};
    c.ao = {.loopLimits = {16777215, 2, 8191}, .startTriggerWords = {2, noLimit}, .rateCommittal = true};
    c.dio = {.ports = {widePort, widePort}, .slotPorts = {eightLines, widePort}};
    c.cdio.externalTimebaseRate = 20e6;
    c.counter = {.sampleLimits = c.ai.sampleLimits, .onboardMemory = 2047 * 8};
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
    c.timingChip.kind = 3;
    c.chassis.syncPulseLines = 2;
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
    c.chassis.extension = true;
    c.ao.defaultMechanism = 0;
    c.counter.subsystemSupervisor = "nKVMRX100::tBaseCISubsystemSupervisor";
    c.channels.counter = chassisCounters<run(u"_ctr0-_ctr7", chassisCounter), run(u"_freqout", frequencyOutput)>;
}

inline constexpr tTimeSyncCaps timeSync{.tickRatio = {25, 2},
                                        .timeTriggerSupervisor = "nKVMRX100::tChassisPeltoTimeTriggerSupervisor",
                                        .timestampSupervisor = "nKVMRX100::tChassisPeltoTimestampSupervisor"};

// Module identities: a leading digit, then the model number. Q143 identifies itself as 0x6143.

constexpr uint32_t identity(uint32_t leadingDigit, const tModuleDraft& m)
{
    const uint32_t model = m.module.modelDesignation;
    return leadingDigit << 12 | model / 100 << 8 | model / 10 % 10 << 4 | model % 10;
}

constexpr uint32_t moduleID(const tModuleDraft& m)
{
    const bool isSecondProductOfModel = m.product.productName.view().ends_with(')');
    return identity(isSecondProductOfModel ? 4 : 6, m);
}

// Thirty-three variants are products of their own, but only four of them are known.
constexpr void addDSubVariant(tModuleDraft& m)
{
    addVariant(m, identity(5, m));
    sellVariant(m, "DSUB", identity(3, m));
}

inline constexpr uint32_t q142DSubModuleID = 0x71A1;

inline constexpr uint32_t q211SyncConnectors = 3;

// Every module

constexpr tModuleDraft module()
{
    tModuleDraft m;
    m.module.spi = {8, 0, 40, 0, 1, 0};
    m.module.syncConnections = 0;
    m.module.timebaseExport = 0;
    return m;
}

inline constexpr tCalibrationCaps calibration{.managerClass = "nKVMRX100::tKMODCartridgeCalibrationManager",
                                              .calibratorClass = "nKVMRX100::tVerifyOnlyCalibrator",
                                              .supportsAdjustment = false,
                                              .selfCalibration = false,
                                              .model = 0,
                                              .blockValue = 0,
                                              .referenceRange = {1, 9},
                                              .temperatureSensorKind = 0,
                                              .retrieverClass = "nKVMEX100::tBaseKFPX_AICalibrationDataRetriever",
                                              .retrieverSetupWord = 0,
                                              .coldJunctionConstants = 0,
                                              .inputFormat = {}};

namespace kindEnumeration
{
inline constexpr int32_t input = 0;
inline constexpr int32_t output = 1;
inline constexpr int32_t serial = 2;
inline constexpr int32_t parallel = 3;
}

namespace functionType
{
inline constexpr uint32_t none = 0;
inline constexpr uint32_t multiplexedInput = 1;
inline constexpr uint32_t deltaSigmaInput = 3;
inline constexpr uint32_t output = 5;
inline constexpr uint32_t deltaSigmaOutput = 6;
}

// A module without images of its own borrows those of the nearest model of its kind.
inline constexpr tFirmware firmwareOfQ142{"kvQ142talsa2firmware", "kvQ142talsa3firmware"};
inline constexpr tFirmware firmwareOfQ145{"kvQ145talsa2firmware", "kvQ145talsa3firmware"};
inline constexpr tFirmware firmwareOfQ149{"kvQ149talsa2firmware", "kvQ149talsa3firmware"};
inline constexpr tFirmware firmwareOfQ157{"kvQ157talsa2firmware", "kvQ157talsa3firmware"};
inline constexpr tFirmware firmwareOfQ158{"kvQ158talsa2firmware", "kvQ158talsa3firmware"};
inline constexpr tFirmware firmwareOfQ159{"kvQ159talsa2firmware", "kvQ159talsa3firmware"};
inline constexpr tFirmware firmwareOfQ174{"kvQ174talsa2firmware", "kvQ174talsa3firmware"};
inline constexpr tFirmware firmwareOfQ177{"kvQ177talsa2firmware", "kvQ177talsa3firmware"};
inline constexpr tFirmware firmwareOfQ190 = sameInControllers("kvQAOxtalsa2firmware", "kvQ190stattalsafirmware");
inline constexpr tFirmware firmwareOfQ197 = sameInControllers("kvQ197talsa2firmware");
inline constexpr tFirmware firmwareOfQ199 = sameInControllers("kvQ199talsa2firmware");
inline constexpr tFirmware serialFirmware = sameInControllers("kvspidigtimedtalsa2firmware", "kvspidigtalsafirmware");

// Negative terminals that are neither an input nor the common terminal.
inline constexpr int16_t senseTerminal = 258;
inline constexpr int16_t calibrationSourceTerminal = 259;

template <const tChannelCaps& type, int16_t terminal>
constexpr tChannelCaps nonReferencedTo = [] {
    tChannelCaps caps = type;
    caps.nrseTerminalCode = terminal;
    return caps;
}();

template <const tChannelCaps& type> constexpr const tChannelCaps& withSense = nonReferencedTo<type, senseTerminal>;

template <const tChannelCaps& type, int16_t terminal>
constexpr tChannelCaps alwaysAgainst = [] {
    tChannelCaps caps = type;
    caps.fixedTerminalCode = terminal;
    return caps;
}();

// Connectors: the smallest with enough pins, numbered in the order of the channels, the common terminal last.

struct tConnectorModel
{
    std::string_view name;
    uint32_t pins;
};

inline constexpr tConnectorModel connectorModels[] = {
    {"2PinCombicon", 2},     {"4PinCombicon", 4},     {"10PinCombicon", 10},   {"12PinCombicon", 12},
    {"16PinCombicon2", 16},  {"18PinCombicon", 18},   {"24PinWeidmuller", 24}, {"28PinWeidmuller", 28},
    {"36PinWeidmuller", 36}, {"bdFPX Connector0", 50}};

struct tPinout
{
    tConnectorCaps connector{.variantClass = 0, .nameFlag = true, .nrseTerminalFlag = false};
    tShortList<tConnectorTerminal, 50> terminals{};

    constexpr void add(uint32_t key, tShortText<char16_t, 5> label)
    {
        terminals.append({static_cast<int32_t>(key), label, static_cast<int32_t>(terminals.size())});
    }
};

constexpr void addInputTerminals(tPinout& pinout, const tChannelCaps& channel, uint32_t differentialOffset)
{
    const auto index = static_cast<uint32_t>(channel.index);
    const auto label = tShortText<char16_t, 5>(u"AI") + index;
    const tTerminalConfigList& configs = *channel.terminalConfigList;
    const bool isPair = configs.size() == 1 && configs[0] <= terminalPosition::differential2;
    pinout.add(index, isPair ? label + u"+" : label);
    if (isPair) pinout.add(index + differentialOffset, label + u"-");
}

// Of a module with analog inputs, or counters with a threshold for each line; any other gets no terminals.
constexpr tPinout pinoutOf(const tModuleDraft& m)
{
    tPinout pinout;
    for (const tChannelCaps& channel : m.channels.analogInput)
        addInputTerminals(pinout, channel, m.ai->differentialOffset);
    for (size_t i = 0; i < m.inputPins.size(); ++i) pinout.terminals.items[i].pin = m.inputPins[i];
    if (std::ranges::count(m.channels.analogInput, senseTerminal, &tChannelCaps::nrseTerminalCode) != 0)
        pinout.add(senseTerminal, u"SENSE");
    // A line with a threshold of its own has two pins, and needs no common one.
    const bool hasPairs = m.counter && m.counter->firstThreshold.flag;
    for (uint32_t i = 0; hasPairs && i < m.counter->counters; ++i)
    {
        pinout.add(i, u"");
        pinout.add(i + 8, u"");
    }
    if (pinout.terminals.empty()) return pinout;

    const tConnectorModel& model = *std::ranges::find_if(connectorModels, [&](const tConnectorModel& candidate) {
        return m.connectorName.empty() ? candidate.pins >= pinout.terminals.size() + !hasPairs
                                       : candidate.name == m.connectorName;
    });
    pinout.connector.name = model.name.data();
    if (!hasPairs) pinout.terminals.append({terminalCode::ground, u"COM", static_cast<int32_t>(model.pins - 1)});
    std::ranges::sort(std::span(pinout.terminals.items, pinout.terminals.size()), {}, &tConnectorTerminal::key);
    return pinout;
}

// Analog-input modules

inline constexpr tModuleAICaps analogInput{.multiplexerExtended = false,
                                           .autoZeroCount = 0,
                                           .timingKindWord = 4,
                                           .modeWord = 0,
                                           .pauseTriggerWord = 1,
                                           .delayTicks = {0, noLimit},
                                           .convertSource = 1,
                                           .singleConvertDivisor = 800,
                                           .conversionDelay = 0,
                                           .perScanTicks = 0,
                                           .addedTicks = 0,
                                           .replicationTicks = 0,
                                           .idleTiming = nullptr,
                                           .extendedTiming = false,
                                           .timerLimits = nullptr,
                                           .rangeRules = {},
                                           .frontEndKind = 0,
                                           .differentialOffset = 8};

constexpr void makeSimultaneous(tModuleDraft& m)
{
    m.ai->leastConvertTicks = {1600, 1600};
    m.ai->convertSource = 3;
    m.module.hsi = {0, 1, 16, 1};
}

inline constexpr tConvertTicks deltaSigmaConvertTicks{1, 1};

// The kind codes that the experts ask for, each handed to a module with the feature that goes with it.
namespace aiKind
{
inline constexpr uint32_t q145 = 1;
inline constexpr uint32_t q179 = 2;
inline constexpr uint32_t q174 = 3;
inline constexpr uint32_t q153 = 8;
inline constexpr uint32_t q172 = 13;
inline constexpr uint32_t q152 = 16;
inline constexpr uint32_t q170 = 18;
inline constexpr uint32_t q164 = 20;
inline constexpr uint32_t q184 = 21;
inline constexpr uint32_t q143 = 23;
inline constexpr uint32_t q171 = 24;
inline constexpr uint32_t q186 = 25;
}

// Cold-junction channels count from 274, the other internal inputs from 280.
constexpr uint32_t internalInputIndex(std::u16string_view name, uint32_t position)
{
    return name.starts_with(u"_cjtemp") ? firstColdJunctionIndex + numberIn(name).value_or(0) : 280 + position;
}

inline constexpr tInputSource externalChannel{u"_external_channel", -1, -1};
inline constexpr int32_t secondSourceChannel = 281;

// With sixteen differential inputs, channel + 8 is an input itself.
constexpr void moveNegativeTerminals(tModuleAICaps& ai)
{
    ai.frontEndKind = 1;
    ai.differentialOffset = 16;
}

inline constexpr int32_t oneAutoZeroChannel = 1;
inline constexpr uint32_t q155ConversionDelay = 142;
inline constexpr uint32_t q160ChannelTicks = 64;

// The unit of a range, going by what the channel measures.
inline constexpr int16_t amperes = rangeUnit::amperes;
inline constexpr int16_t ohms = rangeUnit::ohms;
inline constexpr int16_t voltsPerVolt = rangeUnit::voltsPerVolt;

// Where only the default limits of a channel are known, they are its one range.
inline constexpr auto q147VoltageRange = plusMinus(10, rangeUnit::volts);
inline constexpr auto q150Range = plusMinus(0.08, rangeUnit::volts);
inline constexpr auto q152Range = plusMinus(0.078125, rangeUnit::volts);

// The input limits over the shunt, to six digits.
constexpr tLimits currentLimits(const tLimits& inputLimits, double shuntResistance)
{
    const double exact = inputLimits.high / shuntResistance;
    double scale = 1;
    while (exact * scale < 100000) scale *= 10;
    const double high = static_cast<double>(static_cast<int64_t>(exact * scale + 0.5)) / scale;
    return {-high, high};
}

inline constexpr tResistanceCaps fourWiresTo500Ohms{{0, 500}, {4}};
inline constexpr tResistanceCaps threeOrFourWiresTo500Ohms{{0, 500}, {3, 4}, true};
inline constexpr tResistanceCaps fourWiresTo5000Ohms{{0, 5000}, {4}};
inline constexpr tResistanceCaps q159Resistance{{0, 10500}, {2, 3, 4}};
inline constexpr tBridgeCaps q158Bridge{{-0.0625, 0.0625}};
inline constexpr tBridgeCaps q159Bridge{.limits = {-0.5, 0.5}, .softwareQuarterCompletion = true};
inline constexpr tBridgeCaps q175Bridge{{-0.0294, 0.0294}};
inline constexpr tBridgeCaps q177Bridge{{-0.025, 0.025}};

// A module that has a single excitation: that is its limit too.
constexpr tExcitationCaps onlyCurrent(const tExcitationCapsEntry* current)
{
    return {.supported = {current}, .currentLimit = current};
}

constexpr tExcitationCaps externalOr(const tExcitationCapsEntry* voltage)
{
    return {.supported = {excitations::external, voltage}, .voltageLimit = voltage};
}

inline constexpr auto excitation2V = externalOr(excitations::volts(2));
inline constexpr auto excitation2V5 = externalOr(excitations::volts(2.5));
inline constexpr auto excitation3V3 = externalOr(excitations::volts(3.3));
inline constexpr tExcitationCaps noneOr2mA{.supported = {excitations::none, excitations::amperes(0.002)},
                                           .currentLimit = excitations::amperes(0.002)};
inline constexpr tExcitationCaps excitationTo10V{.supported = {excitations::external, excitations::none,
                                                               excitations::volts(2.5), excitations::volts(3.3),
                                                               excitations::volts(5), excitations::volts(10)},
                                                 .voltageLimit = excitations::volts(10),
                                                 .perChannel = true};
inline constexpr tExcitationCaps excitationTo12V = [] {
    tExcitationCaps caps = excitationTo10V;
    caps.voltageLimit = excitations::volts(12);
    caps.currentLimit = excitations::amperes(0.002);
    for (const auto* entry : {caps.voltageLimit, excitations::volts(2), caps.currentLimit})
        caps.supported.append(entry);
    return caps;
}();
// Resistances need a current.
inline constexpr tExcitationCaps excitationTo10VOr500uA = [] {
    tExcitationCaps caps = excitationTo10V;
    caps.currentLimit = excitations::amperes(0.0005);
    caps.supported.append(caps.currentLimit);
    return caps;
}();

// Which ADC timing modes a module has is known, how long they take is not. Mode 5 is the fastest.
constexpr tShortList<tTimingMode, 4> modeTimes(std::initializer_list<int32_t> modes, uint32_t fastestTicks,
                                               double timebaseRate)
{
    constexpr uint32_t timesTheFastest[] = {0, 0, 16, 4, 64, 1, 2, 8};
    tShortList<tTimingMode, 4> entries;
    for (const int32_t mode : modes)
    {
        const uint32_t ticks = fastestTicks * timesTheFastest[mode];
        entries.append({.mode = mode, .divisor = ticks, .conversionDelayTicks = ticks, .rate = timebaseRate / ticks});
    }
    return entries;
}

inline constexpr uint32_t fastestSimultaneousMode = 800;

// The limits of the total divisor are known, how it splits is not.
constexpr void addOversampleMode(tOversampleCaps& caps, uint32_t factor)
{
    caps.modes.append({factor, {(caps.smallestDivisor + factor - 1) / factor, caps.largestDivisor / factor}});
}

constexpr uint32_t oversampleFactor(const tOversampleCaps& caps)
{
    return caps.largestDivisor % caps.smallestDivisor == 0 ? caps.smallestDivisor : 256;
}

// Each mode lists only its highest rate on the fastest timebase, and no channel has a delay.
inline constexpr nKVMRXLP100::tDiscreteSampleRateCaps::tEntry noDelay[1]{};

constexpr void addSampleRates(tOversampleCaps& caps, double timebaseRate)
{
    for (tOversampleMode& mode : std::span(caps.modes.items, caps.modes.size()))
        mode.sampleRates = {{timebaseRate / (mode.factor * mode.divisors.least), noDelay}};
}

// The lowest rate of Q227 is a quarter of what its largest divisor gives: so that is the factor of its slower mode.
constexpr void addSlowerMode(tModuleAICaps& ai, double timebaseRate)
{
    constexpr uint32_t factor = 4;
    ai.oversample->modes.append({factor, ai.oversample->modes[0].divisors});
    tTimingMode& slower = ai.timingModes->entries.items[1];
    slower.divisor = slower.conversionDelayTicks = factor;
    slower.rate = timebaseRate / factor;
}

// Its sample-comparing trigger and its highest rates need the cartridge timer.
inline constexpr tTimerLimits q227TimerLimits{.capacity = 1 << 22, .fewestSamples = 2, .mostRecords = 4096};
inline constexpr uint32_t q227ChannelTicks = 40;
inline constexpr uint32_t q227TimebaseExport = 1; // or it could not be the master of its own timebase

inline constexpr double filterDivisors[] = {2, 4, 8, 16};
inline constexpr double q227FilterFrequencies[] = {4.7e6, 1e6, 100e3};
inline constexpr uint32_t secondFilterOrder = 2;

inline constexpr const char* filteringModuleCalibrationManager = "nKVMRX100::tAD7768CalibrationManager";
inline constexpr uint32_t largeEEPROMSize = 2048;

// Nine modules read TEDS; which ones is the guess.
inline constexpr tTEDSCaps teds{"nKVMRX100::tKMODCartridgeTEDSSupervisor", "kvtedstalsafirmware", {8, 0, 40}};

// For a module that is known to measure as another does, and is taken to trigger and calibrate like it too.
constexpr const tModuleDraft& sameDesignAs(const tModuleDraft& other)
{
    return other;
}

// Gains within 5 % of what the scales below ask for, offsets within 100 codes.
inline constexpr tPowerConstantsFormat::tConstant powerOffset{1600, -1600, 4};
inline constexpr tPowerConstantsFormat::tLine powerReading{{17203, 15565, 26}, powerOffset};
inline constexpr tVoltageAndCurrent<tPowerConstantsFormat> powerFormat{
    {{{11468, 10375, 4}, powerOffset}, powerReading}, {{{22920, 20737, 4}, powerOffset}, powerReading}};

constexpr void makePowerModule(tModuleDraft& m)
{
    m.ai->leastConvertTicks = {8000, 8000};
    m.ai->conversionDelay = 5600;
    m.module.temperatureSensorKind = m.calibration->temperatureSensorKind = temperatureSensor::twelveBit;
    m.calibration->powerFormat = &powerFormat;
}

inline constexpr tVoltageAndCurrent<uint32_t> powerFractionBits{12, 12};
inline constexpr tVoltageAndCurrent<tSetpointScale> powerScales{{0.001465, 0}, {0.000733, 0}};

// Analog-output modules

inline constexpr tModuleAOCaps analogOutput{.format = 1,
                                            .unipolarAllowed = false,
                                            .externalReference = nullptr,
                                            .externalOffset = nullptr,
                                            .coercedLimitMode = 0,
                                            .rateClasses = nullptr,
                                            .slowestTicks = noLimit,
                                            .onboardOnly = true,
                                            .runtimeQueries = false,
                                            .startupDelay = 10,
                                            .actionBit = {1, 0},
                                            .timingExpert = "nKVMEX100::tKMODCartridgeAO_MIOTimingExpert",
                                            .dacSupervisor = "nKVMRX100::tKMODCartridgeDACSupervisor",
                                            .timingControllerSupervisor =
                                                "nKVMRX100::tKMODCartridgeAOTimingControllerSupervisor",
                                            .scanListSupervisor = "nKVMRX100::tKMODCartridgeAOScanlistSupervisor"};

template <const tChannelCaps& type> constexpr tChannelList fourOutputs = moduleChannels<run(u"ao0-ao3", type)>;
template <const tChannelCaps& type> constexpr tChannelList twoOutputs = moduleChannels<run(u"ao0-ao1", type)>;

constexpr void makeCurrentOutput(tModuleAOCaps& ao)
{
    ao.offsetLimits = ao.outputLimits;
    ao.unipolarAllowed = true;
}

inline constexpr tSoundAndVibrationCaps soundAndVibration{.factor = 256,
                                                          .sampleDelay = 34,
                                                          .timebaseDelay = 0,
                                                          .widthPeriods = 0.5,
                                                          .widthSeconds = 0,
                                                          .divisors = 32,
                                                          .minimumRate = 1600};

// Counter and digital modules

inline constexpr uint32_t counterSampleClockDivisor = 2;

inline constexpr const char* moduleCounterExpert = "nKVMEX100::tKMODCartridgeCIDeviceExpert";
inline constexpr auto q195Counter = channelType(channelCapsKind::counter, moduleCounterExpert, edgesFrequencyAndPeriod);
inline constexpr auto q197Counter = channelType(channelCapsKind::counter, moduleCounterExpert, everyMeasurement);

// The counters, then the channel that tells their status.
template <tRun counters>
constexpr auto ownCounters = [] {
    auto records = channelTable<runDrafts<true, byPosition, counters, tRun{u"_ctrStatus", counters.type}>>;
    for (size_t i = 0; i + 1 < records.size(); ++i) records[i].parentName = carriedCounterNames[i];
    return records;
}();

inline constexpr const char* borrowingExpert = "nKVMEX100::tKMODCartridgeParallelCtrDeviceExpert";
inline constexpr auto borrowedCounter = channelType(channelCapsKind::counter, borrowingExpert, chipUsages);
inline constexpr auto borrowedOutput = channelType(channelCapsKind::counter, borrowingExpert, pulseFrequency);

inline constexpr auto borrowedCounters = [] {
    const char16_t* inSecondSegment[] = {u"_ctr4", u"_ctr5", u"_ctr6", u"_ctr7", u"_freqout1"};
    auto records =
        channelTable<runDrafts<true, byPosition, run(u"ctr0-ctr3", borrowedCounter), run(u"freqout", borrowedOutput)>>;
    for (size_t i = 0; i < records.size(); ++i) records[i].secondSegmentParentName = inSecondSegment[i];
    return records;
}();

inline constexpr tInputAndOutput<uint32_t> digitalRates{10'000'000, 10'000'000};
inline constexpr tPort eightInputs{8, tPortDirection::input};
inline constexpr tPort eightOutputs{8, tPortDirection::output};
inline constexpr tPort eightLinesWithoutTristate{8, tPortDirection::bothWithoutTristate};
inline constexpr tPort serialInputs{32, tPortDirection::input};
inline constexpr tPort serialOutputs{32, tPortDirection::output};
inline constexpr tPortDirection bothWays = tPortDirection::both;
inline constexpr uint32_t q217SerialFlagWord = 0;

// Which digital modules are parallel is inferred, and that every one of those borrows counters.
constexpr void makeParallel(tModuleDraft& m)
{
    m.dio->portKind = portKind::parallelModule;
    m.counter = tModuleCounterCaps{};
    m.channels.counter = borrowedCounters;
    m.module.functionType = moduleFunction::parallelDigital;
    m.module.kindEnumeration = kindEnumeration::parallel;
}

constexpr void makeSerial(tModuleDraft& m)
{
    m.dio->portKind = portKind::serialModule;
    m.dio->rates = {1'000'000, 500'000};
    m.module.functionType = moduleFunction::serialDigital;
    m.module.kindEnumeration = kindEnumeration::serial;
}

// Module firmware: no module could run this. Each image is another stretch of one sequence of 18-bit words, so that
// the wrong image is noticed.

inline constexpr auto programWords = [] {
    std::array<uint32_t, 640> words{};
    for (uint32_t i = 0; i < words.size(); ++i) words[i] = (i + 1) * 40503 & 0x3FFFF;
    return words;
}();

constexpr std::span<const uint32_t> firmwareProgram(size_t imageNumber, size_t wordCount)
{
    return std::span(programWords).subspan(imageNumber, wordCount);
}

}
