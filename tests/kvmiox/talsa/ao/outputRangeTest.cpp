// The range, reference and offset that the channel of an analog-output module chooses for its converter.
#include "fixtures/tContextBench.h"
#include "kvmiorlp/moduleCaps.h"
#include "kvmiox/talsa/ao/outputBench.h"
#include "kvmiox/talsa/ao/tKMODCartridgeAOChannelExpert.h"

using namespace attributes;
using namespace nKVMEX100;
using namespace nKVMRX100;

namespace
{

// Checks how an analog-output channel settles on its range, reference and offset, at two levels.
// The first tests run whole tasks on simulated modules and compare attributes and the converter
// record. The others drive tAOOutputRange directly through tRichModule, whose several references
// and offsets leave a real choice. There the user's settings go in first, then the wanted limits,
// then choose runs, and its status is handed out and cleared for the next attempt.
constexpr double references[] = {2, 5, 10}, offsets[] = {0, 5};
// ao1 is listed although it is the channel under test, so that the tests can see it left out as a
// source for itself.
constexpr const char* externalTerminals[] = {"APFI0", "ao0", "ao1"};
constexpr tExternalSourceCaps externalSource{{-11, 11}, externalTerminals};

// The range of channel 1 of a module that has more to choose from than any product.
struct tRichModule
{
    tRichModule()
    {
        // The lists are assigned after initialize so that nothing it sets up can replace them.
        range.initialize(caps);
        range.reference.internalValues = references;
        range.offset.internalValues = offsets;
    }

    // An id that the range doesn't have changes nothing and raises no error. Errors from setting a
    // value gather in status and come out of the next choose.
    void set(uint32_t id, const nKVVLU100::iValue& value)
    {
        for (iAttribute* attribute : range.attributeList())
            if (attribute->getID() == id) setAttributeByUser(*attribute, value, status);
    }

    // Settings stay in the range from call to call, so a second choose builds on the first unless
    // it sets the same attributes again.
    tStatus2 choose(tLimits wanted, const tSettings& settings)
    {
        for (const tSetting& setting : settings) set(setting.id, setting.value);
        set(aoMinimum, wanted.low);
        set(aoMaximum, wanted.high);
        // The limits go to the task as well as to the range, because choose is also given the
        // scaling expert of the task's channel.
        task.range(wanted.low, wanted.high);
        range.choose(context, *castTo<tScalingChannelExpert>(task.task.channels()[0]->expert), 1, status);
        // Leaves an empty status behind, so that one refusal doesn't spoil the next call.
        return std::exchange(status, {});
    }

    // The order of these members matters: context refers into bench, and caps is filled through
    // context.
    tContextBench bench{"kMOD-Q190", "kMOD-Q190"};
    tTestTask task{u"mod1/ao1"};
    const tExpertContext& context = bench.contextOf("mod1");
    // A copy, so a test can alter it without touching the product's own caps. Changes made after
    // construction still have to reach the range, which the test with unipolarAllowed relies on.
    tModuleAOCaps caps = *context.product->aoCaps.module;
    tAOOutputRange range;
    tStatus2 status;
};

}

