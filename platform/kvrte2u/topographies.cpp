#include "kvrte2u/topographies.h"

#include "kvobxu/tClass.h"
#include "numbers/others.h"
#include "sim/tSimulation.h"

#include <zlib.h>

#include <sstream>

using nKVRTE210::tTopographyInformation;
using namespace nSimulation;

PLATFORM_CLASS_KEY(nKVRTE210::iTopography);
PLATFORM_CLASS_KEY(nKVRTE230::iReferenceCountingTopography);

namespace nKVRTE230
{
namespace
{

constexpr tSSVersion knownFormat{versionWord::topographyFormat};

// The size was told beforehand, and has to be right.
bool inflate(const tCompressedTopography& blob, std::string& text)
{
    text.resize(blob.inflatedSize);
    uLongf size = text.size();
    return uncompress(reinterpret_cast<Bytef*>(text.data()), &size, blob.bytes.data(), blob.bytes.size()) == Z_OK &&
           size == text.size();
}

// Reads the lines of a topography. False for one that is malformed, names a terminal twice, or has a route between
// unknown ones.
bool parse(const std::string& text, tTopographyInformation& topography)
{
    std::map<std::string, size_t> positions;
    std::istringstream words(text);
    for (std::string verb, name, to; words >> verb >> name;)
    {
        if (verb == "terminal" && positions.emplace(name, topography.terminals.size()).second)
            topography.terminals.push_back(name);
        else if (verb == "route" && words >> to && positions.contains(name) && positions.contains(to))
            topography.routes.emplace_back(positions[name], positions[to]);
        else
            return false;
    }
    return true;
}

// The class that describes the terminals of the device.
std::string topographyOf(tNarrowView host, const tGUID& guid, uint32_t selector, tStatus2& status)
{
    tSimulation* simulation = tSimulation::inUse();
    const tDevice* device = simulation ? simulation->findDevice(host.units(), guid) : nullptr;
    if (!device) report(status, statuses::deviceNotFound);
    if (status.isError()) return {};
    report(status, admit({tRequest::route, device->name, "query terminals", selector}));
    return device->topography;
}

}

const tTopographyInformation* tDecompressor::decompressTopography(tSSVersion format, const tCompressedTopography& blob,
                                                                  std::span<const uint32_t> tags,
                                                                  const tTerminalSetNames& sets, tStatus2& status)
{
    if (!status.isError()) report(status, admit({tRequest::service, "decompressor", "inflate"}));
    if (status.isError()) return nullptr;
    auto topography = std::make_unique<tTopographyInformation>();
    std::string text;
    if (format != knownFormat || !inflate(blob, text) || !parse(text, *topography))
    {
        report(status, statuses::internalFault);
        return nullptr;
    }
    topography->tags.assign(tags.begin(), tags.end());
    topography->terminalSets.assign(sets.begin(), sets.end());
    return topography.release();
}

void tDecompressor::cleanupTopographyDecompression(const tTopographyInformation*& topography, tStatus2& status)
{
    if (topography) report(status, admit({tRequest::service, "decompressor", "clean up"}));
    delete std::exchange(topography, nullptr);
}

tVector<tCaseInsensitiveWString> QueryTerminals2(tNarrowView host, tWideView deviceName, const tGUID& device,
                                                 uint32_t selector, tStatus2& status)
{
    const auto topography =
        newInstanceOf<iReferenceCountingTopography>(topographyOf(host, device, selector, status), status);
    if (!topography) return {};

    tVector<tCaseInsensitiveWString> names;
    topography->addReference(status);
    if (const tTopographyInformation* information = topography->getTopographyInformation())
        for (const std::string& local : information->terminals)
            names.append(
                tCaseInsensitiveWString::joined({u"/", deviceName, u"/", std::u16string(local.begin(), local.end())}));
    withOwnStatus(status, [&](tStatus2& own) { topography->releaseReference(own); });
    if (!checkAllocation(names, status)) return {};
    return names;
}

}
