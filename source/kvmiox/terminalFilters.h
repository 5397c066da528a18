// Digital filters keep glitches off the clocks and triggers that come into a timing engine. The task has one set of
// filter lines, and each clock or trigger one filter in it. On a chassis without filter lines neither does anything.
#pragma once

#include "kvmior/records/syncRecords.h"
#include "kvmiox/controlLists.h"
#include "kvmiox/tMIOAttributeMap.h"
#include "kvtmx5ru/tFilterLineManager.h"

namespace nKVMEX100
{

struct tExpertContext;

class tFilterLines
{
public:
    // The engine is the primitive that tells at run time which timing engine the task got. It may be named later.
    void initialize(const tExpertContext&, uint32_t engineSettingsID, bool isInputEngine, tStatus2&);
    void setEngine(uint32_t engineSettingsID) { _attachments.settings.timingEnginePrimitiveID = engineSettingsID; }
    bool isPresent() const { return _manager != nullptr; }

    // Each has filters of its own.
    void setSegment(uint32_t);
    // The terminals through which a route to a filter of this segment has to pass.
    tNarrowView passthroughGroup(tStatus2&) const;

    // Both once the filters are specified.
    void compile(tStatus2&);
    // Hands over the record by which filters are attached at run time, unless there are none.
    void commitAttachments(tStatus2&);

    void addControlOperations(tStep, tControlList&, tStatus2&) const;

private:
    friend class tTerminalFilter;

    const tExpertContext* _context = nullptr;
    uint32_t _segment = 0;
    std::unique_ptr<nKVTMX5X100::tFilterLineManager> _manager;
    tSettingsManager<nKVMRX100::tKMODDeferredFilterRouteSettings> _attachments;
};

class tTerminalFilter
{
public:
    // The five attributes have IDs in a row, from that of `enable` on.
    explicit tTerminalFilter(uint32_t enableID)
        : enable(enableID), minimumPulseWidth(enableID + 1), timebaseSource(enableID + 2), timebaseRate(enableID + 3),
          secondEnable(enableID + 4)
    {}

    auto attributeList() { return listOf(&enable, &minimumPulseWidth, &timebaseSource, &timebaseRate, &secondEnable); }
    // Takes a filter line. The owner adds the attributes to its map.
    void initialize(tFilterLines&, tStatus2&);

    // By either of the two flags.
    bool isEnabled(tStatus2&);
    tNarrowView passthroughGroup(tStatus2& status) const { return _lines->passthroughGroup(status); }

    // The ends of the filtered route.
    void setSource(const tCaseInsensitiveWString& terminal, tStatus2&);
    void setDestination(const tCaseInsensitiveWString& terminal, tStatus2&);
    // For a destination whose engine isn't known yet: the chassis, and the code of the engine's input.
    void setDestinationCode(uint32_t code);

    // Tells the line manager of the filter, if it is on.
    void specify(tTextAttribute& source, bool attachedAtRunTime, tStatus2&);
    // Has the filter attached to the terminal at run time, unless it would let everything pass.
    void attachAtRunTime(const tCaseInsensitiveWString& terminal, tStatus2&);
    // Both, the second only where engines are numbered, and so are handed out at run time.
    void specifyForEngine(tTextAttribute& source, const tCaseInsensitiveWString& terminal, tStatus2&);

    tU32Attribute enable;
    tDoubleAttribute minimumPulseWidth; // seconds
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
