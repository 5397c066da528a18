/*
 * Checks what an accessory, given by its mode number, means for a channel: its name, the terminals
 * to wire, and the measurements, shunts, bridges, resistance and excitation it permits. Mode 0
 * stands for no accessory and an unlisted number gives an internal fault. Lookups report through a
 * status, and refusals are compared by their full description as well as their code. Values that
 * merely need another setting are returned as requirements and raise no error.
 */
#include "kvmiop/tKFPXQ158Enums.h"

#include "fixtures/descriptionText.h"
#include "numbers/others.h"
#include "numbers/statuses.h"

#include <gtest/gtest.h>

using namespace nKVMRX100;
using namespace tKFPXQ158Enums;

namespace
{

// The first number after the L and D forms, which end at 30625.
constexpr uint32_t unknownMode = 30626;

TEST(Q158Accessories, areNamedByModelAndForm)
{
    tStatus2 status;
    EXPECT_EQ(asciiOf(getModeName(0, status)), "None");
    // The L and D forms alternate from 30614 on, while the F forms have a run of their own from
    // 30741. For k = 1 the numbers are 30616, 30617 and 30742.
    for (uint32_t k = 0; k < 6; ++k)
    {
        const std::string model = "KV Q" + std::to_string(228 + k);
        EXPECT_EQ(asciiOf(getModeName(30614 + 2 * k, status)), model + "L");
        EXPECT_EQ(asciiOf(getModeName(30615 + 2 * k, status)), model + "D");
        EXPECT_EQ(asciiOf(getModeName(30741 + k, status)), model + "F");
    }
    EXPECT_TRUE(getModeName(unknownMode, status).empty());
    EXPECT_EQ(status.code(), statuses::internalFault);
    // Mode 0 has a name, but the error left by the unknown mode keeps it from being given.
    EXPECT_TRUE(getModeName(0, status).empty());
}

TEST(Q158Accessories, decideTheWiringTogetherWithTheRange)
{
    // Range and accessory decide together: plusMinus(16, 1) has index 0 without an accessory, 7
    // with q229D and 2 with q233L. Without excitation the two excitation labels are left alone. An
    // empty label is an answer too and differs from one that was not written, and after an error
    // none of the five is written.
    const struct
    {
        uint32_t mode;
        std::optional<tKFPXScaledRange> range;
        double excitation;
        int32_t index;
        const char* labels; // "?" was left alone
        int32_t code = 0;
    } cases[] = {{0, plusMinus(16, 1), 0, 0, "6 3 ? ? "},
                 {0, plusMinus(16, 1), 2, 0, "6 3 1 3 "},
                 {accessory::q228F, plusMinus(5, 1), 2, 6, "2 3 2 3 "},
                 {0, {{{-65000, -6, 1}, {65000, -6, 1}}}, 2, 3, "6 3,7 1 3 "},
                 {0, plusMinus(0.022, -2), 2, 4, "6 7 1 3 "},
                 {0, plusMinus(0.02, 2), 0, 1, "6 7 ? ? "},
                 {0, {}, 2, 7, "6  1  3a"},
                 {accessory::q229D, plusMinus(0.02, 2), 2, 1, "6 7 1 3 "},
                 {accessory::q229D, plusMinus(16, 1), 0, 7, "6  ? ? 3a"},
                 {accessory::q231L, plusMinus(0.022, -2), 2, 7, "6  1  3a"},
                 {accessory::q232F, {}, 2, 5, "6  1 3 "},
                 {accessory::q233L, plusMinus(16, 1), 2, 2, "6 3   "},
                 {0, {{{-650, -4, 1}, {650, -4, 1}}}, 2, 7, "? ? ? ? ?", statuses::internalFault},
                 {unknownMode, {}, 2, -1, "? ? ? ? ?", statuses::internalFault}};
    for (const auto& c : cases)
    {
        // A null pointer tells both functions that there is no range.
        const tKFPXScaledRange* range = c.range ? &*c.range : nullptr;
        // Two statuses, so that a failed index lookup cannot keep the labels from being looked up.
        tStatus2 indexStatus, status;
        EXPECT_EQ(getRangeIndex(c.mode, range, indexStatus), c.index);

        tTerminalLabels labels{u"?", u"?", u"?", u"?", u"?"};
        getTerminalLabels(c.mode, range, c.excitation, labels, status);
        std::string text = asciiOf(labels.positiveInput);
        for (const auto label :
             {labels.negativeInput, labels.positiveExcitation, labels.negativeExcitation, labels.fifth})
            text += " " + asciiOf(label);
        EXPECT_EQ(text, c.labels);
        EXPECT_EQ(status.code(), c.code) << c.labels;
    }
}

// Builds the expected description: the attribute, the value given, the values allowed, the channel
// and the accessory. Each part starts with the number of its tag. The caller puts several allowed
// values in brackets, separated by commas, and a single one stands alone.
std::string refusal(const std::string& attribute, const char* value, const char* allowed, const char* accessoryName)
{
    return "43:attribute " + attribute + " | 36:enum of " + attribute + " " + value + " | 19:enum of " + attribute +
           " " + allowed + " | 0:\"ai1\" | 295:\"" + accessoryName + "\"";
}

TEST(Q158Accessories, refuseMeasurementsThatTheyAreNotMadeFor)
{
    // The first four cases are accepted and so have no description. An unknown mode fails without
    // one too, since there is no accessory to name.
    const struct
    {
        uint32_t mode;
        int32_t usageType;
        int32_t code = 0;
        std::string description{};
    } cases[] = {{accessory::q228D, 15966},
                 {accessory::q229D, 10134},
                 {accessory::q232L, 10323},
                 {accessory::q233F, 10303},
                 {accessory::q229D, 15899, -201421, refusal("1685", "15899", "10134", "KV Q229D")},
                 {accessory::q230F, 10322, -201421,
                  refusal("1685", "10322", "[15908, 15899, 15902, 10300, 15905, 10323]", "KV Q230F")},
                 {accessory::q233L, 10323, -201421,
                  refusal("1685", "10323", "[10322, 10134, 10278, 10303, 10302, 10311, 10301, 10300]", "KV Q233L")},
                 {unknownMode, 10322, statuses::internalFault}};
    for (const auto& c : cases)
    {
        tStatus2 status;
        checkMeasurementType(u"ai1", c.mode, c.usageType, status);
        EXPECT_EQ(status.code(), c.code) << c.mode;
        EXPECT_EQ(descriptionText(status), c.description);
    }
}

TEST(Q158Accessories, refuseTheWrongShuntOrBridge)
{
    // The channel holds short codes, but the description shows attribute values: shunt code 1
    // appears as 10200 and 2 as 10167, bridge code 1 as 10187 and 3 as 10228. Bridge code 4 passes
    // without an accessory, yet with q230L it is reported as an unknown value and not as a
    // refusal.
    const struct
    {
        uint32_t mode;
        tChannelConfiguration channel;
        int32_t code = 0;
        std::string description{};
    } cases[] = {{0, {.usageType = 10134, .shuntCode = 2}},
                 {0, {.usageType = 10322, .bridgeCode = 4, .shuntCode = 1}},
                 {accessory::q229L, {.usageType = 10134, .shuntCode = 1}},
                 {accessory::q232D, {.usageType = 10134, .bridgeCode = 1, .shuntCode = 1}},
                 {accessory::q233D,
                  {.usageType = 10134, .shuntCode = 1},
                  -201421,
                  refusal("6130", "10200", "10167", "KV Q233D")},
                 {accessory::q229F, {.shuntCode = 2}, -201421, refusal("6130", "10167", "10200", "KV Q229F")},
                 {accessory::q231D, {.bridgeCode = 1}, -201421, refusal("135", "10187", "10270", "KV Q231D")},
                 {accessory::q232D, {.bridgeCode = 3}, -201421, refusal("135", "10228", "[10270, 10187]", "KV Q232D")},
                 {accessory::q230L, {.bridgeCode = 4}, statuses::unknownValue},
                 {unknownMode, {}, statuses::internalFault}};
    for (const auto& c : cases)
    {
        tStatus2 status;
        const tRequiredValues required = checkChannelConfiguration(u"ai1", c.mode, c.channel, status);
        EXPECT_EQ(status.code(), c.code) << c.mode;
        EXPECT_EQ(descriptionText(status), c.description);
        // A refusal must not ask for other values at the same time, and the accepted channels here
        // need none.
        EXPECT_FALSE(required.bridgeResistance || required.excitation);
    }
}

TEST(Q158Accessories, askForTheirResistanceFirstAndThenTheirExcitation)
{
    // In the first case resistance and excitation are both wrong for q230D, but only the 120 is
    // asked for. The excitation of 2 is asked for once the resistance fits, so a second check is
    // needed to learn of it. The same 2.5 is accepted by q231F.
    const struct
    {
        uint32_t mode;
        double resistance, excitation;
        tRequiredValues required;
    } cases[] = {{accessory::q230D, 350, 2.5, {.bridgeResistance = 120}},
                 {accessory::q230D, 120, 2.5, {.excitation = 2}},
                 {accessory::q230D, 120, 2, {}},
                 {accessory::q231F, 120, 2.5, {.bridgeResistance = 350}},
                 {accessory::q231F, 350, 2.5, {}}};
    for (const auto& c : cases)
    {
        tStatus2 status;
        const tRequiredValues required = checkChannelConfiguration(
            u"ai1", c.mode, {.bridgeCode = 2, .bridgeResistance = c.resistance, .excitation = c.excitation}, status);
        EXPECT_EQ(required.bridgeResistance, c.required.bridgeResistance);
        EXPECT_EQ(required.excitation, c.required.excitation);
        // A required value is not an error, so the status alone does not tell that something has
        // to change.
        EXPECT_EQ(status.code(), 0);
    }
}

}
