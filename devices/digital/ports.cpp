#include "digital/ports.h"

#include "kvdgru/digitalStreams.h"
#include "kvmior/records/digitalLineRecords.h"
#include "kvmior/records/moduleRecords.h"
#include "kvmior/records/resourceNames.h"
#include "kvmior/records/transferRecords.h"
#include "kvmiorlp/moduleCaps.h"
#include "numbers/controls.h"
#include "os/debugOutput.h"
#include "sim/resources.h"
#include "simulatedProducts.h"
#include "watchdog.h"

using namespace nKVMRX100;
using namespace controls::supervisor;
using nKVRTL100::iDriverProxyProvider;

namespace nSimulation
{
namespace
{

// How long a write on demand takes.
constexpr tTime writeTime = std::chrono::microseconds(1);
// A port of the chassis itself has 32 lines, which are the eight lines of four slots.
constexpr uint32_t slotsOfOwnPort = 4;
constexpr size_t wordBytes = 4;

const tChassisCaps& capsOf(tDevice& chassis)
{
    return *productOf(chassis)->chassisCaps;
}

bool isSerial(tDevice& module)
{
    return productOf(module)->dioCaps.module->serial.has_value();
}

// Answers null for a slot without a digital module.
tDevice* digitalModuleAt(tDevice& chassis, uint32_t position)
{
    tDevice* module = moduleAt(chassis, position);
    return module && linesOf(*module).count() != 0 ? module : nullptr;
}

// Which lines of a port lead to which module.
struct tWiring
{
    tDevice* module;
    uint32_t firstBit;

    // Takes the module's lines out of a set of the port's lines.
    uint32_t share(uint32_t ofPort) const { return ofPort >> firstBit & linesOf(*module).all(); }
};

// Answers which modules are behind a port. The ports are numbered like this: two for each segment of the chassis, in
// which each slot has a byte, and of which the second serves the first four slots; then a parallel port for each slot
// position; then a serial one for each.
std::vector<tWiring> wiringOf(tDevice& chassis, uint32_t port)
{
    const tChassisCaps& caps = capsOf(chassis);
    std::vector<tWiring> wiring;
    const auto wire = [&](uint32_t position, uint32_t firstBit, bool serial) {
        tDevice* module = digitalModuleAt(chassis, position);
        if (module && isSerial(*module) == serial) wiring.push_back({module, firstBit});
    };
    if (port >= caps.digitalPorts)
        wire((port - caps.digitalPorts) % caps.slotPositions, 0, port - caps.digitalPorts >= caps.slotPositions);
    for (uint32_t byte = 0; port < caps.digitalPorts && byte < slotsOfOwnPort; ++byte)
        wire(port / 2 * caps.slotStride + (port % 2 == 0 ? slotsOfOwnPort : 0) + byte, 8 * byte, false);
    return wiring;
}

// One module as the primitives of a runtime and the routes have set it up. The functions answer what keeps it from
// doing its work, or null.
class tSlot
{
public:
    tSlot(iDriverProxyProvider& runtime, tDevice& chassis, tDevice& module)
        : _runtime(runtime), _chassis(chassis), _module(module), _place(slotPlaceOf(chassis, module))
    {}

    // Looks at what any access needs: committed blocks, and for a serial module the pulse that shifts its lines.
    const char* whyUnreachable() const
    {
        using namespace resourceNames;
        for (const std::string_view name : {cartridgeMiscellaneous, cartridgeProcessor, cartridgeSPI})
        {
            const tSimulatedPrimitive* block = holderIn(_runtime, _chassis, name, _place.position);
            const bool isNeeded = name != cartridgeSPI || isSerial(_module);
            if (isNeeded && !(block && block->hasAccepted(commit))) return "a block of its slot isn't committed";
        }
        if (!isSerial(_module)) return nullptr;
        const tSimulatedTerminal& pulse = _terminal("ConvertPulse");
        if (!pulse.source() || !_serialClock().isFedBy(pulse)) return "it gets no convert pulse";
        return _terminal("Timer").isFedBy(_terminal("PicoBlaze")) ? nullptr : "its processor doesn't run its timer";
    }

