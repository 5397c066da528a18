/*
 * Follows whether a chassis stays in step with its synchronisation domain, and answers the user's
 * questions about that. verify settles first which channels may keep their wish to be monitored.
 * compile then reads these wishes, tells the time synchronisation how to behave, and commits or
 * withdraws the monitor's record. Queries rely on the exclusion that compile stored. A chassis
 * that doesn't keep time gets no monitor and answers no queries.
 */
#include "kvmiox/talsa/tSyncMonitor.h"

#include "kvmiox/settingReports.h"
#include "kvmiox/tExpertContext.h"
#include "kvmiox/talsa/tTimeSynchronisation.h"
#include "kvnws/tSyncDomainCoordinator.h"
#include "numbers/attributes.h"
#include "numbers/values.h"

namespace nKVMEX100
{
namespace
{

namespace behavior = values::syncUnlockBehavior;

// The attribute by which a channel asks to be monitored, or null if it doesn't.
tEnumAttribute* monitoringWishOf(nKVEXL200::iChannelExpert& channel, tStatus2& status)
{
    tEnumAttribute* wish = optionalAttribute<int32_t>(channel, attributes::syncUnlockBehavior, status);
    return wish && wish->getValue(status) == behavior::monitor ? wish : nullptr;
}

// An earlier verification may have overruled it. Nobody watches the synchronisation of another host's chassis, so there
// a loss is ignored by default, also when the user has taken his wish back.
void restoreMonitoringWish(nKVEXL200::iChannelExpert& channel, bool isRemote, tStatus2& status)
{
    // A wish of the user's own is put back on a remote chassis too, so that compile can refuse it
    // with an error instead of losing it silently.
    if (auto* wish = optionalAttribute<int32_t>(channel, attributes::syncUnlockBehavior, status))
        wish->setValueIfChanged(isRemote && !wish->isSetByUser() ? behavior::ignore : wish->userDesiredValue, status);
}

void overruleMonitoringWish(nKVEXL200::iChannelExpert& channel, int32_t timingType, tStatus2& status)
{
    tEnumAttribute* wish = monitoringWishOf(channel, status);
    if (!wish) return;
    // Only a wish that the user has set himself is a conflict. One that came by default is turned
    // into ignore without a report.
    if (wish->isSetByUser())
        withConflict(withPremise(report(status, statuses::conflictingSettings), wish->getID(), behavior::monitor),
                     attributes::sampleTimingType, timingType);
    wish->setValueIfChanged(behavior::ignore, status);
}

bool hasStayedInStep(tAttributeHolder timing, tStatus2& status)
{
    // A domain that hasn't been started counts as out of step, and the coordinator isn't asked
    // then.
    const bool started = valueOfAttribute<uint32_t>(timing, attributes::syncDomainStarted, status) != 0;
    const auto domain = valueOfAttribute<tCaseInsensitiveWString>(timing, attributes::syncDomainName, status);
    return started && tSyncDomainCoordinator::isCoherentSinceLastChecked(domain, status);
}

}

void tSyncMonitor::initialize(const tExpertContext& context, const nKVRTL100::tEnvironmentID& environment,
                              uint32_t engineSettingsID, tStatus2& status)
{
    if (status.isError()) return;
    // Kept also for a chassis that doesn't keep time, because canFallOutOfStep uses it without a
    // test for null. So initialize has to come before verify and compile.
    _context = &context;
    if (!context.keepsTime()) return;
    _monitor.initialize(*context.task, environment, _monitor.settings.supervisorName, status);
    _monitor.settings.driverID = engineSettingsID;
}

// Unlike takesPart, this holds for a remote or an excluded chassis too. verify and compile
// therefore still look at their channels, and compile can refuse the monitoring.
bool tSyncMonitor::canFallOutOfStep() const
{
    return _context->keepsTime() && !_context->simulated;
}

bool tSyncMonitor::takesPart() const
{
    // The context is null before initialize, and a query may come that early. The exclusion is
    // that of the last compile.
    return _context && _context->isOpen() && _context->keepsTime() && !_context->remote && !_excluded;
}

iAttribute* tSyncMonitor::queryUnlockAttribute(tSyncUnlockAttributes& pair, uint32_t id, tAttributeHolder timing,
                                               tWatchedChannels channels, tStatus2& status) const
{
    if (status.isError() || !takesPart()) return nullptr;
    // The list goes by the unlocked value as it stands and doesn't ask the coordinator again. The
    // loss concerns the chassis as a whole, so either all watched channels are named or none.
    if (id == pair.channels.getID())
    {
        tVector<tCaseInsensitiveWString> names;
        if (pair.unlocked.getValue(status) != 0)
            for (size_t i = 0; i < channels.size(); ++i) names.append(channels[i].name);
        if (checkAllocation(names, status)) pair.channels.setValueIfChanged(names, status);
        return status.isError() ? nullptr : &pair.channels;
    }
    // 1 means that the step was lost. A simulated chassis isn't checked, and its value stays as it
    // is.
    if (!_context->simulated) pair.unlocked.setValueIfChanged(hasStayedInStep(timing, status) ? 0 : 1, status);
    return status.isError() ? nullptr : &pair.unlocked;
}

// Has to run before compile, since it rewrites the attributes that compile reads. Going back to a
// clocked timing type restores a wish that was overruled under an unclocked one.
void tSyncMonitor::verify(tAttributeHolder timing, std::initializer_list<int32_t> unclockedTypes,
                          tWatchedChannels channels, tStatus2& status) const
{
    if (status.isError() || !canFallOutOfStep()) return;
    const auto timingType = valueOfAttribute<int32_t>(timing, attributes::sampleTimingType, status);
    const bool isClocked = std::ranges::count(unclockedTypes, timingType) == 0;
    for (size_t i = 0; i < channels.size(); ++i)
        if (isClocked)
            restoreMonitoringWish(channels[i].expert, _context->remote, status);
        else
            overruleMonitoringWish(channels[i].expert, timingType, status);
}

void tSyncMonitor::compile(tSyncUnlockAttributes& pair, tAttributeHolder timing, tTimeSynchronisation& timeSync,
                           tWatchedChannels channels, tStatus2& status)
{
    if (status.isError() || !canFallOutOfStep()) return;
    bool wanted = false;
    // One channel that wishes it is enough, because the record serves the whole chassis.
    for (size_t i = 0; i < channels.size() && !wanted; ++i) wanted = monitoringWishOf(channels[i].expert, status);
    // Read before takesPart is asked, which would otherwise answer by the exclusion of the last
    // compile.
    _excluded = valueOfAttribute<uint32_t>(timing, attributes::timeSyncExcluded, status) != 0;
    if (wanted && !takesPart()) report(status, statuses::notSupported);
    if (status.isError()) return;
    timeSync.setSyncUnlockBehavior(wanted ? behavior::monitor : behavior::ignore);
    // A record from an earlier compile leaves the task once no channel wants it any more.
    if (!wanted) return _monitor.uncommit(status);
    const bool started = valueOfAttribute<uint32_t>(timing, attributes::syncDomainStarted, status) != 0;
    // The monitor begins as coherent only if the domain has started and no loss is noted. A
    // started domain with unlocked at 1 begins as incoherent.
    _monitor.settings.isInitiallyCoherent = started && pair.unlocked.getValue(status) == 0;
    _monitor.settings.syncDomainName =
        valueOfAttribute<tCaseInsensitiveWString>(timing, attributes::syncDomainName, status);
    _monitor.commit(status);
}

void tSyncMonitor::addControlOperations(tStep step, tControlList& list, tStatus2& status) const
{
    // Steps other than start and stop add no command for the monitor.
    if (step == tStep::start || step == tStep::stop) addOperation(list, _monitor, step, status);
}

}
