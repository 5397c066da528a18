// Plays the front end of an analog-input module, as far as it answers questions and takes settings while its task is
// reserved. Its record names the module, the channels and the settings of a power channel. No channel ever has a fault.
// What the front end converts is in `tInputModule.h`.
#include "kvmior/records/analogInputRecords.h"
#include "moduleMemories.h"
#include "numbers/controls.h"
#include "records.h"

namespace nSimulation
{
namespace
{

using namespace controls::primitive;

// Each of these asks for one kind of fault, and is answered by a word for each channel.
constexpr uint32_t channelStatusQueries[] = {readAIStatus1, readAIStatus2,  readAIStatus3,  readAIStatus4,
                                             readAIStatus5, readAIStatus6,  readAIStatus7,  readAIStatus8,
                                             readAIStatus9, readAIStatus10, readAIStatus11, readAIStatus12};
// Each of these changes a setting of a power channel while the task runs.
constexpr uint32_t powerSettings[] = {writePowerFirstSetpoint, writePowerSecondSetpoint,   writePowerOutputSetting,
                                      writePowerSense,         writePowerSetpointCodeMode, writePowerSetting4118};

class tFrontEnd : public tSimulatedPrimitive
{
public:
    using tSimulatedPrimitive::tSimulatedPrimitive;

    void reserve(tStatus2& status) override
    {
        nKVMRX100::tAIScanningFrontEndSettings record;
        readRecord(*this, record, status);
        _module = record.module.resource.getGUID();
        _channelCount = record.frontEnd.channels.size();
        _isOutputOn = record.frontEnd.power.outputSetting != 0;

        tSimulation* simulation = tSimulation::inUse();
        if (!simulation || !record.frontEnd.power.reset) return;
        const auto guard = simulation->lock();
        if (tDevice* module = simulation->findDevice(_module)) ++module->states.get<tPowerSupply>().resets;
    }

private:
    tAnswer _answer(tSimulation& simulation, uint32_t code, const tBytes& in) override
    {
        if (std::ranges::count(channelStatusQueries, code)) return {tBytes(_channelCount * sizeof(uint32_t))};
        if (code == readPowerStatus) return {bytesOf(uint32_t{_isOutputOn})};
        if (std::ranges::count(powerSettings, code))
        {
            if (in.size() != sizeof(uint32_t)) return {.status = statuses::internalFault};
            if (code == writePowerOutputSetting) _isOutputOn = numberAt<uint32_t>(in, 0) != 0;
            return {};
        }
        const tDevice* module = simulation.findDevice(_module);
        if (code == readTemperatureWord && module && !module->temperatureWords.empty())
            return {bytesOf(module->temperatureWords[0])};
        return tSimulatedPrimitive::_answer(simulation, code, in);
    }

    tGUID _module;
    size_t _channelCount = 0;
    bool _isOutputOn = false;
};

constexpr std::string_view name = "nKVMRX100::tKMODCartridgeAIScanningFrontEndSupervisor";
const tPrimitiveRegistration<tFrontEnd, name> registration;

}
}
