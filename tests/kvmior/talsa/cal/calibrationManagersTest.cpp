/*
 * Runs calibration managers against simulated modules and judges them by what the modules read
 * afterwards and by the bytes left in EEPROM and stored image. A module is either self-calibrated
 * in one call, or calibrated in a session: open yields a token, givePoint supplies a value, and
 * commit stores it or discard drops it. The bench collects errors in one status that takeCode
 * reads and empties; a pending error would otherwise spill into the next check. Later tests cut
 * calibrations off midway, refuse memory and damage constants to see what survives.
 */
#include "fixtures/tScratchRegistry.h"
#include "kvaqxfu/tTokenManager.h"
#include "kvmiorlp/moduleCaps.h"
#include "os/iClock.h"
#include "tCalibratedModule.h"

#include <thread>

using namespace nSimulation;
using namespace std::chrono_literals;
using values::calibrationStepKind::measurementStep;
using values::calibrationStepKind::temperaturePoint;

namespace
{

// These are the type arguments of getCalibrationDate and getCalibrationTemperature. A 2 is refused
// with -50003.
constexpr uint32_t self = 0, external = 1;
// Byte offsets into the EEPROM image. The constants start at 88 + 15 = 103; the first eight bytes
// of the block belong to the date, which is unknown once they are zero.
constexpr size_t externalBlock = 88, externalConstants = externalBlock + 15;
// The gain error alone makes 7 V read as about 7.14 V, which is why the tests take a reading above
// 7.1 for an uncorrected module.
constexpr tConverterErrors drift{.gain = 0.02, .offset = 37};
// One code of a 16-bit converter over 20 V is about 0.305 mV, so three are about 0.92 mV.
constexpr double threeCodesOfTenVolts = 3 * 20.0 / 65536;

void expectRightOnEveryRange(tCalibratedModule& bench)
{
    // The tolerance shrinks with the range: on 0.2 V it is a fiftieth of that on 10 V, about 0.018
    // mV.
    for (const double limit : {10.0, 5.0, 1.0, 0.2})
        for (const double share : {-0.9, 0.0, 0.7})
            EXPECT_NEAR(bench.readingOf(share * limit, limit), share * limit, threeCodesOfTenVolts * limit / 10);
}

TEST(SelfCalibratingModules, readRightAgainInNewTasksAndAfterANewStart)
{
    for (const char* product : {"kMOD-Q145", "kMOD-Q146", "KTS-Q237"})
        for (const bool inSession : {false, true})
        {
            SCOPED_TRACE(product + std::string(inSession ? " in a session" : ""));
            tCalibratedModule bench(product);
            ASSERT_TRUE(bench.manager) << bench.status.code();
            setConverterErrors(bench.module, "ai1", drift);
            // An LM50 gives 0.5 V plus 10 mV per degree, so 0.463 V means -3.7 degrees. The stored
            // value loses its fraction towards zero, hence the -3 below.
            setSignal(bench.module, "_boardTempSensor_vs_aignd", constant(0.463));
            // Moves the clock well past the factory's calibration date, so that old and new dates
            // can be told apart.
            bench.clock.sleep(1000h);
            const int64_t began = clockInUse().absoluteTime().seconds;
            EXPECT_GT(bench.readingOf(7, 10), 7.1);

            if (inSession)
            {
                // The signal and the value given for it must agree, since the adjustment takes the
                // 5.1 as the true voltage of the reference.
                setSignal(bench.module, "_calref_vs_aignd", constant(5.1));
                bench.open();
                bench.givePoint(measurementStep, 5.1);
                // This selects the other area.
                bench.manager->getCalibrationDate(self, bench.status);
                // The point has been accepted but not committed, so tasks must go on using the old
                // constants.
                EXPECT_GT(bench.readingOf(7, 10), 7.1);
                bench.commit();
            }
            else
                bench.manager->selfCalibrate(bench.status);
            ASSERT_EQ(bench.takeCode(), 0);
            expectRightOnEveryRange(bench);

            // With a factory image in place of the stored one, the right readings after the
            // restart can only come from the EEPROM.
            storedImage(bench.module) = newEEPROMImage(*productOf(bench.module), 0);
            bench.restart();
            ASSERT_EQ(bench.takeCode(), 0);
            expectRightOnEveryRange(bench);
            EXPECT_NEAR(bench.manager->getCalibrationDate(self, bench.status).seconds, began, 5);
            // Self-calibration leaves the external date alone, while a session renews both dates.
            // The temperatures follow the same pattern: 23 is the factory's external value.
            EXPECT_EQ(bench.manager->getCalibrationDate(external, bench.status).seconds >= began, inSession);
            EXPECT_EQ(bench.manager->getCalibrationTemperature(self, bench.status), -3);
            EXPECT_EQ(bench.manager->getCalibrationTemperature(external, bench.status), inSession ? -3 : 23);
            EXPECT_EQ(bench.takeCode(), 0);
        }
}

TEST(SelfCalibratingModules, readRightAgainInATaskThatIsKept)
{
    for (const bool keepsExperts : {false, true})
    {
        tCalibratedModule bench("kMOD-Q145");
        setConverterErrors(bench.module, "ai1", drift);
        setSignal(bench.module, "ai1", constant(7));
        tTestTask task(u"mod1/ai1");
        task.task.keepsExperts = keepsExperts;
        EXPECT_GT(task.range(-10, 10).read().at(0).at(0), 7.1);
        // The task object lives on but gives up its reservation for the calibration. Its next read
        // has to use the new constants, whether or not it keeps its experts.
        task.unreserve();
        bench.manager->selfCalibrate(bench.status);
        EXPECT_EQ(bench.takeCode(), 0);
        EXPECT_NEAR(task.read().at(0).at(0), 7, threeCodesOfTenVolts);
    }
}

TEST(SelfCalibratingModules, goByTheReferenceOfTheirLastAdjustmentAndCanReturnToIt)
{
    tCalibratedModule bench("kMOD-Q145");
    // Teaches the module that its reference is 5.1 V. A later self-calibration that assumed 5 V
    // would be off by 2 percent, far beyond the tolerance.
    setSignal(bench.module, "_calref_vs_aignd", constant(5.1));
    bench.open();
    bench.givePoint(measurementStep, 5.1);
    bench.commit();

    setConverterErrors(bench.module, "ai1", drift);
    bench.manager->selfCalibrate(bench.status);
    expectRightOnEveryRange(bench);

    setConverterErrors(bench.module, "ai1", {});
    // The constants still correct a gain error that no longer exists: 7 / 1.02 is about 6.86. The
    // adjustment above was made without converter errors, so restoring its constants makes the
    // readings right again.
    EXPECT_LT(bench.readingOf(7, 10), 6.9);
    bench.manager->restoreExternalCalibration(bench.status);
    expectRightOnEveryRange(bench);
    EXPECT_EQ(bench.takeCode(), 0);
}

TEST(SelfCalibratingModules, storeNothingOfWhatIsRefusedOrDiscarded)
{
    using B = tCalibratedModule&;
    const auto adjustAndCommit = [](B b, double reference) {
        b.open();
        b.givePoint(measurementStep, reference);
        // The refusal is set aside so that commit runs with a clear status and really gets the
        // chance to store something. It is merged back afterwards for the comparison of codes.
        const tStatus2 refusal = std::exchange(b.status, {});
        b.commit();
        b.status.merge(refusal);
    };
    const auto selfCalibrate = [](B b) { b.manager->selfCalibrate(b.status); };
    // Each row runs on a new bench with its own expected code, and a 0 also means that nothing may
    // have been stored. The reference rows show two separate checks: 9.001 is outside the
    // permitted range, whereas 9 is inside it but does not fit the reference measured.
    const struct
    {
        const char* what;
        std::function<void(B)> run;
        int32_t code;
    } cases[] = {
        {"gain beyond its limits",
         [&](B b) {
             setConverterErrors(b.module, "ai1", {0.08, 0}), selfCalibrate(b);
         },
         -200545},
        {"offset beyond its limits",
         [&](B b) {
             setConverterErrors(b.module, "ai1", {0, 4000}), selfCalibrate(b);
         },
         -200545},
        {"dead reference", [&](B b) { setSignal(b.module, "_calref_vs_aignd", constant(0)), selfCalibrate(b); },
         -200545},
        {"wrong reference, at the bound", [&](B b) { adjustAndCommit(b, 9); }, -200546},
        {"reference beyond the bound", [&](B b) { adjustAndCommit(b, 9.001); }, -200153},
        {"reference that is no number", [&](B b) { adjustAndCommit(b, std::nan("")); }, -200153},
        {"a good point, then a bad one",
         [](B b) {
             // The bad point has to cancel the good one before it. The commit that follows reports
             // no error and still must not write the constants of the first point.
             b.open(), b.givePoint(measurementStep, 5), b.givePoint(measurementStep, 2);
             EXPECT_EQ(b.takeCode(), -200546);
             b.commit();
         },
         0},
        {"other step", [](B b) { b.givePoint(temperaturePoint, 5); }, -200445},
        {"wrong password", [](B b) { b.open(u"kv"); }, -200110},
        {"no session", [](B b) { b.givePoint(measurementStep, 5), b.commit(); }, -200112},
        {"adjusted before the session", [](B b) { b.givePoint(measurementStep, 5), b.open(), b.commit(); }, 0},
        {"wrong token", [](B b) { b.open(), b.givePoint(measurementStep, 5), ++b.token, b.commit(); }, -200112},
        {"discarded", [](B b) { b.open(), b.givePoint(measurementStep, 5), b.discard(); }, 0},
    };
    for (const auto& each : cases)
    {
        SCOPED_TRACE(each.what);
        tCalibratedModule bench("kMOD-Q145");
        setConverterErrors(bench.module, "ai1", drift);
        // Taken after the converter errors are set and before the case runs, as the yardstick for
        // both comparisons below.
        const tBytes before = bench.eeprom;
        each.run(bench);
        EXPECT_EQ(bench.takeCode(), each.code);
        // Ending the manager first also catches anything it would write while closing down.
        bench.endManager();
        EXPECT_TRUE(bench.eeprom == before);
        EXPECT_TRUE(storedImage(bench.module) == before);
    }
}

TEST(SelfCalibratingModules, keepAnAdjustmentUntilItsSessionEnds)
{
    tCalibratedModule bench("kMOD-Q145");
    setConverterErrors(bench.module, "ai1", drift);
    // The discarded round comes first, so the module is still uncorrected when the second one
    // begins.
    for (const bool isStored : {false, true})
    {
        bench.open();
        bench.givePoint(measurementStep, 5);
        ASSERT_EQ(bench.takeCode(), 0);
        // While a session is open, self-calibration is turned away with -224628, as it would
        // compete for the same constants. After the loop it works again.
        bench.manager->selfCalibrate(bench.status);
        EXPECT_EQ(bench.takeCode(), -224628);
        isStored ? bench.commit() : bench.discard();
        // The reading is right exactly if the adjustment was committed; after a discard it is as
        // wrong as before.
        EXPECT_EQ(std::abs(bench.readingOf(7, 10) - 7) < threeCodesOfTenVolts, isStored);
    }
    bench.manager->selfCalibrate(bench.status);
    EXPECT_EQ(bench.takeCode(), 0);
}

TEST(CalibrationManagers, keepTheirSessionOverDaysAndResets)
{
    for (const char* product : {"kMOD-Q145", "kMOD-Q142"})
        for (const char* device : {"mod1", "rack1"})
        {
            SCOPED_TRACE(product + std::string(" after a reset of ") + device);
            tCalibratedModule bench(product);
            // The first product can be adjusted with a reference voltage. The other can merely be
            // verified, and takes a temperature as its point.
            const bool isAdjustable = productOf(bench.module)->calibrationCaps->supportsAdjustment;
            const auto givePoint = [&] {
                isAdjustable ? bench.givePoint(measurementStep, 5) : bench.givePoint(temperaturePoint, 30);
            };
            const auto waitAndReset = [&] {
                // Four days pass and the module or its chassis is reset, both before and after the
                // point is given. Neither may end the session or lose the point.
                bench.clock.sleep(100h);
                createClientOf(bench.device(device), bench.status)->reset(bench.status);
            };
            if (isAdjustable) setConverterErrors(bench.module, "ai1", drift);
            bench.open();
            waitAndReset();
            givePoint();
            waitAndReset();
            EXPECT_EQ(bench.takeCode(), 0);
            // This is 100 hours after the point was given, so a date within five seconds of it
            // shows that the time of the commit is stored.
            const int64_t end = clockInUse().absoluteTime().seconds;
            bench.commit();
            EXPECT_EQ(bench.takeCode(), 0);
            EXPECT_NEAR(bench.manager->getCalibrationDate(external, bench.status).seconds, end, 5);
            // A module that was only verified has no new constants, so its looser bound just shows
            // that it still reads properly.
            EXPECT_NEAR(bench.readingOf(7, 10), 7, isAdjustable ? threeCodesOfTenVolts : 0.01);
            EXPECT_TRUE(storedImage(bench.module) == bench.eeprom);
            EXPECT_EQ(bench.takeCode(), 0);
        }
}

TEST(CalibrationManagers, haveStoredWhatTheySayWhileAnotherThreadResetsTheModule)
{
    tCalibratedModule bench("kMOD-Q142");
    // Both threads use this flag, so it has to be atomic.
    std::atomic<bool> isOver = false;
    std::thread other([&] {
        while (!isOver)
        {
            // The resetting thread has its own status, since bench.status belongs to the main
            // thread and is not to be shared.
            tStatus2 ofTheReset;
            createClientOf(bench.module, ofTheReset)->reset(ofTheReset);
        }
    });
    // The temperature differs in each round, so a value left over from the round before cannot
    // pass for the new one.
    for (int degrees = 1; degrees <= 40; ++degrees)
    {
        bench.open();
        bench.givePoint(temperaturePoint, degrees);
        bench.commit();
        EXPECT_EQ(bench.manager->getCalibrationTemperature(external, bench.status), degrees);
        EXPECT_EQ(bench.takeCode(), 0);
    }
    // The thread must be joined before its object is destroyed, or the program would be
    // terminated. The loop above therefore uses EXPECT, which does not leave the function.
    isOver = true;
    other.join();
}

// Each run starts from the factory's constants.
void expectNoCutOffToPassForGood(tRequest kind, uint32_t stride,
                                 const std::function<void(tCalibratedModule&)>& calibrate)
{
    tCalibratedModule bench("kMOD-Q145");
    setConverterErrors(bench.module, "ai1", drift);
    const tBytes factory = bench.eeprom;
    // Kept to compare exactly: later a reading has to equal this one or be right, and nothing in
    // between is accepted.
    const double old = bench.readingOf(7, 10);
    const auto dateOf = [&](uint32_t type) { return bench.manager->getCalibrationDate(type, bench.status).seconds; };
    const int64_t oldDate = dateOf(external);
    bench.clock.sleep(1000h);
    // Run n refuses the nth request of the given kind. The runs go on, stride by stride, until the
    // calibration finishes before its refusal is reached.
    for (uint32_t n = 1;; n += stride)
    {
        SCOPED_TRACE("request " + std::to_string(n));
        bench.clearLog();
        bench.refuse(kind, n, scriptedRefusal);
        calibrate(bench);
        // Has to be asked before the scripts are cleared, because clearing them also removes a
        // refusal that is still pending.
        const bool wasCutOff = !bench.isRefusalPending();
        bench.clearScripts();
        const int32_t code = bench.takeCode();
        // A refused request need not fail the calibration, but if it reports success the readings
        // must bear that out.
        if (code == 0)
        {
            EXPECT_NEAR(bench.readingOf(7, 10), 7, threeCodesOfTenVolts);
        }
        EXPECT_EQ(bench.leftovers(), std::vector<std::string>());

        // As if the computer had failed too: the next start has only the EEPROM to go by.
        const tBytes left = bench.eeprom;
        bench.endManager();
        // Ending the manager may still write, so the bytes found at the moment of the cut-off are
        // put back.
        bench.eeprom = left;
        storedImage(bench.module) = factory;
        bench.restart();
        const int32_t finding = bench.takeCode();
        const double reading = bench.readingOf(7, 10);
        EXPECT_TRUE(reading == old || std::abs(reading - 7) < threeCodesOfTenVolts) << reading;
        // A start may warn about the constants with one of these two codes, but just after a
        // calibration that had itself reported an error.
        EXPECT_TRUE(finding == 0 || (code < 0 && (finding == 200046 || finding == 200047))) << finding;
        // A new date must not vouch for the old constants. An adjustment's are in the external area first.
        const bool hasOldAdjustment =
            std::equal(&left[externalConstants], &left[externalConstants + 8], &factory[externalConstants]);
        // Old constants without a warning are acceptable as long as both dates are the old ones
        // too. Runs whose external constants have already changed are left out, as the new date
        // then belongs to the new constants.
        if (finding == 0 && reading == old && hasOldAdjustment)
        {
            EXPECT_TRUE(dateOf(self) == oldDate && dateOf(external) == oldDate);
        }
        bench.eeprom = storedImage(bench.module) = factory;
        if (wasCutOff) continue;
        EXPECT_EQ(code, 0);
        // At least one run must have been cut off, or the loop would have proved nothing.
        EXPECT_GT(n, 1u);
        return;
    }
}

TEST(SelfCalibratingModules, neverPassACalibrationThatWasCutOffForAGoodOne)
{
    const auto bySelf = [](tCalibratedModule& bench) { bench.manager->selfCalibrate(bench.status); };
    const auto inSession = [](tCalibratedModule& bench) {
        bench.open();
        bench.givePoint(measurementStep, 5);
        // Commit is called even after a failed point, with a clear status, so that the session
        // ends. A token of 0 means that open failed and there is no session to end.
        const tStatus2 soFar = std::exchange(bench.status, {});
        if (bench.token != 0) bench.commit();
        bench.status.merge(soFar);
    };
    // Most requests are those of six like tasks, so every so many of them do.
    expectNoCutOffToPassForGood(tRequest::primitiveOperation, 7, bySelf);
    expectNoCutOffToPassForGood(tRequest::primitiveOperation, 11, inSession);
    expectNoCutOffToPassForGood(tRequest::runtimeStep, 13, inSession);
    expectNoCutOffToPassForGood(tRequest::storeLookUp, 41, bySelf);
}

TEST(CalibrationManagers, reportAVerificationThatWasCutOffUnlessItIsStored)
{
    tCalibratedModule bench("kMOD-Q142");
    const tBytes factory = bench.eeprom;
    const auto verify = [&] {
        // Both copies go back to the factory's state, so a 30 found after this run cannot come
        // from an earlier one.
        bench.eeprom = storedImage(bench.module) = factory;
        bench.open();
        bench.givePoint(temperaturePoint, 30);
        bench.commit();
        return bench.takeCode();
    };
    bench.refuseEachInTurn(tRequest::primitiveOperation, verify, [&](const tLogEntry&, int32_t code) {
        EXPECT_EQ(bench.leftovers(), std::vector<std::string>());
        // A reported error is enough. If the verification claims success, its temperature must be
        // stored and the two copies must agree.
        if (code != 0) return;
        EXPECT_EQ(bench.manager->getCalibrationTemperature(self, bench.status), 30);
        EXPECT_TRUE(storedImage(bench.module) == bench.eeprom);
    });
}

TEST(CalibrationManagers, doNotPassDamagedConstantsOffAsSound)
{
    // The first product copies external constants by restoring them, the second by committing a
    // session without a point. The lambdas capture nothing, so they convert to plain function
    // pointers.
    const std::pair<const char*, void (*)(tCalibratedModule&)> cases[] = {
        {"kMOD-Q145", [](tCalibratedModule& b) { b.manager->restoreExternalCalibration(b.status); }},
        {"kMOD-Q142", [](tCalibratedModule& b) { b.open(), b.commit(); }}};
    for (const auto& [product, copyToTheSelfCalibration] : cases)
        for (const bool isOverridden : {false, true})
        {
            SCOPED_TRACE(product);
            tScratchRegistry registry;
            // The override concerns errors in loading the EEPROM. It must not let damaged
            // constants be copied, so both settings expect the same -200152.
            registry.set(nKVRTK100::driverParameters::overrideEEPROMLoadingError, isOverridden);
            tCalibratedModule bench(product);
            const tBytes sound = bench.eeprom;
            // Flips one bit in the first byte of the external constants, after the start has read
            // them in sound condition.
            bench.eeprom[externalConstants] ^= 1;
            const tBytes damaged = bench.eeprom;
            copyToTheSelfCalibration(bench);
            EXPECT_EQ(bench.takeCode(), -200152);
            bench.endManager();
            // The damaged bytes must stay as they were. A rewritten block could make them look
            // valid.
            EXPECT_TRUE(bench.eeprom == damaged);
            EXPECT_TRUE(storedImage(bench.module) == sound);
        }
}

TEST(SelfCalibratingModules, tellTheRangeOfTheirReferenceAndOfferNoPoints)
{
    tCalibratedModule bench("kMOD-Q145");
    // 0.5 V lies below the permitted 1 to 9 V, and the description has to name both limits.
    bench.givePoint(measurementStep, 0.5);
    EXPECT_EQ(descriptionText(std::exchange(bench.status, {})), "179:1 | 180:9");

    for (const char* product : {"kMOD-Q145", "kMOD-Q142"})
    {
        struct : nKVVLU100::iValueReceiver
        {
            // Fails the test if a data point arrives, although the call itself is expected to end
            // in -200445.
            void setValue(const nKVVLU100::iValue&, tStatus2&) override { ADD_FAILURE(); }
        } points;
        tCalibratedModule other(product);
        castTo<nKVCLB110::iCalibrationDataPointStrategy>(other.manager)->getDataPoints({}, points, other.status);
        EXPECT_EQ(other.takeCode(), -200445);
    }
}

TEST(SelfCalibratingModules, doSoInANetworkChassisButNotFromAnotherComputer)
{
    for (const bool isRemote : {false, true})
    {
        tStartedModule bench{"kMOD-Q136", "kMOD-Q145"};
        // Moves every device of the bench to another host, so the module no longer belongs to this
        // computer.
        if (isRemote)
            for (tDevice& device : bench.devices()) device.host = bench.addHost("far").name;
        setConverterErrors(bench.module, "ai1", drift);
        const tBytes before = bench.eeprom;
        auto* broker = bench.ask<nKVCLB100::iCalibrationManagerBroker>();
        broker->createCalibrationManager(bench.status)->selfCalibrate(bench.status);
        // The broker made the manager, so it is also the one to destroy it.
        broker->destroyCalibrationManager(bench.status);
        EXPECT_EQ(bench.takeCode(), isRemote ? -50150 : 0);
        // For the remote module the refusal must leave the stored image unchanged; for the local
        // one the image has to differ.
        EXPECT_EQ(storedImage(bench.module) == before, isRemote);
    }
}

TEST(SelfCalibratingModules, reportALackOfMemory)
{
    tCalibratedModule bench("kMOD-Q145");
    setConverterErrors(bench.module, "ai1", drift);
    const tBytes factory = bench.eeprom;
    // Refuses the 1st, 98th, 195th allocation and so on, until a run gets through without reaching
    // its refusal.
    for (uint32_t n = 1, refused = true; refused; n += 97)
    {
        SCOPED_TRACE("allocation " + std::to_string(n));
        bench.eeprom = storedImage(bench.module) = factory;
        bench.clearLog();
        nAllocationScript::refuse(n);
        bench.manager->selfCalibrate(bench.status);
        // Asked before refuse(0) below, which withdraws a refusal that was not used.
        refused = !nAllocationScript::isRefusalPending();
        nAllocationScript::refuse(0);
        // A run may survive a refused allocation and report 0, but then its readings must be
        // right. The last run, without a refusal, must report 0.
        if (const int32_t code = bench.takeCode(); code != 0 || !refused)
            EXPECT_EQ(code, refused ? -50352 : 0);
        else
            EXPECT_NEAR(bench.readingOf(7, 10), 7, threeCodesOfTenVolts);
        EXPECT_EQ(bench.leftovers(), std::vector<std::string>());
    }
}

TEST(CalibrationManagers, andTheirHelpersAreCreatedByName)
{
    // The classes listed with -88306 are known by name but cannot be instantiated; the others must
    // create an object that reports the very name asked for.
    const std::pair<std::string, int32_t> classes[] = {
        {"nKVMRX100::tBaseMIOCalibrationManager", -88306},
        {"nKVMRX100::tDefaultConstantKMODCartridgeCalibrationManager", -88306},
        {"nKVMRX100::iPCalBoardCalibrator", -88306},
        {"nKVCLBP4MRX100::tBaseDataSupplier", -88306},
        {"nKVMRX100::tQ145CalibrationManager", 0},
        {"nKVMRX100::tQ147_Q148CalibrationManager", 0},
        {"nKVMRX100::tQ149CalibrationManager", 0},
        {"nKVMRX100::tQ150_Q151CalibrationManager", 0},
        {"nKVMRX100::tQ152CalibrationManager", 0},
        {"nKVMRX100::tQ164_Q168CalibrationManager", 0},
        {"nKVMRX100::tQ180_Q181CalibrationManager", 0},
        {"nKVMRX100::tAD7768CalibrationManager", 0},
        {"nKVMRX100::tMIOEEPROMRuntimeManager", 0},
        {"nKVMRX100::tKFPXCartridgeEEPROMRuntimeManager", 0},
        {"nKVMRX100::tLM50CalibrationTemperature", 0},
        {"nKVMRX100::tQ145BoardCalibrator", 0},
        {"nKVCLBP4MRX100::tCalibrationManager", 0},
        {"nKVCLBP4MRX100::tDataCollector", 0},
        {"nKVCLBP4MRX100::tBaseScalingStorageStrategy", 0},
        {"nKVCLBP4MRX100::tPassThroughFormattingStorageStrategy", 0},
        {"nKVCLBP4MRX100::tCalibrationTaskFacade", 0},
        {"nKVCLBP4MRX100::tAITaskFacade", 0},
        {"nKVCLBP4MRX100::tAOTaskFacade", 0},
        {"nKVCLBP4MRX100::tPwrTaskFacade", 0}};
    for (const auto& [name, code] : classes)
    {
        tStatus2 status;
        // The caller owns the new object, so it goes straight into a unique_ptr.
        const std::unique_ptr<tObject> object(tClass::forName(name, status).newInstance(status));
        EXPECT_EQ(status.code(), code) << name;
        EXPECT_EQ(object ? object->getClass(status).getName() : "", code == 0 ? name : "");
    }
}

TEST(CalibrationManagers, letOneSessionInAtATimeByEitherPassword)
{
    tCalibratedModule bench("kMOD-Q145");
    // Five characters are one too many for a password, which is told apart from a wrong old
    // password in the next call.
    bench.manager->changePassword(u"KV", u"abcde", bench.status);
    EXPECT_EQ(bench.takeCode(), -200109);
    bench.manager->changePassword(u"no", u"abcd", bench.status);
    EXPECT_EQ(bench.takeCode(), -200110);
    // It would leave the empty password, or half of one.
    for (const tWideView cut : {tWideView(u"\0abc", 4), tWideView(u"ab\0", 3)})
    {
        bench.manager->changePassword(u"KV", cut, bench.status);
        EXPECT_EQ(bench.takeCode(), -200109);
    }
    bench.open(u"");
    EXPECT_EQ(bench.takeCode(), -200110);
    bench.manager->changePassword(u"KV", u"abcd", bench.status);
    // The other password, which stands before it, stays.
    EXPECT_EQ((tBytes{bench.eeprom[51], bench.eeprom[61]}), (tBytes{'K', 'a'}));
    // After a new start the manager has to know the new password from what was stored.
    bench.restart();

    setConverterErrors(bench.module, "ai1", drift);
    bench.open(u"abcd");
    bench.givePoint(measurementStep, 5);
    const uint32_t first = bench.token;
    // While the session is open, its token leads back to the manager that issued it.
    EXPECT_EQ(nKVTAI100::tTokenManager::findPointer(first), static_cast<tObject*>(bench.manager));
    ASSERT_EQ(bench.takeCode(), 0);
    // A right password meets the open session and gets -224628. The wrong one below gets -200110,
    // so the password is checked first.
    bench.open(u"KV");
    EXPECT_EQ(bench.takeCode(), -224628);
    bench.open(u"abc");
    EXPECT_EQ(bench.takeCode(), -200110);
    // The two refused attempts must not have disturbed the first session: its token still commits,
    // and is void afterwards.
    bench.commit();
    EXPECT_EQ(bench.token, 0u);
    EXPECT_FALSE(nKVTAI100::tTokenManager::findPointer(first));
    EXPECT_NEAR(bench.readingOf(7, 10), 7, threeCodesOfTenVolts);

    bench.open(u"KV");
    // A manager that ends with a session open has to withdraw its token, or the token would lead
    // to a destroyed object.
    bench.endManager();
    EXPECT_FALSE(nKVTAI100::tTokenManager::findPointer(bench.token));
    EXPECT_EQ(bench.takeCode(), 0);
}

TEST(CalibrationManagers, keepAShortTextAndTellWhatIsNotStored)
{
    tCalibratedModule bench("kMOD-Q142");
    // The text has room for four characters. The fifth is cut off with a warning, and "benc" is
    // stored.
    bench.manager->setCalibrationText(u"bench", bench.status);
    EXPECT_EQ(bench.takeCode(), 200013);
    EXPECT_EQ(asciiOf(bench.manager->getCalibrationText(bench.status).units()), "benc");
    EXPECT_EQ(bench.manager->getMaximumCalibrationTextLength(bench.status), 4u);
    bench.manager->getCalibrationDate(2, bench.status);
    EXPECT_EQ(bench.takeCode(), -50003);

    bench.open();
    // Half a degree is stored as 0, which reads back as no temperature at all, for both the
    // external and the self area.
    bench.givePoint(temperaturePoint, 0.5);
    bench.commit();
    bench.manager->getCalibrationTemperature(external, bench.status);
    EXPECT_EQ(bench.takeCode(), -200544);
    bench.manager->getCalibrationTemperature(self, bench.status);
    EXPECT_EQ(bench.takeCode(), -200542);
    std::fill_n(&bench.eeprom[externalBlock], 8, 0);
    bench.manager->getCalibrationDate(external, bench.status);
    EXPECT_EQ(bench.takeCode(), -200543);
}

TEST(CalibrationManagers, ofASimulatedModuleKnowOfNoCalibrationAndMakeNone)
{
    tCalibratedModule bench("kMOD-Q145");
    bench.endManager();
    // The manager is ended before this and started again after it, so that the new one meets a
    // module that is simulated from the start.
    bench.module.saysItIsSimulated = true;
    bench.restart();
    ASSERT_TRUE(bench.manager);
    const tBytes before = bench.eeprom;
    nKVCLB100::iCalibrationManager& manager = *bench.manager;
    tStatus2& status = bench.status;
    // Taking the code after each call gives the next one a clear status; otherwise the first
    // refusal would hide the rest.
    const auto expectCode = [&](int32_t code) { EXPECT_EQ(bench.takeCode(), code); };

    EXPECT_FALSE(manager.isSelfCalibrationSupported(status));
    manager.getCalibrationDate(self, status), expectCode(-200541);
    manager.getCalibrationTemperature(self, status), expectCode(-200542);
    manager.getCalibrationDate(external, status), expectCode(-200543);
    manager.getCalibrationTemperature(external, status), expectCode(-200544);
    // An unknown type is still told apart from a value that is not stored.
    manager.getCalibrationTemperature(2, status), expectCode(-50003);

    manager.selfCalibrate(status), expectCode(-200445);
    manager.restoreExternalCalibration(status), expectCode(-200445);
    manager.changePassword(u"KV", u"abcd", status), expectCode(-200445);
    manager.setCalibrationText(u"lab", status), expectCode(-200445);
    manager.getCalibrationText(status), expectCode(-200445);
    bench.open(), expectCode(-200445);
    bench.givePoint(measurementStep, 5), expectCode(-200445);
    bench.commit(), expectCode(-200445);
    EXPECT_TRUE(bench.eeprom == before);
}

TEST(CalibrationManagers, offerTheirCollectorButCollectNothingWithoutAProcedure)
{
    for (const char* product : {"kMOD-Q145", "kMOD-Q142"})
    {
        SCOPED_TRACE(product);
        using nKVCLB110::iCalibrationDataCollector;
        tCalibratedModule bench(product);
        auto* manager = castTo<nKVCLB110::iCalibrationManager>(bench.manager);
        ASSERT_TRUE(manager);
        // The manager hands out its collector but not the broker, for which it answers with null.
        EXPECT_EQ(manager->getInterface(staticGetClass<nKVCLB100::iCalibrationManagerBroker>(), bench.status), nullptr);
        auto* collector = castTo<iCalibrationDataCollector>(
            manager->getInterface(staticGetClass<iCalibrationDataCollector>(), bench.status));
        ASSERT_TRUE(collector);
        nKVCLB110::tCalibrationContext point = contextOf({{attributes::calibrationStepKind, measurementStep}});
        // A point given straight to the collector has no calibration procedure behind it and is
        // refused.
        collector->collect(point, bench.status);
        EXPECT_EQ(bench.takeCode(), -200445);
    }
}

TEST(CalibrationManagers, storeDateAndTemperatureOfAVerificationOnEveryOtherModule)
{
    size_t modules = 0;
    for (const nKVMRX100::tProductDescriptor& product : nKVMRX100::productDescriptors())
    {
        // Leaves the modules without self-calibration that are supported and enabled, which are
        // verified by temperature alone.
        if (!product.calibrationCaps || product.calibrationCaps->selfCalibration || product.unsupported ||
            !product.enabled)
            continue;
        ++modules;
        const std::string name(product.productName.c_str());
        SCOPED_TRACE(name);
        tCalibratedModule bench(name);
        ASSERT_TRUE(bench.manager) << bench.status.code();
        const tBytes before = bench.eeprom;
        const auto expectCode = [&](int32_t code) { EXPECT_EQ(bench.takeCode(), code); };
        // Neither a point nor a commit is accepted before a session has been opened.
        bench.givePoint(temperaturePoint, 30), expectCode(-200112);
        bench.collector().commit(14694, bench.status), expectCode(-200112);
        bench.manager->selfCalibrate(bench.status), expectCode(-200445);
        bench.manager->restoreExternalCalibration(bench.status), expectCode(-200445);
        bench.open(), bench.givePoint(temperaturePoint, 30), bench.discard(), expectCode(0);
        EXPECT_TRUE(bench.eeprom == before);

        bench.clock.sleep(1000h);
        bench.open(), bench.givePoint(temperaturePoint, 41.5), expectCode(0);
        // Too hot a temperature and the wrong kind of step are both refused. Unlike the bad
        // reference voltage of an adjustable module, they leave the good point before them valid:
        // the commit stores 41.5 as 41.
        bench.givePoint(temperaturePoint, 127.5), expectCode(-200113);
        bench.givePoint(measurementStep, 1), expectCode(-200445);
        bench.commit();
        EXPECT_TRUE(storedImage(bench.module) == bench.eeprom);
        EXPECT_EQ(bench.manager->getCalibrationTemperature(external, bench.status), 41);
        EXPECT_NEAR(bench.manager->getCalibrationDate(external, bench.status).seconds,
                    clockInUse().absoluteTime().seconds, 2);
        expectCode(0);
    }
    // Guards against a filter that lets too few products through, in which case the loop would
    // pass without checking much.
    EXPECT_GT(modules, 40u);
}

}
