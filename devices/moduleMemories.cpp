#include "moduleMemories.h"

#include "eepromImage.h"
#include "kvmior/records/moduleRecords.h"
#include "kvmior/records/tTEDSSettings.h"
#include "numbers/controls.h"
#include "records.h"
#include "simulatedProducts.h"

using namespace nKVMRX100;
using namespace controls::primitive;

namespace nSimulation
{
namespace
{

const tAnswer malformed{.status = statuses::unknownValue};
const tAnswer beyondTheEnd{.status = statuses::eepromAddressOutOfRange};

tAnswer readFrom(const tBytes& memory, uint32_t address, uint32_t count)
{
    if (uint64_t{address} + count > memory.size()) return beyondTheEnd;
    return {tBytes(memory.begin() + address, memory.begin() + address + count)};
}

// Writes the last bytes of a request. Its head has told their number, so the sizes have to agree.
tAnswer writeTo(tBytes& memory, uint64_t address, uint64_t count, const tBytes& in, size_t headSize)
{
    if (in.size() != headSize + count) return malformed;
    if (address + count > memory.size()) return beyondTheEnd;
    std::copy(in.begin() + static_cast<ptrdiff_t>(headSize), in.end(),
              memory.begin() + static_cast<ptrdiff_t>(address));
    return {};
}

// The base of primitives that serve commands of their own on the device which their record names. A device that is gone
// answers `connectionLost50405`.
template <class Record> class tBlockOfDevice : public tSimulatedPrimitive
{
public:
    using tSimulatedPrimitive::tSimulatedPrimitive;

    void bind(nKVRTL100::iDriverProxyProvider& runtime, tStatus2& status) override
    {
        _runtime = &runtime;
        readRecord(*this, _record, status);
    }

protected:
    // Answers a command, or nothing for one that isn't its own.
    virtual std::optional<tAnswer> _serve(tDevice&, uint32_t code, const tBytes& in) = 0;

    // Finds another primitive of the same runtime, or null when there is none.
    const tSimulatedPrimitive* _neighbour(uint32_t id) const
    {
        tStatus2 status;
        return castTo<tSimulatedPrimitive>(_runtime->getPrimitiveSupervisor(id, status));
    }

    Record _record;

private:
    tAnswer _answer(tSimulation& simulation, uint32_t code, const tBytes& in) override
    {
        tDevice* device = simulation.findDevice(_record.resource.getGUID());
        if (!device || simulation.hasVanished(device->name)) return {.status = statuses::connectionLost50405};
        const std::optional<tAnswer> own = _serve(*device, code, in);
        return own ? *own : tSimulatedPrimitive::_answer(simulation, code, in);
    }

    nKVRTL100::iDriverProxyProvider* _runtime = nullptr;
};

// Plays the access to a module's EEPROM. Its record names the module, and the serial interface through which the access
// goes: without that it isn't bound.
class tEEPROMPrimitive : public tBlockOfDevice<tEEPROMSettings>
{
public:
    using tBlockOfDevice::tBlockOfDevice;

private:
    std::optional<tAnswer> _serve(tDevice& module, uint32_t code, const tBytes& in) override
    {
        if (code < beginEEPROMRead || code > hasNoCalibrationCapability) return {};
        if (!hasAccepted(controls::supervisor::commit) || !_neighbour(static_cast<uint32_t>(_record.spiPrimitiveID)))
            return tAnswer{.status = statuses::notBound};

        tBytes& bytes = module.states.get<tEEPROM>().bytes;
        const auto word = [&](size_t index) { return numberAt<uint32_t>(in, 4 * index); };
        switch (code)
        {
        case beginEEPROMRead:
        case beginEEPROMWrite:
        case endEEPROMAccess: _isReading = code == beginEEPROMRead; return tAnswer();
        case writeEEPROMByte:
        // While it is being read, a write only makes the driver forget what it has kept of those bytes.
        case writeEEPROMBytes: return _isReading ? tAnswer() : writeTo(bytes, word(0), word(1), in, 8);
        case readEEPROMBytes:
        case readEEPROMImage: return in.size() == 8 ? readFrom(bytes, word(0), word(1)) : malformed;
        case readEEPROMRange: return in.size() == 12 && word(1) == 1 ? readFrom(bytes, word(0), word(2)) : malformed;
        case finishEEPROMWrites: return tAnswer();
        case getEEPROMSize: return tAnswer{bytesOf(static_cast<uint32_t>(bytes.size()))};
        case hasNoCalibrationCapability: return tAnswer{bytesOf(uint32_t{!productOf(module)->calibrationCaps})};
        default: return {};
        }
    }

