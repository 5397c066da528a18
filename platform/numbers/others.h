// The remaining numbers that the framework and the devices give a meaning, one namespace for each kind.
#pragma once

#include <cstdint>

// The kinds of items in the description of a status. The framework makes the text of an error from them.
namespace reportItem
{
inline constexpr uint32_t channelName = 0;
inline constexpr uint32_t deviceGUID = 1;
// The channel of one of several entries, each of which begins with entryHeader.
inline constexpr uint32_t entryChannelName = 2;
inline constexpr uint32_t sourceTerminal = 5;
inline constexpr uint32_t allowedValues = 19;
// The value of the attribute that firstAttributeID has named.
inline constexpr uint32_t firstAttributeValue = 25;
inline constexpr uint32_t physicalChannelName = 30;
// The channel that couldn't be added.
inline constexpr uint32_t newChannelName = 31;
inline constexpr uint32_t requestedValue = 36;
inline constexpr uint32_t outputMinimum = 37;
inline constexpr uint32_t outputMaximum = 38;
// An attribute that the text of the error mentions, beside the one that it is about.
inline constexpr uint32_t attributeInText = 42;
inline constexpr uint32_t attributeID = 43;
inline constexpr uint32_t channelCount = 45;
inline constexpr uint32_t sampleCount = 48;
// The channel that the text of the error mentions, beside the one that it is about.
inline constexpr uint32_t otherChannelName = 69;
inline constexpr uint32_t sampleClockRate = 81;
// The value of the attribute that was named just before.
inline constexpr uint32_t attributeValue = 83;
inline constexpr uint32_t bufferSize = 84;
inline constexpr uint32_t minimumSampleCount = 85;
// The second attribute of a conflict.
inline constexpr uint32_t conflictingAttributeID = 86;
// The samples that the output needs in the memory of the device.
inline constexpr uint32_t memoryNeeded = 100;
inline constexpr uint32_t physicalChannelInUse = 108;
inline constexpr uint32_t physicalChannelNames = 109;
inline constexpr uint32_t maximum = 115;
inline constexpr uint32_t minimum = 116;
// The attribute whose list is empty.
inline constexpr uint32_t listAttributeID = 122;
inline constexpr uint32_t maximumRate = 136;
inline constexpr uint32_t onboardMemorySize = 141;
inline constexpr uint32_t scaleName = 145;
// The second channel of a conflict.
inline constexpr uint32_t secondChannelName = 148;
inline constexpr uint32_t rangeLow = 152;
inline constexpr uint32_t rangeHigh = 153;
// The first attribute of a conflict.
inline constexpr uint32_t firstAttributeID = 166;
inline constexpr uint32_t requiredValue = 171;
inline constexpr uint32_t terminalName = 172;
// The lower bound of a range of references or rates.
inline constexpr uint32_t referenceMinimum = 179;
// The upper bound of a range of references or rates.
inline constexpr uint32_t referenceMaximum = 180;
inline constexpr uint32_t unsupportedAttributeID = 185;
inline constexpr uint32_t requestedLevel = 195;
inline constexpr uint32_t attributeAllowedValues = 197;
inline constexpr uint32_t timeout = 200;
inline constexpr uint32_t maximumPosttriggerSamples = 205;
// The heading before the name of a host.
inline constexpr uint32_t hostHeader = 223;
inline constexpr uint32_t enumeratedAttribute = 238;
inline constexpr uint32_t hostName = 247;
// The number of the slot, from 1.
inline constexpr uint32_t slotNumber = 288;
inline constexpr uint32_t accessoryName = 295;
// The heading of one of several entries.
inline constexpr uint32_t entryHeader = 304;
// What the sync-domain service says of the error, as JSON.
inline constexpr uint32_t syncServiceText = 311;
// The calibration points that the channel has got.
inline constexpr uint32_t pointCount = 404;
// The calibration points that the channel needs.
inline constexpr uint32_t expectedPointCount = 405;
inline constexpr uint32_t channelNames = 408;
inline constexpr uint32_t explanation = 435;
inline constexpr uint32_t attributeToUseInstead = 437;
}

