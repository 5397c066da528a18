#include "kvmiox/tWaitForNextSampleClockExpert.h"

#include "kvfwku/parameterBlocks.h"
#include "kvmior/records/iWaitForNextSampleClockSupervisor.h"
#include "kvobxu/tClass.h"
#include "numbers/controls.h"

#include <cmath>

using nKVSYN100::tTaskState;

namespace nKVMEX100
{
namespace
{

constexpr char sourceFile[] = "source\\kvmiox\\tWaitForNextSampleClockExpert";

const tRegistration<tWaitForNextSampleClockExpert> registration{"nKVMEX100::tWaitForNextSampleClockExpert"};

// The runtime marks lateness by the bits of sampleClockLate, in warnings and errors alike. These differ in their sign,
// so the code is looked at both ways.
bool tellsOfLateness(int32_t code)
{
    constexpr auto late = static_cast<uint32_t>(statuses::sampleClockLate);
    const auto bits = static_cast<uint32_t>(code);
    return (bits & late) == late || ((0 - bits) & late) == late;
}

}

uint32_t convertTimeout(double seconds, tStatus2& status)
{
    if (status.isError()) return 0;
    if (seconds == -1.0 || seconds == INFINITY) return UINT32_MAX;
    const double milliseconds = std::ceil(seconds * 1000.0);
    if (seconds >= 0 && milliseconds < UINT32_MAX) return static_cast<uint32_t>(milliseconds);
    report(status, statuses::invalidTimeout, "convertTimeout", 47).item(reportItem::timeout, seconds);
    return 0;
}

tWaitForNextSampleClockExpert::~tWaitForNextSampleClockExpert()
{
    tStatus2 dropped;
    if (_registrar) _registrar->unregisterObserver(*this, tTaskState::unreserved, dropped);
}

void tWaitForNextSampleClockExpert::findSupervisor(tStatus2& status)
{
    if (!_task) report(status, statuses::missingObject);
    if (status.isError()) return;

    uint8_t bytes[sizeof(uint64_t)] = {};
    nKVRTL100::tFixedSizeControlParameterBlock answer(bytes, sizeof bytes, status);
    _task->queryControlOperation({_supervisorID, controls::primitive::getWaitInterface}, nullptr, &answer, status);
    // The task has no such primitive before it holds its hardware. To the user that means that it has to be started.
    if (status.code() == statuses::unknownPrimitive)
    {
        status.clear();
        report(status, statuses::notAvailableWhileStopped, sourceFile, 90);
    }
    const uint64_t address = answer.readU64(status);
    if (address == 0) report(status, statuses::missingObject, sourceFile, 102);
    if (status.isError()) return;

    _registrar = castTo<nKVSYN100::iTaskStateObserverRegistrar>(_task, status);
    if (!_registrar) return;
    // The supervisor is destroyed with its runtime, when the task gives its hardware back. An observer that is
    // registered already would be called twice.
    _registrar->unregisterObserver(*this, tTaskState::unreserved, status);
    _registrar->registerObserver(*this, tTaskState::unreserved, status);
    if (!status.isError()) _supervisor = reinterpret_cast<nKVMRX100::iWaitForNextSampleClockSupervisor*>(address);
}

void tWaitForNextSampleClockExpert::taskStateChanged(tTaskState, tStatus2&)
{
    _supervisor = nullptr;
    _lastTimeout = noTimeoutYet;
}

void tWaitForNextSampleClockExpert::waitForNextSampleClock(double timeoutSeconds, bool& isLate, tStatus2& status)
{
    if (!_supervisor) findSupervisor(status);
    if (status.isError()) return;

    if (timeoutSeconds == _lastTimeout)
        _supervisor->waitForNextSampleClock(status);
    else if (const uint32_t milliseconds = convertTimeout(timeoutSeconds, status); !status.isError())
    {
        _lastTimeout = timeoutSeconds;
        _supervisor->waitWithTimeout(milliseconds, status);
    }
    isLate = tellsOfLateness(status.code());
}

}
