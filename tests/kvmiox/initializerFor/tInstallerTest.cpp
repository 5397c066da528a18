/*
 * Installs the lines of constexpr sheets into attribute providers and checks the values, states,
 * ranges and status that result. The shared sheet has a line for each attribute of the provider,
 * matched by id, and its installer is constexpr, so the tests can share it without passing
 * anything on. They fix the order within a line: the default first, which an observer may refuse,
 * then the flyweight, and last the range. They also fix the order between lines: an error ends the
 * run there and leaves the earlier lines installed.
 */
#include "kvmiox/initializerFor/tInstaller.h"

#include "fixtures/installedSettings.h"
#include "fixtures/refusedAllocations.h"
#include "kvmiox/initializerFor/notation.h"

using namespace nKVEXL200;
using namespace nKVMEX100;
using namespace nKVMEX100::sheets;

namespace
{

// With 36 characters the text needs memory of its own, so that copying it takes part in the
// refused allocations below.
constexpr char16_t longText[] = u"longer than a string holds by itself";

// Ids 1 to 7 match the attributes of tExpert in number and type. The last default, 1000, is
// neither 2047 nor 63: a default is installed without being tested against the range of its line,
// which binds the values set later.
constexpr tLines oneOfEachType{
    f64(1, 2.5, between(1, 4)),
    observedI32(2, -7, oneOf(5, -7)),
    u32(3, 9),
    text(4, longText, onlyDefault),
    textList(5),
    zeroTime(6),
    u64(7, 1000, oneOf(2047, 63)),
};
constexpr tInstaller installer{sheet<oneOfEachType>};

// Serves seven attributes and can be told to lack one or to fail at one. It keeps the ids it was
// asked for in order, which shows where an installer stopped.
struct tExpert : iAttributeProvider
{
    using iAttributeProvider::getAttributePtr;
    // The id serves as an index without a check, so it must lie between 1 and 7.
    iAttribute* getAttributePtr(uint32_t id, tStatus2& status) override
    {
        // Noted before the failure is reported, so that the failing id is in the list too.
        asked.push_back(id);
        // The attribute is still returned after this report, so the caller has to look at the
        // status and not just at the pointer.
        if (id == failsAt) report(status, statuses::internalFault);
        iAttribute* all[] = {&rate, &mode, &count, &name, &names, &time, &size};
        return id == lacks ? nullptr : all[id - 1];
    }

    tAttribute<double> rate{1};
    tAttributeObservable<int32_t> mode{2};
    tAttribute<uint32_t> count{3};
    tAttribute<tCaseInsensitiveWString> name{4};
    tAttribute<tVector<tCaseInsensitiveWString>> names{5};
    tAttribute<tSSTimeAbsolute> time{6};
    tAttribute<uint64_t> size{7};

    // Zero matches no id, since they begin at 1, and so switches the lack and the failure off.
    uint32_t lacks = 0;
    uint32_t failsAt = 0;
    std::vector<uint32_t> asked;
};

// Notes the values that an int32_t attribute announces. An error in answer goes back through the
// status, which is how an observer refuses a change.
struct tObserver : iAttributeObserver
{
    void attributeChanged(const iAttribute&, iAttribute& now, tStatus2& status) override
    {
        const auto& mode = *castTo<tAttribute<int32_t>>(&now);
        heard.push_back(mode.currentValue);
        // Read during the call, because afterwards the attribute has its range and no longer shows
        // which came first.
        hadRange = mode.range != nullptr;
        report(status, answer);
    }

    int32_t answer = 0;
    std::vector<int32_t> heard;
    bool hadRange = false;
};

// An installed default stands in all three values and takes the verified mark away, so a single
// leftover of an earlier setting makes this fail.
template <class T> void expectDefault(const tAttribute<T>& attribute, const T& value)
{
    SCOPED_TRACE(attribute.getID());
    EXPECT_TRUE(attribute.defaultValue == value && attribute.userDesiredValue == value &&
                attribute.currentValue == value);
    EXPECT_EQ(attribute.state, attributeState::installedDefault);
    EXPECT_FALSE(attribute.verified);
}

}

