// The modules of an analog-input task on a chassis, sorted by the way they are clocked, and what else the parts of the
// chassis's timing expert work on.
#pragma once

#include "kvmiox/tMIOAttributeMap.h"
#include "kvmiox/talsa/chassisChannels.h"
#include "kvmiox/talsa/input/inputModuleInterfaces.h"

namespace nKVMEX100
{

class tKMODChassisAISampleClockSubExpert;
class tKMODChassisAISampleTimebaseSubExpert;

uint32_t channelCountOf(iKMODCartridgeAITimingExpert&, tStatus2&);
const nKVMRX100::tModuleAICaps& aiCapsOf(const iKMODCartridgeAITimingExpert&);

// Each list is in the order in which the modules joined the task.
struct tModuleTimingExperts
{
    void add(iKMODCartridgeAITimingExpert&, tStatus2&);

    tModuleTimingList all;
    tModuleTimingList deltaSigma;
    tModuleTimingList withReferenceClock; // those delta-sigma modules that make their timebase from a reference clock
    tModuleTimingList sampleClocked;      // modules that aren't delta-sigma, and convert at the chassis's sample clock
};

// The timing expert passes this to its parts for the time of a call. They don't keep it.
struct tAITimingParts
{
    const tExpertContext& context;
    tMIOAttributeMap& attributes;
    const tModuleTimingExperts& modules;
    const tChassisChannels& channels;
    tKMODChassisAISampleClockSubExpert& clock;
    tKMODChassisAISampleTimebaseSubExpert& timebase;
    uint8_t segment;

    // These two take a terminal name without a device for a terminal of the chassis.
    tCaseInsensitiveWString qualified(tWideView terminal, tStatus2&) const;
    bool areSame(tWideView terminal, tWideView other, tStatus2&) const;
};

// Whether the user has set a source to anything but the device's own clock.
bool namesOtherThanOnboardClock(const tTextAttribute& source);
// Whether the terminal is one of the reference clocks that the module puts out.
bool offersReferenceClock(const iKMODCartridgeAITimingExpert&, tWideView terminal, tStatus2&);

}