// The properties of an entry in the configuration store. The store knows them by number only.
namespace storeProperty
{
// This value is passed on to the device tree's node of the chassis.
inline constexpr uint32_t deviceTreeNodeValue = 1586;
// The product that a class of devices stands for.
inline constexpr uint32_t classProductID = 8989;
inline constexpr uint32_t firmwareVersionText = 12224;
// 1 while this host holds the chassis.
inline constexpr uint32_t reservationFlag = 12233;
// What is still to be done about the reservation, one of values::reservationRequest.
inline constexpr uint32_t reservationRequest = 12234;
// Whether the module can take part in the search for sync cables.
inline constexpr uint32_t syncCapable = 12295;
// Where the sync cables of the module lead.
inline constexpr uint32_t syncConnections = 12296;
inline constexpr uint32_t deviceTreeNodeGUID = 18756;
// The object that has the property addressValue.
inline constexpr uint32_t addressOwner = 0x20C00012;
// The module that an accessory hangs on.
inline constexpr uint32_t deviceObject = 0x20C0001E;
// The accessory that is plugged into a module.
inline constexpr uint32_t accessoryObject = 0x20C0001F;
// A number that goes with addressText.
inline constexpr uint32_t addressValue = 0x58C0000B;
inline constexpr uint32_t productID = 0x58C00010;
// Not 0 once the module was found again after this was cleared.
inline constexpr uint32_t moduleDetectedAgain = 0x58C00023;
// Whether the device admits to being simulated.
inline constexpr uint32_t isSimulated = 0x58C00025;
// Whether the module is in its slot.
inline constexpr uint32_t modulePresent = 0x5AC00011;
// One of values::componentKind.
inline constexpr uint32_t componentKind = 0x5AC00014;
// What the user has asked for the device, one of values::reservationRequest.
inline constexpr uint32_t deviceReservationRequest = 0x5AC0004C;
// The version of the firmware as four numbers with dots.
inline constexpr uint32_t firmwareVersion = 0xB8C00015;
// The network address of a chassis.
inline constexpr uint32_t addressText = 0xB8C0001E;
// The data of a capability. That of the calibration is a copy of the module's EEPROM.
inline constexpr uint32_t capabilityData = 0xE2C00014;
// A text for each connector of a sync module, which tells where its cable leads.
inline constexpr uint32_t syncConnectionEntries = 0xE2C08014;
// The parts of a device, such as its firmware.
inline constexpr uint32_t components = 0xEEC00049;
}

// What the store answers when it finds nothing. It knows no status codes.
namespace storeResult
{
inline constexpr int32_t objectNotFound = static_cast<int32_t>(0x80040303);
inline constexpr int32_t propertyNotFound = static_cast<int32_t>(0x80040309);
}

// What can be read from the EEPROM of a module, or written to it.
namespace eepromItem
{
// Eight bytes of whole seconds.
inline constexpr uint32_t calibrationTime = 14687;
// One byte of whole degrees.
inline constexpr uint32_t calibrationTemperature = 14688;
inline constexpr uint32_t calibrationReference = 14689;
// Four characters that the user is free to choose.
inline constexpr uint32_t calibrationText = 14690;
// A password that is accepted too, but can't be changed.
inline constexpr uint32_t secondPassword = 14691;
inline constexpr uint32_t password = 14692;
inline constexpr uint32_t selfCalibrationArea = 14693;
inline constexpr uint32_t externalCalibrationArea = 14694;
}

// The numbers by which an EEPROM tells how its content is laid out.
namespace eepromFormat
{
inline constexpr uint32_t areaFormat1 = 0x0101;
inline constexpr uint32_t areaFormat2 = 0x0102;
inline constexpr uint32_t areaFormat3 = 0x0103;
inline constexpr uint32_t firstMarker = 14889;
// A model whose trailer tells its size in a single byte.
inline constexpr uint32_t singleByteTrailerModel1 = 28836;
// Another model whose trailer tells its size in a single byte.
inline constexpr uint32_t singleByteTrailerModel2 = 28837;
inline constexpr uint32_t secondMarker = 50647;
}

