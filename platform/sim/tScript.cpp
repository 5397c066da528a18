#include "sim/tScript.h"

#include "numbers/statuses.h"

namespace nSimulation
{

// A refusal goes before everything else. A target that has vanished answers nothing that was scripted.
std::optional<tAnswer> tScript::answerTo(const tLogEntry& entry)
{
    if (const auto refusal = refusals.extract({entry.request, ++counts[entry.request]}))
        return tAnswer{.status = refusal.mapped()};
    if (vanished.contains(entry.target)) return tAnswer{.status = statuses::connectionLost50405};

    const auto scripted = answers.find({entry.target, entry.code});
    if (scripted == answers.end()) return {};
    auto& [inTurn, standing] = scripted->second;
    if (inTurn.empty()) return standing;
    tAnswer next = std::move(inTurn.front());
    inTurn.pop_front();
    return next;
}

}
