// The remaining numbers that the framework and the devices give a meaning, one namespace for each kind.
#pragma once

#include <cstdint>

namespace reportItem
{
inline constexpr uint32_t channelName = 0;
inline constexpr uint32_t deviceGUID = 1;
inline constexpr uint32_t entryChannelName = 2;
inline constexpr uint32_t sourceTerminal = 5;
inline constexpr uint32_t allowedValues = 19;
inline constexpr uint32_t firstAttributeValue = 25;
inline constexpr uint32_t physicalChannelName = 30;
inline constexpr uint32_t newChannelName = 31;
inline constexpr uint32_t requestedValue = 36;
inline constexpr uint32_t outputMinimum = 37;
inline constexpr uint32_t outputMaximum = 38;
inline constexpr uint32_t attributeInText = 42;
inline constexpr uint32_t attributeID = 43;
inline constexpr uint32_t channelCount = 45;
inline constexpr uint32_t sampleCount = 48;
inline constexpr uint32_t otherChannelName = 69;
inline constexpr uint32_t sampleClockRate = 81;
inline constexpr uint32_t attributeValue = 83;
inline constexpr uint32_t bufferSize = 84;
inline constexpr uint32_t minimumSampleCount = 85;
inline constexpr uint32_t conflictingAttributeID = 86;
inline constexpr uint32_t memoryNeeded = 100;
inline constexpr uint32_t physicalChannelInUse = 108;
inline constexpr uint32_t physicalChannelNames = 109;
inline constexpr uint32_t maximum = 115;
inline constexpr uint32_t minimum = 116;
inline constexpr uint32_t listAttributeID = 122;
inline constexpr uint32_t maximumRate = 136;
inline constexpr uint32_t onboardMemorySize = 141;
inline constexpr uint32_t scaleName = 145;
inline constexpr uint32_t secondChannelName = 148;
inline constexpr uint32_t rangeLow = 152;
inline constexpr uint32_t rangeHigh = 153;
inline constexpr uint32_t firstAttributeID = 166;
inline constexpr uint32_t requiredValue = 171;
inline constexpr uint32_t terminalName = 172;
inline constexpr uint32_t referenceMinimum = 179;
inline constexpr uint32_t referenceMaximum = 180;
inline constexpr uint32_t unsupportedAttributeID = 185;
inline constexpr uint32_t requestedLevel = 195;
inline constexpr uint32_t attributeAllowedValues = 197;
inline constexpr uint32_t timeout = 200;
inline constexpr uint32_t maximumPosttriggerSamples = 205;
inline constexpr uint32_t hostHeader = 223;
inline constexpr uint32_t enumeratedAttribute = 238;
inline constexpr uint32_t hostName = 247;
inline constexpr uint32_t slotNumber = 288;
inline constexpr uint32_t accessoryName = 295;
inline constexpr uint32_t entryHeader = 304;
inline constexpr uint32_t syncServiceText = 311;
inline constexpr uint32_t pointCount = 404;
inline constexpr uint32_t expectedPointCount = 405;
inline constexpr uint32_t channelNames = 408;
inline constexpr uint32_t explanation = 435;
inline constexpr uint32_t attributeToUseInstead = 437;
}

namespace storeProperty
{
inline constexpr uint32_t deviceTreeNodeValue = 1586;
inline constexpr uint32_t classProductID = 8989;
inline constexpr uint32_t firmwareVersionText = 12224;
inline constexpr uint32_t reservationFlag = 12233;
inline constexpr uint32_t reservationRequest = 12234;
inline constexpr uint32_t syncCapable = 12295;
inline constexpr uint32_t syncConnections = 12296;
inline constexpr uint32_t deviceTreeNodeGUID = 18756;
inline constexpr uint32_t addressOwner = 0x20C00012;
inline constexpr uint32_t deviceObject = 0x20C0001E;
inline constexpr uint32_t accessoryObject = 0x20C0001F;
inline constexpr uint32_t addressValue = 0x58C0000B;
inline constexpr uint32_t productID = 0x58C00010;
inline constexpr uint32_t moduleDetectedAgain = 0x58C00023;
inline constexpr uint32_t isSimulated = 0x58C00025;
inline constexpr uint32_t modulePresent = 0x5AC00011;
inline constexpr uint32_t componentKind = 0x5AC00014;
inline constexpr uint32_t deviceReservationRequest = 0x5AC0004C;
inline constexpr uint32_t firmwareVersion = 0xB8C00015;
inline constexpr uint32_t addressText = 0xB8C0001E;
inline constexpr uint32_t capabilityData = 0xE2C00014;
inline constexpr uint32_t syncConnectionEntries = 0xE2C08014;
inline constexpr uint32_t components = 0xEEC00049;
}

namespace storeResult
{
inline constexpr int32_t objectNotFound = static_cast<int32_t>(0x80040303);
inline constexpr int32_t propertyNotFound = static_cast<int32_t>(0x80040309);
}

