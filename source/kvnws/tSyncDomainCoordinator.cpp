#include "kvnws/tSyncDomainCoordinator.h"

#include "kvkiwano/jsonStatus.h"
#include "kvkiwano/textConversions.h"
#include "kvkiwano/timeValues.h"
#include "kvrtk/driverParameters.h"
#include "os/iClock.h"

#include <charconv>
#include <cstring>

namespace nKVMEX100::tSyncDomainCoordinator
{

using namespace nKVKIWANO_1_0;
using namespace nKVRTK100;
using nKVMRX100::convertMultiByteToWide;

namespace
{

constexpr char sourceFile[] = "source\\kvmiox\\tSyncDomainCoordinator";
constexpr uint32_t startTimeoutSeconds = 10;
constexpr size_t longestOutput = 255;
constexpr int unloadAttempts = 10;
constexpr std::chrono::milliseconds unloadPause{500};

// Some of the service's reasons to refuse a new domain have an error of their own for users. Each row has the service's
// code and that error.
constexpr std::pair<int32_t, int32_t> domainRefusals[] = {
    {statuses::serviceRefusedDomainA, statuses::syncDomainRefusedA},
    {statuses::serviceRefusedDomainB, statuses::syncDomainRefusedB},
    {statuses::serviceRefusedDomainC, statuses::syncDomainRefusedC},
};

// A text that `join` puts in quotation marks.
struct tQuoted
{
    tNarrowView text;
};

void appendTo(tNarrowString& text, tNarrowView piece)
{
    text.append(piece);
}

void appendTo(tNarrowString& text, tQuoted piece)
{
    jsonAppendQuoted(text, piece.text);
}

void appendTo(tNarrowString& text, int64_t number)
{
    char digits[20];
    text.append(std::string_view(digits, std::to_chars(digits, std::end(digits), number).ptr));
}

void appendTo(tNarrowString& text, std::span<const tNarrowString> list)
{
    for (const tNarrowString& item : list)
    {
        if (&item != list.data()) text.append(',');
        text.append(item);
    }
}

template <class... Pieces> tNarrowString join(const Pieces&... pieces)
{
    tNarrowString text;
    (appendTo(text, pieces), ...);
    return text;
}

tNarrowString narrow(tWideView wide, tStatus2& status)
{
    tNarrowString text;
    nKVMRX100::convertWideToMultiByte(wide, text, status);
    return text;
}

// Reports a failure of the service, and if the administrator wants that, with the service's own text. Nothing that goes
// wrong with the explanation may take the place of the failure.
void reportSyncError(int32_t code, const tJsonStatus& service, tStatus2& status, uint32_t line = __builtin_LINE())
{
    if (status.isError()) return;
    nKVDIAG100::tReport explanation = report(status, code, sourceFile, line);
    tStatus2 dropped;
    if (getGlobalDriverParameter(driverParameters::addRawSyncInfoToErrorDescription, tRead::cached, dropped) == 0)
        return;
    tCaseInsensitiveWString text;
    convertMultiByteToWide(jsonStatusText(service), text, dropped);
    if (!dropped.isError()) explanation.item(reportItem::syncServiceText, text);
}

// Makes one call to the service with a fresh status record. Answers whether it succeeded.
template <class Call> bool callService(tStatus2& status, Call call, uint32_t line = __builtin_LINE())
{
    if (status.isError()) return false;
    tScopedJsonStatus service;
    call(&service);
    if (service.code < 0) reportSyncError(statuses::syncServiceFailed, service, status, line);
    return service.code >= 0;
}

// Asks the service a question about a domain that is answered by yes or no.
template <class Question> bool askDomain(tWideView domain, Question question, tStatus2& status)
{
    const tNarrowString uri = narrow(domain, status);
    bool answer = false;
    return callService(status, [&](tJsonStatus* service) { answer = question(uri.c_str(), service); }) && answer;
}

// Several hosts may share a chassis, so the name has to be unique among them. It also tells when the domain was made,
// in seconds since 1970.
tNarrowString makeUniqueDomainName(tStatus2& status)
{
    const tGUID guid = tGUID::createNew(status);
    if (guid.isNull()) report(status, statuses::internalFault);
    tSSTimeAbsolute now = clockInUse().absoluteTime();
    shiftTimeEpoch(tTimeDirection::fromStandard, epoch::year1970, now, status);
    tNarrowString name = join(guid.toString().data(), "_", now.seconds);
    checkAllocation(name, status);
    return name;
}

void reportDomainRefusal(const tJsonStatus& service, tStatus2& status)
{
    for (const auto& [serviceCode, code] : domainRefusals)
        if (service.code == serviceCode) report(status, code, sourceFile, 258);
    reportSyncError(statuses::syncServiceFailed, service, status);
}

// Converts a name without allocating, because cleaning up mustn't fail for lack of memory. No name that came from the
// service is longer than this array.
std::array<char, longestOutput + 1> narrowInPlace(tWideView wide, tStatus2& status)
{
    using namespace nKVKIWANO_1_0;
    std::array<char, longestOutput + 1> text{};
    withPlainStatus(status, [&](tPlainStatus& plain) {
        wideToNarrowBuffer(wide, text, codePageForLanguage(systemLanguage), tTermination::nul, plain);
    });
    return text;
}

void stopAndDelete(const char* domain, tStatus2& status)
{
    if (status.isError()) return;
    // A domain that never started can't be stopped, but must be deleted all the same. So this failure is dropped.
    tScopedJsonStatus dropped;
    kvclkapi_syncDomain_stop(domain, &dropped);
    callService(status, [&](tJsonStatus* service) { kvclkapi_syncDomain_delete(domain, service); });
}

}

void createSyncDomain(std::span<const tNarrowString> hosts, tCaseInsensitiveWString& domain,
                      tCaseInsensitiveWString& domainTimescale, tCaseInsensitiveWString& systemTimescale,
                      tStatus2& status)
{
    if (status.isError()) return;
    const uint32_t maxOffset = getGlobalDriverParameter(driverParameters::syncCoherencyMaxOffset, tRead::fresh, status);
    const tNarrowString name = makeUniqueDomainName(status);
    convertMultiByteToWide(name, domain, status);
    const tNarrowString parameters =
        join(R"({ "uri" : )", tQuoted{name}, R"( , "timescaleUri" : null , "remoteHosts" : [)", hosts,
             R"(] , "maxOffset_ns" : )", maxOffset, R"( , "minSyncDuration_ms" : 2 })");
    if (!checkAllocation(parameters, status)) return;

    tScopedJsonStatus service;
    char output[longestOutput] = {};
    kvclkapi_syncDomain_createAndAddDevices("syncDomainCreateAndAddRemoteDevicesParams", parameters.c_str(), output,
                                            sizeof output, &service);
    if (service.code < 0) return reportDomainRefusal(service, status);

    convertMultiByteToWide({output, strnlen(output, sizeof output)}, domainTimescale, status);
    convertMultiByteToWide("/localhost/kvclk/timescales/system", systemTimescale, status);
    // Callers delete a domain only when its creation succeeded. One that was made before something else failed has to
    // go here.
    if (status.isError()) withDroppedStatus([&](tStatus2& own) { stopAndDelete(name.c_str(), own); });
}

bool startSyncDomain(tWideView domain, tStatus2& status)
{
    const auto start = [](const char* uri, tJsonStatus* service) {
        return kvclkapi_syncDomain_start(uri, startTimeoutSeconds, service);
    };
    return askDomain(domain, start, status);
}

bool isCoherent(tWideView domain, tStatus2& status)
{
    return askDomain(domain, kvclkapi_syncDomain_isCoherent, status);
}

bool isCoherentSinceLastChecked(tWideView domain, tStatus2& status)
{
    return askDomain(domain, kvclkapi_syncDomain_isCoherentSinceLastChecked, status);
}

void createTimestampCorrelator(tWideView firstTimescale, tWideView secondTimescale, tStatus2& status)
{
    const tNarrowString first = narrow(firstTimescale, status), second = narrow(secondTimescale, status);
    const tNarrowString parameters = join(R"({ "subType" : "linearCorrelatorParams" , "timescaleUri1" : )",
                                          tQuoted{first}, R"( , "timescaleUri2" : )", tQuoted{second},
                                          R"( , "samplingIntervalMs" : 200 , "maxSampleSize" : 200 } )");
    checkAllocation(parameters, status);
    callService(status, [&](tJsonStatus* service) {
        kvclkapi_timestampCorrelator_create("cachingCorrelatorParams", parameters.c_str(), service);
    });
}

void correlate(tTimescaleTime in, tTimescaleTime& out, tWideView fromTimescale, tWideView toTimescale, tStatus2& status)
{
    const tNarrowString from = narrow(fromTimescale, status), to = narrow(toTimescale, status);
    tTimescaleTime result;
    const auto call = [&](tJsonStatus* service) {
        kvclkapi_timestampCorrelator_correlate(from.c_str(), to.c_str(), in, &result, service);
        // Callers answer this error in their own ways, so it keeps its code.
        if (service->code == statuses::noTimeCorrelation) reportSyncError(service->code, *service, status);
    };
    if (callService(status, call)) out = result;
}

void getTimescaleTime(tTimescaleTime& out, tWideView timescale, tStatus2& status)
{
    const tNarrowString uri = narrow(timescale, status);
    tTimescaleTime result;
    if (callService(status, [&](tJsonStatus* service) { kvclkapi_timescale_getTime(uri.c_str(), &result, service); }))
        out = result;
}

void stopAndDeleteSyncDomain(tWideView domain, tStatus2& status)
{
    withOwnStatus(status, [&](tStatus2& own) { stopAndDelete(narrowInPlace(domain, own).data(), own); });
}

void deleteTimestampCorrelator(tWideView firstTimescale, tWideView secondTimescale, tStatus2& status)
{
    withOwnStatus(status, [&](tStatus2& own) {
        const auto first = narrowInPlace(firstTimescale, own), second = narrowInPlace(secondTimescale, own);
        callService(own, [&](tJsonStatus* service) {
            kvclkapi_timestampCorrelator_delete(first.data(), second.data(), service);
        });
    });
}

void unloadNetworkDeviceResources(tNarrowView host, tStatus2& status)
{
    const tNarrowString parameters = join(R"({ "remoteHost" : )", tQuoted{host}, " } ");
    checkAllocation(parameters, status);
    if (parameters.allocationFailed()) return;

    tScopedJsonStatus service;
    jsonStatusSetCode(service, status.code(), {sourceFile, 124, KV_COMPONENT});
    for (int attempt = 0; attempt < unloadAttempts; ++attempt)
    {
        kvclkapi_unloadResources("networkDeviceParams", parameters.c_str(), &service);
        if (service.code != statuses::syncServiceBusy) break;
        jsonStatusClear(service);
        clockInUse().sleep(unloadPause);
    }
    if (service.code < 0) reportSyncError(service.code, service, status);
}

}
