// Makes the names that users and the routing library see. On a backplane of two segments most terminals of the chassis
// exist in each segment, and carry its number: "/rack/Segment2/te0/SampleClock". A builder is made where it is needed:
//
//     tTerminalNameBuilder(context, segment).buildTimingEngineTerminalName(_clockTerminal, engine, input, status);
#pragma once

#include "kvkiwano/f64k.h"
#include "kvmiox/attributeAccess.h"
#include "kvmiox/tExpertContext.h"
#include "kvmiox/terminalNames.h"

namespace nKVMEX100
{

// Whether a timing engine paces inputs or outputs.
enum class tEngineSide
{
    input,
    output
};

// Answers what follows "/device/", and all of a name that doesn't begin with a slash.
tWideView localPartOf(tWideView name, tStatus2&);
// Whether a chassis has a terminal of that name in each segment.
bool isSegmentLocalTerminal(tWideView name, tStatus2&);
// Whether a signal that goes to the terminal can also be carried to its twin in the other segment.
bool isSegmentBridgedTerminal(tWideView name, tStatus2&);

// Answers "/rack/Slot2/Timer" for u"Timer", when the context's module sits in slot 2. The segment is missing, and is
// added by the route that takes the name.
tCaseInsensitiveWString slotTerminal(const tExpertContext&, tWideView signal, tStatus2&);
// Puts the device in front of a name that doesn't have one.
tCaseInsensitiveWString fullTerminalName(const tExpertContext&, const tGUID& device, tWideView name, tStatus2&);

// Answers the timebase or reference clock of the chassis that has this rate. Without one, or for an unknown rate, the
// answer is empty.
tWideView findTimebaseNameByRate(f64k rate, const nKVMRX100::tProductDescriptor& chassis, tStatus2&);

// Makes names for one segment of one chassis. After an error all answers are empty or false.
class tTerminalNameBuilder
{
public:
    // The segment counts from 0. Names without a device mean terminals of the given device, or else of the chassis.
    tTerminalNameBuilder(const tExpertContext& context, uint32_t segment)
        : tTerminalNameBuilder(context, segment, context.chassis)
    {}
    tTerminalNameBuilder(const tExpertContext& context, uint32_t segment, const tGUID& device)
        : tTerminalNameBuilder(*context.terminals, *context.chassisProduct, context.chassis, segment, device)
    {}
    tTerminalNameBuilder(const nKVRTE220::iTerminalUtilities& terminals, const nKVMRX100::tProductDescriptor& product,
                         const tGUID& chassis, uint32_t segment, const tGUID& device)
        : _terminals(terminals), _product(product), _chassis(chassis), _device(device), _segment(segment)
    {}

    // Puts the segment in front of the local part. A name that has a segment already stays as it is, and so does that
    // of a terminal which exists only once.
    void addSegmentPrefix(tCaseInsensitiveWString& name, tStatus2&) const;
    // Answers the full name, with device and segment.
    tCaseInsensitiveWString qualifyTerminalName(tWideView name, tStatus2&) const;
    // Whether the two names mean one terminal, when those without a segment are taken to be in this one.
    bool isSameTerminal(tWideView a, tWideView b, tStatus2&) const;
    // Answers an unknown rate for a terminal that is none of the chassis's timebases and reference clocks.
    f64k findTimebaseRateByName(tWideView name, tStatus2&) const;

    // Whether the terminal is the sample-clock timebase of a timing engine that the task may get. On a controller that
    // can be any engine. Another chassis keeps the given one for tasks of this kind.
    bool isEngineTimebase(tWideView name, tEngineSide, uint32_t engineOfChassis, tStatus2&) const;

    // Answers the terminal of an engine's signal. The ID is that of the attribute by which users learn that terminal,
    // such as startTriggerTerminal.
    tCaseInsensitiveWString getTimingEngineTerminalName(uint32_t attributeID, uint32_t engine, tEngineSide,
                                                        tStatus2&) const;
    // Finds the same terminal, and makes it the attribute's current value.
    void buildTimingEngineTerminalName(iAttribute&, uint32_t engine, tEngineSide, tStatus2&) const;
    // Adds the segment to the terminal that an attribute holds. It leaves alone an attribute that asks the running task
    // for its value.
    void buildSegmentTerminalName(iAttribute&, tStatus2&) const;

    // The ends of a route from one segment into the other.
    struct tBridge
    {
        tCaseInsensitiveWString source;
        tCaseInsensitiveWString destination;
    };
    // Answers the route that gives the terminal's twin in the other segment the same signal. The given source is that
    // of the route to the terminal itself.
    tBridge buildSegmentBridgeNames(tWideView routeSource, tWideView terminal, tStatus2&) const;

private:
    bool needsSegmentPrefix(tWideView name, tStatus2&) const;
    tCaseInsensitiveWString inSegment(tWideView name, uint32_t segment, tStatus2&) const;

    const nKVRTE220::iTerminalUtilities& _terminals;
    const nKVMRX100::tProductDescriptor& _product;
    tGUID _chassis;
    tGUID _device;
    uint32_t _segment;
};

}
