/*
 * Compares and searches UTF-16 text by folding each unit into one to three units while it walks,
 * so case and ligatures don't count. The runs and singles are expanded at compile time into one
 * table per range, where fold looks a unit up. tFoldedUnits hands out the folded units one by one,
 * and firstDifference walks two texts in step until they part. The comparison takes its order from
 * that place, and both searches try each position by asking whether the rest of the text begins
 * with the needle.
 */
#include "kvaqxfu/tCaseInsensitiveWString.h"

#include <algorithm>

namespace nKVAQXS100
{
namespace
{

// What a character is folded to. Units that aren't needed are 0.
using tFolding = std::array<char16_t, 3>;

// Capitals whose small letters lie at a fixed distance.
struct tRun
{
    // Both ends belong to the run. A step of 2 passes over the small letters in between: in the
    // run from 0x0100, 0x0102 becomes 0x0102 - 0x0100 + 0x0101 = 0x0103, and 0x0101 gets no entry.
    char16_t first, last, step, firstFolded;
};
constexpr tRun runs[] = {
    {0x0041, 0x005A, 1, 0x0061}, {0x00C0, 0x00D6, 1, 0x00E0}, {0x00D8, 0x00DE, 1, 0x00F8}, {0x0100, 0x012E, 2, 0x0101},
    {0x0132, 0x0136, 2, 0x0133}, {0x0139, 0x0147, 2, 0x013A}, {0x014A, 0x0176, 2, 0x014B}, {0x0179, 0x017D, 2, 0x017A},
    {0x01A0, 0x01A4, 2, 0x01A1}, {0x01CB, 0x01DB, 2, 0x01CC}, {0x01DE, 0x01EE, 2, 0x01DF}, {0x01F8, 0x021E, 2, 0x01F9},
    {0x0222, 0x0232, 2, 0x0223}, {0x1E00, 0x1E94, 2, 0x1E01}, {0x2160, 0x216F, 1, 0x2170}, {0x24B6, 0x24CF, 1, 0x24D0},
    {0xFF21, 0xFF3A, 1, 0xFF41},
};

// A unit whose folding follows no rule, or has several units.
struct tSingle
{
    char16_t unit;
    tFolding folded;
};
constexpr tSingle singles[] = {
    {0x00B5, {0x03BC}},
    {0x00DF, {0x0073, 0x0073}},
    {0x0130, {0x0069, 0x0307}},
    {0x0149, {0x02BC, 0x006E}},
    {0x0178, {0x00FF}},
    {0x017F, {0x0073}},
    {0x0181, {0x0253}},
    {0x0182, {0x0183}},
    {0x0184, {0x0185}},
    {0x0186, {0x0254}},
    {0x0187, {0x0188}},
    {0x0189, {0x0256}},
    {0x018A, {0x0257}},
    {0x018B, {0x018C}},
    {0x018E, {0x01DD}},
    {0x018F, {0x0259}},
    {0x0190, {0x025B}},
    {0x0191, {0x0192}},
    {0x0193, {0x0260}},
    {0x0194, {0x0263}},
    {0x0196, {0x0269}},
    {0x0197, {0x0268}},
    {0x0198, {0x0199}},
    {0x019C, {0x026F}},
    {0x019D, {0x0272}},
    {0x019F, {0x0275}},
    {0x01A6, {0x0280}},
    {0x01A7, {0x01A8}},
    {0x01A9, {0x0283}},
    {0x01AC, {0x01AD}},
    {0x01AE, {0x0288}},
    {0x01AF, {0x01B0}},
    {0x01B1, {0x028A}},
    {0x01B2, {0x028B}},
    {0x01B3, {0x01B4}},
    {0x01B5, {0x01B6}},
    {0x01B7, {0x0292}},
    {0x01B8, {0x01B9}},
    {0x01BC, {0x01BD}},
    {0x01C4, {0x01C6}},
    {0x01C5, {0x01C6}},
    {0x01C7, {0x01C9}},
    {0x01C8, {0x01C9}},
    {0x01CA, {0x01CC}},
    {0x01F0, {0x006A, 0x030C}},
    {0x01F1, {0x01F3}},
    {0x01F2, {0x01F3}},
    {0x01F4, {0x01F5}},
    {0x01F6, {0x0195}},
    {0x01F7, {0x01BF}},
    {0x0220, {0x019E}},
    {0x1E96, {0x0068, 0x0331}},
    {0x1E97, {0x0074, 0x0308}},
    {0x1E98, {0x0077, 0x030A}},
    {0x1E99, {0x0079, 0x030A}},
    {0x1E9A, {0x0061, 0x02BE}},
    {0x1E9B, {0x1E61}},
    {0xFB00, {0x0066, 0x0066}},
    {0xFB01, {0x0066, 0x0069}},
    {0xFB02, {0x0066, 0x006C}},
    {0xFB03, {0x0066, 0x0066, 0x0069}},
    {0xFB04, {0x0066, 0x0066, 0x006C}},
    {0xFB05, {0x0073, 0x0074}},
    {0xFB06, {0x0073, 0x0074}},
};

// One entry for each unit of a range. An entry that begins with 0 folds to itself.
template <char16_t first, char16_t last>
constexpr auto foldingsOf = [] {
    std::array<tFolding, last - first + 1> table{};
    const auto enter = [&](unsigned unit, tFolding folded) {
        // Each table is filled from the complete lists, so units of other ranges are dropped here.
        // A run or single that no range covers therefore has no effect.
        if (unit >= first && unit <= last) table[unit - first] = folded;
    };
    for (const tRun& run : runs)
        for (unsigned unit = run.first; unit <= run.last; unit += run.step)
            enter(unit, {static_cast<char16_t>(unit - run.first + run.firstFolded)});
    // Singles come after the runs, so a single would win over a run that has the same unit.
    for (const tSingle& single : singles) enter(single.unit, single.folded);
    return table;
}();

struct tRange
{
    char16_t first, last;
    const tFolding* foldings;
};
template <char16_t first, char16_t last> constexpr tRange range{first, last, foldingsOf<first, last>.data()};

// The ranges must ascend and not overlap, because fold stops at the first one that begins above
// the unit.
constexpr tRange ranges[] = {
    range<0x0041, 0x0232>, // Latin
    range<0x1E00, 0x1E9B>, // Latin extended additional
    range<0x2160, 0x216F>, // Roman numerals
    range<0x24B6, 0x24CF>, // circled letters
    range<0xFB00, 0xFB06>, // ligatures
    range<0xFF21, 0xFF3A>, // full-width letters
};

// Walks the folding of a text without making a folded copy.
class tFoldedUnits
{
public:
    static constexpr int32_t end = -1;

