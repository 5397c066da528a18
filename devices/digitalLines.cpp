#include "digitalLines.h"

#include "kvmiorlp/moduleCaps.h"
#include "simulatedProducts.h"

#include <bit>
#include <utility>

namespace nSimulation
{
namespace
{

// A filter that takes over the level of its input once that has been steady for the width. Asked for a time, it looks
// back for the last stretch that was long enough.
class tPulseFilter final : public iDigitalSignal
{
public:
    tPulseFilter(const iDigitalSignal& input, tTime width) : _input(input), _width(width) {}

    bool levelAt(tTime time) const override
    {
        while (time > _since && !_isBlockedClock(time))
        {
            const tTime edge = std::max(_lastEdge(tEdge::rising, time), _lastEdge(tEdge::falling, time));
            if (edge == tTime::min()) return _input.levelAt(time);
            time = edge - instant;
        }
        return _levelAtFirst;
    }

    tEdges countEdges(tEdge edge, tTime from, tTime until, uint64_t most) const override
    {
        tEdges passed;
        for (from = std::max(from - _width, _since); passed.count < most;)
        {
            const std::optional<tTime> began = _input.nextEdge(edge, from, until - _width);
            if (!began || _isBlockedClock(*began)) break;
            const tTime settled = *began + _width;
            const bool lasts = !_input.nextEdge(opposite(edge), *began, settled - instant);
            if (lasts && levelAt(settled - instant) != (edge == tEdge::rising)) passed.add({1, settled});
            from = *began + instant;
        }
        return passed;
    }

private:
    // Answers the last edge within one width before the time, or the earliest time there is when there was none.
    tTime _lastEdge(tEdge edge, tTime time) const
    {
        const tEdges found = _input.countEdges(edge, time - _width + instant, time, countless);
        return found.count != 0 ? found.last : tTime::min();
    }
    // A clock whose pulses are shorter than the width never passes, so there is no use in looking at each of its edges.
    bool _isBlockedClock(tTime time) const { return 2 * secondsOf(_width) * _input.frequencyAt(time) > 1; }

    const iDigitalSignal& _input;
    const tTime _width;
    const tTime _since = now();
    const bool _levelAtFirst = _input.levelAt(_since);
};

}

std::vector<uint32_t> linesIn(uint32_t set)
{
    std::vector<uint32_t> lines;
    for (; set != 0; set &= set - 1) lines.push_back(static_cast<uint32_t>(std::countr_zero(set)));
    return lines;
}

tModuleLines& linesOf(tDevice& module)
{
    tModuleLines& lines = module.states.get<tModuleLines>();
    if (lines.count() == 0) lines._fit(module);
    return lines;
}

void tModuleLines::_fit(tDevice& module)
{
    using nKVMRX100::tPortDirection;
    const nKVMRX100::tProductDescriptor* product = productOf(module);
    if (!product || !product->dioCaps.module) return;
    for (const nKVMRX100::tPort& port : product->dioCaps.module->ports)
    {
        const uint32_t before = all();
        for (uint32_t i = 0; i < port.lines; ++i)
            _lines.push_back({&terminalOf(module, "PFI" + std::to_string(count()))});
        if (port.direction == tPortDirection::input) _inputsOnly |= all() & ~before;
        if (port.direction == tPortDirection::output) _outputsOnly |= all() & ~before;
    }
    _drive(_outputsOnly);
    setFilter({});
}

template <class IsHigh> uint32_t tModuleLines::_collect(IsHigh isHigh) const
{
    uint32_t levels = 0;
    for (uint32_t line = 0; line < count(); ++line) levels |= uint32_t{isHigh(_lines[line])} << line;
    return levels;
}

uint32_t tModuleLines::levelsAt(tTime time) const
{
    return _collect([&](const tLine& line) { return line.pin->signal().levelAt(time); });
}

uint32_t tModuleLines::latchedAt(tTime time) const
{
    return _collect([&](const tLine& line) { return line.latch->levelAt(time); });
}

uint32_t tModuleLines::sensedAt(tTime time) const
{
    return _collect([&](const tLine& line) { return line.sensed->levelAt(time); });
}

void tModuleLines::apply(const std::vector<std::pair<tTime, uint32_t>>& levels)
{
    const uint32_t atFirst = levelsAt(now() - instant);
    for (uint32_t line = 0; line < count(); ++line)
    {
        std::vector<tTime> edges;
        uint32_t before = atFirst;
        for (const auto& [time, next] : levels)
            if ((std::exchange(before, next) ^ next) >> line & 1) edges.push_back(time);
        pin(line).apply(edgesAt(std::move(edges), atFirst >> line & 1));
    }
}

void tModuleLines::setDirections(uint32_t lines, uint32_t outputs)
{
    lines &= all() & ~(_inputsOnly | _outputsOnly);
    _drive((_driven & ~lines) | (outputs & lines));
}

void tModuleLines::_drive(uint32_t lines)
{
    for (const uint32_t line : linesIn(std::exchange(_driven, lines) ^ lines))
        pin(line).setLatch(lines >> line & 1 ? _lines[line].latch : nullptr);
}

void tModuleLines::write(uint32_t lines, uint32_t levels)
{
    const uint32_t before = latchedAt(now() - instant);
    for (const uint32_t line : linesIn(lines & all()))
    {
        const bool wasHigh = before >> line & 1;
        feedLatch(line, wasHigh == (levels >> line & 1) ? steadyLevel(wasHigh) : edgesAt({now()}, wasHigh));
    }
}

void tModuleLines::setFilter(tTime shortestPulse)
{
    for (tLine& line : _lines)
    {
        // This pointer doesn't own the signal: a terminal lasts as long as its module.
        const tDigitalSignal unfiltered(tDigitalSignal(), &line.pin->signal());
        line.sensed->continueWith(
            shortestPulse == tTime() ? unfiltered : std::make_shared<tPulseFilter>(*unfiltered, shortestPulse));
    }
}

bool tModuleLines::claim(uint32_t primitiveID, uint32_t lines)
{
    for (const auto& [id, claimed] : _claims)
        if (claimed & lines) return false;
    _claims[primitiveID] |= lines;
    return true;
}

void tModuleLines::listLeftovers(std::vector<std::string>& leftovers) const
{
    for (const auto& [id, claimed] : _claims)
        for (const uint32_t line : linesIn(claimed)) leftovers.push_back("line " + std::to_string(line));
}

void tModuleLines::deviceWasReset()
{
    write(all(), 0);
    _drive(_outputsOnly);
    setFilter({});
    _claims.clear();
    periodTicks.clear();
}

}
