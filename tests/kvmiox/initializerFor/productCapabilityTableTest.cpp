/*
 * Checks the table of the settings that each product installs, column by column, mostly by running
 * an installer against a recording provider and comparing what was written. cellOf does so for one
 * product and column, and countsOf repeats it over all columns, where a lost or added setting
 * shows as a changed count. Other tests walk the rows themselves: their order, the changes a
 * product makes to its family's sheets, and the extra words of discrete ranges. An empty cell is
 * reported as an error, so independent lookups each need a fresh status.
 */
#include "kvmiox/initializerFor/productCapabilityTable.h"

#include "fixtures/installedSettings.h"
#include "kvmiorlp/tKMODCartridgeCaps.h"
#include "kvmiorlp/tProductDescriptor.h"
#include "numbers/attributes.h"

#include <gtest/gtest.h>

#include <map>
#include <set>

using namespace nKVMEX100;
using namespace nKVMRX100;
using namespace tableColumn;

namespace
{

// The descriptor carries nothing but the ID, so the row must be found by that alone. Errors go to
// the caller's status, and whatever was written up to then is returned.
std::vector<tInstalledSetting> cellOf(uint32_t productID, uint32_t column, tStatus2& status)
{
    const tProductDescriptor product{.productID = productID};
    return installedSettings([&](auto& provider) { runProductInstaller(column, product, provider, status); });
}

// The writes of each column that isn't empty.
using tCounts = std::map<uint32_t, size_t>;

// Emptiness and error have to agree in every column: a cell with writes leaves the status at 0,
// and one without reports productNotFound. Empty columns are left out of the map, so an unexpected
// one shows up as an extra key when maps are compared.
tCounts countsOf(uint32_t productID)
{
    tCounts counts;
    for (uint32_t column = 0; column < tProductFamily::columnCount; ++column)
    {
        tStatus2 status;
        const size_t count = cellOf(productID, column, status).size();
        EXPECT_EQ(status.code(), count ? 0 : statuses::productNotFound) << "column " << column;
        if (count) counts[column] = count;
    }
    return counts;
}

// Works on its own copy, so the base stays usable for the next kind. A column is replaced or added
// but can't be removed: a base with an unwanted column doesn't suit.
tCounts with(tCounts counts, const tCounts& differences)
{
    for (const auto& [column, count] : differences) counts[column] = count;
    return counts;
}

}

