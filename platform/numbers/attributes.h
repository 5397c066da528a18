// IDs of the attributes of channels, timing and devices, in rising order. An ID whose meaning nobody knows has no name.
//
// Many names are made of parts that recur:
//
//     ai, ao, ci, co, di, do    analog, counter and digital input and output
//     ...Terminal               where a counter takes or gives a signal; for triggers and clocks, a timing engine
//     ...Filter...              one of the five attributes of a terminal's filter, whose IDs follow each other
//     ...SettingsID             the ID of a record that one expert has handed to the task, for another to refer to
//     ...Status5Reported        whether any channel reports condition 5; nobody knows what the numbers stand for
//     ...Status5Channels        which channels do; it is valid only after ...Status5Reported was read
//     wiring...                 which pins the user has to connect
//     device...                 what a device's driver is asked outside any task
//
// The library counts the five IDs of a filter from the first. The names of the other four are there for the host. The
// last of them, ...SecondEnable, only brings the signal into step with the chip's clock.
#pragma once

#include <cstdint>

namespace attributes
{
// Tells where the bits stand in a raw sample that is wider than the converter.
inline constexpr uint32_t aiDataJustification = 80;
inline constexpr uint32_t aiCoupling = 100;
inline constexpr uint32_t bridgeConfiguration = 135;
// This word goes to the module as it is.
inline constexpr uint32_t bridgeSetting = 148;
inline constexpr uint32_t aoReferenceSource = 306;
// Tells how samples get to the device, one of values::dataTransferActiveTransferMode.
inline constexpr uint32_t aoTransferMechanism = 308;
inline constexpr uint32_t counterTimebaseActiveEdge = 322;
inline constexpr uint32_t counterTimebaseSource = 323;
inline constexpr uint32_t frequencyMethod = 324;
// Seconds over which a frequency is measured.
inline constexpr uint32_t frequencyMeasurementTime = 325;
// The number of periods that are measured together.
inline constexpr uint32_t frequencyDivisor = 327;
// Tells how samples get to the host, one of values::dataTransferActiveTransferMode.
inline constexpr uint32_t ciTransferMechanism = 512;
inline constexpr uint32_t pulseOutputDelayTicks = 664;
inline constexpr uint32_t pulseOutputFrequencyDelay = 665;
inline constexpr uint32_t counterOutputTimebaseSource = 825;
inline constexpr uint32_t counterOutputTimebaseActiveEdge = 833;
inline constexpr uint32_t startTriggerExportTerminals = 1412;
inline constexpr uint32_t referenceTriggerExportTerminals = 1424;
inline constexpr uint32_t aiUsageType = 1685;
inline constexpr uint32_t countDirection = 1686;
inline constexpr uint32_t countInputActiveEdge = 1687;
// The count with which a task starts.
inline constexpr uint32_t initialCount = 1688;
inline constexpr uint32_t frequencyActiveEdge = 1945;
inline constexpr uint32_t pulseWidthUnits = 2083;
inline constexpr uint32_t pulseWidthActiveEdge = 2085;
inline constexpr uint32_t twoEdgeSeparationFirstActiveEdge = 2099;
inline constexpr uint32_t twoEdgeSeparationSecondActiveEdge = 2100;
inline constexpr uint32_t periodActiveEdge = 2130;
// The pulses that an encoder gives for one turn.
inline constexpr uint32_t positionPulsesPerRevolution = 2165;
inline constexpr uint32_t initialAngle = 2177;
// The position that a pulse of the encoder's index sets.
inline constexpr uint32_t positionIndexValue = 2184;
// The phase of the encoder's signals at which a pulse of its index counts.
inline constexpr uint32_t positionIndexPhase = 2185;
inline constexpr uint32_t positionIndexEnable = 2192;
// The distance between two pulses of an encoder.
inline constexpr uint32_t positionDistancePerPulse = 2321;
inline constexpr uint32_t initialPosition = 2325;
inline constexpr uint32_t strainGageBridgeType = 2434;
// The units in which the limits of the channel are given.
inline constexpr uint32_t aiVoltageUnits = 4244;
inline constexpr uint32_t aiTerminalConfiguration = 4247;
inline constexpr uint32_t aoUsageType = 4360;
inline constexpr uint32_t aoCurrentUnits = 4361;
inline constexpr uint32_t pulseOutputHighTicks = 4457;
inline constexpr uint32_t pulseOutputIdleLevel = 4464;
inline constexpr uint32_t pulseOutputLowTicks = 4465;
inline constexpr uint32_t pulseOutputDutyCycle = 4470;
inline constexpr uint32_t pulseOutputFrequency = 4472;
inline constexpr uint32_t aoVoltageUnits = 4484;
inline constexpr uint32_t aoMaximum = 4486;
inline constexpr uint32_t aoMinimum = 4487;
inline constexpr uint32_t aoScaleName = 4488;
// Whether new samples may take the place of those that nobody has read.
inline constexpr uint32_t overwriteMode = 4625;
// Seconds that a read waits for samples.
inline constexpr uint32_t readTimeout = 4644;
// Whether a task ends by itself, goes on or handles each sample as it comes.
inline constexpr uint32_t acquisitionType = 4864;
inline constexpr uint32_t sampleClockActiveEdge = 4865;
inline constexpr uint32_t sampleClockTimebaseRate = 4867;
// The units of convertDelay.
inline constexpr uint32_t convertDelayUnits = 4868;
inline constexpr uint32_t sampleClockTimebaseSource = 4872;
// The number of samples after which a finite task ends.
inline constexpr uint32_t samplesPerChannel = 4880;
// The rate, in hertz, of the clock from which delta-sigma modules make their samples.
inline constexpr uint32_t dsaTimebaseRate = 4885;
inline constexpr uint32_t dsaTimebaseSource = 4886;
// The time from a tick of the sample clock to a module's first conversion, in convertDelayUnits.
inline constexpr uint32_t convertDelay = 4887;
// No expert has this attribute. Errors name by it the highest rate that the modules reach.
inline constexpr uint32_t maximumModuleRate = 4916;
// Ticks of the timebase from one conversion to the next.
inline constexpr uint32_t convertDivisor = 4917;
inline constexpr uint32_t convertTimebaseSource = 4921;
// Scans per second, for outputs too.
inline constexpr uint32_t sampleClockRate = 4932;
// What makes a task take or put out a sample: a clock, a change on a line, or each call of its user.
inline constexpr uint32_t sampleTimingType = 4935;
inline constexpr uint32_t pauseTriggerType = 4966;
inline constexpr uint32_t pauseTriggerAnalogLevelHysteresis = 4968;
inline constexpr uint32_t pauseTriggerAnalogLevel = 4969;
inline constexpr uint32_t pauseTriggerAnalogLevelSource = 4976;
inline constexpr uint32_t pauseTriggerAnalogLevelCondition = 4977;
inline constexpr uint32_t pauseTriggerAnalogWindowSource = 4979;
inline constexpr uint32_t pauseTriggerAnalogWindowCondition = 4980;
inline constexpr uint32_t pauseTriggerAnalogWindowBottom = 4981;
inline constexpr uint32_t pauseTriggerAnalogWindowTop = 4982;
inline constexpr uint32_t pauseTriggerDigitalSource = 4985;
inline constexpr uint32_t pauseTriggerDigitalLevel = 4992;
inline constexpr uint32_t startTriggerType = 5011;
inline constexpr uint32_t startTriggerAnalogEdgeHysteresis = 5013;
inline constexpr uint32_t startTriggerAnalogEdgeLevel = 5014;
inline constexpr uint32_t startTriggerAnalogEdgeSlope = 5015;
inline constexpr uint32_t startTriggerAnalogEdgeSource = 5016;
inline constexpr uint32_t startTriggerAnalogWindowSource = 5120;
inline constexpr uint32_t startTriggerAnalogWindowCondition = 5121;
inline constexpr uint32_t startTriggerAnalogWindowBottom = 5122;
inline constexpr uint32_t startTriggerAnalogWindowTop = 5123;
inline constexpr uint32_t startTriggerDigitalEdge = 5124;
inline constexpr uint32_t startTriggerDigitalSource = 5127;
inline constexpr uint32_t armStartTriggerType = 5140;
inline constexpr uint32_t armStartTriggerDigitalEdge = 5141;
inline constexpr uint32_t armStartTriggerDigitalSource = 5143;
inline constexpr uint32_t referenceTriggerType = 5145;
inline constexpr uint32_t referenceTriggerAnalogEdgeHysteresis = 5153;
inline constexpr uint32_t referenceTriggerAnalogEdgeLevel = 5154;
inline constexpr uint32_t referenceTriggerAnalogEdgeSlope = 5155;
inline constexpr uint32_t referenceTriggerAnalogEdgeSource = 5156;
inline constexpr uint32_t referenceTriggerAnalogWindowSource = 5158;
inline constexpr uint32_t referenceTriggerAnalogWindowCondition = 5159;
inline constexpr uint32_t referenceTriggerAnalogWindowBottom = 5160;
inline constexpr uint32_t referenceTriggerAnalogWindowTop = 5161;
inline constexpr uint32_t referenceTriggerDigitalEdge = 5168;
inline constexpr uint32_t referenceTriggerDigitalSource = 5172;
// Samples of each channel that are kept from the time before the reference trigger.
inline constexpr uint32_t pretriggerSamples = 5189;
// Whether an output repeats its buffer when nothing new has been written.
inline constexpr uint32_t regenerationMode = 5203;
inline constexpr uint32_t convertClockSource = 5378;
inline constexpr uint32_t pauseTriggerExportTerminals = 5653;
inline constexpr uint32_t sampleClockExportTerminals = 5731;
// The terminals of a signal that not every chassis has. No more is known of it.
inline constexpr uint32_t optionalSignalExportTerminals = 5767;
// Whether the module also measures its own zero, which is then subtracted.
inline constexpr uint32_t autoZeroMode = 5984;
inline constexpr uint32_t aiResolutionType = 5988;
inline constexpr uint32_t aiResolution = 5989;
// The highest value that the user expects, in the units of the channel. The range is chosen by it.
inline constexpr uint32_t aiMaximum = 6109;
// The lowest value that the user expects, in the units of the channel. The range is chosen by it.
inline constexpr uint32_t aiMinimum = 6110;
inline constexpr uint32_t aiScaleName = 6112;
inline constexpr uint32_t quarterBridgeResistance = 6124;
// What the unloaded bridge puts out. Nulling the bridge measures it.
inline constexpr uint32_t initialBridgeVoltage = 6125;
inline constexpr uint32_t currentShuntLocation = 6130;
inline constexpr uint32_t currentShuntValue = 6131;
inline constexpr uint32_t excitationSource = 6132;
// Volts or amperes, by excitationVoltageOrCurrent.
inline constexpr uint32_t excitationValue = 6133;
inline constexpr uint32_t excitationVoltageOrCurrent = 6134;
inline constexpr uint32_t excitationDCorAC = 6139;
// This word goes to the module as it is. 0 is refused for a bridge.
inline constexpr uint32_t excitationSetting = 6140;
inline constexpr uint32_t aiFilterEnable = 6146;
inline constexpr uint32_t aiFilterDelay = 6147;
// The upper end of the range on which the module measures.
inline constexpr uint32_t aiRangeHigh = 6165;
// The lower end of the range on which the module measures.
inline constexpr uint32_t aiRangeLow = 6166;
inline constexpr uint32_t aiTransferMechanism = 6177;
inline constexpr uint32_t aoResolutionType = 6187;
inline constexpr uint32_t aoResolution = 6188;
inline constexpr uint32_t dacRangeLow = 6189;
inline constexpr uint32_t dacRangeHigh = 6190;
inline constexpr uint32_t aoReferenceValue = 6194;
// Whether the device repeats what is in its own memory, so that nothing more crosses the bus.
inline constexpr uint32_t aoUseOnlyOnboardMemory = 6202;
// How empty the device's memory is when it asks for more samples.
inline constexpr uint32_t aoTransferCondition = 6204;
// Conversions per second, where one converter takes the channels in turn.
inline constexpr uint32_t convertRate = 6216;
inline constexpr uint32_t sampleClockSource = 6226;
inline constexpr uint32_t convertClockActiveEdge = 6227;
// The time from the start trigger to the first sample, in startDelayUnits.
inline constexpr uint32_t startDelay = 6230;
inline constexpr uint32_t referenceTriggerAnalogWindowCoupling = 6231;
inline constexpr uint32_t selfCalibrationDate = 6242;
inline constexpr uint32_t externalCalibrationDate = 6245;
inline constexpr uint32_t calibrationTemperature = 6247;
// The signal of the timing engine that modules get as their sample pulse.
inline constexpr uint32_t samplePulseSource = 6251;
// Samples of each channel that the host's buffer holds.
inline constexpr uint32_t inputBufferSize = 6252;
// Samples of each channel that the host's buffer holds.
inline constexpr uint32_t outputBufferSize = 6253;
// Whether a channel is analog, digital or a counter, and whether it is an input or an output.
inline constexpr uint32_t channelType = 6271;
// The number of wires to a resistor: 2, 3 or 4.
inline constexpr uint32_t resistanceConfiguration = 6273;
// The excitation that values are computed with, if it isn't excitationValue.
inline constexpr uint32_t excitationValueForScaling = 6275;
// How full the device's memory is when it sends samples.
inline constexpr uint32_t aiTransferCondition = 6283;
inline constexpr uint32_t aiTransferRequestCount = 6284;
inline constexpr uint32_t aoTerminalConfiguration = 6286;
// A buffered task refuses a channel that has 0 here.
inline constexpr uint32_t dioChannelFlag = 6288;
// The highest reading that the user expects of a counter.
inline constexpr uint32_t measurementUpperLimit = 6300;
// The lowest reading that the user expects of a counter.
inline constexpr uint32_t measurementLowerLimit = 6301;
inline constexpr uint32_t ciUsageType = 6304;
inline constexpr uint32_t frequencyUnits = 6305;
inline constexpr uint32_t frequencyTerminal = 6306;
inline constexpr uint32_t periodUnits = 6307;
inline constexpr uint32_t periodTerminal = 6308;
inline constexpr uint32_t angleUnits = 6310;
inline constexpr uint32_t lengthUnits = 6313;
inline constexpr uint32_t pulseWidthTerminal = 6314;
inline constexpr uint32_t twoEdgeSeparationUnits = 6316;
inline constexpr uint32_t twoEdgeSeparationFirstTerminal = 6317;
inline constexpr uint32_t twoEdgeSeparationSecondTerminal = 6318;
inline constexpr uint32_t semiPeriodUnits = 6319;
inline constexpr uint32_t semiPeriodTerminal = 6320;
inline constexpr uint32_t counterTimebaseRate = 6322;
// Whether pulses are given by frequency, time or ticks.
inline constexpr uint32_t coUsageType = 6325;
inline constexpr uint32_t pulseOutputHighTime = 6330;
inline constexpr uint32_t pulseOutputLowTime = 6331;
inline constexpr uint32_t pulseOutputTimeDelay = 6332;
inline constexpr uint32_t counterOutputTimebaseRate = 6338;
inline constexpr uint32_t countInputTerminal = 6343;
// The units of startDelay, one of values::digitalWidthUnits.
inline constexpr uint32_t startDelayUnits = 6344;
inline constexpr uint32_t pulseOutputFrequencyUnits = 6357;
inline constexpr uint32_t pulseOutputTimeUnits = 6358;
inline constexpr uint32_t counterOutputTerminal = 6369;
// Ticks of the timebase from one sample to the next.
inline constexpr uint32_t sampleClockTimebaseDivisor = 6379;
inline constexpr uint32_t sampleClockTimebaseActiveEdge = 6380;
// The kind of cold-junction sensor that the channel is, if it is one.
inline constexpr uint32_t cjcSensorType = 6385;
// Whether an output line is switched off, so that something else can drive it.
inline constexpr uint32_t tristate = 6387;
// The device's name, a slash and the channel's own name. A channel of several lines has a list.
inline constexpr uint32_t physicalChannelName = 6389;
inline constexpr uint32_t sampleClockTimebaseExportTerminals = 6393;
// Whether every start trigger counts, and not only the first.
inline constexpr uint32_t startTriggerRecordSwitch = 6415;
// A channel that is read along: the module's zero for an analog input, the status for a counter.
inline constexpr uint32_t companionChannelName = 6431;
// The channel that measures the temperature of a thermocouple's terminals.
inline constexpr uint32_t cjcChannelName = 6432;
// The registered class that knows the ranges of the channel's sensor.
inline constexpr uint32_t sensorRangeInitializerClass = 6436;
inline constexpr uint32_t periodMethod = 6444;
// Seconds over which a period is measured.
inline constexpr uint32_t periodMeasurementTime = 6445;
// The number of periods that are measured together.
inline constexpr uint32_t periodDivisor = 6446;
// The polynomial that leads from a raw sample to the calibrated value, lowest power first.
inline constexpr uint32_t aiCalibrationCoefficients = 6448;
inline constexpr uint32_t aoCalibrationCoefficients = 6449;
// Whether a cold-junction channel belongs to the channel.
inline constexpr uint32_t cjcCapability = 7506;
// The channel's offset within the scan, without the delay that all channels have.
inline constexpr uint32_t aiChannelClockValue = 8552;
// 0 keeps a channel out of the checks that all channels agree. Experts make such channels for themselves.
inline constexpr uint32_t takesPartInChannelChecks = 8586;
// Whether samples were lost.
inline constexpr uint32_t inputOverflow = 8596;
inline constexpr uint32_t risingEdgeLines = 8597;
inline constexpr uint32_t fallingEdgeLines = 8598;
inline constexpr uint32_t changeDetectionExportTerminals = 8599;
inline constexpr uint32_t aiInputSource = 8600;
inline constexpr uint32_t positionATerminal = 8605;
inline constexpr uint32_t positionBTerminal = 8606;
inline constexpr uint32_t positionIndexTerminal = 8607;
// Whether an on-demand task uses a timing engine all the same.
inline constexpr uint32_t useOutputControllerOnDemand = 8608;
// The state that the line takes when the watchdog expires.
inline constexpr uint32_t doExpirationState = 8615;
inline constexpr uint32_t watchdogExpired = 8616;
// Seconds without a reset after which the watchdog expires. -1 is never.
inline constexpr uint32_t watchdogTimeout = 8617;
inline constexpr uint32_t bridgeAccessoryName = 8649;
inline constexpr uint32_t wiringConnectorName = 8650;
inline constexpr uint32_t wiringPositiveInput = 8654;
inline constexpr uint32_t wiringNegativeInput = 8655;
inline constexpr uint32_t wiringPositiveCurrentExcitation = 8657;
inline constexpr uint32_t wiringNegativeCurrentExcitation = 8658;
inline constexpr uint32_t wiringPositiveVoltageExcitation = 8659;
inline constexpr uint32_t wiringNegativeVoltageExcitation = 8660;
inline constexpr uint32_t shuntCalibrationSelect = 8661;
inline constexpr uint32_t diFilterEnable = 8662;
inline constexpr uint32_t diFilterMinimumPulseWidth = 8663;
inline constexpr uint32_t countDirectionTerminal = 8673;
inline constexpr uint32_t wiringBridgeCompletionOrSense = 8677;
inline constexpr uint32_t positionEncoderType = 8678;
inline constexpr uint32_t frequencyFilterEnable = 8679;
inline constexpr uint32_t frequencyFilterMinimumPulseWidth = 8680;
inline constexpr uint32_t frequencyFilterTimebaseSource = 8681;
inline constexpr uint32_t frequencyFilterTimebaseRate = 8682;
inline constexpr uint32_t frequencyFilterSecondEnable = 8683;
inline constexpr uint32_t periodFilterEnable = 8684;
inline constexpr uint32_t periodFilterMinimumPulseWidth = 8685;
inline constexpr uint32_t periodFilterTimebaseSource = 8686;
inline constexpr uint32_t periodFilterTimebaseRate = 8687;
inline constexpr uint32_t periodFilterSecondEnable = 8688;
inline constexpr uint32_t countDirectionFilterEnable = 8689;
inline constexpr uint32_t countDirectionFilterMinimumPulseWidth = 8690;
inline constexpr uint32_t countDirectionFilterTimebaseSource = 8691;
inline constexpr uint32_t countDirectionFilterTimebaseRate = 8692;
inline constexpr uint32_t countDirectionFilterSecondEnable = 8693;
inline constexpr uint32_t countInputFilterEnable = 8694;
inline constexpr uint32_t countInputFilterMinimumPulseWidth = 8695;
inline constexpr uint32_t countInputFilterTimebaseSource = 8696;
inline constexpr uint32_t countInputFilterTimebaseRate = 8697;
inline constexpr uint32_t countInputFilterSecondEnable = 8698;
inline constexpr uint32_t positionAFilterEnable = 8699;
inline constexpr uint32_t positionAFilterMinimumPulseWidth = 8700;
inline constexpr uint32_t positionAFilterTimebaseSource = 8701;
inline constexpr uint32_t positionAFilterTimebaseRate = 8702;
inline constexpr uint32_t positionAFilterSecondEnable = 8703;
inline constexpr uint32_t positionBFilterEnable = 8704;
inline constexpr uint32_t positionBFilterMinimumPulseWidth = 8705;
inline constexpr uint32_t positionBFilterTimebaseSource = 8706;
inline constexpr uint32_t positionBFilterTimebaseRate = 8707;
inline constexpr uint32_t positionBFilterSecondEnable = 8708;
inline constexpr uint32_t positionIndexFilterEnable = 8709;
inline constexpr uint32_t positionIndexFilterMinimumPulseWidth = 8710;
inline constexpr uint32_t positionIndexFilterTimebaseSource = 8711;
inline constexpr uint32_t positionIndexFilterTimebaseRate = 8712;
inline constexpr uint32_t positionIndexFilterSecondEnable = 8713;
inline constexpr uint32_t pulseWidthFilterEnable = 8714;
inline constexpr uint32_t pulseWidthFilterMinimumPulseWidth = 8715;
inline constexpr uint32_t pulseWidthFilterTimebaseSource = 8716;
inline constexpr uint32_t pulseWidthFilterTimebaseRate = 8717;
inline constexpr uint32_t pulseWidthFilterSecondEnable = 8718;
inline constexpr uint32_t twoEdgeSeparationFirstFilterEnable = 8719;
inline constexpr uint32_t twoEdgeSeparationFirstFilterMinimumPulseWidth = 8720;
inline constexpr uint32_t twoEdgeSeparationFirstFilterTimebaseSource = 8721;
inline constexpr uint32_t twoEdgeSeparationFirstFilterTimebaseRate = 8722;
inline constexpr uint32_t twoEdgeSeparationFirstFilterSecondEnable = 8723;
inline constexpr uint32_t twoEdgeSeparationSecondFilterEnable = 8724;
inline constexpr uint32_t twoEdgeSeparationSecondFilterMinimumPulseWidth = 8725;
inline constexpr uint32_t twoEdgeSeparationSecondFilterTimebaseSource = 8726;
inline constexpr uint32_t twoEdgeSeparationSecondFilterTimebaseRate = 8727;
inline constexpr uint32_t twoEdgeSeparationSecondFilterSecondEnable = 8728;
inline constexpr uint32_t semiPeriodFilterEnable = 8729;
inline constexpr uint32_t semiPeriodFilterMinimumPulseWidth = 8730;
inline constexpr uint32_t semiPeriodFilterTimebaseSource = 8731;
inline constexpr uint32_t semiPeriodFilterTimebaseRate = 8732;
inline constexpr uint32_t semiPeriodFilterSecondEnable = 8733;
inline constexpr uint32_t sampleClockFilterEnable = 8734;
inline constexpr uint32_t sampleClockFilterMinimumPulseWidth = 8735;
inline constexpr uint32_t sampleClockFilterTimebaseSource = 8736;
inline constexpr uint32_t sampleClockFilterTimebaseRate = 8737;
inline constexpr uint32_t sampleClockFilterSecondEnable = 8738;
inline constexpr uint32_t startTriggerFilterEnable = 8739;
inline constexpr uint32_t startTriggerFilterMinimumPulseWidth = 8740;
inline constexpr uint32_t startTriggerFilterTimebaseSource = 8741;
inline constexpr uint32_t startTriggerFilterTimebaseRate = 8742;
inline constexpr uint32_t startTriggerFilterSecondEnable = 8743;
inline constexpr uint32_t pauseTriggerFilterEnable = 8744;
inline constexpr uint32_t pauseTriggerFilterMinimumPulseWidth = 8745;
inline constexpr uint32_t pauseTriggerFilterTimebaseSource = 8746;
inline constexpr uint32_t pauseTriggerFilterTimebaseRate = 8747;
inline constexpr uint32_t pauseTriggerFilterSecondEnable = 8748;
inline constexpr uint32_t armStartTriggerFilterEnable = 8749;
inline constexpr uint32_t armStartTriggerFilterMinimumPulseWidth = 8750;
inline constexpr uint32_t armStartTriggerFilterTimebaseSource = 8751;
inline constexpr uint32_t armStartTriggerFilterTimebaseRate = 8752;
inline constexpr uint32_t armStartTriggerFilterSecondEnable = 8753;
// What a read does until its samples are there, one of values::waitMode.
inline constexpr uint32_t inputWaitMode = 8754;
inline constexpr uint32_t startTriggerAnalogEdgeCoupling = 8755;
inline constexpr uint32_t startTriggerAnalogWindowCoupling = 8756;
inline constexpr uint32_t referenceTriggerAnalogEdgeCoupling = 8757;
inline constexpr uint32_t pauseTriggerAnalogLevelCoupling = 8758;
inline constexpr uint32_t pauseTriggerAnalogWindowCoupling = 8759;
inline constexpr uint32_t syncPulseExportTerminals = 8764;
inline constexpr uint32_t syncPulseSource = 8765;
// Seconds that the modules need from the sync pulse until they can start.
inline constexpr uint32_t syncPulseMinimumDelay = 8766;
// Seconds from the sync pulse to the start.
inline constexpr uint32_t syncPulseDelay = 8767;
// What an output does while its task isn't running, one of values::idleOutputBehavior.
inline constexpr uint32_t aoIdleOutputBehavior = 8768;
// The registered class that can null the channel's bridge.
inline constexpr uint32_t bridgeNullCalibrationClass = 8770;
// The signal that goes to exportedSignalLine, one of values::signal.
inline constexpr uint32_t exportedSignal = 8783;
// The number of the line that carries exportedSignal, or specialValue::none.
inline constexpr uint32_t exportedSignalLine = 8784;
inline constexpr uint32_t aoExternalReferenceTerminal = 8786;
inline constexpr uint32_t aoOffsetSource = 8787;
inline constexpr uint32_t aoExternalOffsetTerminal = 8788;
inline constexpr uint32_t aoOffsetValue = 8789;
// Tells how samples get to the host, one of values::dataTransferActiveTransferMode.
inline constexpr uint32_t diTransferMechanism = 8803;
// How full the device's memory is when it sends samples.
inline constexpr uint32_t diTransferCondition = 8804;
// Whether the device repeats what is in its own memory, so that nothing more crosses the bus.
inline constexpr uint32_t doUseOnlyOnboardMemory = 8805;
// Tells how samples get to the device, one of values::dataTransferActiveTransferMode.
inline constexpr uint32_t doTransferMechanism = 8806;
// How empty the device's memory is when it asks for more samples.
inline constexpr uint32_t doTransferCondition = 8807;
inline constexpr uint32_t counterTimebaseFilterEnable = 8817;
inline constexpr uint32_t counterTimebaseFilterMinimumPulseWidth = 8818;
inline constexpr uint32_t counterTimebaseFilterTimebaseSource = 8819;
inline constexpr uint32_t counterTimebaseFilterTimebaseRate = 8820;
inline constexpr uint32_t counterTimebaseFilterSecondEnable = 8821;
inline constexpr uint32_t counterOutputTimebaseFilterEnable = 8822;
inline constexpr uint32_t counterOutputTimebaseFilterMinimumPulseWidth = 8823;
inline constexpr uint32_t counterOutputTimebaseFilterTimebaseSource = 8824;
inline constexpr uint32_t counterOutputTimebaseFilterTimebaseRate = 8825;
inline constexpr uint32_t counterOutputTimebaseFilterSecondEnable = 8826;
inline constexpr uint32_t wiringLabel = 8853;
// Seconds that a read sleeps at a time, when inputWaitMode is sleep.
inline constexpr uint32_t inputWaitTime = 8880;
// What a write does until there is room, one of values::waitMode.
inline constexpr uint32_t outputWaitMode = 8881;
// Seconds that a write sleeps at a time, when outputWaitMode is sleep.
inline constexpr uint32_t outputWaitTime = 8882;
// The lowest value that the channel can measure as it is set up, in its own units.
inline constexpr uint32_t aiLowerLimit = 8901;
// The highest value that the channel can measure as it is set up, in its own units.
inline constexpr uint32_t aiUpperLimit = 8902;
inline constexpr uint32_t maximumSampleClockRate = 8904;
inline constexpr uint32_t maximumConvertRate = 8905;
// Bits of a raw sample.
inline constexpr uint32_t aiRawSampleSize = 8922;
inline constexpr uint32_t singlePointSetting1 = 8941;
inline constexpr uint32_t singlePointSetting2 = 8942;
inline constexpr uint32_t singlePointWaitMode = 8943;
inline constexpr uint32_t semiPeriodActiveEdge = 8958;
inline constexpr uint32_t calibrationReferenceValue = 8960;
inline constexpr uint32_t calibrationModel = 8962;
// Samples of each channel that the device's own memory holds.
inline constexpr uint32_t inputOnboardBufferSize = 8970;
// Samples of each channel that the device's own memory holds.
inline constexpr uint32_t outputOnboardBufferSize = 8971;
inline constexpr uint32_t aiTransferRequestResult = 8972;
// Transfers are multiples of this many samples. 0 leaves them free.
inline constexpr uint32_t inputBlockSize = 8980;
// Buffers are multiples of this many samples. 0 leaves them free.
inline constexpr uint32_t outputBlockSize = 8981;
inline constexpr uint32_t singlePointInputSetting = 8985;
inline constexpr uint32_t watchdogFixedFlag = 8988;
inline constexpr uint32_t deviceAIMaximumChannelCount = 9017;
inline constexpr uint32_t deviceBusValue = 9020;
inline constexpr uint32_t deviceAIMaximumConversionRate = 9021;
inline constexpr uint32_t deviceAIRangeHighEnds = 9022;
inline constexpr uint32_t deviceAIRangeLowEnds = 9023;
inline constexpr uint32_t deviceAIIsMultiplexed = 9025;
inline constexpr uint32_t deviceAITerminalConfigurations = 9026;
inline constexpr uint32_t deviceAOChannelCount = 9027;
inline constexpr uint32_t deviceAOTimingTypes = 9028;
inline constexpr uint32_t deviceAOMaximumUpdateRate = 9029;
inline constexpr uint32_t deviceAOResolution = 9030;
inline constexpr uint32_t deviceAOGains = 9031;
inline constexpr uint32_t deviceAORanges = 9032;
inline constexpr uint32_t deviceCounterTimebaseRateList = 9035;
inline constexpr uint32_t deviceCounterResolution = 9036;
inline constexpr uint32_t deviceAITransferMechanisms = 9043;
inline constexpr uint32_t deviceAOTransferMechanisms = 9044;
inline constexpr uint32_t deviceAOLowLimit = 9045;
inline constexpr uint32_t deviceAOHighLimit = 9046;
inline constexpr uint32_t deviceAIResolution = 9047;
// The least bytes that the timing chip moves at a time, as its transfer tells.
inline constexpr uint32_t transferValue1 = 9554;
// The most bytes that the timing chip moves at a time, as its transfer tells.
inline constexpr uint32_t transferValue2 = 9555;
inline constexpr uint32_t timingTimeout = 9556;
inline constexpr uint32_t diMemoryMapEnable = 10602;
inline constexpr uint32_t doMemoryMapEnable = 10603;
inline constexpr uint32_t frontEndSettingsID = 10612;
inline constexpr uint32_t moduleTimingControllerSettingsID = 10613;
// One of rawSampleFormat.
inline constexpr uint32_t aiRawSampleFormat = 10614;
inline constexpr uint32_t dacSettingsID = 10615;
// One of rawSampleFormat.
inline constexpr uint32_t aoRawSampleFormat = 10616;
// How samples get to the converter, one of outputRouteMode.
inline constexpr uint32_t aoRouteMode = 10617;
// The slot of the channel's module, from 1. Device experts of modules count it from 0.
inline constexpr uint32_t slotNumber = 10618;
// Seconds from the tick of the sample clock to the conversion of the channel.
inline constexpr uint32_t aiChannelOffset = 10619;
// Seconds from the tick of the sample clock to the first conversion.
inline constexpr uint32_t firstConversionTime = 10620;
// The rate at which the channels of one scan follow each other.
inline constexpr uint32_t channelConversionRate = 10621;
// Seconds by which the chassis spreads the module's conversions.
inline constexpr uint32_t extraConvertTime = 10622;
inline constexpr uint32_t minimumSampleClockRate = 10623;
// Seconds by which the module gets the sample clock later.
inline constexpr uint32_t moduleSampleClockDelay = 10624;
// The highest sample clock rate that the present convert rate leaves room for.
inline constexpr uint32_t maximumScanRate = 10625;
// Whether the module makes single conversions, which limit its rate.
inline constexpr uint32_t singleConvertMode = 10626;
inline constexpr uint32_t deviceHasAnalogTrigger = 10628;
inline constexpr uint32_t deviceHasFirmwareFile = 10629;
inline constexpr uint32_t deviceAITriggerKinds = 10630;
inline constexpr uint32_t deviceAOTriggerKinds = 10631;
inline constexpr uint32_t deviceDITriggerKinds = 10632;
inline constexpr uint32_t deviceDOTriggerKinds = 10633;
inline constexpr uint32_t deviceAIMaximumRate = 10636;
inline constexpr uint32_t deviceAIMaximumMultiChannelRate = 10637;
inline constexpr uint32_t deviceAIMinimumRate = 10638;
inline constexpr uint32_t deviceAIHasSeveralChannels = 10639;
inline constexpr uint32_t deviceAIVoltageRanges = 10640;
inline constexpr uint32_t deviceAICurrentRanges = 10641;
inline constexpr uint32_t deviceAICouplings = 10644;
inline constexpr uint32_t deviceAOIsTimed = 10646;
inline constexpr uint32_t deviceAOMaximumRate = 10647;
inline constexpr uint32_t deviceAOMinimumRate = 10648;
inline constexpr uint32_t deviceDIMaximumRate = 10649;
inline constexpr uint32_t deviceDOMaximumRate = 10650;
inline constexpr uint32_t deviceAOVoltageRanges = 10651;
inline constexpr uint32_t deviceAOCurrentRange = 10652;
inline constexpr uint32_t deviceCounterWidth = 10655;
inline constexpr uint32_t deviceCounterTimebaseRate = 10656;
inline constexpr uint32_t deviceAOTerminalConfigurations = 10659;
inline constexpr uint32_t deviceDILineCount = 10660;
inline constexpr uint32_t deviceDIIsTimed = 10661;
inline constexpr uint32_t deviceDOLineCount = 10663;
inline constexpr uint32_t deviceDOIsTimed = 10664;
inline constexpr uint32_t wiringPositiveExternalExcitation = 10676;
inline constexpr uint32_t wiringNegativeExternalExcitation = 10677;
// The units in which the module measures, before any scale of the user.
inline constexpr uint32_t aiNativeUnits = 10681;
inline constexpr uint32_t deviceAIVoltageExcitations = 10697;
inline constexpr uint32_t deviceAICurrentExcitations = 10699;
inline constexpr uint32_t calibrationConstantKind = 10717;
inline constexpr uint32_t calibrationConstantGroup = 10721;
// The full names of the channel's lines.
inline constexpr uint32_t qualifiedLineNames = 10725;
// Whether any channel reports condition 5.
inline constexpr uint32_t aiStatus5Reported = 10726;
// The names of the channels that report condition 5. It is valid only after aiStatus5Reported has been read.
inline constexpr uint32_t aiStatus5Channels = 10727;
inline constexpr uint32_t outputStatus2Reported = 10728;
inline constexpr uint32_t outputStatus2Channels = 10729;
inline constexpr uint32_t outputStatus1Reported = 10730;
inline constexpr uint32_t outputStatus1Channels = 10731;
inline constexpr uint32_t outputStatus4Reported = 10732;
inline constexpr uint32_t outputStatus4Channels = 10733;
inline constexpr uint32_t deviceHasFixedRate = 10741;
inline constexpr uint32_t deviceFixedRate = 10742;
inline constexpr uint32_t adcTimingMode = 10745;
inline constexpr uint32_t calibrationReadMode = 10747;
// What the present step of a calibration does, one of values::calibrationStepKind.
inline constexpr uint32_t calibrationStepKind = 10757;
// The raw code that a calibration step puts out.
inline constexpr uint32_t calibrationOutputCode = 10758;
inline constexpr uint32_t aiSelfCalibrationConstants = 10760;
inline constexpr uint32_t aiStatus4Reported = 10761;
inline constexpr uint32_t aiStatus4Channels = 10762;
inline constexpr uint32_t dioImmediatePrimitiveID = 10769;
inline constexpr uint32_t dioSPISettingsID = 10770;
// The rate, in hertz, of the timebase that another expert has chosen.
inline constexpr uint32_t chosenTimebaseRate = 10771;
// The terminal of the timebase that another expert has chosen.
inline constexpr uint32_t chosenTimebaseSource = 10772;
inline constexpr uint32_t deviceAIResistanceRanges = 10773;
inline constexpr uint32_t deviceAIExcitedVoltageRanges = 10774;
// The timing engine that the user wants. It reads back the one that is in use.
inline constexpr uint32_t requestedTimingEngine = 10790;
inline constexpr uint32_t dioModuleStatus = 10884;
// Seconds, in steps of 0.02.
inline constexpr uint32_t doLinePeriod = 10885;
// Whether the module gets doModuleValue.
inline constexpr uint32_t doModuleValueEnable = 10886;
// One value for all of a serial module, in steps of 0.00001.
inline constexpr uint32_t doModuleValue = 10887;
// Bytes that are asked for at a time over USB.
inline constexpr uint32_t aiUsbRequestSize = 10894;
inline constexpr uint32_t aoUsbRequestSize = 10895;
inline constexpr uint32_t diUsbRequestSize = 10896;
inline constexpr uint32_t doUsbRequestSize = 10897;
inline constexpr uint32_t ciUsbRequestSize = 10898;
inline constexpr uint32_t coUsbRequestSize = 10899;
// The value of doModuleValue as a number of its steps.
inline constexpr uint32_t doModuleValueSteps = 10900;
// The value of doLinePeriod for each line, in ticks.
inline constexpr uint32_t doLinePeriodTicks = 10901;
inline constexpr uint32_t aiStatus11Reported = 10902;
inline constexpr uint32_t aiStatus11Channels = 10903;
inline constexpr uint32_t aiStatus12Reported = 10904;
inline constexpr uint32_t aiStatus12Channels = 10905;
inline constexpr uint32_t coTransferMechanism = 11980;
inline constexpr uint32_t coTransferCondition = 11981;
inline constexpr uint32_t referenceTriggerFilterEnable = 11991;
inline constexpr uint32_t referenceTriggerFilterMinimumPulseWidth = 11992;
inline constexpr uint32_t referenceTriggerFilterTimebaseSource = 11993;
inline constexpr uint32_t referenceTriggerFilterTimebaseRate = 11994;
inline constexpr uint32_t referenceTriggerFilterSecondEnable = 11995;
inline constexpr uint32_t changeDetectionFlag = 12026;
inline constexpr uint32_t ciTransferCondition = 12027;
inline constexpr uint32_t pulseInputFrequencyTerminal = 12036;
inline constexpr uint32_t pulseInputFrequencyActiveEdge = 12037;
inline constexpr uint32_t pulseInputFrequencyFilterEnable = 12038;
inline constexpr uint32_t pulseInputFrequencyFilterMinimumPulseWidth = 12039;
inline constexpr uint32_t pulseInputFrequencyFilterTimebaseSource = 12040;
inline constexpr uint32_t pulseInputFrequencyFilterTimebaseRate = 12041;
inline constexpr uint32_t pulseInputFrequencyFilterSecondEnable = 12042;
inline constexpr uint32_t pulseInputFrequencyUnits = 12043;
inline constexpr uint32_t pulseInputTimeTerminal = 12044;
inline constexpr uint32_t pulseInputTimeActiveEdge = 12045;
inline constexpr uint32_t pulseInputTimeFilterEnable = 12046;
inline constexpr uint32_t pulseInputTimeFilterMinimumPulseWidth = 12047;
inline constexpr uint32_t pulseInputTimeFilterTimebaseSource = 12048;
inline constexpr uint32_t pulseInputTimeFilterTimebaseRate = 12049;
inline constexpr uint32_t pulseInputTimeFilterSecondEnable = 12050;
inline constexpr uint32_t pulseInputTimeUnits = 12051;
inline constexpr uint32_t pulseInputTicksTerminal = 12052;
inline constexpr uint32_t pulseInputTicksActiveEdge = 12053;
inline constexpr uint32_t pulseInputTicksFilterEnable = 12054;
inline constexpr uint32_t pulseInputTicksFilterMinimumPulseWidth = 12055;
inline constexpr uint32_t pulseInputTicksFilterTimebaseSource = 12056;
inline constexpr uint32_t pulseInputTicksFilterTimebaseRate = 12057;
inline constexpr uint32_t pulseInputTicksFilterSecondEnable = 12058;
inline constexpr uint32_t sampleClockTerminal = 12059;
inline constexpr uint32_t sampleClockTimebaseTerminal = 12060;
inline constexpr uint32_t startTriggerTerminal = 12062;
inline constexpr uint32_t referenceTriggerTerminal = 12063;
inline constexpr uint32_t pauseTriggerTerminal = 12064;
// The number of the task's timing engine, or specialValue::none until the task has reserved one.
inline constexpr uint32_t timingEngineInUse = 12067;
inline constexpr uint32_t dioFifoSettingsID = 12068;
inline constexpr uint32_t deviceAITaskIndices = 12137;
// The place of a custom timing mode in the module's list, from 1.
inline constexpr uint32_t adcTimingModeIndex = 12139;
// Nulling the leads of a thermocouple takes two readings: the first with 1 here, the second with 0.
inline constexpr uint32_t leadOffsetSwitch = 12146;
// Seconds that the module needs after the sync pulse. A task goes by the largest.
inline constexpr uint32_t moduleDelay = 12156;
// Seconds that are added to the delay of a module, so that all of the task are equal.
inline constexpr uint32_t addedModuleDelay = 12157;
inline constexpr uint32_t armStartTriggerTerminal = 12159;
inline constexpr uint32_t syncPulseTerminal = 12165;
inline constexpr uint32_t countResetEnable = 12207;
// The count that a reset sets.
inline constexpr uint32_t countResetValue = 12208;
inline constexpr uint32_t countResetTerminal = 12209;
inline constexpr uint32_t countResetActiveEdge = 12210;
inline constexpr uint32_t countResetFilterEnable = 12211;
inline constexpr uint32_t countResetFilterMinimumPulseWidth = 12212;
inline constexpr uint32_t countResetFilterTimebaseSource = 12213;
inline constexpr uint32_t countResetFilterTimebaseRate = 12214;
inline constexpr uint32_t countResetFilterSecondEnable = 12215;
// What the leads of a thermocouple add to its voltage. Nulling them measures it.
inline constexpr uint32_t leadOffset = 12216;
// Whether the channel has a table that leads from its sensor's values to temperatures.
inline constexpr uint32_t sensorScaleKind = 12218;
inline constexpr uint32_t sensorValues = 12219;
inline constexpr uint32_t sensorTemperatures = 12220;
inline constexpr uint32_t deviceAIBridgeRanges = 12240;
inline constexpr uint32_t deviceAITerminalNames = 12248;
inline constexpr uint32_t deviceAIAcquisitionTypes = 12252;
inline constexpr uint32_t deviceAOAcquisitionTypes = 12253;
inline constexpr uint32_t deviceDIAcquisitionTypes = 12256;
inline constexpr uint32_t deviceDOAcquisitionTypes = 12257;
// The delay of the channel, in aiChannelDelayUnits.
inline constexpr uint32_t aiChannelDelay = 12269;
// The highest rate of scans that the module reaches with its present settings.
inline constexpr uint32_t moduleScanRate = 12274;
// How many channels of the task are on the module.
inline constexpr uint32_t moduleChannelCount = 12275;
// The number of requests that are under way at a time over USB.
inline constexpr uint32_t aiUsbRequestCount = 12288;
inline constexpr uint32_t aoUsbRequestCount = 12289;
inline constexpr uint32_t diUsbRequestCount = 12290;
inline constexpr uint32_t doUsbRequestCount = 12291;
inline constexpr uint32_t ciUsbRequestCount = 12292;
inline constexpr uint32_t coUsbRequestCount = 12293;
// Whether the module can take part in the search for sync cables.
inline constexpr uint32_t syncCapable = 12295;
// Where the sync cables of the module lead. An empty connector has "None".
inline constexpr uint32_t syncConnections = 12296;
// Whether the chassis has a clock that a sync domain can steer.
inline constexpr uint32_t deviceKeepsTime = 12319;
// The timescale of startTriggerTime.
inline constexpr uint32_t startTriggerTimescale = 12342;
inline constexpr uint32_t deviceDIHasSinglePoint = 12362;
inline constexpr uint32_t deviceDOHasSinglePoint = 12363;
// The time of a start trigger that comes at a time.
inline constexpr uint32_t startTriggerTime = 12365;
inline constexpr uint32_t watchdogNetworkFlag = 12381;
// Whether the output expires to a voltage, to a current or not at all.
inline constexpr uint32_t aoExpirationType = 12382;
// The volts or amperes that the output takes when the watchdog expires.
inline constexpr uint32_t aoExpirationLevel = 12383;
// The state that the counter's output takes when the watchdog expires.
inline constexpr uint32_t coExpirationState = 12384;
// Whether the task's outputs obey the watchdog of their chassis.
inline constexpr uint32_t watchdogTaskFlag = 12385;
inline constexpr uint32_t aiChannelDelayUnits = 12401;
inline constexpr uint32_t aoPulseWidth = 12405;
inline constexpr uint32_t aoPulseWidthUnits = 12406;
// The generator of the sync pulse that the device gets: its own, or that of the master chassis.
inline constexpr uint32_t sourceSyncPulseGeneratorSettingsID = 12413;
inline constexpr uint32_t syncPulseGeneratorSettingsID = 12414;
// The timing controller that the device follows: its own, or that of the master chassis.
inline constexpr uint32_t sourceTimingControllerSettingsID = 12415;
inline constexpr uint32_t timingControllerSettingsID = 12416;
inline constexpr uint32_t aiStatus6Reported = 12417;
inline constexpr uint32_t aiStatus6Channels = 12418;
// Whether the device leads the others of its task, follows them or is alone.
inline constexpr uint32_t syncRole = 12423;
inline constexpr uint32_t aiStatus2Reported = 12424;
inline constexpr uint32_t aiStatus2Channels = 12425;
inline constexpr uint32_t dutyCycleTerminal = 12429;
inline constexpr uint32_t dutyCycleFilterEnable = 12430;
inline constexpr uint32_t dutyCycleFilterMinimumPulseWidth = 12431;
inline constexpr uint32_t dutyCycleActiveEdge = 12434;
// Whether a channel with the status of the counter is read along.
inline constexpr uint32_t counterStatusReporting = 12435;
inline constexpr uint32_t counterStatusMask = 12436;
inline constexpr uint32_t measurementTimeout = 12437;
inline constexpr uint32_t frequencyTerminalConfiguration = 12439;
inline constexpr uint32_t frequencyLogicLevel = 12440;
inline constexpr uint32_t periodTerminalConfiguration = 12441;
inline constexpr uint32_t periodLogicLevel = 12442;
inline constexpr uint32_t countInputTerminalConfiguration = 12443;
inline constexpr uint32_t countInputLogicLevel = 12444;
inline constexpr uint32_t countDirectionTerminalConfiguration = 12445;
inline constexpr uint32_t countDirectionLogicLevel = 12446;
inline constexpr uint32_t countResetTerminalConfiguration = 12447;
inline constexpr uint32_t countResetLogicLevel = 12448;
inline constexpr uint32_t dutyCycleTerminalConfiguration = 12449;
inline constexpr uint32_t dutyCycleLogicLevel = 12450;
inline constexpr uint32_t positionATerminalConfiguration = 12451;
inline constexpr uint32_t positionALogicLevel = 12452;
inline constexpr uint32_t positionBTerminalConfiguration = 12453;
inline constexpr uint32_t positionBLogicLevel = 12454;
inline constexpr uint32_t positionIndexTerminalConfiguration = 12455;
inline constexpr uint32_t positionIndexLogicLevel = 12456;
inline constexpr uint32_t pulseWidthTerminalConfiguration = 12457;
inline constexpr uint32_t pulseWidthLogicLevel = 12458;
// One threshold for all counters of the module.
inline constexpr uint32_t sharedThreshold = 12471;
inline constexpr uint32_t excitationIdleOutputBehavior = 12472;
inline constexpr uint32_t outputStatus3Reported = 12475;
inline constexpr uint32_t outputStatus3Channels = 12476;
inline constexpr uint32_t deviceCounterTimingTypes = 12491;
inline constexpr uint32_t counterSettingsID = 12493;
inline constexpr uint32_t ciRawSampleFormat = 12494;
// Whether the arm-start trigger comes from outside the modules of the task.
inline constexpr uint32_t armStartFromBackplane = 12501;
inline constexpr uint32_t angularVelocityUnits = 12504;
inline constexpr uint32_t velocityPulsesPerRevolution = 12505;
inline constexpr uint32_t linearVelocityUnits = 12506;
inline constexpr uint32_t velocityDistancePerPulse = 12507;
inline constexpr uint32_t velocityEncoderType = 12508;
inline constexpr uint32_t velocityATerminal = 12509;
inline constexpr uint32_t velocityATerminalConfiguration = 12510;
inline constexpr uint32_t velocityALogicLevel = 12511;
inline constexpr uint32_t velocityAFilterEnable = 12512;
inline constexpr uint32_t velocityAFilterMinimumPulseWidth = 12513;
inline constexpr uint32_t velocityBTerminal = 12516;
inline constexpr uint32_t velocityBTerminalConfiguration = 12517;
inline constexpr uint32_t velocityBLogicLevel = 12518;
inline constexpr uint32_t velocityBFilterEnable = 12519;
inline constexpr uint32_t velocityBFilterMinimumPulseWidth = 12520;
inline constexpr uint32_t velocityMeasurementTime = 12523;
inline constexpr uint32_t velocityDivisor = 12524;
inline constexpr uint32_t countPauseEnable = 12525;
inline constexpr uint32_t countPauseTerminal = 12526;
inline constexpr uint32_t countPauseTerminalConfiguration = 12527;
inline constexpr uint32_t countPauseLogicLevel = 12528;
inline constexpr uint32_t countPauseFilterEnable = 12529;
inline constexpr uint32_t countPauseFilterMinimumPulseWidth = 12530;
inline constexpr uint32_t countPauseLevel = 12533;
inline constexpr uint32_t moduleTimebaseRate = 12538;
inline constexpr uint32_t moduleTimebaseSource = 12539;
// Whether a rate that the user hasn't set may be higher than a module is made for.
inline constexpr uint32_t allowDefaultSampleClockRate = 12540;
// The lines of the widest port in the task.
inline constexpr uint32_t portWidth = 12552;
// The place of the module among the task's serial modules.
inline constexpr uint32_t serialModulePosition = 12553;
// The half of the backplane that has the task's timing engine.
inline constexpr uint32_t segmentIndex = 12554;
inline constexpr uint32_t aoHasIdleOutput = 12555;
// The rate at which the user wants the module to send its samples.
inline constexpr uint32_t aiDataRate = 12567;
inline constexpr uint32_t aiStatus3Reported = 12568;
inline constexpr uint32_t aiStatus3Channels = 12569;
// Seconds. -1 is none.
inline constexpr uint32_t startTriggerFirstDuration = 12570;
// Seconds. -1 is none.
inline constexpr uint32_t startTriggerSecondDuration = 12571;
inline constexpr uint32_t startTriggerRecordCount = 12572;
// Whether every reference trigger counts, and not only the first.
inline constexpr uint32_t referenceTriggerRecordSwitch = 12573;
inline constexpr uint32_t referenceTriggerFirstDuration = 12574;
inline constexpr uint32_t referenceTriggerSecondDuration = 12575;
inline constexpr uint32_t referenceTriggerRecordCount = 12576;
// The channels that a multi-edge trigger watches. Its other lists have an entry for each of them.
inline constexpr uint32_t startTriggerMultiEdgeSources = 12577;
inline constexpr uint32_t startTriggerMultiEdgeSlopes = 12578;
inline constexpr uint32_t startTriggerMultiEdgeLevels = 12579;
inline constexpr uint32_t startTriggerMultiEdgeHystereses = 12580;
inline constexpr uint32_t startTriggerMultiEdgeCouplings = 12581;
// The channels that a multi-edge trigger watches. Its other lists have an entry for each of them.
inline constexpr uint32_t referenceTriggerMultiEdgeSources = 12582;
inline constexpr uint32_t referenceTriggerMultiEdgeSlopes = 12583;
inline constexpr uint32_t referenceTriggerMultiEdgeLevels = 12584;
inline constexpr uint32_t referenceTriggerMultiEdgeHystereses = 12585;
inline constexpr uint32_t referenceTriggerMultiEdgeCouplings = 12586;
inline constexpr uint32_t startTriggerTimestampTimescale = 12589;
inline constexpr uint32_t referenceTriggerTimestampEnable = 12590;
inline constexpr uint32_t referenceTriggerTimestamp = 12591;
inline constexpr uint32_t referenceTriggerTimestampTimescale = 12592;
inline constexpr uint32_t armStartTriggerTime = 12593;
inline constexpr uint32_t armStartTriggerTimescale = 12594;
inline constexpr uint32_t armStartTriggerTimestampEnable = 12595;
inline constexpr uint32_t armStartTriggerTimestamp = 12596;
inline constexpr uint32_t armStartTriggerTimestampTimescale = 12597;
inline constexpr uint32_t syncPulseType = 12598;
inline constexpr uint32_t syncPulseTime = 12599;
inline constexpr uint32_t syncPulseTimescale = 12600;
inline constexpr uint32_t sampleClockTimestampEnable = 12601;
inline constexpr uint32_t sampleClockTimestamp = 12602;
inline constexpr uint32_t sampleClockTimestampTimescale = 12603;
// Whether a task reports when its chassis falls out of step with the sync domain.
inline constexpr uint32_t syncUnlockBehavior = 12604;
// Whether the chassis has fallen out of step with its sync domain.
inline constexpr uint32_t inputSyncUnlocked = 12605;
// The channels whose samples are out of step. It is valid only after inputSyncUnlocked has been read.
inline constexpr uint32_t inputSyncUnlockedChannels = 12606;
inline constexpr uint32_t outputSyncUnlocked = 12607;
inline constexpr uint32_t outputSyncUnlockedChannels = 12608;
inline constexpr uint32_t deviceTimeTickNumerator = 12609;
inline constexpr uint32_t deviceTimeTickDenominator = 12610;
// Whether the task runs in a sync domain.
inline constexpr uint32_t syncDomainStarted = 12614;
inline constexpr uint32_t syncDomainName = 12615;
inline constexpr uint32_t domainTimescaleName = 12616;
inline constexpr uint32_t systemTimescaleName = 12617;
inline constexpr uint32_t startTriggerTimestampEnable = 12618;
inline constexpr uint32_t startTriggerTimestamp = 12619;
inline constexpr uint32_t controllerTransferValue = 12635;
// Keeps the task from creating a sync domain.
inline constexpr uint32_t syncDomainSuppressed = 12636;
inline constexpr uint32_t syncPulseCoordinatorSettingsID = 12638;
inline constexpr uint32_t triggerCoordinatorSettingsID = 12639;
inline constexpr uint32_t deviceAIInputTaskLimit = 12643;
inline constexpr uint32_t deviceAIOutputTaskLimit = 12644;
inline constexpr uint32_t deviceAOTimingEngineCount = 12645;
inline constexpr uint32_t deviceAOOutputTaskLimit = 12646;
inline constexpr uint32_t deviceDITimingEngineCount = 12647;
inline constexpr uint32_t deviceDOTimingEngineCount = 12648;
inline constexpr uint32_t digitalFilterEnable = 12659;
inline constexpr uint32_t digitalFilterCutoff = 12660;
inline constexpr uint32_t digitalFilterResponse = 12661;
inline constexpr uint32_t digitalFilterOrder = 12662;
// Whether the device has a module that isn't slow. A controller lets slow modules lag only beside one.
inline constexpr uint32_t hasFastModule = 12670;
// Whether any device of the task has a module that isn't slow.
inline constexpr uint32_t anyDeviceHasFastModule = 12671;
// Whether any device of the task is a controller.
inline constexpr uint32_t anyDeviceIsController = 12672;
// The time of the first sample, as the user wants it.
inline constexpr uint32_t absoluteStartTime = 12674;
// The timescale of absoluteStartTime.
inline constexpr uint32_t absoluteStartTimescale = 12675;
// The control code that asks the primitive of sampleClockTimestampSettingsID for the time.
inline constexpr uint32_t sampleClockTimestampControlCode = 12676;
// Whether another device tells the time of the sample clock.
inline constexpr uint32_t sampleClockTimestampIsExternal = 12677;
inline constexpr uint32_t sampleClockTimestampSettingsID = 12678;
inline constexpr uint32_t upperThreshold = 12684;
inline constexpr uint32_t lowerThreshold = 12685;
// Whether thresholds that don't fit each other are refused.
inline constexpr uint32_t thresholdErrorsReported = 12686;
inline constexpr uint32_t aiStatus8Reported = 12687;
inline constexpr uint32_t aiStatus8Channels = 12688;
// A setting of the module, which all its channels have to share. Their records take it as it is.
inline constexpr uint32_t aiModuleOption = 12689;
inline constexpr uint32_t aiStatus7Reported = 12690;
inline constexpr uint32_t aiStatus7Channels = 12691;
// A setting of a channel, which its record takes as it is.
inline constexpr uint32_t aiChannelOption = 12692;
// Keeps the device out of a synchronisation by time.
inline constexpr uint32_t timeSyncExcluded = 12694;
inline constexpr uint32_t deviceHasPowerOutput = 12703;
// Seconds that are added to absoluteStartTime.
inline constexpr uint32_t absoluteStartTimeOffset = 12714;
inline constexpr uint32_t frequencyFirstThreshold = 12715;
inline constexpr uint32_t frequencySecondThreshold = 12716;
inline constexpr uint32_t periodFirstThreshold = 12717;
inline constexpr uint32_t periodSecondThreshold = 12718;
inline constexpr uint32_t countInputFirstThreshold = 12719;
inline constexpr uint32_t countInputSecondThreshold = 12720;
inline constexpr uint32_t countDirectionFirstThreshold = 12721;
inline constexpr uint32_t countDirectionSecondThreshold = 12722;
inline constexpr uint32_t countResetFirstThreshold = 12723;
inline constexpr uint32_t countResetSecondThreshold = 12724;
inline constexpr uint32_t countPauseFirstThreshold = 12725;
inline constexpr uint32_t countPauseSecondThreshold = 12726;
inline constexpr uint32_t counterFilterEnable = 12727;
inline constexpr uint32_t counterFilterFrequency = 12728;
inline constexpr uint32_t counterFilterResponse = 12729;
inline constexpr uint32_t counterFilterOrder = 12730;
// The width that a counter's filter really has, in effectiveFilterWidthUnits.
inline constexpr uint32_t effectiveFilterWidth = 12731;
inline constexpr uint32_t effectiveFilterWidthUnits = 12732;
// What the task tells others that want to share its clock, as a text.
inline constexpr uint32_t multiTaskTimingCaps = 12733;
// The rate that tasks with a shared clock have agreed on.
inline constexpr uint32_t multiTaskSampleClockRate = 12734;
inline constexpr uint32_t multiTaskTimebaseRate = 12735;
inline constexpr uint32_t multiTaskTimebaseSource = 12736;
inline constexpr uint32_t powerFirstSetpoint = 12756;
inline constexpr uint32_t powerSecondSetpoint = 12757;
inline constexpr uint32_t powerOutputSetting = 12758;
// What the power output is doing, one of values::powerOutputState.
inline constexpr uint32_t powerOutputState = 12759;
inline constexpr uint32_t powerIdleOutputBehavior = 12760;
inline constexpr uint32_t powerFirstReadbackScaling = 12761;
inline constexpr uint32_t powerSecondReadbackScaling = 12762;
inline constexpr uint32_t powerSense = 12763;
inline constexpr uint32_t powerReset = 12764;
inline constexpr uint32_t aiStatus9Reported = 12765;
inline constexpr uint32_t aiStatus9Channels = 12766;
inline constexpr uint32_t aiStatus1Reported = 12767;
inline constexpr uint32_t aiStatus1Channels = 12768;
inline constexpr uint32_t powerChannelKind = 12769;
// Whether setpoints become codes by their fractional bits (0) or by gain and offset.
inline constexpr uint32_t powerSetpointCodeMode = 12770;
// Whether rawTemperature can be read.
inline constexpr uint32_t temperatureReadEnable = 12771;
// This value goes to the power output with the control code of the same number. Nobody knows its meaning.
inline constexpr uint32_t powerSetting4118 = 12772;
inline constexpr uint32_t rawTemperature = 12773;
inline constexpr uint32_t aiStatus10Reported = 12774;
inline constexpr uint32_t aiStatus10Channels = 12775;
}
