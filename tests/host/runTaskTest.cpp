// Runs the program behind run-task, which opens the real shared library.
#include <gtest/gtest.h>

#include <cmath>
#include <filesystem>
#include <fstream>
#include <numbers>
#include <sstream>
#include <sys/wait.h>
#include <unistd.h>

namespace
{

// One run and what is expected of it. The exit status is 0 for success, 1 when the task is refused
// or fails, and 2 when the command line can't be used.
struct tRun
{
    std::string arguments;
    int exitStatus;
    // Texts that have to appear in this order; anything may stand between them.
    std::vector<std::string> inOrder;
    std::vector<std::string> never{};
};

// Answers standard output.
std::string outputOf(const std::string& arguments, int exitStatus = 0, const std::string& environment = "")
{
    // A shell runs this, so arguments may hold quotes and redirections, and the environment is
    // written as assignments before the program. Standard error is not caught unless the arguments
    // redirect it.
    FILE* pipe = popen((environment + " '" RUN_TASK "' " + arguments).c_str(), "r");
    if (!pipe) throw std::runtime_error("can't run it");
    std::string output;
    // An int, because a char couldn't tell the end from a byte of 0xFF. All is read before
    // closing, or the program could be cut off while it writes.
    for (int c; (c = std::fgetc(pipe)) != EOF;) output += static_cast<char>(c);
    const int ending = pclose(pipe);
    // An end by a signal counts as -1, which no test expects. The output is answered even when the
    // status is wrong.
    EXPECT_EQ(WIFEXITED(ending) ? WEXITSTATUS(ending) : -1, exitStatus) << arguments << "\n" << output;
    return output;
}

// The rows below the header.
std::vector<std::vector<double>> csvOf(const std::string& arguments, const std::string& header)
{
    // Drops standard error, where everything but the table goes.
    std::istringstream lines(outputOf(arguments + " --csv 2>/dev/null"));
    std::string line;
    std::getline(lines, line);
    EXPECT_EQ(line, header);
    std::vector<std::vector<double>> rows;
    while (std::getline(lines, line))
    {
        std::istringstream cells(line);
        rows.emplace_back();
        // Each cell must begin with a number, as anything else throws and fails the test.
        for (std::string cell; std::getline(cells, cell, ',');) rows.back().push_back(std::stod(cell));
    }
    return rows;
}

void expectRun(const tRun& run)
{
    // Joins both streams, so that messages and results can be checked for their order.
    const std::string output = outputOf(run.arguments + " 2>&1", run.exitStatus);
    SCOPED_TRACE("run-task " + run.arguments + "\n" + output);
    // Each search begins where the last text was found, not behind it. The first text that is
    // missing ends the check, as there is no place to go on from.
    size_t position = 0;
    for (const std::string& text : run.inOrder)
        ASSERT_NE(position = output.find(text, position), std::string::npos) << "missing: " << text;
    for (const std::string& text : run.never) EXPECT_EQ(output.find(text), std::string::npos) << "unwanted: " << text;
}

const std::filesystem::path projectRoot = TESTS_DIRECTORY "/..";
constexpr const char* documents[] = {"README.md", "CONTRIBUTING.md", "docs/a-task.md", "docs/words.md"};

std::string textOfDocument(const char* name)
{
    std::ostringstream text;
    text << std::ifstream(projectRoot / name).rdbuf();
    // A file that can't be opened reads as empty and fails here, rather than passing for a
    // document without examples.
    EXPECT_NE(text.str(), "") << name;
    return text.str();
}

// What stands between each opening and the closing that follows it.
std::vector<std::string> allBetween(const std::string& text, std::string_view opening, std::string_view closing)
{
    std::vector<std::string> found;
    // Goes on behind each opening, so it comes to an end. Without a closing the rest of the text
    // is taken.
    for (size_t at = 0; (at = text.find(opening, at)) != text.npos;)
    {
        at += opening.size();
        found.push_back(text.substr(at, text.find(closing, at) - at));
    }
    return found;
}

TEST(Documents, showCommandsThatRunAsPrinted)
{
    // The README has to show the output of a plain run to the letter, so a change to that output
    // needs a change to the README.
    EXPECT_EQ(allBetween(textOfDocument("README.md"), "$ ./run-task\n", "```"), std::vector{outputOf("")});
    for (const char* name : {"README.md", "docs/a-task.md"})
    {
        std::string text = textOfDocument(name);
        // Joins commands that go on in the next line, as a shell would, so that each example ends
        // at its line's end.
        for (size_t at; (at = text.find("\\\n")) != text.npos;) text.erase(at, 2);
        const std::vector<std::string> examples = allBetween(text, "    ./run-task ", "\n");
        EXPECT_FALSE(examples.empty()) << name;
        // The redirection stands first, so that it belongs to run-task whatever the example ends
        // with. Every example has to succeed.
        for (const std::string& arguments : examples) outputOf("2>&1 " + arguments);
    }
}

TEST(Documents, linkOnlyToFilesThatExist)
{
    // Links count from the folder of their document. Each is taken for a path, so a web address or
    // an anchor would be reported as missing.
    for (const char* name : documents)
        for (const std::string& link : allBetween(textOfDocument(name), "](", ")"))
            EXPECT_TRUE(exists((projectRoot / name).parent_path() / link)) << name << ": " << link;
}

TEST(RunTask, calibratesAModuleThatCanDoSoByItself)
{
    expectRun({"calibrate", 0, {"kMOD-Q145", "before", "7.66", "Self-calibration", "after", "7.5", "nothing is left"}});
    // The refusal has to come before anything is measured, hence no "before".
    expectRun({"--module kMOD-Q142 calibrate", 1, {"can't calibrate itself"}, {"before"}});
}

TEST(RunTask, readsCountersThatAreFedSquareWaves)
{
    // All are fed 250 Hz and count for a second: 250 edges up, or 750 - 250 = 500 down. The period
    // is 1 / 250 = 0.004 s and a pulse half of it. With 24 pulses in a turn, 250 of them are 250 /
    // 24 * 360 = 3750 degrees.
    const std::pair<std::string, double> cases[] = {
        {"", 250},
        {"--set countDirection=down --set initialCount=750", 500},
        {"--set ciUsageType=frequency", 250},
        {"--set ciUsageType=period", 0.004},
        {"--set ciUsageType=pulseWidth", 0.002},
        // Of 24 pulses in a turn.
        {"--set ciUsageType=angularPosition", 3750},
    };
    for (const auto& [options, value] : cases)
    {
        const auto rows =
            csvOf("--module kMOD-Q197 read mod1/ctr0 --signal mod1/ctr0=250 " + options, "time,mod1/ctr0");
        // Allows 0.2 percent, for 250 half an edge, because the values range from milliseconds to
        // thousands.
        EXPECT_NEAR(rows.at(0).at(1), value, value / 500) << options;
    }
    expectRun(
        {"--module kMOD-Q199 read mod1/ctr0 --signal mod1/ctr0=77", 0, {"countEdges on /mod1/PFI", "77 Hz", " 77\n"}});
    // Without --signal a counter is fed 1000 Hz, so its period is 0.001 s.
    expectRun({"--module kMOD-Q199 read mod1/ctr0 --set ciUsageType=period", 0, {"period on /mod1/PFI", " 0.001\n"}});
    expectRun(
        {"read rack1/_ctr0", 0, {"countEdges on /rack1/", "square wave of 1000 Hz", " 1000\n", "nothing is left"}});
    // Both counters measure at one terminal, so a signal given for the second reaches the first,
    // too. The 1000 Hz that are fed otherwise must not show up.
    const std::string shared = "--module kMOD-Q197 read mod1/ctr0:1 --set ciUsageType=frequency --set "
                               "frequencyTerminal=/mod1/PFI0 --signal mod1/ctr1=50";
    expectRun(
        {shared, 0, {"mod1/ctr0  ", "wave of 50 Hz", " 50\n", "mod1/ctr1  ", "wave of 50 Hz", " 50\n"}, {"1000"}});
    // Two different signals can't be on one terminal, and that is told as a mistake in the command
    // line.
    expectRun({shared + " --signal mod1/ctr0=70", 2, {"differ, but both come on /mod1/PFI0"}});
    // Here it is the second input of the encoder that is shared. 50 Hz make 50 / 24 * 360 = 750
    // degrees for both.
    expectRun({"--module kMOD-Q197 read mod1/ctr0:1 --set ciUsageType=angularPosition --set "
               "positionBTerminal=/mod1/PFI5 --signal mod1/ctr1=50",
               0,
               {"mod1/ctr0  ", "50 Hz", " 750\n", "mod1/ctr1  ", "50 Hz", " 750\n"},
               {"1000"}});
    expectRun({"read rack1/_ctr0 --signal rack1/_ctr1=5", 2, {"not a counter of the task"}});
    expectRun({"read rack1/_ctr0 --signal rack1/_ctr0=-5", 2, {"a frequency from 0"}});
    expectRun({"read rack1/_ctr0 --signal rack1/_ctr0=1e7", 0, {" 10000000\n"}});
    // The same frequency that can be counted above is too fast for a position.
    expectRun({"read rack1/_ctr0 --set ciUsageType=angularPosition --signal rack1/_ctr0=1e7", 2, {"at most 1 MHz"}});
}

// A signal of 0.04 Hz has a period of 25 s, so three periods begin at 0, 25 and 50 s.
TEST(RunTask, readsAtThePaceOfTheSignalWhereNoClockSetsOne)
{
    using tRows = std::vector<std::vector<double>>;
    // Together the scans take longer than a read waits.
    EXPECT_EQ(csvOf("read rack1/_ctr0 --signal rack1/_ctr0=0.04 --set ciUsageType=period --set "
                    "sampleTimingType=implicit --set samplesPerChannel=3",
                    "time,rack1/_ctr0"),
              (tRows{{0, 25}, {25, 25}, {50, 25}}));
    EXPECT_EQ(csvOf("--module kMOD-Q199 read mod1/port0 --set sampleTimingType=changeDetection --set "
                    "risingEdgeLines=mod1/port0/line1 --set samplesPerChannel=3",
                    "time,mod1/port0"),
              (tRows{{0, 86}, {0.004, 90}, {0.008, 94}}));
    const std::string changes = "--module kMOD-Q199 read mod1/port0 --set sampleTimingType=changeDetection --set ";
    expectRun({changes + "risingEdgeLines=mod1/port0/line7",
               0,
               {"samples per channel        1000\n", "128, mean 128", "128, mean 128"},
               {"Hz"}});
}

TEST(RunTask, readsTwoChannelsUnlessItIsToldOtherwise)
{
    // Without arguments the whole default bench is shown. A ">" would mark a line of the log,
    // which only --log may bring.
    expectRun({"",
               0,
               {"kMOD-Q142", "kMOD-Q155", "asked 10000 Hz, coerced to 10000 Hz", "1000", "mod1/ai0",
                "voltage from -10 to 10 V", "fed in", "came back", "-3 to 7, mean 2", "-2.99", "mod2/ai0",
                "nothing is left behind"},
               {">"}});
    expectRun({"--module KTS-Q241", 0, {"asked 1000 Hz", "mod1/power", "came back"}});
    // The log has to tell the whole life of a task in order, from reading the calibration memory
    // to shutting down.
    expectRun({"--log",
               0,
               {"readEEPROMImage", "... (1024 bytes)\n", "Reading", "440 getTimingEngine", "> connect /rack1/",
                " -> /mod1/", "tTalsaAISubsystemSupervisor", " 2 start", "came back", " 3 stop", "Shutting down"},
               {" or "}});
}

TEST(RunTask, tellsTheStrategyOfATaskOverSeveralChassis)
{
    // Modules are numbered through all chassis, so mod3 is the first module of the second chassis
    // in both runs and the task has to span the two.
    const std::string read = " read mod1/ai0 mod3/ai0 --rate 1000 --samples 10";
    // The modules before --chassis go into the default chassis, with a synchronization module as
    // the second.
    expectRun({"--module kMOD-Q142 --module kMOD-Q211 --chassis kMOD-Q124 --module kMOD-Q142" + read,
               0,
               {"kept in step by", "tKMOD_AISyncStrategy", "came back", "nothing is left behind"}});
    expectRun(
        {"--chassis kFPX-Q109 --module kMOD-Q142 --module kMOD-Q142 --chassis kFPX-Q108 --module kMOD-Q142" + read,
         0,
         {"kept in step by", "tKMODTimeSyncStrategy", "came back", "nothing is left behind"}});
}

// What was fed into a channel and what came back, as "85 to 94, mean 89.5".
std::pair<std::string, std::string> readingOf(const std::string& arguments, const std::string& channel)
{
    // Takes the first row of the channel behind the heading, as the same name may stand further
    // up. Both parts are empty when there is none.
    const std::string output = outputOf(arguments + " 2>&1");
    const size_t row = output.find("\n  " + channel, output.find("came back"));
    if (row == output.npos) return {};
    // Columns are counted from 1 and have to follow the layout of the program's table. What was
    // fed in has 44 characters, from the 30th to the 73rd, and blanks at its end are cut.
    constexpr size_t fedColumn = 30, backColumn = 74;
    const std::string line = output.substr(row + 1, output.find('\n', row + 1) - row - 1);
    const std::string fed = line.substr(fedColumn - 1, backColumn - fedColumn);
    return {fed.substr(0, fed.find_last_not_of(' ') + 1), line.substr(backColumn - 1)};
}

TEST(RunTask, showsWhatWasFedInWhenTheSamplesWereTaken)
{
    // Chassis that keep time begin later than they are told to.
    const auto [lines, sensed] = readingOf("--chassis kFPX-Q109 --module kMOD-Q199 --chassis kFPX-Q108 --module "
                                           "kMOD-Q199 read mod1/port0 mod2/port0 --rate 1000 --samples 10",
                                           "mod2/port0");
    // The port counts up by one per scan, so ten scans from 85 end at 94, with a mean of 89.5.
    EXPECT_EQ(lines, "85 to 94, mean 89.5");
    // Would differ if the table showed the signal at the planned start and not at the actual one.
    EXPECT_EQ(sensed, lines);

    // The signal reaches 3 V some time after the start. A reference trigger wants the samples before it, too.
    for (const auto& [trigger, more, first] : {std::tuple("start", "", 3.0), {"reference", "pretriggerSamples=4", 2.1}})
    {
        // The signal is 5 V * sin(2 pi * 10 Hz * t), which passes 3 V after 10.2 ms. A start
        // trigger begins there. With the reference trigger the scans are at whole milliseconds:
        // the first above 3 V is at 11 ms, and four before it the record begins at 7 ms, with 2.13
        // V.
        std::string arguments = "--module kMOD-Q145 read mod1/ai0 --rate 1000 --samples 10 --signal mod1/ai0=0,5,10";
        for (const char* setting : {"Type=analogEdge", "AnalogEdgeSource=mod1/ai0", "AnalogEdgeLevel=3"})
            arguments += " --set " + std::string(trigger) + "Trigger" + setting;
        if (*more) arguments += std::string(" --set ") + more;
        const auto [fed, cameBack] = readingOf(arguments, "mod1/ai0");
        // Reads the number at the front of the cell, the smallest sample. The signal still rises
        // during these ten scans, so that is the first one.
        EXPECT_NEAR(std::stod(cameBack), first, 0.05) << trigger;
        EXPECT_NEAR(std::stod(fed), std::stod(cameBack), 1e-3) << trigger;
    }
}

TEST(RunTask, writesARowForEachScanWithTheSignalsThatWereFedIn)
{
    // The second module is a delta-sigma one, which coerces the rate, and the scans take more than one read.
    const auto rows = csvOf("--module kMOD-Q155 read mod2/ai1 mod1/ai3:2 --module kMOD-Q179 --rate 9000 --samples 5000 "
                            "--signal mod1/ai2:3=-1.5 --signal MOD2/ai1=1,2.5,50 --log --get sampleClockRate",
                            "time,mod2/ai1,mod1/ai3,mod1/ai2");
    // Stops here if rows are missing, before the loop checks each of them.
    ASSERT_EQ(rows.size(), 5000u);
    for (size_t scan = 0; scan < rows.size(); ++scan)
    {
        ASSERT_EQ(rows[scan].size(), 4u);
        // The 9000 Hz that were asked for became 10000 Hz, for both modules, so a scan takes 0.1
        // ms.
        ASSERT_DOUBLE_EQ(rows[scan][0], scan / 10e3);
        // The three numbers of the signal are its offset, amplitude and frequency: 1, 2.5 and 50.
        // The allowance is one code, 20 V / 2^24 here and 20 V / 2^16 for the other module.
        ASSERT_NEAR(rows[scan][1], 1 + 2.5 * std::sin(2 * std::numbers::pi * 50 * rows[scan][0]), 20.0 / (1 << 24));
        // Columns follow the command, so ai3 comes before ai2, although the signal names them the
        // other way round.
        ASSERT_NEAR(rows[scan][2], -1.5, 20.0 / 65536);
    }
}

TEST(RunTask, showsValuesInTheUnitOfTheWidestRangeOfTheUsageType)
{
    // The last number is the allowance, for most cases one code: the span of the range divided by
    // the number of codes.
    const struct
    {
        std::string module, settings;
        double signal, code;
    } cases[] = {
        {"kMOD-Q145", "", 9.9, 20.0 / 65536},
        {"kMOD-Q145", "--set aiMinimum=-0.1 --set aiMaximum=0.1", 0.0123, 0.4 / 65536},
        {"kMOD-Q144", "", -0.019, 0.04 / 65536},
        {"kMOD-Q157", "", 123.4, 1000.0 / (1 << 24)},
        {"kMOD-Q177", "--rate 2000 --samples 2", 0.024, 0.05 / (1 << 24)},
        {"kMOD-Q159", "", 0.024, 0.05 / (1 << 24)},
        {"kMOD-Q159", "--set aiUsageType=voltage", 59, 120.0 / (1 << 24)},
        {"kMOD-Q159", "--set aiUsageType=resistance", 9000, 1e-2},
        {"kMOD-Q159", "--set aiUsageType=strainGage --set bridgeConfiguration=quarterBridge", 351, 1e-3},
    };
    // Feeds both channels the same, so that a scale that is right for the first alone is noticed.
    // The signal is written with six decimals, which all of these values fit in.
    for (const auto& c : cases)
    {
        const std::string arguments = "--module " + c.module + " read mod1/ai0:1 " + c.settings +
                                      " --signal mod1/ai0:1=" + std::to_string(c.signal);
        const auto rows = csvOf(arguments, "time,mod1/ai0,mod1/ai1");
        EXPECT_NEAR(rows.at(0).at(1), c.signal, c.code) << arguments;
        EXPECT_NEAR(rows.at(0).at(2), c.signal, c.code) << arguments;
    }
}

// 7000 Hz can't be had from 80 MHz: the divisor 11428 gives 80e6 / 11428 = 7000.35 Hz. The limit
// of 0.7 V becomes 1 V on the first module and 10 V on the second. What is asked by name is
// answered in names, what is asked by number in numbers, so 10322 stands for voltage.
TEST(RunTask, setsAndGetsAttributesByNameOrNumber)
{
    expectRun(
        {"--module kMOD-Q145 --module kMOD-Q155 read mod1/ai0 mod2/ai0 --rate 7000 --samples 10 --set 6109=0.7 "
         "--set aiMinimum=-0.7 --set sampleClockActiveEdge=rising --set inputBufferSize=5000 --get sampleClockRate "
         "--get 6109 --get aiUsageType --get 1685 --get sampleClockTimebaseDivisor --get 6252 --get "
         "physicalChannelName",
         0,
         {"\nsampleClockRate = 7000.350017500875\n", "6109 = 1, 10\n", "aiUsageType = voltage\n", "1685 = 10322\n",
          "Divisor = 11428\n", "6252 = 5000\n", "physicalChannelName = mod1/ai0, mod2/ai0\n"}});
    // With --csv the answer to --get must not get into the table on standard output.
    EXPECT_EQ(outputOf("read mod1/ai0 --signal mod1/ai0=0 --get 6109 --csv 2>/dev/null"), "time,mod1/ai0\n0,0\n");
}

TEST(RunTask, saysInWordsWhyATaskIsRefused)
{
    // Each is a task that the library refuses. The words have to come in this order: the code,
    // then where it happened, which attribute, and what was asked and allowed.
    const std::pair<const char*, std::vector<std::string>> cases[] = {
        {"read mod1/ai8", {"-200170 (physicalChannelNotFound)", "channel", "mod1/ai8"}},
        {"read mod3/ai0", {"-200220 (deviceNotFound)", "mod3/ai0"}},
        {"read mod1/ai0 --set aiCoupling=ac",
         {"-200077 (valueOutOfRange)", "device", "mod1\n", "aiCoupling (100)", "requested value", "ac (10045)",
          "allowed values", "dc (10050)", "mod1/ai0"}},
        {"read mod2/ai1 --set aiMaximum=11", {"-200077", "mod2\n", "aiMaximum (6109)", "11", "-10", "10", "mod2/ai1"}},
        {"read mod1/ai0 --rate 1e9 --samples 2",
         {"task on", "mod1/ai0", "sampleClockRate (4932)", "1000000000", "maximum"}},
        {"--module kMOD-Q179 read mod1/ai0", {"-201087", "rack1", "give --rate"}},
        {"read mod1/ai0 --rate 10 --samples 2 --set inputBufferSize=1.5", {"-200077", "inputBufferSize", "1.5"}},
        {"read mod1/ai0 --get aoMaximum", {"-200452 (attributeNotSupported)", "aoMaximum (4486)"}},
        {"--module kMOD-Q199 read mod1/port0 --rate 1e12 --samples 5 --get sampleClockRate",
         {"-200077", "sampleClockRate", "1000000000000"}},
    };
    // Copies each case, since two more texts go in front of its words: the bench is cleaned up
    // before the error is told.
    for (auto [arguments, words] : cases)
    {
        words.insert(words.begin(), {"nothing is left behind", "run-task: error"});
        expectRun({arguments, 1, words});
    }
}

TEST(RunTask, writesToOutputsAndShowsWhatTheirConvertersMakeOfIt)
{
    // 1 V is 3276.8 codes, and 5 mA a quarter of the span.
    expectRun({"--module kMOD-Q190 --module kMOD-Q192 write mod2/ao3=0.005 mod1/ao1:0=1 mod1/ao2=-10 --get aoMaximum",
               0,
               {"\nmod2/ao3 = 0.005\n", "mod1/ao1 = 1.00006103515625\n", "mod1/ao0 = 1.00006103515625\n",
                "mod1/ao2 = -10\n", "aoMaximum = 0.02, 10, 10, 10", "nothing is left behind"}});
    // 50000 Hz can't be had and becomes 51200 Hz. The value is compared only to the digits that
    // rounding to a code leaves alone.
    expectRun({"--module kMOD-Q188 write mod1/ao1=-2.5 --rate 50000 --samples 2",
               0,
               {"coerced to 51200 Hz", "mod1/ao1 = -2.500000"}});
    // 3 V lie above the limit that was set, so nothing may be reported as written.
    expectRun({"--module kMOD-Q190 write mod1/ao0=3 --set aoMaximum=2.5",
               1,
               {"nothing is left behind", "-200077", "2.5", "mod1/ao0"},
               {"mod1/ao0 ="}});
    // All of these are found in the command line alone, before the task begins to write.
    for (const char* wrong :
         {"write", "write mod1/ao0", "write mod1/ao0=high", "write mod1/ao0=1 --csv", "write mod1/ai0=1"})
        expectRun({wrong, 2, {"Usage"}, {"Writing"}});
    expectRun({"write =5", 2, {"\"=5\" is not CHANNEL=VALUE"}});
}

TEST(RunTask, refusesATaskThatOutlastsTheSimulatedClock)
{
    // At 0.02 Hz a sample takes 50 s: 90000 of them are 4.5 million seconds or 52.1 days, which is
    // refused, and 79000 are 45.7 days, which still fit.
    for (const char* task : {"read mod1/ai0", "--module kMOD-Q190 write mod1/ao0=1"})
    {
        expectRun({task + std::string(" --rate 0.02 --samples 90000"), 2, {"52.1 days"}, {"advice"}});
        expectRun({task + std::string(" --rate 0.02 --samples 79000"), 0, {"done"}});
    }
}

TEST(RunTask, writesUntilTheLastSampleIsOut)
{
    expectRun({"--chassis kFPX-Q109 --module kMOD-Q190 --chassis kFPX-Q108 --module kMOD-Q190 write mod1/ao0=2.5 "
               "mod2/ao0=5 --rate 1000 --samples 10",
               0,
               {"tKMODTimeSyncStrategy", "mod1/ao0 = 2.5", "mod2/ao0 = 5"}});
    expectRun({"--module kMOD-Q190 write mod1/ao0=2.5 --set sampleTimingType=sampleClock", 0, {"mod1/ao0 = 2.5\n"}});
    // Nothing drives that terminal, so the trigger never comes and no sample gets out. The run has
    // to fail then, and must not show the value that was asked for.
    const std::string waiting = "--module kMOD-Q190 write mod1/ao0=2.5 --rate 1000 --samples 10 --set "
                                "startTriggerType=digitalEdge --set startTriggerDigitalSource=/rack1/PFI0";
    expectRun({waiting, 1, {"-200697 (sampleMissing)", "mod1/ao0"}, {"mod1/ao0 ="}});
    // The timebase ticks by itself, while nothing drives PFI0. The same task succeeds with the one
    // as its clock and fails with the other.
    const std::string clocked =
        "--module kMOD-Q199 write mod1/port0=5 --set sampleTimingType=sampleClock --set sampleClockSource=";
    expectRun({clocked + "/rack1/100kHzTimebase", 0, {"mod1/port0 = 5\n"}});
    expectRun({clocked + "PFI0", 1, {"-200697 (sampleMissing)", "mod1/port0"}, {"mod1/port0 ="}});
    // The order of the redirections matters: standard error goes to the pipe first, then standard
    // output is dropped, so only the debug output is caught.
    const std::string hint = outputOf(waiting + " 2>&1 >/dev/null", 1, "KVMRX_DEBUG_OUTPUT=1");
    EXPECT_NE(hint.find("no start trigger has come"), hint.npos) << hint;
}

TEST(RunTask, failsWhenItsOutputCannotBeWritten)
{
    // Every write to /dev/full fails for lack of space. As output is buffered, that may show only
    // when it is flushed, so each command has to look at the end as well.
    for (const char* arguments : {"", "--help", "--classes", "show", "read mod1/ai0 --csv"})
        outputOf(std::string(arguments) + " >/dev/full 2>&1", 1);
}

TEST(RunTask, takesDriverParametersAndNamesAMalformedOne)
{
    // Carries the process ID, so that tests running side by side don't overwrite each other's
    // file.
    const std::string file = testing::TempDir() + "parameters" + std::to_string(getpid());
    // Writes the file anew for each value. The stream is closed at the end of its statement,
    // before the program starts to read.
    const auto readWith = [&](const std::string& value, int exitStatus) {
        std::ofstream(file) << "[SYSTEM\\CurrentControlSet\\Services\\kvmrxk\\Parameters]\n"
                            << "EnableQ152TCMeasurementInversion = " << value << "\n";
        return outputOf("--module kMOD-Q152 read mod1/ai0 --set aiUsageType=thermocouple 2>&1", exitStatus,
                        "KVMRX_REGISTRY='" + file + "'");
    };
    // The parameter decides the sign: the reading is negative with 1 and must not be with 0, so
    // the program really reads the file.
    EXPECT_NE(readWith("1", 0).find(" -0.015625\n"), std::string::npos);
    EXPECT_EQ(readWith("0", 0).find(" -0.015625\n"), std::string::npos);
    // A quoted text and a bare word fail with different codes, but both messages have to name the
    // parameter.
    for (const auto& [value, code] : {std::pair("\"yes\"", "-50150"), std::pair("yes", "-50202")})
    {
        const std::string output = readWith(value, 1);
        EXPECT_NE(output.find(code), std::string::npos) << output;
        EXPECT_NE(output.find("EnableQ152TCMeasurementInversion"), std::string::npos) << output;
    }
    // Removed on purpose before the next run, which has to refuse a file that isn't there. An
    // empty variable, in the last run, is taken without complaint.
    std::filesystem::remove(file);
    const std::string refusal = outputOf("2>&1", 2, "KVMRX_REGISTRY='" + file + "'");
    EXPECT_NE(refusal.find("doesn't exist"), std::string::npos) << refusal;
    outputOf("read mod1/ai0 2>&1", 0, "KVMRX_REGISTRY=");
}

TEST(RunTask, showsAChassisFromStartToShutdown)
{
    expectRun({"show",
               0,
               {"kMOD-Q123 (0x7739)", "8 slots", "kMOD-Q142", "kMOD-Q155", "22.8.0f212", "Attributes",
                "fastest analog output", "samples/s", "4096, 4096, 1024, 512 bytes", "31.5 °C", "Resetting\n  done",
                "nothing is left behind"},
               {">"}});
    // Two modules that are shown quite differently: the first has a driver and a temperature of
    // its own, the second has attributes. The chassis must list no analog inputs of its own here.
    expectRun({"--module KTS-Q241 --module kMOD-Q190 show",
               0,
               {"mod2 started by", "tKMODCartridgeDriverClient", "rack1/_ctr0:3\n", "mod1/power\n",
                "Temperatures of mod1\n  sensor 1", "31.5 °C", "Resetting mod1\n  done", "mod2/ao0:3\n",
                "Attributes of mod2", "fastest analog output", "Resetting mod2\n  done"},
               {"rack1/_ai"}});
    // The bytes in the log are in little-endian order: 39 77 00 00 is the product ID 0x7739, and
    // F8 01 is 504, which makes 31.5 °C in sixteenths of a degree.
    expectRun({"show --log",
               0,
               {"Starting", "11 get product ID: 39 77 00 00", "16 start", "261 beginEEPROMRead", "266 readEEPROMBytes",
                "rack1 started by", "77 read temperatures: F8 01\n  sensor 1", "Resetting", "72 prepare reset",
                "4 resume detection\n  done", "Shutting down", "2 destroy detection thread\n  done"}});
}

TEST(RunTask, takesAnotherProductByNameOrID)
{
    // The name has a space, so it needs quotes for the shell. A product that runs no tasks can
    // still be shown.
    expectRun({"--chassis 'kMOD-Q126 Jr' show",
               0,
               {"0x77DA", "it runs no tasks\n", "Temperatures\n  not offered", "nothing is left behind"}});
    // Case doesn't matter for products, channels, attributes or their values.
    expectRun({"--module kmod-q145 read MOD1/ai0 --set AIMAXIMUM=0.1 --set AICOUPLING=DC", 0, {"kMOD-Q145"}});
    // The ID tells apart products that differ only in their connector.
    expectRun({"--module 0x72C6 read mod1/ai0 --get wiringConnectorName",
               0,
               {"kMOD-Q142 (DSUB) (0x72C6)", "wiringConnectorName = 25PinDSub\n"}});
    // With a single slot there can be no second module, even by default.
    expectRun({"show --chassis 0x773a", 0, {"kMOD-Q125", "1 slot\n", "mod1", "nothing is left behind"}, {"mod2"}});
    expectRun(
        {"--chassis 0x7903 show", 0, {"controller", "tBrimcoDriverClient", "not offered", "nothing is left behind"}});
}

TEST(RunTask, readsAndWritesLinesAsNumbers)
{
    const std::string modules = "--module kMOD-Q199 --module kMOD-Q201 ";
    using tRows = std::vector<std::vector<double>>;
    EXPECT_EQ(csvOf(modules + "read mod1/port0/line4:7 mod2/port0 --signal mod1/port0=165 --signal mod2/port0/line31=1",
                    "time,mod1/port0/line4:7,mod2/port0"),
              (tRows{{0, 10, 0xD5555555}}));
    // An offset of 200, an amplitude of 100 and 250 Hz, read four times per period, make 200, 300,
    // 200 and 100. The port has eight lines, so 300 is cut to 255.
    EXPECT_EQ(
        csvOf(modules + "read mod1/port0 --rate 1000 --samples 4 --signal mod1/port0=200,100,250", "time,mod1/port0"),
        (tRows{{0, 200}, {0.001, 255}, {0.002, 200}, {0.003, 100}}));
    // The count begins at 85, whose lowest three bits are 5, and goes up by one per scan, so these
    // lines show 5, 6, 7, 0 and so on.
    const tRows counted =
        csvOf(modules + "read mod1/port0/line0:2 --rate 3000 --samples 5000", "time,mod1/port0/line0:2");
    ASSERT_EQ(counted.size(), 5000u);
    for (size_t scan = 0; scan < counted.size(); ++scan) ASSERT_EQ(counted[scan][1], (5 + scan) % 8) << scan;

    // The second value has all 32 bits set and must not turn negative on its way.
    expectRun({modules + "write mod1/port0/line0:3=9 mod2/port0=4294967295",
               0,
               {"mod1/port0/line0:3 = 9\n", "mod2/port0 = 4294967295\n"}});
    // Four lines hold 0 to 15. Values and lines that don't exist are refused by the library, with
    // 1, while a signal for such a line is a mistake in the command line, with 2.
    expectRun({modules + "write mod1/port0/line0:3=16", 1, {"-200077"}});
    expectRun({modules + "read mod1/port0/line8", 1, {"-200170"}});
    expectRun({modules + "read mod1/port0 --signal mod1/port0/line6:8=1", 2, {"mod1/port0/line8", "is not a line"}});
    expectRun({modules + "read mod2/port0 --signal mod2/port0=4294967295", 0, {"4294967295 ", " 4294967295\n"}});
    expectRun({"--module kMOD-Q196 write mod1/port0=1", 1, {"-200012"}});
    // A port that only puts out can be read, but there is nothing to feed it.
    expectRun({"--module kMOD-Q207 read mod1/port0", 0, {"nothing: it only puts out", " 0\n"}});
    expectRun({"--module kMOD-Q207 read mod1/port0 --signal mod1/port0=3", 2, {"only puts out"}});
}

TEST(RunTask, saysWhyAProductCannotRunAndListsThoseThatExist)
{
    // Among these are an ID with a letter too many, which must not be read as the valid one before
    // it, and a module given as a chassis.
    const std::pair<const char*, const char*> refused[] = {{"nonsense", "not a known product"},
                                                           {"0x7739x", "not a known product"},
                                                           {"0x715E", "doesn't support"},
                                                           {"0x72C5", "is a module"}};
    for (const auto& [product, reason] : refused)
        expectRun({"--chassis " + std::string(product),
                   2,
                   {"kMOD-Q123 (0x7739)", "kMOD-Q126 Jr (0x77DA)         USB chassis, runs no tasks", product, reason},
                   {"Starting", "kMOD-Q142"}});
    expectRun({"--module kMOD-Q123", 2, {"kMOD-Q142 (0x72C5)", "is not a module"}, {"Starting"}});
    // That chassis has one slot, so the second module has no place.
    expectRun({"--chassis kMOD-Q125 --module kMOD-Q142 --module kMOD-Q155", 2, {"no slot left for kMOD-Q155"}});
}

TEST(RunTask, runsOnNetworkChassis)
{
    // A chassis on the network is run by a client of its own, yet has to behave like the others up
    // to the clean-up.
    expectRun({"--chassis kMOD-Q136", 0, {"nKVMRX100::tOrlenDriverClient", "mod1/ai0", "nothing is left behind"}});
    expectRun({"--chassis kMOD-Q140 show",
               0,
               {"nKVMRX100::tSorvikDriverClient", "by this host", "firmware", "nothing is left behind"}});
}

TEST(RunTask, explainsItself)
{
    expectRun({"--help", 0, {"Usage", "PRODUCT", "--log", "--classes"}, {"Starting"}});
    // Mistakes that show in the command line alone must stop it before it starts anything. Among
    // them are a rate without samples and the reverse, a signal of two numbers where one or three
    // are taken, and 4294967296, which is 2^32 and one more than an attribute ID can be.
    for (const char* wrong :
         {"--lgo", "0x7739", "--classes show", "show mod1/ai0", "show --csv", "read", "--module",
          "read mod1/ai0 --rate 10", "read mod1/ai0 --samples 10", "--rate fast", "--samples -1",
          "--signal mod1/ai0=1,2", "--signal mod1/ai0=nan", "--set aiMaximum", "--set aiMaximal=1", "--get 4294967296"})
        expectRun({wrong, 2, {"Usage"}, {"Starting"}});
    // Whether these have started anything is left open here; what matters is that no reading comes
    // back.
    for (const char* wrong : {"--set aiCoupling=sideways", "--set aiMaximum=ac", "--set aiMaximum=10V",
                              "--signal mod1/ai8=1", "--signal mod3/ai0=1"})
        expectRun({wrong, 2, {"not ", "Usage"}, {"came back"}});
}

TEST(RunTask, listsTheLibrarysClassesAndUnloadsIt)
{
    // Lists the classes in the library itself, creates and destroys them, and has to get as far as
    // unloading it.
    expectRun({"--classes",
               0,
               {"  nKVMRX100::tKMODChassisDriverClient\n", "  nKVMRX100::tNetworkVersion\n", "Created and destroyed",
                "Unloaded"},
               {"tBrimcoDriverClient"}});
}

}
