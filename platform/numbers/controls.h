// Codes of control operations: the numbered commands and questions that go to a device, or to one primitive of a task.
// Each kind of receiver has a namespace, because they use the same numbers for different things.
#pragma once

#include <cstdint>

// Operations on a device, which its driver answers. Most are only for chassis.
namespace controls::device
{
// Resets the device in one go.
inline constexpr uint32_t resetDevice = 1;
// The device is left alone between these two: around a reset, or while a network chassis is disconnected.
inline constexpr uint32_t suspendDevice = 2;
inline constexpr uint32_t resumeDevice = 3;
// Comes once, when the driver of the device starts.
inline constexpr uint32_t initializeDevice = 8;
// Sends the image of a firmware, which the device stores.
inline constexpr uint32_t downloadFlash = 10;
inline constexpr uint32_t getProductID = 11;
inline constexpr uint32_t startDevice = 16;
// Answers whether the device admits to being simulated.
inline constexpr uint32_t getSimulatedFlag = 19;
// Has the firmware updated even if its version is right.
inline constexpr uint32_t forceFirmwareUpdate = 23;
// Has the program updated that loads the firmware.
inline constexpr uint32_t forceBootstrapUpdate = 24;
// Passes a message on to a module, and answers the module's reply.
inline constexpr uint32_t sendModuleMessage = 25;
// Answers 0 when the kernel component has to look for modules.
inline constexpr uint32_t getModuleDetectionMode = 32;
// Answers whether hosts can use the chassis without reserving it.
inline constexpr uint32_t isReservationExempt = 58;
// Answers whether the chassis has to be reset before it can be used.
inline constexpr uint32_t isResetNeeded = 59;
// Answers how many endpoints there are, and the bytes of a transfer for each.
inline constexpr uint32_t getDMABufferSizes = 68;
// Tells the driver that a reset is about to come.
inline constexpr uint32_t prepareReset = 72;
// Tells where the sync cables of a module lead.
inline constexpr uint32_t setSyncConnections = 73;
// Gives the chassis free for other hosts.
inline constexpr uint32_t releaseReservation = 74;
// Answers a raw word for each temperature sensor.
inline constexpr uint32_t readTemperatures = 77;
// Tells that the chassis has fallen out of step with its sync domain.
inline constexpr uint32_t reportSyncLoss = 1300;
}

// Messages to the part of the kernel component that finds the modules of a chassis. Each chassis has a thread for that.
namespace controls::detection
{
inline constexpr uint32_t createDetectionThread = 1;
inline constexpr uint32_t destroyDetectionThread = 2;
// Suspends the thread while a runtime changes what it has on the chassis.
inline constexpr uint32_t beginRuntimeChange = 3;
// Lets the thread go on.
inline constexpr uint32_t endRuntimeChange = 4;
// Creates the thread of a network chassis.
inline constexpr uint32_t createDetectionThreadForNetwork = 5;
}

// The six commands that take a primitive up and down again. Every supervisor understands them, but gets only those that
// an expert has listed for it. docs/a-task.md has a picture of the states between them.
namespace controls::supervisor
{
// Takes the settings into the hardware: the device has them and the routes are made, but nothing moves.
inline constexpr uint32_t commit = 1;
// Makes the primitive ready to take what comes, like a FIFO that waits for samples. It comes after commit.
inline constexpr uint32_t prepareStart = 4100;
// Sets the primitive going, such as an engine that ticks or waits for its trigger. It comes after prepareStart.
inline constexpr uint32_t start = 2;
// Undoes start: the primitive does nothing more of its own accord.
inline constexpr uint32_t stop = 3;
// Undoes prepareStart: the primitive takes nothing more. It comes after stop.
inline constexpr uint32_t finishStop = 4101;
// Undoes commit: the hardware forgets the settings, and the routes are broken.
inline constexpr uint32_t uncommit = 4;
}

