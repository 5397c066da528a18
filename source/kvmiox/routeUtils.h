// Questions about the terminals that users name: which are timebases, which can be filtered, which are channels.
#pragma once

#include "kvmiox/tTerminalNameBuilder.h"

namespace nKVMEX100
{

bool isOneOf(tWideView name, std::initializer_list<tWideView> names);

// The timebases that delta-sigma modules share, which need the backplane's fast paths.
inline constexpr nKVMRX100::tReferenceClock masterTimebases[] = {{clockRate::timebase10MHz, u"10MHzTimebase"},
                                                                 {clockRate::timebase12M8Hz, u"12.8MHzTimebase"},
                                                                 {clockRate::timebase13M1072Hz, u"13.1072MHzTimebase"}};
// Null when there is none.
const nKVMRX100::tReferenceClock* clockNamed(std::span<const nKVMRX100::tReferenceClock>, tWideView localName);
const nKVMRX100::tReferenceClock* clockOfRate(std::span<const nKVMRX100::tReferenceClock>, double rate);
bool isMasterTimebaseName(tWideView localName);
// Appends "HF", unless it is there.
void takeHighFrequencyPath(tCaseInsensitiveWString& name, tStatus2&);

// Moves the two ends of a timebase's route to the fast paths where its source needs them. The timebase of a module in
// this chassis takes them only when it is shared; that of a module in another chassis always.
void adjustTimebaseTerminal(tCaseInsensitiveWString& source, tCaseInsensitiveWString& destination,
                            const tExpertContext&, bool isShared, tStatus2&);

// Where the timebase of an analog-output task comes from.
struct tOutputTimebaseSource
{
    // The name has its device, and has to outlive this.
    tOutputTimebaseSource(tCaseInsensitiveWString& name, const tExpertContext&, tStatus2&);
    // Gives the name the form that it has on the fast path.
    void moveToFastPath(tStatus2&);

    tCaseInsensitiveWString& name;
    bool isOfModule = false;
    bool isInOtherChassis = false;
    bool isFastAlready = false;
};

bool isFilterableUserTerminal(tWideView name, const tExpertContext&, tStatus2&);

// A trigger source that may be a channel: "mod1/ai0", or just "ai0". It is a view of the text.
struct tTerminalPath
{
    explicit tTerminalPath(tWideView text);

    // Whether the product has a physical channel of that name.
    bool isChannelOf(const nKVMRX100::tProductDescriptor&, tStatus2&) const;
    // Without a device it is on any.
    bool isOnDevice(const tGUID&, const nKVRTE220::iTerminalUtilities&, tStatus2&) const;
    // "mod1/ai0", with the name of the given device.
    tCaseInsensitiveWString onDevice(const tGUID&, const nKVRTE220::iTerminalUtilities&, tStatus2&) const;

    std::optional<tWideView> device;
    tWideView name;
};

}