namespace eepromItem
{
inline constexpr uint32_t calibrationTime = 14687;
inline constexpr uint32_t calibrationTemperature = 14688;
inline constexpr uint32_t calibrationReference = 14689;
inline constexpr uint32_t calibrationText = 14690;
inline constexpr uint32_t secondPassword = 14691;
inline constexpr uint32_t password = 14692;
inline constexpr uint32_t selfCalibrationArea = 14693;
inline constexpr uint32_t externalCalibrationArea = 14694;
}

namespace eepromFormat
{
inline constexpr uint32_t areaFormat1 = 0x0101;
inline constexpr uint32_t areaFormat2 = 0x0102;
inline constexpr uint32_t areaFormat3 = 0x0103;
inline constexpr uint32_t firstMarker = 14889;
inline constexpr uint32_t singleByteTrailerModel1 = 28836;
inline constexpr uint32_t singleByteTrailerModel2 = 28837;
inline constexpr uint32_t secondMarker = 50647;
}

namespace versionWord
{
inline constexpr uint32_t topographyFormat = 0x01004012;
inline constexpr uint32_t oldestCompatibleVersion = 0x02004000;
inline constexpr uint32_t firmwareImageVersion = 0x1310C000;
inline constexpr uint32_t reservationVersion = 0x1680C0CB;
inline constexpr uint32_t currentVersion = 0x1680C0D4;
}

namespace specialValue
{
inline constexpr uint32_t fallbackModuleProductID = 0x71F2;
inline constexpr uint32_t variantProductID = 0xFFFF;
inline constexpr uint32_t none = 0xFFFFFFFF;
}

namespace byteCount
{
inline constexpr uint32_t defaultDMABuffer = 512;
inline constexpr uint32_t remoteReply = 3072;
}

namespace defaultMilliseconds
{
inline constexpr uint32_t moduleDetectionStep = 50;
inline constexpr uint32_t networkConfigTimeout = 3000;
inline constexpr uint32_t connectionTimeout = 5000;
inline constexpr uint32_t moduleDetectionTimeout = 15000;
}

namespace clockRate
{
inline constexpr uint32_t timebase10MHz = 10000000;
inline constexpr uint32_t timebase12M8Hz = 12800000;
inline constexpr uint32_t timebase13M1072Hz = 13107200;
inline constexpr uint32_t watchdogClock = 40000000;
inline constexpr uint32_t timebase80MHz = 80000000;
}

namespace attributeState
{
inline constexpr uint32_t installedDefault = 0;
inline constexpr uint32_t setByUser = 1;
inline constexpr uint32_t setByExpert = 2;
inline constexpr uint32_t untouched = 3;
}

// Who holds a resource, for the error of whoever finds it taken.
namespace ownerCode
{
inline constexpr uint32_t calibration = 267;
}

namespace trackerState
{
inline constexpr int32_t initialized = 10;
inline constexpr int32_t bound = 20;
inline constexpr int32_t reserved = 30;
inline constexpr int32_t configured = 40;
inline constexpr int32_t committed = 50;
inline constexpr int32_t startPrepared = 60;
inline constexpr int32_t started = 70;
}

namespace runtimeState
{
inline constexpr int32_t failed = -1;
inline constexpr int32_t applied = 1;
inline constexpr int32_t committed = 2;
inline constexpr int32_t started = 3;
inline constexpr int32_t running = 4;
}

namespace scalingDirection
{
inline constexpr uint32_t scaleToChild = 0;
inline constexpr uint32_t unscaleToParent = 1;
inline constexpr uint32_t scaleFromTop = 2;
inline constexpr uint32_t unscaleFromChild = 3;
}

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

namespace epoch
{
inline constexpr uint32_t year1 = 1;
inline constexpr uint32_t year1601 = 1601;
inline constexpr uint32_t year1970 = 1970;
}

namespace epochOffset
{
inline constexpr int64_t from1904To1 = -60052752000;
inline constexpr int64_t from1904To1601 = -9561628800;
inline constexpr int64_t from1904To1970 = 2082844800;
}

namespace rounding
{
inline constexpr uint32_t nearestEven = 1;
inline constexpr uint32_t towardZero = 2;
inline constexpr uint32_t up = 3;
inline constexpr uint32_t down = 4;
}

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

namespace addressFamily
{
inline constexpr uint32_t unspecified = 0;
inline constexpr uint32_t ipv4 = 2;
inline constexpr uint32_t ipv6 = 23;
}

namespace codePage
{
inline constexpr uint32_t system = 0;
inline constexpr uint32_t japanese = 932;
inline constexpr uint32_t simplifiedChinese = 936;
inline constexpr uint32_t korean = 949;
inline constexpr uint32_t western = 1252;
inline constexpr uint32_t utf8 = 65001;
inline constexpr uint32_t none = 65535;
}

namespace deviceTreeNode
{
inline constexpr uint32_t networkKind = 4;
// Type codes spell four characters.
inline constexpr uint32_t daqType = 0x20646171;
inline constexpr uint32_t daqxType = 0x64617178;
inline constexpr uint32_t userType = 0x75736572;
}

