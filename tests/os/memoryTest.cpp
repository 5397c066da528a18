#include "os/memory.h"

#include "fixtures/refusedAllocations.h"

#include <thread>

TEST(Memory, refusesOnlyTheChosenAllocationOfTheChoosingThread)
{
    const auto allocate = [] {
        int32_t code = 0;
        _memDelete(_memNewUsingCRT(8, 0, code));
        return code;
    };
    nAllocationScript::refuse(2);
    EXPECT_EQ(allocate(), 0);
    std::thread([&] { EXPECT_EQ(allocate(), 0); }).join();
    EXPECT_EQ(allocate(), statuses::outOfMemory);
    EXPECT_EQ(allocate(), 0);
}

TEST(Memory, givesNothingUnderAnErrorOrForAnAbsurdSize)
{
    int32_t code = statuses::internalFault;
    EXPECT_EQ(_memNewUsingCRT(8, 0, code), nullptr);
    EXPECT_EQ(code, statuses::internalFault);

    code = statuses::endOfBlock;
    EXPECT_EQ(_memNewUsingCRT(SIZE_MAX, 0, code), nullptr);
    EXPECT_EQ(code, statuses::outOfMemory);
}
