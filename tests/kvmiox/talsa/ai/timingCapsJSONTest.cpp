/*
 * Compares the complete JSON text that each of the three writers makes from its kind of timebase.
 * One string and one status go through all calls, so each writer must replace the text of the one
 * before and the last check covers them all.
 */
#include "kvmiox/talsa/ai/timingCapsJSON.h"

#include "fixtures/descriptionText.h"

#include <gtest/gtest.h>

using namespace nKVMEX100;

TEST(TimingCapsJSON, eachModelHasItsOwnMembers)
{
    tCaseInsensitiveWString json;
    tPlainStatus status;
    writeRangeDivisorCapsJSON({}, json, status);
    EXPECT_EQ(asciiOf(json),
              R"({"version":"1.0","task":{"timingModel":"integerDivisorRange","rangeDivisorTimebases":[]}})");

    // The upper limit is the largest 32-bit value and must be written unsigned, not as -1.
    const tRangeDivisorTimebase range{u"te0", 80000000, {2, 4294967295}, {1, 3}};
    const std::string limits = R"("divisorRangeMin":2,"divisorRangeMax":4294967295,)"
                               R"("replicationDivisorRangeMin":1,"replicationDivisorRangeMax":3}]}})";
    writeRangeDivisorCapsJSON({&range, 1}, json, status);
    EXPECT_EQ(asciiOf(json), R"({"version":"1.0","task":{"timingModel":"integerDivisorRange",)"
                             R"("rangeDivisorTimebases":[{"name":"te0","rate":80000000,)" +
                                 limits);

    // The range is the same as before, so the text differs in the model, the reference rate and
    // the name of the timebase rate, while the limits are shared.
    const tRangeDivisorSingleRefClkTimebase reference{range, 10};
    writeSingleRefClkCapsJSON({&reference, 1}, json, status);
    EXPECT_EQ(asciiOf(json), R"({"version":"1.0","task":{"timingModel":"integerDivisorRangeSingleRefClk",)"
                             R"("rangeDivisorSingleRefClkTimebases":[{"name":"te0","refClkRate":10,)"
                             R"("timebaseRate":80000000,)" +
                                 limits);

    // Longer than the first buffer.
    const tDiscreteDivisorTimebase lists[] = {{u"a\"\t\u00E9", 10, {1, 2, 4}, {1}}, {u"b", 20}};
    writeDiscreteDivisorCapsJSON(lists, json, status);
    // The quote and the tab are escaped, but é is written as it is, so the comparison uses the
    // UTF-16 units. A timebase without divisors gets empty arrays instead of losing its members.
    EXPECT_EQ(json.units(), uR"({"version":"1.0","task":{"timingModel":"integerDivisorDiscrete",)"
                            uR"("discreteDivisorTimebases":[{"name":"a\"\té","rate":10,"discreteDivisors":[1,2,4],)"
                            uR"("replicationDiscreteDivisors":[1]},{"name":"b","rate":20,"discreteDivisors":[],)"
                            uR"("replicationDiscreteDivisors":[]}]}})");
    EXPECT_EQ(status.code, 0);
}
