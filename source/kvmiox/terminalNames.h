// The fixed names of terminals: those of the chassis as a whole, and those that each timing engine has.
#pragma once

#include "kvaqxfu/tCaseInsensitiveWString.h"
#include "kvdiagu/tStatus2.h"

namespace nKVMEX100
{

namespace terminalNames
{

inline constexpr tWideView timebase100kHz = u"100kHzTimebase";
inline constexpr tWideView timebase20MHz = u"20MHzTimebase";
inline constexpr tWideView timebase80MHz = u"80MHzTimebase";
inline constexpr tWideView timebase10MHz = u"10MHzTimebase";
inline constexpr tWideView timebase12M8Hz = u"12.8MHzTimebase";
inline constexpr tWideView timebase13M1072Hz = u"13.1072MHzTimebase";
// Appended to a terminal's name, it picks the path that can carry the last three.
inline constexpr tWideView highFrequency = u"HF";

inline constexpr tWideView onboardClock = u"OnboardClock";
inline constexpr tWideView none = u"-";
inline constexpr tWideView high = u"High";
inline constexpr tWideView software = u"Software";

// Of modules.
inline constexpr tWideView aiSampleClock = u"ai/SampleClock";
inline constexpr tWideView aoSampleClock = u"ao/SampleClock";
inline constexpr tWideView ciSampleClock = u"ci/SampleClock";
inline constexpr tWideView aiConvertClock = u"ai/ConvertClock";
inline constexpr tWideView aiTimebase = u"ai/SampleClockTimebase";
inline constexpr tWideView aoTimebase = u"ao/SampleClockTimebase";
inline constexpr tWideView aiTimebaseHF = u"ai/SampleClockTimebaseHF";
inline constexpr tWideView aoTimebaseHF = u"ao/SampleClockTimebaseHF";
inline constexpr tWideView port0line3 = u"port0line3";
inline constexpr tWideView port1line3 = u"port1line3";
inline constexpr tWideView port2line3 = u"port2line3";

inline constexpr tWideView changeDetectionEvent = u"ChangeDetectionEvent";
inline constexpr tWideView analogComparisonEvent = u"AnalogComparisonEvent";
inline constexpr tWideView outputWriteTC = u"OutputWriteTC";

inline constexpr tWideView syncPulse = u"SyncPulse";
inline constexpr tWideView syncPulseLines[] = {u"SyncPulse0", u"SyncPulse1", u"SyncPulse2", u"SyncPulse3",
                                               u"SyncPulse4", u"SyncPulse5", u"SyncPulse6", u"SyncPulse7"};
// Whichever the task gets.
inline constexpr tWideView anySyncPulse = u"SyncPulse?";
inline constexpr tWideView anyTimeTrigger = u"TimeTrigger?";
inline constexpr tWideView anyTimestamp = u"Timestamp?";

}

namespace internalChannelNames
{
inline constexpr tWideView external = u"_external_channel";
inline constexpr tWideView coldJunction = u"_cjtemp"; // and perhaps a number
inline constexpr tWideView groundReference = u"_aignd_vs_aignd";
inline constexpr tWideView counterStatus = u"_ctrStatus";
}

namespace terminalGroups
{
inline constexpr tNarrowView filterableUserTerminal = "FilterableUserTerminal";
// The lines that a trigger can pass through to be filtered. Empty under an error.
tNarrowView filterableInternalTrigger(uint32_t segmentCount, uint32_t segment, tStatus2&);
}

enum class tEngineSignal
{
    engine, // its bare name
    sampleClock,
    sampleClockTimebase,
    startTrigger,
    pauseTrigger,
    // Only input engines have these,
    referenceTrigger,
    // and these only te0, te1 and ai.
    samplePulse,
    sampleStart,
    scanInProgress
};

// Gives the names with "?", for a task that takes whichever engine is free.
inline constexpr uint32_t anyEngine = 0xFFFFFFFF;

// "te1/StartTrigger", by the engineScheme of the chassis. A signal that the engine lacks is a fault of the expert, and
// has the empty name. Both also answer under an error.
tWideView inputEngineTerminal(tEngineSignal, uint32_t engineScheme, uint32_t engine, tStatus2&);
tWideView outputEngineTerminal(tEngineSignal, uint32_t engineScheme, uint32_t engine, tStatus2&);

}
