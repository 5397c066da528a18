// Plays the supervisors of the driver's side (playedSupervisors.h). It takes any record and accepts the codes that need
// no answer. Primitives with more to them derive from it and register their name.
#pragma once

#include "kvfwku/iPrimitiveSupervisor.h"
#include "kvfwku/tPrimitiveSettings.h"
#include "sim/tSimulation.h"

namespace nSimulation
{

// The log entry of a request to a primitive. Scripts know a primitive by the class name of its supervisor. The log
// tells those of one class apart: "bind #17".
tLogEntry requestToPrimitive(tRequest, std::string_view className, uint32_t id, const char* what, uint32_t code = 0);

// A supervisor without hardware, which a test can look into.
class tSimulatedPrimitive : public nKVRTL100::iPrimitiveSupervisor
{
public:
    static tClassKey<tSimulatedPrimitive> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iPrimitiveSupervisor>(this, key); }

    explicit tSimulatedPrimitive(std::string_view className) : _className(className) {}

    const nKVRTL100::iPrimitiveSettings* getSettings() const { return _settings.get(); }
    uint32_t getID() const { return _id; }
    // Whether one of the codes of the way up is in effect. A code that a script answered isn't, nor one that was
    // undone.
    bool hasAccepted(uint32_t code) const { return _inEffect.contains(code); }

    void initialize(const nKVRTL100::iPrimitiveSettings* record, void*, tStatus2& status) override
    {
        setSettings(record, status);
    }
    void setSettings(const nKVRTL100::iPrimitiveSettings*, tStatus2&) override;

    // The runtime logs this step and those below, and lets a script refuse them.
    void bind(nKVRTL100::iDriverProxyProvider&, tStatus2&) override {}
    void reserve(tStatus2&) override {}
    void configure(tStatus2&) override {}
    void unconfigure(tStatus2&) override
    {
        _standing.clear();
        _inEffect.clear();
    }
    void unreserve(tStatus2&) override {}
    void unbind(tStatus2&) override {}

    void control(uint32_t code, nKVRTL100::iControlParameterBlock* in, nKVRTL100::iControlParameterBlock* out,
                 tStatus2&) override;
    void reset(tStatus2&) override;

protected:
    // Answers a control operation when no script does. Runs under the simulation's lock.
    virtual tAnswer _answer(tSimulation&, uint32_t code, const tBytes& in);

private:
    const std::string _className;
    std::unique_ptr<nKVRTL100::iPrimitiveSettings> _settings;
    uint32_t _id = nKVRTL100::noRuntimePrimitiveID;
    // The codes of the way up that were accepted and haven't been undone. A reset undoes them.
    std::set<uint32_t> _standing;
    // Those of _standing that no script has answered.
    std::set<uint32_t> _inEffect;
};

}