    // Looks at what a module needs to stream through its own FIFO. Also tells how many bytes it has in a scan.
    const char* whyNotStreaming(const tLineStream& stream, size_t& bytes) const
    {
        const tSimulatedPrimitive* fifo =
            holderIn(_runtime, _chassis, resourceNames::cartridgeDataMemory, _place.position);
        tKMODCartridgeFIFOSettings record;
        if (fifo) withDroppedStatus([&](tStatus2& dropped) { readRecord(*fifo, record, dropped); });
        if (!fifo || !fifo->hasAccepted(commit) || !fifo->hasAccepted(prepareStart)) return "its FIFO isn't started";
        bytes = record.frameBytes;
        if ((record.isOutput != 0) != stream.isOutput || 8 * bytes < linesOf(_module).count())
            return "its FIFO is set up for something else";

        const tSimulatedTerminal& clock =
            isSerial(_module) ? _serialClock() : _terminal(stream.isOutput ? "DOUpdate" : "DIConvert");
        if (!clock.isFedBy(stream.engine.sampleClock)) return "it doesn't get the sample clock";
        const bool needsZero = isSerial(_module) || !stream.isOutput;
        if ((needsZero && !_terminal("ActionBitZero").source()) ||
            (stream.isOutput && !_terminal("ActionBitOne").source()))
            return "an action bit isn't routed";
        return nullptr;
    }

    // Looks whether the lines of an output are routed to the FIFO that has their samples.
    const char* whyNotDrivenBy(const std::string& fifo, uint32_t lines) const
    {
        const std::string port = segmentPrefix(capsOf(_chassis), _place.segment) + "_slot" +
                                 std::to_string(_place.withinSegment + 1) + "/port0/line";
        for (const uint32_t line : linesIn(lines))
            if (terminalOf(_chassis, port + std::to_string(line)).source() != &terminalOf(_chassis, fifo))
                return "a line isn't routed to the FIFO";
        return nullptr;
    }
    // The part of the timing chip's FIFO that belongs to the slot.
    std::string lane() const { return "TMX5DigitalFifoLane" + std::to_string(_place.withinSegment); }

private:
    tSimulatedTerminal& _terminal(const char* name) const { return terminalOf(_chassis, _place.name + "/" + name); }
    tSimulatedTerminal& _serialClock() const { return terminalOf(_module, "dio/SampleClock"); }

    iDriverProxyProvider& _runtime;
    tDevice& _chassis;
    tDevice& _module;
    const tSlotPlace _place;
};

// Writes the reason to the debug output, if there is one, and answers whether there is.
bool tellSilence(const tDevice& module, const char* reason)
{
    if (reason) outputDebugString((module.name + " is silent: " + reason + "\n").c_str());
    return reason != nullptr;
}

// Plays a digital port. Its record tells the lines that a task uses and which of them are outputs. The task reads and
// writes them on demand, or holds them for its engine. Two tasks can use one port as long as they use different lines.
class tPort : public tSimulatedPrimitive
{
public:
    static inline tClassKey<tPort> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tSimulatedPrimitive>(this, key); }

    using tSimulatedPrimitive::tSimulatedPrimitive;
    ~tPort() override { _giveBack(); }

    void bind(iDriverProxyProvider& runtime, tStatus2&) override { _runtime = &runtime; }
    void reserve(tStatus2&) override;
    void unreserve(tStatus2&) override { _giveBack(); }

    uint32_t committedLines() const { return hasAccepted(commit) ? _record.lines : 0; }
    const std::vector<tWiring>& wiring() const { return _wiring; }

private:
    tAnswer _answer(tSimulation&, uint32_t code, const tBytes& in) override;
    tAnswer _transfer(uint32_t code, uint32_t lines, uint32_t levels);
    tAnswer _serveSerialModule(uint32_t code, const tBytes& in);
    void _setSerialDirections(uint32_t lines);
    void _giveBack();

