#include "kvmiox/talsa/ai/tAbsoluteStartTime.h"

#include "kvkiwano/numbers.h"
#include "kvkiwano/timeValues.h"
#include "kvmiox/talsa/chassisTiming.h"
#include "kvnws/tSyncDomainCoordinator.h"
#include "numbers/values.h"

namespace nKVMEX100
{
namespace
{

// The attributes of a signal that a start time takes over.
struct tTimedSignal
{
    uint32_t type;
    uint32_t time;
    uint32_t timescale;
};

constexpr tTimedSignal startTrigger{attributes::startTriggerType, attributes::startTriggerTime,
                                    attributes::startTriggerTimescale};
constexpr tTimedSignal syncPulse{attributes::syncPulseType, attributes::syncPulseTime, attributes::syncPulseTimescale};

nKVDIAG100::tReport reportConflict(uint32_t id, tStatus2& status)
{
    return report(status, statuses::conflictingSettings)
        .attribute(reportItem::firstAttributeID, attributes::absoluteStartTime)
        .attribute(reportItem::conflictingAttributeID, id);
}

// Makes the signal come at a time. A user who has set the signal up otherwise gets an error.
void takeOver(const tTimedSignal& signal, tMIOAttributeMap& map, tStatus2& status)
{
    tEnumAttribute* type = typedAttribute<int32_t>(map, signal.type, status);
    tTimeAttribute* time = typedAttribute<tSSTimeAbsolute>(map, signal.time, status);
    tEnumAttribute* timescale = typedAttribute<int32_t>(map, signal.timescale, status);
    if (status.isError()) return;
    if (type->isSetByUser() && type->userDesiredValue != values::triggerType::time)
        reportConflict(signal.type, status)
            .valueOf(reportItem::firstAttributeValue, signal.type, type->userDesiredValue);
    if (time->isSetByUser()) reportConflict(signal.time, status);
    if (timescale->isSetByUser() && timescale->userDesiredValue != values::timescale::domainTime)
        reportConflict(signal.timescale, status);
    type->setValueIfChanged(values::triggerType::time, status);
    timescale->setValueIfChanged(values::timescale::domainTime, status);
}

// Has the signal come again as its own attributes want it.
void giveBack(const tTimedSignal& signal, tMIOAttributeMap& map, tStatus2& status)
{
    const auto restore = [&]<class T>(tAttribute<T>* attribute) {
        if (attribute) returnToWish(*attribute, status);
    };
    restore(typedAttribute<int32_t>(map, signal.type, status));
    restore(typedAttribute<int32_t>(map, signal.timescale, status));
    restore(typedAttribute<tSSTimeAbsolute>(map, signal.time, status));
}

tSSTimeAbsolute spanOf(double nanoseconds)
{
    return nKVMRX100::makeTimeFromUnitCount(clampedCast<int64_t>(nanoseconds));
}

}

void tAbsoluteStartTime::initialize(tMIOAttributeMap& attributes, tStatus2& status)
{
    _attributes = &attributes;
    attributes.addAttributes(listOf(&_offset, &_timescale, &_time), status);
}

void tAbsoluteStartTime::verify(bool ownsSyncDomain, bool hasDeltaSigmaModules, tStatus2& status)
{
    if (status.isError()) return;
    // An earlier verification may have had a start time, or a sync pulse for it.
    if (_isInForce) giveBack(startTrigger, *_attributes, status);
    if (_isInForce && _hasSyncPulse) giveBack(syncPulse, *_attributes, status);
    _isInForce = ownsSyncDomain && _time.isSetByUser();
    _hasSyncPulse = hasDeltaSigmaModules;
    if (!_isInForce) return;

    takeOver(startTrigger, *_attributes, status);
    if (_hasSyncPulse) takeOver(syncPulse, *_attributes, status);
    const uint32_t sourceID = _hasSyncPulse ? attributes::syncPulseSource : attributes::sampleClockSource;
    const tTextAttribute* source = typedAttribute<tCaseInsensitiveWString>(*_attributes, sourceID, status);
    if (!source || !source->isSetByUser()) return;
    if (_hasSyncPulse)
        reportConflict(sourceID, status);
    else if (!isOnboardClock(source->userDesiredValue))
        reportConflict(sourceID, status).item(reportItem::attributeValue, source->userDesiredValue);
}

void tAbsoluteStartTime::refuse(tStatus2& status) const
{
    if (_time.isSetByUser())
        report(status, statuses::attributeNotSupported).attribute(reportItem::attributeID, _time.getID());
}

void tAbsoluteStartTime::commit(f64k sampleRate, f64k timebaseRate, tStatus2& status)
{
    if (status.isError() || !_isInForce) return;
    if (valueOfAttribute<uint32_t>(*_attributes, attributes::timeSyncExcluded, status) != 0)
        report(status, statuses::notSupported);
    const tSSTimeAbsolute firstTimestamp = commitFirstSampleTime(status);
    const tSSTimeAbsolute firstSample =
        addTime(firstTimestamp, spanOf(std::floor(_offset.getValue(status) * 1e9 + 0.5)), status);
    const auto setEarlier = [&](uint32_t id, double nanoseconds) {
        setCurrentValue<tSSTimeAbsolute>(*_attributes, id, subtractTime(firstSample, spanOf(nanoseconds), status),
                                         status);
    };
    if (!_hasSyncPulse)
        return setEarlier(startTrigger.time, startDelayNanoseconds(*_attributes, sampleRate, timebaseRate, status));

    // Delta-sigma modules run freely, and the trigger picks their next sample. It is safest half a sample period before
    // that. The sync pulse comes earlier by another half period, and by the time that the modules need after it.
    const auto nanosecondsOf = [&](uint32_t id) {
        return std::ceil(valueOfAttribute<double>(*_attributes, id, status) * 1e9);
    };
    const double halfPeriod = std::ceil(1e9 / sampleRate.getValue(status) * 0.5);
    setEarlier(startTrigger.time, halfPeriod);
    const double moduleDelay = nanosecondsOf(attributes::moduleDelay);
    setEarlier(syncPulse.time, moduleDelay + nanosecondsOf(attributes::addedModuleDelay) + 2 * halfPeriod);
}

// Makes the start time the timestamp of the first sample, in the timescale that the user wants for that. Answers it in
// the timescale of the sync domain, in which triggers are set.
tSSTimeAbsolute tAbsoluteStartTime::commitFirstSampleTime(tStatus2& status)
{
    const auto nameOf = [&](uint32_t id) {
        return valueOfAttribute<tCaseInsensitiveWString>(*_attributes, id, status);
    };
    const tCaseInsensitiveWString host = nameOf(attributes::systemTimescaleName);
    const tCaseInsensitiveWString domain = nameOf(attributes::domainTimescaleName);
    const tSSTimeAbsolute given = _time.getValue(status);
    const bool isHostTime = _timescale.getValue(status) == values::timescale::hostTime;
    const bool stampsInHostTime = valueOfAttribute<int32_t>(*_attributes, attributes::sampleClockTimestampTimescale,
                                                            status) == values::timescale::hostTime;

    tSSTimeAbsolute converted = given;
    if (isHostTime || stampsInHostTime)
    {
        // The host counts from 1601, the sync domain from 1970.
        const tTimescaleTime in =
            splitTime(given, isHostTime ? epoch::year1601 : epoch::year1970, rounding::nearestEven, status);
        tTimescaleTime out;
        tSyncDomainCoordinator::correlate(in, out, isHostTime ? host : domain, isHostTime ? domain : host, status);
        converted = joinTime(out, isHostTime ? epoch::year1970 : epoch::year1601, status);
    }
    setByExpert<tSSTimeAbsolute>(*_attributes, attributes::sampleClockTimestamp,
                                 isHostTime == stampsInHostTime ? given : converted, status);
    return isHostTime ? converted : given;
}

}
