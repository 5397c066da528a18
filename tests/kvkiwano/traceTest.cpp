/*
 * Checks the layout, the length limits and the locking of trace output by collecting what reaches
 * the debug output. A sink set before each test appends each text to a shared list, which the
 * tests then compare.
 */
#include "kvkiwano/trace.h"

#include "os/debugOutput.h"

#include <gtest/gtest.h>

#include <thread>

using namespace nKVMEX100::nKVAPLT000;

namespace
{

class Trace : public testing::Test
{
protected:
    // The list is static because the sink captures nothing, so it outlives a test and has to be
    // emptied here.
    void SetUp() override
    {
        output.clear();
        setDebugOutputSink([](const char* text) { output.emplace_back(text); });
    }
    void TearDown() override { setDebugOutputSink(nullptr); }

    static inline std::vector<std::string> output;
};

}

TEST_F(Trace, aLineStartsWithItsPlaceInFixedColumns)
{
    // The path column holds 32 characters and keeps the end of a longer path. The line number has
    // four digits, so 12345 shows as 2345.
    tTrace::instance().writeLine("source/short", 7, "slot %d is 100%%s", 3);
    tTrace::instance().writeLine("source/kvmiox/talsa/ai/tKMODChassisAITimingExpert", 12345, "late");
    EXPECT_EQ(output, (std::vector<std::string>{"[    kvmrxu|                    source/short|0007] slot 3 is 100%s\n",
                                                "[    kvmrxu|sa/ai/tKMODChassisAITimingExpert|2345] late\n"}));
}

TEST_F(Trace, textIsCutToItsLengthAndTo511Characters)
{
    const std::string text(600, 'x');
    kvsdbg_printf("%s", text.c_str());
    tConsoleTraceDestination().write(std::string_view(text).substr(0, 3));
    tTrace::instance().writeLine("", 1, "%s", text.c_str());
    ASSERT_EQ(output.size(), 3u);
    EXPECT_EQ(output[0], text.substr(0, 511));
    EXPECT_EQ(output[1], "xxx");
    // Prefix and line break count towards the 511, so the text is cut further to keep the break.
    EXPECT_EQ(output[2].size(), 511u);
    EXPECT_TRUE(output[2].ends_with("x\n"));
}

TEST_F(Trace, threadsWriteOneAtATime)
{
    const auto write = [] {
        // The sink appends to the list without a lock of its own, so the trace must not call it
        // from two threads at once.
        for (uint32_t line = 0; line < 500; ++line) tTrace::instance().writeLine("path", line, "text");
    };
    std::thread other(write);
    write();
    other.join();
    EXPECT_EQ(output.size(), 1000u);
}

TEST_F(Trace, theOptionIsCutToTheBufferAndTellsItsWholeSize)
{
    // The option has 19 characters and a terminator, hence 20. A size of 5 leaves room for four
    // characters, and a size of 0 not even for the terminator.
    const std::pair<size_t, std::string> cases[] = {{0, ""}, {1, ""}, {5, " --d"}, {20, " --destination aplt"}};
    for (const auto& [size, text] : cases)
    {
        std::string buffer(30, '?');
        size_t needed = 0;
        const char* end = tConsoleTraceDestination().getCommandLineOption({buffer.data(), size}, &needed);
        EXPECT_EQ(needed, 20u);
        EXPECT_EQ(end, buffer.data() + text.size());
        // Also compares the byte just past the given size, which must stay a question mark.
        EXPECT_EQ(buffer.substr(0, size + 1), size == 0 ? "?" : text + '\0' + '?');
    }
}