TEST(Installer, replacesWhatTheUserSetWithTheDefault)
{
    tExpert expert;
    tStatus2 status;
    // The values and the mark set here differ from what a default leaves behind, so the checks
    // below see them being reset.
    expert.rate.set(attributeState::setByUser, 99, status);
    expert.rate.verified = true;
    expert.time.set(attributeState::setByUser, {1, 2}, status);

    installer(expert, status);

    EXPECT_EQ(status.code(), 0);
    expectDefault(expert.rate, 2.5);
    expectDefault(expert.mode, -7);
    expectDefault(expert.count, 9u);
    expectDefault(expert.name, tCaseInsensitiveWString(longText));
    // The default of a text list is a list with one empty text, not a list without entries.
    expectDefault(expert.names, tVector<tCaseInsensitiveWString>{u""});
    expectDefault(expert.time, tSSTimeAbsolute());
    expectDefault(expert.size, uint64_t{1000}); // outside its own range
}

TEST(Installer, attachesRangesThatBindLaterValuesAndLeavesOtherRangesAlone)
{
    tExpert expert;
    tStatus2 status;
    static constexpr tContinuousRangeFlyweight<uint32_t> earlier{0, 10};
    expert.count.flyweight = &earlier;
    expert.count.range = tRangeFactory::getRangeInstancePtr(earlier, status);

    installer(expert, status);

    // Each attempt gets a status of its own, so that a refusal does not spoil the next attempt.
    const auto takes = [](auto& attribute, const auto& value) {
        return withDroppedStatus([&](tStatus2& own) { return attribute.set(attributeState::setByUser, value, own); });
    };
    // The upper end belongs to the range: 4.0 is taken and 4.5 refused.
    EXPECT_TRUE(takes(expert.rate, 4.0));
    EXPECT_FALSE(takes(expert.rate, 4.5));
    EXPECT_TRUE(takes(expert.size, 63u));
    EXPECT_FALSE(takes(expert.size, 64u));
    EXPECT_FALSE(takes(expert.mode, 6));
    // With onlyDefault the default itself is the one value that the range allows.
    EXPECT_FALSE(takes(expert.name, u"another"));
    EXPECT_FALSE(takes(expert.count, 11u));
}

TEST(Installer, goesOnPastAWarningAndAMissingAttribute)
{
    tExpert expert;
    expert.lacks = 3;
    tStatus2 status;
    // A positive code is a warning: it neither stops the installer nor gets replaced.
    report(status, 200036);

    installer(expert, status);

    EXPECT_EQ(status.code(), 200036);
    // A null pointer for id 3 is skipped without an error, and the lines after it still run.
    EXPECT_EQ(expert.count.state, attributeState::untouched);
    expectDefault(expert.size, uint64_t{1000});
}

TEST(Installer, stopsAtTheFirstErrorAndTakesNothingBack)
{
    tExpert expert;
    expert.failsAt = 3;
    tStatus2 status;

    installer(expert, status);
    // The second run finds the error in the status and asks for nothing, so the list below does
    // not grow.
    installer(expert, status);

    EXPECT_EQ(status.code(), statuses::internalFault);
    EXPECT_EQ(expert.asked, (std::vector<uint32_t>{1, 2, 3}));
    expectDefault(expert.mode, -7);
    EXPECT_EQ(expert.count.state, attributeState::untouched);
}

TEST(Installer, leavesDefaultAndFlyweightWhenTheRangeIsRefused)
{
    tExpert expert;
    tStatus2 status;
    // The default of a double needs no memory, so the first allocation belongs to the range.
    nAllocationScript::refuse(1);

    installer(expert, status);

    EXPECT_EQ(status.code(), statuses::outOfMemory);
    expectDefault(expert.rate, 2.5);
    EXPECT_NE(expert.rate.flyweight, nullptr);
    EXPECT_EQ(expert.rate.range, nullptr);
    EXPECT_EQ(expert.asked.size(), 1u);
}

TEST(Installer, reportsEveryLackOfMemory)
{
    // The expert and the status are built inside, so that each run with another refused allocation
    // starts afresh.
    expectEveryRefusedAllocationReported([] {
        tExpert expert;
        tStatus2 status;
        installer(expert, status);
        installTextDefault(4, "also longer than a string holds by itself", expert, status);
        return status.code();
    });
}