// Versions as they stand in a tSSVersion.
namespace versionWord
{
// The format of all topographies.
inline constexpr uint32_t topographyFormat = 0x01004012;
// The oldest version that users of this one may have been built for.
inline constexpr uint32_t oldestCompatibleVersion = 0x02004000;
// The version that goes with the name of a firmware file.
inline constexpr uint32_t firmwareImageVersion = 0x1310C000;
// The version that a host tells when it reserves a chassis.
inline constexpr uint32_t reservationVersion = 0x1680C0CB;
inline constexpr uint32_t currentVersion = 0x1680C0D4;
}

// Numbers that stand for something else than a number.
namespace specialValue
{
// The product that a module is taken for when its own can't be read.
inline constexpr uint32_t fallbackModuleProductID = 0x71F2;
// Stands for a product of which the catalogue knows only variants.
inline constexpr uint32_t variantProductID = 0xFFFF;
// No ID, index, line, engine or limit.
inline constexpr uint32_t none = 0xFFFFFFFF;
}

// Sizes of blocks, in bytes.
namespace byteCount
{
// What a simulated chassis answers for the buffer of an endpoint.
inline constexpr uint32_t defaultDMABuffer = 512;
// The room for the reply of a remote call.
inline constexpr uint32_t remoteReply = 3072;
}

// Times that hold unless a driver parameter names another.
namespace defaultMilliseconds
{
// The time between two looks for modules that aren't back after a reset.
inline constexpr uint32_t moduleDetectionStep = 50;
inline constexpr uint32_t networkConfigTimeout = 3000;
inline constexpr uint32_t connectionTimeout = 5000;
// How long modules may take to come back after a reset.
inline constexpr uint32_t moduleDetectionTimeout = 15000;
}

// Rates of clocks, in hertz.
namespace clockRate
{
inline constexpr uint32_t timebase10MHz = 10000000;
inline constexpr uint32_t timebase12M8Hz = 12800000;
inline constexpr uint32_t timebase13M1072Hz = 13107200;
inline constexpr uint32_t watchdogClock = 40000000;
inline constexpr uint32_t timebase80MHz = 80000000;
}

// Who has given an attribute its value.
namespace attributeState
{
// The product's sheet has given the default.
inline constexpr uint32_t installedDefault = 0;
inline constexpr uint32_t setByUser = 1;
// An expert has chosen or coerced the value.
inline constexpr uint32_t setByExpert = 2;
// Nobody has given a value since the attribute was made.
inline constexpr uint32_t untouched = 3;
}

// Who holds a resource, for the error of whoever finds it taken.
namespace ownerCode
{
inline constexpr uint32_t calibration = 267;
}

// How far a supervisor has come. The way there is drawn in docs/a-task.md; the numbers leave room between the steps.
namespace trackerState
{
inline constexpr int32_t initialized = 10;
inline constexpr int32_t bound = 20;
inline constexpr int32_t reserved = 30;
inline constexpr int32_t configured = 40;
inline constexpr int32_t committed = 50;
// The supervisor has taken prepareStart, but not yet start.
inline constexpr int32_t startPrepared = 60;
inline constexpr int32_t started = 70;
}

// How far a runtime has come. Its steps prepare the primitives; the control codes of the same names then run them.
namespace runtimeState
{
inline constexpr int32_t failed = -1;
// The runtime has its primitives, but no resources.
inline constexpr int32_t applied = 1;
// The primitives hold their resources, and are bound and reserved.
inline constexpr int32_t committed = 2;
// The primitives are configured.
inline constexpr int32_t started = 3;
// postStart was called too, after which the runtime is complete.
inline constexpr int32_t running = 4;
}

// Ways through the chain of a channel's links on which a value is scaled, or a scaled one is led back.
namespace scalingDirection
{
// Scales a value from this link to the last child.
inline constexpr uint32_t scaleToChild = 0;
// Leads a scaled value back from this link to the chassis.
inline constexpr uint32_t unscaleToParent = 1;
// Scales a value from the chassis to this link.
inline constexpr uint32_t scaleFromTop = 2;
// Leads a scaled value back from the last child to this link.
inline constexpr uint32_t unscaleFromChild = 3;
}

