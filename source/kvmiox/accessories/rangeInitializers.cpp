// The defaults and ranges of sensors, and of the channels of accessories. Each sheet is a registered class, so that a
// name in a table or in the attribute sensorRangeInitializerClass can choose it.
#include "kvaqxfu/iAttributeRangeInitializer.h"
#include "kvmiox/initializerFor/notation.h"
#include "kvobxu/tClass.h"

namespace nKVMEX100
{
namespace
{

using namespace sheets;

// Most ranges of the modules' sensors carry a 12 as their first extra word.
constexpr tAllowed with12(tAllowed allowed)
{
    return withWords(allowed, 12, 0);
}

// Both ends are mere defaults, which any finite value may replace. The sheets of the temperature
// sensors below take in this pair as a whole.
constexpr tLines anyTemperature{f64(id::aiMinimum, 0, anyFinite), f64(id::aiMaximum, 100, anyFinite)};
constexpr tLine byVoltage = i32(id::excitationVoltageOrCurrent, excitationVoltageOrCurrent::voltage, onlyDefault);
constexpr tLine threeWires = i32(id::resistanceConfiguration, 3, onlyDefault);

// Channels of accessories

// The channel of a cold-junction sensor.
constexpr auto sensorChannel(int32_t sensorType, const char16_t* sensorClass)
{
    // A sensor's channel isn't compensated itself, hence `noCJCChannel`. `sensorClass` must be a
    // name from `registrations`, since it is what leads from the channel to the sheet of its
    // sensor.
    return tLines{text(id::cjcChannelName, u"", onlyDefault), i32(id::cjcSensorType, sensorType, onlyDefault),
                  text(id::sensorRangeInitializerClass, sensorClass, onlyDefault),
                  i32(id::cjcCapability, cjcCapability::noCJCChannel, onlyDefault)};
}

// An input whose thermocouple is compensated by the temperature that the given channel reads.
constexpr auto inputCompensatedBy(const char16_t* channel)
{
    // The capability is derived from the name, so the two can't disagree: "_cjtemp1" gives
    // `hasCJCChannel`, and a name without characters gives `noCJCChannel`.
    return tLines{
        text(id::cjcChannelName, channel, onlyDefault), i32(id::cjcSensorType, cjcSensorType::none, onlyDefault),
        text(id::sensorRangeInitializerClass, u""),
        i32(id::cjcCapability, *channel ? cjcCapability::hasCJCChannel : cjcCapability::noCJCChannel, onlyDefault)};
}

// The kind has to go with the sheet of the sensor class. Here `cjcKind3` leads to
// `accessoryLinearSensor`, and `cjcKind2` leads to sheets with thermistor coefficients.
constexpr auto kcbP2Channel = sensorChannel(cjcSensorType::cjcKind3, u"nKVMEX100::tKCB_P2CJCSensorARI");
constexpr auto kcbP1Channel = sensorChannel(cjcSensorType::cjcKind3, u"nKVMEX100::tKCB_P1CJCSensorARI");
constexpr auto bncChannel = sensorChannel(cjcSensorType::cjcKind3, u"nKVMEX100::tBNC_Q102CJCSensorARI");
constexpr auto kccP1Channel = sensorChannel(cjcSensorType::cjcKind2, u"nKVMEX100::tKCC_P1CJCSensorARI");
// For `_cjtemp0` of a TB-Q154, the accessory table names the class of this sheet. This sheet names
// the sensor class in turn, and that one's sheet is `tbQ154Sensor`.
constexpr auto tbQ154Channel = sensorChannel(cjcSensorType::cjcKind2, u"nKVMEX100::tTB_Q154CJCSensorARI");
constexpr auto tbQ152Channel = sensorChannel(cjcSensorType::cjcKind2, u"nKVMEX100::tTB_Q152CJCSensorARI");

constexpr auto uncompensated = inputCompensatedBy(u"");
// Accessories that use these two read the cold junction through an ordinary input, where the
// terminal blocks have `_cjtemp` channels.
constexpr auto byAI0 = inputCompensatedBy(u"ai0");
constexpr auto byAI7 = inputCompensatedBy(u"ai7");
constexpr auto bySensor0 = inputCompensatedBy(u"_cjtemp0");
constexpr auto bySensor1 = inputCompensatedBy(u"_cjtemp1");
constexpr auto bySensor2 = inputCompensatedBy(u"_cjtemp2");

// Temperature sensors

// A sensor whose temperature follows from its voltage by a straight line.
constexpr auto linearSensor(double slope, double offset)
{
    // The temperature is the slope times the voltage, plus the offset. Both are fixed, and only
    // the temperature range can be changed.
    return tLines{f64(6383, slope, onlyDefault), f64(6384, offset, onlyDefault), anyTemperature};
}

// With this slope 0.25 volts means 25 degrees.
constexpr auto accessoryLinearSensor = linearSensor(100, 0);
// The voltage falls as the temperature rises: -0.75 volts gives 75 - 50, or 25 degrees.
constexpr auto boardSensor = linearSensor(-100, -50);

// All thermistors have the same three coefficients, of the Steinhart-Hart equation between resistance and temperature.
constexpr double curveA = 0.0012873851, curveB = 0.00023575235, curveC = 9.497806e-08;
// Both ends of the range are the default, so no other value fits. The extra word is 14 here, so
// `with12` can't be used. As a check of the coefficients, 5000 ohms gives 1/T = 0.0012874 +
// 0.0020079 + 0.0000587 = 0.003354, so T is about 298.15 kelvin, or 25 degrees Celsius.
constexpr tLine exactCurveC = f64(6346, curveC, withWords(between(curveC, curveC), 14, 0));

// Unlike the other thermistor sheets, this one lets the resistance in 4193 vary, with 4870 as its
// default. The lower end of 1e-07 keeps out zero and negative values.
constexpr tLines kccP1Sensor{f64(6345, curveA, onlyDefault),
                             f64(6347, curveB, onlyDefault),
                             f64(6346, curveC, onlyDefault),
                             f64(4193, 4870, between(1e-07, infinity)),
                             byVoltage,
                             i32(id::excitationSource, excitationSource::external, onlyDefault),
                             f64(id::excitationValue, 5, onlyDefault),
                             anyTemperature};

constexpr auto terminalBlockSensor(double dividerOhms, double offset)
{
    return tLines{f64(6345, curveA, between(curveA, curveA)),
                  f64(6347, curveB, between(curveB, curveB)),
                  exactCurveC,
                  f64(4193, dividerOhms, onlyDefault),
                  byVoltage,
                  threeWires,
                  i32(id::excitationSource, excitationSource::external, onlyDefault),
                  f64(id::excitationValue, 2.5, onlyDefault),
                  f64(id::excitationValueForScaling, 2.5, onlyDefault),
                  anyTemperature,
                  f64(10675, offset, onlyDefault)};
}

constexpr auto tbQ154Sensor = terminalBlockSensor(20000, 0);
constexpr auto tbQ152Sensor = terminalBlockSensor(19100, -0.0706);

// Each default is the upper end of its range and the argument is the lower end. An argument above
// the default would leave the default outside its own range.
constexpr auto moduleCurve(double lowestA, double lowestB)
{
    return tLines{f64(6345, curveA, with12(between(lowestA, curveA))),
                  f64(6347, curveB, with12(between(lowestB, curveB))), exactCurveC,
                  f64(4193, 10000, with12(oneOf(10000)))};
}

// This half of a cold-junction sheet has everything but the curve, so it can follow `moduleCurve`,
// or stand alone where the curve is a table. `volts` fills both the excitation and its value for
// scaling, which keeps them equal. `oneOf` with a single value leaves no choice.
constexpr auto moduleDivider(double offset, int32_t source = excitationSource::external, double volts = 2.5)
{
    return tLines{byVoltage,
                  threeWires,
                  i32(id::excitationSource, source, onlyDefault),
                  f64(id::excitationValue, volts, with12(oneOf(volts))),
                  f64(id::excitationValueForScaling, volts, with12(oneOf(volts))),
                  anyTemperature,
                  f64(10675, offset, with12(oneOf(offset)))};
}

// These lower ends are the coefficients without their last digit, so 0.001287385 is accepted as
// well as the default 0.0012873851.
constexpr auto roundedCurve = moduleCurve(0.001287385, 0.0002357523);
constexpr tLines q150ColdJunction{roundedCurve, moduleDivider(0.1)};
constexpr tLines q151ColdJunction{roundedCurve, moduleDivider(0.7)};
// Passing the coefficients themselves makes both ends of each range equal, so the shortened ones
// don't fit here.
constexpr tLines q153ColdJunction{moduleCurve(curveA, curveB), moduleDivider(1)};
// The excitation is internal here, and 5 volts take the place of 2.5 in both excitation lines.
constexpr tLines q159ColdJunction{roundedCurve, moduleDivider(1.5, excitationSource::internal, 5)};
// The terminal blocks of these modules have the sensor's curve as a table, in sensorCurves.h.
constexpr auto tabledColdJunction = moduleDivider(1);

// Shunts and bridges

constexpr auto shunt(double ohms, const tAllowed& locations = onlyDefault)
{
    // Any finite value may replace the resistance, but the location is fixed unless the caller
    // gives a wider set. The resistance relates the measured voltage to the current: 20 mA through
    // 34.01 ohms gives 0.6802 volts.
    return tLines{f64(id::currentShuntValue, ohms, anyFinite),
                  i32(id::currentShuntLocation, currentShuntLocation::internal, locations)};
}

// The excitation value starts at 0 whatever the source is, so the default source doesn't bring a
// voltage or current with it.
constexpr auto excitation(int32_t source, const tAllowed& sources)
{
    return tLines{i32(id::excitationSource, source, sources), f64(id::excitationValue, 0, anyFinite)};
}

constexpr tAllowed anySource = oneOf(excitationSource::internal, excitationSource::external, excitationSource::none);

constexpr auto q144Current = shunt(95.5764);
constexpr auto q147Current = shunt(34.01);
constexpr auto q167Current = shunt(1);
constexpr auto q187Current = shunt(73.2);
// This is the only shunt here that may also be external. It is internal by default.
constexpr auto q158Input = shunt(3, oneOf(currentShuntLocation::internal, currentShuntLocation::external));
// Excitation is off by default, though all three sources are allowed. The calibration class is
// chosen by name, as the sensor classes are, and can't be replaced.
constexpr tLines q159Input{i32(id::resistanceConfiguration, 4), excitation(excitationSource::none, anySource),
                           shunt(20),
                           text(id::bridgeNullCalibrationClass,
                                u"nKVMEX100::tSoftwareQuarterBridgeCompletionBridgeNullCalibration", onlyDefault)};
// The bridge type is fixed, while the source may be changed from internal to either of the others.
constexpr tLines q175Input{excitation(excitationSource::internal, anySource),
                           i32(id::strainGageBridgeType, strainGageBridgeType::quarterBridge1, onlyDefault)};
constexpr auto q177Input = excitation(excitationSource::internal, {});

// Writes a sheet when the framework asks for the ranges of a sensor or accessory.
class tSheetInitializer : public nKVEXL200::iAttributeRangeInitializer
{
public:
    void initializeRanges(nKVEXL200::iAttributeProvider& provider, tStatus2& status) override
    {
        tInstaller{_sheet}(provider, status);
    }

protected:
    explicit tSheetInitializer(tSheet itsSheet) : _sheet(itsSheet) {}

private:
    // The derived class sets this once, in its constructor, and an initializer has no other state.
    tSheet _sheet;
};

// The class that is registered for a sheet. A class has only one name, so a sheet that is known by several needs
// several classes, its twins, which are told apart by a number.
template <const auto& lines, int twin> struct tInitializerOf final : tSheetInitializer
{
    // Each pair of sheet and twin number is a class of its own and so has its own key, which
    // `named` registers beside the name.
    static inline tClassKey<tInitializerOf> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iAttributeRangeInitializer>(this, key); }

