// Modules with counters of their own.
#pragma once

#include "kvmiorlp/catalogue/modules.h"
#include "kvmiorlp/catalogue/placeholderDigital.h"

namespace nKVMRX100::catalogue
{

// Builds the drafts of two modules at compile time by filling in a common counter record and then
// adjusting it for each of them. The helper starts from a bare module and assigns the whole
// record, which gives the optional its value; only after that can the drafts write through
// m.counter. Each draft then adds its channels, default lines, thresholds and firmware. Since
// completed derives nothing for counters, their number has to be kept equal to the run of channels
// by hand.
constexpr tModuleDraft counterModule(const char* name, uint32_t productID)
{
    tModuleDraft m = bareModule(name, productID);
    m.product.timebaseCaps = &timebase80MHz;
    m.counter = {.counterWidth = 32,
                 .sampleSize = 8,
                 .timebaseRate = 100e6,
                 .sampleClockDivisor = placeholder::counterSampleClockDivisor,
                 .counterSupervisor = "nKVMRX100::tKMODCartridgeCICounterSupervisor",
                 .subsystemSupervisor = "nKVMRX100::tBaseCISubsystemSupervisor",
                 .timingControllerSupervisor = "nKVMRX100::tKMODCartridgeAITimingControllerSupervisor",
                 .timingExpert = "nKVMEX100::tKMODCartridgeCITimingExpert"};
    m.module.kindEnumeration = 0;
    m.module.functionType = moduleFunction::counter;
    m.module.hsi = {1, 3, 10, 1};
    return m;
}

// Frequencies and widths belong together by position, 13 of each: 6167 goes with 0.000037, and 1
// with 0.136401. Add or remove entries in both lists.
inline constexpr double q195FilterFrequencies[] = {6167, 2941, 1439, 712, 354, 177, 88, 44, 22, 11, 6, 3, 1};
inline constexpr double q195FilterWidths[] = {0.000037, 0.00007,  0.000137, 0.00027,  0.000537, 0.001069, 0.002135,
                                              0.004266, 0.008529, 0.017054, 0.034103, 0.068202, 0.136401};
inline constexpr tFilterCaps q195Filter{
    .response = 16076, .order = 2, .frequencies = q195FilterFrequencies, .widths = q195FilterWidths};

constexpr auto q195 = [] {
    auto m = counterModule("kMOD-Q195", 0x7A5F);
    m.channels.counter = placeholder::ownCounters<run(u"ctr0-ctr5", placeholder::q195Counter)>;
    m.counter->counters = 6;
    // Entry n of each list is the default for counter n. Read across the four lists, counter 0
    // gets PFI 0, 3, 5 and 4; no counter has two inputs on the same line.
    m.counter->primary = pfi<0, 1, 2, 3, 4, 5>;
    m.counter->second = pfi<3, 4, 5, 0, 1, 2>;
    m.counter->third = pfi<5, 2, 4, 1, 3, 0>;
    m.counter->pause = pfi<4, 5, 1, 2, 0, 3>;
    m.counter->thresholdPerInput = true;
    m.counter->firstThreshold = {-9.5, 9.5};
    m.counter->secondThreshold = {0, 5};
    m.counter->filter = &q195Filter;
    m.module.firmware = placeholder::firmwareOfQ197;
    return m;
}();

constexpr auto q197 = [] {
    auto m = counterModule("kMOD-Q197", 0x777F);
    m.channels.counter = placeholder::ownCounters<run(u"ctr0-ctr7", placeholder::q197Counter)>;
    m.counter->counters = 8;
    m.counter->primary = pfi<0, 1, 2, 3, 4, 5, 6, 7>;
    m.counter->second = pfi<4, 5, 6, 7, 0, 1, 2, 3>;
    m.counter->third = pfi<7, 6, 5, 4, 3, 2, 1, 0>;
    m.counter->pause = pfi<3, 2, 1, 0, 7, 6, 5, 4>;
    m.counter->firstThreshold = {1, 4};
    // completed overwrites this empty record if the pinout of the draft has terminals.
    m.module.connector = tConnectorCaps{}; // which tells neither its name nor its pins
    m.module.firmware = sameInControllers("kvQ197talsa2firmware");
    return m;
}();

}
