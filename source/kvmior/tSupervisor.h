// The life cycle that all our supervisors share. A class derives from tSupervisor<its record>, says which control codes
// it takes part in, and fills in the steps at which it has work to do.
#pragma once

#include "kvfwku/iPrimitiveSupervisor.h"
#include "kvfwku/tPrimitiveSettings.h"
#include "kvrtk/tSupStateTracker.h"

#include <array>

namespace nKVMRX100
{

struct tSupervisorTraits
{
    // Of controls::supervisor. These are accepted without any work, and are the only ones that a reset sends.
    std::array<uint32_t, 6> codes{};
    // Entered with an error, unconfigure, unreserve and unbind still do their work, and the state still follows them
    // and the control codes on the way down. Otherwise no operation does anything then.
    bool goesDownUnderError = false;
    // Where an unknown control code is reported.
    const char* sourceFile = __builtin_FILE();
    uint32_t refusalLine = __builtin_LINE();
};

class tSupervisorBase : public nKVRTL100::iPrimitiveSupervisor
{
public:
    using iControlParameterBlock = nKVRTL100::iControlParameterBlock;
    using iDriverProxyProvider = nKVRTL100::iDriverProxyProvider;

    explicit tSupervisorBase(const tSupervisorTraits& traits) : _traits(traits) {}

    void initialize(const nKVRTL100::iPrimitiveSettings*, void* context, tStatus2&) override;
    void bind(iDriverProxyProvider&, tStatus2&) override;
    void reserve(tStatus2&) override;
    void configure(tStatus2&) override;
    void unconfigure(tStatus2&) override;
    void unreserve(tStatus2&) override;
    void unbind(tStatus2&) override;
    void control(uint32_t code, iControlParameterBlock* in, iControlParameterBlock* out, tStatus2&) override;
    void reset(tStatus2&) override;

    // 0, or one of trackerState.
    int32_t getState() const { return _tracker.getState(); }

protected:
    // A step up that fails is followed by its step down, which therefore has to cope with work half done.
    virtual void _onBind(iDriverProxyProvider&, tStatus2&) {}
    virtual void _onReserve(tStatus2&) {}
    virtual void _onConfigure(tStatus2&) {}
    virtual void _onUnconfigure(tStatus2&) {}
    virtual void _onUnreserve(tStatus2&) {}
    // Must forget what _onBind fetched.
    virtual void _onUnbind(tStatus2&) {}
    // Answers whether the class has work for the code. Never called under an error.
    virtual bool _onControl(uint32_t, iControlParameterBlock*, iControlParameterBlock*, tStatus2&) { return false; }

    // For what fails in a constructor: initialize reports it.
    tStatus2& _constructionStatus() { return _unreported; }
    // True for the undo codes of a reset, which can skip what only a running device needs.
    bool _isResetting() const { return _resetting; }

private:
    template <class Work> void step(uint32_t code, tStatus2&, Work);
    void stepDown(uint32_t code, tStatus2&, void (tSupervisorBase::*work)(tStatus2&));

    const tSupervisorTraits _traits;
    nKVRTK100::tSupStateTracker _tracker;
    tStatus2 _unreported;
    bool _resetting = false;
};

template <class Record> class tSupervisor : public tSupervisorBase
{
public:
    using tSupervisorBase::tSupervisorBase;

    void setSettings(const nKVRTL100::iPrimitiveSettings* settings, tStatus2& status) final
    {
        const Record* record = castTo<Record>(settings, status);
        if (!record) return;
        if (record != &_copy) _copy = *record;
        if (checkAllocation(_copy, status)) _onSettings(status);
    }

protected:
    const Record& _settings() const { return _copy; }
    // The class's own checks and set-up for a new record.
    virtual void _onSettings(tStatus2&) {}

private:
    Record _copy;
};

}