// Commands and questions that only one kind of primitive understands. Two kinds may give the same number different
// meanings.
namespace controls::primitive
{
// Asks a digital subsystem whether samples were lost.
inline constexpr uint32_t readInputOverflow = 256;
// Gives a running task another rate, and answers whether the timing engine has taken it.
inline constexpr uint32_t setSampleClockDivisor = 257;
// Asks a DAC which channels report condition 1. Bit n of the answer is channel n.
inline constexpr uint32_t readOutputStatus1 = 259;
// Asks a DAC which channels report condition 4. Bit n of the answer is channel n.
inline constexpr uint32_t readOutputStatus4 = 260;
// Asks a DAC which channels report condition 2. Bit n of the answer is channel n.
inline constexpr uint32_t readOutputStatus2 = 261;
inline constexpr uint32_t beginEEPROMRead = 261;
// Asks a DAC which channels report condition 3. Bit n of the answer is channel n.
inline constexpr uint32_t readOutputStatus3 = 262;
inline constexpr uint32_t beginEEPROMWrite = 262;
inline constexpr uint32_t endEEPROMAccess = 263;
// Takes an address, the count 1 and a byte.
inline constexpr uint32_t writeEEPROMByte = 264;
// Takes an address, a count and so many bytes.
inline constexpr uint32_t writeEEPROMBytes = 265;
// Takes an address and a count, and answers so many bytes.
inline constexpr uint32_t readEEPROMBytes = 266;
// Answers the whole content from address 0.
inline constexpr uint32_t readEEPROMImage = 267;
// Takes an address, the number 1 and a count, and answers so many bytes.
inline constexpr uint32_t readEEPROMRange = 268;
// Ends a series of writes, after the checksums were brought up to date.
inline constexpr uint32_t finishEEPROMWrites = 269;
// Switches lines of a port off or on at once.
inline constexpr uint32_t setTristate = 282;
inline constexpr uint32_t getEEPROMSize = 286;
// Answers whether a module does without the calibration data in the store.
inline constexpr uint32_t hasNoCalibrationCapability = 288;
// Returns at the next sample clock of a hardware-timed single-point task.
inline constexpr uint32_t waitForSampleClock = 400;
// Tells how many milliseconds waitForSampleClock may take.
inline constexpr uint32_t waitForSampleClockTimeout = 401;
// Answers the address of the object that waits for the sample clock in this process.
inline constexpr uint32_t getWaitInterface = 402;
// Reads from the data sheet in a sensor.
inline constexpr uint32_t readTEDSBytes = 410;
// Writes to the data sheet in a sensor.
inline constexpr uint32_t writeTEDSBytes = 411;
// Answers eight bytes about a channel's sensor, which only the driver understands.
inline constexpr uint32_t queryTEDS412 = 412;
// Answers eight bytes about a channel's sensor, which only the driver understands.
inline constexpr uint32_t queryTEDS413 = 413;
// Sends eight bytes for a channel's sensor, which only the driver understands.
inline constexpr uint32_t sendTEDS414 = 414;
// Answers a word about a channel's sensor, which only the driver understands.
inline constexpr uint32_t queryTEDSWord415 = 415;
// Answers the lines of a digital module that report a condition. Bit n is line n.
inline constexpr uint32_t readLineStatus = 420;
inline constexpr uint32_t readModuleStatus = 421;
// Takes a count, and the period of each line in ticks.
inline constexpr uint32_t writeLinePeriods = 422;
// Asks a front end which channels report condition 5. There is a word for each, and 0 is no.
inline constexpr uint32_t readAIStatus5 = 430;
// Asks a front end which channels report condition 11. There is a word for each, and 0 is no.
inline constexpr uint32_t readAIStatus11 = 431;
// Asks a front end which channels report condition 12. There is a word for each, and 0 is no.
inline constexpr uint32_t readAIStatus12 = 432;
// Asks a front end which channels report condition 4. There is a word for each, and 0 is no.
inline constexpr uint32_t readAIStatus4 = 433;
// Asks a front end which channels report condition 2. There is a word for each, and 0 is no.
inline constexpr uint32_t readAIStatus2 = 434;
// Asks a front end which channels report condition 3. There is a word for each, and 0 is no.
inline constexpr uint32_t readAIStatus3 = 435;
// Asks a front end which channels report condition 7. There is a word for each, and 0 is no.
inline constexpr uint32_t readAIStatus7 = 439;
// Asks a front end which channels report condition 8. There is a word for each, and 0 is no.
inline constexpr uint32_t readAIStatus8 = 440;
// Answers the number and the kind of the engine that a subsystem has got.
inline constexpr uint32_t getTimingEngine = 440;
// Asks a front end which channels report condition 6. There is a word for each, and 0 is no.
inline constexpr uint32_t readAIStatus6 = 441;
// Asks a front end which channels report condition 9. There is a word for each, and 0 is no.
inline constexpr uint32_t readAIStatus9 = 442;
// Asks a front end which channels report condition 1. There is a word for each, and 0 is no.
inline constexpr uint32_t readAIStatus1 = 443;
// Asks a front end which channels report condition 10. There is a word for each, and 0 is no.
inline constexpr uint32_t readAIStatus10 = 444;
// Answers the number of the line that a sync-pulse generator has got.
inline constexpr uint32_t getSyncPulseLine = 450;
// Puts the first values on the outputs without bringing up the FIFOs of their modules.
inline constexpr uint32_t primeOutputsDirectly = 460;
// Puts the first values on the outputs when the task is committed.
inline constexpr uint32_t primeOutputs = 461;
// Puts the first values on the outputs of serial modules when the task starts.
inline constexpr uint32_t primeOutputsAtStart = 462;
// Ends the commit of a digital port.
inline constexpr uint32_t finishPortCommit = 463;
inline constexpr uint32_t resetWatchdogTimer = 470;
// Has the outputs obey their tasks again after the watchdog has expired.
inline constexpr uint32_t clearWatchdogExpiration = 471;
inline constexpr uint32_t readWatchdogExpired = 472;
// Tells the watchdog of a task that it should watch over.
inline constexpr uint32_t joinWatchdog = 473;
// Tells the watchdog that the task has given up its outputs.
inline constexpr uint32_t leaveWatchdog = 474;
// Comes before the short tasks that write the states for an expired watchdog.
inline constexpr uint32_t beginOutputStates = 475;
// Comes after the short tasks that write the states for an expired watchdog.
inline constexpr uint32_t endOutputStates = 476;
// Gathers the messages to a module from here on, so that they are sent together.
inline constexpr uint32_t beginBatch = 490;
// Sends the messages that were gathered.
inline constexpr uint32_t endBatch = 491;
// Takes the address of a word, a count and so many words.
inline constexpr uint32_t writeDataMemory = 703;
inline constexpr uint32_t stopActionBit = 723;
inline constexpr uint32_t startActionBit = 724;
inline constexpr uint32_t updateActionBit = 726;
inline constexpr uint32_t updateActionBitTimed = 727;
// Asks a timestamp for the number in the name of its terminal.
inline constexpr uint32_t getDestinationIndex = 1100;
// Answers when an event came, twice: in ticks of the chassis's clock, and in nanoseconds since 1970 for a chassis that
// is out of step with its sync domain.
inline constexpr uint32_t readTimestampCounters = 1101;
// Answers when the event came whose time a primitive keeps.
inline constexpr uint32_t getEventTime = 1102;
// Answers the time that stands in the primitive's record, in place of that of an event.
inline constexpr uint32_t getSettingsTime = 1103;
// Asks a time trigger for the number in the name of its terminal.
inline constexpr uint32_t getSourceIndex = 1200;
// Tells a time trigger at which ticks of the chassis's clock it has to come.
inline constexpr uint32_t sendTickTargets = 1400;
// Answers the raw word of a module's temperature sensor.
inline constexpr uint32_t readTemperatureWord = 1500;
// Takes a slot, and answers the constants that its module has stored for itself.
inline constexpr uint32_t getSelfCalibrationConstants = 4105;
// Comes before the timing of an input starts, so that no sample is missed.
inline constexpr uint32_t armAISubsystem = 4106;
inline constexpr uint32_t writePowerFirstSetpoint = 4112;
inline constexpr uint32_t writePowerSecondSetpoint = 4113;
inline constexpr uint32_t writePowerOutputSetting = 4114;
inline constexpr uint32_t readPowerStatus = 4115;
inline constexpr uint32_t writePowerSense = 4116;
inline constexpr uint32_t writePowerSetpointCodeMode = 4117;
// Nobody knows what this sets on a power output.
inline constexpr uint32_t writePowerSetting4118 = 4118;
// Takes pairs of a terminal and a filter, which are connected.
inline constexpr uint32_t setFilterTerminals = 0x73746348;
}

// Steps of a supervisor's life beside the six commands. Its state tracker is told of each.
namespace controls::transition
{
// The supervisor has got its record.
inline constexpr uint32_t initialize = 4096;
// The supervisor can reach the other primitives of its runtime.
inline constexpr uint32_t bind = 4097;
// The supervisor claims what it needs of the hardware.
inline constexpr uint32_t reserve = 4098;
// The supervisor prepares itself for the commands.
inline constexpr uint32_t configure = 4099;
inline constexpr uint32_t unconfigure = 4102;
inline constexpr uint32_t unreserve = 4103;
inline constexpr uint32_t unbind = 4104;
// Undoes the commands that still stand, after a failure.
inline constexpr uint32_t reset = 4105;
}
