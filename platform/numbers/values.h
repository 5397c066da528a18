// Values of enumerated attributes, one namespace for each enumeration: a number can mean something else in each. A
// number in a name is the device's own code for a value of which nobody knows more.
#pragma once

#include <cstdint>

namespace values::acquisitionType
{
inline constexpr int32_t continuous = 10123;
inline constexpr int32_t finite = 10178;
inline constexpr int32_t hardwareTimedSinglePoint = 12522;
}

// How the converter of an input module trades speed against noise.
namespace values::adcTimingMode
{
// The module's list of modes has it at adcTimingModeIndex.
inline constexpr int32_t custom = 10137;
inline constexpr int32_t timingMode5 = 10195;
inline constexpr int32_t timingMode4 = 14712;
inline constexpr int32_t timingMode2 = 14713;
inline constexpr int32_t timingMode3 = 14714;
// The module's expert chooses by the rate of the task.
inline constexpr int32_t automatic = 16097;
}

namespace values::angularVelocityUnits
{
inline constexpr int32_t revolutionsPerMinute = 16080;
inline constexpr int32_t radiansPerSecond = 16081;
inline constexpr int32_t degreesPerSecond = 16082;
}

// Whether a module also measures its own zero. The numbers in the names are the module's codes for how it does that.
namespace values::autoZeroMode
{
inline constexpr int32_t autoZeroMode2 = 10164;
inline constexpr int32_t none = 10230;
inline constexpr int32_t autoZeroMode1 = 10244;
}

// How much of the bridge is outside the module. The number in a name is the module's code.
namespace values::bridgeConfiguration
{
inline constexpr int32_t fullBridge = 10182;
inline constexpr int32_t halfBridge = 10187;
inline constexpr int32_t bridgeConfiguration3 = 10228;
inline constexpr int32_t quarterBridge = 10270;
}

namespace values::calibrationConstantGroup
{
inline constexpr int32_t powerReading = 14681;
inline constexpr int32_t frequencyResponse = 16055;
inline constexpr int32_t powerSetpoint = 16202;
}

namespace values::calibrationConstantKind
{
inline constexpr int32_t gain = 14684;
inline constexpr int32_t offset = 14685;
inline constexpr int32_t offsetInOutputCodes = 16094;
}

// Whether a calibration reads samples as volts or as the converter's own numbers.
namespace values::calibrationReadMode
{
inline constexpr int32_t doubles = 14741;
inline constexpr int32_t integers = 14742;
}

// What a step of a calibration does.
namespace values::calibrationStepKind
{
inline constexpr int32_t outputStep = 14731;
inline constexpr int32_t measurementStep = 14830;
inline constexpr int32_t temperaturePoint = 15919;
inline constexpr int32_t frequencyResponseConstant1 = 16137;
inline constexpr int32_t frequencyResponseConstant2 = 16138;
inline constexpr int32_t frequencyResponseConstant3 = 16139;
}

namespace values::channelType
{
inline constexpr int32_t analogInput = 10100;
inline constexpr int32_t analogOutput = 10102;
inline constexpr int32_t counterInput = 10131;
inline constexpr int32_t counterOutput = 10132;
inline constexpr int32_t digitalInput = 10151;
inline constexpr int32_t digitalOutput = 10153;
}

namespace values::cjcCapability
{
inline constexpr int32_t noCJCChannel = 11456;
inline constexpr int32_t hasCJCChannel = 11458;
}

// Kinds of cold-junction sensors. A channel that isn't one has `none`.
namespace values::cjcSensorType
{
inline constexpr int32_t none = 10442;
inline constexpr int32_t cjcKind2 = 10444;
inline constexpr int32_t cjcKind3 = 10445;
}

namespace values::componentKind
{
inline constexpr int32_t firmwareComponent = 15947;
}

namespace values::convertTimebaseSource
{
inline constexpr int32_t timebase80MHz = 14636;
}

namespace values::countDirection
{
inline constexpr int32_t up = 10124;
inline constexpr int32_t down = 10128;
inline constexpr int32_t byDirectionInput = 10326;
}

namespace values::counterOutputUsageType
{
inline constexpr int32_t pulseFrequency = 10119;
inline constexpr int32_t pulseTicks = 10268;
inline constexpr int32_t pulseTime = 10269;
}

