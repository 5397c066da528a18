// The types of trigger that come from a signal, or from none. Start, pause and reference trigger share them, each with
// attributes of its own.
#pragma once

#include "kvmiox/tMIOAttributeMap.h"
#include "kvmiox/talsa/iKMODChassisTriggerSubExpert.h"
#include "kvmiox/talsa/input/inputModuleInterfaces.h"

namespace nKVMEX100
{

struct tExpertContext;

// A type that a trigger offers, with the IDs of those attributes that the type has.
struct tTriggerTypeRow
{
    int32_t value; // values::triggerType
    uint32_t source = 0;
    uint32_t condition = 0; // tells which edge, level, slope or side of a window triggers
    uint32_t coupling = 0;
    uint32_t level = 0;
    uint32_t hysteresis = 0;
    uint32_t top = 0;
    uint32_t bottom = 0;
};

// The trigger that a type works for.
struct tTriggerOwner
{
    const tExpertContext& context;
    tMIOAttributeMap& attributes;
    const tModuleTimingList* analogModules;
    tRoute& route;
    tEnumAttribute& type;
    bool pauses; // a pause trigger lets the engine run while its signal is high; the others wait for an edge
};

bool isAnalogTriggerType(int32_t value);
// Makes any type but the time trigger, which has a class of its own, and enters its attributes in the owner's map.
std::unique_ptr<iKMODChassisTriggerSubExpert> createTriggerType(const tTriggerTypeRow&, const tTriggerOwner&,
                                                                tStatus2&);

}
