// The life cycle that all our supervisors share. A class derives from tSupervisor<its record>, says which control codes
// it takes part in, and fills in the steps at which it has work to do.
//
// The runtime creates a supervisor by name and takes it up by initialize, bind, reserve and configure. Then it sends
// the control codes commit, prepareStart and start, which docs/a-task.md explains. The way down is the reverse of that.
// All calls come one at a time.
#pragma once

#include "kvfwku/iPrimitiveSupervisor.h"
#include "kvfwku/tPrimitiveSettings.h"
#include "kvrtk/tSupStateTracker.h"

#include <array>

namespace nKVMRX100
{

// How a class of supervisors differs from the others.
struct tSupervisorTraits
{
    // These codes of controls::supervisor are accepted even if the class has no work for them. A reset undoes them, and
    // no others.
    std::array<uint32_t, 6> codes{};
    // Normally no operation does anything when it is entered with an error. With this set, unconfigure, unreserve and
    // unbind do their work all the same, and the state follows every step and code of the way down.
    bool goesDownUnderError = false;
    // An unknown control code is reported at this place.
    const char* sourceFile = __builtin_FILE();
    uint32_t refusalLine = __builtin_LINE();
};

// The part of the life cycle that needn't know the class of the record.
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

    // How far up the supervisor is: 0 at first, then one of trackerState.
    int32_t getState() const { return _tracker.getState(); }

protected:
    // The work of the class at each step. A step up that fails is followed by its step down, which therefore has to
    // cope with work half done.
    virtual void _onBind(iDriverProxyProvider&, tStatus2&) {}
    virtual void _onReserve(tStatus2&) {}
    virtual void _onConfigure(tStatus2&) {}
    virtual void _onUnconfigure(tStatus2&) {}
    virtual void _onUnreserve(tStatus2&) {}
    // This must forget the primitives that _onBind fetched: they may be gone by the next bind.
    virtual void _onUnbind(tStatus2&) {}
    // Answers whether the class has work for the code. It is never called under an error.
    virtual bool _onControl(uint32_t, iControlParameterBlock*, iControlParameterBlock*, tStatus2&) { return false; }

    // A constructor reports to this, because it has no status of its own. The next initialize passes it on.
    tStatus2& _constructionStatus() { return _unreported; }
    // True while a reset sends its undo codes. These can skip what only a running device needs.
    bool _isResetting() const { return _resetting; }

private:
    // Takes the state along with the work of one step, up or down.
    template <class Work> void step(uint32_t code, tStatus2&, Work);
    template <class Work> void stepDown(uint32_t code, tStatus2&, Work);

    const tSupervisorTraits _traits;
    nKVRTK100::tSupStateTracker _tracker;
    tStatus2 _unreported; // It holds what failed in the constructor.
    bool _resetting = false;
};

// A supervisor that runs one primitive by a record of the given class.
template <class Record> class tSupervisor : public tSupervisorBase
{
public:
    using tSupervisorBase::tSupervisorBase;

    void setSettings(const nKVRTL100::iPrimitiveSettings* settings, tStatus2& status) final
    {
        const Record* record = castTo<Record>(settings, status);
        if (!record) return;
        // Somebody may hand our own copy back.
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
