// Narrows the input ranges of a module to those that a channel may use with its present settings. Some front ends can,
// for instance, use a range only with a certain excitation or wiring; the module's caps list such rules.
#pragma once

#include "kvdiagu/tStatus2.h"
#include "kvmiorlp/tModuleAICaps.h"
#include "os/tVector.h"

namespace nKVMRXLP100
{

using tRangeList = tVector<const nKVMRX100::tKFPXScaledRange*>;

// Fill in the channel's settings, apply the rules, and read the candidates. The default of each setting is that of a
// channel about which nothing has been decided.
struct tAIFrontEndIntervalConstraintAlgorithm
{
    // Leaves those candidates that every rule allows, in the module's order. A faulty rule is an error and ends the
    // pass.
    void applyConstraints(tStatus2&);
    // Makes every range of the module a candidate.
    void resetCandidates(tStatus2&);

    const nKVMRX100::tModuleAICaps& caps;
    // One of `bridgeCode`; 4 is `unknown`.
    uint32_t bridgeConfiguration = 4;
    // The first of the channel's `excitationSelectors`.
    uint32_t firstSelector = specialValue::none;
    // The second of the channel's `excitationSelectors`.
    uint32_t secondSelector = specialValue::none;
    // One of `terminalPosition`.
    uint32_t terminalConfiguration = listEnd::terminalConfigurations;
    // One of `usagePosition`.
    uint32_t usageType = listEnd::measurementTypes;
    const nKVMRX100::tExcitationCapsEntry* excitation = nullptr;
    const char16_t* inputSource = u"_external_channel";
    // The terminal block on the module.
    uint32_t accessory = specialValue::none;
    // Which shunt resistor a current flows through.
    uint32_t shuntCode = 0;

    tRangeList candidates{};
};

}
