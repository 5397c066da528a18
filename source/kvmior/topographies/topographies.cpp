// The topographies of all chassis and modules, one registered class for each. Their content is in topographies.txt,
// which the build compresses into this file's blobs.
#include "kvrte2u/topographies.h"

#include "kvobxu/tClass.h"
#include "numbers/others.h"
#include "topographyBlobs.h"

#include <mutex>

using nKVRTE210::tTopographyInformation;
using namespace nKVRTE230;

namespace nKVMRX100
{
namespace
{

constexpr tSSVersion format{versionWord::topographyFormat};

// Routes refer to a tag by its position in the lists below. A tag is a small number, or four letters in one word. Only
// the framework's routing library knows what each means.
consteval uint32_t tag(const char (&letters)[5])
{
    uint32_t code = 0;
    for (size_t i = 0; i < 4; ++i) code = code << 8 | static_cast<uint8_t>(letters[i]);
    return code;
}

constexpr uint32_t ukwn = tag("ukwn"), trig = tag("trig"), tkmd = tag("tkmd"), tpxs = tag("tpxs");
constexpr uint32_t pdsa = tag("pdsa"), pdsb = tag("pdsb"), pdsc = tag("pdsc");

namespace tags
{
constexpr uint32_t tovin[] = {0, ukwn, ukwn, trig, tkmd, 3, 4, 5, 6, 9, 10, 11, 12, trig, pdsa, pdsb, trig, tpxs, pdsc};
constexpr uint32_t sorvik[] = {0, ukwn, ukwn, trig, tkmd, 3, 4, 5, 6, trig, pdsa, pdsb, trig, tpxs, pdsc};
constexpr uint32_t pellam[] = {0, ukwn, ukwn, trig, tkmd, 3, 4, 5, 6};
constexpr uint32_t quaddette[] = {0, ukwn, ukwn, trig, tkmd, trig, tpxs, trig, pdsa, pdsb, pdsc, 3, 4, 5, 6};
constexpr uint32_t module[] = {0, ukwn, ukwn, trig, tkmd};
constexpr uint32_t parallelModule[] = {0, ukwn, ukwn, 17, trig, tkmd};
}

// Sets of terminals are known by their position. The framework wants a name at each of the 32, even where there is no
// set.
consteval tTerminalSetNames setsFromZero(std::initializer_list<const char*> names)
{
    tTerminalSetNames sets;
    sets.fill("RTEThisIsNotATerminalSet");
    std::copy(names.begin(), names.end(), sets.begin());
    return sets;
}

consteval tTerminalSetNames withStarTriggers(tTerminalSetNames sets)
{
    sets[25] = "RTEDSTARTRIGC";
    sets[26] = "RTEDSTARTRIGB";
    sets[27] = "RTEDSTARTRIGA";
    sets[30] = "RTESTARTRIG";
    return sets;
}

namespace sets
{
constexpr tTerminalSetNames none = setsFromZero({});
constexpr tTerminalSetNames tovin = withStarTriggers(none);
constexpr tTerminalSetNames sorvik = withStarTriggers(setsFromZero({"PFI", "SLOTS_2_4", "SLOTS_5_8", "SLOT_1"}));
constexpr tTerminalSetNames quaddette = withStarTriggers(setsFromZero({"SLOT_1"}));
constexpr tTerminalSetNames fourLines = setsFromZero({"PFI0", "PFI1", "PFI2", "PFI3"});
constexpr tTerminalSetNames eightLines = setsFromZero({"PFI0", "PFI1", "PFI2", "PFI3", "PFI4", "PFI5", "PFI6", "PFI7"});
}

// One topography, under the name by which the framework creates its class.
struct tTopographyRow
{
    std::string_view className;
    tCompressedTopography blob;
    std::span<const uint32_t> tags;
    const tTerminalSetNames& terminalSets = sets::none;
};

constexpr tTopographyRow rows[] = {
    {"nTovin::tTopography", blobs::nTovin, tags::tovin, sets::tovin},
    {"nSorvik::tTopography", blobs::nSorvik, tags::sorvik, sets::sorvik},
    {"nPellam::tTopography", blobs::nPellam, tags::pellam},
    {"nBrimco::tTopography", blobs::nBrimco, tags::pellam},
    {"nKessa::tTopography", blobs::nKessa, tags::sorvik, sets::sorvik},
    {"nVardo::tTopography", blobs::nVardo, tags::sorvik, sets::sorvik},
    {"nQuaddette::tTopography", blobs::nQuaddette, tags::quaddette, sets::quaddette},
    {"nkMODQ145::tTopography", blobs::nkMODQ145, tags::module},
    {"nkMODQ195::tTopography", blobs::nkMODQ195, tags::module},
    {"nkMODQ196::tTopography", blobs::nkMODQ196, tags::parallelModule, sets::eightLines},
    {"nkMODQ197::tTopography", blobs::nkMODQ197, tags::module},
    {"nkMODQ199::tTopography", blobs::nkMODQ199, tags::module, sets::eightLines},
    {"nkMODQ200::tTopography", blobs::nkMODQ200, tags::parallelModule, sets::fourLines},
    {"nkMODQ211::tTopography", blobs::nkMODQ211, tags::parallelModule},
    {"nkMODQ227::tTopography", blobs::nkMODQ227, tags::module},
    {"nkMOD_AO::tTopography", blobs::nkMOD_AO, tags::module},
    {"nkMOD_DSA_AI::tTopography", blobs::nkMOD_DSA_AI, tags::module},
    {"nkMOD_DSA_AO::tTopography", blobs::nkMOD_DSA_AO, tags::module},
    {"nkMOD_MIO_AI::tTopography", blobs::nkMOD_MIO_AI, tags::module},
    {"nkMODParallel4DIO::tTopography", blobs::nkMODParallel4DIO, tags::parallelModule, sets::fourLines},
    {"nkMODParallelDI::tTopography", blobs::nkMODParallelDI, tags::parallelModule, sets::eightLines},
    {"nkMODParallelDO::tTopography", blobs::nkMODParallelDO, tags::parallelModule, sets::eightLines},
    {"nkMOD_SMIO_AI::tTopography", blobs::nkMOD_SMIO_AI, tags::module},
    {"nkMODSerialDIO::tTopography", blobs::nkMODSerialDIO, tags::module},
    {"nbdFPXQ105::tTopography", blobs::nbdFPXQ105, tags::parallelModule, sets::eightLines},
    {"nbdFPXQ106::tTopography", blobs::nbdFPXQ106, tags::parallelModule, sets::eightLines},
    {"nbdFPXQ107::tTopography", blobs::nbdFPXQ107, tags::parallelModule, sets::eightLines},
};

// All objects of a class share one inflated topography, which exists from the first reference to the last.
class tTopographyCache
{
public:
    ~tTopographyCache()
    {
        withDroppedStatus(
            [&](tStatus2& dropped) { tDecompressor::cleanupTopographyDecompression(_inflated, dropped); });
    }

