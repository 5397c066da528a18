// The start, pause and reference trigger of an input timing engine. Each leads the signal of whichever type is selected
// into the engine, and the engine's own signal out to the terminals to which it is exported.
#pragma once

#include "kvmiox/tRoute.h"
#include "kvmiox/talsa/iKMODChassisTriggerSubExpert.h"
#include "kvmiox/talsa/input/inputModuleInterfaces.h"
#include "kvmiox/terminalFilters.h"

namespace nKVMEX100
{

struct tTriggerRole;
struct tTriggerTypeRow;

// What the timing expert lends its triggers. All of it outlives them.
struct tTriggerServices
{
    const tExpertContext& context;
    tMIOAttributeMap& attributes;
    tFilterLines& filterLines;
    // Collects the exports, and the routes of pause and reference trigger into the engine. The owner commits it.
    nKVMRX100::tDeferredRoutingSettings& engineRoutes;
    // Collects the route of the start trigger alone, since that may come from a time trigger. The owner commits it.
    nKVMRX100::tDeferredRoutingSettings& startRoute;
    // Null for an expert without analog triggers. The modules may come later.
    const tModuleTimingList* analogModules;
};

// One trigger of the engine. It owns an object for each type that it offers, and uses that of the type which the user
// has selected.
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
    // A step of a verification: selects the type that was asked for, and coerces its settings.
    void resolveSelectedTrigger(tStatus2&);
    // A step of a compile: routes the trigger as its type needs it, and sets up its filter.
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
    const tModuleTimingList* _analogModules = nullptr;

    tTextListAttribute _exportTerminals;
    tEnumAttribute _type;
    tTextAttribute _terminal;
    tU32Attribute _recordCount;
    tDoubleAttribute _firstDuration;  // seconds
    tDoubleAttribute _secondDuration; // seconds
    tTerminalFilter _filter;

    tRoute _exportRoute; // from the engine to the terminals that the user names
    tRoute _route;       // from the source of the selected type into the engine
    tVector<tOffer> _offers;
    iKMODChassisTriggerSubExpert* _selected = nullptr;
};

class tChassisTriggers
{
public:
    tChassisTriggers();

    void initialize(const tTriggerServices&, tStatus2&);
    // Called before each verification, on a chassis with several segments.
    void setSegment(uint32_t index, bool spansBothSegments);
    void verify(tStatus2&);
    void commit(tStatus2&);
    // Only a start at a time has commands. The routes are deferred, so they are made and taken down by the commands of
    // the records that collect them.
    void addControlOperations(tStep, tControlList&, tStatus2&);

    bool startsAtATime(tStatus2&);

    tChassisTrigger start;
    tChassisTrigger pause;
    tChassisTrigger reference;

private:
    std::array<tChassisTrigger*, 3> all() { return {&start, &pause, &reference}; }
};

}
