#include "kvdiagu/tStatus2.h"

#include "fixtures/descriptionText.h"
#include "fixtures/refusedAllocations.h"
#include "kvdiagu/tStatus2Description.h"
#include "kvobxu/byteStreams.h"

using namespace nKVDIAG100;

namespace
{

constexpr tGUID device = tGUID::fromText("F39B43AD-97EF-3AFC-6A55-A74AE9A6B459");

void reportEveryKindOfItem(tStatus2& status)
{
    report(status, statuses::valueOutOfRange, "source\\kvmiox\\tTimingExpert", 431)
        .header(86)
        .newline()
        .item(1, device)
        .attribute(43, 4932)
        .valueOf(83, 4935, 10388)
        .item(0, u"a channel with a long name")
        .item(36, 2.5)
        .item(45, 7u)
        .item(46, -7)
        .item(48, uint64_t{1} << 40);
}

constexpr std::string_view everyKindOfItem =
    "86:header | newline | 1:F39B43AD-97EF-3AFC-6A55-A74AE9A6B459 | 43:attribute 4932 | 83:enum of 4935 10388 | "
    "0:\"a channel with a long name\" | 36:2.5 | 45:7 | 46:-7 | 48:1099511627776";

}

TEST(Status, keepsTheFirstErrorAndBeforeItTheFirstWarningWithItsPlace)
{
    const struct
    {
        int32_t held, offered;
        bool taken;
    } cases[] = {{0, -2, true}, {0, 2, true},    {1, -2, true},  {1, 2, false},
                 {1, 0, false}, {-1, -2, false}, {-1, 2, false}, {-1, 0, false}};
    for (const auto& [held, offered, taken] : cases)
    {
        tStatus2 set, other;
        report(set, held, "held", 1).item(0, u"held");
        tStatus2 merged = set;
        report(set, offered, "offered", 2).item(0, u"offered");
        report(other, offered, "offered", 2).item(0, u"offered");
        merged.merge(other);

        for (const tStatus2* status : {&set, &merged})
        {
            EXPECT_EQ(status->code(), taken ? offered : held);
            EXPECT_STREQ(status->component(), "kvmrxu");
            EXPECT_STREQ(status->path(), taken ? "offered" : "held");
            EXPECT_EQ(status->line(), taken ? 2u : 1u);
            EXPECT_EQ(descriptionText(*status), taken ? "0:\"offered\"" : "0:\"held\"");
        }
    }
}

TEST(Status, namesThePlaceOfTheCallUnlessGivenAnother)
{
    tStatus2 status;
    report(status, statuses::internalFault);
    EXPECT_EQ(status.line(), __LINE__ - 1u);
    EXPECT_TRUE(std::string_view(status.path()).ends_with("tests/kvdiagu/tStatus2Test"));
}

TEST(Status, anErrorDoesNotInheritTheDescriptionOfAWarning)
{
    tStatus2 status;
    report(status, statuses::endOfBlock, "first", 1).item(0, u"channel");
    report(status, statuses::outOfMemory, "second", 2);
    EXPECT_STREQ(status.path(), "second");
    EXPECT_EQ(status.description(), nullptr);
}

TEST(Status, keepsItsCodeAndAWholeStartOfItsDescriptionWithoutMemory)
{
    for (uint32_t n = 1; !nAllocationScript::isRefusalPending(); ++n)
    {
        nAllocationScript::refuse(n);
        tStatus2 status;
        withOwnStatus(status, reportEveryKindOfItem);
        EXPECT_EQ(status.code(), statuses::valueOutOfRange);
        EXPECT_TRUE(everyKindOfItem.starts_with(descriptionText(status))) << descriptionText(status);
    }
    nAllocationScript::refuse(0);
}

TEST(Status, travelsAsAStreamWithPlaceAndDescription)
{
    tStatus2 sent, received, status;
    reportEveryKindOfItem(sent);
    tVector<uint8_t> bytes;
    nKVOBX100::tByteWriter out(bytes, std::endian::big);
    sent.writeExternal(out, status);
    nKVOBX100::tByteReader in(bytes, std::endian::big);
    received.readExternal(in, status);

    EXPECT_EQ(status.code(), 0);
    EXPECT_EQ(in.remaining(), 0u);
    EXPECT_EQ(received.code(), statuses::valueOutOfRange);
    EXPECT_STREQ(received.path(), "source\\kvmiox\\tTimingExpert");
    EXPECT_EQ(received.line(), 431u);
    EXPECT_EQ(descriptionText(received), everyKindOfItem);
}

