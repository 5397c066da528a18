// The start, pause and reference trigger of an input timing engine. Each leads the signal of whichever type is selected
// into the engine, and the engine's own signal out to the terminals to which it is exported.
#pragma once

#include "kvmiox/tRoute.h"
#include "kvmiox/talsa/iKMODChassisTriggerSubExpert.h"
#include "kvmiox/terminalFilters.h"

namespace nKVMEX100
{

class iKMODCartridgeAITimingExpert;
struct tTriggerRole;
struct tTriggerTypeRow;

// What the timing expert lends its triggers. All of it outlives them.
struct tTriggerServices
{
    const tExpertContext& context;
    tMIOAttributeMap& attributes;
    tFilterLines& filterLines;
    // For the exports, and for the routes into the engine but that of the start trigger, which may come from a time
    // trigger and so has a record to itself. The owner clears and commits both.
    nKVMRX100::tDeferredRoutingSettings& engineRoutes;
    nKVMRX100::tDeferredRoutingSettings& startRoute;
    // Null for an expert without analog triggers. The modules may come later.
    const tVector<iKMODCartridgeAITimingExpert*>* analogModules;
};

class tChassisTrigger
{
public:
    explicit tChassisTrigger(const tTriggerRole&);

    int32_t getTriggerType(tStatus2& status) { return _type.getValue(status); }

private:
    friend class tChassisTriggers;

    struct tOffer
    {
        int32_t value;
        std::unique_ptr<iKMODChassisTriggerSubExpert> type;
    };

    void initialize(const tTriggerServices&, tStatus2&);
    void resolveSelectedTrigger(tStatus2&);
    void configureSelectedTrigger(tStatus2&);

    bool isStart() const;
    bool hasDurations() const;
    int32_t selectedValue(tStatus2&);
    std::unique_ptr<iKMODChassisTriggerSubExpert> createType(const tTriggerTypeRow&, tStatus2&);
    iKMODChassisTriggerSubExpert* findType(int32_t value, tStatus2&) const;
    void coerceDurations(tStatus2&);
    void publishTerminals(tWideView engineTerminal, tStatus2&);
    void configureFilter(tStatus2&);

    const tTriggerRole& _role;
    const tExpertContext* _context = nullptr;
    tMIOAttributeMap* _attributes = nullptr;
    nKVMRX100::tDeferredRoutingSettings* _startRoute = nullptr;
    const tVector<iKMODCartridgeAITimingExpert*>* _analogModules = nullptr;

    tTextListAttribute _exportTerminals;
    tEnumAttribute _type;
    tTextAttribute _terminal;
    tU32Attribute _recordCount;
    tDoubleAttribute _firstDuration; // seconds
    tDoubleAttribute _secondDuration;
    tTerminalFilter _filter;

    tRoute _exportRoute;
    tRoute _route;
    tVector<tOffer> _offers;
    iKMODChassisTriggerSubExpert* _selected = nullptr;
};

class tChassisTriggers
{
public:
    tChassisTriggers();

    void initialize(const tTriggerServices&, tStatus2&);
    // On a chassis with several segments, before each verification.
    void setSegment(uint32_t index, bool spansBothSegments);
    void verify(tStatus2&);
    void commit(tStatus2&);
    // Only a start at a time has anything: the routes are deferred, and come and go with their records.
    void addControlOperations(tStep, tControlList&, tStatus2&);

    bool startsAtATime(tStatus2&);

    tChassisTrigger start;
    tChassisTrigger pause;
    tChassisTrigger reference;

private:
    std::array<tChassisTrigger*, 3> all() { return {&start, &pause, &reference}; }
};

}
