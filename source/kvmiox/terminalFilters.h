// Digital filters keep glitches off the clocks and triggers that come into a timing engine. The filters are in the
// timing chip of the chassis, which has a number of filter lines for them. The timing expert of a task has one set of
// lines, tFilterLines, and for each clock or trigger one tTerminalFilter. On a chassis without filter lines neither of
// them does anything.
//
// Where it isn't known yet which timing engine the task will get, the filter is *attached at run time*: a record names
// the terminals, with "?" for the engine, and its supervisor tells them to the filters when the task is committed.
#pragma once

#include "kvmior/records/syncRecords.h"
#include "kvmiox/controlLists.h"
#include "kvmiox/tMIOAttributeMap.h"
#include "kvtmx5ru/tFilterLineManager.h"

namespace nKVMEX100
{

struct tExpertContext;

// All filters of one task.
class tFilterLines
{
public:
    // The ID is that of the primitive which tells at run time which timing engine the task got.
    void initialize(const tExpertContext&, uint32_t engineSettingsID, bool isInputEngine, tStatus2&);
    // Names that primitive later, for experts that don't know it when they initialize.
    void setEngine(uint32_t engineSettingsID) { _attachments.settings.timingEnginePrimitiveID = engineSettingsID; }
    bool isPresent() const { return _manager != nullptr; }

    // Chooses the segment whose filters the task uses, since each segment has its own.
    void setSegment(uint32_t);
    // Answers the group of terminals through which a signal has to pass to be filtered in this segment. A route takes
    // it by setPassthroughTerminalGroupName.
    tNarrowView passthroughGroup(tStatus2&) const;

    // A compile begins with this, and then has each clock and trigger specify its filter.
    void clearAttachments(tStatus2&);
    // Switches all filters off.
    void releaseAll(tStatus2&);
    // Fills the record of all filters. Call it when each clock and trigger has specified its filter.
    void compile(tStatus2&);
    // Hands the task the record by which filters are attached at run time, or withdraws it when there are none. This
    // too comes after the filters are specified.
    void commitAttachments(tStatus2&);

    void addControlOperations(tStep, tControlList&, tStatus2&) const;

private:
    friend class tTerminalFilter;

    const tExpertContext* _context = nullptr;
    uint32_t _segment = 0;
    std::unique_ptr<nKVTMX5X100::tFilterLineManager> _manager;
    tSettingsManager<nKVMRX100::tKMODDeferredFilterRouteSettings> _attachments;
};

// The filter of one clock or trigger, with the attributes by which the user sets it up.
class tTerminalFilter
{
public:
    // The five attributes have consecutive IDs, of which that of `enable` is the first.
    explicit tTerminalFilter(uint32_t enableID)
        : enable(enableID), minimumPulseWidth(enableID + 1), timebaseSource(enableID + 2), timebaseRate(enableID + 3),
          secondEnable(enableID + 4)
    {}

    auto attributeList() { return listOf(&enable, &minimumPulseWidth, &timebaseSource, &timebaseRate, &secondEnable); }
    // Takes one of the lines. The owner still has to add the attributes to its map.
    void initialize(tFilterLines&, tStatus2&);

    // Whether the user has set either of the two enable flags.
    bool isEnabled(tStatus2&);
    tNarrowView passthroughGroup(tStatus2& status) const { return _lines->passthroughGroup(status); }

    // These tell the ends of the filtered route. They stay until they are told again.
    void forgetEnds() { _from = _to = {}; }
    void setSource(const tCaseInsensitiveWString& terminal, tStatus2&);
    void setDestination(const tCaseInsensitiveWString& terminal, tStatus2&);
    // Takes the place of setDestination while the timing engine isn't known: the code says which input of the engine it
    // will be.
    void setDestinationCode(uint32_t code);

    // Tells the record of the lines of the filter, on or off. The source is the attribute that names the signal.
    void specify(tTextAttribute& source, bool attachedAtRunTime, tStatus2&);
    // Has the filter attached to the terminal at run time, if it is on. One whose pulse width is 0, or shorter than a
    // tick of its timebase, would let everything pass and isn't attached.
    void attachAtRunTime(const tCaseInsensitiveWString& terminal, tStatus2&);
    // Specifies the filter, and has it attached at run time where any of the numbered engines may serve the task. Where
    // engines are named, the terminal is final.
    void specifyForEngine(tTextAttribute& source, const tCaseInsensitiveWString& terminal, tStatus2&);
    void release(tStatus2&);

    tU32Attribute enable;
    tDoubleAttribute minimumPulseWidth; // In seconds: shorter pulses are taken for glitches.
    tTextAttribute timebaseSource;
    tDoubleAttribute timebaseRate;
    tU32Attribute secondEnable;

private:
    bool hasLine() const { return _lines && _lines->isPresent(); }
    void locate(const tCaseInsensitiveWString& terminal, nKVTMX5X100::tFilterEnd&, tStatus2&) const;

    tFilterLines* _lines = nullptr;
    uint32_t _line = nKVTMX5X100::noLine;
    nKVTMX5X100::tFilterEnd _from;
    nKVTMX5X100::tFilterEnd _to;
};

}
