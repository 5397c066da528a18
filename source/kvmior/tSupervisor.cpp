#include "kvmior/tSupervisor.h"

#include "numbers/controls.h"

#include <utility>

namespace nKVMRX100
{

namespace transition = controls::transition;

template <class Work> void tSupervisorBase::step(uint32_t code, tStatus2& status, Work work)
{
    if (status.isError()) return;
    _tracker.beforeTransition(code, status);
    work();
    _tracker.onTransition(code, status);
}

template <class Work> void tSupervisorBase::stepDown(uint32_t code, tStatus2& status, Work work)
{
    if (status.isError() && !_traits.goesDownUnderError) return;
    if (!status.isError()) _tracker.beforeTransition(code, status);
    work();
    _tracker.onTransition(code, status);
}

void tSupervisorBase::initialize(const nKVRTL100::iPrimitiveSettings* settings, void*, tStatus2& status)
{
    step(transition::initialize, status, [&] {
        // The flags tell the tracker which undo codes a reset owes.
        for (const uint32_t code : _traits.codes) _tracker.setFlagForCode(code, true, status);
        status.merge(std::exchange(_unreported, {}));
        setSettings(settings, status);
    });
}

void tSupervisorBase::bind(iDriverProxyProvider& provider, tStatus2& status)
{
    step(transition::bind, status, [&] { _onBind(provider, status); });
}

void tSupervisorBase::reserve(tStatus2& status)
{
    step(transition::reserve, status, [&] { _onReserve(status); });
}

void tSupervisorBase::configure(tStatus2& status)
{
    step(transition::configure, status, [&] { _onConfigure(status); });
}

void tSupervisorBase::unconfigure(tStatus2& status)
{
    stepDown(transition::unconfigure, status, [&] { _onUnconfigure(status); });
}

void tSupervisorBase::unreserve(tStatus2& status)
{
    stepDown(transition::unreserve, status, [&] { _onUnreserve(status); });
}

void tSupervisorBase::unbind(tStatus2& status)
{
    stepDown(transition::unbind, status, [&] { _onUnbind(status); });
}

void tSupervisorBase::control(uint32_t code, iControlParameterBlock* in, iControlParameterBlock* out, tStatus2& status)
{
    if (status.isError() && _traits.goesDownUnderError) _tracker.onTransition(code, status);
    step(code, status, [&] {
        if (!_onControl(code, in, out, status) && !_tracker.isFlagSetForCode(code))
            report(status, statuses::notSupported, _traits.sourceFile, _traits.refusalLine);
    });
}

void tSupervisorBase::reset(tStatus2& status)
{
    step(transition::reset, status, [&] {
        _resetting = true;
        _tracker.rollBack(*this, status);
        _resetting = false;
    });
}

}
