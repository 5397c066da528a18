#include "sim/controlOperations.h"

#include "numbers/controls.h"
#include "sim/networkChassis.h"

namespace nSimulation
{
namespace
{

const tAnswer malformed{.status = statuses::internalFault};

// Most operations do nothing to a simulated device.
tAnswer accept(tDevice&, const tBytes&)
{
    return {};
}

// Answers a member of the device as a word.
template <auto member> tAnswer tell(tDevice& device, const tBytes&)
{
    return {bytesOf(static_cast<uint32_t>(device.*member))};
}

template <class Number> tBytes withAppended(tBytes bytes, const std::vector<Number>& numbers)
{
    for (const Number number : numbers) std::ranges::copy(bytesOf(number), std::back_inserter(bytes));
    return bytes;
}

// Everything that a service remembers of the device hears of the reset, such as the resources that tasks hold. A
// chassis takes its modules down with it.
tAnswer reset(tDevice& device, const tBytes& in)
{
    device.resetIsDue = false;
    device.states.forEach([](iState& state) { state.deviceWasReset(); });
    for (tDevice& part : tSimulation::inUse()->devices())
        if (part.parent == device.guid) reset(part, in);
    return {};
}

// An operation to a network chassis carries its address, and is refused at a wrong one.
template <tAnswer (*perform)(tDevice&, const tBytes&)> tAnswer addressed(tDevice& device, const tBytes& in)
{
    const int32_t code = in.empty() ? 0 : admitAddressedOperation(device, in);
    return code != 0 ? tAnswer{.status = code} : perform(device, in);
}

tAnswer tellDetectionMode(tDevice& device, const tBytes&)
{
    return {bytesOf(uint32_t{!device.wantsDetectionThread})};
}

tAnswer tellDMABufferSizes(tDevice& device, const tBytes&)
{
    return {withAppended(bytesOf(static_cast<uint32_t>(device.dmaBufferSizes.size())), device.dmaBufferSizes)};
}

tAnswer tellTemperatures(tDevice& device, const tBytes&)
{
    return {withAppended({}, device.temperatureWords)};
}

tAnswer keepSyncConnections(tDevice& device, const tBytes& in)
{
    device.syncConnections = in;
    return {};
}

// Takes a word, the length of the image and the image.
tAnswer keepFlashImage(tDevice& device, const tBytes& in)
{
    tStatus2 status;
    nKVOBX100::tByteReader reader(in);
    reader.readI32(status);
    const uint32_t length = reader.readU32(status);
    if (status.code() != 0 || length != reader.remaining()) return malformed;
    device.flashImage.assign(in.end() - length, in.end());
    return {};
}

// Takes seven bytes for the module, the lengths of payload and reply, and the payload. A simulated module sends the
// payload back.
tAnswer echoModuleMessage(tDevice&, const tBytes& in)
{
    tStatus2 status;
    nKVOBX100::tByteReader reader{std::span(in).subspan(std::min<size_t>(7, in.size()))};
    const uint16_t payloadLength = reader.readU16(status);
    const uint16_t replyLength = reader.readU16(status);
    if (status.code() != 0 || payloadLength != reader.remaining()) return malformed;
    tBytes reply(in.end() - payloadLength, in.end());
    reply.resize(replyLength);
    return {reply};
}

// An operation that devices know, and its name in the log.
struct tOperation
{
    uint32_t code;
    const char* name;
    tAnswer (*perform)(tDevice&, const tBytes& in);
};

using namespace controls::device;

constexpr tOperation operations[] = {
    {resetDevice, "reset", addressed<reset>},
    {suspendDevice, "suspend", accept},
    {resumeDevice, "resume", addressed<tell<&tDevice::resetIsDue>>},
    {initializeDevice, "initialize", accept},
    {downloadFlash, "download flash image", keepFlashImage},
    {getProductID, "get product ID", tell<&tDevice::productID>},
    {startDevice, "start", accept},
    {getSimulatedFlag, "get simulated flag", tell<&tDevice::saysItIsSimulated>},
    {forceFirmwareUpdate, "update firmware", accept},
    {forceBootstrapUpdate, "update bootstrap", accept},
    {sendModuleMessage, "send module message", echoModuleMessage},
    {getModuleDetectionMode, "get detection mode", tellDetectionMode},
    {isReservationExempt, "is exempt from reservation", tell<&tDevice::isExemptFromReservation>},
    {isResetNeeded, "is reset due", addressed<tell<&tDevice::resetIsDue>>},
    {getDMABufferSizes, "get DMA buffer sizes", tellDMABufferSizes},
    {prepareReset, "prepare reset", accept},
    {setSyncConnections, "set sync connections", keepSyncConnections},
    {releaseReservation, "release reservation", accept},
    {readTemperatures, "read temperatures", tellTemperatures},
};

}

tBytes contentOf(const nKVRTL100::iControlParameterBlock* block)
{
    return block ? tBytes(block->getBufferPtr(), block->getBufferPtr() + block->getBufferSize()) : tBytes();
}

void deliver(const tAnswer& answer, nKVRTL100::iControlParameterBlock* block, tStatus2& status)
{
    report(status, answer.status);
    if (!block || status.isError()) return;
    if (answer.bytes.size() > block->getBufferSize()) report(status, statuses::replyTooSmall);
    std::copy_n(answer.bytes.begin(), std::min<size_t>(answer.bytes.size(), block->getBufferSize()),
                block->getBufferPtr());
}

tAnswer controlDevice(std::string_view host, const tGUID& guid, uint32_t code, const tBytes& in)
{
    tSimulation* simulation = tSimulation::inUse();
    tDevice* device = simulation ? simulation->findDevice(host, guid) : nullptr;
    if (!device) return {.status = statuses::connectionLost50405};

    const tOperation* operation = std::ranges::find(operations, code, &tOperation::code);
    const bool known = operation != std::end(operations);
    return simulation->serve({tRequest::deviceOperation, device->name, known ? operation->name : "", code, in}, [&] {
        return known ? operation->perform(*device, in) : tAnswer{.status = statuses::notSupported};
    });
}

}
