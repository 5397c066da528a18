/*
 * Checks how an input's description leads to the installer of its settings.
 * findSensorChannelInstaller compares the description with the rows of a table and returns the
 * address of the matching row's installer, which then writes to a provider. The tests ask that
 * catalogue and table cover each other, that the written settings have the right order and values,
 * and that a description differing in one property finds nothing. A lookup needs a status without
 * an error, or it finds nothing either.
 */
#include "kvmiox/initializerFor/sensorChannelTable.h"

#include "fixtures/installedSettings.h"
#include "kvmiorlp/inputTypes.h"
#include "kvmiorlp/tProductDescriptor.h"
#include "numbers/attributes.h"

#include <gtest/gtest.h>

#include <set>

using namespace nKVMEX100;
using namespace nKVMRX100;

namespace
{

// An input without a row yields an empty list and a failed expectation instead of a call through
// null.
std::vector<tInstalledSetting> settingsOf(const tChannelCaps& channel)
{
    tStatus2 status;
    const tInstaller* installer = findSensorChannelInstaller(channel, status);
    const auto settings = installedSettings([&](auto& provider) {
        if (installer) (*installer)(provider, status);
    });
    EXPECT_EQ(status.code(), 0);
    return settings;
}

}

TEST(SensorChannels, everyInputOfTheCatalogueHasARowAndEveryRowAnInput)
{
    // Installers are told apart by address, so inputs that share a row count once. Equal sizes at
    // the end mean that no row goes unused.
    std::set<const tInstaller*> used;
    for (const tProductDescriptor& product : productDescriptors())
    {
        if (!product.channelCaps) continue;
        for (const tChannelList& list : {product.channelCaps->analogInput, product.channelCaps->internalInput})
            for (const tChannelCaps& channel : list)
            {
                tStatus2 status;
                const tInstaller* installer = findSensorChannelInstaller(channel, status);
                ASSERT_NE(installer, nullptr) << product.productName.view() << ", input " << channel.index;
                // Inputs of a chassis have a row too, but its sheet is empty; those of other
                // products have eight settings.
                EXPECT_EQ(installer->sheet.size(), product.chassisCaps ? 0u : 8u);
                used.insert(installer);
            }
    }
    EXPECT_EQ(used.size(), sensorChannelTable().size());
}

TEST(SensorChannels, aKindOfInputGivesItsEightSettingsInOrder)
{
    const std::string sensor = R"("nKVMEX100::nKFPXQ159NormalSensor::tSensorChannelARI")";
    std::vector<std::string> written;
    // The number is put in front of the text and the lists are compared as wholes, so a change in
    // the order of the writes fails too.
    for (const auto& setting : settingsOf(inputTypes::q159Universal2))
        written.push_back(std::to_string(setting.id) + " " + setting.text());

    const std::vector<std::string> expected{
        "1685 i32 10322 {10134, 10278, 10300, 10311, 10301, 10303, 10322, 10323, 15899, 15902, 15905, 15908}",
        "4247 i32 10106 {10106}",
        "6385 i32 10442 {10442}",
        "6436 wstring " + sensor + " {" + sensor + "}",
        "100 i32 10050 {10050}",
        "7506 i32 11458 {11458}",
        R"(6432 wstring "_cjtemp2" {"_cjtemp2"})",
        "6168 f64 1.0 [-1.7976931348623157e+308, 1.7976931348623157e+308]",
    };
    EXPECT_EQ(written, expected);
}

TEST(SensorChannels, settingsFollowFromWhatTheInputOffers)
{
    using namespace attributes;
    // The value needn't be the first that is allowed: soundAndVibration has 10050 although its
    // list begins with 10045. The order within the braces is part of the comparison.
    const struct
    {
        const tChannelCaps& input;
        uint32_t attribute;
        const char* setting;
    } cases[] = {
        {inputTypes::singleEnded, aiTerminalConfiguration, "i32 10083 {10083, 10078}"},
        {inputTypes::differentialOrSingleEnded, aiTerminalConfiguration, "i32 10106 {10106, 10083, 10078}"},
        {inputTypes::nonReferenced, aiTerminalConfiguration, "i32 10078 {10078}"},
        {inputTypes::referencedResistance, aiTerminalConfiguration, "i32 10083 {10083, 10106}"},
        {inputTypes::referencedResistance, aiUsageType, "i32 10301 {10278, 10301}"},
        {inputTypes::alternatingCurrent, aiCoupling, "i32 10045 {10045}"},
        {inputTypes::soundAndVibration, aiCoupling, "i32 10050 {10045, 10050}"},
        {inputTypes::q177Bridge, aiCoupling, "i32 10050 {10050, 10066}"},
        {inputTypes::q159ColdJunction, cjcSensorType, "i32 10444 {10444}"},
        {inputTypes::q159ColdJunction, cjcCapability, "i32 11456 {11456}"},
        {inputTypes::boardTemperature, cjcSensorType, "i32 10445 {10445}"},
        {inputTypes::differential, sensorRangeInitializerClass, R"(wstring "" {""})"},
    };
    for (const auto& [input, attribute, setting] : cases) EXPECT_EQ(settingOf(settingsOf(input), attribute), setting);
}

TEST(SensorChannels, listsMatchByAddressAndTextsWithTheirCase)
{
    // Equal in content to the lists they are copied from, but at another address, which is enough
    // to miss the row.
    const tTerminalConfigList sameTerminals = *inputTypes::q159Universal0.terminalConfigList;
    const tUsageTypeList sameUsageTypes = *inputTypes::q159Universal0.usageTypeList;
    const tCJCSource otherCase{.suffix = u"_CJtemp0"};
    const tCJCSource otherKind{cjcKind::boardSensor, u"_cjtemp0"};
    // Seven copies of an input that has a row, each then changed in a single property, so a match
    // would show that this property is ignored.
    std::vector<tChannelCaps> strangers(7, inputTypes::q159Universal0);
    strangers[0].terminalConfigList = &sameTerminals;
    strangers[1].usageTypeList = &sameUsageTypes;
    strangers[2].cjcSource = &otherCase;
    strangers[3].cjcSource = &otherKind;
    strangers[4].cjcSource = nullptr;
    strangers[5].sensorARIClassName = "nKVMEX100::nKFPXQ159NormalSensor::tSensorChannelAri";
    strangers[6].couplingSet = couplings::ac;

    for (const tChannelCaps& stranger : strangers)
    {
        tStatus2 status;
        EXPECT_EQ(findSensorChannelInstaller(stranger, status), nullptr) << &stranger - strangers.data();
        EXPECT_EQ(status.code(), statuses::productNotFound);
        EXPECT_EQ(status.line(), 3293u);
        // This input has a row, as the test above shows. It isn't found here because the status
        // still holds the error of the first lookup.
        EXPECT_EQ(findSensorChannelInstaller(inputTypes::differential, status), nullptr);
    }
}

TEST(SensorChannels, anEmptyColdJunctionSourceIsLikeNone)
{
    const tCJCSource empty;
    tChannelCaps channel = inputTypes::differential;
    channel.cjcSource = &empty;
    tStatus2 status;

    // The index ties this test to the order of the table: a row inserted before the fourth moves
    // the one expected here.
    EXPECT_EQ(findSensorChannelInstaller(channel, status), &sensorChannelTable()[3].installer);
}