TEST(Status, takesAnEditedDescriptionAndKeepsItsCodeAndPlace)
{
    tStatus2 editing, failed, succeeded;
    report(failed, statuses::valueOutOfRange, "here", 7).attribute(43, 1).header(43).attribute(43, 2);
    tStatus2Description description = *failed.description();
    ASSERT_EQ(description.findMatchingUsageType(43, 1), 2u);
    description.replaceReportItemAtIndex(2, 166, tPropertyIDReportable{3}, editing);
    description.addReportItem(0, tNewline{}, editing);
    description.addReportItem(86, tHeader{}, editing);
    description.replaceReportItemAtIndex(5, 166, tPropertyIDReportable{4}, editing);
    EXPECT_EQ(editing.code(), statuses::internalFault);

    failed.setDescription(description);
    succeeded.setDescription(description);
    EXPECT_EQ(descriptionText(failed), "43:attribute 1 | 43:header | 166:attribute 3 | newline | 86:header");
    EXPECT_EQ(std::pair(failed.code(), failed.line()), std::pair(statuses::valueOutOfRange, 7u));
    EXPECT_EQ(succeeded.description(), nullptr);
}

TEST(Report, explainsInTheFormsThatTheFrameworkKnows)
{
    static constexpr int32_t couplings[] = {10045, 10050};
    static constexpr uint32_t enumerated[] = {10045, 10050}, withNumber[] = {10045, 4294967295};
    static constexpr double rates[] = {1.0, 2.0};
    const struct
    {
        void (*explain)(tReport);
        const char* text;
    } forms[] = {
        {[](tReport r) { r.continuousRangeError(7, 9.0, 1.0, 5.0); }, "43:attribute 7 | 36:9 | 115:5 | 116:1"},
        {[](tReport r) { r.discreteRangeError(7, 3.0, rates); }, "43:attribute 7 | 36:3 | 19:[1, 2]"},
        {[](tReport r) { r.discreteRangeError(7, -1, couplings); },
         "43:attribute 7 | 36:enum of 7 -1 | 19:enum of 7 [10045, 10050]"},
        {[](tReport r) { r.discreteRangeError(7, 4294967295u, enumerated); },
         "43:attribute 7 | 36:4294967295 | 19:enum of 7 [10045, 10050]"},
        {[](tReport r) { r.discreteRangeError(7, 3u, withNumber); },
         "43:attribute 7 | 36:enum of 7 3 | 19:[10045, 4294967295]"},
        {[](tReport r) { r.conflictingAttribute(7, 10045).conflictingAttribute(8, u"PFI0"); },
         "43:attribute 7 | 25:enum of 7 10045 | 43:attribute 8 | 25:\"PFI0\""},
        {[](tReport r) { r.conflictingSettings().setting(7, 2u); }, "86:header | newline | 166:attribute 7 | 83:2"},
    };
    for (const auto& [explain, text] : forms)
    {
        tStatus2 status;
        explain(report(status, statuses::valueOutOfRange));
        EXPECT_EQ(descriptionText(status), text);
    }
}

TEST(ReportItem, comparesTextsWithCaseAndNeverFindsNaNEqual)
{
    using tTexts = tIntrinsicTypeReportable<tCaseInsensitiveWString>;
    EXPECT_TRUE((tTexts{{u"ai0"}} == tTexts{{u"ai0"}}));
    EXPECT_FALSE((tTexts{{u"ai0"}} == tTexts{{u"AI0"}}));
    const tIntrinsicTypeReportable<double> notANumber{{std::numeric_limits<double>::quiet_NaN()}};
    EXPECT_FALSE(notANumber == notANumber);
}

TEST(ReportItem, isRenderedInTheTranslatorsWords)
{
    struct : iReportableTranslator
    {
        tWideView opening() const override { return u"Allowed values: "; }
        tWideView separator() const override { return u" or "; }
        tWideView emptyList() const override { return u"none"; }
        tCaseInsensitiveWString translate(const tValue& value, tStatus2&) const override
        {
            return std::get<double>(value) < 0 ? u"a negative number" : u"another";
        }
    } translator;
    const tIntrinsicTypeReportable<double> two{{-1.0, 1.0}}, empty;
    const auto render = [&](const auto& item, std::u16string_view expected) {
        tStatus2 status;
        tCaseInsensitiveWString text;
        item.render(translator, text, status);
        EXPECT_TRUE(status.isError() || text.units() == expected) << asciiOf(text);
        return status.code();
    };
    expectEveryRefusedAllocationReported([&] { return render(two, u"Allowed values: a negative number or another"); });
    EXPECT_EQ(render(empty, u"Allowed values: none"), 0);
}