// Units of the times that the framework converts.
namespace timeUnit
{
inline constexpr uint32_t attoseconds = 919263159;
inline constexpr uint32_t femtoseconds = 919263162;
inline constexpr uint32_t picoseconds = 919263165;
inline constexpr uint32_t nanoseconds = 919263168;
inline constexpr uint32_t hundredNanoseconds = 919263170;
inline constexpr uint32_t microseconds = 919263171;
inline constexpr uint32_t milliseconds = 919263174;
inline constexpr uint32_t seconds = 919263177;
inline constexpr uint32_t minutes = 919263179;
inline constexpr uint32_t hours = 919263181;
inline constexpr uint32_t days = 919263183;
}

// The years from which times can count.
namespace epoch
{
inline constexpr uint32_t year1 = 1;
inline constexpr uint32_t year1601 = 1601;
inline constexpr uint32_t year1970 = 1970;
}

// Seconds to add to a time that counts from 1904, to have it count from another year.
namespace epochOffset
{
inline constexpr int64_t from1904To1 = -60052752000;
inline constexpr int64_t from1904To1601 = -9561628800;
inline constexpr int64_t from1904To1970 = 2082844800;
}

// Ways to round a time when it is converted.
namespace rounding
{
// Two numbers that are equally near give the even one.
inline constexpr uint32_t nearestEven = 1;
inline constexpr uint32_t towardZero = 2;
inline constexpr uint32_t up = 3;
inline constexpr uint32_t down = 4;
}

// Units of the clock's resolution. They have other numbers than those of timeUnit.
namespace timerUnit
{
inline constexpr uint32_t picoseconds = 0;
inline constexpr uint32_t nanoseconds = 1;
inline constexpr uint32_t microseconds = 2;
inline constexpr uint32_t milliseconds = 3;
inline constexpr uint32_t seconds = 4;
inline constexpr uint32_t minutes = 5;
inline constexpr uint32_t hours = 6;
}

// Kinds of network addresses, as the driver's side numbers them.
namespace addressFamily
{
inline constexpr uint32_t unspecified = 0;
inline constexpr uint32_t ipv4 = 2;
inline constexpr uint32_t ipv6 = 23;
}

// Ways to write text as bytes. Only `system` and `utf8` are installed here.
namespace codePage
{
// The page of the machine, which is UTF-8 here.
inline constexpr uint32_t system = 0;
inline constexpr uint32_t japanese = 932;
inline constexpr uint32_t simplifiedChinese = 936;
inline constexpr uint32_t korean = 949;
inline constexpr uint32_t western = 1252;
inline constexpr uint32_t utf8 = 65001;
inline constexpr uint32_t none = 65535;
}

// Kinds of nodes in the machine's own list of devices, and the types that the nodes of network chassis can have.
namespace deviceTreeNode
{
inline constexpr uint32_t networkKind = 4;
// Type codes spell four characters.
inline constexpr uint32_t daqType = 0x20646171;
inline constexpr uint32_t daqxType = 0x64617178;
inline constexpr uint32_t userType = 0x75736572;
}

// How a product is connected to its host.
namespace busKind
{
inline constexpr uint32_t usb = 4;
inline constexpr uint32_t module = 6;
inline constexpr uint32_t controller = 7;
inline constexpr uint32_t network = 9;
}

// Chassis and controllers name and number their timing engines differently.
namespace chassisKind
{
inline constexpr uint32_t chassis = 2;
inline constexpr uint32_t controller = 3;
}

// Kinds of modules, as the catalogue tells them.
namespace moduleFunction
{
inline constexpr uint32_t parallelDigital = 2;
inline constexpr uint32_t serialDigital = 4;
inline constexpr uint32_t counter = 8;
inline constexpr uint32_t simultaneousInput = 9;
}

// Kinds of channels in the catalogue.
namespace channelCapsKind
{
inline constexpr uint32_t analogOutput = 1;
inline constexpr uint32_t analogInput = 2;
inline constexpr uint32_t counter = 3;
inline constexpr uint32_t digital = 4;
}

// Kinds of digital ports. One task can't mix them.
namespace portKind
{
// A port of the chassis itself.
inline constexpr uint32_t ownPort = 1;
// A port that the chassis has for a slot, whichever module is there.
inline constexpr uint32_t slotPort = 4;
inline constexpr uint32_t parallelModule = 5;
// A port that only its module can reach.
inline constexpr uint32_t serialModule = 6;
}

// What a digital line can do.
namespace lineCapability
{
inline constexpr uint32_t canInput = 42;
inline constexpr uint32_t canOutput = 43;
}

