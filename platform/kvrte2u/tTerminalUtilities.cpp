#include "kvrte2u/tTerminalUtilities.h"

#include "kvdvcu/tStore.h"
#include "os/codePages.h"
#include "sim/terminalLines.h"

using namespace nSimulation;

namespace nKVRTE220
{
namespace
{

// Whether the name begins with a device.
bool isFull(tWideView name)
{
    return name.startsWith(u"/");
}

// Takes the text up to the next "/" off the name, and the "/" with it.
tWideView takePart(tWideView& name)
{
    const tWideView part = name.substr(0, name.find(u"/"));
    name = name.substr(part.size() + 1);
    return part;
}

// The name without its device.
tWideView localPartOf(tWideView name)
{
    if (!isFull(name)) return name;
    name = name.substr(1);
    takePart(name);
    return name;
}

// Converts between wide names and the narrow ones of the driver, which are UTF-8.
template <class String, class View> String converted(View text, tStatus2& status)
{
    String result;
    if (!checkAllocation(text, status) || text.empty()) return result;
    const tConversion measured = convertText(codePage::utf8, text.units(), std::span<typename String::value_type>());
    if (measured.outcome != tConversion::tOutcome::done)
        report(status, statuses::terminalNameMalformed);
    else if (result.resize(measured.length))
        convertText(codePage::utf8, text.units(), std::span(result.data(), result.size()));
    checkAllocation(result, status);
    return result;
}

// Whether a pattern means this part of a name, which stands between two "/". A "?" alone means any engine, and one
// among other letters any number.
bool standsFor(tWideView pattern, tWideView part)
{
    const size_t wildcard = pattern.find(u"?");
    if (wildcard == tWideView::npos) return pattern == part;
    if (pattern.size() == 1) return !part.empty();
    if (part.size() < pattern.size()) return false;

    const size_t digits = part.size() - pattern.size() + 1;
    return part.startsWith(pattern.substr(0, wildcard)) &&
           part.substr(wildcard, digits).units().find_first_not_of(u"0123456789") == tWideView::npos &&
           part.endsWith(pattern.substr(wildcard + 1));
}

// Compares two full names part by part. Either may have a "?".
bool haveSameParts(tWideView a, tWideView b)
{
    while (!a.empty() || !b.empty())
    {
        const tWideView ofA = takePart(a);
        const tWideView ofB = takePart(b);
        if (ofA != ofB && !standsFor(ofA, ofB) && !standsFor(ofB, ofA)) return false;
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

tGUID tTerminalUtilities::ownerOf(tWideView full, tStatus2& status) const
{
    if (!isFull(full) || localPartOf(full).empty())
        report(status, statuses::terminalNameMalformed).item(reportItem::terminalName, full);
    if (status.isError()) return {};

    tWideView rest = full.substr(1);
    const tWideView deviceName = takePart(rest);
    tGUID owner;
    const auto lookUp = [&](tSimulation& simulation) {
        const tDevice* device = simulation.findDevice(_store->host, deviceName.units());
        if (device) owner = device->guid;
        return device ? 0 : statuses::deviceNotFound;
    };
    report(status, _store->lookUp("findTerminalOwner", 0, lookUp)).item(reportItem::terminalName, full);
    return owner;
}

void tTerminalUtilities::makeTerminalName(const tGUID& device, tNarrowView local, tCaseInsensitiveWString& full,
                                          tStatus2& status) const
{
    qualifyTerminalName(converted<tCaseInsensitiveWString>(local, status), device, full, status);
}

void tTerminalUtilities::qualifyTerminalName(tWideView name, const tGUID& device, tCaseInsensitiveWString& full,
                                             tStatus2& status) const
{
    if (!checkAllocation(name, status)) return;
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

void tTerminalUtilities::splitTerminalNameForDevice(tWideView name, const tGUID& device, tGUID& owner,
                                                    tNarrowString& local, tStatus2& status) const
{
    tCaseInsensitiveWString full;
    qualifyTerminalName(name, device, full, status);
    splitTerminalName(full, owner, local, status);
}

void tTerminalUtilities::splitTerminalName(tWideView full, tGUID& owner, tNarrowString& local, tStatus2& status) const
{
    checkAllocation(full, status);
    const tGUID device = full.empty() ? tGUID() : ownerOf(full, status);
    tNarrowString narrow = converted<tNarrowString>(localPartOf(full), status);
    if (status.isError()) return;
    owner = device;
    local = std::move(narrow);
}

bool tTerminalUtilities::denoteSameTerminal(tWideView a, tWideView b, const tGUID& device, tStatus2& status) const
{
    tCaseInsensitiveWString fullA;
    tCaseInsensitiveWString fullB;
    qualifyTerminalName(a, device, fullA, status);
    qualifyTerminalName(b, device, fullB, status);
    return !status.isError() && haveSameParts(fullA, fullB);
}

uint32_t tTerminalUtilities::getTerminalLine(const tGUID& device, tNarrowView local, tStatus2& status) const
{
    uint32_t line = 0;
    checkAllocation(local, status);
    const auto read = [&](tDevice& entry) { line = terminalLine(entry, local.units()); };
    withDevice(device, "getTerminalLine", read, status);
    return line;
}

bool tTerminalUtilities::isTerminalInGroup(const tGUID& device, uint32_t line, tNarrowView group,
                                           tStatus2& status) const
{
    bool isMember = false;
    checkAllocation(group, status);
    const auto read = [&](tDevice& entry) { isMember = nSimulation::isTerminalInGroup(entry, line, group.units()); };
    withDevice(device, "isTerminalInGroup", read, status);
    return isMember;
}

std::unique_ptr<tTerminalUtilities> tTerminalUtilitiesFactory::createTerminalUtilities(uint32_t isRemote,
                                                                                       tWideView host, tStatus2& status)
{
    if (!checkAllocation(host, status)) return nullptr;
    std::shared_ptr<const nKVDVC100::tStore> store = nKVDVC100::tStore::open(isRemote ? host.units() : u"");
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

}
