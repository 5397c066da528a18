// An analog trigger belongs to the chassis, but it is a module that watches the signal. This is the module's side as
// the chassis sees it: a trigger finds the module that has its source, and lends it its attributes.
#pragma once

#include "kvmiox/attributeAccess.h"

namespace nKVMEX100
{

class iKMODCartridgeAITimingExpert;

// Analog edge, level or window. Its attributes outlive the analysis.
struct tAnalogTriggerRegistration
{
    int32_t typeValue = 0; // the value of `type` that selects this trigger
    tEnumAttribute* type = nullptr;
    tTextAttribute* source = nullptr;
    tEnumAttribute* coupling = nullptr;
    tEnumAttribute* condition = nullptr; // of an edge, its slope
    // A window has the last two, the others the first two.
    tDoubleAttribute* level = nullptr;
    tDoubleAttribute* hysteresis = nullptr;
    tDoubleAttribute* top = nullptr;
    tDoubleAttribute* bottom = nullptr;
};

// An edge on any of several channels: each list has an element for each of them.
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

    // A source that is the module's, but that it can't watch in this task, is an error.
    virtual bool isTriggerSourceServed(const tTextAttribute& source, tStatus2&) = 0;
    virtual void appendValidTriggerSources(uint32_t sourceID, tVector<tCaseInsensitiveWString>&, tStatus2&) = 0;

    // Once in a verification, before the module analyses them.
    virtual void registerTrigger(const tAnalogTriggerRegistration&, tStatus2&) = 0;
    virtual void registerMultiEdgeTrigger(const tMultiEdgeRegistration&, tStatus2&) = 0;
    // The route from the module's comparison, once its triggers are analysed. A pause trigger holds the engine while
    // the condition is met, and so wants the opposite of a comparator's output.
    virtual const tCaseInsensitiveWString& getTriggerTerminalName() const = 0;
    virtual uint32_t getSignalModifiers(bool pauses, tStatus2&) const = 0;
};

void reportSourceNotServed(uint32_t sourceID, const tCaseInsensitiveWString& name, tStatus2&);
// The first of a task's modules that serves the source. When there is none, the error lists the sources that are.
iKMODCartridgeAnalogTriggerSubExpert* findCartridgeAnalogTriggerSubExpert(
    std::span<iKMODCartridgeAITimingExpert* const>, const tTextAttribute& source, tStatus2&);

}