    iDriverProxyProvider* _runtime = nullptr;
    tKMODChassisImmedDigSettings _record;
    tDevice* _chassis = nullptr;
    std::vector<tWiring> _wiring;
    // The modules on which it has reserved lines.
    std::vector<tGUID> _claims;
};

void tPort::reserve(tStatus2& status)
{
    readRecord(*this, _record, status);
    tSimulation* simulation = tSimulation::inUse();
    if (status.isError() || !simulation) return;
    const auto guard = simulation->lock();
    tDevice* serialModule = simulation->findDevice(_record.moduleResource.getGUID());
    _chassis = simulation->findDevice(serialModule ? serialModule->parent : _record.resource.getGUID());
    if (!_chassis || !productOf(*_chassis) || !productOf(*_chassis)->dioCaps.chassis)
        report(status, statuses::notSupported);
    if (status.isError()) return;

    _wiring = serialModule ? std::vector<tWiring>{{serialModule, 0}}
                           : wiringOf(*_chassis, static_cast<uint32_t>(_record.resource.getIndex()));
    for (const tWiring& wires : _wiring)
    {
        const uint32_t lines = wires.share(_record.claimedLines);
        if (lines != 0 && simulation->hasVanished(wires.module->name))
            report(status, statuses::connectionLost50405).item(reportItem::deviceGUID, wires.module->guid);
        else if (linesOf(*wires.module).claim(getID(), lines))
            _claims.push_back(wires.module->guid);
        else
            report(status, statuses::deviceTaken).item(reportItem::deviceGUID, wires.module->guid);
    }
}

void tPort::_giveBack()
{
    tSimulation* simulation = tSimulation::inUse();
    if (!simulation) return;
    const auto guard = simulation->lock();
    for (const tGUID& guid : std::exchange(_claims, {}))
        if (tDevice* module = simulation->findDevice(guid)) linesOf(*module).giveBack(getID());
}

tAnswer tPort::_answer(tSimulation& simulation, uint32_t code, const tBytes& in)
{
    namespace portOperation = nKVDGR100::portOperation;
    using namespace controls::primitive;
    const uint32_t lines = numberAt<uint32_t>(in, 0) & _record.lines, levels = numberAt<uint32_t>(in, sizeof(uint32_t));
    switch (code)
    {
    case portOperation::read:
    case portOperation::write: return _transfer(code, lines, levels);
    case portOperation::drive:
        _record.outputLines = (_record.outputLines & ~lines) | (levels & lines);
        _setSerialDirections(lines);
        return {};
    case readLineStatus:
    case readModuleStatus:
    case writeLinePeriods: return _serveSerialModule(code, in);
    case commit:
        _setSerialDirections(_record.directedLines);
        if (!_wiring.empty() && !_record.linePeriodTicks.empty())
            linesOf(*_wiring[0].module)
                .periodTicks.assign(_record.linePeriodTicks.begin(), _record.linePeriodTicks.end());
        break;
    }
    return tSimulatedPrimitive::_answer(simulation, code, in);
}

// A parallel module has a primitive of its own for its directions.
void tPort::_setSerialDirections(uint32_t lines)
{
    for (const tWiring& wires : _wiring)
        if (isSerial(*wires.module)) sendDirections(*wires.module, lines, _record.outputLines);
}

tAnswer tPort::_transfer(uint32_t code, uint32_t lines, uint32_t levels)
{
    const bool writes = code == nKVDGR100::portOperation::write;
    if (!hasAccepted(commit) || (writes && !_record.hasOutputs)) return {.status = statuses::internalFault};
    uint32_t sensed = 0;
    for (const tWiring& wires : _wiring)
    {
        if (wires.share(_record.lines) == 0) continue;
        if (tellSilence(*wires.module, tSlot(*_runtime, *_chassis, *wires.module).whyUnreachable()))
            return {.status = statuses::internalFault};
        if (writes) sendLevels(*wires.module, wires.share(lines), wires.share(levels));
        sensed |= linesOf(*wires.module).sensedAt(now()) << wires.firstBit;
    }
    if (!writes) return {bytesOf(sensed)};
    waitUntil(now() + writeTime);
    return {};
}

// Answers the status of a serial module, and takes the periods of its lines.
tAnswer tPort::_serveSerialModule(uint32_t code, const tBytes& in)
{
    if (_wiring.empty() || !isSerial(*_wiring[0].module)) return {.status = statuses::notSupported};
    tModuleLines& module = linesOf(*_wiring[0].module);
    if (code == controls::primitive::readLineStatus) return {bytesOf(module.faultyLines)};
    if (code == controls::primitive::readModuleStatus) return {bytesOf(module.statusWord)};

    if (numberAt<uint32_t>(in, 0) != module.count() || in.size() != (module.count() + 1) * sizeof(uint32_t))
        return {.status = statuses::internalFault};
    module.periodTicks.resize(module.count());
    for (uint32_t line = 0; line < module.count(); ++line)
        module.periodTicks[line] = numberAt<uint32_t>(in, (line + 1) * sizeof(uint32_t));
    _record.linePeriodTicks.clear();
    return {};
}

constexpr std::string_view portName = "nKVMRX100::tKMODChassisDigSupervisor";

const tPrimitiveRegistration<tPort, portName> port;

// Finds the port with that number in the task.
const tPort* portIn(const tLineStream& stream, uint32_t number)
{
    return castTo<tPort>(holderIn(stream.runtime, stream.chassis, nKVDGR100::kImmedDigPrimName, number));
}

// Lays out the samples that come through the chip's own FIFO: a word for each of the segment's own ports that is in
// use, but none of the first without the second.
bool appendLanes(const tLineStream& stream, uint32_t segment, tLineLayout& layout)
{
    const bool usesFirst = portIn(stream, 2 * segment) != nullptr;
    for (const uint32_t number : {2 * segment, 2 * segment + 1})
    {
        const tPort* own = portIn(stream, number);
        for (const tWiring& wires : own ? own->wiring() : std::vector<tWiring>())
        {
            const uint32_t lines = wires.share(own->committedLines());
            if (lines == 0) continue;
            const tSlot slot(stream.runtime, stream.chassis, *wires.module);
            if (tellSilence(*wires.module, slot.whyUnreachable()) ||
                tellSilence(*wires.module, slot.whyNotDrivenBy(slot.lane(), lines)))
                return false;
            layout.modules.push_back({&linesOf(*wires.module), lines, layout.bytes + wires.firstBit / 8});
        }
        if (own || usesFirst) layout.bytes += wordBytes;
    }
    return true;
}

// Answers which slots of a segment stream through their own FIFOs. The record of the segment's data adaptor tells that.
uint32_t slotsOfAdaptor(const tLineStream& stream, uint32_t segment)
{
    const tSimulatedPrimitive* adaptor = holderIn(stream.runtime, stream.chassis, resourceNames::dmaAdaptor, segment);
    if (!adaptor || !adaptor->hasAccepted(commit) || !adaptor->hasAccepted(prepareStart)) return 0;
    tKMOD_DMAAdaptorSettings record;
    withDroppedStatus([&](tStatus2& dropped) { readRecord(*adaptor, record, dropped); });
    return (record.stream.isInput == 0) == stream.isOutput ? record.stream.slotMask : 0;
}

// Lays out the samples that come through the modules' own FIFOs: side by side, and filled up to whole words.
bool appendFrames(const tLineStream& stream, uint32_t segment, tLineLayout& layout)
{
    const tChassisCaps& caps = capsOf(stream.chassis);
    for (const uint32_t within : linesIn(slotsOfAdaptor(stream, segment)))
    {
        const uint32_t position = segment * caps.slotStride + within;
        tDevice* module = digitalModuleAt(stream.chassis, position);
        if (!module) return !tellSilence(stream.chassis, "a slot of its stream has no digital module");
        const tPort* ofSlot =
            portIn(stream, caps.digitalPorts + position + (isSerial(*module) ? caps.slotPositions : 0));
        const uint32_t lines = ofSlot ? ofSlot->committedLines() : 0;

        const tSlot slot(stream.runtime, stream.chassis, *module);
        size_t bytes = 0;
        const char* reason = lines == 0 ? "its port isn't committed" : slot.whyUnreachable();
        if (!reason) reason = slot.whyNotStreaming(stream, bytes);
        if (!reason && stream.isOutput && !isSerial(*module)) reason = slot.whyNotDrivenBy("TalsaDigitalFifo", lines);
        if (tellSilence(*module, reason)) return false;
        // All lines of an input come, whether or not they were asked for.
        layout.modules.push_back({&linesOf(*module), stream.isOutput ? lines : linesOf(*module).all(), layout.bytes});
        layout.bytes += bytes;
    }
    layout.bytes = (layout.bytes + wordBytes - 1) / wordBytes * wordBytes;
    return true;
}

// Tells whether the task has set up any module. One that names only ports of the chassis sets up none.
bool hasModule(const tLineStream& stream)
{
    for (uint32_t position = 0; position < capsOf(stream.chassis).slotPositions; ++position)
        if (holderIn(stream.runtime, stream.chassis, resourceNames::cartridgeMiscellaneous, position)) return true;
    return false;
}

}

tSimulatedPrimitive* holderIn(iDriverProxyProvider& runtime, tDevice& device, std::string_view name, uint32_t index)
{
    tStatus2 dropped;
    for (const uint32_t id : holdersOf(device, name, static_cast<int32_t>(index)))
        if (auto* primitive = castTo<tSimulatedPrimitive>(runtime.getPrimitiveSupervisor(id, dropped)))
            return primitive;
    return nullptr;
}

std::optional<tLineLayout> layOutLines(const tLineStream& stream)
{
    if (tellSilence(stream.chassis, hasModule(stream) ? nullptr : "its task has set up no module")) return {};
    tLineLayout layout;
    for (uint32_t segment = 0; segment < capsOf(stream.chassis).segments; ++segment)
        if ((stream.isOutput && !appendLanes(stream, segment, layout)) || !appendFrames(stream, segment, layout))
            return {};
    if (tellSilence(stream.chassis, layout.modules.empty() ? "no slot is in its digital stream" : nullptr)) return {};
    return layout;
}

}
