// Questions about the terminals that users name: which are timebases, which can be filtered, which are channels. They
// also move timebases to the backplane's *fast paths*, whose terminals have names that end in "HF".
#pragma once

#include "kvmiox/tTerminalNameBuilder.h"

namespace nKVMEX100
{

bool isOneOf(tWideView name, std::initializer_list<tWideView> names);

// The timebases that delta-sigma modules share. They are too fast for the ordinary lines of the backplane.
inline constexpr nKVMRX100::tReferenceClock masterTimebases[] = {{clockRate::timebase10MHz, u"10MHzTimebase"},
                                                                 {clockRate::timebase12M8Hz, u"12.8MHzTimebase"},
                                                                 {clockRate::timebase13M1072Hz, u"13.1072MHzTimebase"}};
// Both answer the first clock of the list that fits, or null.
const nKVMRX100::tReferenceClock* clockNamed(std::span<const nKVMRX100::tReferenceClock>, tWideView localName);
const nKVMRX100::tReferenceClock* clockOfRate(std::span<const nKVMRX100::tReferenceClock>, double rate);
bool isMasterTimebaseName(tWideView localName);
// Appends "HF", unless the name ends in it already.
void takeHighFrequencyPath(tCaseInsensitiveWString& name, tStatus2&);

// Moves the two ends of a timebase's route to the fast paths where its source needs them. The timebase of a module in
// another chassis always takes them. That of a module in this chassis takes them only when several devices share it.
void adjustTimebaseTerminal(tCaseInsensitiveWString& source, tCaseInsensitiveWString& destination,
                            const tExpertContext&, bool isShared, tStatus2&);

// Where the timebase of an analog-output task comes from: its terminal's name, and what follows from that.
struct tOutputTimebaseSource
{
    // The name has to be a full one, and has to outlive this object, which may change it.
    tOutputTimebaseSource(tCaseInsensitiveWString& name, const tExpertContext&, tStatus2&);
    // Gives the name the form that it has on the fast path.
    void moveToFastPath(tStatus2&);

    tCaseInsensitiveWString& name;
    bool isOfModule = false;
    bool isInOtherChassis = false;
    bool isFastAlready = false;
};

// Whether a signal from this terminal can be filtered.
bool isFilterableUserTerminal(tWideView name, const tExpertContext&, tStatus2&);

// The source of an analog trigger, which is a channel: "mod1/ai0", or just "ai0". It is a view, and needs the text to
// outlive it.
struct tTerminalPath
{
    explicit tTerminalPath(tWideView text);

    // Whether the product has a physical channel of that name.
    bool isChannelOf(const nKVMRX100::tProductDescriptor&, tStatus2&) const;
    // Whether the text names this device. A text without a device fits any.
    bool isOnDevice(const tGUID&, const nKVRTE220::iTerminalUtilities&, tStatus2&) const;
    // Answers the text with the name of the given device, as in "mod1/ai0".
    tCaseInsensitiveWString onDevice(const tGUID&, const nKVRTE220::iTerminalUtilities&, tStatus2&) const;

    std::optional<tWideView> device;
    tWideView name;
};

}