TEST(Installer, refusesAnAttributeOfAnotherType)
{
    // Id 1 is a double in tExpert. The type is tested before anything is written, so the state
    // stays untouched.
    static constexpr tLines mistaken{u32(1, 3)};
    tExpert expert;
    tStatus2 status;

    tInstaller{sheet<mistaken>}(expert, status);

    EXPECT_EQ(status.code(), statuses::wrongInterface);
    EXPECT_EQ(expert.rate.state, attributeState::untouched);
}

TEST(Installer, tellsAnObserverOnlyOfAnObservedLineAndBeforeTheRange)
{
    static constexpr tLines unobserved{i32(2, 5)};
    tExpert expert;
    tObserver observer;
    expert.mode.observer = &observer;
    tStatus2 status;

    // This line is not observed, so its 5 goes unheard. The next installer then changes 5 to -7
    // through an observed line.
    tInstaller{sheet<unobserved>}(expert, status);
    installer(expert, status);

    EXPECT_EQ(observer.heard, std::vector{-7});
    EXPECT_FALSE(observer.hadRange);
    EXPECT_NE(expert.mode.range, nullptr);
}

TEST(Installer, takesBackADefaultThatTheObserverRefuses)
{
    tExpert expert;
    tStatus2 status;
    // Set before the observer is attached, which would otherwise refuse this value too.
    expert.mode.set(attributeState::setByUser, 5, status);
    tObserver observer;
    observer.answer = statuses::internalFault;
    expert.mode.observer = &observer;

    installer(expert, status);

    EXPECT_EQ(status.code(), statuses::internalFault);
    // Value and state both return to what the user had set, and the run ends before the range and
    // before id 3.
    EXPECT_EQ(expert.mode.currentValue, 5);
    EXPECT_TRUE(expert.mode.isSetByUser());
    EXPECT_EQ(expert.mode.observer, &observer);
    EXPECT_EQ(expert.mode.range, nullptr);
    EXPECT_EQ(expert.asked.back(), 2u);
}

TEST(Installer, picksTheLinesOfItsProfileAndPutsChangesInTheirPlace)
{
    static constexpr tLines family{
        only(profile::timed, u32(1, 10), except(profile::controller, u32(2, 20))),
        except(profile::timed, u32(1, 11)),
        u32(3, 30, onlyDefault),
        u32(4, 40),
    };
    static constexpr tLines changes{u32(9, 99), u32(3, 33), u32(2, 22)};
    const auto defaultsOf = [](const tInstaller& install) {
        std::string text;
        tStatus2 status;
        for (const auto& setting : installedSettings([&](auto& provider) { install(provider, status); }))
            text += setting.start + " " + setting.range + "; ";
        return text;
    };

    // Here usb does not count as timed, while timedNetwork and controller do, so attribute 1 gets
    // 11 in the first case and 10 in the others.
    EXPECT_EQ(defaultsOf({sheet<family>, profile::usb}), "11 none; 30 {30}; 40 none; ");
    EXPECT_EQ(defaultsOf({sheet<family>, profile::timedNetwork}), "10 none; 20 none; 30 {30}; 40 none; ");
    // A change replaces the whole line: 33 brings no range, so {30} goes as well. The change to id
    // 2 has no effect, because that line is left out for a controller, and id 9 has no line to
    // replace.
    EXPECT_EQ(defaultsOf({sheet<family>, profile::controller, sheet<changes>}), "10 none; 33 none; 40 none; ");
}

TEST(Installer, widensACallersTextByteForByte)
{
    tExpert expert;
    tStatus2 status;

    // The byte 0xE9 becomes the unit 0x00E9: it is neither read as UTF-8 nor widened with its sign
    // to 0xFFE9.
    installTextDefault(4, "caf\xE9", expert, status);
    EXPECT_EQ(expert.name.defaultValue.units(), u"caf\u00E9");

    // A null text is an error and not an empty default.
    installTextDefault(4, nullptr, expert, status);
    EXPECT_EQ(status.code(), statuses::missingObject);
}
