// Plays the two interfaces between a chassis and the module in a slot: the serial one (SPI) and the high-speed one
// (HSI). Their records tell the format in which chassis and module talk. A module understands only its own format,
// which is the one in its caps, so a wrong record is refused when it is committed.
#include "kvmior/records/moduleRecords.h"
#include "kvmiorlp/moduleCaps.h"
#include "kvmiorlp/tKMODCartridgeCaps.h"
#include "numbers/controls.h"
#include "os/debugOutput.h"
#include "records.h"
#include "simulatedProducts.h"

using namespace nKVMRX100;

namespace nSimulation
{
namespace
{

// Each record also describes the backplane, which has to be that of the chassis.
bool isLayoutOf(const tProductDescriptor& chassis, const tBackplaneLayout& layout)
{
    const tChassisCaps& caps = *chassis.chassisCaps;
    return layout.slotCount == caps.slotPositions && layout.segmentCount == caps.segments &&
           layout.slotsPerSegment == caps.slotStride;
}

// Compares the record with the module's own parameters. The same interface also leads to the memories in the sensors of
// some modules, with parameters of its own.
bool understands(const tProductDescriptor& module, const tKMODCartridgeSPISettings::tBusRecord& bus)
{
    constexpr uint32_t tedsMode = 3;
    const auto has = [&](uint32_t word0, uint32_t word1, uint32_t word3, uint32_t word4) {
        return bus.parameter0 == word0 && static_cast<uint32_t>(bus.parameter1) == word1 &&
               static_cast<uint32_t>(bus.parameter3) == word3 && bus.parameter4 == word4;
    };
    const std::array<uint32_t, 6>& own = module.moduleCaps->spi;
    const auto inputWord = static_cast<uint32_t>(bus.parameter2);
    if (has(own[0], own[1], own[3], own[4])) return inputWord == own[2] || inputWord == 0;
    const tTEDSCaps* teds = module.tedsCaps;
    return teds && has(teds->interfaceWords[0], teds->interfaceWords[1], tedsMode, teds->interfaceWords[2]);
}

bool understands(const tProductDescriptor& module, const tKMODCartridgeHSISettings::tLinkRecord& link)
{
    if (!module.moduleCaps->hsi) return false;
    const std::array<uint32_t, 4>& words = *module.moduleCaps->hsi;
    const auto& in = link.input;
    const auto& out = link.output;
    const bool hearsInput = in.parameter0 == words[0] && static_cast<uint32_t>(in.parameter1) == words[1] &&
                            in.parameter2 == words[2] && static_cast<uint32_t>(in.parameter3) == words[3];
    const bool hearsOutput = static_cast<uint32_t>(out.parameter1) == words[1] && out.parameter2 == words[2] &&
                             static_cast<uint32_t>(out.parameter3) == words[3];
    return (link.isInput || link.isOutput) && (!link.isInput || hearsInput) && (!link.isOutput || hearsOutput);
}

// One primitive for both interfaces. `settings` is the member of the record that has the format.
template <class Record, auto settings> class tSerialLink : public tSimulatedPrimitive
{
public:
    static inline tClassKey<tSerialLink> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tSimulatedPrimitive>(this, key); }

    using tSimulatedPrimitive::tSimulatedPrimitive;

    void configure(tStatus2& status) override { readRecord(*this, _record, status); }

private:
    tAnswer _answer(tSimulation& simulation, uint32_t code, const tBytes& in) override
    {
        const tGeneralIdentifier& slot = _record.client.resource;
        tDevice* chassis = code == controls::supervisor::commit ? simulation.findDevice(slot.getGUID()) : nullptr;
        tDevice* module = chassis ? moduleAt(*chassis, static_cast<uint32_t>(slot.getIndex())) : nullptr;
        const auto& format = _record.*settings;
        if (module && !(understands(*productOf(*module), format) && isLayoutOf(*productOf(*chassis), format.backplane)))
        {
            outputDebugString((module->name + " doesn't understand the format of its link\n").c_str());
            return {.status = statuses::internalFault};
        }
        return tSimulatedPrimitive::_answer(simulation, code, in);
    }

    Record _record;
};

constexpr std::string_view spiName = "nKVMRX100::tKMODCartridgeSPISupervisor";
constexpr std::string_view hsiName = "nKVMRX100::tKMODCartridgeHSISupervisor";

const tPrimitiveRegistration<tSerialLink<tKMODCartridgeSPISettings, &tKMODCartridgeSPISettings::bus>, spiName> spi;
const tPrimitiveRegistration<tSerialLink<tKMODCartridgeHSISettings, &tKMODCartridgeHSISettings::link>, hsiName> hsi;

}
}
