/*
 * Exercises module calibration from accepted measurement points to constants in storage. A
 * calibrator passes each adjustment through a chain of strategies: one compiles the context, a
 * supplier obtains samples, a post-processor pairs them into tCalibrationData, and on commit a
 * committal strategy fits a line or filter over that same data and writes constants. The
 * Calibrators tests run this chain end to end on simulated modules or against a recording storage,
 * while the later tests drive single strategies with hand-made points. Points must therefore be
 * gathered before a commit, and the data object must outlive the strategies that share it.
 */
#include "kvmior/talsa/cal/calibrators.h"
#include "analogOutputs.h"
#include "fixtures/products.h"
#include "kvmior/eeprom/tMIOEEPROMRuntimeManager.h"
#include "kvmior/talsa/cal/committalStrategies.h"
#include "kvmior/talsa/cal/postProcessors.h"
#include "kvmiorlp/moduleCaps.h"
#include "numbers/controls.h"
#include "os/iClock.h"
#include "tCalibratedModule.h"

using namespace nKVMRX100;
using namespace nSimulation;
using nKVVLU100::iValue;
namespace id = attributes;
namespace steps = values::calibrationStepKind;

namespace
{

using tText = tCaseInsensitiveWString;
using tPoints = std::vector<std::pair<double, double>>;

// Each pair is measured value first, reference second. The data gets channel + 1 channels, with
// points only on the last, and the number of points passed becomes the declared count that later
// completeness checks compare against. The local status is dropped, so a failure here shows up
// only in the test that uses the data.
tCalibrationData dataOf(const tPoints& points, uint32_t channel = 0)
{
    tCalibrationData data;
    tStatus2 status;
    data.setChannelCount(channel + 1, static_cast<uint32_t>(points.size()), status);
    for (const auto& [measured, reference] : points) data.setPoint(channel, measured, reference, status);
    return data;
}

// Stands in for the EEPROM and turns the calls into a story of words, so that a test can compare
// order and content in one string. It can also refuse one chosen step.
struct tRecordingStorage final : iCalibrationStorage
{
    void open(tStatus2& status) override { note("open", status); }
    void close(tStatus2& status) override { note("close", status); }
    void setCalibrationType(uint32_t area, tStatus2& status) override { note(std::to_string(area), status); }
    uint32_t getCalibrationType(tStatus2&) override { return 0; }
    void beginRead(tStatus2& status) override { note("read", status); }
    void beginWrite(tStatus2& status) override { note("begin", status); }
    void endWrite(tStatus2& status) override { note("end", status); }
    void commitWrites(tStatus2& status) override { note("commit", status); }
    void copyCalibrationSection(tStatus2& status) override { note("copy", status); }
    uint32_t getImageSize(tStatus2&) override { return 0; }
    // Contexts holding 6242, 6245 or 6247 are noted by key alone, and their value is not kept. Any
    // other write is noted as its channel plus the keys present, in the fixed order of the list
    // below, so {6389: power, 10721: 16202, 10717: 14684, 12769: 15102} reads
    // "power/16202/14684/15102". Its value goes to constants, whose indices thus follow the order
    // of those writes.
    void writeValue(const tCalibrationContext& address, const iValue& value, tStatus2& status) override
    {
        if (status.isError()) return;
        for (const uint32_t key : {6242, 6245, 6247})
            if (address.contains(key)) return note(std::to_string(key), status);
        std::string place = asciiOf(address.getValue<tText>(6389, status).units());
        for (const uint32_t key : {10721, 10717, 10757, 12769})
            if (address.contains(key)) place += "/" + std::to_string(address.getValue<int32_t>(key, status));
        note(place, status);
        constants.push_back(value.convertTo<double>(status));
    }
    // A step is recorded before it is refused, so the refused step is the last one that sees a
    // clean status. Steps called with an error already set leave no trace. Whatever appears after
    // a refusal was therefore called with a status of its own.
    void note(const std::string& step, tStatus2& status)
    {
        if (!status.isError()) story += (story.empty() ? "" : " ") + step;
        if (step == refused) report(status, scriptedRefusal);
    }