// The DAC range reads back as the module's full span even if the limits or the user's settings ask
// for less, while aoMinimum and aoMaximum keep the wanted values. With dacRangeLow at 0.004,
// kMOD-Q192 still reports 0 to 0.02.
TEST(OutputRange, isTheModulesOwnWhateverPartOfItIsAskedFor)
{
    const struct
    {
        const char* module;
        tLimits wanted;
        tSettings settings;
        tLimits span;
        int32_t bipolar, referenceCode;
    } cases[] = {{"kMOD-Q190", {-2, 3}, {}, {-10, 10}, 1, 0},
                 {"kMOD-Q190", {0, 3}, {{dacRangeHigh, 4}, {dacRangeLow, -1}}, {-10, 10}, 1, 0},
                 {"kMOD-Q190", {0, 3}, {{aoReferenceValue, 10}, {dacRangeHigh, 4}, {dacRangeLow, 0}}, {-10, 10}, 1, 0},
                 {"kMOD-Q192", {0.004, 0.02}, {}, {0, 0.02}, 0, 0},
                 {"kMOD-Q192", {0, 0.01}, {{dacRangeHigh, 0.01}}, {0, 0.02}, 0, 0},
                 {"kMOD-Q192", {0, 0.01}, {{dacRangeLow, 0}}, {0, 0.02}, 0, 0},
                 {"kMOD-Q192", {0, 0.01}, {{aoReferenceValue, 10}}, {0, 0.02}, 0, 0},
                 {"kMOD-Q192", {0.004, 0.02}, {{dacRangeLow, 0.004}}, {0, 0.02}, 0, 0},
                 {"kMOD-Q192", {0.004, 0.02}, {{aoReferenceValue, 10}, {dacRangeLow, 0.004}}, {0, 0.02}, 0, 0},
                 {"kMOD-Q188", {-1, 1}, {}, {-4.24264068712, 4.24264068712}, 1, 13}};
    for (const auto& row : cases)
    {
        SCOPED_TRACE(&row - cases);
        tTestBench bench{"", "", "", row.module};
        tTestTask task(u"mod1/ao1");
        setAll(task.range(row.wanted.low, row.wanted.high).clock(2000), row.settings).verify();
        EXPECT_EQ(task.get<double>(dacRangeLow), row.span.low);
        EXPECT_EQ(task.get<double>(dacRangeHigh), row.span.high);
        EXPECT_EQ(task.get<double>(aoMinimum), row.wanted.low);
        EXPECT_EQ(task.get<double>(aoMaximum), row.wanted.high);
        const auto& converter = task.records<tAORefactorDACSettings>().at(0)->channels[0];
        // This is 97: 3 because the module is the fourth entry of the bench, and 1 for channel
        // ao1.
        EXPECT_EQ(converter.address, 3u * 32 + 1);
        EXPECT_EQ(converter.bipolar, row.bipolar);
        EXPECT_EQ(converter.referenceCode, row.referenceCode);
        EXPECT_EQ(converter.offsetCode, 7);
    }
}

// A refusal has to name both the attribute at fault and the channel. A dacRangeLow of 0.004 passes
// alone in the test above, but is refused here together with a dacRangeHigh.
TEST(OutputRange, thatTheModuleLacksIsRefusedWithTheChannelsName)
{
    const struct
    {
        const char* module;
        tSettings settings;
        int32_t code;
        uint32_t culprit;
    } cases[] = {
        {"kMOD-Q190", {{aoMaximum, 10.001}}, statuses::valueOutOfRange, aoMaximum},
        {"kMOD-Q192", {{aoMinimum, -0.001}}, statuses::valueOutOfRange, aoMinimum},
        {"kMOD-Q190", {{aoMinimum, 2}, {aoMaximum, 1}}, statuses::minimumNotBelowMaximum, aoMinimum},
        {"kMOD-Q190", {{aoReferenceValue, 7}}, statuses::valueOutOfRange, aoReferenceValue},
        {"kMOD-Q192", {{dacRangeLow, 0.004}, {dacRangeHigh, 0.02}}, statuses::valueOutOfRange, dacRangeLow},
        {"kMOD-Q190", {{aoMinimum, 10}, {aoMaximum, 10}, {dacRangeHigh, 10}}, statuses::outsideDacRange, dacRangeHigh}};
    for (const auto& row : cases)
    {
        SCOPED_TRACE(&row - cases);
        tTestBench bench{row.module};
        tTestTask task(u"mod1/ao1");
        const tStatus2 refusal = setAll(task, row.settings).verify().takeStatus();
        EXPECT_EQ(refusal.code(), row.code);
        EXPECT_TRUE(mentions(refusal, std::to_string(row.culprit)) && mentions(refusal, "mod1/ao1"))
            << descriptionText(refusal);
        // Taking the status doesn't settle the matter: verifying again must find the same fault.
        EXPECT_EQ(task.verify().takeCode(), row.code);
    }
}

