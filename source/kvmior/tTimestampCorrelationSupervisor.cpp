// Turns the ticks at which a chassis saw an event into a time: that of its sync domain, or that of the host. A task
// asks for it by the control operation getEventTime, when its user reads a timestamp.
#include "kvkiwano/timeValues.h"
#include "kvmior/primitiveQuestions.h"
#include "kvmior/records/userSideRecords.h"
#include "kvmior/tParameterBlockValidateHelper.h"
#include "kvmior/tSupervisor.h"
#include "kvnws/tSyncDomainCoordinator.h"
#include "numbers/controls.h"

#include <ratio>

using namespace nKVMEX100;

namespace nKVMRX100
{
namespace
{

constexpr char sourceFile[] = "source\\kvmior\\tTimestampCorrelationSupervisor";
constexpr int64_t nanosecondsPerSecond = std::nano::den;

// A time has 64 bits for whole seconds and 64 for their fraction.
tSSTimeAbsolute inSeconds(int64_t nanoseconds)
{
    return divideTime({.seconds = nanoseconds}, {.seconds = nanosecondsPerSecond});
}

// The framework counts its times from another year.
tSSTimeAbsolute timeSince1970(int64_t nanoseconds, tStatus2& status)
{
    tSSTimeAbsolute time = inSeconds(nanoseconds);
    shiftTimeEpoch(tTimeDirection::toStandard, epoch::year1970, time, status);
    return time;
}

// A parameter block takes a time in halves, the least significant first.
void writeTime(nKVRTL100::iControlParameterBlock& out, const tSSTimeAbsolute& time, tStatus2& status)
{
    for (const uint64_t word : {time.fraction, static_cast<uint64_t>(time.seconds)})
    {
        out.writeU32(static_cast<uint32_t>(word), status);
        out.writeU32(static_cast<uint32_t>(word >> 32), status);
    }
}

class tTimestampCorrelationSupervisor final : public tSupervisor<tTimestampCorrelationSettings>
{
public:
    static inline tClassKey<tTimestampCorrelationSupervisor> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iPrimitiveSupervisor>(this, key); }

    tTimestampCorrelationSupervisor() : tSupervisor({.sourceFile = sourceFile, .refusalLine = 313}) {}

    // Unlike other supervisors, this one refuses every code until it is bound.
    void control(uint32_t code, iControlParameterBlock* in, iControlParameterBlock* out, tStatus2& status) override
    {
        if (getState() < trackerState::bound) report(status, statuses::missingObject, sourceFile, 173);
        tSupervisor::control(code, in, out, status);
    }

private:
    void _onBind(iDriverProxyProvider& provider, tStatus2& status) override
    {
        if (_settings().driverID != noRuntimePrimitiveID)
            _driver = provider.getDriverProxy(_settings().driverID, status);
    }

    void _onUnbind(tStatus2&) override { _driver = nullptr; }

    bool _onControl(uint32_t code, iControlParameterBlock* in, iControlParameterBlock* out, tStatus2& status) override
    {
        using namespace controls::primitive;
        if (code != getEventTime && code != getSettingsTime) return false;
        tParameterBlockValidateHelper::validate(in, status);
        if (!tParameterBlockValidateHelper::validate(out, status)) return true;
        // The record may hold a time of its own, which is told as it is.
        const tSSTimeAbsolute kept{_settings().timeFraction, static_cast<int64_t>(_settings().timeSeconds)};
        writeTime(*out, code == getEventTime ? eventTime(*in, status) : kept, status);
        return true;
    }

    tSSTimeAbsolute eventTime(iControlParameterBlock& whichEvent, tStatus2& status) const
    {
        if (!_driver) report(status, statuses::missingObject, sourceFile, 210);
        if (_settings().tickDivisor == 0) report(status, statuses::missingObject);
        uint8_t bytes[2 * sizeof(int64_t)] = {};
        nKVRTL100::tFixedSizeControlParameterBlock counters(bytes, sizeof bytes, status);
        controlPrimitive(_driver, controls::primitive::readTimestampCounters, &whichEvent, &counters, status);
        // The driver answers two numbers: the ticks of the chassis's clock, and a time in nanoseconds that needs no
        // synchronised clock.
        const int64_t ticks = counters.readI64(status);
        const int64_t unsynchronizedNanoseconds = counters.readI64(status);
        if (status.isError()) return {};

        // The product can have more than 64 bits, though its quotient seldom does.
        const __int128 wide = static_cast<__int128>(ticks) * _settings().tickMultiplier / _settings().tickDivisor;
        const auto nanoseconds = static_cast<int64_t>(wide);
        if (nanoseconds != wide) report(status, statuses::numberTooLarge);
        if (_settings().timescale == values::timescale::domainTime) return timeSince1970(nanoseconds, status);
        return hostTime(nanoseconds, unsynchronizedNanoseconds, status);
    }

    // The service of the sync domains knows how the chassis's clock and the host's belong together. Where it doesn't,
    // the second number of the driver has to do, with a warning.
    tSSTimeAbsolute hostTime(int64_t nanoseconds, int64_t fallback, tStatus2& status) const
    {
        // The nanoseconds within a second are never negative, not even before the first second.
        const int64_t rest = (nanoseconds % nanosecondsPerSecond + nanosecondsPerSecond) % nanosecondsPerSecond;
        const tTimescaleTime inDomain{inSeconds(nanoseconds).seconds, static_cast<uint32_t>(rest)};
        if (status.isError()) return {};
        tTimescaleTime onHost;
        tSyncDomainCoordinator::correlate(inDomain, onHost, _settings().firstTimescale, _settings().secondTimescale,
                                          status);
        if (status.code() == statuses::noTimeCorrelation)
        {
            status.clear();
            report(status, statuses::timestampNotSynchronized, sourceFile, 279);
            return timeSince1970(fallback, status);
        }
        // Whole seconds have no fraction, so nothing carries when the parts are added.
        const tSSTimeAbsolute whole =
            makeTimeFromEpochValue(onHost.seconds, epoch::year1601, timeUnit::seconds, status);
        const tSSTimeAbsolute part = inSeconds(static_cast<int32_t>(onHost.nanoseconds));
        return {part.fraction,
                static_cast<int64_t>(static_cast<uint64_t>(whole.seconds) + static_cast<uint64_t>(part.seconds))};
    }

    tObject* _driver = nullptr;
};

const tRegistration<tTimestampCorrelationSupervisor> registration{tTimestampCorrelationSettings::supervisorName};

}
}
