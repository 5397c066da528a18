/*
 * Decides which output timing engines a task may use, refuses a user's choice that clashes with
 * another setting, and fills the record that claims an engine and tells it how many samples to
 * count. Refusals share one report, to which the caller adds the conflicting setting. The
 * functions keep no state and write only to the status or record they are given.
 */
#include "kvmiox/talsa/outputEngine.h"

#include "kvmiox/settingReports.h"
#include "kvmiox/tExpertContext.h"
#include "numbers/attributes.h"
#include "numbers/values.h"

using nKVMRX100::tLoopLimits;
using nKVMRX100::tOutputTimingControllerSettings;

namespace nKVMEX100
{
namespace
{

// The highest number that an engine of a controller has.
constexpr uint32_t lastEngine = 7;
// A chassis has this many output engines, "ao" and "do".
constexpr uint32_t namedEngines = 2;

nKVDIAG100::tReport refuseEngine(const tU32Attribute& requested, std::span<const uint32_t> allowed, tStatus2& status,
                                 const char* path, uint32_t line)
{
    return report(status, statuses::conflictingSettings, path, line)
        .attribute(reportItem::firstAttributeID, requested.getID())
        .item(reportItem::requestedValue, requested.userDesiredValue)
        .items(reportItem::allowedValues, allowed);
}

}

uint32_t numberedOutputEngineMask(const tExpertContext& context, bool singlePoint)
{
    // With eight engines the mask is 0xFF, or 0x7F for single points, while a chassis with four
    // gets 0xF either way.
    return (1u << std::min<uint32_t>(context.chassisCaps().outputEngines, singlePoint ? lastEngine : lastEngine + 1)) -
           1;
}

void refuseLastEngineForSinglePoint(const tU32Attribute& requested, tStatus2& status, const char* path, uint32_t line)
{
    constexpr uint32_t others[lastEngine] = {0, 1, 2, 3, 4, 5, 6};
    // An engine that the user hasn't set is never refused here, so the mask has to keep the last
    // one out.
    if (requested.isSetByUser() && requested.userDesiredValue == lastEngine)
        withConflict(refuseEngine(requested, others, status, path, line), attributes::acquisitionType,
                     values::acquisitionType::hardwareTimedSinglePoint);
}

template <class T>
uint32_t requireEngine(uint32_t engine, const tU32Attribute& requested, uint32_t settingID, T setting, tStatus2& status,
                       const char* path, uint32_t line)
{
    if (requested.isSetByUser() && requested.userDesiredValue != engine)
        withConflict(refuseEngine(requested, {&engine, 1}, status, path, line), settingID, setting);
    // The engine is returned even after a conflict, which shows only in the status.
    return engine;
}

// The template's body is visible only here, so a setting of another type needs its own
// instantiation to link.
template uint32_t requireEngine(uint32_t, const tU32Attribute&, uint32_t, uint32_t, tStatus2&, const char*, uint32_t);
template uint32_t requireEngine(uint32_t, const tU32Attribute&, uint32_t, double, tStatus2&, const char*, uint32_t);

void claimOutputEngine(tOutputTimingControllerSettings& record, const tExpertContext& context,
                       std::string_view resourceName, uint32_t engine, tStatus2& status)
{
    // Where engines aren't numbered, only 0 and 1 keep their index.
    const uint32_t engines = context.numbersEngines() ? context.chassisCaps().outputEngines : namedEngines;
    const int32_t index = engine < engines ? static_cast<int32_t>(engine) : tGeneralIdentifier::anyIndex;
    record.controller.resource.assign(context.chassis, resourceName, index, status);
}

void countEndlessly(tOutputTimingControllerSettings::tTimingRecord& record, const tLoopLimits& limits)
{
    // These counts stay one below the limits, whereas countInLoops can reach the limits
    // themselves.
    record.loopCount = limits.mostLoops - 1;
    record.samplesPerLoop = record.lastLoopSamples = limits.mostSamplesPerLoop - 1;
}

void countInLoops(tOutputTimingControllerSettings::tTimingRecord& record, uint64_t samples, const tLoopLimits& limits)
{
    const uint32_t perLoop = limits.mostSamplesPerLoop;
    // Taking one sample off first keeps the last loop from being empty.
    const uint64_t fullLoops = samples > perLoop ? (samples - 1) / perLoop : 0;
    record.loopCount = static_cast<uint32_t>(std::min<uint64_t>(fullLoops + 1, limits.mostLoops));
    // A single loop is described by its last-loop count alone.
    record.samplesPerLoop = fullLoops != 0 ? perLoop : 0;
    record.lastLoopSamples = static_cast<uint32_t>(samples - fullLoops * perLoop);
}

}
