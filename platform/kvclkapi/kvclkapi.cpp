/*
 * Answers the calls of the sync-domain service from the state that the simulation keeps in
 * tSyncService. Each public function packs its name and arguments into a tQuestion and gives ask a
 * behaviour that works on the service's domains, timescales and correlators. ask logs the call,
 * has the simulation serve it, and turns the code of the answer into the JSON status. Results come
 * back as bytes, which askDomain reads as a yes or no and askTime as a time. A domain and its
 * timescale are made and deleted together, while correlators only name timescales and may outlast
 * them.
 */
#include "kvclkapi/kvclkapi.h"

#include "numbers/statuses.h"
#include "sim/tSyncService.h"

#include <cstring>
#include <utility>

using namespace nSimulation;

namespace
{

using tDomain = tSyncService::tDomain;
using tTexts = std::vector<std::string>;

// A call of the service, as scripts and the log know it.
struct tQuestion
{
    // Goes into the log entry, and also decides in ask what happens under an earlier error or
    // without a simulation.
    tSyncService::tFunction function;
    const char* name;
    // The log joins these with line breaks. For the calls about a domain the first one is the key
    // into the service's domains.
    tTexts arguments;
};

const tAnswer malformed{.status = statuses::unknownValue};
const tAnswer notFound{.status = statuses::systemEntryNotFound};

// Sets a code by the usual rule, and explains it with a JSON text.
void explain(tJsonStatus& status, int32_t code, const std::string& function)
{
    // Code and text are replaced together, so a code that loses by the rule doesn't disturb the
    // explanation of the one that stays.
    if (!statusReplaces(status.code, code)) return;
    status.code = code;
    const std::string text = R"({"function":")" + function + R"(","code":)" + std::to_string(code) + "}";
    // The two extra bytes are for the terminator and for the 'J' at the end of the buffer. With
    // the function "start" and the code -1 the text has 30 characters, so 32 bytes are asked for.
    // strncpy then stops one byte before the end, which fills the space after the text with zeros
    // and leaves the 'J' alone.
    if (!status.grow(&status, static_cast<uint32_t>(text.size() + 2))) return;
    std::strncpy(status.text, text.c_str(), status.capacity - 1);
}

// Whether the call gives something back. It then succeeds without a simulation too, because the library may be unloaded
// after that.
bool givesBack(tSyncService::tFunction function)
{
    return function == tSyncService::stop || function == tSyncService::deleteDomain ||
           function == tSyncService::deleteCorrelator || function == tSyncService::unloadResources;
}

// Asks the service. Answers the bytes of the result, and none after an error.
tBytes ask(const tQuestion& question, tJsonStatus* status, const std::function<tAnswer(tSyncService&)>& behaviour)
{
    // An earlier error ends the call before anything is logged or changed. Only unloading goes on,
    // since cleaning up has to work after a failure too.
    if (status->code < 0 && question.function != tSyncService::unloadResources) return {};
    tLogEntry entry{tRequest::service, tSyncService::name, question.name, question.function};
    for (const std::string& argument : question.arguments)
    {
        entry.in.insert(entry.in.end(), argument.begin(), argument.end());
        // Compares addresses and not texts, so an argument that equals the last one still gets its
        // separator: "a" and "a" are logged as "a", a line break and "a".
        if (&argument != &question.arguments.back()) entry.in.push_back('\n');
    }

    // This answer stands when no simulation is in use: success for the calls that give something
    // back, a lost connection for the others.
    tAnswer answer{.status = givesBack(question.function) ? 0 : statuses::connectionLost50405};
    if (tSimulation* simulation = tSimulation::inUse())
        answer = simulation->serve(entry, [&] { return behaviour(simulation->states.get<tSyncService>()); });
    explain(*status, answer.status, question.name);
    // Looks at the status and not at the answer, so an error from before the call withholds the
    // bytes as well. Warnings let them through.
    return status->code < 0 ? tBytes() : answer.bytes;
}

// Asks about a domain, which is the first argument.
bool askDomain(const tQuestion& question, tJsonStatus* status, const std::function<bool(tDomain&)>& behaviour)
{
    const tBytes answer = ask(question, status, [&](tSyncService& service) {
        const auto domain = service.domains.find(question.arguments[0]);
        // The yes or no travels as a single byte, because answers carry only a code and bytes.
        return domain == service.domains.end() ? notFound : tAnswer{bytesOf(uint8_t{behaviour(domain->second)})};
    });
    // The bytes are empty after an error, so a failure reads as false. The caller tells it from a
    // real false by the status.
    return !answer.empty() && answer[0] != 0;
}

// Asks for a time.
void askTime(const tQuestion& question, tTimescaleTime* out, tJsonStatus* status,
             const std::function<tAnswer(tSyncService&)>& behaviour)
{
    tBytes answer = ask(question, status, behaviour);
    // Under an error the caller's time stays as it was.
    if (status->code < 0) return;
    // Eight bytes of seconds and four of nanoseconds, in the order in which answerWith writes
    // them. A shorter answer is filled up with zeros, so that both copies stay inside the buffer.
    answer.resize(sizeof out->seconds + sizeof out->nanoseconds);
    std::memcpy(&out->seconds, answer.data(), sizeof out->seconds);
    std::memcpy(&out->nanoseconds, answer.data() + sizeof out->seconds, sizeof out->nanoseconds);
}

tAnswer answerWith(tTimescaleTime time)
{
    return {bytesOf(time.seconds, time.nanoseconds)};
}

// The strings of a JSON text, names and values alike. Parameters have their members in a fixed order, so this is all
// the parsing they need.
tTexts stringsIn(std::string_view json)
{
    tTexts strings;
    bool isInside = false;
    for (size_t i = 0; i < json.size(); ++i)
    {
        // Each quote that isn't escaped opens or closes a string, and whatever stands outside is
        // skipped, numbers included. {"remoteHost":"a"} gives "remoteHost" and "a". Inside a
        // string the character after a backslash is taken as it stands, so an escaped quote
        // doesn't end the string.
        if (json[i] == '"')
        {
            isInside = !isInside;
            if (isInside) strings.emplace_back();
        }
        else if (isInside)
            strings.back() += json[i] == '\\' && i + 1 < json.size() ? json[++i] : json[i];
    }
    return strings;
}

}

