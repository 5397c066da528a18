// Makes the names that users and the routing library see. On a backplane of two segments most terminals of the chassis
// exist in each, and carry its number: "/rack/Segment2/te0/SampleClock". A builder is made where it is needed:
//
//     tTerminalNameBuilder(context, segment).buildTimingEngineTerminalName(_clockTerminal, engine, input, status);
#pragma once

#include "kvkiwano/f64k.h"
#include "kvmiox/attributeAccess.h"
#include "kvmiox/tExpertContext.h"
#include "kvmiox/terminalNames.h"

namespace nKVMEX100
{

enum class tEngineSide
{
    input,
    output
};

// What follows "/device/"; all of a name that doesn't begin with a slash.
tWideView localPartOf(tWideView name, tStatus2&);
// Whether a chassis has a terminal of that name in each segment, and whether it can be carried to the other one.
bool isSegmentLocalTerminal(tWideView name, tStatus2&);
bool isSegmentBridgedTerminal(tWideView name, tStatus2&);

// "/rack/Slot2/Timer" for u"Timer", in the slot of the context's module. Routes add the segment.
tCaseInsensitiveWString slotTerminal(const tExpertContext&, tWideView signal, tStatus2&);
// The name with the device in front, unless it has one.
tCaseInsensitiveWString fullTerminalName(const tExpertContext&, const tGUID& device, tWideView name, tStatus2&);

// Empty when the rate is unknown, or that of none of the chassis's timebases and reference clocks.
tWideView findTimebaseNameByRate(f64k rate, const nKVMRX100::tProductDescriptor& chassis, tStatus2&);

// Answers are empty or false after an error.
class tTerminalNameBuilder
{
public:
    // Segments count from 0. Names without a device are the chassis's, unless another device is given.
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

    // Leaves alone what names its segment already, or exists only once.
    void addSegmentPrefix(tCaseInsensitiveWString& name, tStatus2&) const;
    // With device and segment.
    tCaseInsensitiveWString qualifyTerminalName(tWideView name, tStatus2&) const;
    bool isSameTerminal(tWideView a, tWideView b, tStatus2&) const;
    // Unknown for a terminal that is none of the chassis's timebases and reference clocks.
    f64k findTimebaseRateByName(tWideView name, tStatus2&) const;

    // Whether it is the timebase of the engine that a chassis keeps for the task, or of any engine of a controller.
    bool isEngineTimebase(tWideView name, tEngineSide, uint32_t engineOfChassis, tStatus2&) const;

    // By the ID of the attribute that tells users the terminal, such as startTriggerTerminal.
    tCaseInsensitiveWString getTimingEngineTerminalName(uint32_t attributeID, uint32_t engine, tEngineSide,
                                                        tStatus2&) const;
    // Makes that the current value of such an attribute.
    void buildTimingEngineTerminalName(iAttribute&, uint32_t engine, tEngineSide, tStatus2&) const;
    // Adds the segment to the current value, unless a retrieval strategy supplies that.
    void buildSegmentTerminalName(iAttribute&, tStatus2&) const;

    struct tBridge
    {
        tCaseInsensitiveWString source;
        tCaseInsensitiveWString destination;
    };
    // The route that gives the terminal's twin in the other segment the same signal.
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
