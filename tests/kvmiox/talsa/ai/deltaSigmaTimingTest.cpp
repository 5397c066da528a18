/*
 * Runs analog input tasks on simulated benches and checks how modules with different timebases
 * come to share one timebase, sample clock and sync pulse. Each test builds a bench before its
 * tasks, because the channel names refer to the bench's modules, then sets properties and reads
 * back what the driver settled on. Refused combinations are compared by error code and, where
 * given, by message text. Later tests look past the properties at the verified records, the
 * simulated connections and the logged primitive operations.
 */
#include "fixtures/timingCases.h"
#include "fixtures/traces.h"
#include "kvmior/records/inputSubsystemRecords.h"
#include "kvmior/records/syncRecords.h"
#include "sim/routing.h"

namespace
{

namespace id = attributes;
using namespace values;

// Verifies first, so the record reflects the properties set just before the call. The result
// refers to the task's own record rather than a copy.
const auto& generatorOf(tTestTask& task)
{
    return *task.verify().records<nKVMRX100::tKMODChassisSyncPulseGeneratorSettings>().at(0);
}

// The first has a timebase of 12.8 MHz, the second one of 13.1072 MHz.
tTestBench twoModules(const char* chassis = "kMOD-Q123")
{
    return {chassis, "kMOD-Q165", "kMOD-Q170"};
}

// One channel on each module. The order matters to the expected masters: mod1 leads unless the
// chosen timebase is the 13.1072 MHz one that belongs to mod2.
constexpr char16_t both[] = u"mod1/ai0, mod2/ai0";

TEST(DeltaSigmaTiming, allModulesRunFromOneTimebase)
{
    const struct
    {
        const char* chassis;
        tSettings settings;
        std::string source;
        double rate;
        std::string master;
    } cases[] = {
        {"kMOD-Q123", {}, "/mod2/ai/SampleClockTimebase", 13107200, "mod2"},
        {"kMOD-Q123", {{id::sampleClockTimebaseRate, 12.8e6}}, "/mod1/ai/SampleClockTimebase", 12.8e6, "mod1"},
        {"kMOD-Q123",
         {{id::sampleClockTimebaseSource, u"/mod1/ai/SampleClockTimebase"}},
         "/mod1/ai/SampleClockTimebase",
         12.8e6,
         "mod1"},
        {"kFPX-Q108", {}, "/rack1/13.1072MHzTimebase", 13107200, "mod2"},
        {"kFPX-Q108", {{id::sampleClockTimebaseRate, 10e6}}, "/rack1/10MHzTimebase", 10e6, "mod1"},
        {"kFPX-Q108", {{id::sampleClockTimebaseSource, u"12.8MHzTimebase"}}, "/rack1/12.8MHzTimebase", 12.8e6, "mod1"},
        {"kMOD-Q123",
         {{id::sampleClockTimebaseSource, u"PFI0"}, {id::sampleClockTimebaseRate, 12e6}},
         "/rack1/PFI0",
         12e6,
         "mod1"}};
    for (const auto& [chassis, settings, source, rate, master] : cases)
    {
        SCOPED_TRACE(source);
        tTestBench bench = twoModules(chassis);
        tTestTask task(both);
        // The case's settings come after clock(), so they are applied on top of the 5 kHz request.
        setAll(task.clock(5e3, 100), settings);
        EXPECT_EQ(task.get<std::string>(id::sampleClockTimebaseSource), source);
        EXPECT_EQ(task.get<std::string>(id::sampleClockSource), "/" + master + "/ai/SampleClock");
        EXPECT_EQ(task.get<int32_t>(id::sampleClockActiveEdge), edge::falling);
        // The unscoped entry asks for the whole task and the others for one module, so a module
        // left on its own timebase would fail here.
        for (const auto& scope : {onTiming(), onTiming(u"mod1"), onTiming(u"mod2")})
        {
            EXPECT_EQ(task.get<double>(scope, id::sampleClockTimebaseRate), rate);
            // Compared with the task's own answer, not with 5e3, since a timebase need not divide
            // evenly: 13107200 / 5000 is 2621.44, while 12.8e6 / 5000 is 2560.
            EXPECT_EQ(task.get<double>(scope, id::sampleClockRate), task.get<double>(id::sampleClockRate));
        }
    }
}

TEST(DeltaSigmaTiming, refusesClocksThatTheModulesCannotShare)
{
    tTestBench bench = twoModules();
    // Used both alone and with rates: a PFI terminal has no rate of its own, so by itself it is
    // refused with -201096.
    const tSetting external{id::sampleClockTimebaseSource, u"PFI0"};
    // A named source and a stated rate must agree: mod2's timebase runs at 13.1072 MHz, so pairing
    // it with 12.8e6 gives -200308. A module may not differ from the task either; 12e6 for the
    // task and 11e6 for mod2 gives -201089.
    expectRefusals(
        both, 5e3,
        {{{{id::sampleClockTimebaseRate, 11e6}},
          -200308,
          "166:attribute 4872 | 83:\"80MHzTimebase\" | newline | 166:attribute 4867 | 83:1.1e+07"},
         {{{id::sampleClockTimebaseSource, u"/mod2/ai/SampleClockTimebase"}, {id::sampleClockTimebaseRate, 12.8e6}},
          -200308},
         {{{id::sampleClockTimebaseSource, u"/mod1/10MHzTimebase"}, {id::sampleClockTimebaseRate, 12.8e6}}, -200308},
         {{{id::sampleClockTimebaseSource, u"20MHzTimebase"}}, -201088, "166:attribute 4872 | 83:\"20MHzTimebase\""},
         {{external}, -201096},
         {{{id::sampleClockSource, u"/rack1/PFI1", onTiming(u"mod1")}},
          -200414,
          "166:attribute 6226 | 83:\"/rack1/PFI1\""},
         {{external, {id::sampleClockTimebaseRate, 12e6}, {id::sampleClockTimebaseRate, 11e6, onTiming(u"mod2")}},
          -201089,
          "166:attribute 4867 | 83:1.1e+07"},
         {{{id::startDelay, 5.0}}, -201429, "166:attribute 6230 | 83:5 | newline | 166:attribute 6226"},
         {{{id::sampleClockSource, u"PFI0"}}, -200414, "166:attribute 6226 | 83:\"PFI0\""},
         {{{id::syncPulseSource, u"PFI0"}, {id::syncPulseExportTerminals, nameList(u"PFI1")}},
          -201092,
          "166:attribute 8764"}});

    // No clock() call here, so verification finds no sample rate to work with.
    tTestTask withoutRate(both);
    EXPECT_EQ(withoutRate.verify().takeCode(), -201087);
}

TEST(DeltaSigmaTiming, refusesARateThatIsNotThatOfTheControllersTimebase)
{
    tTestBench bench = twoModules("kFPX-Q108");
    const tSetting named{id::sampleClockTimebaseSource, u"12.8MHzTimebase"};
    // The code 0 marks a combination that must be accepted. The second entry fails although this
    // controller also has a 10 MHz timebase, because the named source fixes the rate at 12.8 MHz.
    expectRefusals(both, 5e3,
                   {{{named, {id::sampleClockTimebaseRate, 12.8e6}}, 0},
                    {{named, {id::sampleClockTimebaseRate, 10e6}}, -200308, "166:attribute 4872"}});
}

TEST(DeltaSigmaTiming, aRateOrADivisorAloneClocksTheTaskFromItsFirstVerification)
{
    // No case calls clock(); the single property has to switch the task to sample clock timing. In
    // the last one the rate follows from the divisor: 20e6 / 160 is 125 kHz.
    const std::tuple<const char*, tSetting, double> cases[] = {
        {"kMOD-Q165", {id::sampleClockRate, 25e3}, 25e3},
        {"kMOD-Q227", {id::sampleClockRate, 100e3}, 100e3},
        {"kMOD-Q227", {id::sampleClockTimebaseDivisor, 160u}, 20e6 / 160}};
    for (const auto& [module, setting, rate] : cases)
    {
        // The parentheses make a std::string first; adding the module pointer directly to a
        // literal would not compile.
        SCOPED_TRACE(module + (" " + std::to_string(setting.id)));
        tTestBench bench{module};
        tTestTask task(u"mod1/ai0");
        // Read before verification and again after it, so verifying must not change the rate.
        EXPECT_EQ(setAll(task, {setting}).get<double>(id::sampleClockRate), rate);
        EXPECT_EQ(task.get<int32_t>(id::sampleTimingType), sampleTimingType::sampleClock);
        EXPECT_EQ(task.verify().get<double>(id::sampleClockRate), rate);
    }
}

TEST(DeltaSigmaTiming, theRateOfANamedTimebaseIsNotTakenForThatOfTheNextSource)
{
    tTestBench bench = twoModules("kFPX-Q108");
    tTestTask task(both);
    task.clock(5e3, 100).set(id::sampleClockTimebaseSource, u"12.8MHzTimebase");
    EXPECT_EQ(task.get<double>(id::sampleClockTimebaseRate), 12.8e6);
    // If the 12.8 MHz derived from the previous source were kept, PFI0 would appear to have a rate
    // and this would not be refused.
    EXPECT_EQ(task.set(id::sampleClockTimebaseSource, u"PFI0").verify().takeCode(), -201096);

    // Returns to a valid, verified state, so the next change of source again starts with a derived
    // rate that must give way to the explicit 12 MHz.
    task.set(id::sampleClockTimebaseSource, u"12.8MHzTimebase").verify();
    task.set(id::sampleClockTimebaseSource, u"PFI0").set(id::sampleClockTimebaseRate, 12e6);
    EXPECT_EQ(task.get<double>(id::sampleClockTimebaseRate), 12e6);
}

// The kMOD-Q227 sits second, yet its sample clock drives the task and mod1 takes the same 12.8 MHz
// source as its timebase. Only where that source comes from depends on the chassis.
TEST(DeltaSigmaTiming, aModuleWithAReferenceClockLeadsTheOthers)
{
    for (const auto& [chassis, source] :
         {std::pair("kMOD-Q123", "/mod2/12.8MHzTimebase"), std::pair("kFPX-Q108", "/rack1/12.8MHzTimebase")})
    {
        tTestBench bench{chassis, "kMOD-Q165", "kMOD-Q227"};
        tTestTask task(both);
        EXPECT_EQ(task.clock(12.5e3, 100).get<std::string>(id::dsaTimebaseSource), source);
        EXPECT_EQ(task.get<double>(id::dsaTimebaseRate), 12.8e6);
        EXPECT_EQ(task.get<std::string>(onTiming(u"mod1"), id::sampleClockTimebaseSource), source);
        EXPECT_EQ(task.get<std::string>(id::sampleClockSource), "/mod2/ai/SampleClock");
        EXPECT_EQ(task.read(100).at(0).size(), 100u);
    }

    tTestBench bench{"kMOD-Q227"};
    expectRefusals(u"mod1/ai0", 12.5e3,
                   {{{{id::dsaTimebaseRate, 11e6}},
                     -200744,
                     "166:attribute 4886 | 83:\"\" | newline | 166:attribute 4885 | 83:1.1e+07"},
                    {{{id::dsaTimebaseSource, u"20MHzTimebase"}}, -200415, "166:attribute 4886 | 83:\"20MHzTimebase\""},
                    {{{id::dsaTimebaseSource, u"PFI0"}}, -200735}});
}

TEST(DeltaSigmaTiming, theSyncPulseIsGeneratedOrTakenFromItsSource)
{
    // A line of -1 stands for one not yet resolved at verification. Naming SyncPulse3 fixes the
    // line at 3 and routes it straight to the slot, without passing through SyncPulse0.
    const struct
    {
        const char16_t* source;
        uint32_t generates;
        int32_t line;
        const char* connection;
    } cases[] = {{nullptr, 1, -1, "/rack1/Software -> /rack1/SyncPulse0"},
                 {u"OnboardClock", 1, -1, "/rack1/Software -> /rack1/SyncPulse0"},
                 {u"PFI0", 0, -1, "/rack1/PFI0 -> /rack1/SyncPulse0"},
                 {u"SyncPulse3", 0, 3, "/rack1/SyncPulse3 -> /rack1/Slot2/ConvertPulse (2)"}};
    for (const auto& [source, generates, line, connection] : cases)
    {
        SCOPED_TRACE(connection);
        tTestBench bench = twoModules("kFPX-Q108");
        tTestTask task(both);
        task.clock(5e3, 100);
        // A null source leaves the property untouched, which keeps the type automatic. Naming
        // OnboardClock gives the same generated pulse but reports a digital edge.
        if (source) task.set(id::syncPulseSource, source);
        EXPECT_EQ(task.get<int32_t>(id::syncPulseType), source ? syncPulseType::digitalEdge : syncPulseType::automatic);
        const auto& generator = generatorOf(task);
        EXPECT_EQ(std::tuple(generator.generatesPulse, generator.resource.getIndex(), generator.lineIsUnresolved != 0),
                  std::tuple(generates, line, line < 0));
        task.commit();
        EXPECT_TRUE(isConnected(connection));
    }
}

TEST(DeltaSigmaTiming, syncPulseAndTimebaseAreExportedUntilThatIsTakenBack)
{
    tTestBench bench = twoModules("kFPX-Q108");
    tTestTask task(both);
    task.clock(5e3, 100)
        .set(id::syncPulseExportTerminals, nameList(u"PFI1"))
        .set(id::sampleClockTimebaseExportTerminals, nameList(u"/mod1/port1line3"))
        .commit();
    // The source end is asked of the task, so the check does not depend on which sync pulse line
    // was chosen.
    EXPECT_TRUE(isConnected(task.get<std::string>(id::syncPulseTerminal) + " -> /rack1/PFI1"));
    // Reads the connections afresh at each call and matches only the destination, so an export
    // left behind from any source still counts.
    const auto exports = [] {
        return std::ranges::count_if(nSimulation::connections(), [](const std::string& made) {
            return made.ends_with("PFI1") || made.ends_with("port1line3HF");
        });
    };
    EXPECT_EQ(exports(), 2);

    // Setting an empty list withdraws an export, and the following commit must remove both
    // connections.
    const tVector<tCaseInsensitiveWString> none;
    task.set(id::syncPulseExportTerminals, none).set(id::sampleClockTimebaseExportTerminals, none).commit();
    EXPECT_EQ(exports(), 0);
}

// Delays are given in seconds but the generator counts whole milliseconds: 0.0003 s becomes 1 ms
// and 7.5 s becomes 7500.
TEST(DeltaSigmaTiming, theStartWaitsForTheModulesInWholeMilliseconds)
{
    tTestBench bench{"kMOD-Q155", "kMOD-Q165", "", "kMOD-Q170"};
    tTestTask task(u"mod1/ai0, mod2/ai0, mod3/ai0");
    task.clock(5e3, 100).set(id::addedModuleDelay, 3e-4);
    for (const char16_t* module : {u"mod2", u"mod3"})
        EXPECT_NEAR(task.get<double>(onTiming(module), id::syncPulseMinimumDelay), 3e-4, 1e-5);
    EXPECT_EQ(task.get<double>(id::syncPulseMinimumDelay), 1e-3);
    EXPECT_EQ(generatorOf(task).delayMilliseconds, 1u);
    // Bits 1 and 3 are the positions, counted from zero, of the kMOD-Q165 and kMOD-Q170 in the
    // bench's list; the kMOD-Q155 is not part of this subsystem.
    EXPECT_EQ(task.records<nKVMRX100::tTalsaAISubsystemSettings>().at(0)->subsystem.slotMask, 0b1010u);

    EXPECT_EQ(generatorOf(task.set(id::syncPulseDelay, 7.5)).delayMilliseconds, 7500u);
    // Half a millisecond lies below the task's minimum, so it reads back as 1 ms.
    EXPECT_EQ(task.set(id::syncPulseDelay, 5e-4).get<double>(id::syncPulseDelay), 1e-3);
}

TEST(DeltaSigmaTiming, theSyncPulseLineIsSetUpBeforeItsRoutesAndFiredBeforeTheEngineStarts)
{
    tTestBench bench = twoModules();
    tTestTask task(both);
    // Runs through start and release, so the log holds the teardown steps as well.
    task.clock(5e3, 100).start().unreserve();
    std::string steps;
    for (const nSimulation::tLogEntry& entry : bench.log(tRequest::primitiveOperation))
    {
        const bool isGenerator = entry.target.find("SyncPulseGenerator") != entry.target.npos;
        // Drops code 440 entirely and folds a run of 450 entries into one, which works because
        // each token ends in a space that the suffix test includes.
        if (isGenerator || entry.target.find("AISubsystem") != entry.target.npos)
            if (entry.code != 440 && (entry.code != 450 || !steps.ends_with("G450 ")))
                steps += (isGenerator ? "G" : "S") + std::to_string(entry.code) + " ";
    }
    // G marks the generator and S the input subsystem. The generator goes first for codes 1 and
    // 4100 but last for 4101 and 4. The whole string is compared, so an added, missing or
    // reordered operation fails the test.
    EXPECT_EQ(steps, "G450 G1 S1 S4106 G4100 S4100 S2 S3 S4101 G4101 S4 G4 ");
}

}
