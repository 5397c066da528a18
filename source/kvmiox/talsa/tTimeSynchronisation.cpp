/*
 * Puts a chassis that keeps time into a sync domain of its own, correlates the domain's time with
 * the system's and passes the work on timestamps to one sub-expert per event. Until initialize has
 * stored the context, keepsTime answers false and the methods that ask it do nothing.
 * joinSyncDomain can run repeatedly and remembers what it made in _ownDomain and _correlator, by
 * which the destructor undoes it.
 */
#include "kvmiox/talsa/tTimeSynchronisation.h"

#include "kvkiwano/numbers.h"
#include "kvkiwano/timeValues.h"
#include "kvmiox/chassisAddress.h"
#include "kvmiox/tExpertContext.h"
#include "kvnws/tSyncDomainCoordinator.h"

namespace nKVMEX100
{

tTimeSynchronisation::~tTimeSynchronisation()
{
    tStatus2 dropped;
    if (_ownDomain) tSyncDomainCoordinator::stopAndDeleteSyncDomain(*_ownDomain, dropped);
    // deleteCorrelator returns at once if the status holds an error, so without this a domain that
    // can't be stopped would leave the correlator behind.
    dropped.clear();
    deleteCorrelator(dropped);
}

void tTimeSynchronisation::initialize(const tExpertContext& context, tMIOAttributeMap& attributes,
                                      std::initializer_list<const tTimestampEvent*> events, tDeferredEnd engine,
                                      tStatus2& status)
{
    if (status.isError()) return;
    _context = &context;
    _attributes = &attributes;
    attributes.addAttributes(listOf(&_excluded, &_domainStarted, &_domain, &_domainTimescale, &_systemTimescale),
                             status);
    // Not every kind of task spans several chassis, has a sync pulse, or shares the time of its first sample.
    for (iAttribute* attribute : listOf(&_domainSuppressed, &_triggerCoordinator, &_syncPulseCoordinator,
                                        &_timestampControlCode, &_timestampSettingsID, &_timestampIsExternal))
        if (attributes.serves(attribute->getID())) attributes.addAttribute(*attribute, status);
    for (const tTimestampEvent* event : events)
    {
        auto timestamp = takeNew(new tChassisTimestampSubExpert(*event), status);
        if (timestamp) _timestamps.append(std::move(timestamp));
        // This catches both a failed allocation and a list that couldn't grow. It must stand
        // before back(), which would otherwise reach into an empty list or initialize the previous
        // timestamp again.
        if (!checkAllocation(_timestamps, status)) return;
        _timestamps.back()->initialize(context, attributes, engine, status);
    }
}

bool tTimeSynchronisation::keepsTime() const
{
    return _context && _context->keepsTime();
}

tChassisTimestampSubExpert* tTimeSynchronisation::findTimestamp(uint32_t kind)
{
    for (const auto& timestamp : _timestamps)
        if (timestamp->event().kind == kind) return timestamp.get();
    return nullptr;
}

void tTimeSynchronisation::publishSampleClockTimestamp(tStatus2& status)
{
    if (status.isError() || !keepsTime()) return;
    const auto [settingsID, code] = findTimestamp(values::timestampKind::sampleClock)->getTimestampPair(status);
    _timestampSettingsID.setAllValues(settingsID, status);
    _timestampControlCode.setAllValues(static_cast<int32_t>(code), status);
}

void tTimeSynchronisation::joinSyncDomain(tStatus2& status)
{
    if (status.isError() || !keepsTime() || _context->simulated || _context->remote) return;
    if (_domainSuppressed.getValue(status) || _domainStarted.getValue(status) || _excluded.getValue(status)) return;
    // The flag stays true at later verifications, although these return above once _domainStarted
    // is 1. Whether a strategy has taken over since is told by the state of _domainStarted.
    _ownsSyncDomain = true;
    tCaseInsensitiveWString host, domain, domainTimescale, systemTimescale;
    _context->task->getHostName(host, status);
    const tNarrowString member = getPreferredChassisIPAddress(_context->chassisCaps(), _context->chassis, host, status);
    tSyncDomainCoordinator::createSyncDomain({&member, 1}, domain, domainTimescale, systemTimescale, status);
    if (status.isError()) return;
    if (tSyncDomainCoordinator::startSyncDomain(domain, status))
    {
        // Writing just the current value leaves the attribute's state alone. Setting it as an
        // expert would make sharesSyncDomain take this lone domain for one shared with others.
        _domainStarted.currentValue = 1;
        _ownDomain = std::move(domain);
        _domain.setValueIfChanged(*_ownDomain, status);
        // A correlator from an earlier verification belongs to the timescales of that time.
        // Deleting it lets the code below make one for the names of this domain.
        deleteCorrelator(status);
    }
    else
        tSyncDomainCoordinator::stopAndDeleteSyncDomain(domain, status);

    if (status.isError() || _correlator) return;
    _domainTimescale.setValueIfChanged(domainTimescale, status);
    _systemTimescale.setValueIfChanged(systemTimescale, status);
    if (status.isError()) return;
    tSyncDomainCoordinator::createTimestampCorrelator(domainTimescale, systemTimescale, status);
    _correlator.emplace(std::move(domainTimescale), std::move(systemTimescale));
}

void tTimeSynchronisation::deleteCorrelator(tStatus2& status)
{
    if (status.isError() || !_correlator) return;
    tSyncDomainCoordinator::deleteTimestampCorrelator(_correlator->first, _correlator->second, status);
    _correlator.reset();
}

void tTimeSynchronisation::setEngine(tDeferredEnd engine)
{
    for (const auto& timestamp : _timestamps) timestamp->setEngine(engine);
}

void tTimeSynchronisation::verifyTimestamps(tStatus2& status)
{
    if (!keepsTime()) return;
    for (const auto& timestamp : _timestamps) timestamp->verify(status);
}

void tTimeSynchronisation::commitTimestamps(tStatus2& status)
{
    if (!keepsTime()) return;
    for (const auto& timestamp : _timestamps) timestamp->commit(status);
}

void tTimeSynchronisation::checkStartFollowsSyncPulse(tStatus2& status)
{
    const auto desired = [&](uint32_t id) { return desiredValueOfAttribute<int32_t>(*_attributes, id, status); };
    if (desired(attributes::startTriggerType) != values::triggerType::time) return;
    const int32_t timescale = desired(attributes::startTriggerTimescale);
    if (timescale != desired(attributes::syncPulseTimescale)) report(status, statuses::timescalesDiffer);
    // A chassis that began the task alone has a domain of its own, but the times are now those of the strategy.
    if (!_ownsSyncDomain || _domainStarted.state == attributeState::setByExpert) return;

    const double delay = valueOfAttribute<double>(*_attributes, attributes::moduleDelay, status);
    const auto pulse = valueOfAttribute<tSSTimeAbsolute>(*_attributes, attributes::syncPulseTime, status);
    const auto start = valueOfAttribute<tSSTimeAbsolute>(*_attributes, attributes::startTriggerTime, status);
    // The delay is rounded up to whole nanoseconds, so 0.25 s asks for a lead of 250000000. A
    // start exactly that much later passes, one nanosecond less is refused. Without a delay the
    // start must still be later than the pulse, which isLater sees to. The clamp keeps a huge
    // delay from overflowing the integer.
    const int64_t lead =
        timeToCount(subtractTime(start, pulse, status), timeUnit::nanoseconds, rounding::nearestEven, status);
    if (!isLater(start, pulse) || lead < clampedCast<int64_t>(std::ceil(delay * 1e9)))
        report(status, statuses::startTimeTooCloseToSyncPulse);
}

void tTimeSynchronisation::addControlOperations(tStep step, tControlList& list, tStatus2& status, tLatchOrder order)
{
    // With three timestamps the way up takes 0, 1, 2 and the way down 2, 1, 0. The index itself
    // counts up both ways, as an unsigned one can't fall below 0 to end a loop.
    for (size_t i = 0; i < _timestamps.size(); ++i)
        _timestamps[goesUp(step) ? i : _timestamps.size() - 1 - i]->addControlOperations(step, order, list, status);
}

// Leaves `out` untouched if the status has an error, the chassis keeps no time or the kind isn't
// offered. The last case is reported at the place that the caller passes, so the report points
// there and not here.
void tTimeSynchronisation::waitForValidTimestamp(uint32_t kind, double timeoutSeconds, tSSTimeAbsolute& out,
                                                 const tReportPlace& unknownKind, tStatus2& status)
{
    if (status.isError() || !keepsTime()) return;
    if (tChassisTimestampSubExpert* timestamp = findTimestamp(kind))
        timestamp->waitForValidTimestamp(timeoutSeconds, _syncUnlockBehavior == values::syncUnlockBehavior::monitor,
                                         out, status);
    else
        report(status, statuses::attributeNotSupported, unknownKind.path, unknownKind.line);
}

}
