// The fixed names of terminals: those of the chassis as a whole, those of modules, and those that each timing engine
// has. They are local names, without a device. tTerminalNameBuilder.h makes full ones of them.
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
// Ends the names of terminals on the backplane's fast paths. A timebase of 10, 12.8 or 13.1072 MHz can only take such a
// path.
inline constexpr tWideView highFrequency = u"HF";

inline constexpr tWideView onboardClock = u"OnboardClock";
inline constexpr tWideView none = u"-";
inline constexpr tWideView high = u"High";
inline constexpr tWideView software = u"Software";

// These are terminals of modules.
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
// These stand for the line that the task gets when it is reserved.
inline constexpr tWideView anySyncPulse = u"SyncPulse?";
inline constexpr tWideView anyTimeTrigger = u"TimeTrigger?";
inline constexpr tWideView anyTimestamp = u"Timestamp?";

}

// The driver's own names for channels that end at no terminal of the user. Some also name what the inputs of a module
// are switched to.
namespace internalChannelNames
{
inline constexpr tWideView external = u"_external_channel"; // The inputs are switched to their terminals.
inline constexpr tWideView coldJunction = u"_cjtemp";       // A module with several sensors appends a number.
inline constexpr tWideView groundReference = u"_aignd_vs_aignd";
inline constexpr tWideView counterStatus = u"_ctrStatus";
}

// Groups in which a device's topography gathers its terminals.
namespace terminalGroups
{
// The terminals to which users wire signals that can be filtered.
inline constexpr tNarrowView filterableUserTerminal = "FilterableUserTerminal";
// Names the group of lines through which a trigger has to pass to be filtered. The answer is empty under an error.
tNarrowView filterableInternalTrigger(uint32_t segmentCount, uint32_t segment, tStatus2&);
}

// The signals of a timing engine that are terminals. Their order matters: each group has the signals of fewer engines.
enum class tEngineSignal
{
    engine, // The engine's bare name is a terminal too.
    sampleClock,
    sampleClockTimebase,
    startTrigger,
    pauseTrigger,
    // Output engines have no reference trigger, and nothing of what follows.
    referenceTrigger,
    // Only te0, te1 and ai have a sample pulse, and what follows.
    samplePulse,
    sampleStart,
    scanInProgress
};

// In place of an engine's index this gives names with "?", for a task that takes whichever engine is free.
inline constexpr uint32_t anyEngine = 0xFFFFFFFF;

// Both answer a name such as "te1/StartTrigger", also under an error. The engineScheme is that of the chassis's caps.
// For a signal that the engine lacks they report an internal fault, and answer the empty name.
tWideView inputEngineTerminal(tEngineSignal, uint32_t engineScheme, uint32_t engine, tStatus2&);
tWideView outputEngineTerminal(tEngineSignal, uint32_t engineScheme, uint32_t engine, tStatus2&);

}