    explicit tFoldedUnits(std::u16string_view text) : _rest(text) {}

    int32_t next()
    {
        // Both counts start at 0, so the first call already folds a unit.
        if (_taken == _length)
        {
            if (_rest.empty()) return end;
            _length = tLocaleConsideringWideStringComparitor::fold(_rest.front(), _folded);
            _taken = 0;
            _rest.remove_prefix(1);
        }
        return _folded[_taken++];
    }

private:
    std::u16string_view _rest;
    tFolding _folded{};
    size_t _length = 0;
    size_t _taken = 0;
};

// The first folded units in which two texts differ; both are `end` for equal texts.
std::pair<int32_t, int32_t> firstDifference(std::u16string_view a, std::u16string_view b)
{
    // Equal units have equal foldings, so the tables are needed only from the first unequal ones on.
    const auto same = static_cast<size_t>(std::mismatch(a.begin(), a.end(), b.begin(), b.end()).first - a.begin());
    tFoldedUnits unitsOfA(a.substr(same)), unitsOfB(b.substr(same));
    for (;;)
    {
        // The texts may advance at different speeds. 0x00DF against 0x0073 0x0073 gives 0x0073
        // twice on both sides and then `end` on both, so they are equal.
        const std::pair units{unitsOfA.next(), unitsOfB.next()};
        if (units.first != units.second || units.first == tFoldedUnits::end) return units;
    }
}

bool beginsWith(std::u16string_view text, std::u16string_view needle)
{
    // The needle matches if it runs out before a difference shows. The text may be in the middle
    // of a folding then: the needle 0x0073 matches at 0x00DF, whose second folded unit is left
    // over. An empty needle would match everywhere, so it is excluded.
    return !needle.empty() && firstDifference(text, needle).second == tFoldedUnits::end;
}

}

size_t tLocaleConsideringWideStringComparitor::fold(char16_t unit, std::array<char16_t, 3>& folded)
{
    folded = {unit};
    for (const tRange& candidate : ranges)
    {
        if (unit < candidate.first) break;
        if (unit > candidate.last) continue;
        // An entry of 0 leaves the unit as it was set above, as for 0x00D7, which lies between two
        // runs.
        if (const tFolding& entry = candidate.foldings[unit - candidate.first]; entry[0] != 0) folded = entry;
    }
    // The length follows from the last unit that isn't 0. It is at least 1, so a 0 in the text
    // counts as a unit too.
    return folded[2] != 0 ? 3 : folded[1] != 0 ? 2 : 1;
}

int32_t tLocaleConsideringWideStringComparitor::compare(std::u16string_view a, std::u16string_view b)
{
    const auto [ofA, ofB] = firstDifference(a, b);
    // `end` is -1 and so below each unit, which puts a shorter text before its continuation: "ab"
    // against "abc" compares -1 with 0x0063 and gives -1.
    return (ofA > ofB) - (ofA < ofB);
}

size_t tLocaleConsideringWideStringComparitor::findFirst(std::u16string_view text, size_t start,
                                                         std::u16string_view needle)
{
    for (size_t position = start; position < text.size(); ++position)
        if (beginsWith(text.substr(position), needle)) return position;
    return std::u16string_view::npos;
}

size_t tLocaleConsideringWideStringComparitor::findLast(std::u16string_view text, size_t start,
                                                        std::u16string_view needle)
{
    // The position is lowered before the body uses it, so it begins one too high: with 5 units and
    // a start of 2, it tries 2, 1 and 0. A start beyond the text, such as npos, begins at the last
    // unit, and start + 1 can't overflow.
    for (size_t position = start < text.size() ? start + 1 : text.size(); position-- > 0;)
        if (beginsWith(text.substr(position), needle)) return position;
    return std::u16string_view::npos;
}

}
