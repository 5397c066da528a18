// Reads and writes the electronic data sheets (TEDS) of sensors. Each request has a runtime of its own, so nothing is
// held in between. A module that a task is using is deviceTaken.
#pragma once

#include "kvaqxfu/iTEDSCommunicator.h"
#include "kvfwku/parameterBlocks.h"
#include "kvmior/records/tTEDSSettings.h"
#include "kvmior/tPrivateRuntime.h"
#include "kvmiorlp/tProductDescriptor.h"

namespace nKVMRX100
{

// For devices that reach their sensors without further help.
class tTEDSRuntimeManager : public nKVTDM100::iTEDSCommunicator
{
public:
    static inline tClassKey<tTEDSRuntimeManager> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iTEDSCommunicator>(this, key); }

    // A manager that was created by name has no device, and its requests are missingObject.
    tTEDSRuntimeManager() = default;
    tTEDSRuntimeManager(const tProductDescriptor&, const tGUID& device, tNarrowView host, tStatus2&);

    void readBytes(uint32_t channel, uint32_t count, uint32_t address, uint8_t* buffer, tStatus2&) override;
    void writeBytes(uint32_t channel, uint32_t address, uint32_t count, const uint8_t* bytes, tStatus2&) override;
    void queryBytes412(uint32_t channel, std::span<uint8_t, 8>, tStatus2&) override;
    void queryBytes413(uint32_t channel, std::span<uint8_t, 8>, tStatus2&) override;
    void sendBytes414(uint32_t channel, std::span<const uint8_t, 8>, tStatus2&) override;
    uint32_t queryWord415(uint32_t channel, tStatus2&) override;

protected:
    // A control operation to the primitive that talks to the sensors.
    struct tRequest
    {
        uint32_t code;
        nKVRTL100::iControlParameterBlock* in;
        nKVRTL100::iControlParameterBlock* out;
    };

    // Runs one request. It is only called for a product with TEDS.
    virtual void _serve(const tRequest&, tStatus2&);
    // Adds the TEDS primitive to those that the runtime has, and runs the work with its ID while it is up.
    template <class Work> void _withPrimitive(tPrivateRuntime&, tTEDSSettings&, tStatus2&, Work);

    const tProductDescriptor* _product = nullptr;
    tGUID _device;
    tNarrowString _host;

private:
    // An answer's block is sent even when it is empty. After a failure the answer stays as it is.
    void _request(uint32_t code, std::initializer_list<uint32_t> words, std::span<const uint8_t> bytes,
                  std::optional<std::span<uint8_t>> answer, tStatus2&);
    void _query(uint32_t code, uint32_t channel, std::span<uint8_t>, tStatus2&);
};

// A module reaches its sensors through its digital engine, which needs a firmware of its own for that.
class tKMODCartridgeTEDSRuntimeManager final : public tTEDSRuntimeManager
{
public:
    static inline tClassKey<tKMODCartridgeTEDSRuntimeManager> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tTEDSRuntimeManager>(this, key); }

    using tTEDSRuntimeManager::tTEDSRuntimeManager;

private:
    void _serve(const tRequest&, tStatus2&) override;
};

}