// Whether a task reads the status of its counter along with the samples.
namespace values::counterStatusReporting
{
inline constexpr int32_t off = 16062;
inline constexpr int32_t on = 16063;
}

// How an input is connected to its converter.
namespace values::coupling
{
inline constexpr int32_t ac = 10045;
inline constexpr int32_t dc = 10050;
// The input measures the module's ground, whatever is connected.
inline constexpr int32_t ground = 10066;
}

namespace values::currentShuntLocation
{
inline constexpr int32_t external = 10167;
inline constexpr int32_t internal = 10200;
}

// How samples cross the bus between host and device.
namespace values::dataTransferActiveTransferMode
{
inline constexpr int32_t dma = 10054;
// Samples go through a buffer, but only as often as the transfer condition is met.
inline constexpr int32_t byRequests = 10204;
// The driver moves each sample by itself, without a buffer.
inline constexpr int32_t programmedIO = 10264;
// Samples go through a buffer, in large blocks over USB or the network.
inline constexpr int32_t usbBulk = 12590;
}

namespace values::digitalUsageType
{
inline constexpr int32_t digitalInput = 10420;
inline constexpr int32_t digitalOutput = 10421;
}

namespace values::digitalWidthUnits
{
inline constexpr int32_t sampleClockPeriods = 10286;
inline constexpr int32_t timebaseTicks = 10304;
inline constexpr int32_t seconds = 10364;
}

namespace values::edge
{
inline constexpr int32_t falling = 10171;
inline constexpr int32_t rising = 10280;
}

// How a counter decodes an encoder. X1, X2 and X4 count so many edges for each pulse of its first signal.
namespace values::encoderType
{
inline constexpr int32_t x1 = 10090;
inline constexpr int32_t x2 = 10091;
inline constexpr int32_t x4 = 10092;
// The encoder has one signal for each direction.
inline constexpr int32_t twoPulse = 10313;
}

// Where within a pulse of the encoder its index counts. The numbers are the counter's codes.
namespace values::encoderZIndexPhase
{
inline constexpr int32_t indexPhase3 = 10040;
inline constexpr int32_t indexPhase2 = 10041;
inline constexpr int32_t indexPhase1 = 10042;
inline constexpr int32_t indexPhase0 = 10043;
}

namespace values::excitationSource
{
inline constexpr int32_t external = 10167;
inline constexpr int32_t internal = 10200;
inline constexpr int32_t none = 10230;
}

namespace values::excitationVoltageOrCurrent
{
inline constexpr int32_t current = 10134;
inline constexpr int32_t voltage = 10322;
}

// How a counter measures frequency or period.
namespace values::frequencyMethod
{
// Counts ticks of the timebase during one period.
inline constexpr int32_t timesOnePeriod = 10105;
// Counts the signal's edges during a fixed time.
inline constexpr int32_t countsInGate = 10157;
// Counts ticks of the timebase during several periods.
inline constexpr int32_t timesSeveralPeriods = 10205;
}

namespace values::frequencyUnits
{
inline constexpr int32_t ticks = 10304;
inline constexpr int32_t hertz = 10373;
}

// What an excitation, a power output or a delta-sigma output does while its task is not running.
namespace values::idleOutputBehavior
{
inline constexpr int32_t off = 12526;
inline constexpr int32_t leftOn = 12528;
}

// When a device sends samples to the host.
namespace values::inputDataTransferCondition
{
// Half of the device's memory is full.
inline constexpr int32_t halfDepth = 10237;
inline constexpr int32_t standard = 10241;
// The module stores samples by its own timer, and sends them in bursts.
inline constexpr int32_t cartridgeTimer = 12546;
}

// States of a digital signal, also those that a watchdog brings its outputs to.
namespace values::level
{
// The output stays as it is when the watchdog expires.
inline constexpr int32_t noExpiration = 10160;
inline constexpr int32_t high = 10192;
inline constexpr int32_t low = 10214;
// The output is switched off.
inline constexpr int32_t tristate = 10310;
}

namespace values::levelCondition
{
inline constexpr int32_t above = 10093;
inline constexpr int32_t below = 10107;
}

namespace values::linearVelocityUnits
{
inline constexpr int32_t lengthPerSecond1 = 15959;
inline constexpr int32_t lengthPerSecond2 = 15960;
}

