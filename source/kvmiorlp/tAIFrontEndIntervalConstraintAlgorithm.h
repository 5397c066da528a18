// Narrows the input ranges of a module to those that a channel may use with its present settings.
#pragma once

#include "kvdiagu/tStatus2.h"
#include "kvmiorlp/tModuleAICaps.h"
#include "os/tVector.h"

namespace nKVMRXLP100
{

using tRangeList = tVector<const nKVMRX100::tKFPXScaledRange*>;

// The defaults are those of a channel about which nothing has been decided.
struct tAIFrontEndIntervalConstraintAlgorithm
{
    // Leaves the candidates that every rule allows, in the module's order. A faulty rule ends the pass.
    void applyConstraints(tStatus2&);
    // Makes every range of the module a candidate.
    void resetCandidates(tStatus2&);

    const nKVMRX100::tModuleAICaps& caps;
    uint32_t bridgeConfiguration = 4;
    uint32_t firstSelector = specialValue::none; // this and the next: the channel's excitationSelectors
    uint32_t secondSelector = specialValue::none;
    uint32_t terminalConfiguration = listEnd::terminalConfigurations; // a terminalPosition
    uint32_t usageType = listEnd::measurementTypes;                   // a usagePosition
    const nKVMRX100::tExcitationCapsEntry* excitation = nullptr;
    const char16_t* inputSource = u"_external_channel";
    uint32_t accessory = specialValue::none;
    uint32_t shuntCode = 0;

    tRangeList candidates{};
};

}
