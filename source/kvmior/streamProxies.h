// The streams of hardware-timed single-point transfers live in the kernel component. These stand for them in this
// process, and turn each operation into one call.
#pragma once

#include "kvaqxfu/streams.h"
#include "kvmior/tKernelObject.h"

#include <optional>

namespace nKVMRX100
{

// A proxy that was created by name is connected to nothing, and answers missingObject.
class tInputStreamProxy final : public nKVSCL100::iInputStream, public nKVSCL100::iCrossEnvCopyBuffer
{
public:
    static inline tClassKey<tInputStreamProxy> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<iInputStream, iCrossEnvCopyBuffer>(this, key);
    }

    tInputStreamProxy() = default;
    tInputStreamProxy(tNarrowView name, iLib& component, tStatus2& status)
        : _object(std::in_place, component, name, status)
    {}

    uint32_t read(uint32_t scans, uint32_t timeoutMs, std::span<uint8_t> buffer, nKVSCL100::iReadCompletion*,
                  tStatus2&) override;
    uint32_t getAvailableScans(tStatus2&) override;
    // The component copies samples through a buffer, which has to hold all that is moved at once.
    void setCopyBufferSize(uint32_t, tStatus2&) override;

private:
    std::optional<tKernelObject> _object;
};

// A proxy that was created by name is connected to nothing, and answers missingObject.
class tOutputStreamProxy final : public nKVSCL100::iOutputStream, public nKVSCL100::iCrossEnvCopyBuffer
{
public:
    static inline tClassKey<tOutputStreamProxy> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<iOutputStream, iCrossEnvCopyBuffer>(this, key);
    }

    tOutputStreamProxy() = default;
    tOutputStreamProxy(tNarrowView name, iLib& component, tStatus2& status)
        : _object(std::in_place, component, name, status)
    {}

    uint32_t write(uint32_t scans, uint32_t timeoutMs, std::span<const uint8_t> buffer, tStatus2&) override;
    uint32_t getRoomInScans(tStatus2&) override;
    void setCopyBufferSize(uint32_t, tStatus2&) override;

private:
    std::optional<tKernelObject> _object;
};

}