    std::string story, refused;
    std::vector<double> constants;
};

// A calibrator as a module's own would be, with the real EEPROM behind it.
struct tOwnCalibrator : tBaseKMODCartridgeCalibrator, iCalContextCompilationStrategy
{
    // The descriptor and its caps are copied so that switching on supportsAdjustment leaves the
    // shared product untouched. caps must be declared after product because it is initialized
    // through product's pointer, which is then turned to the copy. Since product now points into
    // this object, a copy of the calibrator would still refer to the caps of the first one.
    tOwnCalibrator(tCalibratedModule& module, iCalDataSupplier& supplier, iCalDataPostProcessor& postProcessor,
                   iCalConstantCommittalStrategy& constants, tCalibrationContext ofEachPoint)
        : bench(module), product(*productOf(module.module)), caps(*product.calibrationCaps),
          settings(std::move(ofEachPoint))
    {
        caps.supportsAdjustment = true;
        product.calibrationCaps = &caps;
        _strategies = {this, &supplier, &postProcessor, nullptr, &constants};
        initialize(product, *bench.ask<iCalibrationStorage>(), {}, u"MOD1", bench.status);
    }
    // First link of the chain. It rejects a bad channel name before any sample is taken, then
    // copies into the point those of the five listed settings that the test supplied, which lets
    // one calibrator serve inputs and outputs alike.
    void compile(tCalibrationContext& point, tStatus2& status) override
    {
        checkChannelName(point.getValue<tText>(id::physicalChannelName, status), status);
        for (const uint32_t key :
             {id::aiUsageType, id::aoUsageType, id::calibrationReadMode, id::samplesPerChannel, id::sampleClockRate})
            if (settings.contains(key)) point.setValue(key, settings.getValue<double>(key, status), status);
    }
    void take(const char16_t* channels, int32_t step, uint32_t key, const iValue& value)
    {
        adjust(contextOf({{id::physicalChannelName, tText(channels)}, {id::calibrationStepKind, step}, {key, value}}),
               bench.status);
    }
    // The manager is ended before the code is read, so an error raised while ending it fails the
    // test as well.
    void store()
    {
        commit(14694, bench.status);
        bench.endManager();
        EXPECT_EQ(bench.takeCode(), 0);
    }

