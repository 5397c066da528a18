/*
 * Checks three helpers that experts share: one reads the number that ends a name, one turns a wait
 * mode into a code, and one describes an attribute in which channels differ. Failures come back
 * through the status that the caller passes in.
 */
#include "kvmiox/expertToolbox.h"

#include "fixtures/descriptionText.h"

#include <gtest/gtest.h>

using namespace nKVMEX100;
using namespace nKVEXL200;

TEST(ExpertToolbox, readsTheNumberAtTheEndOfAName)
{
    const struct
    {
        const char16_t* name;
        uint32_t number;
    } cases[] = {{u"slot12", 12}, {u"te0", 0},          {u"port1/line07", 7},
                 {u"31", 31},     {u"1ai", 0xFFFFFFFF}, {u"", 0xFFFFFFFF}};
    tStatus2 status;
    // Only the last run of digits counts, and it is decimal: port1/line07 gives 7. A name without
    // final digits gives 0xFFFFFFFF.
    for (const auto& [name, number] : cases) EXPECT_EQ(parseTrailingNumber(name, status), number);
}

TEST(ExpertToolbox, refusesAnUnknownWaitMode)
{
    tStatus2 status;
    EXPECT_EQ(waitModeCodeOf(12547, status), 3u);
    EXPECT_EQ(status.code(), 0);
    waitModeCodeOf(12526, status);
    EXPECT_EQ(status.code(), statuses::unknownValue);
}

TEST(ExpertToolbox, reportsADifferingAttributeEvenWhenFetchingItFails)
{
    struct : iAttributeRetrievalStrategy
    {
        void retrieve(iAttribute& attribute, tStatus2& status) override
        {
            // The value is stored before the failure is reported, so the description has a -1 to
            // show in spite of the error.
            castTo<tAttribute<int32_t>>(&attribute)->currentValue = -1;
            report(status, statuses::deviceTaken);
        }
    } failingDevice;
    tAttribute<int32_t> coupling(100);
    coupling.retrieval = &failingDevice;
    tAttribute<uint32_t> index(100);
    index.currentValue = 0xFFFFFFFF;

    tStatus2 asNumber, asEnum;
    reportChannelsDiffer(index, "caller", 12, asNumber);
    reportChannelsDiffer(coupling, "caller", 12, asEnum);
    EXPECT_EQ(std::pair(asNumber.code(), asNumber.line()), std::pair(statuses::channelsDiffer, 12u));
    EXPECT_EQ(descriptionText(asNumber), "43:attribute 100 | 83:4294967295");
    EXPECT_EQ(descriptionText(asEnum), "43:attribute 100 | 83:enum of 100 -1");
}
