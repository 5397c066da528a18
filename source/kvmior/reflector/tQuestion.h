// One question to the attribute reflector, and the tables of the functions that answer.
#pragma once

#include "kvmior/tAttributeReflector.h"
#include "numbers/attributes.h"
#include "numbers/values.h"

namespace nKVMRX100::reflector
{

inline constexpr char sourceFile[] = "source\\kvmior\\tAttributeReflector";

struct tQuestion
{
    bool isChassis() const { return device.familyTag == tFamilyTag::chassis; }
    bool isModule() const { return device.familyTag == tFamilyTag::module; }
    // Null unless the device is a module in a slot that its chassis has.
    const tSlotCaps* slotCaps() const;

    // These hand a value to the receiver, and answer true so that an answer can end with them.
    template <class T> bool send(T value) const
    {
        const nKVVLU100::tValue<T> wrapped(std::move(value));
        if (checkAllocation(wrapped, status)) receiver.setValue(wrapped, status);
        return true;
    }
    bool sendFlag(bool flag) const { return send<uint32_t>(flag); }
    // The values whose flag is set, in the order given.
    bool sendChoices(std::initializer_list<std::pair<int32_t, bool>>) const;
    bool sendTriggers(const tInputTriggers&) const;
    bool sendAcquisitionTypes(bool singlePoint) const;

    // Answers false, for an answer to end with.
    bool refuse(uint32_t line) const;

    uint32_t id;
    tWideView channel;
    const tProductDescriptor& device;
    const tProductDescriptor& carrier; // the chassis of a module, otherwise the device itself
    uint32_t slot;
    nKVTDM100::iDeviceAttributes* timingChip;
    nKVVLU100::iValueReceiver& receiver;
    tStatus2& status;
};

struct tAnswer
{
    uint32_t id;
    bool (*give)(const tQuestion&); // false: the product has no answer
};

// The answers of one function. Empty for a product without it.
using tAnswers = std::span<const tAnswer>;
tAnswers analogInputAnswers(const tProductDescriptor&);
tAnswers analogOutputAnswers(const tProductDescriptor&);
tAnswers digitalAnswers(const tProductDescriptor&);
// These are every product's: the timing chip has the last word.
tAnswers counterAnswers();

// What the functions have in common

bool anyChannelOffers(const tProductDescriptor&, tChannelList tChannelCapsBlock::*, uint8_t usageType);
// Refuses, with this line, a channel that the product doesn't have.
const tChannelCaps* findChannel(const tQuestion&, decltype(findAIChannelCaps) lookUp, uint32_t line);
bool sendTerminalConfigurations(const tQuestion&, const tChannelCaps*);
double slowestTimebase(const tTimebaseCaps&);
bool isOnUSB(const tProductDescriptor&);

template <uint16_t tChassisCaps::*engines> bool sendEngineCount(const tQuestion& q)
{
    const tChassisCaps* chassis = q.device.chassisCaps;
    return chassis && q.send<uint32_t>(chassis->engineScheme == chassisKind::controller ? chassis->*engines : 1);
}

template <uint32_t tInputAndOutput<uint32_t>::*direction> bool sendTaskLimit(const tQuestion& q)
{
    return q.device.chassisCaps && q.send(q.device.chassisCaps->taskLimits.*direction);
}

}
