// Digital modules. A parallel one has a wire to the chassis for each line; a serial one shifts its lines out and in.
#pragma once

#include "kvmiorlp/catalogue/modules.h"
#include "kvmiorlp/catalogue/placeholderDigital.h"

namespace nKVMRX100::catalogue
{

// Builds the drafts of the digital modules, each with a single port. The helper here gives the dio
// optional its value and sets the firmware; parallelModule and serialModule call it first and then
// add what their kind needs, so they can write to records that exist by then. Most modules are one
// call with a name, an ID and a port, and the firmware is passed only where it differs from the
// default of the kind. The channels and subdevices are missing from these drafts, because
// completed makes them from the ports.
constexpr tModuleDraft digitalModule(const char* name, uint32_t productID, tPort port, const tFirmware& firmware)
{
    tModuleDraft m = bareModule(name, productID);
    m.dio = {.ports = {port}, .rates = placeholder::digitalRates};
    m.module.firmware = firmware;
    return m;
}

// A parallel module. Its lines can serve the counters of the chassis, and each counter has a line for each of its
// inputs by default.
constexpr tModuleDraft parallelModule(const char* name, uint32_t productID, tPort port,
                                      const tFirmware& firmware = placeholder::firmwareOfQ199)
{
    // The order counts: makeParallel works on the finished digital draft, and the lines below
    // write through m.counter, to which nothing else in this function gives a value.
    tModuleDraft m = digitalModule(name, productID, port, firmware);
    placeholder::makeParallel(m);
    m.counter->primary = pfi<0, 4, 3, 7>;
    m.counter->second = pfi<1, 5, 2, 6>;
    m.counter->third = pfi<2, 6, 0, 4>;
    m.counter->output = pfi<3, 7, 1, 5, 2>;
    return m;
}

constexpr tModuleDraft serialModule(const char* name, uint32_t productID, tPort port,
                                    const tFirmware& firmware = placeholder::serialFirmware)
{
    tModuleDraft m = digitalModule(name, productID, port, firmware);
    placeholder::makeSerial(m);
    // Assigns the whole record after makeSerial, so these values win over whatever that call may
    // have put there.
    m.dio->serial = {.tellsFaultyChannels = true, .linePeriods = false};
    return m;
}

constexpr auto q196 = parallelModule("kMOD-Q196", 0x77E6, placeholder::eightInputs);
// One of two parallel modules that name their own image. The others fall back on firmwareOfQ199,
// the default argument of parallelModule.
constexpr auto q199 =
    parallelModule("kMOD-Q199", 0x7165, {8, placeholder::bothWays}, sameInControllers("kvQ199talsa2firmware"));
// The only parallel port written out here with 4 lines instead of 8.
constexpr auto q200 =
    parallelModule("kMOD-Q200", 0x7337, {4, placeholder::bothWays}, sameInControllers("kvQ200talsafirmware"));
constexpr auto q202 = parallelModule("kMOD-Q202", 0x72B9, placeholder::eightInputs);
constexpr auto q203 = parallelModule("kMOD-Q203", 0x7160, placeholder::eightOutputs);
constexpr auto q204 = parallelModule("kMOD-Q204", 0x72BA, placeholder::eightLines);
constexpr auto q205 = parallelModule("kMOD-Q205", 0x72BB, placeholder::eightInputs);
constexpr auto q208 = parallelModule("kMOD-Q208", 0x72BC, placeholder::eightOutputs);
constexpr auto q209 = parallelModule("kMOD-Q209", 0x786D, placeholder::eightLines);
constexpr auto q210 = parallelModule("kMOD-Q210", 0x778D, placeholder::eightInputs);
constexpr auto q212 = parallelModule("kMOD-Q212", 0x7162, placeholder::eightOutputs);
constexpr auto q213 = parallelModule("kMOD-Q213", 0x72BD, placeholder::eightLines);
constexpr auto q214 = parallelModule("kMOD-Q214", 0x73E4, placeholder::eightInputs);
constexpr auto q218 = parallelModule("kMOD-Q218", 0x7164, placeholder::eightOutputs);
constexpr auto q219 = parallelModule("kMOD-Q219", 0x76F5, placeholder::eightLines);
constexpr auto q220 = parallelModule("kMOD-Q220", 0x72BE, placeholder::eightInputs);
constexpr auto q104 = parallelModule("bdFPX-Q104", 0x7A49, placeholder::eightOutputs);
constexpr auto q105 = parallelModule("bdFPX-Q105", 0x7A4A, placeholder::eightLines);
constexpr auto q106 = parallelModule("bdFPX-Q106", 0x7A50, placeholder::eightInputs);
constexpr auto q107 = parallelModule("bdFPX-Q107", 0x7A51, placeholder::eightOutputs);
constexpr auto q243 = parallelModule("KTS-Q243", 0x7ADE, placeholder::eightLinesWithoutTristate);

constexpr auto q198 = serialModule("kMOD-Q198", 0x7338, placeholder::serialInputs);
// With two images, sameInControllers puts the timed one into the first two places and the static
// one into the last two. The static image is shared with Q206 and Q207.
constexpr auto q201 = serialModule("kMOD-Q201", 0x72BF, {32, placeholder::bothWays},
                                   sameInControllers("kvQ201timedtalsa2firmware", "kvspidigtalsafirmware"));
constexpr auto q206 = serialModule("kMOD-Q206", 0x72C0, placeholder::serialInputs,
                                   sameInControllers("kvQ206timedtalsa2firmware", "kvspidigtalsafirmware"));
constexpr auto q207 = serialModule("kMOD-Q207", 0x73E3, placeholder::serialOutputs,
                                   sameInControllers("kvQ207timedtalsa2firmware", "kvspidigtalsafirmware"));
constexpr auto q215 = serialModule("kMOD-Q215", 0x72C1, placeholder::serialInputs);
constexpr auto q216 = serialModule("kMOD-Q216", 0x72C2, placeholder::serialOutputs);

constexpr auto q217 = [] {
    auto m = serialModule("kMOD-Q217", 0x73E5, placeholder::serialOutputs,
                          sameInControllers("kvQ217timedtalsa2firmware", "kvQ217talsafirmware"));
    // Replaces the record from serialModule as a whole, so tellsFaultyChannels has to be given
    // again; left out, it would fall back to the default of its type and not to the true set
    // there.
    m.dio->serial = {.tellsFaultyChannels = placeholder::q217TellsFaultyChannels, .linePeriods = true};
    m.dio->channelOutputAttributes = true;
    return m;
}();

constexpr auto q239 = serialModule("KTS-Q239", 0x7AD7, placeholder::serialInputs);
constexpr auto q240 = serialModule("KTS-Q240", 0x7AD8, placeholder::serialOutputs);
// The draft is first built in full, like that of Q239, and then passed through disabled, so its
// name, ID and port stay on record here.
constexpr auto q244 = disabled(serialModule("KTS-Q244", 0x7ADF, placeholder::serialInputs));

}
