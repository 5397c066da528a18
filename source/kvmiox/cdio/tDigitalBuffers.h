// The device attributes of a correlated digital task: its buffers in both directions, and how the user waits for them.
#pragma once

#include "kvdiagu/tReport.h"
#include "kvmiox/tMIOAttributeMap.h"
#include "numbers/attributes.h"

namespace nKVMEX100
{

struct tCDIODeviceNode;

// The buffer of one direction.
struct tDigitalBuffer
{
    // Refuses a wait mode that the user has set on a task with nothing to wait for.
    void refuseWaitMode(const tCDIODeviceNode&, int32_t timingType, uint32_t bufferSizeID, tStatus2&,
                        const char* path = __builtin_FILE(), uint32_t line = __builtin_LINE()) const;
    // Writes the wait mode into the node. A task sleeps while it waits, unless the user says otherwise.
    void settleWaitMode(tCDIODeviceNode&, tStatus2&);

    tU64Attribute size;        // The size on the host, in samples per channel.
    tU64Attribute onboardSize; // The size on the chassis, in samples per channel.
    tEnumAttribute waitMode;
    tDoubleAttribute sleepSeconds;
};

// The buffers of both directions. A task uses only one, but it isn't known which before it has channels.
struct tDigitalBuffers
{
    void addTo(tMIOAttributeMap&, tStatus2&);
    // Finds an attribute of one direction, and answers null for one of the other.
    iAttribute* find(uint32_t id, bool isOutput, const tStatus2&);

    tDigitalBuffer input{tU64Attribute(attributes::inputBufferSize), tU64Attribute(attributes::inputOnboardBufferSize),
                         tEnumAttribute(attributes::inputWaitMode), tDoubleAttribute(attributes::inputWaitTime)};
    tEnumAttribute overwriteMode{attributes::overwriteMode};

    tDigitalBuffer output{tU64Attribute(attributes::outputBufferSize),
                          tU64Attribute(attributes::outputOnboardBufferSize),
                          tEnumAttribute(attributes::outputWaitMode), tDoubleAttribute(attributes::outputWaitTime)};
    tEnumAttribute regenerationMode{attributes::regenerationMode};
    tU32Attribute portWidth{attributes::portWidth};
};

}
