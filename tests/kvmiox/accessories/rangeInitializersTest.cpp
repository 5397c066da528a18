/*
 * Checks the defaults and ranges that accessory and sensor initializer classes install, by
 * creating each class from its name and printing the resulting settings as one short line of text.
 * The tables of expected lines go through that single printing helper, so a difference in an id, a
 * start value, a range or their order shows up as a string mismatch. A last test goes the other
 * way: it walks the product catalogue and asks the class registry for each sensor initializer
 * named there. No state is shared between the tests.
 */
#include "fixtures/installedSettings.h"
#include "kvaqxfu/iAttributeRangeInitializer.h"
#include "kvmiorlp/tProductDescriptor.h"
#include "kvobxu/tClass.h"

#include <gtest/gtest.h>

namespace
{

// "6131 3.0 any; 6130 10200 =", where = is a range of the default alone.
std::string writtenBy(const std::string& className)
{
    tStatus2 status;
    // An unknown class name becomes the text "not registered" instead of a null call, so the
    // comparison fails with a readable message and the remaining table rows still run.
    const auto initializer = newInstanceOf<nKVEXL200::iAttributeRangeInitializer>(className, status);
    if (!initializer) return "not registered";
    std::string text;
    // The tuple is taken by value because its range text is rewritten below before it is printed.
    for (auto [id, type, start, range] :
         installedSettings([&](auto& provider) { initializer->initializeRanges(provider, status); }))
    {
        // The comparison is textual: a start of 10200 and a range of {10200} become "=", while
        // {10200, 10167} stays written out because it allows more than the default.
        if (range == "{" + start + "}") range = "=";
        // These are the lowest and highest finite doubles, so the range leaves every finite number
        // allowed. An upper end of inf is a different text and stays as it is.
        if (range == "[-1.7976931348623157e+308, 1.7976931348623157e+308]") range = "any";
        text += (text.empty() ? "" : "; ") + std::to_string(id) + " " + start + " " + range;
    }
    return text;
}

}

TEST(RangeInitializers, tellTheChannelsOfAnAccessoryTheirColdJunction)
{
    // An input channel's line differs only in the sensor name and the last value. The default
    // 11458 holds for the measuring inputs, and the auto-zero channel passes 11456 with an empty
    // sensor name.
    const auto input = [](const std::string& sensor, const char* capability = "11458") {
        return "6432 \"" + sensor + "\" =; 6385 10442 =; 6436 \"\" none; 7506 " + capability + " =";
    };
    const struct
    {
        std::string accessory, sensorType;
        std::vector<std::pair<std::string, std::string>> inputs;
    } cases[] = {
        {"KCB_P2", "10445", {{"AIChan", input("ai0")}}},
        {"KCB_P1", "10445", {{"AIChan", input("ai0")}}},
        {"BNC_Q102", "10445", {{"AIChan", input("ai0")}}},
        {"KCC_P1", "10444", {{"AIChan", input("ai7")}}},
        {"TB_Q152", "10444", {{"AIChanCJC0", input("_cjtemp0")}, {"AIChanCJC1", input("_cjtemp1")}}},
        {"TB_Q154",
         "10444",
         {{"AIChanCJC0", input("_cjtemp0")},
          {"AIChanCJC1", input("_cjtemp1")},
          {"AIChanCJC2", input("_cjtemp2")},
          {"AutoZeroChan", input("", "11456")}}},
    };
    for (const auto& c : cases)
    {
        // The class names are built from parts: with TB_Q154 and the role AIChanCJC1 the loop asks
        // for nKVMEX100::tTB_Q154AIChanCJC1ARI.
        const std::string stem = "nKVMEX100::t" + c.accessory;
        // The cold junction channel has to name its own sensor class under 6436, so the expected
        // text is built from the same stem as the class that is asked.
        EXPECT_EQ(writtenBy(stem + "CJCChanARI"),
                  "6432 \"\" =; 6385 " + c.sensorType + " =; 6436 \"" + stem + "CJCSensorARI\" =; 7506 11456 =");
        for (const auto& [role, written] : c.inputs) EXPECT_EQ(writtenBy(stem + role + "ARI"), written);
    }
}

