/*
 * Holds the buffer attributes of a correlated digital task and carries its wait settings into the
 * node. One list per direction serves both registration and lookup, so an attribute added to that
 * list is known to both.
 */
#include "kvmiox/cdio/tDigitalBuffers.h"

#include "kvkiwano/numbers.h"
#include "kvmiox/cdio/correlatedParts.h"

namespace nKVMEX100
{
namespace
{

auto attributesOf(tDigitalBuffers& buffers, bool isOutput)
{
    tDigitalBuffer& buffer = isOutput ? buffers.output : buffers.input;
    // Input has no port width, so its list ends in null, and whoever walks the list has to allow
    // for that.
    return listOf(&buffer.size, &buffer.onboardSize, &buffer.waitMode, &buffer.sleepSeconds,
                  isOutput ? &buffers.regenerationMode : &buffers.overwriteMode,
                  isOutput ? &buffers.portWidth : nullptr);
}

}

void tDigitalBuffer::refuseWaitMode(const tCDIODeviceNode& node, int32_t timingType, uint32_t bufferSizeID,
                                    tStatus2& status, const char* path, uint32_t line) const
{
    report(status, statuses::waitModeNotAllowed, path, line)
        .conflictingAttribute(waitMode.getID(), waitMode.currentValue)
        .conflictingAttribute(attributes::sampleTimingType, timingType)
        .conflictingAttribute(attributes::acquisitionType, node.acquisitionType)
        .conflictingAttribute(bufferSizeID, node.bufferSize);
}

void tDigitalBuffer::settleWaitMode(tCDIODeviceNode& node, tStatus2& status)
{
    if (status.isError()) return;
    if (!waitMode.isSetByUser()) waitMode.setValueIfChanged(values::waitMode::sleep, status);
    // Read after the default is in place, so the node gets sleep unless the user chose otherwise.
    node.waitMode = waitMode.currentValue;
    // The attribute is in seconds, the node in milliseconds: 0.25 becomes 250.
    node.sleepMilliseconds = clampedCast<uint32_t>(sleepSeconds.currentValue * 1000);
}

void tDigitalBuffers::addTo(tMIOAttributeMap& map, tStatus2& status)
{
    for (const bool isOutput : {false, true}) map.addAttributes(attributesOf(*this, isOutput), status);
}

iAttribute* tDigitalBuffers::find(uint32_t id, bool isOutput, const tStatus2& status)
{
    return attributeWithID(attributesOf(*this, isOutput), id, status);
}

}
