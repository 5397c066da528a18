#include "fixtures/refusedAllocations.h"
#include "os/tBasicString.h"
#include "os/tVector.h"

#include <random>

namespace
{

constexpr char longText[] = "too long to live inside the object";

}

TEST(Containers, editLikeTheStandardOnes)
{
    std::mt19937 random(1);
    tNarrowString text;
    std::string expectedText;
    tVector<tNarrowString> list;
    std::vector<std::string> expectedList;
    for (int step = 0; step < 2000; ++step)
    {
        // Half of the pieces are the string's own.
        const size_t position = random() % (text.size() + 1), count = random() % 20;
        const std::string_view piece = (step % 2 ? text.units() : longText).substr(0, random() % 18);
        expectedText.replace(position, count, std::string(piece));
        text.replace(position, count, piece);
        ASSERT_EQ(text.c_str(), expectedText);

        const auto index = static_cast<ptrdiff_t>(random() % (list.size() + 1));
        if (index < std::ssize(list) && random() % 2)
        {
            list.erase(list.begin() + index);
            expectedList.erase(expectedList.begin() + index);
        }
        else
        {
            list.insert(list.begin() + index, text);
            expectedList.insert(expectedList.begin() + index, expectedText);
        }
    }
    EXPECT_TRUE(
        std::equal(list.begin(), list.end(), expectedList.begin(), expectedList.end(), std::equal_to<tNarrowView>()));
}

TEST(Containers, keepTheirContentWithoutMemoryAndAreMarkedUntilTheyGetANewValue)
{
    const auto check = [](auto container, auto grow) {
        const auto original = container;
        nAllocationScript::refuse(1);
        EXPECT_FALSE(grow(container));
        EXPECT_TRUE(container == original);
        EXPECT_TRUE(grow(container));

        auto copy = container;
        EXPECT_TRUE(copy.allocationFailed());
        auto moved = std::move(copy);
        EXPECT_TRUE(moved.allocationFailed());
        moved = original;
        EXPECT_FALSE(moved.allocationFailed());
    };
    check(tNarrowString("short"), [](auto& text) { return text.append(longText); });
    check(tVector<int>{1, 2}, [](auto& list) { return list.resize(100, 7); });
}

TEST(Containers, aListTellsOfAnElementWithoutMemory)
{
    const tVector<tNarrowString> original{longText, longText};
    expectEveryRefusedAllocationReported(
        [&] { return tVector(original).allocationFailed() ? statuses::outOfMemory : 0; });
}

TEST(Containers, refuseSizesWhoseBytesWouldWrap)
{
    EXPECT_FALSE(tVector<uint64_t>().resize(SIZE_MAX / 8 + 2));
    EXPECT_FALSE(tNarrowString().resize(SIZE_MAX));
}