void kvclkapi_syncDomain_createAndAddDevices(const char* kind, const char* parameters, char* output, size_t size,
                                             tJsonStatus* status)
{
    const tBytes uri =
        ask({tSyncService::createDomain, "create domain", {kind, parameters}}, status, [&](auto& service) {
            // "uri", the name, "timescaleUri", "remoteHosts", the hosts, "maxOffset_ns", "minSyncDuration_ms"
            const tTexts strings = stringsIn(parameters);
            // Without hosts there are exactly six strings, and each host adds one between the
            // fourth and the last two. "remoteHosts" is the fourth only if "timescaleUri" has no
            // string as its value. A name that is already in use is refused too.
            if (strings.size() < 6 || strings[3] != "remoteHosts" || service.domains.contains(strings[1]))
                return malformed;
            const std::string timescale = "/localhost/kvclk/timescales/" + strings[1];
            // Equal sizes are too small as well, because the terminator needs a byte. This is
            // checked before the maps change, so a refused call leaves no domain behind.
            if (timescale.size() >= size) return tAnswer{.status = statuses::destinationTooSmall};
            // The hosts are what remains without the first four and the last two strings. Eight
            // strings give two hosts, six give none.
            service.domains[strings[1]] = {{strings.begin() + 4, strings.end() - 2}, timescale};
            service.timescales[timescale] = {};
            return tAnswer{{timescale.begin(), timescale.end()}};
        });
    // copy_n answers the position after the last byte copied, which is where the terminator goes.
    // Under an error the output isn't touched.
    if (status->code >= 0 && size > 0) *std::copy_n(uri.begin(), std::min(uri.size(), size - 1), output) = 0;
}

bool kvclkapi_syncDomain_start(const char* uri, uint32_t timeoutSeconds, tJsonStatus* status)
{
    // The clocks come together at once, so the timeout only reaches the log. Setting both flags
    // also begins a new period for kvclkapi_syncDomain_isCoherentSinceLastChecked.
    return askDomain({tSyncService::start, "start", {uri, std::to_string(timeoutSeconds)}}, status,
                     [](tDomain& domain) { return domain.isCoherent = domain.stayedCoherent = true; });
}

void kvclkapi_syncDomain_stop(const char* uri, tJsonStatus* status)
{
    // The result is only there because askDomain wants one, and it is dropped. An unknown domain
    // still shows in the status.
    askDomain({tSyncService::stop, "stop", {uri}}, status, [](tDomain& domain) {
        domain.endCoherence();
        return true;
    });
}