    // The sheet comes from the template argument, so the constructor needs no parameters and
    // `createObject` can work from the type alone.
    tInitializerOf() : tSheetInitializer(sheet<lines>) {}
};

// `lines` is a reference, so a sheet must be a named constant with static storage. The result of a
// call can't be passed in place.
template <const auto& lines, int twin = 0> nKVOBX100::tClassImplementation named(std::string_view name)
{
    using tInitializer = tInitializerOf<lines, twin>;
    return {name, nKVOBX100::createObject<tInitializer>, nKVOBX100::destroyObject, nKVOBX100::keyOf<tInitializer>()};
}

// These names are matched as text, so they must be spelled as in the accessory table and in the
// calls of `sensorChannel`. A further name for a sheet takes that sheet's next free twin number:
// `byAI0` has used 0, 1 and 2, so a fourth name would take 3. Repeating a number would register
// one class, with one key, under two names.
const nKVOBX100::tClassImplementation registrations[] = {
    named<kcbP2Channel>("nKVMEX100::tKCB_P2CJCChanARI"),
    named<byAI0>("nKVMEX100::tKCB_P2AIChanARI"),
    named<kcbP1Channel>("nKVMEX100::tKCB_P1CJCChanARI"),
    named<byAI0, 1>("nKVMEX100::tKCB_P1AIChanARI"),
    named<kccP1Channel>("nKVMEX100::tKCC_P1CJCChanARI"),
    named<byAI7>("nKVMEX100::tKCC_P1AIChanARI"),
    named<bncChannel>("nKVMEX100::tBNC_Q102CJCChanARI"),
    named<byAI0, 2>("nKVMEX100::tBNC_Q102AIChanARI"),
    named<uncompensated>("nKVMEX100::tTB_Q154AutoZeroChanARI"),
    named<tbQ154Channel>("nKVMEX100::tTB_Q154CJCChanARI"),
    named<bySensor0>("nKVMEX100::tTB_Q154AIChanCJC0ARI"),
    named<bySensor1>("nKVMEX100::tTB_Q154AIChanCJC1ARI"),
    named<bySensor2>("nKVMEX100::tTB_Q154AIChanCJC2ARI"),
    named<tbQ152Channel>("nKVMEX100::tTB_Q152CJCChanARI"),
    named<bySensor0, 1>("nKVMEX100::tTB_Q152AIChanCJC0ARI"),
    named<bySensor1, 1>("nKVMEX100::tTB_Q152AIChanCJC1ARI"),
    named<accessoryLinearSensor>("nKVMEX100::tKCB_P2CJCSensorARI"),
    named<accessoryLinearSensor, 1>("nKVMEX100::tKCB_P1CJCSensorARI"),
    named<accessoryLinearSensor, 2>("nKVMEX100::tBNC_Q102CJCSensorARI"),
    named<kccP1Sensor>("nKVMEX100::tKCC_P1CJCSensorARI"),
    named<tbQ154Sensor>("nKVMEX100::tTB_Q154CJCSensorARI"),
    named<tbQ152Sensor>("nKVMEX100::tTB_Q152CJCSensorARI"),
    named<q144Current>("nKVMEX100::nKFPXQ144CurrentSensor::tSensorChannelARI"),
    named<q147Current>("nKVMEX100::nKFPXQ147CurrentSensor::tSensorChannelARI"),
    named<q150ColdJunction>("nKVMEX100::nKFPXQ150CJTempSensor::tSensorChannelARI"),
    named<q151ColdJunction>("nKVMEX100::nKFPXQ151CJTempSensor::tSensorChannelARI"),
    named<tabledColdJunction>("nKVMEX100::nKFPXQ152CJTempSensor::tSensorChannelARI"),
    named<q153ColdJunction>("nKVMEX100::nKFPXQ153CJTempSensor::tSensorChannelARI"),
    named<tabledColdJunction, 1>("nKVMEX100::nKFPXQ154CJTempSensor::tSensorChannelARI"),
    named<q158Input>("nKVMEX100::nKFPXQ158NormalSensor::tSensorChannelARI"),
    named<q159Input>("nKVMEX100::nKFPXQ159NormalSensor::tSensorChannelARI"),
    named<q159ColdJunction>("nKVMEX100::nKFPXQ159CJTempSensor::tSensorChannelARI"),
    named<q167Current>("nKVMEX100::nKFPXQ167CurrentSensor::tSensorChannelARI"),
    named<q175Input>("nKVMEX100::nKFPXQ175_Q176NormalSensor::tSensorChannelARI"),
    named<q177Input>("nKVMEX100::nKFPXQ177NormalSensor::tSensorChannelARI"),
    named<q187Current>("nKVMEX100::nKFPXQ187CurrentSensor::tSensorChannelARI"),
    named<boardSensor>("nKVMEX100::nICTempSensor::tSensorChannelARI"),
};

}
}