    bool _isReading = false;
};

// Plays the access to the data sheets in a module's sensors. Its record names the three blocks of the slot that carry
// an access. All of them have to be committed.
class tTEDSPrimitive : public tBlockOfDevice<tTEDSSettings>
{
public:
    using tBlockOfDevice::tBlockOfDevice;

private:
    std::optional<tAnswer> _serve(tDevice& module, uint32_t code, const tBytes& in) override
    {
        if (code < readTEDSBytes || code > queryTEDSWord415) return {};
        for (const uint32_t id : {getID(), _record.miscID, _record.processorID, _record.spiID})
            if (const auto* block = _neighbour(id); !block || !block->hasAccepted(controls::supervisor::commit))
                return tAnswer{.status = statuses::notBound};

        const auto word = [&](size_t index) { return numberAt<uint32_t>(in, 4 * index); };
        auto& chips = module.states.get<tSensorsWithTEDS>().chips;
        if (!chips.contains(word(0))) return tAnswer{.status = statuses::deviceNotFound};
        tTEDSChip& chip = chips[word(0)];
        const auto tell = [&](const auto& bytes) {
            return in.size() == 4 ? tAnswer{tBytes(bytes.begin(), bytes.end())} : malformed;
        };
        switch (code)
        {
        case readTEDSBytes: return in.size() == 12 ? readFrom(chip.memory, word(2), word(1)) : malformed;
        case writeTEDSBytes: return writeTo(chip.memory, word(1), word(2), in, 12);
        case queryTEDS412: return tell(chip.serialNumber);
        case queryTEDS413: return tell(chip.applicationRegister);
        case queryTEDSWord415: return tell(bytesOf(chip.statusWord));
        default:
            if (in.size() != 12) return malformed;
            std::copy(in.begin() + 4, in.end(), chip.applicationRegister.begin());
            return tAnswer();
        }
    }
};

// Plays the data memory of a slot, in which the driver leaves values for the module's firmware.
class tDataMemory : public tBlockOfDevice<tKMODCartridgeDataMemorySettings>
{
public:
    using tBlockOfDevice::tBlockOfDevice;

private:
    std::optional<tAnswer> _serve(tDevice& chassis, uint32_t code, const tBytes& in) override
    {
        constexpr uint64_t wordBytes = 4, words = 128;
        if (code != writeDataMemory) return {};
        tBytes& memory = chassis.states.get<tDataMemories>().ofSlot[static_cast<uint32_t>(_record.resource.getIndex())];
        memory.resize(words * wordBytes, 0xFF);
        return writeTo(memory, numberAt<uint32_t>(in, 0) * wordBytes, numberAt<uint32_t>(in, 4) * wordBytes, in, 8);
    }
};

// Plays an action bit, by which the driver tells modules to start or to take new values. It takes commands only for the
// bit that its record has claimed.
class tActionBit : public tBlockOfDevice<tKMODCartridgeActionBitSettings>
{
public:
    using tBlockOfDevice::tBlockOfDevice;

private:
    std::optional<tAnswer> _serve(tDevice&, uint32_t code, const tBytes& in) override
    {
        if (code != stopActionBit && code != startActionBit && code != updateActionBit && code != updateActionBitTimed)
            return {};
        const size_t size = code == updateActionBitTimed ? 8 : 4;
        return in.size() == size && numberAt<uint32_t>(in, 0) == _record.bitMask ? tAnswer() : malformed;
    }
};

constexpr char eepromName[] = "nKVMRX100::tKMODCartridgeEEPROMSupervisor";
constexpr char tedsName[] = "nKVMRX100::tKMODCartridgeTEDSSupervisor";
constexpr char dataMemoryName[] = "nKVMRX100::tKMODCartridgeDataMemorySupervisor";
constexpr char actionBitName[] = "nKVMRX100::tKMODCartridgeActionBitSupervisor";

const tPrimitiveRegistration<tEEPROMPrimitive, eepromName> eeprom;
const tPrimitiveRegistration<tTEDSPrimitive, tedsName> teds;
const tPrimitiveRegistration<tDataMemory, dataMemoryName> dataMemory;
const tPrimitiveRegistration<tActionBit, actionBitName> actionBit;

}
}
