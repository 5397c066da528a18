// Plays clocked digital output: each line follows its bit of the scan that is out. The engine is that of
// `engines/outputController.h`. Before it starts, the lines have to be *primed* with their first values; those that
// weren't stay as they are.
#include "digital/ports.h"
#include "engines/outputController.h"
#include "kvmior/records/digitalLineRecords.h"
#include "kvmior/records/resourceNames.h"
#include "numbers/controls.h"
#include "os/debugOutput.h"

using namespace nKVMRX100;
using namespace controls::primitive;

namespace nSimulation
{
namespace
{

// The signal on one line during a task.
class tClockedLine final : public iDigitalSignal
{
public:
    tClockedLine(std::shared_ptr<const tOutputRun> run, size_t bit, bool levelAtFirst)
        : _run(std::move(run)), _bit(bit), _levelAtFirst(levelAtFirst)
    {}

    bool levelAt(tTime time) const override
    {
        const std::span<const uint8_t> scan = _run->scanAt(time);
        return scan.empty() ? _levelAtFirst : scan[_bit / 8] >> _bit % 8 & 1;
    }

    tEdges countEdges(tEdge edge, tTime from, tTime until, uint64_t most) const override
    {
        tEdges edges;
        bool level = levelAt(from - instant);
        // A search for the next edge mustn't go on for ever. Within two rounds of the buffer all that was written has
        // been out, so a line that hasn't moved by then never will.
        for (uint64_t quietTicks = 0; edges.count < most && quietTicks <= 2 * _run->scansWritten();)
        {
            const tEdges tick = _run->ticks(from, until, 1);
            if (tick.count == 0) break;
            const bool moves = std::exchange(level, levelAt(tick.last)) != level;
            if (moves && level == (edge == tEdge::rising)) edges.add(tick);
            quietTicks = moves || tick.last < now() ? 0 : quietTicks + 1;
            from = tick.last + instant;
        }
        return edges;
    }

private:
    const std::shared_ptr<const tOutputRun> _run;
    const size_t _bit;
    const bool _levelAtFirst;
};

// Plays the priming of digital outputs. Its record tells by which of three commands that has to be done, so another one
// has no effect.
class tPriming : public tSimulatedPrimitive
{
public:
    static inline tClassKey<tPriming> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tSimulatedPrimitive>(this, key); }

    using tSimulatedPrimitive::tSimulatedPrimitive;

    void bind(nKVRTL100::iDriverProxyProvider& runtime, tStatus2&) override { _runtime = &runtime; }
    void configure(tStatus2& status) override
    {
        readRecord(*this, _record, status);
        _isDone = false;
    }

    // Tells whether the lines are ready for this engine. A controller's engine sees to serial modules itself, when its
    // record names this primitive.
    bool isDoneFor(const tOutputTimingControllerSettings& engine) const
    {
        return _isDone || (isForSerialPorts() && engine.controller.primingID == getID());
    }

private:
    bool isForSerialPorts() const { return _record.priming.mode == tVardoChassisDOPrimingSettings::serialPorts; }

    tAnswer _answer(tSimulation& simulation, uint32_t code, const tBytes& in) override
    {
        if (code != primeOutputsDirectly && code != primeOutputs && code != primeOutputsAtStart)
            return tSimulatedPrimitive::_answer(simulation, code, in);
        const uint32_t fitting = _record.priming.direct ? primeOutputsDirectly
                                 : isForSerialPorts()   ? primeOutputsAtStart
                                                        : primeOutputs;
        if (code == fitting && (_record.priming.direct || isAdaptorReady())) _isDone = true;
        return {};
    }

    // Unless they are given directly, the first values take the way of all later ones, through the adaptor of the data
    // stream.
    bool isAdaptorReady() const
    {
        tStatus2 dropped;
        const auto* adaptor = castTo<tSimulatedPrimitive>(_runtime->getPrimitiveSupervisor(_record.adaptorID, dropped));
        return adaptor && adaptor->hasAccepted(controls::supervisor::prepareStart);
    }

    nKVRTL100::iDriverProxyProvider* _runtime = nullptr;
    tVardoChassisDOPrimingSettings _record;
    bool _isDone = false;
};

// Connects the lines of a task that starts, if its modules are set up, were primed, and agree with the stream on the
// size of a scan.
void connectLines(const tOutputStart& start)
{
    const std::optional<tLineLayout> layout = layOutLines({start.chassis, start.runtime, start.engine, true});
    if (!layout) return;
    const auto* priming = castTo<tPriming>(holderIn(start.runtime, start.chassis, resourceNames::doPriming, 0));
    if (!start.record.output.singlePoint && !(priming && priming->isDoneFor(start.record)))
        return outputDebugString("The digital outputs are silent: they weren't primed\n");
    if (layout->bytes != start.run->scanBytes())
        return outputDebugString("The digital outputs are silent: the stream's scans aren't of their size\n");

    for (const tStreamedLines& port : layout->modules)
    {
        const uint32_t before = port.module->latchedAt(now());
        for (const uint32_t line : linesIn(port.lines & port.module->all()))
            port.module->feedLatch(
                line, std::make_shared<tClockedLine>(start.run, 8 * port.byteOffset + line, before >> line & 1));
    }
}

constexpr std::string_view dynamicName = "nKVMRX100::tVardoChassisDOPrimingSupervisor";
constexpr std::string_view staticName = "nKVMRX100::tVardoChassisStaticDOPrimingSupervisor";

const tPrimitiveRegistration<tPriming, dynamicName> dynamicPriming;
const tPrimitiveRegistration<tPriming, staticName> staticPriming;
const tOutputRegistration lines{resourceNames::cdoTiming, connectLines};

}
}
