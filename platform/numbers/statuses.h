// The codes that an operation can leave in its status, in rising order. Errors are negative, warnings positive. Most
// comments tell what went wrong; where the name tells that already, there is none. Codes whose names begin with
// "analysis" come from signal analysis.
#pragma once

#include <cstdint>

namespace statuses
{
// The sync-domain service refuses a domain with this. Users get syncDomainRefusedA in its place.
inline constexpr int32_t serviceRefusedDomainA = -1074100996;
// The sync-domain service refuses a domain with this. Users get syncDomainRefusedB in its place.
inline constexpr int32_t serviceRefusedDomainB = -1074100995;
// The sync-domain service refuses a domain with this. Users get syncDomainRefusedC in its place.
inline constexpr int32_t serviceRefusedDomainC = -1074100993;
// The caller's text buffer can't hold the device's name.
inline constexpr int32_t nameBufferTooSmall = -229862;
// No routing session has this handle.
inline constexpr int32_t unknownSession = -229852;
// The routing session has no route of this index.
inline constexpr int32_t unknownRoute = -229851;
// Each line of a digital channel has its own tristate attribute, so the channel as a whole has none.
inline constexpr int32_t attributeLivesOnLines = -229651;
inline constexpr int32_t calibrationSessionOpen = -224628;
// The routes of a session can't change while they are in the hardware.
inline constexpr int32_t sessionCommitted = -224626;
// A routing session was compiled without any route.
inline constexpr int32_t noRoutesInSession = -224623;
// The type of the channel is neither digital input nor digital output.
inline constexpr int32_t unknownDigitalChannelType = -223752;
// The product has no entry of that name or code, such as a firmware image.
inline constexpr int32_t capabilityEntryNotFound = -223749;
// The library doesn't know the product.
inline constexpr int32_t productNotFound = -223747;
// The product's tables have no code for this value.
inline constexpr int32_t valueNotInTable = -223744;
// A module can't reach the rate of its task.
inline constexpr int32_t moduleSlowerThanTask = -213709;
// The rates of the task and its modules found no agreement within the passes that are allowed.
inline constexpr int32_t noCommonRate = -213708;
// A value was read that nobody has set.
inline constexpr int32_t optionalValueUnset = -213706;
// The task can't share a clock with others, because its user has set the timebase divisor.
inline constexpr int32_t multiTaskDivisorSet = -209886;
// The task can't share a clock with others, because its clock source or timing type fixes the clock.
inline constexpr int32_t multiTaskClockFixed = -209885;
// The task can't share a clock with others, because it is kept in step with another chassis already.
inline constexpr int32_t multiTaskNeedsNoSyncRole = -209882;
// The module can't scan these channels together.
inline constexpr int32_t scanListNotPossible = -209866;
// The delay doesn't fit the delay counter of the chassis.
inline constexpr int32_t delayTooLongForChassis = -209864;
// The sync-domain service refused the domain with serviceRefusedDomainA.
inline constexpr int32_t syncDomainRefusedA = -209861;
// The sync-domain service refused the domain with serviceRefusedDomainC.
inline constexpr int32_t syncDomainRefusedC = -209860;
// The sync-domain service refused the domain with serviceRefusedDomainB.
inline constexpr int32_t syncDomainRefusedB = -209859;
// The catalogue marks the product as one that isn't supported.
inline constexpr int32_t productUnsupported = -209852;
// The task would arm later than it starts.
inline constexpr int32_t armStartAfterStart = -209849;
// A time can't be converted to another timescale.
inline constexpr int32_t timeConversionFailed = -209848;
// A duration of a trigger is negative, and isn't the -1 that stands for none.
inline constexpr int32_t invalidDuration = -209847;
// The timebase that was chosen doesn't go with the mix of modules in the task.
inline constexpr int32_t timebaseNotForTheseModules = -209845;
// The event whose time is asked for hasn't happened yet.
inline constexpr int32_t timestampNotYetValid = -209844;
// The chassis can't start anything at a given time.
inline constexpr int32_t timeTriggerNotSupported = -209843;
inline constexpr int32_t timestampNotEnabled = -209842;
// The start comes too soon after the sync pulse for the modules to be ready.
inline constexpr int32_t startTimeTooCloseToSyncPulse = -209841;
// The time at which the trigger should come is already over.
inline constexpr int32_t triggerTimePast = -209840;
inline constexpr int32_t syncLostWhileWaiting = -209838;
// The start trigger and the sync pulse are given in different timescales.
inline constexpr int32_t timescalesDiffer = -209837;
inline constexpr int32_t syncServiceFailed = -209836;
// An analog multi-edge trigger needs modules of one model.
inline constexpr int32_t triggerNeedsSameModuleModel = -209831;
// The modules of the task don't allow this transfer condition.
inline constexpr int32_t transferConditionNotAllowed = -209830;
// Input samples were lost while the timer of a module paced them.
inline constexpr int32_t timerOverflow = -209829;
// All sources of a multi-edge trigger have to be on one device.
inline constexpr int32_t multiEdgeSourcesOnTwoDevices = -209828;
// A module's timer serves either the start or the reference trigger, and both need it.
inline constexpr int32_t twoTriggersWithTimer = -209827;
// A multi-edge trigger needs as many levels, slopes and couplings as sources.
inline constexpr int32_t multiEdgeListLengthsDiffer = -209826;
// All outputs of a module have to expire to a voltage, or all to a current.
inline constexpr int32_t expirationTypesDiffer = -209817;
// Some channels of the module have an expiration state, but this one has none.
inline constexpr int32_t expirationStateMissing = -209813;
// The counters of the module share one threshold, and its channels ask for different ones.
inline constexpr int32_t sharedThresholdsDiffer = -209807;
// Two channels use one terminal of a counter module, and ask for different filters.
inline constexpr int32_t terminalFilterDiffers = -201510;
// Two channels use one terminal of a counter module, and ask for different logic levels.
inline constexpr int32_t terminalLogicLevelDiffers = -201509;
// Two channels use one terminal of a counter module, and ask for different terminal configurations.
inline constexpr int32_t terminalConfigurationDiffers = -201508;
// AC coupling is possible only with a current excitation.
inline constexpr int32_t acNeedsCurrentExcitation = -201498;
// A calibration got another number of measured values than of reference values.
inline constexpr int32_t calibrationCountsDiffer = -201485;
// No device of the task can make a sync pulse.
inline constexpr int32_t noSyncPulseSource = -201484;
// The first chassis has no module with a sync cable for signals.
inline constexpr int32_t noSyncCapableModule = -201483;
// Two channels use one terminal of a counter module, and ask for different thresholds or edges.
inline constexpr int32_t terminalThresholdOrEdgeDiffers = -201467;
// The caller has cancelled the search for sync cables.
inline constexpr int32_t configurationCancelled = -201452;
// The name of a port or a connection can't be read.
inline constexpr int32_t malformedPortName = -201449;
// One task can't have channels with samples of 8 bytes beside narrower ones.
inline constexpr int32_t mixedSampleSizes = -201444;
// Delta-sigma modules can't delay their start when their clock comes from outside.
inline constexpr int32_t delayWithExternalClockDeltaSigma = -201429;
// The product is disabled, and no driver parameter releases it.
inline constexpr int32_t productDisabled = -201427;
// The delays that the modules need don't fit the delay counter of the chassis.
inline constexpr int32_t moduleDelaysTooLong = -201424;
// The connection wasn't there again after a reset.
inline constexpr int32_t reconnectionFailed = -201423;
// The accessory on the module doesn't allow this setting.
inline constexpr int32_t notAllowedWithAccessory = -201421;
// One task can't have digital ports of different kinds.
inline constexpr int32_t portKindsDiffer = -201399;
// The value lies outside the range of the channel's scale, which the description names.
inline constexpr int32_t valueOutOfScaledRange = -201398;
// A network chassis may answer this when it is connected, and that counts as success.
inline constexpr int32_t connectAnswerIgnored = -201389;
// This host hasn't reserved the chassis.
inline constexpr int32_t chassisNotReserved = -201388;
// Nobody knows the pins of what is connected to the module.
inline constexpr int32_t noConnectorRecord = -201380;
// The channels that the description names couldn't be nulled.
inline constexpr int32_t channelsFailedNulling = -201372;
// A channel got some of its calibration points, but not all.
inline constexpr int32_t calibrationPointsMissing = -201368;
// The memory of the device can't hold the output of so many channels.
inline constexpr int32_t tooManyChannelsForOnboardMemory = -201365;
// The library doesn't know the accessory on the module.
inline constexpr int32_t unknownAccessory = -201342;
// Records need a start trigger and a finite task.
inline constexpr int32_t startTriggerRecordConflict = -201320;
// Two settings don't go together. The description names both.
inline constexpr int32_t conflictingSettings = -201298;
// Size and number of transfer requests can be set only for chassis on USB.
inline constexpr int32_t requestSettingOnlyOnUsb = -201262;
// The connection to the device was lost.
inline constexpr int32_t connectionLost201250 = -201250;
// The store didn't save the reservation at the first try, which is repeated once.
inline constexpr int32_t reservationNotSaved = -201232;
// A timing attribute was asked for with the name of a channel.
inline constexpr int32_t timingAttributeHasNoChannel = -201207;
// The list of channels that report a condition is valid only after the flag that some do has been read.
inline constexpr int32_t statusListReadFirst = -201194;
// The chassis has dropped its reservation. The operation is repeated after a new one.
inline constexpr int32_t reservationLost = -201190;
// A cold-junction channel serves thermocouples, and another kind of channel asks for it.
inline constexpr int32_t coldJunctionChannelConflict = -201187;
inline constexpr int32_t zeroExcitation = -201182;
// DC coupling is impossible with a current excitation.
inline constexpr int32_t dcWithCurrentExcitation = -201172;
// The port can't be mapped into memory.
inline constexpr int32_t memoryMapNotSupported = -201130;
// A bridge can't be measured without excitation.
inline constexpr int32_t bridgeNeedsExcitation = -201127;
// Only the modules of the chassis have this timing attribute, so one of them has to be named.
inline constexpr int32_t onlyModulesHaveAttribute = -201126;
// The coupling and the input source of the channel contradict each other.
inline constexpr int32_t couplingContradictsInputSource = -201125;
// The source of an analog reference trigger has to be the only channel of its task.
inline constexpr int32_t referenceSourceNotOnlyChannel = -201123;
// Change detection goes neither with a source of the sample clock, nor with programmed I/O on a controller.
inline constexpr int32_t changeDetectionConflict = -201122;
// The channels of all devices have to agree in this attribute.
inline constexpr int32_t taskChannelsDiffer = -201117;
// The slot of the module can't be clocked.
inline constexpr int32_t slotWithoutHardwareTiming = -201107;
// The slot of the module has no way to the counters of the chassis.
inline constexpr int32_t slotWithoutCounters = -201106;
// A module can watch for one analog condition, and two of its triggers ask for different ones.
inline constexpr int32_t analogTriggersConflict = -201104;
// The source of an analog pause trigger has to be the only channel of its task.
inline constexpr int32_t pauseSourceNotOnlyChannel = -201103;
// The source of an analog start trigger has to be the first channel of its task.
inline constexpr int32_t startSourceNotFirstChannel = -201102;
// The timebase divisor was set, but the sample clock comes from outside.
inline constexpr int32_t divisorWithExternalClock = -201100;
// The chassis sets the timing of its modules, and the user has set a timing attribute on a module.
inline constexpr int32_t moduleTimingAttributeSet = -201099;
// The channels of one module have to agree in their auto-zero mode.
inline constexpr int32_t autoZeroModesDiffer = -201098;
// Nobody has given the rate of the sample clock's timebase.
inline constexpr int32_t timebaseRateMissing = -201096;
// A module refused the rate that its chassis gave it.
inline constexpr int32_t moduleRefusesRate = -201093;
// A sync pulse that comes from a terminal can't be exported.
inline constexpr int32_t exportOfExternalSyncPulse = -201092;
// The modules of the task can't all use this timebase rate.
inline constexpr int32_t timebaseRateNotPossible = -201089;
// The modules of the task can't all use this timebase source, or it is unknown.
inline constexpr int32_t timebaseSourceNotPossible = -201088;
// The sample clock needs a rate. Of several chassis, each with delta-sigma modules does, so one that was set on another
// chassis alone doesn't count.
inline constexpr int32_t sampleClockRateMissing = -201087;
// A port of the task can't be clocked.
inline constexpr int32_t portWithoutHardwareTiming = -201062;
// A clocked task can't move its samples by programmed I/O.
inline constexpr int32_t programmedIOWhenClocked = -201026;
// A clocked task needs a buffer, and its size was set to 0.
inline constexpr int32_t clockedWithoutBuffer = -201025;
// The line can't detect changes.
inline constexpr int32_t lineWithoutChangeDetection = -201020;
// The sample clock can't have another rate than the timebase that is used as it is.
inline constexpr int32_t sampleClockRateDiffersFromTimebase = -201002;
// The device can't do hardware-timed single point.
inline constexpr int32_t singlePointNotSupported = -200998;
// Hardware-timed single point needs a clock, but the task is on demand.
inline constexpr int32_t singlePointOnDemand = -200997;
// Change detection can hand over single points only by programmed I/O.
inline constexpr int32_t singlePointNeedsOtherMechanism = -200996;
// The timing of the task doesn't have the signal that should be exported.
inline constexpr int32_t signalNotAllowed = -200987;
inline constexpr int32_t runtimeNotAvailable = -200983;
// The state can be read only while the task holds the hardware.
inline constexpr int32_t notReadableNow = -200973;
// A new value can't be sent, because the task doesn't hold the hardware.
inline constexpr int32_t commitWithoutHardware = -200971;
// The operation failed a second time after the chassis was reserved anew.
inline constexpr int32_t resendFailed = -200961;
// A task without a buffer can't sleep while it waits.
inline constexpr int32_t sleepNotAllowed = -200924;
// The timing of the task leaves no choice of wait mode.
inline constexpr int32_t waitModeNotAllowed = -200923;
// The size of the buffer has to be a multiple of the block size.
inline constexpr int32_t bufferNotMultipleOfBlock = -200877;
// The converter can't put out the requested range.
inline constexpr int32_t outsideDacRange = -200873;
// The converter can't put out the requested range, but an external offset might help.
inline constexpr int32_t outsideDacRangeOffsetPossible = -200872;
// The converter can't put out the requested range, even with the offset that was chosen.
inline constexpr int32_t outsideDacRangeWithOffset = -200871;
// The offset doesn't fit the requested range.
inline constexpr int32_t offsetDoesNotFit = -200870;
// The offset doesn't fit the requested range, but an external reference might help.
inline constexpr int32_t offsetDoesNotFitReferencePossible = -200869;
// The requested range goes beyond the reference.
inline constexpr int32_t outsideReference = -200868;
// The requested range goes beyond the reference, but an external offset might help.
inline constexpr int32_t outsideReferenceOffsetPossible = -200867;
// The requested range goes beyond the reference, even with the offset that was chosen.
inline constexpr int32_t outsideReferenceWithOffset = -200866;
// Modules that need a sync pulse can't do hardware-timed single point.
inline constexpr int32_t syncPulseWithSinglePoint = -200863;
// A block size was set for a task without a buffer.
inline constexpr int32_t blockSizeWithoutBuffer = -200848;
// A counter task that uses programmed I/O can't have a buffer.
inline constexpr int32_t bufferWithProgrammedIO = -200847;
// The flag dioChannelFlag of a buffered digital channel must not be 0.
inline constexpr int32_t channelFlagConflictsWithBuffer = -200839;
// The output controller can be asked for separately only in an on-demand task.
inline constexpr int32_t controllerOptionNeedsOnDemand = -200831;
// Programmed I/O can't fill the memory of the device for repeated output.
inline constexpr int32_t onboardMemoryWithProgrammedIO = -200819;
inline constexpr int32_t narrowToWideFailed = -200811;
inline constexpr int32_t wideToNarrowFailed = -200810;
// A digital trigger needs a source.
inline constexpr int32_t triggerSourceEmpty = -200797;
inline constexpr int32_t filterWithoutPulseWidth = -200771;
// Analog output by hardware-timed single point needs programmed I/O.
inline constexpr int32_t singlePointNeedsProgrammedIO = -200769;
// Analog output on demand needs programmed I/O.
inline constexpr int32_t onDemandNeedsProgrammedIO = -200768;
// The samples can cross this bus only in bulk, not by programmed I/O.
inline constexpr int32_t programmedIOForBulkTransfer = -200767;
// A change-detection task names no line whose edges it should detect.
inline constexpr int32_t noChangeDetectionLines = -200751;
// The source and the rate of the delta-sigma timebase contradict each other.
inline constexpr int32_t dsaTimebaseMismatch = -200744;
// Nobody has given the rate of the delta-sigma timebase.
inline constexpr int32_t dsaTimebaseRateMissing = -200735;
// A read or write didn't move all the samples that were asked for.
inline constexpr int32_t sampleMissing = -200697;
// This wait mode is only for tasks without a buffer.
inline constexpr int32_t waitModeNeedsNoBuffer = -200691;
// Hardware-timed single point can't have a buffer.
inline constexpr int32_t bufferWithSinglePoint = -200690;
inline constexpr int32_t watchdogTimeoutOutOfRange = -200668;
inline constexpr int32_t watchdogNotSupported = -200662;
// Output from the device's own memory alone repeats by nature, so regeneration can't be forbidden.
inline constexpr int32_t onboardMemoryNeedsRegeneration = -200656;
// The name belongs to no channel of the device.
inline constexpr int32_t channelNotOnDevice = -200648;
inline constexpr int32_t lineCannotInput = -200647;
inline constexpr int32_t tooManyPosttriggerSamples = -200575;
// The channels of one module need different input sources, and it has only one.
inline constexpr int32_t inputSourcesDiffer = -200573;
// The module can't put out the level that was chosen for an expired watchdog.
inline constexpr int32_t expirationLevelOutOfRange = -200561;
inline constexpr int32_t attributeReadOnly = -200557;
// The value can be read only while the task holds the hardware.
inline constexpr int32_t taskNotInHardware = -200556;
// An external adjustment gave a constant outside its limits.
inline constexpr int32_t externalCalibrationOutOfRange = -200546;
// A self-calibration gave a constant outside its limits.
inline constexpr int32_t selfCalibrationOutOfRange = -200545;
inline constexpr int32_t noExternalCalibrationTemperature = -200544;
inline constexpr int32_t noExternalCalibrationDate = -200543;
inline constexpr int32_t noSelfCalibrationTemperature = -200542;
inline constexpr int32_t noSelfCalibrationDate = -200541;
// An external reference or offset was chosen without telling its value.
inline constexpr int32_t externalSourceNeedsValue = -200540;
// The value is within the channel's scaled range, but beyond what the hardware can. The description names the scale.
inline constexpr int32_t scaledValueOutOfRangeNamedScale = -200537;
// The value is within the channel's scaled range, but below what the hardware can.
inline constexpr int32_t scaledValueBelowHardwareRange = -200536;
// The value is within the channel's scaled range, but above what the hardware can.
inline constexpr int32_t scaledValueAboveHardwareRange = -200535;
inline constexpr int32_t updateRateTooHigh = -200490;
// A multi-edge trigger names a channel twice.
inline constexpr int32_t triggerChannelTwice = -200489;
inline constexpr int32_t channelNotInTask = -200486;
// The channel exists, but on no device of the task.
inline constexpr int32_t channelOnNoTaskDevice = -200482;
// The constants of the module can be read only while the task holds the hardware.
inline constexpr int32_t constantsNotReadableNow = -200479;
inline constexpr int32_t emptyScanList = -200478;
// The task can serve this request only while it runs.
inline constexpr int32_t notAvailableWhileStopped = -200475;
inline constexpr int32_t noSuchCounter = -200461;
// The size or number of input requests was set for a task without a buffer.
inline constexpr int32_t inputRequestSettingWithoutBuffer = -200455;
// The size or number of output requests was set for a task without a buffer.
inline constexpr int32_t outputRequestSettingWithoutBuffer = -200454;
inline constexpr int32_t invalidTimeout = -200453;
// The device doesn't have this attribute, or not with the present settings.
inline constexpr int32_t attributeNotSupported = -200452;
// The product has no calibration of this kind.
inline constexpr int32_t calibrationNotSupported = -200445;
inline constexpr int32_t calibrationChannelOutOfRange = -200444;
// The start delay contradicts another setting, such as an external clock.
inline constexpr int32_t startDelayConflict = -200436;
// The module has no current outputs that could expire to a current.
inline constexpr int32_t expirationTypeNotSupported = -200432;
// The delta-sigma modules can't use this timebase source.
inline constexpr int32_t dsaTimebaseSourceNotPossible = -200415;
// The modules need another source of the sample clock.
inline constexpr int32_t sampleClockSourceNotPossible = -200414;
// A terminal would get two signals, or its own signal back.
inline constexpr int32_t routeConflict = -200375;
// Two channels of an analog output task use one physical channel.
inline constexpr int32_t aoChannelUsedTwice = -200371;
// Input samples were lost, because nobody fetched them in time.
inline constexpr int32_t inputOverflow = -200361;
// Only a finite task can have a reference trigger or pretrigger samples.
inline constexpr int32_t referenceTriggerNeedsFinite = -200358;
// The limits of the channel are the same value once they are scaled.
inline constexpr int32_t scaledRangeCollapsed = -200357;
inline constexpr int32_t bufferLargerThanOnboardMemory = -200341;
inline constexpr int32_t convertDelayTooLong = -200337;
inline constexpr int32_t convertDelayTooShort = -200336;
inline constexpr int32_t convertRateOutOfRange = -200335;
inline constexpr int32_t startDelayTooLong = -200334;
inline constexpr int32_t startDelayTooShort = -200333;
inline constexpr int32_t sampleClockRateTooHigh = -200332;
// The product's data is too short to be valid. A runtime that doesn't start reports this too.
inline constexpr int32_t capabilityBlobTooShort = -200324;
// The source and the rate of the timebase contradict each other.
inline constexpr int32_t timebaseMismatch = -200308;
// The device can't count so many samples.
inline constexpr int32_t tooManySamples = -200306;
// The task is clocked, but has no source for its sample clock.
inline constexpr int32_t sampleClockSourceUnresolved = -200303;
// The output buffer holds less than the device asks for at a time.
inline constexpr int32_t bufferBelowTransferThreshold = -200294;
// No module of the task can watch the source of the trigger.
inline constexpr int32_t triggerSourceNotServed = -200265;
// An on-demand task can't have triggers.
inline constexpr int32_t triggerNeedsSampleClock = -200262;
// A request count for analog input was set without a buffer size.
inline constexpr int32_t requestCountWithoutBuffer = -200260;
// Channels that share one excitation ask for different ones.
inline constexpr int32_t excitationsDiffer = -200257;
// An arm-start trigger can come only from a PFI terminal.
inline constexpr int32_t armStartSourceNotPfi = -200254;
inline constexpr int32_t deviceNotFound = -200220;
// The transfer mechanism doesn't go with the timing or the buffer of the task.
inline constexpr int32_t onDemandNeedsNoBufferTransfer = -200218;
// A buffer size was set for an on-demand task.
inline constexpr int32_t bufferOnDemand = -200217;
// The buffer size doesn't go with the transfer mechanism.
inline constexpr int32_t bufferConflictsWithMechanism = -200216;
// Only one of buffer size and request count can be set for analog input.
inline constexpr int32_t bufferWithRequestCount = -200215;
// No module of the task can make an analog trigger.
inline constexpr int32_t analogTriggerNotAvailable = -200214;
// The task should take fewer samples than it needs before and after the reference trigger.
inline constexpr int32_t fewerSamplesThanPretrigger = -200213;
// The device's driver was asked about an attribute or channel that it doesn't know.
inline constexpr int32_t deviceAttributeNotAnswered = -200197;
inline constexpr int32_t physicalChannelNotFound = -200170;
// A constant, or a response that was fitted, lies outside its limits.
inline constexpr int32_t calibrationConstantOutOfRange = -200157;
inline constexpr int32_t calibrationReferenceOutOfRange = -200153;
// The EEPROM of the module is missing, unreadable or without an area for calibration.
inline constexpr int32_t eepromUnreadable = -200152;
// The start delay can't be converted while the rate of the timebase is unknown.
inline constexpr int32_t delayNeedsTimebaseRate = -200149;
// The divisor can't be computed while the rate of the timebase is unknown.
inline constexpr int32_t divisorNeedsTimebaseRate = -200132;
// An EEPROM holds only temperatures from -128 to 127 degrees.
inline constexpr int32_t calibrationTemperatureOutOfRange = -200113;
// The token isn't that of the open calibration session.
inline constexpr int32_t wrongCalibrationSession = -200112;
inline constexpr int32_t wrongPassword = -200110;
// A calibration password has at most 4 characters.
inline constexpr int32_t passwordTooLong = -200109;
// All channels of the task have to agree in this attribute.
inline constexpr int32_t channelsDiffer = -200106;
// Each channel has this attribute, and none was named.
inline constexpr int32_t channelNameNeeded = -200099;
// The task has no stream in this direction.
inline constexpr int32_t noReaderOrWriter = -200092;
inline constexpr int32_t noChannels = -200087;
inline constexpr int32_t minimumNotBelowMaximum = -200082;
// The value lies outside the range, or isn't among the allowed ones. The description tells what is allowed.
inline constexpr int32_t valueOutOfRange = -200077;
// Two channels of the task use one physical channel.
inline constexpr int32_t physicalChannelUsedTwice = -200072;
inline constexpr int32_t channelNameMalformed = -200050;
inline constexpr int32_t terminalNameMalformed = -200040;
// The EEPROM of the module names another product than the store does.
inline constexpr int32_t moduleIdentityMismatch = -200020;
// Another channel of the task has the line already.
inline constexpr int32_t lineCreationRefused = -200014;
inline constexpr int32_t lineCannotOutput = -200012;
inline constexpr int32_t channelNamedTwice = -200003;
// An object or attribute is missing, or isn't of the class that was asked for.
inline constexpr int32_t wrongInterface = -89000;
// A runtime can't start its primitives.
inline constexpr int32_t runtimeStartRefused = -88708;
// The supervisor has no connection to its kernel driver.
inline constexpr int32_t notBound = -88702;
// The runtime has no primitive of this ID.
inline constexpr int32_t unknownPrimitive = -88700;
// A class was to be created that only others derive from.
inline constexpr int32_t abstractClass = -88306;
// No class is registered under this name.
inline constexpr int32_t unknownClass = -88305;
// The sync-domain service is busy, and asks for another try.
inline constexpr int32_t syncServiceBusy = -52031;
// Nobody can convert between these two timescales.
inline constexpr int32_t noTimeCorrelation = -52020;
inline constexpr int32_t destinationTooSmall = -52019;
// A text has 2^31 characters or more.
inline constexpr int32_t textTooLong = -52005;
// The tasks that should share a clock can't do the same timing.
inline constexpr int32_t timingCapsDiffer = -52003;
// Different layers report a lost connection with different codes: this one, 50802, 50405 and 201250.
inline constexpr int32_t connectionLost50803 = -50803;
inline constexpr int32_t connectionLost50802 = -50802;
inline constexpr int32_t connectionLost50405 = -50405;
// The configuration store has no such device or property.
inline constexpr int32_t storeEntryNotFound = -50401;
inline constexpr int32_t storeReadFailed = -50400;
inline constexpr int32_t outOfMemory = -50352;
// The store has no data of this kind for the device.
inline constexpr int32_t capabilityDataMissing = -50303;
// The operation or control code isn't supported, or not with the present settings.
inline constexpr int32_t notSupported = -50256;
// The caller wants a version older than the oldest one that the library is still compatible with.
inline constexpr int32_t installedVersionTooNew = -50253;
// The caller wants a newer version than the one installed.
inline constexpr int32_t installedVersionTooOld = -50252;
inline constexpr int32_t installPathUnreadable = -50204;
// The driver parameters or the node of a device can't be read.
inline constexpr int32_t systemEntryNotFound = -50202;
// A count, sum or time doesn't fit its type.
inline constexpr int32_t numberTooLarge = -50175;
// Something happened that can't happen unless the caller or the system has a bug.
inline constexpr int32_t internalFault = -50150;
// The stopwatch isn't running, or the device tree node has no such property.
inline constexpr int32_t notStarted = -50104;
// Somebody else holds the device or resource.
inline constexpr int32_t deviceTaken = -50103;
inline constexpr int32_t eepromAddressOutOfRange = -50013;
// The address lies beyond the copy of an EEPROM that was read before.
inline constexpr int32_t imageAddressOutOfRange = -50010;
// A stopwatch was started twice, or the thread can't sleep now.
inline constexpr int32_t stopwatchMisused = -50006;
// An object is missing that the operation needs.
inline constexpr int32_t missingObject = -50004;
// The operation doesn't know this value of an enumeration, or this index.
inline constexpr int32_t unknownValue = -50003;
// The newest version that the caller wants is older than the oldest.
inline constexpr int32_t versionRangeInverted = -50000;
// A transform got a plan for another length, or there is no lock for its plans.
inline constexpr int32_t analysisNotPossible = -20999;
inline constexpr int32_t analysisOptionNotAllowed = -20061;
inline constexpr int32_t analysisIntervalNotPositive = -20016;
inline constexpr int32_t analysisTooFewSamples = -20007;
inline constexpr int32_t analysisCountNegative = -20004;
inline constexpr int32_t analysisCountTooSmall = -20003;
inline constexpr int32_t analysisOutOfMemory = -20001;
// A complex transform got a plan for another length.
inline constexpr int32_t complexPlanLengthMismatch = -1;
// The device tree has no such node. This is the first of the warnings.
inline constexpr int32_t deviceTreeNodeNotFound = 50002;
inline constexpr int32_t counterWentBackwards = 50202;
// The block for the answer was too small, so only its start has arrived.
inline constexpr int32_t replyTooSmall = 50650;
// The value lies beyond the end of the data, and reads as 0.
inline constexpr int32_t endOfBlock = 88800;
// The text was cut to the 4 characters that an EEPROM holds.
inline constexpr int32_t calibrationTextCut = 200013;
// The sample clock is faster than asked for, because its divisor has reached its maximum.
inline constexpr int32_t timebaseDivisorClamped = 200017;
// The convert clock is faster than asked for, because its divisor has reached its maximum.
inline constexpr int32_t convertDivisorClamped = 200018;
// The sample clock has the lowest rate that is possible, which is higher than asked for.
inline constexpr int32_t sampleClockRateRaised = 200027;
// The rate of a digital task is higher than the product or a module is made for.
inline constexpr int32_t rateAboveModuleLimit = 200036;
// The rate of an analog output task is higher than a module is made for.
inline constexpr int32_t rateAboveModuleMaximum = 200040;
// An area of the EEPROM that has a checksum of 8 bits is damaged.
inline constexpr int32_t checksumMismatch1 = 200046;
// An area of the EEPROM that has a checksum of 16 bits is damaged.
inline constexpr int32_t checksumMismatch2 = 200047;
// The rate is higher than the module reaches when it converts each channel once.
inline constexpr int32_t rateAboveSingleConvertRate = 200053;
// No channel of the module has a state for an expired watchdog.
inline constexpr int32_t noExpirationForModule = 200079;
// The next sample clock came before the caller waited for it. An error tells the same by these bits.
inline constexpr int32_t sampleClockLate = 209792;
// The timestamp was taken while the chassis wasn't in step with its sync domain.
inline constexpr int32_t timestampNotSynchronized = 209804;
// The task takes timestamps of its sample clock.
inline constexpr int32_t sampleClockTimestampsEnabled = 209805;
}