    tCalibratedModule& bench;
    tProductDescriptor product;
    tCalibrationCaps caps;
    tCalibrationContext settings;
};

TEST(Calibrators, findAndStoreTheErrorsOfEachInput)
{
    for (const std::string name : {"kMOD-Q142", "kMOD-Q179"})
    {
        SCOPED_TRACE(name);
        tCalibratedModule bench(name);
        const tProductDescriptor& product = productNamed(name);
        const double high = valueToDouble(product.aiCaps.module->ranges[0].high);
        // Size of one converter step: the full span, twice the upper limit, divided by two to the
        // power of the resolution. With 10 V and 16 bits it would be 20 / 65536, about 305
        // microvolts.
        const double code = 2 * high / std::exp2(product.aiCaps.module->resolution);
        setConverterErrors(bench.module, "ai0", {0.03, -20});
        setConverterErrors(bench.module, "ai1", {-0.02, 11});
        // Puts the same constant on both inputs and returns the larger of the two errors, so a
        // bound on the result holds for both channels. The second sample of each channel is the
        // one compared.
        const auto errorAt = [&](double signal) {
            for (const char* input : {"ai0", "ai1"}) setSignal(bench.module, input, constant(signal));
            const tSamples read = tTestTask(u"mod1/ai0:1").clock(2000, 2).read(2);
            return std::max(std::abs(read.at(0).at(1) - signal), std::abs(read.at(1).at(1) - signal));
        };
        // Without this check the later bounds could pass on a module that had no error to correct.
        EXPECT_GT(errorAt(0.8 * high), 0.01 * high);

        tCalibrationData data;
        data.setChannelCount(2, 5, bench.status);
        tAIDataSupplier supplier({});
        // The post-processor fills data and the fit reads the same object, which is declared for
        // two channels of five points each, matching the five shares below.
        tAIAveragingPostProcessor averaging(product, supplier, data);
        tAILinearFitGainMidScaleOffsetCommittalStrategy fit;
        fit.initialize(product, 2, data, bench.status);
        tOwnCalibrator calibrator(bench, supplier, averaging, fit,
                                  contextOf({{1685, 10322}, {10747, 14742}, {4880, 4}, {4932, 2000}}));
        // A channel of another module and a channel without a module name are refused with
        // different codes. Both calls come before the real points, so neither may leave anything
        // behind that would upset the fit.
        calibrator.take(u"mod2/ai0", steps::measurementStep, 8960, 0);
        EXPECT_EQ(bench.takeCode(), -200444);
        calibrator.take(u"ai0", steps::measurementStep, 8960, 0);
        EXPECT_EQ(bench.takeCode(), -200050);
        for (const double share : {-0.8, -0.4, 0.0, 0.4, 0.8})
        {
            for (const char* input : {"ai0", "ai1"}) setSignal(bench.module, input, constant(share * high));
            // The channels are named in descending order on purpose of the check: the inputs have
            // different errors, so samples assigned by position instead of by channel number would
            // give each input the other's constants.
            calibrator.take(u"mod1/ai1:0", steps::measurementStep, 8960, share * high);
        }
        calibrator.store();
        // Of these shares only 0.8 was a calibration point; 0.1 lies between points and -0.9
        // outside them, so the fitted line itself is tested.
        for (const double share : {-0.9, 0.1, 0.8}) EXPECT_LT(errorAt(share * high), 2 * code);
        bench.restart();
        EXPECT_LT(errorAt(0.8 * high), 2 * code);
        EXPECT_EQ(bench.takeCode(), 0);
    }
}

template <class Fit> void expectOutputCalibrated(const std::string& name, tKeysAndValues settings)
{
    SCOPED_TRACE(name);
    tCalibratedModule bench(name);
    const tProductDescriptor& product = productNamed(name);
    tAnalogOutput& output = analogOutputOf(bench.module, "ao1");
    output.errors = {0.02, 30};
    const double high = product.aoCaps.module->outputLimits.high;
    // Outputs a value and returns how far the simulated terminal is from it. Sound and vibration
    // modules get a clocked buffer, 512 samples at 51200 per second or 10 ms, and a second to
    // pass; the others get a single write after start. The comma keeps the first branch one
    // statement. The result is computed while the task still exists, since locals are destroyed
    // after the return expression.
    const auto errorAt = [&](double value) {
        tTestTask task(u"mod1/ao1");
        task.set(id::aoMaximum, high).set(id::aoMinimum, -high);
        if (product.aoCaps.module->soundAndVibration)
            task.clock(51200, 512).write({std::vector(512, value)}).start(), bench.clock.sleep(std::chrono::seconds(1));
        else
            task.start().write({{value}});
        return std::abs(output.valueAt(now()) - value);
    };
    const double wanted = 0.8 * high;
    EXPECT_GT(errorAt(wanted), 0.01 * wanted);

    tCalibrationData data;
    // Two channels are declared but only ao1 receives points. The commit must still succeed, so a
    // channel without points is passed over as long as another has some.
    data.setChannelCount(2, 3, bench.status);
    tAODataSupplier supplier({});
    tAOPostProcessor pairing(product, data);
    Fit fit;
    fit.initialize(product, 2, data, bench.status);
    tOwnCalibrator calibrator(bench, supplier, pairing, fit, contextOf(settings));
    for (const double value : {-wanted, 0.1 * wanted, wanted})
    {
        // The output step supplies the raw code and the measurement step the meter's reading, so
        // they must come in this order to form a pair. Negative codes wrap in the cast: -8 V at 20
        // / 65536 V per code is -26214, passed as 4294941082.
        calibrator.take(u"mod1/ao1", steps::outputStep, 10758,
                        static_cast<uint32_t>(std::lround(value / output.weight())));
        calibrator.take(u"mod1/ao1", steps::measurementStep, 8960, output.valueAt(now()));
    }
    calibrator.store();
    for (const double value : {wanted, -wanted / 3}) EXPECT_LT(errorAt(value), 2 * output.weight());
    bench.restart();
    EXPECT_LT(errorAt(wanted), 2 * output.weight());
}

TEST(Calibrators, findAndStoreTheErrorsOfAnOutput)
{
    expectOutputCalibrated<tAOLinearFitGainMidScaleOffsetCommittalStrategy>("kMOD-Q190", {{4360, 10322}});
    expectOutputCalibrated<tAO_DSALinearFitGainMidScaleOffsetCommittalStrategy>(
        "kMOD-Q188", {{4360, 10322}, {4932, 51200}, {4880, 512}});
}

TEST(Calibrators, driveTheStorageInOrderAndAlwaysCloseIt)
{
    // Each case gives the area, the step to refuse, the expected story and the final code. Area
    // 14694 writes 6245 and copies the section, while 14693 writes 6242 and does not. A refused
    // write skips commit and copy but still reaches end and close, and its code survives them. A
    // refused end still leads to close and leaves the result at 0.
    const std::tuple<uint32_t, std::string, std::string, int32_t> cases[] = {
        {14694, "", "open begin 14694 6245 6247 commit copy end close", 0},
        {14693, "", "open begin 14693 6242 6247 commit end close", 0},
        {14694, "6245", "open begin 14694 6245 end close", scriptedRefusal},
        {14693, "end", "open begin 14693 6242 6247 commit end close", 0}};
    for (const auto& [area, refused, story, code] : cases)
    {
        tRecordingStorage storage;
        storage.refused = refused;
        tStatus2 status;
        const auto calibrator = newInstanceOf<tBaseKMODCartridgeCalibrator>("nKVMRX100::tVerifyOnlyCalibrator", status);
        calibrator->initialize(productNamed("kMOD-Q145"), storage, {}, u"mod1", status);
        calibrator->adjust(contextOf({{10757, 14830}}), status);
        // The exchange clears the status, so the refused step kind does not carry over into the
        // accepted adjustment and the commit.
        EXPECT_EQ(std::exchange(status, {}).code(), -200445);
        calibrator->adjust(contextOf({{10757, 15919}, {8960, -128}}), status);
        calibrator->commit(area, status);
        EXPECT_EQ(storage.story, story);
        EXPECT_EQ(status.code(), code);
    }
}

TEST(Calibrators, fitConstantsOnlyOfPointsSinceTheirLastReset)
{
    // One object fills three strategy roles and does nothing but count fits, which isolates the
    // calibrator's own decision whether to call the committal strategy.
    struct : iCalDataSupplier, iCalDataPostProcessor, iCalConstantCommittalStrategy
    {
        void supply(const tCalibrationContext&, tPointData&, tStatus2&) override {}
        void process(const tCalibrationContext&, const tPointData&, tStatus2&) override {}
        void commit(uint32_t, iCalibrationStorage&, tStatus2&) override { ++fits; }
        int fits = 0;
    } strategies;
    tCalibratedModule bench("kMOD-Q142");
    tOwnCalibrator calibrator(bench, strategies, strategies, strategies, {});
    // The comma operator finishes the commit before the counter is read. A refused point leaves
    // the count at 0, an accepted one raises it to 1, and after a reset a further commit succeeds
    // without another fit.
    const auto fitsAfterCommit = [&] { return calibrator.commit(14694, bench.status), strategies.fits; };
    calibrator.take(u"mod2/ai0", steps::measurementStep, 8960, 0);
    EXPECT_EQ(bench.takeCode(), -200444);
    EXPECT_EQ(fitsAfterCommit(), 0);
    calibrator.take(u"mod1/ai0", steps::measurementStep, 8960, 0);
    EXPECT_EQ(fitsAfterCommit(), 1);
    calibrator.reset(bench.status);
    EXPECT_EQ(fitsAfterCommit(), 1);
    EXPECT_EQ(bench.takeCode(), 0);
}

// The outputs of this module have 16 bits for 20 V, gains in picovolts and offsets in tenths of a microvolt.
template <class Fit> std::pair<int32_t, tRecordingStorage> fitOutput(const tCalibrationData& data)
{
    Fit fit;
    tRecordingStorage storage;
    tStatus2 status;
    fit.initialize(productNamed("kMOD-Q190"), 4, data, status);
    fit.commit(14694, storage, status);
    return {status.code(), storage};
}

TEST(CommittalStrategies, takeTheOffsetOfALineByTheirRule)
{
    // The middle point lies 3 mV above the line through the other two.
    const tCalibrationData data = dataOf({{-2.9, -10000}, {0.103, 0}, {3.1, 10000}}, 2);
    const tRecordingStorage middle = fitOutput<tAO_DSALinearFitGainMidScaleOffsetCommittalStrategy>(data).second;
    EXPECT_EQ(middle.story, "ao2/14684 ao2/14685 ao2/16094");
    // The outer points give (3.1 + 2.9) / 20000 = 0.0003 V per code, or 300,000,000 pV. The
    // mid-scale rule takes the offset from the middle point, 0.103 V or 1,030,000 tenths of a
    // microvolt. The third constant is that offset in nominal codes with its sign turned: 0.103 /
    // (20 / 65536) is 337.5, kept as -337.
    EXPECT_NEAR(middle.constants.at(0), 300'000'000, 1);
    EXPECT_NEAR(middle.constants.at(1), 1'030'000, 1);
    EXPECT_EQ(middle.constants.at(2), -337);
    // The intercept of the least-squares line is the mean of the three voltages here, because the
    // codes are centred on 0: (-2.9 + 0.103 + 3.1) / 3 = 0.101 V.
    EXPECT_NEAR(fitOutput<tAOLinearFitGainYInterceptOffsetCommittalStrategy>(data).second.constants.at(1), 1'010'000,
                1);
}

TEST(CommittalStrategies, storeNothingOfAFitThatIsNoGood)
{
    // In turn: one point gives no slope, equal codes give no spread, and a NaN must not slip
    // through comparisons. A slope of 3.3 V per 10000 codes is 330,000,000 pV, about 8 percent
    // above the nominal 305,175,781. The next slope exceeds an acceptable 300,000,000 by exactly
    // 2^32, so limits must be checked before narrowing. No points at all has a code of its own.
    const std::pair<tPoints, int32_t> cases[] = {
        {{{3, 10000}}, -200157},
        {{{1, 0.1}, {2, 0.1}, {3, 0.1}}, -200157},
        {{{0, 0}, {std::nan(""), 10000}}, -200157},
        {{{0, 0}, {3.3, 10000}}, -200157},
        {{{0, 0}, {3 + 42.94967296, 10000}}, -200157}, // its low 32 bits would do
        {{}, -50150}};
    for (const auto& [points, code] : cases)
    {
        const auto outcome = fitOutput<tAOLinearFitGainMidScaleOffsetCommittalStrategy>(dataOf(points));
        EXPECT_EQ(outcome.first, code);
        EXPECT_EQ(outcome.second.story, "");
    }

    tCalibrationData data = dataOf({{0, 0}, {3, 10000}});
    tStatus2 status;
    // A third measured value without its reference makes the two lists unequal, which is reported
    // first. Once the reference is added the lists match, but three points stand against the two
    // declared, and the status text names both numbers.
    data.setMeasuredValue(0, 6, status);
    EXPECT_EQ(fitOutput<tAOLinearFitGainMidScaleOffsetCommittalStrategy>(data).first, -201485);
    data.setReferenceValue(0, 20000, status);
    EXPECT_EQ(fitOutput<tAOLinearFitGainMidScaleOffsetCommittalStrategy>(data).first, -201368);
    data.verifyComplete(status);
    EXPECT_EQ(descriptionText(std::exchange(status, {})), "404:3 | 405:2");
    // The data has one channel, so index 1 is out of range.
    data.setPoint(1, 0, 0, status);
    EXPECT_EQ(status.code(), -200444);
}

TEST(CommittalStrategies, findTheLimitsOfTheRangeThatIsNamed)
{
    tStatus2 status;
    tAICalConstantValidationStrategy input;
    input.initialize(productNamed("kMOD-Q145"), status);
    iValue nominal = 0;
    // Without limits in the context the nominal gain is that of a 20 V span: 20 / 65536 V is
    // 305,175,781.25 pV. The 10 V span below gives 152,587,890.625, and the stored 152587890 shows
    // that the fraction is cut off, not rounded.
    input.storeNominalConstant(contextOf({{10717, 14684}}), nominal, status);
    EXPECT_EQ(nominal.convertTo<double>(status), 305175781);
    input.storeNominalConstant(contextOf({{10717, 14684}, {6165, 5}, {6166, -5}}), nominal, status);
    EXPECT_EQ(nominal.convertTo<double>(status), 152587890);
    // The same two limits in exchanged places match no range, which is an error of its own and not
    // a constant out of bounds.
    input.validateConstant(contextOf({{10717, 14684}, {6165, -5}, {6166, 5}}), nominal, status);
    EXPECT_EQ(std::exchange(status, {}).code(), -50003);

    tAOCalConstantValidationStrategy output;
    output.initialize(productNamed("kMOD-Q190"), status);
    // In tenths of a microvolt this is exactly -1 V, the last offset accepted; one unit further is
    // refused. The final call fails even with offset 0 because no range matches 20.
    output.validateConstant(contextOf({{10717, 14685}, {4486, 10}}), -10'000'000, status);
    EXPECT_EQ(status.code(), 0);
    output.validateConstant(contextOf({{10717, 14685}, {4486, 10}}), -10'000'001, status);
    EXPECT_EQ(std::exchange(status, {}).code(), -200157);
    output.validateConstant(contextOf({{10717, 14685}, {4486, 20}}), 0, status);
    EXPECT_EQ(status.code(), -50003);
}

TEST(CommittalStrategies, keepOfAConstantWhatItsStorageTypeHolds)
{
    using tValidation = tBaseCalConstantValidationStrategy;
    // Columns are storage type, value, value read back and code. Type 1 drops the 2^-28 that
    // single precision cannot hold, the integer types cut towards zero, and type 7 wraps -1 to 32
    // bits. The types 0 and 8 at the ends are rejected and leave the stored value at 0.
    const std::tuple<uint32_t, double, double, int32_t> cases[] = {
        {1, 0x1.0000001p0, 1, 0}, {2, -2.7, -2, 0},  {4, -2.7, -2, 0}, {5, 2.7, 2, 0},
        {7, -1, 0xFFFFFFFF, 0},   {0, 1, 0, -50003}, {8, 1, 0, -50003}};
    for (const auto& [type, value, kept, code] : cases)
    {
        tStatus2 status;
        iValue stored = 0;
        tValidation::storeConstantAsType(value, stored, type, status);
        EXPECT_EQ(tValidation::valueAsDouble(stored, type, status), kept) << type;
        EXPECT_EQ(status.code(), code) << type;
    }
}

TEST(CommittalStrategies, fitBothDirectionsOfAPowerChannel)
{
    // Only the current formats are given, so the voltage ones stay zeroed and the fit for 15100
    // below finds no acceptable constant.
    constexpr tVoltageAndCurrent<tPowerConstantsFormat> formats{
        .current = {{{4000, 2801, 2}, {100, -100, 0}}, {{5000, 0, 20}, {100, -100, 1}}}};
    const tCalibrationCaps caps{.powerFormat = &formats};
    tProductDescriptor product = productNamed("KTS-Q241");
    product.calibrationCaps = &caps;
    // product is captured by reference, so assigning another descriptor to it further down changes
    // what later calls fit against.
    const auto fit = [&](int32_t kind, const tPoints& setpoints, const tPoints& readings, int32_t code) {
        tRecordingStorage storage;
        tStatus2 status;
        const tCalibrationData first = dataOf(setpoints), second = dataOf(readings);
        tAIPwrLinearFitGainScaleOffsetCommittalStrategy(product, 1, first, second, kind).commit(14694, storage, status);
        EXPECT_EQ(status.code(), code);
        return storage;
    };
    const tPoints setpoints{{1, 697.5}, {2, 1397.7}}; // 700.2 x - 2.7
    const tPoints readings{{1, 520}, {2, 1032}};      // 512 x + 8
    const tRecordingStorage stored = fit(15102, setpoints, readings, 0);
    EXPECT_EQ(stored.story,
              "power/16202/14684/15102 power/16202/14685/15102 power/14681/14684/15102 power/14681/14685/15102");
    // Setpoint gain: 700.2 with two fractional bits is 2800.8, stored as 2801, exactly the lower
    // limit. Its offset -2.7 becomes -2, as adding a half and cutting towards zero gives. Readings
    // are stored inverted: 2^20 / 512 = 2048, and -8 with one fractional bit is -16, which the
    // same rounding turns into -15.
    EXPECT_EQ(stored.constants, (std::vector<double>{2801, -2, 2048, -15}));

    // Missing readings are noticed only after the two setpoint constants have been written,
    // whereas readings that share one code, checked last in this group, fail before anything is
    // stored.
    EXPECT_EQ(fit(15102, setpoints, {}, -50150).constants.size(), 2u);
    EXPECT_EQ(fit(15100, setpoints, readings, -200157).story, "");
    EXPECT_EQ(fit(15102, {{1, 700}, {2, 1400}}, readings, -200157).story, "");
    EXPECT_EQ(fit(15102, {{1, 17184}, {2, 34368}}, readings, -200157).story, ""); // its low 16 bits would do
    EXPECT_EQ(fit(15102, setpoints, {{1, 5}, {2, 5}}, -200157).story, "");

    // A module without errors lies within the limits of its product.
    product = productNamed("KTS-Q241");
    const auto& scales = product.powerCaps->scales;
    // Ideal points: the setpoint code is the value over the scale's divisor, and a reading is 4096
    // codes per unit, hence 8192 for 2.
    for (const auto& [kind, scale] : {std::pair(15100, scales.voltage), std::pair(15102, scales.current)})
        fit(kind, {{0, 0}, {2, 2 / scale.divisor}}, {{0, 0}, {2, 8192}}, 0);
    product = productNamed("kMOD-Q142");
    fit(15102, setpoints, readings, -50004);
}

TEST(CommittalStrategies, fitAFilterThatEvensOutTheResponse)
{
    // Turns levels in decibels into measured amplitudes around 1500 against a constant reference
    // of 3, so only the shape and overall level of the response vary. A failed fit must leave the
    // story empty, and a good one must write its three coefficients in order.
    const auto fit = [](const std::vector<double>& decibels, double rate, int32_t code, size_t frequencyCount = 4) {
        constexpr double frequencies[] = {1, 10, 100, 1000};
        tPoints points;
        for (const double level : decibels) points.emplace_back(1500 * std::pow(10, level / 20), 3);
        const tCalibrationData data = dataOf(points, 1);
        tRecordingStorage storage;
        tStatus2 status;
        tAIFrequencyResponseCommittalStrategy(productNamed("kMOD-Q179"), 2, 2, data, {frequencies, frequencyCount})
            .fitAndStore(storage, contextOf({{4932, rate}}), status);
        EXPECT_EQ(status.code(), code);
        EXPECT_EQ(storage.story, code == 0 ? "ai1/16055/16137 ai1/16055/16138 ai1/16055/16139" : "");
        return storage.constants;
    };
    // Half of the 0.2 dB is lost at 31.6 Hz.
    const std::vector<double> falling{0, -0.05, -0.15, -0.2};
    const std::vector<double> constants = fit(falling, 51200, 0);
    // The first two coefficients carry 22 fractional bits, the third 23. At high frequencies the
    // filter's gain is (1.02325 + 1.01933) / (1 + 0.996082) = 1.0233, which is the missing 0.2 dB;
    // at zero frequency it is about 1. A flat response gives a leading coefficient of exactly 1.
    EXPECT_NEAR(constants.at(0) / 0x1p22, 1.02325, 5e-5);
    EXPECT_NEAR(constants.at(1) / 0x1p22, -1.01933, 5e-5);
    EXPECT_NEAR(constants.at(2) / 0x1p23, 0.996082, 1e-5);
    EXPECT_EQ(fit({0, 0, 0, 0}, 51200, 0).at(0), 0x1p22);

    // Refused in turn: a fall of 0.4 dB, a flat level 1 dB too low, two points for four
    // frequencies, four points for two frequencies, and a sample rate of 0.
    fit({0, -0.1, -0.3, -0.4}, 51200, -200157);
    fit({-1, -1, -1, -1}, 51200, -200157);
    fit({0, -0.2}, 51200, -200157);
    fit(falling, 51200, -200157, 2);
    fit(falling, 0, -200157);
}

TEST(PostProcessors, measureASinusoidAndTheLevelUnderIt)
{
    tTestBench bench{"kMOD-Q179"};
    setSignal(bench.device("mod1"), "ai1", sine(0.25, 2, 1013));
    tStatus2 status;
    tCalibrationData amplitude, rms, offset;
    for (tCalibrationData* data : {&amplitude, &rms, &offset}) data->setChannelCount(2, 1, status);
    tAIDataSupplier supplier({});
    tAISinusoidPostProcessor analysis(productNamed("kMOD-Q179"), supplier, {&amplitude, &rms, &offset});
    const auto point = contextOf(
        {{6389, tText(u"mod1/ai1")}, {1685, 10322}, {10747, 14741}, {4880, 1000}, {4932, 25600}, {8960, 1.4}});
    tPointData samples;
    supplier.supply(point, samples, status);
    analysis.process(point, samples, status);
    ASSERT_EQ(status.code(), 0);
    EXPECT_NEAR(amplitude.pairsOf(1)->measured[0], 2, 1e-3);
    EXPECT_TRUE(amplitude.pairsOf(1)->reference.empty());
    // The rms belongs to the sinusoid alone, 2 / sqrt(2). Including the 0.25 level would give
    // sqrt(2.0625), about 1.436. The reference 1.4 is paired with this value and not with the
    // amplitude.
    EXPECT_NEAR(rms.pairsOf(1)->measured[0], 1.4142, 1e-3);
    EXPECT_EQ(rms.pairsOf(1)->reference[0], 1.4);
    EXPECT_NEAR(offset.pairsOf(1)->measured[0], 0.25, 1e-5);

    analysis.process(point, {}, status);
    EXPECT_EQ(std::exchange(status, {}).code(), -50150);
    analysis.process(contextOf({{4932, 0}}), samples, status);
    EXPECT_EQ(status.code(), -50150);
}

struct PowerCalibration : testing::Test
{
    // Runs supplier and post-processor directly, without a calibrator. Both setpoints, 2.0 and
    // 1.0, travel with each step, while kind selects which of voltage and current is being
    // calibrated. The status is fresh each time, so a failed step does not block the next.
    int32_t take(int32_t step, int32_t kind, double reference)
    {
        const auto point = contextOf({{6389, tText(u"mod1/power")},
                                      {1685, 16201},
                                      {12756, 2.0},
                                      {12757, 1.0},
                                      {10747, 14742},
                                      {4880, 3},
                                      {4932, 1000},
                                      {10757, step},
                                      {12769, kind},
                                      {8960, reference}});
        tStatus2 status;
        tPointData data;
        supplier.supply(point, data, status);
        pairing.process(point, data, status);
        return status.code();
    }
    // Yields one digit per switching command, so "10" means switched on and then off again.
    std::string switchings() const
    {
        std::string words;
        for (const tLogEntry& entry : bench.log(tRequest::primitiveOperation))
            if (entry.code == controls::primitive::writePowerSetpointCodeMode) words += std::to_string(entry.in.at(0));
        return words;
    }

