#include "kvaqxfu/tAttribute.h"

#include "fixtures/descriptionText.h"
#include "fixtures/refusedAllocations.h"

#include <cmath>

using namespace nKVEXL200;
using attributeState::installedDefault;
using attributeState::setByExpert;
using attributeState::setByUser;

namespace
{

constexpr uint32_t id = 4932;
constexpr tIntervalRangeFlyweight<uint32_t> blocks{1024, 524288, 512};

template <class T, class Flyweight> tAttribute<T> attributeWith(const Flyweight& flyweight)
{
    tStatus2 status;
    tAttribute<T> attribute(id);
    attribute.flyweight = &flyweight;
    attribute.range = tRangeFactory::getRangeInstancePtr(flyweight, status);
    return attribute;
}

// Notes the values that reach it, and answers with a code.
struct tListener : iAttributeCommittalStrategy, iAttributeObserver
{
    void commit(iAttribute& attribute, tStatus2& status) override
    {
        seen.push_back(castTo<tAttribute<int32_t>>(&attribute)->currentValue);
        report(status, answer);
    }
    void attributeChanged(const iAttribute& before, iAttribute& now, tStatus2& status) override
    {
        seen.push_back(castTo<tAttribute<int32_t>>(&before)->currentValue);
        commit(now, status);
    }

    std::vector<int32_t> seen;
    int32_t answer = 0;
};

}

TEST(Attribute, keepsWhatWasAskedForBesideWhatItsRangeMakesOfIt)
{
    const struct
    {
        uint32_t asked, coerced;
    } cases[] = {{1024, 1024}, {1025, 1536}, {524287, 524288}};
    for (const auto& [asked, coerced] : cases)
    {
        tStatus2 status;
        auto attribute = attributeWith<uint32_t>(blocks);
        attribute.verified = true;
        EXPECT_TRUE(attribute.set(setByUser, asked, status));
        EXPECT_EQ(attribute.userDesiredValue, asked);
        EXPECT_EQ(attribute.getValue(status), coerced);
        EXPECT_TRUE(attribute.isSetByUser());
        EXPECT_FALSE(attribute.verified);
    }
}

TEST(Attribute, refusesAValueOutsideItsRangeAndTellsWhatIsAllowed)
{
    const auto refusal = [](auto attribute, const auto& value) {
        tStatus2 status;
        EXPECT_FALSE(attribute.set(setByUser, value, status));
        EXPECT_EQ(status.code(), statuses::valueOutOfRange);
        EXPECT_EQ(attribute.state, attributeState::untouched);
        return descriptionText(status);
    };
    static constexpr const char16_t* names[] = {u"APFI0", u"APFI1"};
    static constexpr tDiscreteRangeFlyweight<tCaseInsensitiveWString> terminals{names, 2};
    static constexpr tContinuousRangeFlyweight<double> volts{-5.0, 5.0};
    EXPECT_EQ(refusal(attributeWith<uint32_t>(blocks), 1023u), "43:attribute 4932 | 36:1023 | 115:524288 | 116:1024");
    EXPECT_EQ(refusal(attributeWith<double>(volts), std::nan("")), "43:attribute 4932 | 36:nan | 115:5 | 116:-5");
    EXPECT_EQ(refusal(attributeWith<tCaseInsensitiveWString>(terminals), u"PFI0"),
              "43:attribute 4932 | 36:\"PFI0\" | 19:[\"APFI0\", \"APFI1\"]");

    tStatus2 status;
    EXPECT_TRUE(attributeWith<tCaseInsensitiveWString>(terminals).set(setByUser, u"apfi1", status));
    EXPECT_TRUE(attributeWith<double>(volts).set(setByUser, 5.0, status));
}

TEST(Attribute, staysVerifiedWhenSetToWhatItHolds)
{
    tStatus2 status;
    tAttribute<tCaseInsensitiveWString> source(id);
    source.set(setByExpert, u"OnboardClock", status);
    source.verified = source.readOnly = true;
    EXPECT_FALSE(source.set(setByExpert, u"onboardclock", status));
    EXPECT_FALSE(source.setValueIfChanged(u"ONBOARDCLOCK", status));
    EXPECT_TRUE(source.verified);
    EXPECT_EQ(asciiOf(source.currentValue), "OnboardClock");
    EXPECT_EQ(status.code(), 0);

    EXPECT_FALSE(source.set(setByUser, u"OnboardClock", status));
    EXPECT_EQ(status.code(), statuses::attributeReadOnly);
    EXPECT_EQ(descriptionText(status), "43:attribute 4932");
}

TEST(Attribute, commitsEverySetEvenWhenReadOnlyAndGoesBackWhenThatFails)
{
    tStatus2 status;
    tListener hardware;
    tAttribute<int32_t> attribute(id);
    attribute.setAllValues(1, status);
    attribute.committal = &hardware;
    attribute.readOnly = true;
    attribute.set(setByUser, 2, status);
    attribute.set(setByUser, 2, status);
    attribute.resetToDefault(status);
    ASSERT_EQ(status.code(), 0);

    attribute.verified = true;
    hardware.answer = statuses::deviceTaken;
    EXPECT_FALSE(attribute.set(setByUser, 3, status));
    EXPECT_EQ(hardware.seen, (std::vector{2, 2, 1, 3}));
    EXPECT_EQ(std::tuple(attribute.state, attribute.verified, attribute.userDesiredValue, attribute.currentValue),
              std::tuple(installedDefault, true, 1, 1));
}

