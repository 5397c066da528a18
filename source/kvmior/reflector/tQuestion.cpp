/*
 * Answers go to the receiver from here, along with the lookups in the product's tables that they
 * rest on. Values that depend on the product pass through sendChoices, which keeps those whose
 * flag is set and hands the list to send. A lookup without a result gives null or false, and
 * findChannel reports the refusal as well.
 */
#include "kvmior/reflector/tQuestion.h"

namespace nKVMRX100::reflector
{

const tSlotCaps* tQuestion::slotCaps() const
{
    // The carrier is a chassis only for a module, hence the check of isModule. Slots count from 0:
    // in a table of 18, slot 17 has an entry and slot 18 gives null.
    const tChassisCaps* chassis = carrier.chassisCaps;
    return isModule() && chassis && slot < chassis->slotTable.size() ? &chassis->slotTable[slot] : nullptr;
}

bool tQuestion::sendChoices(std::initializer_list<std::pair<int32_t, bool>> choices) const
{
    tVector<int32_t> offered;
    for (const auto& [value, isOffered] : choices)
        if (isOffered) offered.append(value);
    // With no flag set the receiver still gets a list, an empty one, and the question counts as
    // answered.
    return send(std::move(offered));
}

bool tQuestion::sendTriggers(const tInputTriggers& triggers) const
{
    namespace kind = values::triggerKind;
    return sendChoices(
        {{kind::pause, triggers.pause}, {kind::reference, triggers.reference}, {kind::start, triggers.start}});
}

bool tQuestion::sendAcquisitionTypes(bool singlePoint) const
{
    namespace type = values::acquisitionType;
    return sendChoices({{type::finite, true}, {type::continuous, true}, {type::hardwareTimedSinglePoint, singlePoint}});
}

bool tQuestion::refuse(uint32_t line) const
{
    report(status, statuses::deviceAttributeNotAnswered, sourceFile, line);
    return false;
}

bool anyChannelOffers(const tProductDescriptor& product, tChannelList tChannelCapsBlock::*list, uint8_t usageType)
{
    const auto offers = [=](const tChannelCaps& channel) { return channel.usageTypeList->contains(usageType); };
    return product.channelCaps && std::ranges::any_of(product.channelCaps->*list, offers);
}

const tChannelCaps* findChannel(const tQuestion& q, decltype(findAIChannelCaps) lookUp, uint32_t line)
{
    const tChannelCapsBlock* channels = q.device.channelCaps;
    const tChannelCaps* found = channels ? lookUp(*channels, q.channel, q.status) : nullptr;
    if (!found) q.refuse(line);
    return found;
}

bool sendTerminalConfigurations(const tQuestion& q, const tChannelCaps* channel)
{
    if (!channel) return false;
    namespace value = values::terminalConfiguration;
    const tTerminalConfigList& offered = *channel->terminalConfigList;
    return q.sendChoices({{value::referencedSingleEnded, offered.contains(terminalPosition::referenced)},
                          {value::nonReferencedSingleEnded, offered.contains(terminalPosition::nonReferenced)},
                          {value::differential, offered.contains(terminalPosition::differential)},
                          {value::differential2, offered.contains(terminalPosition::differential2)}});
}

bool isOnUSB(const tProductDescriptor& product)
{
    return product.busCaps && product.busCaps->kind == busKind::usb;
}

double slowestTimebase(const tTimebaseCaps& timebases)
{
    double slowest = timebases.baseRate;
    // From a base rate of 100 MHz, the divisors 5 and 1000 give 20 MHz and then 100 kHz, which is
    // the answer. Without divisors it is the base rate.
    for (const uint32_t divisor : timebases.divisors) slowest = std::min(slowest, timebases.baseRate / divisor);
    return slowest;
}

}