// Settings of the logic level on a counter module's input. The number in a name is the module's code.
namespace values::logicLvlBehavior
{
inline constexpr int32_t none = 10230;
inline constexpr int32_t logicLevel2 = 16064;
}

// When a device asks the host for more samples.
namespace values::outputDataTransferCondition
{
// Half of the device's memory is empty.
inline constexpr int32_t halfDepth = 10239;
// The device's memory is empty.
inline constexpr int32_t fullDepth = 10242;
}

namespace values::overwriteMode
{
inline constexpr int32_t doNotOverwrite = 10159;
inline constexpr int32_t overwrite = 10252;
}

namespace values::positionUnits
{
inline constexpr int32_t ticks = 10304;
}

// What a power output is doing.
namespace values::powerOutputState
{
inline constexpr int32_t constantVoltage = 15500;
inline constexpr int32_t constantCurrent = 15501;
inline constexpr int32_t overloaded = 15502;
inline constexpr int32_t off = 15503;
}

// How the records of a transfer tell whether the task has a reference trigger.
namespace values::referenceTriggerWord
{
// There is none, or the module's own timer takes care of it.
inline constexpr int32_t withoutReferenceTrigger = 10425;
inline constexpr int32_t withReferenceTrigger = 12578;
}

namespace values::regenerationMode
{
inline constexpr int32_t allow = 10097;
inline constexpr int32_t doNotAllow = 10158;
}

namespace values::reservationRequest
{
inline constexpr int32_t none = 15954;
inline constexpr int32_t reserve = 15955;
inline constexpr int32_t release = 15956;
}

namespace values::reservationStatus
{
inline constexpr int32_t reservedByThisHost = 7000;
inline constexpr int32_t notReserved = 7001;
}

namespace values::resolutionType
{
inline constexpr int32_t bits = 10109;
}

// Signals of the timing engine that modules can get as their sample pulse.
namespace values::samplePulseSource
{
inline constexpr int32_t scanInProgress = 10210;
inline constexpr int32_t sampleStart = 10265;
}

// What makes a task take or put out a sample.
namespace values::sampleTimingType
{
inline constexpr int32_t sampleClock = 10388;
// Each read or write of the user moves one sample.
inline constexpr int32_t onDemand = 10390;
// The signal that a counter measures or makes sets the pace.
inline constexpr int32_t implicit = 10451;
// An edge on one of the chosen lines makes the task take a sample.
inline constexpr int32_t changeDetection = 12504;
}

namespace values::sensorScaleKind
{
inline constexpr int32_t table = 10450;
inline constexpr int32_t none = 15952;
}

namespace values::signal
{
inline constexpr int32_t sampleClock = 12487;
inline constexpr int32_t changeDetection = 12511;
inline constexpr int32_t signal2 = 12530;
}

namespace values::sourceSelection
{
inline constexpr int32_t external = 10167;
inline constexpr int32_t internal = 10200;
}

namespace values::strainGageBridgeType
{
inline constexpr int32_t fullBridge2 = 10184;
inline constexpr int32_t fullBridge3 = 10185;
inline constexpr int32_t halfBridge1 = 10188;
inline constexpr int32_t halfBridge2 = 10189;
inline constexpr int32_t quarterBridge1 = 10271;
inline constexpr int32_t quarterBridge2 = 10272;
}

// What sets off the sync pulse, by which delta-sigma modules start in step.
namespace values::syncPulseType
{
inline constexpr int32_t digitalEdge = 10150;
inline constexpr int32_t time = 15996;
// The expert of the chassis chooses.
inline constexpr int32_t automatic = 16128;
}

// The part of a chassis in a task that has several.
namespace values::syncRole
{
inline constexpr int32_t master = 14831;
inline constexpr int32_t slave = 14832;
inline constexpr int32_t none = 15861;
}

// What a task does when its chassis falls out of step with its sync domain.
namespace values::syncUnlockBehavior
{
inline constexpr int32_t monitor = 15862;
inline constexpr int32_t ignore = 16129;
}

