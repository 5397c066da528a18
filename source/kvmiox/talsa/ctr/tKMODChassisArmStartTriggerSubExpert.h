// Brings the arm-start trigger to the counters of all modules of a task at the same moment. A command, a time or a
// signal from outside goes to the timer line of the first slot, and from there to every slot. A signal on a line of one
// of the modules is passed on by that module.
#pragma once

#include "kvmiox/talsa/tRoutedTimeTrigger.h"
#include "kvmiox/terminalFilters.h"

namespace nKVMEX100
{

class iKMODCartridgeCITimingExpert;

class tKMODChassisArmStartTriggerSubExpert
{
public:
    // All of these outlive the sub-expert. The modules may come later.
    void initialize(const tExpertContext&, tMIOAttributeMap&, const tVector<iKMODCartridgeCITimingExpert*>& modules,
                    tFilterLines&, tDeferredEnd engine, tStatus2&);
    void setSegment(uint32_t segment, bool spansBothSegments);

    void verify(tStatus2&);
    void compile(tStatus2&);
    void addControlOperations(tStep, tControlList&, tStatus2&);
    // The record that makes the route of a trigger at a time. It has another place in the lists.
    const tDeferredRoutes& timeRouteRecord() const { return _timeTrigger.record; }

private:
    bool isTimed() const;
    // The user needs to set no type for a source, but one that is set decides.
    bool comesFromTerminal() const;
    void handSourceToModules(tStatus2&);
    void handFilterToMaster(tStatus2&);
    void routeToTimerLine(const tCaseInsensitiveWString& timerLine, tStatus2&);
    void fanOut(const tCaseInsensitiveWString& timerLine, tStatus2&);

    const tExpertContext* _context = nullptr;
    const tVector<iKMODCartridgeCITimingExpert*>* _modules = nullptr;
    // The module that has the source.
    iKMODCartridgeCITimingExpert* _master = nullptr;

    tTextAttribute _terminal{attributes::armStartTriggerTerminal};
    tEnumAttribute _type{attributes::armStartTriggerType};
    tEnumAttribute _edge{attributes::armStartTriggerDigitalEdge};
    tTextAttribute _source{attributes::armStartTriggerDigitalSource};
    tTerminalFilter _filter{attributes::armStartTriggerFilterEnable};

    tRoute _sourceRoute;
    tRoute _fanOutRoute;
    tRoutedTimeTrigger _timeTrigger{timeTriggers::armStart};
};

}
