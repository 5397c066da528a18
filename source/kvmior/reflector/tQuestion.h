// One question to the attribute reflector, and the tables of the functions that answer.
#pragma once

#include "kvmior/tAttributeReflector.h"
#include "numbers/attributes.h"
#include "numbers/values.h"

namespace nKVMRX100::reflector
{

inline constexpr char sourceFile[] = "source\\kvmior\\tAttributeReflector";

// What was asked, about which device, and who gets the answer.
struct tQuestion
{
    bool isChassis() const { return device.familyTag == tFamilyTag::chassis; }
    bool isModule() const { return device.familyTag == tFamilyTag::module; }
    // Null unless the device is a module in a slot that its chassis has.
    const tSlotCaps* slotCaps() const;

    // This and the functions below hand a value to the receiver. They answer true, so that an answer can end with them.
    template <class T> bool send(T value) const
    {
        const nKVVLU100::tValue<T> wrapped(std::move(value));
        if (checkAllocation(wrapped, status)) receiver.setValue(wrapped, status);
        return true;
    }
    bool sendFlag(bool flag) const { return send<uint32_t>(flag); }
    // Sends the values whose flag is set, in the order given.
    bool sendChoices(std::initializer_list<std::pair<int32_t, bool>>) const;
    bool sendTriggers(const tInputTriggers&) const;
    bool sendAcquisitionTypes(bool singlePoint) const;

    // Reports that the product has no answer. It answers false, so that an answer can end with it.
    bool refuse(uint32_t line) const;

    uint32_t id;
    tWideView channel;
    const tProductDescriptor& device;
    const tProductDescriptor& carrier; // This is the chassis of a module, otherwise the device itself.
    uint32_t slot;
    nKVTDM100::iDeviceAttributes* timingChip;
    nKVVLU100::iValueReceiver& receiver;
    tStatus2& status;
};

// An attribute, and the function that answers a question about it.
struct tAnswer
{
    uint32_t id;
    bool (*give)(const tQuestion&); // False means that the product has no answer.
};

// The answers of one kind of channels. They are empty for a product without such channels.
using tAnswers = std::span<const tAnswer>;
tAnswers analogInputAnswers(const tProductDescriptor&);
tAnswers analogOutputAnswers(const tProductDescriptor&);
tAnswers digitalAnswers(const tProductDescriptor&);
// These are every product's, because the timing chip has the last word.
tAnswers counterAnswers();

// Whether some channel of the list can be used for the usage type.
bool anyChannelOffers(const tProductDescriptor&, tChannelList tChannelCapsBlock::*, uint8_t usageType);
// A channel that the product doesn't have is refused, with this line.
const tChannelCaps* findChannel(const tQuestion&, decltype(findAIChannelCaps) lookUp, uint32_t line);
bool sendTerminalConfigurations(const tQuestion&, const tChannelCaps*);
// The answer is in hertz.
double slowestTimebase(const tTimebaseCaps&);
bool isOnUSB(const tProductDescriptor&);

// Only controllers offer several engines to choose from.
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
