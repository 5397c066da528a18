// In a hardware-timed single-point task the user moves one scan for each tick of the sample clock, and waits for the
// next tick in between. Both the stream and the wait live in the kernel component. These supervisors connect the task
// to them.
#include "kvfwku/parameterBlocks.h"
#include "kvmior/records/iWaitForNextSampleClockSupervisor.h"
#include "kvmior/records/userSideRecords.h"
#include "kvmior/streamProxies.h"
#include "kvmior/tParameterBlockValidateHelper.h"
#include "kvmior/tSupervisor.h"
#include "numbers/controls.h"

namespace nKVMRX100
{
namespace
{

constexpr char sourceFile[] = "source\\kvmior\\tHWTSPUserSupervisor";

// What both directions share. The record says which stream it connects to.
class tHWTSPUserSupervisor : public tSupervisor<tHWTSPUserControllerSettings>, public iWaitForNextSampleClockSupervisor
{
public:
    static inline tClassKey<tHWTSPUserSupervisor> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iPrimitiveSupervisor>(this, key); }

    tHWTSPUserSupervisor()
        : tSupervisor({.codes = {controls::supervisor::commit, controls::supervisor::uncommit},
                       .sourceFile = sourceFile,
                       .refusalLine = 259})
    {}

    ~tHWTSPUserSupervisor() override
    {
        withDroppedStatus([&](tStatus2& dropped) { disconnect(dropped); });
    }

    void waitForNextSampleClock(tStatus2& status) override
    {
        callWaitObject(controls::primitive::waitForSampleClock, {}, 275, status);
    }

    void waitWithTimeout(uint32_t milliseconds, tStatus2& status) override
    {
        uint8_t bytes[sizeof milliseconds];
        nKVOBX100::tByteWriter(std::span(bytes)).writeU32(milliseconds, status);
        callWaitObject(controls::primitive::waitForSampleClockTimeout, bytes, 297, status);
    }

protected:
    std::optional<tInputStreamProxy> _input;
    std::optional<tOutputStreamProxy> _output;

private:
    // A failure leaves no half of the connection: without the wait there is no stream.
    void _onBind(iDriverProxyProvider&, tStatus2& status) override
    {
        disconnect(status); // Another bind without unbind would leak the component.
        _component = loadKernelComponent(status);
        if (!_component) return;
        _wait.emplace(*_component, _settings().waitObjectName, status);
        if (status.isError()) return _wait.reset();

        if (_settings().isInput)
            _input.emplace(_settings().inputStreamName, *_component, status);
        else
            _output.emplace(_settings().outputStreamName, *_component, status);
        if (!status.isError()) return;
        _input.reset();
        _output.reset();
    }

    void _onUnbind(tStatus2& status) override { disconnect(status); }

    bool _onControl(uint32_t code, iControlParameterBlock*, iControlParameterBlock* out, tStatus2& status) override
    {
        if (code != controls::primitive::getWaitInterface) return false;
        if (!tParameterBlockValidateHelper::validate(out, status)) return true;
        tStatus2 writing;
        // The task gets the address of the interface itself, since both live in this process.
        out->writeU64(reinterpret_cast<uintptr_t>(static_cast<iWaitForNextSampleClockSupervisor*>(this)), writing);
        if (writing.isError()) status.merge(writing);
        tParameterBlockValidateHelper::checkAccess(writing.code(), status);
        return true;
    }

    // The line is the place that a call without a connection is reported at.
    void callWaitObject(uint32_t code, std::span<const uint8_t> in, uint32_t line, tStatus2& status)
    {
        if (_wait)
            _wait->invoke(code, in, {}, status);
        else
            report(status, statuses::notBound, sourceFile, line);
    }

    // The objects live in the component, so they have to go first.
    void disconnect(tStatus2& status)
    {
        _wait.reset();
        _input.reset();
        _output.reset();
        withOwnStatus(status, [&](tStatus2& own) { libUnload(std::exchange(_component, nullptr), own); });
    }

    iLib* _component = nullptr;
    std::optional<tKernelObject> _wait;
};

class tInputHWTSPUserSupervisor final : public tHWTSPUserSupervisor, public nKVSCL100::iInputStreamPrimitiveSupervisor
{
public:
    static inline tClassKey<tInputHWTSPUserSupervisor> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<tHWTSPUserSupervisor, iInputStreamPrimitiveSupervisor>(this, key);
    }

    nKVSCL100::iInputStream* getInputStream(tStatus2& status) override
    {
        return _input && !status.isError() ? &*_input : nullptr;
    }
};

class tOutputHWTSPUserSupervisor final : public tHWTSPUserSupervisor, public nKVSCL100::iOutputStreamPrimitiveSupervisor
{
public:
    static inline tClassKey<tOutputHWTSPUserSupervisor> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<tHWTSPUserSupervisor, iOutputStreamPrimitiveSupervisor>(this, key);
    }

    nKVSCL100::iOutputStream* getOutputStream(tStatus2& status) override
    {
        return _output && !status.isError() ? &*_output : nullptr;
    }
};

const tRegistration<tHWTSPUserSupervisor> either{"nKVMRX100::tHWTSPUserSupervisor"};
const tRegistration<tInputHWTSPUserSupervisor> input{tHWTSPUserControllerSettings::inputSupervisorName};
const tRegistration<tOutputHWTSPUserSupervisor> output{tHWTSPUserControllerSettings::outputSupervisorName};

}
}
