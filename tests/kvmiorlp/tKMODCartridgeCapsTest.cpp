/*
 * Checks what a module's capabilities select: the code of its kind, its firmware image, and its
 * connector terminals by key. Firmware goes from the catalogue's record to a name, and from the
 * name to an image, so the last test walks the whole catalogue to prove that each listed name
 * resolves.
 */
#include "kvmiorlp/tKMODCartridgeCaps.h"

#include "fixtures/products.h"
#include "kvmiorlp/moduleCaps.h"
#include "numbers/others.h"
#include "numbers/statuses.h"

#include <gtest/gtest.h>

#include <algorithm>

using namespace nKVMRX100;

namespace
{

TEST(ModuleCaps, mapKindsToTheirCodes)
{
    // Kinds outside 0 to 3, on either side, give -1 together with an error.
    for (const auto& [kind, code] : {std::pair{0, 2}, {1, 3}, {2, 8}, {3, 18}, {4, -1}, {-1, -1}})
    {
        tStatus2 status;
        EXPECT_EQ(tKMODCartridgeCaps::lookupKindCode(kind, status), code);
        EXPECT_EQ(status.code(), code == -1 ? statuses::unknownValue : 0);
    }
}

TEST(ModuleCaps, pickTheFirmwareByChassisAndTiming)
{
    // Timing chooses between the plain and the "stat" image, the engine scheme between talsa2 and
    // talsa3. Product 0x72C5 gets no image and yet no error, whereas the schemes 1 and 4 are
    // refused.
    const struct
    {
        uint32_t productID, engineScheme;
        bool timed;
        std::string_view image;
        int32_t code = 0;
    } cases[] = {{0x7998, chassisKind::chassis, true, "kvQ189talsa2firmware"},
                 {0x7998, chassisKind::controller, true, "kvQ189talsa3firmware"},
                 {0x7998, chassisKind::chassis, false, "kvQ189stattalsa2firmware"},
                 {0x7998, chassisKind::controller, false, "kvQ189stattalsa3firmware"},
                 {0x72C5, chassisKind::chassis, false, ""},
                 {0x7998, 1, true, "", statuses::unknownValue},
                 {0x7998, 4, false, "", statuses::unknownValue}};
    for (const auto& c : cases)
    {
        tStatus2 status;
        const auto* image = productWithID(c.productID).moduleCaps->getFirmwareRecord(c.engineScheme, c.timed, status);
        EXPECT_EQ(image ? image->name : "", c.image);
        EXPECT_EQ(status.code(), c.code);
    }
}

TEST(ModuleCaps, findATerminalOnlyByItsOwnKey)
{
    // The keys must ascend for this search. Asking for -1, 7 and 258 probes before, between and
    // behind the entries, where taking the nearest one would be wrong.
    const tConnectorTerminal terminals[] = {{.key = 0}, {.key = 8}, {.key = 257}};
    for (const auto& terminal : terminals) EXPECT_EQ(findSortedCapsEntry(terminals, terminal.key), &terminal);
    for (const int32_t key : {-1, 7, 258}) EXPECT_EQ(findSortedCapsEntry(terminals, key), nullptr);
    EXPECT_EQ(findSortedCapsEntry({}, 0), nullptr);
}

TEST(ModuleFirmware, isFoundWhateverTheCase)
{
    tStatus2 status;
    const tModuleFirmware* image = findModuleFirmwareImage("KVQ143TALSA3FIRMWARE", status);
    ASSERT_NE(image, nullptr);
    EXPECT_EQ(image->words.size(), 148u);
    EXPECT_EQ(image->mask, 1023u);
    EXPECT_EQ(image->entryWord, 0x3404Bu);
    // No instruction word may need more than 18 bits.
    EXPECT_LE(std::ranges::max(image->words), 0x3FFFFu);
    EXPECT_NE(findModuleFirmwareImage("kveepromtalsafirmware", status), nullptr); // for all modules, so none names it

    // A name that is only the beginning of a listed one must not match.
    EXPECT_EQ(findModuleFirmwareImage("kvQ143talsa", status), nullptr);
    EXPECT_EQ(status.code(), statuses::capabilityEntryNotFound);
    EXPECT_STREQ(status.component(), "kvmrxu");
    EXPECT_EQ(findModuleFirmwareImage("kvQ143talsa2firmware", status), nullptr);
}

TEST(ModuleFirmware, existsForEveryNameInTheCatalogue)
{
    for (const tProductDescriptor& product : productDescriptors())
    {
        if (!product.moduleCaps) continue;
        // One status gathers the look-ups of a product, so a single missing image is enough to
        // fail it, and the trace names the product.
        tStatus2 status;
        for (const char* name : product.moduleCaps->firmware) findModuleFirmwareImage(name, status);
        if (product.tedsCaps) findModuleFirmwareImage(product.tedsCaps->firmware, status);
        EXPECT_EQ(status.code(), 0) << product.productName.view();
    }
}

}
