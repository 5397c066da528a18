#include "kvaqxfu/tValue.h"

#include "fixtures/refusedAllocations.h"

#include <cmath>

namespace
{

using namespace nKVVLU100;

template <class T> std::pair<T, int32_t> converted(const iValue& value)
{
    tStatus2 status;
    T result = value.convertTo<T>(status);
    return {result, status.code()};
}

TEST(Value, convertsNumbersThatFitAndNothingElse)
{
    EXPECT_EQ(converted<int32_t>(tValue(-2.9)), std::pair(-2, 0));
    EXPECT_EQ(converted<uint32_t>(tValue(4294967295.5)), std::pair(4294967295u, 0));
    EXPECT_EQ(converted<double>(tValue(4294967295u)), std::pair(4294967295.0, 0));
    EXPECT_EQ(converted<uint32_t>(tValue(-1)), std::pair(0u, statuses::numberTooLarge));
    EXPECT_EQ(converted<int32_t>(tValue(0x80000000u)), std::pair(0, statuses::numberTooLarge));
    EXPECT_EQ(converted<int32_t>(tValue(std::nan(""))), std::pair(0, statuses::numberTooLarge));
    EXPECT_EQ(converted<double>(tValue<tCaseInsensitiveWString>(u"1")), std::pair(0.0, statuses::wrongInterface));
    EXPECT_EQ(converted<tVector<double>>(tValue(tVector<int32_t>{1})).second, statuses::wrongInterface);
}

TEST(Value, reportsACopyThatGotNoMemory)
{
    const tValue list(tVector<double>{1.5, 2.5});
    EXPECT_EQ(converted<tVector<double>>(list).first, (tVector<double>{1.5, 2.5}));
    expectEveryRefusedAllocationReported([&] {
        tStatus2 status;
        list.convertTo<tVector<double>>(status);
        return status.code();
    });
}

}
