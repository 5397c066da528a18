// The device attributes of a correlated digital task: its buffers in both directions, and how the user waits for them.
#pragma once

#include "kvdiagu/tReport.h"
#include "kvmiox/tMIOAttributeMap.h"
#include "numbers/attributes.h"

namespace nKVMEX100
{

struct tCDIODeviceNode;

struct tDigitalBuffer
{
    // For a wait mode that the user has set on a task with nothing to wait for.
    void refuseWaitMode(const tCDIODeviceNode&, int32_t timingType, uint32_t bufferSizeID, tStatus2&,
                        const char* path = __builtin_FILE(), uint32_t line = __builtin_LINE()) const;
    // Tells it to the node. A task sleeps unless the user says otherwise.
    void settleWaitMode(tCDIODeviceNode&, tStatus2&);

    // Samples per channel, on the host and on the chassis.
    tU64Attribute size;
    tU64Attribute onboardSize;
    tEnumAttribute waitMode;
    tDoubleAttribute sleepSeconds;
};

struct tDigitalBuffers
{
    void addTo(tMIOAttributeMap&, tStatus2&);
    // Null for one of the other direction.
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
