// The two commonest forms of a control operation to a device's driver.
#pragma once

#include "kvfwku/parameterBlocks.h"
#include "kvfwku/tDriverProxy.h"
#include "numbers/controls.h"

namespace nKVMRX100
{

inline void tellDevice(nKVRTL120::tDriverProxy& device, uint32_t code, tStatus2& status)
{
    device.control(code, nullptr, nullptr, status);
}

// For an operation that answers one number. 0 after an error.
template <class Number> Number askDevice(nKVRTL120::tDriverProxy& device, uint32_t code, tStatus2& status)
{
    uint8_t bytes[sizeof(Number)] = {};
    nKVRTL100::tFixedSizeControlParameterBlock block(bytes, sizeof bytes, status);
    device.control(code, nullptr, &block, status);
    Number answer = 0;
    readValue(block.reader(), answer, status);
    return answer;
}

}