TEST(ProductCapabilities, everyCellHasItsNumberOfWrites)
{
    const tCounts chassis{{aiDevice, 31},        {aiTiming, 128},       {aiChannel, 15},  {aoDevice, 15},
                          {aoTiming, 67},        {aoChannel, 9},        {ciDevice, 7},    {ciTiming, 90},
                          {ciChannel, 11},       {dioDevice, 7},        {cdioDevice, 11}, {cdioChannel, 9},
                          {cdioInputTiming, 80}, {cdioOutputTiming, 57}};
    // The kinds build on each other. aiTiming goes from 128 in chassis to 135 here and 138 in
    // controller, while controller keeps this map's 16 for aiChannel because it doesn't name that
    // column. A changed number in a base therefore moves the expectation of all kinds derived from
    // it.
    const tCounts timed = with(chassis, {{aiTiming, 135},
                                         {aiChannel, 16},
                                         {aoTiming, 71},
                                         {aoChannel, 10},
                                         {ciTiming, 94},
                                         {ciChannel, 12},
                                         {cdioInputTiming, 82},
                                         {cdioOutputTiming, 59},
                                         {watchdogDevice, 4}});
    const tCounts controller = with(timed, {{aiDevice, 32},
                                            {aiTiming, 138},
                                            {aoTiming, 75},
                                            {cdioDevice, 12},
                                            {cdioInputTiming, 86},
                                            {cdioOutputTiming, 63}});
    const tCounts input{{aiDevice, 13}, {aiTiming, 21}, {aiChannel, 59}};
    const tCounts counter{{ciDevice, 1}, {ciTiming, 13}, {ciChannel, 15}, {countEdges, 36}, {frequency, 24}};

    const struct
    {
        tCounts counts;
        std::vector<uint32_t> products;
    } kinds[] = {
        {chassis,
         {0x7739, 0x77BE, 0x773A, 0x77BF, 0x7834, 0x7836, 0x7614, 0x7628, 0x75F0, 0x75F1, 0x74A5, 0x74A4, 0x7ADC,
          0x7ADA, 0x77F4, 0x755F, 0x7617, 0x7493, 0x7560}},
        {with(chassis, {{watchdogDevice, 4}}), {0x76E7}},
        {timed, {0x78C7, 0x78B9}},
        {controller, {0x7903, 0x79D1, 0x790F, 0x7907, 0x7905, 0x79CF, 0x7911, 0x7909, 0x790D, 0x7913, 0x79E1,
                      0x79E2, 0x7A2C, 0x79E3, 0x79E4, 0x7A29, 0x7A3C, 0x7A3D, 0x7A42, 0x7A3E, 0x7A44, 0x7A3F}},
        {input, {0x72C5, 0x788D, 0x72C8, 0x7265, 0x7264, 0x7918, 0x7919, 0x791A, 0x7A27, 0x71B0,
                 0x73E2, 0x752B, 0x77D8, 0x72C9, 0x777A, 0x7779, 0x715F, 0x7388, 0x77D9, 0x7420,
                 0x72FA, 0x77CE, 0x7931, 0x7559, 0x7263, 0x7381, 0x7382, 0x7285, 0x7751, 0x72CB,
                 0x7749, 0x770F, 0x77F6, 0x77E7, 0x77EC, 0x77EB, 0x79C9, 0x79C5, 0x7A47, 0x7AD5}},
        {with(input, {{aiTiming, 12}}), {0x77AB, 0x71B1, 0x72CA, 0x7606, 0x7530, 0x7531, 0x780F, 0x7810, 0x7ACF}},
        {with(input, {{aiTiming, 23}}), {0x78A0}},
        {{{aoDevice, 4}, {aoTiming, 11}, {aoChannel, 22}}, {0x77CF, 0x77D0}},
        {{{aoDevice, 4}, {aoTiming, 3}, {aoChannel, 19}},
         {0x7998, 0x71B4, 0x72C3, 0x72C4, 0x78B5, 0x74E6, 0x7A48, 0x7AD6, 0x7ADD}},
        {counter, {0x7A5F}},
        {with(counter,
              {{countEdges, 32}, {frequency, 22}, {position, 25}, {dutyCycle, 6}, {pulseWidth, 7}, {velocity, 17}}),
         {0x777F}},
        {{{dioDevice, 2}}, {0x77E6, 0x7165, 0x7337, 0x72B9, 0x7160, 0x72BA, 0x72BB, 0x72BC, 0x786D, 0x778D, 0x7162,
                            0x72BD, 0x73E4, 0x7164, 0x76F5, 0x72BE, 0x7A49, 0x7A4A, 0x7A50, 0x7A51, 0x7ADE}},
        {{{dioDevice, 3}}, {0x7338, 0x72BF, 0x72C0, 0x73E3, 0x72C1, 0x72C2, 0x7AD7, 0x7AD8, 0x7ADF}},
        {{{dioDevice, 4}, {dioChannel, 3}}, {0x73E5}},
        {{}, {0x77DA, 0x75EB, 0x71F2}},
    };

    // The last kind expects an empty map, which a product without any row would give as well. The
    // test of the lines below tells the two apart, with 0x77DA as its example.
    for (const auto& [counts, products] : kinds)
        for (const uint32_t productID : products)
        {
            // The failures inside countsOf name only the column; the trace adds the product.
            SCOPED_TRACE(testing::Message() << std::hex << productID);
            EXPECT_EQ(countsOf(productID), counts);
        }
}

TEST(ProductCapabilities, hasARowForEachSupportedProductInTheOrderOfTheCatalogue)
{
    // Walks the table in step with the catalogue. The pointer moves on only for a supported
    // product, since the other branch of the conditional isn't evaluated. A row that is missing or
    // out of place thus fails at its product.
    const tProductRow* next = productCapabilityTable().data();
    for (const tProductDescriptor& product : productDescriptors())
    {
        tStatus2 status;
        EXPECT_EQ(findProductRow(product, status), product.unsupported ? nullptr : next++)
            << product.productName.view();
        EXPECT_EQ(status.code(), product.unsupported ? statuses::productNotFound : 0);
    }
    // Reaching the end exactly shows that no row is left over. to_address gives the plain pointer
    // without dereferencing the end.
    EXPECT_EQ(next, std::to_address(productCapabilityTable().end()));
}