// What the voltage on an input is measured against.
namespace values::terminalConfiguration
{
// Against a common terminal that isn't grounded.
inline constexpr int32_t nonReferencedSingleEnded = 10078;
// Against the module's ground.
inline constexpr int32_t referencedSingleEnded = 10083;
// Against a second terminal of its own.
inline constexpr int32_t differential = 10106;
// As `differential`. One module makes this of it.
inline constexpr int32_t differential2 = 12529;
}

namespace values::timeUnits
{
inline constexpr int32_t ticks = 10304;
inline constexpr int32_t seconds = 10364;
}

// Which clock a given time is meant by.
namespace values::timescale
{
// The time of the host, which counts from 1601.
inline constexpr int32_t hostTime = 16126;
// The time that the chassis of a sync domain share, which counts from 1970.
inline constexpr int32_t domainTime = 16127;
}

// Events whose time a task can keep.
namespace values::timestampKind
{
inline constexpr int32_t referenceTrigger = 12490;
inline constexpr int32_t startTrigger = 12491;
inline constexpr int32_t armStartTrigger = 14641;
inline constexpr int32_t sampleClock = 16130;
}

namespace values::triggerKind
{
inline constexpr int32_t pause = 12489;
inline constexpr int32_t reference = 12490;
inline constexpr int32_t start = 12491;
}

// What a trigger waits for.
namespace values::triggerType
{
inline constexpr int32_t analogEdge = 10099;
inline constexpr int32_t analogLevel = 10101;
inline constexpr int32_t analogWindow = 10103;
inline constexpr int32_t digitalEdge = 10150;
inline constexpr int32_t digitalLevel = 10152;
inline constexpr int32_t none = 10230;
inline constexpr int32_t time = 15996;
// Several channels are watched at once.
inline constexpr int32_t analogMultiEdge = 16108;
}

namespace values::usageTypeAI
{
inline constexpr int32_t current = 10134;
inline constexpr int32_t resistance = 10278;
inline constexpr int32_t strainGage = 10300;
inline constexpr int32_t thermocouple = 10303;
inline constexpr int32_t coldJunction = 10311;
inline constexpr int32_t voltage = 10322;
inline constexpr int32_t power = 16201;
}

namespace values::usageTypeAO
{
inline constexpr int32_t current = 10134;
inline constexpr int32_t voltage = 10322;
}

namespace values::usageTypeCI
{
inline constexpr int32_t countEdges = 10125;
inline constexpr int32_t frequency = 10179;
inline constexpr int32_t period = 10256;
inline constexpr int32_t twoEdgeSeparation = 10267;
inline constexpr int32_t semiPeriod = 10289;
inline constexpr int32_t pulseWidth = 10359;
inline constexpr int32_t angularPosition = 10360;
inline constexpr int32_t linearPosition = 10361;
inline constexpr int32_t pulseFrequency = 15864;
inline constexpr int32_t pulseTime = 15865;
inline constexpr int32_t pulseTicks = 15866;
inline constexpr int32_t dutyCycle = 16070;
inline constexpr int32_t angularVelocity = 16078;
inline constexpr int32_t linearVelocity = 16079;
}

// What a thread does while it waits for samples or for room. The numbers in the names are the driver's codes.
namespace values::waitMode
{
// Only transfers without a buffer can wait like this.
inline constexpr int32_t waitMode0 = 12523;
// How these two wait is up to the driver.
inline constexpr int32_t waitMode1 = 12524;
inline constexpr int32_t waitMode2 = 12525;
// Sleeps for inputWaitTime or outputWaitTime, then looks again.
inline constexpr int32_t sleep = 12547;
}

// What an analog output puts out once the watchdog has expired.
namespace values::watchdogAOExpirState
{
inline constexpr int32_t current = 10134;
// The output stays as it is.
inline constexpr int32_t noExpiration = 10160;
inline constexpr int32_t voltage = 10322;
}

// Where the signal has to be in relation to the window. Pausing has values of its own.
namespace values::windowCondition
{
// Start and reference triggers come once the signal is inside the window.
inline constexpr int32_t triggerInsideWindow = 10163;
// The task pauses while the signal is inside the window.
inline constexpr int32_t insideWindow = 10199;
// Start and reference triggers come once the signal is outside the window.
inline constexpr int32_t triggerOutsideWindow = 10208;
// The task pauses while the signal is outside the window.
inline constexpr int32_t outsideWindow = 10251;
}
