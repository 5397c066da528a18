// Runs the program behind run-task, which opens the real shared library.
#include <gtest/gtest.h>

#include <sys/wait.h>

namespace
{

struct tRun
{
    const char* arguments;
    int exitStatus;
    std::vector<std::string> inOrder;
    std::vector<std::string> never{};
};

void expectRun(const tRun& run)
{
    FILE* pipe = popen(("'" RUN_TASK "' " + std::string(run.arguments) + " 2>&1").c_str(), "r");
    ASSERT_NE(pipe, nullptr);
    std::string output;
    for (int c; (c = std::fgetc(pipe)) != EOF;) output += static_cast<char>(c);
    const int ending = pclose(pipe);

    SCOPED_TRACE("run-task " + std::string(run.arguments) + "\n" + output);
    EXPECT_EQ(WIFEXITED(ending) ? WEXITSTATUS(ending) : -1, run.exitStatus);
    size_t position = 0;
    for (const std::string& text : run.inOrder)
        ASSERT_NE(position = output.find(text, position), std::string::npos) << "missing: " << text;
    for (const std::string& text : run.never) EXPECT_EQ(output.find(text), std::string::npos) << "unwanted: " << text;
}

TEST(RunTask, showsAChassisFromStartToShutdown)
{
    expectRun({"",
               0,
               {"kMOD-Q123 (0x7739)", "8 slots", "kMOD-Q142", "kMOD-Q155", "22.8.0f212", "Attributes",
                "fastest analog output", "samples/s", "4096, 4096, 1024, 512 bytes", "31.5 °C", "Resetting\n  done",
                "nothing is left behind"},
               {">"}});
    expectRun({"--log",
               0,
               {"Starting", "11 get product ID: 39 77 00 00", "16 start\n  started by",
                "77 read temperatures: F8 01\n  sensor 1", "Resetting", "72 prepare reset",
                "4 resume detection\n  done", "Shutting down", "2 destroy detection thread\n  done"}});
}

TEST(RunTask, takesAnotherProductByNameOrID)
{
    expectRun({"'kMOD-Q126 Jr'", 0, {"0x77DA", "Temperatures\n  not offered", "nothing is left behind"}});
    expectRun({"0x773a", 0, {"kMOD-Q125", "1 slot\n", "mod1", "nothing is left behind"}, {"mod2"}});
    expectRun({"0x7903", 0, {"controller", "tBrimcoDriverClient", "not offered", "nothing is left behind"}});
}

TEST(RunTask, saysWhyAProductCannotRunAndListsThoseThatExist)
{
    const std::pair<const char*, const char*> refused[] = {{"nonsense", "not a known product"},
                                                           {"0x7739x", "not a known product"},
                                                           {"0x715E", "doesn't support"},
                                                           {"0x72C5", "is a module"},
                                                           {"0x755F", "no driver classes"}};
    for (const auto& [product, reason] : refused)
        expectRun({product, 2, {product, reason, "0x7739  kMOD-Q123"}, {"Starting", "kMOD-Q142"}});
}

TEST(RunTask, explainsItself)
{
    expectRun({"--help", 0, {"Usage", "PRODUCT", "--log", "--classes"}, {"Starting"}});
    for (const char* wrong : {"--lgo", "0x7739 0x773A", "--classes 0x7739"})
        expectRun({wrong, 2, {"Usage"}, {"Starting"}});
}

TEST(RunTask, listsTheLibrarysClassesAndUnloadsIt)
{
    expectRun({"--classes",
               0,
               {"  nKVMRX100::tKMODChassisDriverClient\n", "  nKVMRX100::tNetworkVersion\n", "Created and destroyed",
                "Unloaded"},
               {"tBrimcoDriverClient"}});
}

}
