// Status codes, in rising order: errors are negative, warnings positive.
#pragma once

#include <cstdint>

namespace statuses
{
inline constexpr int32_t serviceRefusedDomainA = -1074100996;
inline constexpr int32_t serviceRefusedDomainB = -1074100995;
inline constexpr int32_t serviceRefusedDomainC = -1074100993;
inline constexpr int32_t capabilityEntryNotFound = -223749;
inline constexpr int32_t productNotFound = -223747;
inline constexpr int32_t valueNotInTable = -223744;
inline constexpr int32_t optionalValueUnset = -213706;
inline constexpr int32_t syncDomainRefusedA = -209861;
inline constexpr int32_t syncDomainRefusedC = -209860;
inline constexpr int32_t syncDomainRefusedB = -209859;
inline constexpr int32_t productUnsupported = -209852;
inline constexpr int32_t syncServiceFailed = -209836;
inline constexpr int32_t malformedPortName = -201449;
inline constexpr int32_t productDisabled = -201427;
inline constexpr int32_t notAllowedWithAccessory = -201421;
inline constexpr int32_t conflictingSettings = -201298;
inline constexpr int32_t narrowToWideFailed = -200811;
inline constexpr int32_t wideToNarrowFailed = -200810;
inline constexpr int32_t attributeReadOnly = -200557;
inline constexpr int32_t routeConflict = -200375;
inline constexpr int32_t inputOverflow = -200361;
inline constexpr int32_t deviceNotFound = -200220;
inline constexpr int32_t deviceAttributeNotAnswered = -200197;
inline constexpr int32_t channelsDiffer = -200106;
inline constexpr int32_t valueOutOfRange = -200077;
inline constexpr int32_t terminalNameMalformed = -200040;
inline constexpr int32_t wrongInterface = -89000;
inline constexpr int32_t unknownPrimitive = -88700;
inline constexpr int32_t abstractClass = -88306;
inline constexpr int32_t unknownClass = -88305;
inline constexpr int32_t syncServiceBusy = -52031;
inline constexpr int32_t noTimeCorrelation = -52020;
inline constexpr int32_t destinationTooSmall = -52019;
inline constexpr int32_t textTooLong = -52005;
inline constexpr int32_t timingCapsDiffer = -52003;
inline constexpr int32_t connectionLost50405 = -50405;
inline constexpr int32_t storeEntryNotFound = -50401;
inline constexpr int32_t storeReadFailed = -50400;
inline constexpr int32_t outOfMemory = -50352;
inline constexpr int32_t notSupported = -50256;
inline constexpr int32_t installedVersionTooNew = -50253;
inline constexpr int32_t installedVersionTooOld = -50252;
inline constexpr int32_t installPathUnreadable = -50204;
inline constexpr int32_t systemEntryNotFound = -50202;
inline constexpr int32_t numberTooLarge = -50175;
inline constexpr int32_t internalFault = -50150;
inline constexpr int32_t notStarted = -50104;
inline constexpr int32_t deviceTaken = -50103;
inline constexpr int32_t stopwatchMisused = -50006;
inline constexpr int32_t missingObject = -50004;
inline constexpr int32_t unknownValue = -50003;
inline constexpr int32_t versionRangeInverted = -50000;
inline constexpr int32_t analysisNotPossible = -20999;
inline constexpr int32_t analysisOptionNotAllowed = -20061;
inline constexpr int32_t analysisIntervalNotPositive = -20016;
inline constexpr int32_t analysisTooFewSamples = -20007;
inline constexpr int32_t analysisCountNegative = -20004;
inline constexpr int32_t analysisCountTooSmall = -20003;
inline constexpr int32_t analysisOutOfMemory = -20001;
inline constexpr int32_t complexPlanLengthMismatch = -1;
inline constexpr int32_t deviceTreeNodeNotFound = 50002;
inline constexpr int32_t counterWentBackwards = 50202;
inline constexpr int32_t replyTooSmall = 50650;
inline constexpr int32_t endOfBlock = 88800;
}