    const tTopographyInformation* get() const
    {
        const std::lock_guard guard(_lock);
        return _inflated;
    }

    void addReference(const tTopographyRow& row, tStatus2& status)
    {
        if (status.isError()) return;
        const std::lock_guard guard(_lock);
        if (++_references == 1)
            _inflated = tDecompressor::decompressTopography(format, row.blob, row.tags, row.terminalSets, status);
    }

    void releaseReference(tStatus2& status)
    {
        const std::lock_guard guard(_lock);
        if (_references == 0) report(status, statuses::internalFault);
        if (!status.isError() && --_references == 0) tDecompressor::cleanupTopographyDecompression(_inflated, status);
    }

private:
    mutable std::mutex _lock;
    uint64_t _references = 0;
    const tTopographyInformation* _inflated = nullptr;
};

// One cache for each row.
constinit std::array<tTopographyCache, std::size(rows)> caches;

// An object only says which row it stands for.
class tTopographyBase : public iReferenceCountingTopography
{
public:
    explicit tTopographyBase(size_t row) : _row(row) {}

    const tTopographyInformation* getTopographyInformation() const override { return caches[_row].get(); }
    void addReference(tStatus2& status) override { caches[_row].addReference(rows[_row], status); }
    void releaseReference(tStatus2& status) override { caches[_row].releaseReference(status); }

    // An object has no state but its class.
    std::unique_ptr<iCloneable> clone(tStatus2& status) const override
    {
        return newInstanceOf<iCloneable>(rows[_row].className, status);
    }
    void writeExternal(iObjectWriter&, tStatus2&) const override {}
    void readExternal(iObjectReader&, tStatus2&) override {}

private:
    const size_t _row;
};

// Each row needs a class of its own, because the framework creates topographies by class name.
template <size_t row> class tTopography final : public tTopographyBase
{
public:
    static inline tClassKey<tTopography> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iReferenceCountingTopography>(this, key); }

    tTopography() : tTopographyBase(row) {}
};

// Registers all these classes under the names of their rows.
template <class Rows> struct tRegistrations;
template <size_t... row> struct tRegistrations<std::index_sequence<row...>> : tRegistration<tTopography<row>>...
{
    tRegistrations() : tRegistration<tTopography<row>>(rows[row].className)... {}
};

const tRegistrations<std::make_index_sequence<std::size(rows)>> registrations;

}
}