// A bipolar span is the offset plus and minus the reference; a unipolar one runs from the offset
// up to offset plus reference, and is used only if allowed and if no limit lies below the offset.
// The smallest reference that suffices wins: limits of 4 to 6.5 about an offset of 5 fit into 5 -
// 2 to 5 + 2, so the span is 3 to 7.
TEST(OutputRange, isTheNarrowestThatHoldsTheLimitsAndKeepsToTheUsersSettings)
{
    const struct
    {
        bool allowsUnipolar;
        tLimits wanted;
        // A dacRange setting is a bound that the span must reach, not the span itself. A low of -4
        // rules out the reference of 2 and gives -5 to 5; a high of 6 rules out 5 as well and
        // gives -10 to 10.
        tSettings settings;
        tLimits span;
        bool isBipolar;
        // In these rows the references 2, 5 and 10 have the codes 5, 1 and 0, and the offsets 0
        // and 5 have the codes 7 and 1.
        int32_t referenceCode, offsetCode;
    } cases[] = {{false, {0, 1.5}, {}, {-2, 2}, true, 5, 7},
                 {false, {-3, 1}, {}, {-5, 5}, true, 1, 7},
                 {true, {0, 4}, {}, {0, 5}, false, 1, 7},
                 {true, {-1, 4}, {}, {-5, 5}, true, 1, 7},
                 {false, {4, 6.5}, {{aoOffsetValue, 5}}, {3, 7}, true, 5, 1},
                 {true, {5, 9}, {{aoOffsetValue, 5}}, {5, 10}, false, 1, 1},
                 {false, {-1, 3}, {{aoReferenceValue, 2}}, {-2, 2}, true, 5, 7},
                 {true, {0, 3}, {{aoReferenceValue, 10}}, {0, 10}, false, 0, 7},
                 {true, {-1, 3}, {{aoReferenceValue, 10}}, {-10, 10}, true, 0, 7},
                 {false, {1, 6}, {{aoReferenceValue, 2}, {aoOffsetValue, 5}}, {3, 7}, true, 5, 1},
                 {true, {5, 6}, {{aoReferenceValue, 2}, {aoOffsetValue, 5}}, {5, 7}, false, 5, 1},
                 {false, {0, 1}, {{dacRangeLow, -4}}, {-5, 5}, true, 1, 7},
                 {false, {0, 1}, {{dacRangeHigh, 6}}, {-10, 10}, true, 0, 7},
                 {true, {0, 1}, {{dacRangeLow, 0}}, {0, 2}, false, 5, 7},
                 {true, {0, 1}, {{dacRangeLow, 0}, {dacRangeHigh, 3}}, {0, 5}, false, 1, 7}};
    for (const auto& row : cases)
    {
        SCOPED_TRACE(&row - cases);
        tRichModule module;
        module.caps.unipolarAllowed = row.allowsUnipolar;
        ASSERT_EQ(module.choose(row.wanted, row.settings).code(), 0);
        const tLimits span = module.range.dacSpan(module.status), limits = module.range.outputLimits(module.status);
        EXPECT_EQ(std::pair(span.low, span.high), std::pair(row.span.low, row.span.high));
        // If the user's settings make the span too small, the limits are cut to it instead of
        // being refused: -1 to 3 with a reference of 2 becomes -1 to 2.
        EXPECT_EQ(limits.low, std::max(row.wanted.low, row.span.low));
        EXPECT_EQ(limits.high, std::min(row.wanted.high, row.span.high));
        EXPECT_EQ(module.range.isBipolar(), row.isBipolar);
        EXPECT_EQ(module.range.reference.code(), row.referenceCode);
        EXPECT_EQ(module.range.offset.code(), row.offsetCode);
    }
}

// The code depends on which other choice would still make room. With a reference of 2, limits of 4
// to 6 would fit about the offset 5, whose span is 3 to 7. Limits of 8 to 9 fit neither offset, so
// they get another code, until an external source could supply an offset such as 8. The last four
// rows ask for something out of reach: 2 about zero doesn't get to 3 or -3, 10.5 exceeds the
// largest reference, and 1 is not among the offsets.
TEST(OutputRange, settingsThatLeaveNothingOfTheLimitsAreRefusedByWhatCouldHelp)
{
    const struct
    {
        tLimits wanted;
        tSettings settings;
        int32_t code, codeWithExternalSources;
    } cases[] = {{{-8, 0}, {{aoOffsetValue, 5}}, -200870, -200869},
                 {{4, 6}, {{aoReferenceValue, 2}}, -200867, -200867},
                 {{4, 6}, {{dacRangeHigh, 2}, {dacRangeLow, -2}}, -200872, -200872},
                 {{8, 9}, {{aoReferenceValue, 2}}, -200868, -200867},
                 {{-9, -8}, {{dacRangeHigh, 2}}, -200873, -200872},
                 {{8, 9}, {{aoReferenceValue, 2}, {aoOffsetValue, 5}}, -200866, -200866},
                 {{8, 9}, {{dacRangeHigh, 2}, {aoOffsetValue, 5}}, -200871, -200871},
                 {{0, 1}, {{aoReferenceValue, 2}, {dacRangeHigh, 3}}, -200077, -200077},
                 {{0, 1}, {{aoReferenceValue, 2}, {dacRangeLow, -3}}, -200077, -200077},
                 {{0, 1}, {{dacRangeHigh, 10.5}}, -200077, -200077},
                 {{0, 1}, {{aoOffsetValue, 1}}, -200077, -200077}};
    for (const auto& row : cases)
        for (const bool hasExternalSources : {false, true})
        {
            SCOPED_TRACE(&row - cases);
            // A new module for each pass, since settings would otherwise carry over from the row
            // before.
            tRichModule module;
            // This only makes external sources possible; no row selects one, yet some codes
            // change.
            if (hasExternalSources) module.range.reference.external = module.range.offset.external = &externalSource;
            EXPECT_EQ(module.choose(row.wanted, row.settings).code(),
                      hasExternalSources ? row.codeWithExternalSources : row.code);
        }
}