TEST(RangeInitializers, giveEachSensorItsDefaultsAndRanges)
{
    const std::string degrees = "6110 0.0 any; 6109 100.0 any";
    // An interval whose two ends equal the start is not shortened to "=", since only the form in
    // braces is. The trailing separator lets the next setting follow directly.
    const std::string third = "6346 9.497806e-08 [9.497806e-08, 9.497806e-08]; ";
    const std::string exact =
        "6345 0.0012873851 [0.0012873851, 0.0012873851]; 6347 0.00023575235 [0.00023575235, 0.00023575235]; " + third;
    // Here the lower ends lack the last digit of the default, 0.001287385 against 0.0012873851, so
    // these intervals are slightly wider than a single point. The sensors below are split between
    // the two forms.
    const std::string rounded =
        "6345 0.0012873851 [0.001287385, 0.0012873851]; 6347 0.00023575235 [0.0002357523, 0.00023575235]; " + third;
    const std::string divider = "6134 10322 =; 6273 3 =; 6132 10167 =; 6133 2.5 =; 6275 2.5 =; " + degrees;
    const std::string linear = "6383 100.0 =; 6384 0.0 =; " + degrees;
    const std::pair<std::string, std::string> cases[] = {
        {"tKCB_P2CJCSensorARI", linear},
        {"tKCB_P1CJCSensorARI", linear},
        {"tBNC_Q102CJCSensorARI", linear},
        {"tKCC_P1CJCSensorARI", "6345 0.0012873851 =; 6347 0.00023575235 =; 6346 9.497806e-08 =; "
                                "4193 4870.0 [1e-07, inf]; 6134 10322 =; 6132 10167 =; 6133 5.0 =; " +
                                    degrees},
        {"tTB_Q154CJCSensorARI", exact + "4193 20000.0 =; " + divider + "; 10675 0.0 ="},
        {"tTB_Q152CJCSensorARI", exact + "4193 19100.0 =; " + divider + "; 10675 -0.0706 ="},
        {"nKFPXQ150CJTempSensor", rounded + "4193 10000.0 =; " + divider + "; 10675 0.1 ="},
        {"nKFPXQ151CJTempSensor", rounded + "4193 10000.0 =; " + divider + "; 10675 0.7 ="},
        {"nKFPXQ153CJTempSensor", exact + "4193 10000.0 =; " + divider + "; 10675 1.0 ="},
        {"nKFPXQ159CJTempSensor", rounded + "4193 10000.0 =; 6134 10322 =; 6273 3 =; 6132 10200 =; 6133 5.0 =; " +
                                      "6275 5.0 =; " + degrees + "; 10675 1.5 ="},
        {"nKFPXQ152CJTempSensor", divider + "; 10675 1.0 ="},
        {"nKFPXQ154CJTempSensor", divider + "; 10675 1.0 ="},
        {"nICTempSensor", "6383 -100.0 =; 6384 -50.0 =; " + degrees},
        {"nKFPXQ144CurrentSensor", "6131 95.5764 any; 6130 10200 ="},
        {"nKFPXQ147CurrentSensor", "6131 34.01 any; 6130 10200 ="},
        {"nKFPXQ167CurrentSensor", "6131 1.0 any; 6130 10200 ="},
        {"nKFPXQ187CurrentSensor", "6131 73.2 any; 6130 10200 ="},
        {"nKFPXQ158NormalSensor", "6131 3.0 any; 6130 10200 {10200, 10167}"},
        {"nKFPXQ159NormalSensor",
         "6273 4 none; 6132 10230 {10200, 10167, 10230}; 6133 0.0 any; 6131 20.0 any; 6130 10200 =; "
         "8770 \"nKVMEX100::tSoftwareQuarterBridgeCompletionBridgeNullCalibration\" ="},
        {"nKFPXQ175_Q176NormalSensor", "6132 10200 {10200, 10167, 10230}; 6133 0.0 any; 2434 10271 ="},
        {"nKFPXQ177NormalSensor", "6132 10200 none; 6133 0.0 any"},
    };
    // Names starting with n are namespaces that each hold a tSensorChannelARI, and the others are
    // complete class names. nICTempSensor therefore becomes
    // nKVMEX100::nICTempSensor::tSensorChannelARI.
    for (const auto& [name, written] : cases)
        EXPECT_EQ(writtenBy("nKVMEX100::" + name + (name[0] == 'n' ? "::tSensorChannelARI" : "")), written) << name;
}

TEST(RangeInitializers, areRegisteredForEverySensorThatTheCatalogueNames)
{
    for (const nKVMRX100::tProductDescriptor& product : nKVMRX100::productDescriptors())
    {
        if (!product.channelCaps) continue;
        // An empty class name in either list means that the channel names no initializer, and it
        // passes. Any other name must lead to a registered class with a key.
        for (const auto& list : {product.channelCaps->analogInput, product.channelCaps->internalInput})
            for (const nKVMRX100::tChannelCaps& channel : list)
                EXPECT_TRUE(!*channel.sensorARIClassName || tClass::find(channel.sensorARIClassName).key())
                    << channel.sensorARIClassName;
    }
}
