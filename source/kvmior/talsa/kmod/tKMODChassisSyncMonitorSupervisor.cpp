// While a task over several chassis runs, this watches whether their clocks still agree. When they don't, it tells the
// driver, which ends the task.
#include "kvmior/primitiveQuestions.h"
#include "kvmior/records/userSideRecords.h"
#include "kvmior/tSupervisor.h"
#include "kvnws/tSyncDomainCoordinator.h"
#include "numbers/controls.h"
#include "os/threads.h"

#include <atomic>

namespace nKVMRX100
{
namespace
{

// Asks once a second whether the domain is coherent. It runs from its construction until it has reported a loss, has
// met an error or is stopped.
class tKMODChassisSyncMonitorThread final : private iThread, public tPlatformAllocated
{
public:
    tKMODChassisSyncMonitorThread(const tKMODChassisSyncMonitorSettings& settings, tObject* driver, tStatus2& status)
        : _domain(settings.syncDomainName), _isCoherent(settings.isInitiallyCoherent != 0), _driver(driver)
    {
        checkAllocation(_domain, status);
        _wakeUp = tEvent::open(status);
        _controller = tThreadController::create(*this, status);
    }

    ~tKMODChassisSyncMonitorThread()
    {
        withDroppedStatus([&](tStatus2& dropped) { stop(dropped); });
    }

    // Ends the thread without waiting for the rest of the second, and reports what went wrong on it.
    void stop(tStatus2& status)
    {
        // The thread looks at this after every wait, so it has to be set before the wait is ended.
        _isStopping = true;
        if (_wakeUp) _wakeUp->signal();
        _controller.reset();
        status.merge(_status);
    }

private:
    void run() override
    {
        while (_isCoherent && !_status.isError())
        {
            _wakeUp->wait(std::chrono::seconds(1));
            if (!_isStopping) _isCoherent = nKVMEX100::tSyncDomainCoordinator::isCoherent(_domain, _status);
            if (_isStopping) return;
        }
        if (_driver) tellPrimitive(_driver, {controls::device::reportSyncLoss}, _status);
    }

    const tCaseInsensitiveWString _domain;
    // Until the thread has ended, it alone uses these two.
    bool _isCoherent;
    tStatus2 _status;
    tObject* const _driver;
    std::atomic<bool> _isStopping = false;
    std::unique_ptr<tEvent> _wakeUp;
    std::unique_ptr<tThreadController> _controller;
};

// Starts and stops the thread with the task.
class tKMODChassisSyncMonitorSupervisor final : public tSupervisor<tKMODChassisSyncMonitorSettings>
{
public:
    static inline tClassKey<tKMODChassisSyncMonitorSupervisor> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iPrimitiveSupervisor>(this, key); }

    tKMODChassisSyncMonitorSupervisor()
        : tSupervisor({.goesDownUnderError = true,
                       .sourceFile = "source\\kvmior\\talsa\\kmod\\tKMODChassisSyncMonitorSupervisor",
                       .refusalLine = 188})
    {}

private:
    void _onBind(iDriverProxyProvider& provider, tStatus2& status) override
    {
        _driver = provider.getDriverProxy(_settings().driverID, status);
    }

    // After a failure nobody sends the stop, and the thread would go on using a runtime that is being taken apart.
    void _onUnbind(tStatus2&) override
    {
        _thread.reset();
        _driver = nullptr;
    }

    bool _onControl(uint32_t code, iControlParameterBlock*, iControlParameterBlock*, tStatus2& status) override
    {
        if (code == controls::supervisor::start)
        {
            _thread.reset();
            _thread = takeNew(new tKMODChassisSyncMonitorThread(_settings(), _driver, status), status);
            if (status.isError()) _thread.reset();
            return true;
        }
        if (code != controls::supervisor::stop) return false;
        if (const auto running = std::move(_thread)) running->stop(status);
        return true;
    }

    tObject* _driver = nullptr;
    std::unique_ptr<tKMODChassisSyncMonitorThread> _thread;
};

const tRegistration<tKMODChassisSyncMonitorSupervisor> registration{tKMODChassisSyncMonitorSettings::supervisorName};

}
}
