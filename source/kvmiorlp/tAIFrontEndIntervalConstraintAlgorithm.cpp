/*
 * Works out which ranges of a module a channel may still use. A pass starts from all ranges in the
 * caps and takes the rules in their listed order; each is judged against the channel's settings
 * and leaves the list alone, drops its range or reduces the list to that range. The list never
 * grows while rules are applied, so a removed range can't come back through a later rule. Ranges
 * are told apart by address, so a rule has to point at the caps' own entry and not at an equal
 * copy.
 */
#include "kvmiorlp/tAIFrontEndIntervalConstraintAlgorithm.h"

#include "kvaqxfu/tCaseInsensitiveWString.h"
#include "kvdiagu/tReport.h"

namespace nKVMRXLP100
{
namespace
{

using nKVMRX100::tRangeRule;

// What a rule does to its range.
enum class tAction
{
    none,
    remove,
    // The range becomes the only candidate, if it still was one; otherwise none is left.
    keepAlone,
    fault
};

// Tells what a rule does to its range when the channel is set up like this.
tAction actionOf(const tRangeRule& rule, const tAIFrontEndIntervalConstraintAlgorithm& channel)
{
    const auto removeIf = [](bool applies) { return applies ? tAction::remove : tAction::none; };
    const auto keepIf = [](bool applies) { return applies ? tAction::keepAlone : tAction::none; };
    // What `key1` refers to depends on the rule's kind. These results are therefore computed for
    // every rule, but count only in the cases that name them.
    const bool first = rule.key1 == channel.firstSelector;
    const bool second = rule.key1 == channel.secondSelector;
    const bool terminals = rule.key1 == channel.terminalConfiguration;
    const bool andTerminals = rule.key2 == channel.terminalConfiguration;

    using enum tRangeRule::tKind;
    switch (rule.kind)
    {
    case removeForFirstSelector: return removeIf(first);
    case removeForSecondSelector: return removeIf(second);
    case removeForTerminals: return removeIf(terminals);
    case removeForFirstSelectorAndTerminals: return removeIf(first && andTerminals);
    case removeForSecondSelectorAndTerminals: return removeIf(second && andTerminals);
    case keepForFirstSelector: return keepIf(first);
    case keepForSecondSelector: return keepIf(second);
    case keepForTerminals: return keepIf(terminals);
    case keepForFirstSelectorAndTerminals: return keepIf(first && andTerminals);
    case keepForSecondSelectorAndTerminals: return keepIf(second && andTerminals);
    case removeForUsageType: return removeIf(rule.key1 == channel.usageType);
    case removeForBridgeConfiguration: return removeIf(rule.key1 == channel.bridgeConfiguration);
    case removeForExcitation: return removeIf(rule.excitation == channel.excitation);
    case keepForFirstSelectorAndSource:
        // This is tested before the selector, so a missing name is a fault even for a rule that
        // wouldn't apply.
        if (!rule.inputSource || !channel.inputSource) return tAction::fault;
        return keepIf(first && nKVAQXS100::equalIgnoringCase(rule.inputSource, channel.inputSource));
    case removeForAccessory: return removeIf(rule.key1 == channel.accessory);
    case removeForShunt: return removeIf(rule.key1 == channel.shuntCode);
    }
    // A kind that no case handles ends up here and stops the pass with an error.
    return tAction::fault;
}

}

void tAIFrontEndIntervalConstraintAlgorithm::resetCandidates(tStatus2& status)
{
    // After an earlier error the list keeps whatever it held before.
    if (status.isError()) return;
    candidates.clear();
    for (const auto& range : caps.ranges) candidates.append(&range);
    checkAllocation(candidates, status);
}

void tAIFrontEndIntervalConstraintAlgorithm::applyConstraints(tStatus2& status)
{
    resetCandidates(status);
    for (const tRangeRule& rule : caps.rangeRules)
    {
        // Catches a failed reset as well as a fault of the preceding rule.
        if (status.isError()) return;
        const auto* const found = std::ranges::find(candidates, rule.range);
        // Settled before the switch, because clearing the list makes `found` invalid.
        const bool isCandidate = found != candidates.end();
        switch (actionOf(rule, *this))
        {
        case tAction::none: break;
        case tAction::remove:
            if (isCandidate) candidates.erase(found);
            break;
        case tAction::keepAlone:
            candidates.clear();
            // With candidates A, B and C, a rule that keeps B leaves only B. If a later rule keeps
            // C, nothing is left, as C is already gone.
            if (isCandidate) candidates.append(rule.range);
            break;
        case tAction::fault: report(status, statuses::internalFault); break;
        }
    }
}

}