// These end a list of codes in the catalogue. Elsewhere they stand for an unknown code.
namespace listEnd
{
inline constexpr uint32_t terminalConfigurations = 5;
inline constexpr uint32_t measurementTypes = 45;
}

// What a deferred route begins at. Its number is known only once the task has reserved it.
namespace deferredRouteSource
{
inline constexpr uint32_t inputTimingEngine = 1;
inline constexpr uint32_t outputTimingEngine = 2;
inline constexpr uint32_t timeTrigger = 3;
inline constexpr uint32_t timestamp = 4;
inline constexpr uint32_t syncPulseGenerator = 5;
}

// What a route does to its signal.
namespace signalModifier
{
inline constexpr uint32_t inverted = 2;
}

// How samples get to the converters of an output module.
namespace outputRouteMode
{
// Samples go out as they are written, without a clock.
inline constexpr uint32_t none = 0;
// Samples stream through the module's FIFO.
inline constexpr uint32_t streamed = 1;
// An action bit of the slot makes the module update its outputs.
inline constexpr uint32_t actionBit = 2;
}

// Formats of a raw sample.
namespace rawSampleFormat
{
inline constexpr uint32_t unsigned16 = 3;
inline constexpr uint32_t signed16 = 4;
inline constexpr uint32_t unsigned32 = 5;
inline constexpr uint32_t signed32 = 6;
// 64 bits, of which the channel's expression knows the meaning.
inline constexpr uint32_t wide64 = 8;
}

// Ways of counter readings to the host.
namespace dataTransfer
{
// The driver fetches each reading.
inline constexpr uint32_t polled = 0;
inline constexpr uint32_t dma = 3;
// Over USB and the network.
inline constexpr uint32_t bulkDMA = 5;
}

// Ways of digital samples between host and device.
namespace digitalTransfer
{
inline constexpr uint32_t onDemand = 0;
inline constexpr uint32_t sampleClocked = 1;
inline constexpr uint32_t bufferedChangeDetection = 2;
inline constexpr uint32_t unbufferedChangeDetection = 3;
}

// Kinds of digital modules that a FIFO can serve.
namespace fifoInterface
{
inline constexpr uint32_t parallel = 1;
inline constexpr uint32_t serial = 2;
}

// What the counter of a module does, as its record says it.
namespace counterMode
{
inline constexpr uint32_t countEdges = 0;
inline constexpr uint32_t position = 1;
// The encoder has one signal for each direction.
inline constexpr uint32_t positionTwoPulse = 2;
inline constexpr uint32_t pulseWidth = 3;
inline constexpr uint32_t frequency = 4;
inline constexpr uint32_t period = 5;
inline constexpr uint32_t dutyCycle = 7;
inline constexpr uint32_t velocity = 9;
// The encoder has one signal for each direction.
inline constexpr uint32_t velocityTwoPulse = 10;
}

// Sources that reset a count, beside terminals.
namespace counterResetSource
{
inline constexpr uint32_t sampleClock = 17;
}

// The terms in which the pulses of a counter are given.
namespace pulseSpecification
{
inline constexpr uint32_t ticks = 1;
inline constexpr uint32_t time = 2;
inline constexpr uint32_t frequency = 3;
}

// Kinds of measurements that need different pins.
namespace measurementClass
{
inline constexpr uint32_t resistance = 0;
inline constexpr uint32_t bridge = 1;
inline constexpr uint32_t current = 2;
inline constexpr uint32_t coldJunction = 3;
inline constexpr uint32_t other = 4;
}

// Units of the ranges of an input module.
namespace rangeUnit
{
inline constexpr int16_t voltsPerVolt = -2;
inline constexpr int16_t volts = 1;
inline constexpr int16_t amperes = 2;
inline constexpr int16_t ohms = 5;
}

// Kinds of excitations that a module offers.
namespace excitationKind
{
// The entry is unused.
inline constexpr uint32_t empty = 0;
// The module has a source of that one value.
inline constexpr uint32_t fixedValue = 1;
inline constexpr uint32_t external = 2;
inline constexpr uint32_t none = 3;
}

// Codes of pins that have no number.
namespace terminalCode
{
inline constexpr uint32_t ground = 257;
}