namespace busKind
{
inline constexpr uint32_t usb = 4;
inline constexpr uint32_t module = 6;
inline constexpr uint32_t controller = 7;
inline constexpr uint32_t network = 9;
}

namespace chassisKind
{
inline constexpr uint32_t chassis = 2;
inline constexpr uint32_t controller = 3;
}

namespace moduleFunction
{
inline constexpr uint32_t parallelDigital = 2;
inline constexpr uint32_t serialDigital = 4;
inline constexpr uint32_t counter = 8;
inline constexpr uint32_t simultaneousInput = 9;
}

namespace channelCapsKind
{
inline constexpr uint32_t analogOutput = 1;
inline constexpr uint32_t analogInput = 2;
inline constexpr uint32_t counter = 3;
inline constexpr uint32_t digital = 4;
}

namespace portKind
{
inline constexpr uint32_t ownPort = 1;
inline constexpr uint32_t slotPort = 4;
inline constexpr uint32_t parallelModule = 5;
inline constexpr uint32_t serialModule = 6;
}

namespace lineCapability
{
inline constexpr uint32_t canInput = 42;
inline constexpr uint32_t canOutput = 43;
}

namespace listEnd
{
inline constexpr uint32_t terminalConfigurations = 5;
inline constexpr uint32_t measurementTypes = 45;
}

namespace deferredRouteSource
{
inline constexpr uint32_t inputTimingEngine = 1;
inline constexpr uint32_t outputTimingEngine = 2;
inline constexpr uint32_t timeTrigger = 3;
inline constexpr uint32_t timestamp = 4;
inline constexpr uint32_t syncPulseGenerator = 5;
}

namespace signalModifier
{
inline constexpr uint32_t inverted = 2;
}

namespace outputRouteMode
{
inline constexpr uint32_t none = 0;
inline constexpr uint32_t streamed = 1;
inline constexpr uint32_t actionBit = 2;
}

namespace rawSampleFormat
{
inline constexpr uint32_t unsigned16 = 3;
inline constexpr uint32_t signed16 = 4;
inline constexpr uint32_t unsigned32 = 5;
inline constexpr uint32_t signed32 = 6;
inline constexpr uint32_t wide64 = 8;
}

namespace dataTransfer
{
inline constexpr uint32_t polled = 0;
inline constexpr uint32_t dma = 3;
inline constexpr uint32_t bulkDMA = 5;
}

namespace digitalTransfer
{
inline constexpr uint32_t onDemand = 0;
inline constexpr uint32_t sampleClocked = 1;
inline constexpr uint32_t bufferedChangeDetection = 2;
inline constexpr uint32_t unbufferedChangeDetection = 3;
}

namespace fifoInterface
{
inline constexpr uint32_t parallel = 1;
inline constexpr uint32_t serial = 2;
}

namespace counterMode
{
inline constexpr uint32_t countEdges = 0;
inline constexpr uint32_t position = 1;
inline constexpr uint32_t positionTwoPulse = 2;
inline constexpr uint32_t pulseWidth = 3;
inline constexpr uint32_t frequency = 4;
inline constexpr uint32_t period = 5;
inline constexpr uint32_t dutyCycle = 7;
inline constexpr uint32_t velocity = 9;
inline constexpr uint32_t velocityTwoPulse = 10;
}

namespace counterResetSource
{
inline constexpr uint32_t sampleClock = 17;
}

namespace pulseSpecification
{
inline constexpr uint32_t ticks = 1;
inline constexpr uint32_t time = 2;
inline constexpr uint32_t frequency = 3;
}

namespace measurementClass
{
inline constexpr uint32_t resistance = 0;
inline constexpr uint32_t bridge = 1;
inline constexpr uint32_t current = 2;
inline constexpr uint32_t coldJunction = 3;
inline constexpr uint32_t other = 4;
}

namespace rangeUnit
{
inline constexpr int16_t voltsPerVolt = -2;
inline constexpr int16_t volts = 1;
inline constexpr int16_t amperes = 2;
inline constexpr int16_t ohms = 5;
}

namespace excitationKind
{
inline constexpr uint32_t empty = 0;
inline constexpr uint32_t fixedValue = 1;
inline constexpr uint32_t external = 2;
inline constexpr uint32_t none = 3;
}

namespace terminalCode
{
inline constexpr uint32_t ground = 257;
}

namespace temperatureSensor
{
inline constexpr uint32_t twelveBit = 4;
inline constexpr uint32_t wholeAndFraction = 5;
}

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
inline constexpr int32_t kaiser = 60;
inline constexpr int32_t dolphChebyshev = 61;
inline constexpr int32_t gaussian = 62;
}

namespace toneOutput
{
inline constexpr uint32_t none = 0;
inline constexpr uint32_t input = 1;
inline constexpr uint32_t tone = 2;
inline constexpr uint32_t residual = 3;
}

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
