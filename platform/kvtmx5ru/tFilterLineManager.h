// The timing chip's digital filters for clocks and triggers. The manager gathers what the experts of one task ask for,
// and compiles it into one primitive.
#pragma once

#include "kvaqxfu/iItemAdder.h"
#include "kvaqxfu/tAttribute.h"
#include "kvfwku/tControlOperation.h"
#include "kvfwku/tSettingsRecord.h"
#include "kvrte2u/iPrimitiveSettingsManager.h"

namespace nKVTMX5X100
{

inline constexpr char filterLineSupervisorClassName[] = "nKVTMX5R100::tFilterLineSupervisor";
inline constexpr uint32_t noLine = 0xFFFFFFFF;

// A terminal by its device's own number.
struct tFilterEnd
{
    tGUID device;
    uint32_t line = noLine;

    void fields(tFields& f) { f(device, line); }
};

// One filter: which signal it takes, where the signal goes, and how long a pulse has to be.
struct tFilterLine
{
    uint32_t line = noLine;
    tCaseInsensitiveWString source;
    tFilterEnd from;
    tFilterEnd to;
    // The clock that the filter measures with. None for the chip's fastest one.
    tFilterEnd timebase;
    // Whether the signal goes to a timing engine. That one, and so the destination, is told to the primitive once it is
    // known.
    uint32_t attachedAtRunTime = 0;
    // Shorter pulses don't pass, in seconds. 0 is for a line that only brings the signal into step with the clock.
    double minimumPulseWidth = 0;

    void fields(tFields& f) { f(line, source, from, to, timebase, attachedAtRunTime, minimumPulseWidth); }
    bool allocationFailed() const { return source.allocationFailed(); }
};

// The record of all filters of a task.
struct tFilterLineSettings : tSettingsRecord<tFilterLineSettings>
{
    static tClassKey<tFilterLineSettings> ___classID;

    tGUID device;
    uint32_t segment = 0;
    tVector<tFilterLine> lines;

    void fields(tFields& f) { f(device, segment, lines); }
};

// What an expert tells of a filter that it may need: the attributes that the user can set, and the ends.
struct tTriggerFilterLineSpecification
{
    nKVEXL200::tAttribute<tCaseInsensitiveWString>& source;
    nKVEXL200::tAttribute<uint32_t>& enable;
    nKVEXL200::tAttribute<uint32_t>& secondEnable;
    nKVEXL200::tAttribute<double>& minimumPulseWidth;
    nKVEXL200::tAttribute<tCaseInsensitiveWString>& timebaseSource;
    nKVEXL200::tAttribute<double>& timebaseRate;
    bool attachedAtRunTime;
    tFilterEnd from;
    tFilterEnd to;
    tFilterEnd timebase;
    uint32_t line;
};

// The manager of one task on one chassis.
class tFilterLineManager : public tPlatformAllocated
{
public:
    using tControlList = nKVEXL200::iItemAdder<nKVRTL100::tControlOperation>;

    // Makes the manager for a chassis with that many filters in each segment. Null after an error.
    static std::unique_ptr<tFilterLineManager> create(nKVRTE220::iPrimitiveSettingsManager&, const tGUID& device,
                                                      uint32_t filterCount, tStatus2&);
    ~tFilterLineManager();

    // Tells which half of the backplane has the task's timing engine.
    void setSegment(uint32_t segment) { _record.segment = segment; }
    // A number for one user's filter.
    uint32_t newFilterLine() { return _nextLine++; }
    uint32_t getPrimitiveID() const { return _id; }

    // Adds a filter in place of what its line held, or releases the line when the filter is off. The pulse width is
    // coerced up to whole periods of the timebase; one that is negative or not finite is valueOutOfRange.
    void addFilterLine(const tTriggerFilterLineSpecification&, tStatus2&);
    void releaseFilterLine(uint32_t line, tStatus2&);
    void releaseAllFilterLines(tStatus2& status)
    {
        if (!status.isError()) _record.lines.clear();
    }
    // Hands the record to the task, or withdraws it when no filter is on.
    void compile(tStatus2&);

    void addCommitControlOperations(tControlList&, tStatus2&) const;
    void addUncommitControlOperations(tControlList&, tStatus2&) const;

private:
    tFilterLineManager(nKVRTE220::iPrimitiveSettingsManager& task, uint32_t filterCount)
        : _task(task), _filterCount(filterCount)
    {}

    nKVRTE220::iPrimitiveSettingsManager& _task;
    const uint32_t _filterCount;
    uint32_t _id = noRuntimePrimitiveID;
    tFilterLineSettings _record;
    uint32_t _nextLine = 0;
    bool _added = false;
};

}