// Formats in which a chassis sends its temperatures.
namespace temperatureSensor
{
// A two's complement number of 12 bits, in sixteenths of a degree.
inline constexpr uint32_t twelveBit = 4;
// Whole degrees, and sixteenths beside them.
inline constexpr uint32_t wholeAndFraction = 5;
}

// Windows that a signal can be multiplied with before its spectrum is taken. A digit at the end of a name is the number
// of cosine terms.
namespace windowType
{
inline constexpr int32_t none = 0;
inline constexpr int32_t hann = 1;
inline constexpr int32_t hamming = 2;
inline constexpr int32_t blackmanHarris3 = 3;
inline constexpr int32_t exactBlackman = 4;
inline constexpr int32_t blackman = 5;
inline constexpr int32_t flatTop5 = 6;
inline constexpr int32_t blackmanHarris4 = 7;
inline constexpr int32_t blackmanHarris7 = 8;
inline constexpr int32_t lowSideLobe5 = 9;
inline constexpr int32_t blackmanNuttall4 = 11;
inline constexpr int32_t triangle = 30;
inline constexpr int32_t bartlettHann = 31;
inline constexpr int32_t bohman = 32;
inline constexpr int32_t parzen = 33;
inline constexpr int32_t welch = 34;
// The parameter of this window is beta.
inline constexpr int32_t kaiser = 60;
// The parameter of this window is the ratio of the main lobe to the side lobes.
inline constexpr int32_t dolphChebyshev = 61;
// The parameter of this window is sigma.
inline constexpr int32_t gaussian = 62;
}

// What the search for a single tone writes to its output.
namespace toneOutput
{
inline constexpr uint32_t none = 0;
inline constexpr uint32_t input = 1;
// The tone that was fitted to the input.
inline constexpr uint32_t tone = 2;
// The input without the tone.
inline constexpr uint32_t residual = 3;
}

// Product numbers of accessories, by their models.
namespace accessory
{
inline constexpr uint32_t q228L = 30614;
inline constexpr uint32_t q228D = 30615;
inline constexpr uint32_t q229L = 30616;
inline constexpr uint32_t q229D = 30617;
inline constexpr uint32_t q230L = 30618;
inline constexpr uint32_t q230D = 30619;
inline constexpr uint32_t q231L = 30620;
inline constexpr uint32_t q231D = 30621;
inline constexpr uint32_t q232L = 30622;
inline constexpr uint32_t q232D = 30623;
inline constexpr uint32_t q233L = 30624;
inline constexpr uint32_t q233D = 30625;
inline constexpr uint32_t q228F = 30741;
inline constexpr uint32_t q229F = 30742;
inline constexpr uint32_t q230F = 30743;
inline constexpr uint32_t q231F = 30744;
inline constexpr uint32_t q232F = 30745;
inline constexpr uint32_t q233F = 30746;
}

// Columns of the capability table, which has a row for each product. Each column is for one class of experts.
namespace tableColumn
{
inline constexpr uint32_t aiDevice = 0;
inline constexpr uint32_t aiTiming = 1;
inline constexpr uint32_t aiChannel = 2;
inline constexpr uint32_t aoDevice = 3;
inline constexpr uint32_t aoTiming = 4;
inline constexpr uint32_t aoChannel = 5;
inline constexpr uint32_t ciDevice = 6;
inline constexpr uint32_t ciTiming = 7;
inline constexpr uint32_t ciChannel = 8;
inline constexpr uint32_t dioDevice = 9;
inline constexpr uint32_t dioChannel = 11;
inline constexpr uint32_t cdioDevice = 12;
inline constexpr uint32_t cdioDeviceTiming = 13;
inline constexpr uint32_t cdioChannel = 14;
inline constexpr uint32_t cdioInputTiming = 15;
inline constexpr uint32_t cdioOutputTiming = 16;
inline constexpr uint32_t watchdogDevice = 17;
inline constexpr uint32_t countEdges = 18;
inline constexpr uint32_t frequency = 19;
inline constexpr uint32_t position = 20;
inline constexpr uint32_t dutyCycle = 21;
inline constexpr uint32_t pulseWidth = 22;
inline constexpr uint32_t velocity = 23;
}