void kvclkapi_syncDomain_delete(const char* uri, tJsonStatus* status)
{
    ask({tSyncService::deleteDomain, "delete domain", {uri}}, status, [&](tSyncService& service) {
        // extract takes the domain out of the map but keeps it alive, so the name of its timescale
        // can still be read for the next removal. Correlators of that timescale stay, and
        // correlating with them then ends in noTimeCorrelation.
        const auto domain = service.domains.extract(uri);
        if (!domain) return notFound;
        service.timescales.erase(domain.mapped().timescale);
        return tAnswer();
    });
}

bool kvclkapi_syncDomain_isCoherent(const char* uri, tJsonStatus* status)
{
    return askDomain({tSyncService::isCoherent, "is coherent", {uri}}, status,
                     [](tDomain& domain) { return domain.isCoherent; });
}

bool kvclkapi_syncDomain_isCoherentSinceLastChecked(const char* uri, tJsonStatus* status)
{
    // Answers for the period that ends now and begins the next one with the present state. If the
    // clocks are apart at this moment, the next period starts out as false, until a start sets the
    // flag again.
    return askDomain({tSyncService::isCoherentSinceLastChecked, "stayed coherent", {uri}}, status,
                     [](tDomain& domain) { return std::exchange(domain.stayedCoherent, domain.isCoherent); });
}

void kvclkapi_timestampCorrelator_create(const char* kind, const char* parameters, tJsonStatus* status)
{
    ask({tSyncService::createCorrelator, "create correlator", {kind, parameters}}, status, [&](tSyncService& service) {
        const tTexts strings = stringsIn(parameters);
        // The strings at 3 and 5 are the two timescales. They are kept as a set, so a pair has no
        // direction and one correlator serves both ways.
        if (strings.size() < 6 || strings[2] != "timescaleUri1" || strings[4] != "timescaleUri2") return malformed;
        // A timescale may be gone already, with a domain that didn't start: then nothing can be correlated.
        service.correlators.insert(std::set{strings[3], strings[5]});
        return tAnswer();
    });
}

void kvclkapi_timestampCorrelator_correlate(const char* from, const char* to, tTimescaleTime in, tTimescaleTime* out,
                                            tJsonStatus* status)
{
    const tTexts arguments{from, to, std::to_string(in.seconds), std::to_string(in.nanoseconds)};
    askTime({tSyncService::correlate, "correlate", arguments}, out, status, [&](tSyncService& service) {
        auto& scales = service.timescales;
        // Both timescales are looked for before the conversion, because the index operator would
        // otherwise add a missing one to the map.
        if (!service.correlators.contains({arguments[0], arguments[1]}) || !scales.contains(from) ||
            !scales.contains(to))
            return tAnswer{.status = statuses::noTimeCorrelation};
        // Converts by way of the simulation's elapsed nanoseconds, to which either timescale can
        // be related, so the two never need to know each other's starting point.
        return answerWith(scales[to].timeAt(scales[from].elapsedNanosecondsAt(in)));
    });
}

void kvclkapi_timestampCorrelator_delete(const char* first, const char* second, tJsonStatus* status)
{
    const tTexts pair{first, second};
    ask({tSyncService::deleteCorrelator, "delete correlator", pair}, status, [&](tSyncService& service) {
        // Builds the same kind of set as the creation did, so the two timescales may be named in
        // either order.
        return service.correlators.erase(std::set(pair.begin(), pair.end())) != 0 ? tAnswer() : notFound;
    });
}

void kvclkapi_timescale_getTime(const char* uri, tTimescaleTime* out, tJsonStatus* status)
{
    askTime({tSyncService::getTime, "get time", {uri}}, out, status, [&](tSyncService& service) {
        if (!service.timescales.contains(uri)) return notFound;
        // A simulation is certain to be in use here, because ask runs the behaviour only while one
        // serves the call.
        return answerWith(service.timescales[uri].timeAt(tSimulation::inUse()->clock.elapsed().count()));
    });
}

void kvclkapi_unloadResources(const char* kind, const char* parameters, tJsonStatus* status)
{
    ask({tSyncService::unloadResources, "unload resources", {kind, parameters}}, status, [&](tSyncService& service) {
        const tTexts strings = stringsIn(parameters);
        if (strings.size() != 2 || strings[0] != "remoteHost") return malformed;
        // Takes the host out of each domain that has it. The domains and their timescales stay,
        // and a host that is in none of them is no error.
        for (auto& [uri, domain] : service.domains) std::erase(domain.hosts, strings[1]);
        return tAnswer();
    });
}