TEST(Attribute, showsItsObserverBeforeAndAfterAndLetsItRefuse)
{
    tStatus2 status;
    tListener observer;
    tAttributeObservable<int32_t> attribute(id);
    attribute.observer = &observer;
    attribute.setAllValues(1, status);
    attribute.setAllValuesObserved(2, status);
    attribute.set(setByUser, 3, status);
    attribute.set(setByUser, 3, status);
    observer.answer = statuses::conflictingSettings;
    attribute.set(setByExpert, 4, status);
    status = {};
    attribute.resetToDefault(status);
    EXPECT_EQ(std::tuple(attribute.state, attribute.defaultValue, attribute.currentValue), std::tuple(setByUser, 2, 3));
    observer.answer = 0;
    status = {};
    attribute.resetToDefault(status);

    EXPECT_EQ(observer.seen, (std::vector{1, 2, 2, 3, 3, 4, 3, 2, 3, 2}));
    EXPECT_EQ(attribute.currentValue, 2);
}

TEST(Attribute, letsItsStrategiesCoerceInPlaceOfTheRangeAndFetchTheValue)
{
    struct : iAttributeCoercionStrategy<uint32_t>, iAttributeRetrievalStrategy
    {
        uint32_t coerce(const uint32_t& value, iAttribute&, tStatus2&) override { return value * 10; }
        void retrieve(iAttribute& attribute, tStatus2&) override
        {
            ++castTo<tAttribute<uint32_t>>(&attribute)->currentValue;
        }
    } strategies;
    tStatus2 status;
    auto attribute = attributeWith<uint32_t>(blocks);
    attribute.coercion = &strategies;
    attribute.retrieval = &strategies;
    attribute.set(setByUser, 4, status);
    EXPECT_EQ(attribute.getValue(status), 41u);
    EXPECT_EQ(attribute.getValue(status), 42u);
}

TEST(Attribute, isNeverHalfChangedWithoutMemory)
{
    using tNames = tVector<tCaseInsensitiveWString>;
    const tNames names{u"rack/Slot1/ConvertPulse", u"rack/Slot2/ConvertPulse"};
    const auto check = [&](auto change) {
        expectEveryRefusedAllocationReported([&] {
            tStatus2 status;
            tAttribute<tNames> attribute(id);
            change(attribute, status);
            const bool isUntouched = attribute.defaultValue.empty() && attribute.userDesiredValue.empty() &&
                                     attribute.currentValue.empty() && attribute.state == attributeState::untouched;
            EXPECT_TRUE(status.isError() ? isUntouched : attribute.currentValue == names);
            EXPECT_FALSE(attribute.allocationFailed());
            return status.code();
        });
    };
    check([&](auto& attribute, tStatus2& status) { attribute.set(setByUser, names, status); });
    check([&](auto& attribute, tStatus2& status) { attribute.setAllValues(names, status); });
    check([&](auto& attribute, tStatus2& status) { attribute.setValueIfChanged(names, status); });
}

TEST(Attribute, tellsByTheLineWhichKindOfValueGotNoMemory)
{
    const auto lineOfRefusal = []<class T>(const T& value, uint32_t allocation) {
        tStatus2 status;
        tAttribute<T> attribute(id);
        nAllocationScript::refuse(allocation);
        attribute.setValueIfChanged(value, status);
        EXPECT_EQ(status.code(), statuses::outOfMemory);
        EXPECT_STREQ(status.path(), "tAttribute");
        return status.line();
    };
    const tCaseInsensitiveWString name = u"rack/Slot1/ConvertPulse";
    EXPECT_EQ(lineOfRefusal(name, 1), 445u);
    EXPECT_EQ(lineOfRefusal(tVector<int32_t>{1}, 1), 471u);
    EXPECT_EQ(lineOfRefusal(tVector<double>{1.0}, 1), 503u);
    EXPECT_EQ(lineOfRefusal(tVector{name}, 2), 513u);
    EXPECT_EQ(lineOfRefusal(tVector{name}, 1), 515u);
}

TEST(Attribute, ofAnEnumerationIsAlsoASignedNumberAndNothingElse)
{
    struct tEdge;
    struct tLevel;
    tAttributeEnum<tEdge> edge(id);
    EXPECT_EQ(castTo<tAttributeEnum<tEdge>>(&edge), &edge);
    EXPECT_EQ(castTo<tAttribute<int32_t>>(&edge), &edge);
    EXPECT_EQ(castTo<tAttributeEnum<tLevel>>(&edge), nullptr);
    EXPECT_EQ(castTo<tAttribute<uint32_t>>(&edge), nullptr);
}
