// Our task makes new experts for each verification, but a framework may keep its own and have them pass a changed task
// again. Most of these tests draw a kind of task and two sets of settings. The experts that have known the first have
// to make of the second what new ones do. A failure tells its seed and settings.
#include "fixtures/chassisKinds.h"
#include "fixtures/genericDigital.h"
#include "fixtures/tCabledBench.h"
#include "fixtures/taskComparison.h"
#include "fixtures/taskSettings.h"
#include "numberNames.h"

#include <random>

using namespace attributes;
namespace timing = values::sampleTimingType;
namespace mode = values::acquisitionType;
namespace trigger = values::triggerType;
namespace transfer = values::dataTransferActiveTransferMode;
namespace type = values::channelType;

namespace
{

// Of each list one is drawn, or none.
using tAlternatives = std::vector<tSettings>;

// A row is the stock that tDraw draws from: one entry of the modules, the channels and the
// options, and at most one of each list of settings. No list in it may be empty, since oneOf()
// takes the remainder by its size.
struct tKind
{
    const char* name;
    // Sets of modules, without the chassis, which is drawn apart. An empty set leaves the chassis
    // alone. In a set of two, the second module gets a channel too if the channel drawn is on
    // mod1.
    std::vector<std::vector<std::string>> modules;
    // Names on a module have to begin with mod1, because the name for the second module is made by
    // replacing these four characters.
    std::vector<const char16_t*> channels;
    std::vector<nKVEXL200::tChannelOptions> options;
    // What stands in one list excludes each other, and what stands in different lists can meet.
    // The first list is drawn far more often than the others, and settings are applied in the
    // order of the lists, so a later one can overrule an earlier one.
    std::vector<tAlternatives> settings;
    // Completes the chassis.
    void (*prepare)(nSimulation::tDevice&) = nullptr;
};

// The timing type is named explicitly and not left to follow from the rate, so that settings made
// later can replace it by its own attribute.
tSettings clocked(int32_t acquisition)
{
    return {{sampleTimingType, timing::sampleClock, onTiming()},
            {acquisitionType, acquisition, onTiming()},
            {sampleClockRate, 1e3, onTiming()}};
}

tSettings clockedFromOutside(int32_t acquisition)
{
    return clocked(acquisition) + tSettings{{sampleClockSource, u"PFI0"}, {dioChannelFlag, 1u}};
}

// Works for any trigger or clock, as the caller names the two attributes of its filter. With no
// settings to begin with, it gives a filter whose signal nobody has chosen, which is a case of its
// own in the lists below.
tSettings filtered(tSettings settings, uint32_t enable, uint32_t width)
{
    return settings + tSettings{{enable, 1u, onTiming()}, {width, 1e-5, onTiming()}};
}

const tSettings startEdge{{startTriggerType, trigger::digitalEdge}, {startTriggerDigitalSource, u"PFI1"}};
// Built from startEdge when the program starts. Within a file such constants are initialised from
// top to bottom, so this one, ofAllTiming and kinds have to stay below what they use.
const tSettings filteredStart = filtered(startEdge, startTriggerFilterEnable, startTriggerFilterMinimumPulseWidth);
const tSettings startTime{{startTriggerType, trigger::time},
                          {startTriggerTimescale, values::timescale::domainTime},
                          {startTriggerTime, tSSTimeAbsolute{0, 4'000'000'000}}};
const tSettings pulseTime{{syncPulseType, values::syncPulseType::time},
                          {syncPulseTimescale, values::timescale::domainTime},
                          {syncPulseTime, tSSTimeAbsolute{0, 4'000'000'000}}};
const tSettings firstSampleTime{{absoluteStartTimescale, values::timescale::domainTime},
                                {absoluteStartTime, tSSTimeAbsolute{0, 4'000'000'000}}};
const tSettings pauseLevel{{pauseTriggerType, trigger::digitalLevel}, {pauseTriggerDigitalSource, u"PFI1"}};

// The list with the timing types has to remain the first, because tDraw favours the first one. In
// it the finite clock stands twice to be drawn twice as often: 2 of 7 times. The lists after it
// add a source, a timebase, triggers, exports and timestamps, mostly without regard to whether
// they suit the timing that was drawn.
const std::vector<tAlternatives> ofAllTiming{
    {clocked(mode::finite),
     clocked(mode::finite),
     clocked(mode::continuous),
     clocked(mode::hardwareTimedSinglePoint),
     {{sampleTimingType, timing::sampleClock, onTiming()}},
     {{sampleTimingType, timing::onDemand, onTiming()}},
     {{sampleClockRate, 2e3, onTiming()}}},
    {{{sampleClockSource, u"PFI0"}},
     {{sampleClockSource, u"PFI0"}, {sampleClockActiveEdge, values::edge::falling}},
     filtered({{sampleClockSource, u"PFI0"}}, sampleClockFilterEnable, sampleClockFilterMinimumPulseWidth),
     filtered({}, sampleClockFilterEnable, sampleClockFilterMinimumPulseWidth)},
    {{{sampleClockTimebaseSource, u"20MHzTimebase"}},
     {{sampleClockTimebaseSource, u"PFI2"}, {sampleClockTimebaseRate, 1e6}},
     {{sampleClockTimebaseRate, 10e6}},
     {{sampleClockTimebaseRate, 13.1072e6}},
     {{sampleClockTimebaseDivisor, 1000u}}},
    {startEdge, filteredStart, startTime, startEdge + tSettings{{startTriggerDigitalEdge, values::edge::falling}},
     startEdge + tSettings{{startDelay, 1e-3}, {startDelayUnits, values::timeUnits::seconds}}},
    {pauseLevel, filtered(pauseLevel, pauseTriggerFilterEnable, pauseTriggerFilterMinimumPulseWidth)},
    {{{startTriggerExportTerminals, nameList(u"PFI3")}},
     {{sampleClockExportTerminals, nameList(u"PFI3")}},
     {{sampleClockTimebaseExportTerminals, nameList(u"PFI3")}}},
    {{{startTriggerTimestampEnable, 1u}}, {{sampleClockTimestampEnable, 1u}}, {{sampleClockTimestampEnable, 0u}}}};

// Puts the lists of a kind behind the common ones. That keeps the timing types in front, and lets
// a kind overrule them: change detection from a later list replaces a sample clock drawn from the
// first.
std::vector<tAlternatives> withTiming(const std::vector<tAlternatives>& more)
{
    std::vector<tAlternatives> all = ofAllTiming;
    all.insert(all.end(), more.begin(), more.end());
    return all;
}

// Shared by the draws of digital lines and by the test of channels that leave, where the lines
// that detected the changes become outputs.
const tSettings changesOut{{sampleTimingType, timing::changeDetection},
                           {fallingEdgeLines, nameList(u"mod1/port0/line0")},
                           {changeDetectionExportTerminals, nameList(u"PFI4")}};

// A list with a single alternative, so the trigger is either drawn as it is or not at all.
const tAlternatives referenceTriggers{
    {{referenceTriggerType, trigger::digitalEdge}, {referenceTriggerDigitalSource, u"PFI1"}, {pretriggerSamples, 10u}}};

// Adding or moving a row, or an entry in one, changes what the seeds draw, so a seed from an
// earlier failure then stands for another task. Combinations that don't fit are allowed: the test
// passes over a draw whose channels can't be created. The generic lines do without the common
// timing and bring a first list of their own, in which each entry names its clock source or the
// changes it detects.
const tKind kinds[] = {
    {"analog input",
     {{"kMOD-Q142"},
      {"kMOD-Q145"},
      {"kMOD-Q155"},
      {"kMOD-Q164"},
      {"kMOD-Q169"},
      {"kMOD-Q174"},
      {"kMOD-Q227"},
      {"kMOD-Q152"},
      {"kMOD-Q158"},
      {"kMOD-Q179"},
      {"kMOD-Q142", "kMOD-Q155"},
      {"kMOD-Q169", "kMOD-Q145"},
      {"kMOD-Q227", "kMOD-Q142"}},
     {u"mod1/ai0", u"mod1/ai0:1"},
     {{}},
     withTiming({referenceTriggers,
                 {{{startTriggerType, trigger::analogEdge}, {startTriggerAnalogEdgeSource, u"mod1/ai0"}},
                  {{pauseTriggerType, trigger::analogLevel}, {pauseTriggerAnalogLevelSource, u"mod1/ai0"}}},
                 {{{syncPulseExportTerminals, nameList(u"PFI4")}},
                  {{syncPulseSource, u"PFI4"}},
                  {{sampleClockTimebaseExportTerminals, nameList(u"/mod1/port1line3")}},
                  {{addedModuleDelay, 1e-4}},
                  {{addedModuleDelay, 100.0}},
                  firstSampleTime},
                 {{{aiTransferMechanism, transfer::programmedIO}},
                  {{aiUsbRequestSize, 2048u}},
                  {{aiTransferCondition, values::inputDataTransferCondition::cartridgeTimer}}},
                 {{{aiMaximum, 1.0}, {aiMinimum, -1.0}}, {{aiMaximum, 0.02}, {aiMinimum, -0.02}}},
                 {{{autoZeroMode, 0u}},
                  {{aiFilterEnable, 1u}},
                  {{aiCoupling, values::coupling::ac}},
                  {{adcTimingMode, values::adcTimingMode::automatic}},
                  {{digitalFilterEnable, 1u}}}})},
    {"analog output",
     {{"kMOD-Q190"}, {"kMOD-Q188"}, {"kMOD-Q192"}, {"kMOD-Q190", "kMOD-Q190"}, {"kMOD-Q190", "kMOD-Q188"}},
     {u"mod1/ao0", u"mod1/ao0:1"},
     {{}},
     withTiming(
         {{{{regenerationMode, values::regenerationMode::doNotAllow}}, {{aoUseOnlyOnboardMemory, 1u}}},
          {{{aoTransferMechanism, transfer::programmedIO}}, {{outputBufferSize, 1000u}}, {{aoUsbRequestSize, 2048u}}},
          {{{sampleTimingType, timing::onDemand, onTiming()}, {useOutputControllerOnDemand, 1u, onTiming()}}},
          {{{aoMaximum, 0.01}, {aoMinimum, 0.0}}, {{aoReferenceValue, 10.0}}, {{dacRangeHigh, 5.0}}},
          {{{aoIdleOutputBehavior, values::idleOutputBehavior::off}}},
          {{{syncPulseExportTerminals, nameList(u"PFI4")}}, {{syncPulseSource, u"PFI4"}}, pulseTime}})},
    {"digital lines",
     {{"kMOD-Q199"},
      {"kMOD-Q206"},
      {"kMOD-Q201"},
      {"kMOD-Q217"},
      {"kMOD-Q199", "kMOD-Q199"},
      {"kMOD-Q201", "kMOD-Q201"},
      {"kMOD-Q199", "kMOD-Q206"}},
     {u"mod1/port0", u"mod1/port0/line0:3", u"mod1/port0/line0"},
     {{.type = type::digitalInput, .asOneChannel = true}, {.type = type::digitalOutput, .asOneChannel = true}},
     withTiming({referenceTriggers,
                 {{{sampleTimingType, timing::changeDetection}, {risingEdgeLines, nameList(u"mod1/port0/line0")}},
                  changesOut,
                  {{sampleTimingType, timing::changeDetection},
                   {inputBufferSize, 0u},
                   {risingEdgeLines, nameList(u"mod1/port0/line5")}},
                  {{sampleTimingType, timing::changeDetection},
                   {changeDetectionFlag, 0u},
                   {exportedSignal, values::signal::changeDetection},
                   {exportedSignalLine, 2u},
                   {risingEdgeLines, nameList(u"mod1/port0/line4:5")}}},
                 {{{diTransferMechanism, transfer::programmedIO}},
                  {{doTransferMechanism, transfer::programmedIO}},
                  {{inputBufferSize, 0u}},
                  {{inputBufferSize, 3000u}, {inputBlockSize, 1000u}},
                  {{outputBufferSize, 3000u}, {outputBlockSize, 1000u}},
                  {{inputWaitMode, values::waitMode::waitMode1}, {outputWaitMode, values::waitMode::waitMode1}},
                  {{diUsbRequestSize, 2048u}, {doUsbRequestSize, 2048u}},
                  {{overwriteMode, values::overwriteMode::overwrite}}},
                 {{{regenerationMode, values::regenerationMode::doNotAllow}}, {{doUseOnlyOnboardMemory, 1u}}},
                 {{{requestedTimingEngine, 3u, onTiming()}}, {{sampleClockRate, 4e6, onTiming()}}},
                 {{{diFilterEnable, 1u}, {diFilterMinimumPulseWidth, 1e-5}},
                  {{tristate, 1u}},
                  {{dioChannelFlag, 1u}},
                  {{doLinePeriod, 0.05}, {doModuleValueEnable, 1u}, {doModuleValue, 1e-3}}}})},
    {"generic digital lines",
     {{}},
     {u"rack1/_port0", u"rack1/_port0/line0:3", u"rack1/_slot2/port0"},
     {{.type = type::digitalInput, .asOneChannel = true}, {.type = type::digitalOutput, .asOneChannel = true}},
     {{clockedFromOutside(mode::finite),
       clockedFromOutside(mode::continuous),
       {{sampleTimingType, timing::changeDetection},
        {dioChannelFlag, 1u},
        {risingEdgeLines, nameList(u"rack1/_port0/line1")}},
       {{sampleTimingType, timing::changeDetection},
        {dioChannelFlag, 1u},
        {fallingEdgeLines, nameList(u"rack1/_port0/line8:9")}},
       {{sampleTimingType, timing::changeDetection},
        {dioChannelFlag, 1u},
        {inputBufferSize, 0u},
        {risingEdgeLines, nameList(u"rack1/_port0/line1")}}},
      {{{sampleClockExportTerminals, nameList(u"PFI3")}}, {{changeDetectionExportTerminals, nameList(u"PFI4")}}},
      {{{inputBufferSize, 3000u}, {inputBlockSize, 1000u}},
       {{outputBufferSize, 2000u}, {outputBlockSize, 1000u}},
       {{inputWaitMode, values::waitMode::waitMode1}, {outputWaitMode, values::waitMode::waitMode1}}},
      {{{diTransferMechanism, transfer::programmedIO}}, {{overwriteMode, values::overwriteMode::overwrite}}},
      {{{regenerationMode, values::regenerationMode::doNotAllow}}, {{doUseOnlyOnboardMemory, 1u}}},
      {{{tristate, 1u}}}},
     useCorrelatedDigitalExpert},
    {"counters of a module",
     {{"kMOD-Q197"}, {"kMOD-Q195"}, {"kMOD-Q197", "kMOD-Q195"}},
     {u"mod1/ctr0", u"mod1/ctr0:1"},
     {{type::counterInput, values::usageTypeCI::countEdges}, {type::counterInput, values::usageTypeCI::frequency}},
     withTiming({referenceTriggers,
                 {{{armStartTriggerType, trigger::digitalEdge}, {armStartTriggerDigitalSource, u"PFI1"}},
                  filtered({{armStartTriggerType, trigger::digitalEdge}, {armStartTriggerDigitalSource, u"PFI1"}},
                           armStartTriggerFilterEnable, armStartTriggerFilterMinimumPulseWidth),
                  {{armStartTriggerDigitalSource, u"mod1/PFI3"}, {armStartTriggerDigitalEdge, values::edge::falling}},
                  filtered({{armStartTriggerDigitalSource, u"mod1/PFI3"}}, armStartTriggerFilterEnable,
                           armStartTriggerFilterMinimumPulseWidth),
                  {{armStartTriggerType, trigger::time},
                   {armStartTriggerTimescale, values::timescale::domainTime},
                   {armStartTriggerTime, tSSTimeAbsolute{0, 4'000'000'000}}}},
                 {{{ciUsageType, values::usageTypeCI::period}},
                  {{ciUsageType, values::usageTypeCI::pulseWidth}},
                  {{ciUsageType, values::usageTypeCI::angularPosition}},
                  {{ciUsageType, values::usageTypeCI::dutyCycle}}},
                 {{{countInputTerminal, u"PFI2"}}, {{counterFilterEnable, 1u}}},
                 {{{ciTransferMechanism, transfer::programmedIO}}, {{ciUsbRequestSize, 2048u}}}})},
    {"counters of the timing chip",
     {{}, {"kMOD-Q200"}},
     {u"rack1/_ctr0", u"rack1/_ctr0:1", u"mod1/ctr1"},
     {{type::counterInput, values::usageTypeCI::countEdges},
      {type::counterInput, values::usageTypeCI::frequency},
      {type::counterOutput, values::counterOutputUsageType::pulseFrequency}},
     withTiming({{{{sampleTimingType, timing::implicit}}},
                 {{{armStartTriggerType, trigger::digitalEdge}, {armStartTriggerDigitalSource, u"PFI1"}},
                  {{armStartTriggerType, trigger::time},
                   {armStartTriggerTimescale, values::timescale::domainTime},
                   {armStartTriggerTime, tSSTimeAbsolute{0, 4'000'000'000}}}},
                 {{{ciUsageType, values::usageTypeCI::period}},
                  {{ciUsageType, values::usageTypeCI::pulseWidth}},
                  {{ciUsageType, values::usageTypeCI::angularPosition}}},
                 {{{countInputFilterEnable, 1u}, {countInputFilterMinimumPulseWidth, 1e-5}},
                  {{countInputTerminal, u"PFI2"}},
                  {{countDirection, values::countDirection::byDirectionInput}},
                  {{frequencyMethod, values::frequencyMethod::countsInGate}}}})}};

// One is drawn for each seed, and a second one for some tasks with two modules. The tests of
// leaving and of added channels go through all of them instead.
const char* const chassis[] = {usb, twoSegments, network, "kMOD-Q140", controller};

// Gives a line for each setting, with its name, the index of the type that its value holds, and
// the value as a number. A value that can't be converted only spoils a status of its own, which is
// dropped, so the text can be made for all settings.
std::string textOf(const tSettings& settings)
{
    std::string text;
    for (const tSetting& setting : settings)
        text += "\n        " + std::string(nameOf("attributes", setting.id)) + " " +
                std::to_string(setting.value.content().index()) + " " +
                std::to_string(withDroppedStatus([&](tStatus2& own) { return setting.value.convertTo<double>(own); }));
    return text;
}

// Everything comes from one generator in a fixed order: the kind, the chassis, the modules, the
// channel, the options, perhaps a second module, and then the settings with each call of
// settings(). A draw added in between shifts all that follow it for the same seed.
class tDraw
{
    // The numbers of std::mt19937 are laid down by the standard, while those of the standard
    // distributions are not. Taking the remainder therefore lets a seed mean the same with each
    // library. The list must have an entry, and must outlive the answer, which is a reference into
    // it.
    template <class List> const auto& oneOf(const List& list) { return std::data(list)[_random() % std::size(list)]; }

public:
    // The chassis comes first in products, and the modules follow.
    explicit tDraw(uint32_t seed) : _random(seed), kind(oneOf(kinds)), products{oneOf(chassis)}
    {
        const std::vector<std::string>& modules = oneOf(kind.modules);
        products.insert(products.end(), modules.begin(), modules.end());
        channels = {oneOf(kind.channels)};
        options = oneOf(kind.options);
        // Channels of the chassis itself, such as rack1/_ctr0, never get a partner. Sets of two
        // modules always do, and a single module gets a twin in one of three draws. The generator
        // is only asked in the last case.
        if (channels.front().starts_with(u"mod") &&
            (modules.size() == 2 || (modules.size() == 1 && _random() % 3 == 0)))
            addSecondModule();
    }

    // Takes an entry of the first list in 4 of 5 cases and one of each other list in 1 of 5. For
    // analog output, with 13 lists, that makes 0.8 + 12 * 0.2 = 3.2 entries on average, few enough
    // for many tasks to pass a verification. A second call goes on with the same generator and so
    // draws anew.
    tSettings settings()
    {
        tSettings drawn;
        for (const tAlternatives& alternatives : kind.settings)
            if (_random() % 5 < (&alternatives == &kind.settings.front() ? 4u : 1u))
                drawn = drawn + oneOf(alternatives);
        return drawn;
    }

private:
    // On another chassis, or on the same one, whose last slots are on the other half of a backplane that has two.
    void addSecondModule()
    {
        // A copy, since a reference into products wouldn't survive the changes below.
        const std::string second = products.back();
        products.resize(products[0] == twoSegments ? 8 : 2);
        // With a chassis in between, the second module stands in that one. From {chassis, A, B} on
        // a chassis with one segment comes {chassis, A, B} again or {chassis, A, chassis, B}, and
        // from {chassis, A} comes {chassis, A, A} or {chassis, A, chassis, A}.
        if (_random() % 2 == 0) products.push_back(oneOf(chassis));
        products.push_back(second);
        // mod1/ao0:1 becomes mod2/ao0:1, so both modules take part with the same channels.
        channels.push_back(std::u16string(channels.front()).replace(0, 4, u"mod2"));
    }

    // Has to be declared before the members below. Members are initialised in the order of their
    // declaration, and kind and products already draw from it.
    std::mt19937 _random;

public:
    // Refers to a row of the table above, which lasts as long as the program.
    const tKind& kind;
    std::vector<std::string> products;
    // One of each module: the lines of a digital channel all belong to one.
    std::vector<std::u16string> channels;
    // The same for the channels of both modules.
    nKVEXL200::tChannelOptions options;
};

// Answers the refusals, which have to be the same for all experts.
std::string apply(tTestTask& task, const tSettings& settings)
{
    std::string refusals;
    for (const tSetting& setting : settings)
        if (const int32_t code = task.set(setting.scope, setting.id, setting.value).takeCode())
            refusals += std::string(nameOf("attributes", setting.id)) + " " + std::to_string(code) + " ";
    return refusals;
}

// Goes backwards, from the last setting to the first, and does nothing for an empty list. The
// codes are dropped, because a setting that was refused before may not be one that can be reset.
void takeBack(tTestTask& task, const tSettings& settings)
{
    // The index is compared before it is lowered, so the loop ends after 0 although size_t can't
    // go below it.
    for (size_t i = settings.size(); i-- > 0;)
    {
        task.task.resetAttribute(settings[i].scope, settings[i].id, task.status);
        task.takeCode();
    }
}

// Holds nothing itself. The parameter is the number of a block of seeds.
class KeptExperts : public testing::TestWithParam<uint32_t>
{};

// Two tasks get the same channels. The kept one passes with the first settings, loses or keeps
// them, and then passes with the second, while the fresh one is verified just once. They must
// agree on the refusals of single settings, on the code of the verification and, if it went well,
// on what they hand over.
TEST_P(KeptExperts, makeOfSettingsWhatNewOnesDo)
{
    constexpr uint32_t draws = 40;
    // Each parameter covers 40 seeds, so 3 stands for 120 to 159. The seeds of different
    // parameters never overlap.
    for (uint32_t seed = GetParam() * draws; seed < (GetParam() + 1) * draws; ++seed)
    {
        tDraw draw(seed);
        tCabledBench bench(draw.products);
        // Before any task is made, because the channels of such a kind need what this adds to the
        // chassis.
        if (draw.kind.prepare) draw.kind.prepare(bench.device("rack1"));
        const tSettings first = draw.settings(), second = draw.settings();
        SCOPED_TRACE(std::string(draw.kind.name) + ", seed " + std::to_string(seed) + " " +
                     testing::PrintToString(draw.products) + "\n    first" + textOf(first) + "\n    second" +
                     textOf(second));

        tTestTask kept, fresh;
        // The one intended difference between the two tasks. It is set before the first
        // verification, so the experts made there are those that stay.
        kept.task.keepsExperts = true;
        for (tTestTask* task : {&kept, &fresh})
            for (const std::u16string& channel : draw.channels) task->add(channel, draw.options);
        // Taken from both tasks before the first settings come. A draw whose channels can't be
        // created, such as mod1/ctr1 without a module, says nothing about experts and is left out.
        const int32_t refusal = kept.takeCode();
        if (fresh.takeCode() != 0 || refusal != 0) continue;
        // Its refusals don't matter, and neither does a failure of the verification after it.
        // Experts that have seen a task fail have to be as good as others afterwards.
        apply(kept, first);
        const int32_t verdict = kept.verify().takeCode();
        const std::vector<std::string> records = recordsOf(kept.task);
        // Nothing has changed since the last verification, so the same code has to come out. The
        // records are compared only if that code is no error. A warning, which is positive,
        // doesn't prevent it.
        EXPECT_EQ(kept.verify().takeCode(), verdict) << "passed again without a change";
        EXPECT_TRUE(verdict < 0 || recordsOf(kept.task) == records) << "passed again without a change";

        // In one of three seeds the second settings come on top of the first instead of in their
        // place.
        const bool firstStands = seed % 3 == 0;
        takeBack(kept, firstStands ? tSettings() : first);
        // The channels got their usage from the options, but the first settings may have changed
        // it, and taking them back resets it. Without this line the tasks would differ in their
        // settings and not just in their experts.
        if (draw.options.type == type::counterInput) kept.set(onChannels(), ciUsageType, draw.options.usage);
        // The kept task has these already, but gets them again, because the line above may have
        // overruled the usage type among them. After this both tasks have had the same last words.
        if (firstStands)
            for (tTestTask* task : {&kept, &fresh}) apply(*task, first);
        // The fresh task is the measure, and the kept one has to refuse the same settings with the
        // same codes.
        const std::string refusals = apply(fresh, second);
        EXPECT_EQ(apply(kept, second), refusals);
        const tStatus2 ofKept = kept.verify().takeStatus(), ofFresh = fresh.verify().takeStatus();
        EXPECT_EQ(ofKept.code(), ofFresh.code()) << descriptionText(ofKept) << " / " << descriptionText(ofFresh);
        // After an error there may be nothing to hand over, so then only the codes above are
        // compared.
        EXPECT_EQ(ofKept.isError() || ofFresh.isError() ? "" : differenceOfHandover(kept.task, fresh.task), "");
    }
}

// The end isn't included: the parameters 0 to 7 with 40 seeds each make the seeds 0 to 319. As
// separate tests they can be run one by one or side by side.
INSTANTIATE_TEST_SUITE_P(Draws, KeptExperts, testing::Range(0u, 8u));

// The second settings overrule the first, and what they don't name is taken back.
TEST(KeptExperts, forgetWhatIsNoLongerWanted)
{
    const tSettings continuous = clocked(mode::continuous), onDemand{{sampleTimingType, timing::onDemand, onTiming()}};
    // The first settings of some cases are meant to be refused, like these two on the chassis they
    // are used with. The refusal must not outlast its cause.
    const tSettings tooLong{{addedModuleDelay, 100.0}}, veryFast{{sampleClockRate, 2e5, onTiming()}};
    const tSettings onPFI{{sampleClockTimebaseExportTerminals, nameList(u"PFI3")}};
    const tSettings onPort{{sampleClockTimebaseExportTerminals, nameList(u"/mod1/port1line3")}};
    // Names the export but asks for no terminal. That is another way to end it than taking the
    // attribute back, and each has its case below.
    const tSettings onNone{{sampleClockTimebaseExportTerminals, tVector<tCaseInsensitiveWString>()}};
    // Set on one of two channels, so taking it back must also be seen by what the channels have in
    // common.
    const tSettings ofFirstChannel{{aiUsbRequestSize, 2048u, onChannels(u"mod1/ai0")}};
    // As a number of periods, the delay depends on the sample clock's rate. The settings below
    // name the same unit but no delay, and give a divisor without the rate of the timebase. So the
    // delay is taken back while the unit stays, and nothing may be left of a time worked out from
    // the earlier rate.
    const tSettings fivePeriodsLate{{startDelay, 5.0},
                                    {startDelayUnits, values::digitalWidthUnits::sampleClockPeriods}};
    const tSettings ofUnknownRate{{sampleTimingType, timing::sampleClock, onTiming()},
                                  {startDelayUnits, values::digitalWidthUnits::sampleClockPeriods},
                                  {sampleClockTimebaseSource, u"PFI2"},
                                  {sampleClockTimebaseDivisor, 1000u}};
    constexpr nKVEXL200::tChannelOptions lines{.type = type::digitalInput}, counters{.type = type::counterInput};
    const struct
    {
        std::vector<std::string> products;
        const char16_t* channels;
        nKVEXL200::tChannelOptions options;
        tSettings first, second;
        // The code that verifying the first settings must end with. Where it isn't 0, the case
        // shows that experts recover from a task they have refused.
        int32_t refusalOfFirst = 0;
    } cases[] = {
        // These chassis keep time: they stamp the first sample of a clocked task, and watch that they stay in step.
        {{"kMOD-Q140", "kMOD-Q142"}, u"mod1/ai0", {}, onDemand, continuous},
        {{"kMOD-Q140", "kMOD-Q197"}, u"mod1/ctr0", counters, onDemand, continuous},
        {{"kMOD-Q140", "kMOD-Q199"}, u"mod1/port0", lines, onDemand, continuous},
        {{"kMOD-Q140"}, u"rack1/_ctr0", counters, onDemand, continuous + tSettings{{sampleClockSource, u"PFI0"}}},
        {{"kMOD-Q140", "kMOD-Q142"}, u"mod1/ai0", {}, continuous, onDemand},
        {{"kMOD-Q140", "kMOD-Q142"}, u"mod1/ai0", {}, continuous + firstSampleTime, continuous},
        // These modules are delta-sigma ones, so they also have a sync pulse.
        {{"kMOD-Q140", "kMOD-Q227"}, u"mod1/ai0", {}, continuous + firstSampleTime, continuous},
        {{"kMOD-Q123", "kMOD-Q169"},
         u"mod1/ai0",
         {},
         continuous + tooLong,
         continuous,
         statuses::delayTooLongForChassis},
        {{"kMOD-Q123", "kMOD-Q169"}, u"mod1/ai0", {}, continuous + onPFI, continuous, statuses::attributeNotSupported},
        {{"kMOD-Q123", "kMOD-Q152"},
         u"mod1/ai0",
         {},
         continuous + veryFast,
         continuous,
         statuses::rateAboveSingleConvertRate},
        {{"kFPX-Q108", "kMOD-Q169"}, u"mod1/ai0", {}, continuous + onPort, continuous},
        {{"kFPX-Q108", "kMOD-Q169"}, u"mod1/ai0", {}, continuous + onPort, continuous + onNone},
        {{"kMOD-Q123", "kMOD-Q142"}, u"mod1/ai0:1", {}, continuous + ofFirstChannel, continuous},
        {{"kMOD-Q123", "kMOD-Q142"}, u"mod1/ai0", {}, continuous + fivePeriodsLate, ofUnknownRate},
        {{"kMOD-Q123", "kMOD-Q164"}, u"mod1/ai0", {}, onDemand, onDemand + tSettings{{aiChannelOffset, 1e-5}}},
        // A delta-sigma output divides a timebase of its own, unless the user asks for another.
        {{"kMOD-Q123", "kMOD-Q188"},
         u"mod1/ao0",
         {},
         continuous,
         continuous + tSettings{{sampleClockTimebaseRate, 10e6}}},
        // The slower of two timebases gives the higher rate here.
        {{"kFPX-Q108", "kMOD-Q188", "kMOD-Q190"},
         u"mod1/ao0, mod2/ao0",
         {},
         continuous + tSettings{{sampleClockTimebaseRate, 10e6}},
         continuous + tSettings{{sampleClockTimebaseRate, 13.1072e6}}},
        // The mechanism of the transfer follows from the buffer.
        {{"kMOD-Q123", "kMOD-Q190"},
         u"mod1/ao0",
         {},
         continuous + tSettings{{outputBufferSize, 5000u}},
         continuous + tSettings{{outputBufferSize, 0u}}},
        // These chassis go by cables only while a terminal starts them, and then their outputs are off when idle.
        {{"kMOD-Q140", "kMOD-Q188", "kMOD-Q140", "kMOD-Q188"},
         u"mod1/ao0, mod2/ao0",
         {},
         continuous + startEdge,
         continuous},
        // Only the timer of the module can take several records.
        {{"kMOD-Q136", "kMOD-Q227"},
         u"mod1/ai0",
         {},
         clocked(mode::finite) + startEdge + tSettings{{startTriggerRecordCount, 3u}},
         clocked(mode::finite) + startEdge}};
    for (const auto& one : cases)
    {
        // The cases have no names, so the trace tells their index, counted from 0.
        SCOPED_TRACE("case " + std::to_string(&one - cases));
        tCabledBench bench(one.products);
        tTestTask kept(one.channels, one.options), fresh(one.channels, one.options);
        kept.task.keepsExperts = true;
        // Taking the code also clears it, so a refusal that was expected here isn't mistaken for
        // one of the second settings.
        EXPECT_EQ(setAll(kept, one.first).verify().takeCode(), one.refusalOfFirst);
        // What the second settings name stays in place until they overrule it, so the experts see
        // a change and not a reset in between. From continuous to onDemand, the timing type is
        // overruled, and just the acquisition type and the rate are taken back. Settings are
        // matched by their attribute alone, whatever their scope.
        tSettings unnamed = one.first;
        std::erase_if(unnamed, [&](const tSetting& setting) {
            return std::ranges::count(one.second, setting.id, &tSetting::id) != 0;
        });
        takeBack(kept, unnamed);
        for (tTestTask* task : {&kept, &fresh}) setAll(*task, one.second).verify();
        // The new experts decide what is right, even if that is a refusal. There is then no
        // handover to compare.
        const int32_t verdict = fresh.takeCode();
        EXPECT_EQ(kept.takeCode(), verdict);
        if (verdict != 0) continue;
        EXPECT_EQ(differenceOfHandover(kept.task, fresh.task), "");
        // The counters of a timing chip have no buffer.
        if (!fresh.attribute(onDevice(), inputBufferSize)) continue;
        // These are asked for through the attributes as well, since they are answers of the task
        // to its user.
        for (const uint32_t id : {inputBufferSize, overwriteMode, inputWaitMode})
            EXPECT_EQ(kept.peek<uint64_t>(onDevice(), id), fresh.peek<uint64_t>(onDevice(), id));
    }
}

// The kept task is verified with a channel that is then removed, and has to end like a task that
// never had it. This covers modules that drop out, and lines of one module that change their
// direction. What the other module or direction needed, such as a pulse, a timebase or a slower
// pace, must not linger.
TEST(KeptExperts, handNothingOverForChannelsThatLeft)
{
    constexpr nKVEXL200::tChannelOptions inputs{.type = type::digitalInput}, outputs{.type = type::digitalOutput},
        counters{.type = type::counterInput};
    // All modules can do this rate exactly. One that had to be raised for a module that left would stay so.
    const tSettings clock{{sampleTimingType, timing::sampleClock}, {sampleClockRate, 1600.0}};
    const tSettings fastClock{{sampleTimingType, timing::sampleClock}, {sampleClockRate, 20e3}};
    const tSettings onDemand{{sampleTimingType, timing::onDemand}};
    const struct
    {
        std::vector<std::string> modules;
        // A channel of the first module.
        const char16_t* leaving;
        nKVEXL200::tChannelOptions before;
        const char16_t* staying;
        nKVEXL200::tChannelOptions after;
        tSettings timing;
        // What is set while the leaving channel is there.
        tSettings settings{};
    } cases[] = {{{"kMOD-Q199", "kMOD-Q199"}, u"port0", outputs, u"mod2/port0", outputs, clock},
                 {{"kMOD-Q201", "kMOD-Q201"}, u"port0", outputs, u"mod2/port0", outputs, clock},
                 {{"kMOD-Q199", "kMOD-Q199"}, u"port0", inputs, u"mod2/port0", inputs, clock},
                 {{"kMOD-Q199", "kMOD-Q199"}, u"port0", outputs, u"mod2/port0", outputs, onDemand},
                 {{"kMOD-Q199"}, u"port0", inputs, u"mod1/port0", outputs, clock},
                 {{"kMOD-Q199"}, u"port0", inputs, u"mod1/port0", outputs, clock, filteredStart},
                 {{"kMOD-Q199"}, u"port0", inputs, u"mod1/port0", outputs, clock, startTime},
                 {{"kMOD-Q199"}, u"port0", inputs, u"mod1/port0", outputs, onDemand, changesOut},
                 {{"kMOD-Q201"}, u"port0", outputs, u"mod1/port0", inputs, clock},
                 {{"kMOD-Q142", "kMOD-Q142"}, u"ai0", {}, u"mod2/ai0", {}, clock},
                 {{"kMOD-Q142", "kMOD-Q155"}, u"ai0", {}, u"mod2/ai0", {}, onDemand},
                 // These are delta-sigma modules, the last with a reference clock: kMOD-Q169, kMOD-Q188, kMOD-Q227.
                 {{"kMOD-Q142", "kMOD-Q169"}, u"ai0", {}, u"mod2/ai0", {}, clock},
                 {{"kMOD-Q169", "kMOD-Q142"}, u"ai0", {}, u"mod2/ai0", {}, clock},
                 {{"kMOD-Q169", "kMOD-Q142"}, u"ai0", {}, u"mod2/ai0", {}, clock, pulseTime},
                 {{"kMOD-Q169", "kMOD-Q169"}, u"ai0", {}, u"mod2/ai0", {}, clock},
                 {{"kMOD-Q227", "kMOD-Q155"}, u"ai0", {}, u"mod2/ai0", {}, clock},
                 // A slow module keeps its own pace only beside a faster one, and a kMOD-Q227 waits for slower filters.
                 {{"kMOD-Q142", "kMOD-Q164"}, u"ai0", {}, u"mod2/ai0", {}, fastClock, {{sampleClockRate, 1e3}}},
                 {{"kMOD-Q179", "kMOD-Q227"}, u"ai0", {}, u"mod2/ai0", {}, clock, {{sampleClockRate, 50e3}}},
                 {{"kMOD-Q190", "kMOD-Q190"}, u"ao0", {}, u"mod2/ao0", {}, onDemand},
                 {{"kMOD-Q190", "kMOD-Q188"}, u"ao0", {}, u"mod2/ao0", {}, clock},
                 {{"kMOD-Q188", "kMOD-Q190"}, u"ao0", {}, u"mod2/ao0", {}, clock},
                 {{"kMOD-Q188", "kMOD-Q190"}, u"ao0", {}, u"mod2/ao0", {}, clock, pulseTime},
                 {{"kMOD-Q188", "kMOD-Q188"}, u"ao0", {}, u"mod2/ao0", {}, clock},
                 {{"kMOD-Q197", "kMOD-Q197"}, u"ctr0", counters, u"mod2/ctr0", counters, clock},
                 {{"kMOD-Q197", "kMOD-Q195"}, u"ctr0", counters, u"mod2/ctr0", counters, onDemand}};
    for (const char* product : chassis)
        for (const auto& one : cases)
        {
            SCOPED_TRACE(std::string(product) + ", case " + std::to_string(&one - cases));
            // In these cases both channels are the same port, once as input and once as output.
            // The new one can therefore come only after the old one has left. In the others both
            // are there for the first verification.
            const bool turns = one.before.type != one.after.type;
            std::vector<std::string> products = one.modules;
            products.insert(products.begin(), product);
            tTestBench bench(products);
            // The module that leaves was the first to join.
            tTestTask fresh(one.staying, one.after), kept;
            kept.task.keepsExperts = true;
            // Created directly on the task and not with add(), so that it has a name and an owner
            // by which it can be removed again.
            kept.task.createChannel({u"leaving", u"mod1", {one.leaving}}, u"owner", kept.status);
            // Analog cases leave the type at 0, and then there is nothing to set.
            if (one.before.type != 0) kept.set(onChannels(u"leaving"), channelType, one.before.type);
            if (!turns) kept.add(one.staying, one.after);
            setAll(kept, one.timing);
            apply(kept, one.settings);
            // The result isn't checked, because only what the experts remember from it matters.
            kept.verify();
            kept.task.removeChannel(u"leaving", u"owner", kept.status);
            if (turns) kept.add(one.staying, one.after);
            // Set again for the kept task too. The settings of a case may have changed the rate,
            // as from 20 kHz to 1 kHz, and where the direction turns, the earlier timing was set
            // when the new channel didn't exist.
            for (tTestTask* task : {&kept, &fresh}) setAll(*task, one.timing).verify();
            EXPECT_EQ(differenceOfHandover(kept.task, fresh.task), "");
        }
}

// The lines of a clocked output stand elsewhere in the chassis than those of one on demand.
TEST(KeptExperts, knowWhichLinesATaskHasWhenMoreChannelsCome)
{
    constexpr nKVEXL200::tChannelOptions outputs{.type = type::digitalOutput, .asOneChannel = true};
    for (const char* product : chassis)
    {
        SCOPED_TRACE(product);
        tTestBench bench{product, "kMOD-Q199", "kMOD-Q199"};
        tTestTask kept(u"mod1/port0/line0:3", outputs), fresh(u"mod1/port0/line0:3", outputs);
        kept.task.keepsExperts = true;
        kept.clock(1000, 100).verify();
        EXPECT_EQ(kept.add(u"mod1/port0/line3", outputs).takeCode(), statuses::lineCreationRefused);
        // The second verification meets experts that know only the first module.
        kept.add(u"mod2/port0", outputs).verify();
        fresh.add(u"mod2/port0", outputs).clock(1000, 100).verify();
        EXPECT_EQ(differenceOfHandover(kept.task, fresh.task), "");
    }
}

}