TEST(ProductCapabilities, aProductWithoutAnIDOfItsOwnGoesByItsFirstVariant)
{
    // Gives the ID of the row found, or else the status code, so that one comparison covers both
    // outcomes.
    const auto rowOf = [](const tKMODCartridgeCaps* caps) {
        tStatus2 status;
        const tProductRow* row =
            findProductRow({.productID = specialValue::variantProductID, .moduleCaps = caps}, status);
        return row ? static_cast<int32_t>(row->productID) : status.code();
    };
    const tModuleVariant sold{.productID = 0x77EC};
    // Both variants have rows of their own, so the answer 0x77EC shows that the first one decides.
    // In the next list the first is a default variant, and the known second one must not be tried
    // in its place.
    const tKMODCartridgeCaps firstIsSold{.variants = {sold, {.productID = 0x77EB}}};
    const tKMODCartridgeCaps secondIsSold{.variants = {tModuleVariant(), sold}};
    const tKMODCartridgeCaps withoutVariants;

    EXPECT_EQ(rowOf(&firstIsSold), 0x77EC);
    EXPECT_EQ(rowOf(&secondIsSold), statuses::productNotFound);
    EXPECT_EQ(rowOf(&withoutVariants), statuses::productNotFound);
    EXPECT_EQ(rowOf(nullptr), statuses::productNotFound);
}

TEST(ProductCapabilities, aMissingRowAndEachEmptyColumnAreToldApartByTheirLine)
{
    // All of these report the same code and path, and only the line says what was missing. 2338
    // stands for a missing row, the others each for an empty column of a row that exists. Code
    // that shifts these lines has to keep the numbers.
    const struct
    {
        uint32_t productID, column, line;
    } cases[] = {
        {0x1234, aiDevice, 2338},         {0x72C5, aoDevice, 2518},       {0x77DA, aiChannel, 2369},
        {0x7739, cdioDeviceTiming, 2897}, {0x7617, watchdogDevice, 2999}, {0x7A5F, velocity, 3203},
    };
    for (const auto& [productID, column, line] : cases)
    {
        tStatus2 status;
        EXPECT_TRUE(cellOf(productID, column, status).empty());
        EXPECT_EQ(status.code(), statuses::productNotFound);
        EXPECT_STREQ(status.path(), "objects/codegen/kvmrx/kvmiox/initializerFor");
        EXPECT_EQ(status.line(), line);
    }

    tStatus2 status;
    // columnCount is one past the last column, which is a fault of the caller and not an empty
    // cell.
    cellOf(0x7739, tProductFamily::columnCount, status);
    EXPECT_EQ(status.code(), statuses::internalFault);
    // 0x7739 does have a row, but the status still holds the error from the call before, and a
    // lookup with a failed status finds nothing.
    EXPECT_EQ(findProductRow({.productID = 0x7739}, status), nullptr);
}

// A change that fits no line, or one that another hides, would be dropped without a word.
TEST(ProductCapabilities, everyChangeOfAProductTakesEffect)
{
    for (const tProductRow& row : productCapabilityTable())
    {
        // Holds what a change can replace: the number and type of each setting whose profiles
        // share a bit with the family's. A setting that stands in several sheets is held once, so
        // one change accounts for all of them.
        std::set<std::pair<uint32_t, tValueType>> replaceable;
        for (const tSheet& sheet : row.family.sheets)
            for (const tSetting& setting : sheet)
                if (setting.profiles & row.family.profile) replaceable.emplace(setting.id, setting.type);
        for (const tSetting& change : row.changes)
            EXPECT_TRUE(replaceable.erase({change.id, change.type}))
                << change.id << " of " << std::hex << row.productID;
    }
}

