#include "kvrte2u/tTerminalUtilities.h"

#include "kvdvcu/tStore.h"
#include "os/codePages.h"
#include "sim/terminalLines.h"

using namespace nSimulation;

namespace nKVRTE220
{
namespace
{

using nKVAQXS100::equalIgnoringCase;
using tName = std::u16string_view;

bool isFull(tName name)
{
    return name.starts_with(u'/');
}

// Takes the text up to the next "/" off the name, and the "/" with it.
tName takePart(tName& name)
{
    const tName part = name.substr(0, name.find(u'/'));
    name.remove_prefix(std::min(part.size() + 1, name.size()));
    return part;
}

tName localPartOf(tName name)
{
    if (!isFull(name)) return name;
    name.remove_prefix(1);
    takePart(name);
    return name;
}

template <class String, class View> String converted(View text, tStatus2& status)
{
    String result;
    if (status.isError() || text.empty()) return result;
    const tConversion measured = convertText(codePage::utf8, text, std::span<typename String::value_type>());
    if (measured.outcome != tConversion::tOutcome::done)
        report(status, statuses::terminalNameMalformed);
    else if (result.resize(measured.length))
        convertText(codePage::utf8, text, std::span(result.data(), result.size()));
    checkAllocation(result, status);
    return result;
}

// For one part of a name, between two "/".
bool standsFor(tName pattern, tName part)
{
    const size_t wildcard = pattern.find(u'?');
    if (wildcard == tName::npos) return equalIgnoringCase(pattern, part);
    if (pattern.size() == 1) return !part.empty();
    if (part.size() < pattern.size()) return false;

    const size_t digits = part.size() - pattern.size() + 1;
    return equalIgnoringCase(pattern.substr(0, wildcard), part.substr(0, wildcard)) &&
           part.substr(wildcard, digits).find_first_not_of(u"0123456789") == tName::npos &&
           equalIgnoringCase(pattern.substr(wildcard + 1), part.substr(wildcard + digits));
}

bool haveSameParts(tName a, tName b)
{
    while (!a.empty() || !b.empty())
    {
        const tName ofA = takePart(a);
        const tName ofB = takePart(b);
        if (!equalIgnoringCase(ofA, ofB) && !standsFor(ofA, ofB) && !standsFor(ofB, ofA)) return false;
    }
    return true;
}

}

template <class Use>
void tTerminalUtilities::withDevice(const tGUID& guid, const char* request, Use use, tStatus2& status) const
{
    if (status.isError()) return;
    const auto lookUp = [&](tSimulation& simulation) {
        tDevice* device = simulation.findDevice(_store->host, guid);
        if (device) use(*device);
        return device ? 0 : statuses::deviceNotFound;
    };
    report(status, _store->lookUp(request, 0, lookUp));
}

tGUID tTerminalUtilities::ownerOf(tName full, tStatus2& status) const
{
    if (!isFull(full) || localPartOf(full).empty())
        report(status, statuses::terminalNameMalformed).item(reportItem::terminalName, full);
    if (status.isError()) return {};

    tName rest = full.substr(1);
    const tName deviceName = takePart(rest);
    tGUID owner;
    const auto lookUp = [&](tSimulation& simulation) {
        const tDevice* device = simulation.findDevice(_store->host, deviceName);
        if (device) owner = device->guid;
        return device ? 0 : statuses::deviceNotFound;
    };
    report(status, _store->lookUp("findTerminalOwner", 0, lookUp)).item(reportItem::terminalName, full);
    return owner;
}

void tTerminalUtilities::makeTerminalName(const tGUID& device, std::string_view local, tCaseInsensitiveWString& full,
                                          tStatus2& status) const
{
    qualifyTerminalName(converted<tCaseInsensitiveWString>(local, status), device, full, status);
}

void tTerminalUtilities::qualifyTerminalName(tName name, const tGUID& device, tCaseInsensitiveWString& full,
                                             tStatus2& status) const
{
    if (status.isError()) return;
    tCaseInsensitiveWString result;
    const auto addPrefix = [&](const tDevice& entry) {
        for (const char unit : "/" + entry.name + "/") result.append(static_cast<uint8_t>(unit));
    };
    if (isFull(name))
        ownerOf(name, status);
    else if (!name.empty())
        withDevice(device, "qualifyTerminalName", addPrefix, status);
    result.append(name);
    if (checkAllocation(result, status)) full = std::move(result);
}

void tTerminalUtilities::splitTerminalNameForDevice(tName name, const tGUID& device, tGUID& owner, tNarrowString& local,
                                                    tStatus2& status) const
{
    tCaseInsensitiveWString full;
    qualifyTerminalName(name, device, full, status);
    splitTerminalName(full, owner, local, status);
}

void tTerminalUtilities::splitTerminalName(tName full, tGUID& owner, tNarrowString& local, tStatus2& status) const
{
    const tGUID device = full.empty() ? tGUID() : ownerOf(full, status);
    tNarrowString narrow = converted<tNarrowString>(localPartOf(full), status);
    if (status.isError()) return;
    owner = device;
    local = std::move(narrow);
}

bool tTerminalUtilities::denoteSameTerminal(tName a, tName b, const tGUID& device, tStatus2& status) const
{
    tCaseInsensitiveWString fullA;
    tCaseInsensitiveWString fullB;
    qualifyTerminalName(a, device, fullA, status);
    qualifyTerminalName(b, device, fullB, status);
    return !status.isError() && haveSameParts(fullA, fullB);
}

uint32_t tTerminalUtilities::getTerminalLine(const tGUID& device, std::string_view local, tStatus2& status) const
{
    uint32_t line = 0;
    const auto read = [&](tDevice& entry) { line = terminalLine(entry, local); };
    withDevice(device, "getTerminalLine", read, status);
    return line;
}

bool tTerminalUtilities::isTerminalInGroup(const tGUID& device, uint32_t line, std::string_view group,
                                           tStatus2& status) const
{
    bool isMember = false;
    const auto read = [&](tDevice& entry) { isMember = nSimulation::isTerminalInGroup(entry, line, group); };
    withDevice(device, "isTerminalInGroup", read, status);
    return isMember;
}

std::unique_ptr<tTerminalUtilities> tTerminalUtilitiesFactory::createTerminalUtilities(uint32_t isRemote, tName host,
                                                                                       tStatus2& status)
{
    if (status.isError()) return nullptr;
    std::shared_ptr<const nKVDVC100::tStore> store = nKVDVC100::tStore::open(isRemote ? host : tName());
    if (store) return takeNew(new tTerminalUtilities(std::move(store)), status);
    report(status, statuses::storeReadFailed).item(reportItem::hostName, host);
    return nullptr;
}

std::unique_ptr<tTerminalUtilities> tTerminalUtilitiesFactory::createTerminalUtilities(
    iPrimitiveSettingsManager& manager, tStatus2& status)
{
    tCaseInsensitiveWString host;
    manager.getHostName(host, status);
    const uint32_t isRemote = manager.isRemoteHost(status);
    return createTerminalUtilities(isRemote, host, status);
}

void tTerminalUtilitiesFactory::destroyTerminalUtilities(std::unique_ptr<tTerminalUtilities>& utilities,
                                                         tStatus2& status)
{
    if (!status.isError()) utilities.reset();
}

}
