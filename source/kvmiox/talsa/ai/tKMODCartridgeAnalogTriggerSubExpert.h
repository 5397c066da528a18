// The one analog trigger of a module, which all triggers of a task that watch the module's channels have to share. It
// is either a comparator with two thresholds, or it compares the converted samples.
#pragma once

#include "kvmior/records/analogInputRecords.h"
#include "kvmior/records/timingRecords.h"
#include "kvmiox/controlLists.h"
#include "kvmiox/talsa/ai/tTriggerThresholds.h"
#include "kvmiox/talsa/input/iKMODCartridgeAnalogTriggerSubExpert.h"

namespace nKVMEX100
{

class tAIScanlist;
struct tExpertContext;

class tKMODCartridgeAnalogTriggerSubExpert final : public iKMODCartridgeAnalogTriggerSubExpert
{
public:
    static inline tClassKey<tKMODCartridgeAnalogTriggerSubExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<iKMODCartridgeAnalogTriggerSubExpert>(this, key);
    }

    // Called by the module's timing expert, if the module has an analog trigger.
    void initialize(const tExpertContext&, const tAIScanlist&, tStatus2&);
    void setLinkedSettingsIDs(uint32_t miscID, uint32_t processorID, uint32_t spiID);
    // To be called before the chassis registers the triggers of a verification.
    void forgetTriggers();
    // Coerces the levels of all triggers that have registered. Samples can be compared only in a finite acquisition.
    void analyzeTriggers(bool isFinite, tStatus2&);
    void commitSettings(tStatus2&);
    void fillTriggerChannelEntries(tVector<nKVMRX100::tTriggerChannelEntry>&, tStatus2&) const;
    // Adds the command for the comparator, which knows only commit, prepareStart and uncommit.
    void addControlOperations(tStep, tControlList&, tStatus2&) const;

    bool isTriggerSourceServed(const tTextAttribute& source, tStatus2&) override;
    void appendValidTriggerSources(uint32_t sourceID, tVector<tCaseInsensitiveWString>&, tStatus2&) override;
    void registerTrigger(const tAnalogTriggerRegistration&, tStatus2&) override;
    void registerMultiEdgeTrigger(const tMultiEdgeRegistration&, tStatus2&) override;
    const tCaseInsensitiveWString& getTriggerTerminalName() const override { return _terminal; }
    uint32_t getSignalModifiers(bool pauses, tStatus2&) const override;

private:
    using tTriggers = std::span<const tAnalogTriggerRegistration>;

    enum class tKind
    {
        none,
        level,
        window
    };

    const nKVMRX100::tAnalogTriggerCaps& caps() const;
    tKMODCartridgeAIChannelExpert* findChannel(const tCaseInsensitiveWString& name) const;
    bool isExtraSource(const tCaseInsensitiveWString& name, tStatus2&) const;
    bool areMultiEdgeSourcesServed(const tTextAttribute& sources, tStatus2&) const;
    uint32_t scanCodeOf(const tCaseInsensitiveWString& channel, tStatus2&) const;

    // From here on, the functions are in tKMODCartridgeAnalogTriggerSubExpert_analysis.cpp.
    tVector<tCaseInsensitiveWString> multiEdgeSources(tStatus2&) const;
    void checkCoupling(uint32_t id, int32_t coupling, tStatus2&) const;
    void shareComparator(tTriggers, tStatus2&);
    void coerceLevels(tTriggers, const tTriggerThresholds&, tStatus2&);
    void coerceWindows(tTriggers, const tTriggerThresholds&, tStatus2&);
    void coerceMultiEdge(std::span<const tCaseInsensitiveWString> sources, tStatus2&);

    const tExpertContext* _context = nullptr;
    const tAIScanlist* _scanlist = nullptr;
    tCaseInsensitiveWString _terminal;
    tSettingsManager<nKVMRX100::tAnalogTriggerSettings> _comparator;

    tVector<tAnalogTriggerRegistration> _registrations;
    tAnalogTriggerRegistration _latestEdge;
    tMultiEdgeRegistration _multiEdge;

    // The rest is what the last analysis has found.
    tKind _kind = tKind::none;
    bool _isACCoupled = false;
    tCoercedLevel _level;
    tCoercedWindow _window;
    tVector<tCoercedLevel> _multiEdgeLevels;
};

}