// A terminal may be given in any case, with or without its module, and reads back in full.
// Terminals of another module, unknown ones and ao1, the channel's own output, are refused with a
// message that lists the usable ones.
TEST(ExternalReference, isOneOfTheModulesTerminalsButNotTheChannelsOwnOutput)
{
    const struct
    {
        const char16_t *given, *shown;
        int32_t code;
    } cases[] = {{u"apfi0", u"/mod1/APFI0", 3},
                 {u"/mod1/APFI0", u"/mod1/APFI0", 3},
                 {u"ao0", u"mod1/ao0", 8},
                 {u"mod1/ao0", u"mod1/ao0", 8},
                 {u"ao1", nullptr, 0},
                 {u"mod2/ao0", nullptr, 0},
                 {u"/mod2/APFI0", nullptr, 0},
                 {u"APFI1", nullptr, 0},
                 {u"", nullptr, 0}};
    for (const auto& row : cases)
    {
        SCOPED_TRACE(asciiOf(row.given));
        tRichModule module;
        module.range.reference.external = &externalSource;
        module.set(aoExternalReferenceTerminal, tCaseInsensitiveWString(row.given));
        // A reference of 10.75 is more than the module's own largest of 10 but within the input's
        // 11, so limits of 10.5 can be met only if the external source is really used.
        const tStatus2 outcome = module.choose({-10.5, 10.5}, {{aoReferenceSource, 10167}, {aoReferenceValue, 10.75}});
        if (!row.shown)
        {
            EXPECT_EQ(outcome.code(), statuses::valueOutOfRange);
            EXPECT_TRUE(mentions(outcome, "/mod1/APFI0") && mentions(outcome, "mod1/ao0") &&
                        !mentions(outcome, "mod1/ao1"))
                << descriptionText(outcome);
            continue;
        }
        ASSERT_EQ(outcome.code(), 0) << descriptionText(outcome);
        EXPECT_EQ(module.range.reference.terminal.currentValue, row.shown);
        EXPECT_EQ(module.range.reference.code(), row.code);
        EXPECT_EQ(module.range.dacSpan(module.status).low, -10.75);
    }
}

// The calls build on each other: terminal, source and value stay set from one choose to the next,
// so their order can't be changed.
TEST(ExternalReference, needsAValueThatItsInputTakesAndAModuleThatHasOne)
{
    tRichModule module;
    module.set(aoExternalReferenceTerminal, tCaseInsensitiveWString(u"APFI0"));
    EXPECT_EQ(module.choose({0, 1}, {{aoReferenceSource, 10167}}).code(), statuses::externalSourceNeedsValue);
    // The value is given now, but the module has no external input yet, so 3 is refused although
    // the input would take it.
    EXPECT_EQ(module.choose({0, 1}, {{aoReferenceValue, 3}}).code(), statuses::valueOutOfRange);
    module.range.reference.external = &externalSource;
    // No settings are needed here. The source and the value of 3 are left over from the refused
    // calls and become valid once the input exists.
    EXPECT_EQ(module.choose({0, 1}, {}).code(), 0);
    EXPECT_EQ(module.choose({0, 1}, {{aoReferenceValue, 12}}).code(), statuses::valueOutOfRange);

    // Without an input for a reference, the module's own limits hold.
    tRichModule other;
    other.range.offset.external = &externalSource;
    other.set(aoExternalOffsetTerminal, tCaseInsensitiveWString(u"ao0"));
    EXPECT_EQ(other.choose({2, 4}, {{aoOffsetSource, 10167}, {aoOffsetValue, 3}}).code(), 0);
    EXPECT_EQ(other.range.offset.code(), 8);
    // The external offset of 3 less the smallest reference of 2 is 1; the span up to 5 holds the
    // wanted 2 to 4.
    EXPECT_EQ(other.range.dacSpan(other.status).low, 1);
    // An offset of 3 and a reference of 10 would reach 13, yet 10.5 is refused.
    EXPECT_EQ(other.choose({2, 10.5}, {}).code(), statuses::valueOutOfRange);
}
