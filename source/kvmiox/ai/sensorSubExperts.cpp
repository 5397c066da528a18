/*
 * Checks the coupling, shunt, wiring and bridge settings of an analog input against what the
 * module can do, and translates some of them into codes for the hardware settings. Contradictions
 * go into the status, and the return values alone don't tell a refusal from an ordinary answer.
 * Bridge inputs need the most care, because input source and coupling depend on each other and
 * either may be left for the code to fill in.
 */
#include "kvmiox/ai/sensorSubExperts.h"

#include "kvkiwano/codeOf.h"
#include "kvmiop/tKFPXQ158Enums.h"
#include "kvmiorlp/bridgeCodes.h"
#include "kvmiox/ai/tAITerminalSubExpert.h"
#include "kvmiox/ai/tAllowedValues.h"

using namespace nKVMRX100;

namespace nKVMEX100
{
namespace
{

using values::coupling::ac, values::coupling::dc, values::coupling::ground;

// Reports carry these names together with literal numbers, so moving code around here doesn't
// change what they say.
constexpr char couplingFile[] = "source\\kvmiox\\ai\\tAICouplingSubExpert";
constexpr char resistanceFile[] = "source\\kvmiox\\ai\\tAIResistanceSubExpert";
constexpr char bridgeFile[] = "source\\kvmiox\\ai\\tAIBridgeSubExpert";

}

// Answers true only for AC coupling without an error. False means either DC coupling or a failure,
// so the caller has to look at the status as well.
bool tAICouplingSubExpert::verifyCoupling(const tModuleAICaps& ai, const tExcitationCapsEntry& excitation,
                                          tStatus2& status)
{
    const auto refuse = [&](int32_t code, uint32_t line) {
        report(status, code, couplingFile, line)
            .conflictingSettings()
            .setting(attributes::excitationSource, values::excitationSource::internal)
            .setting(attributes::excitationValue, valueToDouble(excitation.value))
            .setting(coupling.getID(), coupling.userDesiredValue);
    };
    // Only a fixed value in amperes counts as feeding current. An entry of another kind, or one in
    // another unit, is treated like no current at all.
    const bool feedsCurrent =
        excitation.kind == excitationKind::fixedValue && excitation.value.unit == rangeUnit::amperes;
    switch (coupling.getValue(status))
    {
    case ac:
        if (!feedsCurrent && ai.accessoryPerChannel) refuse(statuses::acNeedsCurrentExcitation, 104);
        return !status.isError();
    case dc:
        // The module's excitation record is read only if the entry feeds a current, so a module
        // with such an entry must have that record.
        if (feedsCurrent && ai.excitation->currentNeedsAC) refuse(statuses::dcWithCurrentExcitation, 143);
        return false;
    default: report(status, statuses::internalFault, couplingFile, 155); return false;
    }
}

uint32_t tAICurrentSubExpert::getShuntCode() const
{
    constexpr std::pair<int32_t, uint32_t> codes[] = {
        {values::currentShuntLocation::internal, tKFPXQ158Enums::shuntCode::internal},
        {values::currentShuntLocation::external, tKFPXQ158Enums::shuntCode::external}};
    // A location other than these two yields the fallback 0.
    return codeOf(codes, shuntLocation.userDesiredValue, 0);
}

// Despite the name, an unsupported number of wires is never replaced by another. If 4 is wanted
// where 2 and 3 are offered, the refusal lists 2 and 3, and the result is 0.
int32_t tAIResistanceSubExpert::coerceResistanceConfiguration(const tResistanceCaps& caps, uint32_t typeIndex,
                                                              tStatus2& status) const
{
    const int32_t wanted = wires.userDesiredValue;
    const auto isOffered = [&](int32_t count) {
        // The limits are tested before the cast, since a negative count would become a huge
        // unsigned bit number.
        return count >= 2 && count <= 4 && testCapsMaskBit(caps, static_cast<uint32_t>(count), typeIndex, status);
    };
    if (isOffered(wanted)) return wanted;

    tAllowedValues<int32_t> allowed;
    for (const int32_t count : {2, 3, 4})
        if (isOffered(count)) allowed.add(count);
    allowed.refuse(wires.getID(), wanted, resistanceFile, 106, status);
    return 0;
}

uint32_t tAIBridgeSubExpert::getBridgeConfigurationCode() const
{
    return codeOf(bridgeCode::table, configuration.userDesiredValue, bridgeCode::unknown);
}

// A quarter bridge counts only while the channel measures a bridge. The same configuration under
// another measurement kind answers false.
bool tAIBridgeSubExpert::isCompletedInSoftware(const tModuleAICaps& ai, uint32_t measurementKind) const
{
    return ai.bridge && ai.bridge->softwareQuarterCompletion && measurementKind == measurementClass::bridge &&
           configuration.userDesiredValue == values::bridgeConfiguration::quarterBridge;
}

// Makes input source and coupling agree, and fills in whichever the user left open. With neither
// set, the result is DC coupling and the external input. With only the ground reference chosen as
// source, the coupling becomes ground, and the other way round.
void tAIBridgeSubExpert::coordinateBridgeInput(const tModuleAICaps& ai, tTextAttribute& inputSource,
                                               tEnumAttribute& coupling,
                                               tAIScanningFrontEndSettings::tFrontEndChannel& record, tStatus2& status)
{
    if (status.isError()) return;
    record.bridgeSetting = setting.getValue(status);
    record.bridgeConfiguration = static_cast<int32_t>(getBridgeConfigurationCode());

    // Both are noted before anything is written, so the branches below go by what was set on
    // entry.
    const bool sourceIsSet = isSet(inputSource);
    const bool couplingIsSet = isSet(coupling);
    const bool isGround = inputSource.getValue(status) == internalChannelNames::groundReference;
    const bool isExternal = inputSource.currentValue == internalChannelNames::external;
    const int32_t coupled = coupling.getValue(status);

    // Ground coupling requires the ground reference and DC requires the external input. AC isn't
    // compared with the source here.
    if (sourceIsSet && couplingIsSet && ((coupled == ground && !isGround) || (coupled == dc && !isExternal)))
        report(status, statuses::couplingContradictsInputSource, bridgeFile, 107);
    if (!couplingIsSet)
    {
        if (sourceIsSet && !isGround && !isExternal) report(status, statuses::unknownValue, bridgeFile, 153);
        coupling.setValueIfChanged(sourceIsSet && isGround ? ground : dc, status);
    }
    // The coupling has its final value by now, and the source is derived from it, so this step
    // must follow the one above.
    if (!sourceIsSet)
    {
        const tWideView follows =
            coupling.currentValue == ground ? internalChannelNames::groundReference : internalChannelNames::external;
        inputSource.setValueIfChanged(tCaseInsensitiveWString(follows), status);
        // A derived coupling is ground or DC, so AC can only be the user's own choice here.
        if (coupling.currentValue == ac && ai.accessoryPerChannel)
            report(status, statuses::acNeedsCurrentExcitation, bridgeFile, 134)
                .discreteRangeError(coupling.getID(), ac, std::array{dc});
    }
    // Read last, so that a ground coupling derived from the input source is recorded too.
    record.bridgeGrounded = coupling.currentValue == ground;
}

}
