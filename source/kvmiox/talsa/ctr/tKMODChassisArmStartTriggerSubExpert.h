// Brings the arm-start trigger, which makes counters ready to count, to the counters of all modules of a task at the
// same moment. A command, a time or a signal from outside goes to the timer line of the first slot, and from there to
// every slot. A signal on a line of one of the modules is passed on by that module.
#pragma once

#include "kvmiox/talsa/ctr/iKMODCartridgeCITimingExpert.h"
#include "kvmiox/talsa/tRoutedTimeTrigger.h"
#include "kvmiox/terminalFilters.h"

namespace nKVMEX100
{

class tKMODChassisArmStartTriggerSubExpert
{
public:
    // All arguments outlive the sub-expert. The modules may join the task later.
    void initialize(const tExpertContext&, tMIOAttributeMap&, const tCounterModuleList& modules, tFilterLines&,
                    tDeferredEnd engine, tStatus2&);
    void setSegment(uint32_t segment, bool spansBothSegments);

    void verify(tStatus2&);
    void compile(tStatus2&);
    void addControlOperations(tStep, tControlList&, tStatus2&);
    // The record that makes the route of a trigger at a time. Its owner places it in the lists, apart from the rest.
    const tDeferredRoutes& timeRouteRecord() const { return _timeTrigger.record; }

private:
    bool isTimed() const;
    // Whether the user has named a source that counts. No type has to be set for that, but one that is set decides.
    bool comesFromTerminal() const;
    // Tells the modules the source, and which of them has it.
    void handSourceToModules(tStatus2&);
    // Has the module that has the source filter it.
    void handFilterToMaster(tStatus2&);
    // Routes the command or the signal to the line from which all slots hear it.
    void routeToTimerLine(const tCaseInsensitiveWString& timerLine, tStatus2&);
    // Routes that line to every slot.
    void fanOut(const tCaseInsensitiveWString& timerLine, tStatus2&);

    const tExpertContext* _context = nullptr;
    const tCounterModuleList* _modules = nullptr;
    // The module that has the source, or null.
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