TEST(ProductCapabilities, productsOfOneFamilyKeepTheirDifferences)
{
    using namespace attributes;
    const std::string anyFinite = "[-1.7976931348623157e+308, 1.7976931348623157e+308]";
    // These are differences that counts can't show: 0x7739 and 0x755F write equally many settings,
    // but one asks for 4 requests and the other for 0. Each text gives the type, the value and
    // what is allowed. The value needn't be among the allowed ones, as with 400.0 and {500.0}. The
    // lower bounds 2.22507e-308 and 2.2250738585072014e-308 are different numbers and must not be
    // made alike.
    const struct
    {
        uint32_t productID, column, attribute;
        std::string setting;
    } cases[] = {
        {0x7739, aiChannel, aiUsbRequestCount, "u32 4 [1, 16]"},
        {0x755F, aiChannel, aiUsbRequestCount, "u32 0 [0, 0]"},
        {0x7739, aiChannel, aiUsbRequestSize, "u32 32768 interval(1024, 524288, 512, 0, 2)"},
        {0x7739, ciChannel, ciTransferMechanism, "i32 10264 {12590, 10264}"},
        {0x7903, ciChannel, ciTransferMechanism, "i32 10264 {12590, 10264, 10054}"},
        {0x7739, aoChannel, aoTransferMechanism, "i32 10264 none"},
        {0x78C7, aoChannel, aoTransferMechanism, "i32 10264 {12590, 10264}"},
        {0x7903, cdioChannel, diTransferMechanism, "i32 10264 {10054, 10204, 10264}"},
        {0x7739, cdioOutputTiming, startDelay, "f64 4.0 " + anyFinite},
        {0x77F4, cdioOutputTiming, startDelay, "f64 12.0 " + anyFinite},
        {0x7617, aiTiming, startTriggerType, "i32 10230 {10099, 16108, 10103, 10150, 10230}"},
        {0x78C7, aiTiming, startTriggerType, "i32 10230 {15996, 10099, 16108, 10103, 10150, 10230}"},
        {0x7617, aiTiming, startTriggerTime, "not written"},
        {0x78C7, aiTiming, startTriggerTime, "time128 zero none"},
        {0x7903, aiTiming, startTriggerAnalogEdgeHysteresis, "f64 0.0 [0.0, inf]"},
        {0x7903, aoTiming, maximumSampleClockRate, "f64 3478260.0 [2.2250738585072014e-308, 3478260.87]"},
        {0x72C5, aiTiming, moduleTimingControllerSettingsID, "u32 4294967295 none"},
        {0x72C5, aiTiming, convertRate, "f64 500000.0 [2.22507e-308, 40000000.0]"},
        {0x72C5, aiChannel, excitationSource, "i32 10167 {10167}"},
        {0x77D8, aiChannel, excitationSource, "i32 10200 none"},
        {0x77D8, aiChannel, aiRangeHigh, "f64 400.0 {500.0}"},
        {0x73E2, aiChannel, aiInputSource, R"(wstring "_external_channel" {"_external_channel", "_cjc_cal"})"},
        {0x78A0, aiTiming, sampleClockTimebaseRate, "f64 20000000.0 {20000000.0}"},
        {0x78B5, aoChannel, dacRangeLow, "f64 0.0 [0.0, 0.02]"},
        {0x7A5F, countEdges, countInputFilterMinimumPulseWidth, "f64 5e-07 [8e-08, 0.0052428]"},
        {0x777F, countEdges, countInputFirstThreshold, "f64 0.0 [1.0, 4.0]"},
        {0x777F, ciChannel, counterTimebaseRate, "f64 100000000.0 {100000000.0}"},
        {0x73E5, dioDevice, outputStatus2Channels, R"(wstring list [""] none)"},
    };
    for (const auto& [productID, column, attribute, setting] : cases)
    {
        tStatus2 status;
        // A setting that the cell lacks reads as "not written", so an absence can be expected like
        // any other text.
        EXPECT_EQ(settingOf(cellOf(productID, column, status), attribute), setting)
            << attribute << " of " << std::hex << productID;
    }
}

TEST(ProductCapabilities, onlyTheInputRangesCarryExtraWords)
{
    using tWords = std::array<uint32_t, 3>;
    // Maps the words of a range to the attributes that carry them, so that each pattern can be
    // checked for having no other carriers.
    std::map<tWords, std::set<uint32_t>> carriers;
    const auto collect = [&](tSheet sheet) {
        // Goes through the settings of all profiles, not just those that the row's own profile
        // selects. Anything but a discrete range of doubles is skipped.
        for (const tSetting& setting : sheet)
            if (const auto* range = std::get_if<nKVEXL200::tDiscreteRangeFlyweight<double>>(&setting.allowed))
                carriers[range->words].insert(setting.id);
    };
    for (const tProductRow& row : productCapabilityTable())
    {
        collect(row.family.sheets[aiChannel]);
        collect(row.changes);
    }

    // The words are equal but for their last two, which are swapped between the low and the high
    // limit. Subscripting adds an empty set for words that nobody carries, so a lost pattern fails
    // here. The inner parentheses keep the macro from splitting its argument at the commas.
    EXPECT_EQ((carriers[{6, 1, 2}]), std::set{attributes::aiRangeLow});
    EXPECT_EQ((carriers[{6, 2, 1}]), std::set{attributes::aiRangeHigh});
    // Both limits must carry their words in every place: a single product's change that left them
    // at zero would put the attribute into this set.
    EXPECT_FALSE(carriers[{}].contains(attributes::aiRangeLow) || carriers[{}].contains(attributes::aiRangeHigh));
}
