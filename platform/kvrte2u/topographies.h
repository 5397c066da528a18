// A topography tells which terminals a kind of device has, and which routes. The library of the device keeps it
// compressed, and has it inflated here for as long as somebody refers to it.
#pragma once

#include "kvobxu/iCloneableExternalizable.h"
#include "os/tSSVersion.h"

#include <string>
#include <vector>

namespace nKVRTE210
{

// The inflated content.
struct tTopographyInformation
{
    std::vector<std::string> terminals;
    // From and to, as positions among the terminals.
    std::vector<std::pair<size_t, size_t>> routes;
    std::vector<uint32_t> tags;
    std::vector<std::string> terminalSets;
};

// A topography that somebody keeps.
class iTopography : public nKVOBX100::iCloneableExternalizable
{
public:
    static tClassKey<iTopography> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iCloneableExternalizable>(this, key); }

    // Good while the caller holds a reference. Null when inflating failed.
    virtual const tTopographyInformation* getTopographyInformation() const = 0;
};

}

namespace nKVRTE230
{

// A topography that is inflated only while it has references.
class iReferenceCountingTopography : public nKVRTE210::iTopography
{
public:
    static tClassKey<iReferenceCountingTopography> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iTopography>(this, key); }

    // Inflates the content for the first reference. One whose inflation fails counts all the same, and has to be
    // released.
    virtual void addReference(tStatus2&) = 0;
    // Drops the content with the last reference.
    virtual void releaseReference(tStatus2&) = 0;
};

// A zlib stream of lines: "terminal NAME", and "route FROM TO" between terminals that were named before.
struct tCompressedTopography
{
    std::span<const uint8_t> bytes;
    uint32_t inflatedSize = 0;
};

using tTerminalSetNames = std::array<const char*, 32>;

namespace tDecompressor
{

// Inflates a topography. Null after an error. A stream that isn't what it claims to be is an internalFault.
const nKVRTE210::tTopographyInformation* decompressTopography(tSSVersion format, const tCompressedTopography&,
                                                              std::span<const uint32_t> tags, const tTerminalSetNames&,
                                                              tStatus2&);
// Destroys what decompressTopography has answered, also under an error, and leaves null.
void cleanupTopographyDecompression(const nKVRTE210::tTopographyInformation*&, tStatus2&);

}

// The full names of a device's terminals, by the topography that its entry names. Here all selectors give all.
tVector<tCaseInsensitiveWString> QueryTerminals2(tNarrowView host, tWideView deviceName, const tGUID& device,
                                                 uint32_t selector, tStatus2&);

}