    tTestBench bench{"KTS-Q241"};
    const tProductDescriptor& product = productNamed("KTS-Q241");
    // Both sets declare one channel and no points, yet accept pairs, since the declared count
    // matters only when completeness is checked. They must be declared before pairing, which is
    // built from them.
    tCalibrationData setpoints = dataOf({}), readings = dataOf({});
    tAIPwrDataSupplier supplier{*product.powerCaps, {}};
    tAIPwrPostProcessor pairing{*product.powerCaps, setpoints, readings};
};

TEST_F(PowerCalibration, pairsTheMetersReadingWithBothCodes)
{
    setSignal(bench.device("mod1"), "power", constant(2));
    setSignal(bench.device("mod1"), "powerCurrent", constant(0.5));
    const auto began = clockInUse().counter();
    EXPECT_EQ(take(steps::outputStep, 15100, 2), 0);
    EXPECT_GE(clockInUse().counter() - began, std::chrono::milliseconds(1500));
    EXPECT_EQ(take(steps::measurementStep, 15100, 2.01), 0);
    EXPECT_EQ(take(steps::outputStep, 15102, 1), 0);
    ASSERT_EQ(take(steps::measurementStep, 15102, 0.49), 0);
    // The output steps add no pairs; each measurement step adds the meter's value to both sets.
    // setpoints pairs it with the code sent, readings with the code read back at 4096 per unit: 2
    // gives 8192 and 0.5 gives 2048. Four steps leave four on-off pairs.
    EXPECT_EQ(setpoints.pairsOf(0)->measured, (tVector<double>{2.01, 0.49}));
    EXPECT_EQ(setpoints.pairsOf(0)->reference, (tVector<double>{1365, 1364}));
    EXPECT_EQ(readings.pairsOf(0)->reference, (tVector<double>{8192, 2048}));
    EXPECT_EQ(switchings(), "10101010");

    // The map keeps the last value sent under each code, which must agree with the setpoint codes
    // recorded as references above.
    std::map<uint32_t, uint16_t> lastSent;
    for (const tLogEntry& entry : bench.log(tRequest::primitiveOperation))
        if (entry.code == 4112 || entry.code == 4113) lastSent[entry.code] = numberAt<uint16_t>(entry.in, 0);
    EXPECT_EQ(lastSent, (std::map<uint32_t, uint16_t>{{4112, 1365}, {4113, 1364}}));
}

TEST_F(PowerCalibration, switchesOffWhateverFails)
{
    EXPECT_EQ(take(steps::measurementStep, 1, 2), -50003);
    EXPECT_EQ(switchings(), "10");
    // Repeats a measurement with another operation refused each time. Whichever one fails, its
    // code must come through, the last recorded switching must not be on, and nothing may be left
    // over. An empty record passes the switching check too.
    bench.refuseEachInTurn(
        tRequest::primitiveOperation, [&] { return take(steps::measurementStep, 15100, 2); },
        [&](const tLogEntry&, int32_t code) {
            EXPECT_EQ(code, scriptedRefusal);
            EXPECT_FALSE(switchings().ends_with('1'));
            EXPECT_EQ(bench.leftovers(), std::vector<std::string>());
        });
}

TEST_F(PowerCalibration, takesTheTemperatureFromTheSensor)
{
    // The low twelve bits, 0xFC8, are -56 in two's complement, and at 0.0625 degrees per step that
    // makes -3.5.
    bench.device("mod1").temperatureWords = {0x0FC8};
    tTMP108TempSensorStrategy sensor(*product.calibrationCaps, {});
    struct tDegrees : tMIOEEPROMRuntimeManager
    {
        void writeValue(const tCalibrationContext&, const iValue& value, tStatus2& status) override
        {
            written.push_back(value.convertTo<double>(status));
        }
        std::vector<double> written;
    } storage;
    tStatus2 status;
    // No temperature has been read yet, so this commit must write nothing. The single entry
    // expected in written proves that only the second commit stored a value.
    sensor.commit(14694, storage, status);
    sensor.readTemperature(u"mod1/power", status);
    sensor.commit(14694, storage, status);
    EXPECT_EQ(storage.written, std::vector{-3.5});
    sensor.process({}, {{20}}, status);
    EXPECT_EQ(status.code(), -200445);
}

}
