// Plays the two parts of a digital module that set up its lines: their directions, and their filter.
#include "digitalLines.h"
#include "kvmior/records/digitalLineRecords.h"
#include "numbers/controls.h"
#include "records.h"
#include "simulatedProducts.h"
#include "watchdog.h"

using namespace nKVMRX100;

namespace nSimulation
{
namespace
{

using namespace controls::supervisor;

// Gives the lines of a module their directions. Its record names the module and the lines that it drives. A command can
// change them while the task runs.
class tLineDirection : public tSimulatedPrimitive
{
public:
    using tSimulatedPrimitive::tSimulatedPrimitive;

    void configure(tStatus2& status) override { readRecord(*this, _record, status); }

private:
    tAnswer _answer(tSimulation& simulation, uint32_t code, const tBytes& in) override
    {
        auto& direction = _record.direction;
        tDevice* module = simulation.findDevice(direction.resource.getGUID());
        if (!module) return {.status = statuses::connectionLost50405};
        if (code == commit)
            sendDirections(*module, direction.undrivenLines | direction.drivenLines, direction.drivenLines);
        if (code != controls::primitive::setTristate) return tSimulatedPrimitive::_answer(simulation, code, in);

        if (in.size() != 4 * sizeof(uint32_t)) return {.status = statuses::internalFault};
        const uint32_t lines = numberAt<uint32_t>(in, 0), driven = numberAt<uint32_t>(in, sizeof(uint32_t)) & lines;
        // No new record comes while the task holds its hardware, so the next commit goes by this one.
        direction.drivenLines = (direction.drivenLines & ~lines) | driven;
        direction.undrivenLines = (direction.undrivenLines | lines) & ~driven;
        sendDirections(*module, lines, driven);
        return {};
    }

    tKMODCartridgeDIODirectionSettings _record;
};

// The one filter for all lines of a module. Its record names the slot, and tells how many ticks of the chassis's
// timebase a level has to last.
class tLineFilter : public tSimulatedPrimitive
{
public:
    using tSimulatedPrimitive::tSimulatedPrimitive;

    void configure(tStatus2& status) override { readRecord(*this, _record, status); }

private:
    tAnswer _answer(tSimulation& simulation, uint32_t code, const tBytes& in) override
    {
        tDevice* chassis = simulation.findDevice(_record.resource.getGUID());
        tDevice* module = chassis ? moduleAt(*chassis, static_cast<uint32_t>(_record.resource.getIndex())) : nullptr;
        if (!module) return {.status = statuses::connectionLost50405};
        const long double ticks = 2 * (_record.filterCount + 1.0L);
        if (code == commit) linesOf(*module).setFilter(timeOf(ticks / productOf(*chassis)->timebaseCaps->baseRate));
        if (code == uncommit) linesOf(*module).setFilter({});
        return tSimulatedPrimitive::_answer(simulation, code, in);
    }

    tKMODCartridgeLineFilterSettings _record;
};

constexpr std::string_view directionName = "nKVMRX100::tKMODCartridgeDIODirectionSupervisor";
constexpr std::string_view filterName = "nKVMRX100::tKMODCartridgeLineFilterSupervisor";

const tPrimitiveRegistration<tLineDirection, directionName> direction;
const tPrimitiveRegistration<tLineFilter, filterName> filter;

}
}
