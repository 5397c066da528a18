// An analog trigger belongs to the chassis, but it is a module that watches the signal. This is the module's side as
// the chassis sees it: a trigger finds the module that has its source, and lends it its attributes.
#pragma once

#include "kvmiox/attributeAccess.h"
#include "kvmiox/talsa/input/inputModuleInterfaces.h"

namespace nKVMEX100
{

// The settings of an analog edge, level or window trigger. The attributes belong to the chassis's trigger, and outlive
// the analysis by the module.
struct tAnalogTriggerRegistration
{
    int32_t typeValue = 0; // the value of `type` that selects this trigger
    tEnumAttribute* type = nullptr;
    tTextAttribute* source = nullptr;
    tEnumAttribute* coupling = nullptr;
    tEnumAttribute* condition = nullptr;    // for an edge, this is its slope
    tDoubleAttribute* level = nullptr;      // null for a window
    tDoubleAttribute* hysteresis = nullptr; // null for a window
    tDoubleAttribute* top = nullptr;        // only for a window
    tDoubleAttribute* bottom = nullptr;     // only for a window
};

// The settings of a trigger on an edge of any of several channels. Each list has an element for each channel.
struct tMultiEdgeRegistration
{
    // Reports the lists that have another length. True when the status is free of errors afterwards.
    bool checkLengths(tStatus2&) const;

    size_t sourceCount = 0;
    tEnumAttribute* type = nullptr;
    tTextAttribute* sources = nullptr;
    tAttribute<tVector<int32_t>>* couplings = nullptr;
    tAttribute<tVector<double>>* hystereses = nullptr;
    tAttribute<tVector<double>>* levels = nullptr;
    tAttribute<tVector<int32_t>>* slopes = nullptr;
};

class iKMODCartridgeAnalogTriggerSubExpert : public virtual tObject
{
public:
    static inline tClassKey<iKMODCartridgeAnalogTriggerSubExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // Whether the source is one of the module's. One that is, but that it can't watch in this task, is an error.
    virtual bool isTriggerSourceServed(const tTextAttribute& source, tStatus2&) = 0;
    virtual void appendValidTriggerSources(uint32_t sourceID, tVector<tCaseInsensitiveWString>&, tStatus2&) = 0;

    // A trigger is registered once in a verification, before the module analyses its triggers.
    virtual void registerTrigger(const tAnalogTriggerRegistration&, tStatus2&) = 0;
    virtual void registerMultiEdgeTrigger(const tMultiEdgeRegistration&, tStatus2&) = 0;
    // The terminal on which the module tells the result of its comparison.
    virtual const tCaseInsensitiveWString& getTriggerTerminalName() const = 0;
    // Whether the route from that terminal inverts the signal. It is known once the triggers are analysed. A pause
    // trigger holds the engine while its condition is met, and so wants the opposite of a comparator's output.
    virtual uint32_t getSignalModifiers(bool pauses, tStatus2&) const = 0;
};

// Refuses a source, with an empty list of those that would do, which the caller may fill.
void reportSourceNotServed(uint32_t sourceID, const tCaseInsensitiveWString& name, tStatus2&);
// Answers the first of a task's modules that serves the source. When there is none, the error lists the sources that
// some module would serve.
iKMODCartridgeAnalogTriggerSubExpert* findCartridgeAnalogTriggerSubExpert(const tModuleTimingList&,
                                                                          const tTextAttribute& source, tStatus2&);

}
