#include "fixtures/storedConstants.h"
#include "kvmiorlp/tKMODCartridgeCaps.h"
#include "loading/tUtility.h"

#include <numeric>

using nSimulation::tBytes;
using tCodes = std::vector<uint32_t>;

struct EEPROMExports : tUtility
{
    static constexpr char primitive[] = "nKVMRX100::tKMODCartridgeEEPROMSupervisor";

    // Of one access, without those of opening the EEPROM.
    tCodes takeOperations()
    {
        const tCodes all = simulation.codes(tRequest::primitiveOperation);
        simulation.clearLog();
        const auto first = std::ranges::find(all, 263u) + 1;
        return {first, std::find(first, all.end(), 4u)};
    }

    tBytes& eeprom = module.states.get<nSimulation::tEEPROM>().bytes;
};

TEST_F(EEPROMExports, bytesAreWrittenAndReadBack)
{
    const uint8_t three[] = {7, 8, 9};
    EXPECT_EQ(EXPORTED(writeEEPROM)("MOD1", 900, 5), 0);
    EXPECT_EQ(takeOperations(), (tCodes{262, 264, 263}));
    EXPECT_EQ(EXPORTED(writeEEPROM_MultiByte)("mod1", 901, three, 3), 0);
    EXPECT_EQ(takeOperations(), (tCodes{262, 265, 265, 265, 269, 263}));
    EXPECT_EQ(EXPORTED(writeEEPROM_MultiByte)("mod1", 0, nullptr, 0), 0);
    EXPECT_EQ(takeOperations(), (tCodes{262, 269, 263}));
    EXPECT_EQ(EXPORTED(setEEPROM)("mod1", 904, three), 0);
    simulation.clearLog();

    tBytes read(7, 0xEE);
    EXPECT_EQ(EXPORTED(readEEPROM_MultiByte)("mod1", 900, read.data(), 5), 0);
    EXPECT_EQ(takeOperations(), (tCodes{261, 268, 263}));
    EXPECT_EQ(EXPORTED(readEEPROM)("mod1", 902, &read[5]), 0);
    EXPECT_EQ(read, (tBytes{5, 7, 8, 9, 7, 8, 0xEE}));
}

TEST_F(EEPROMExports, onlyTheFinishingOnesMendChecksumsAndTheStore)
{
    constexpr uint32_t externalData = 103;
    const auto& product = *productOf(module);
    tBytes data = nSimulation::newCalibrationData(product);
    const tBytes before = eeprom;
    data[0] = 1;
    EXPORTED(writeEEPROM)("mod1", externalData, 1);
    EXPECT_EQ(std::inner_product(before.begin(), before.end(), eeprom.begin(), 0, std::plus(), std::not_equal_to()), 1);
    EXPECT_EQ(storedImage(module), before);

    EXPORTED(setEEPROM)("mod1", externalData + 16 + static_cast<uint32_t>(data.size()), data.data());
    EXPECT_EQ(eeprom, nSimulation::newEEPROMImage(product, product.moduleCaps->variants[0].moduleID, data));
    EXPECT_EQ(storedImage(module), eeprom);
}

TEST_F(EEPROMExports, aBlankModuleTakesAWholeImage)
{
    const tBytes image = std::exchange(eeprom, tBytes(1024, 0xFF));
    simulation.answer("mod1", 11, {}, -50150);
    EXPECT_EQ(EXPORTED(writeEEPROM_MultiByte)("mod1", 0, image.data(), 1024), 0);
    EXPECT_EQ(eeprom, image);
}

TEST_F(EEPROMExports, wrongNamesAndAddressesChangeNothing)
{
    const tBytes before = eeprom;
    uint8_t two[2] = {1, 2};
    EXPECT_EQ(EXPORTED(writeEEPROM)("nobody", 0, 1), statuses::deviceNotFound);
    EXPECT_EQ(EXPORTED(writeEEPROM)("rack", 0, 1), -200152);
    EXPECT_EQ(EXPORTED(writeEEPROM)(nullptr, 0, 1), -50004);
    EXPECT_EQ(EXPORTED(readEEPROM)("mod1", 0, nullptr), -50004);
    EXPECT_EQ(EXPORTED(writeEEPROM_MultiByte)("mod1", 65535, two, 2), -50013);
    EXPECT_EQ(EXPORTED(writeEEPROM_MultiByte)("mod1", 0xFFFFFFFF, two, 2), -50013);
    EXPECT_EQ(simulation.count(tRequest::deviceOperation), 0u);

    EXPECT_EQ(EXPORTED(writeEEPROM)("mod1", 1024, 1), -50013);
    EXPECT_EQ(EXPORTED(setEEPROM)("mod1", 65536, two), -50013);
    EXPECT_EQ(EXPORTED(readEEPROM_MultiByte)("mod1", 1023, two, 2), -50013);
    simulation.clearLog();
    EXPECT_EQ(EXPORTED(writeEEPROM_MultiByte)("mod1", 1023, two, 2), -50013);
    EXPECT_EQ(takeOperations(), tCodes{263});
    EXPECT_EQ(eeprom, before);
}

TEST_F(EEPROMExports, onlyOneReportsThatTheAccessDidNotEnd)
{
    const uint8_t byte = 1;
    const auto refuseTheEnd = [&] { simulation.answerInTurn(primitive, 263, {{}, {.status = scriptedRefusal}}); };
    refuseTheEnd();
    EXPECT_EQ(EXPORTED(writeEEPROM_MultiByte)("mod1", 900, &byte, 1), 0);
    refuseTheEnd();
    EXPECT_EQ(EXPORTED(setEEPROM)("mod1", 900, &byte), scriptedRefusal);
}

TEST_F(EEPROMExports, anyRefusalLeavesNothingBehind)
{
    isDropped = [](const auto& refused) {
        return refused.code == 263 || refused.code == 11 || refused.name == "finalize";
    };
    expectNothingLeftAfterAnyRefusal({tRequest::storeLookUp, tRequest::deviceOperation, tRequest::primitiveOperation},
                                     [&] { return EXPORTED(writeEEPROM)("mod1", 900, 1); });
}

TEST(Exports, areTheseAndNoOtherSymbol)
{
    std::set<std::string> found;
    FILE* symbols = popen(NM " --dynamic --defined-only --portability " LIBRARY_PATH, "r");
    ASSERT_NE(symbols, nullptr);
    for (char name[4096]; fscanf(symbols, "%4095s%*[^\n]", name) == 1;) found.insert(name);
    EXPECT_EQ(pclose(symbols), 0);
    // clang-format off
    EXPECT_EQ(found, (std::set<std::string>{
        "createRoutingSession", "destroyRoutingSession", "addRoute", "addRouteWithGUID", "removeRoute", "commit",
        "uncommit", "queryRTETerminals",
        "doesDeviceNeedReset", "deviceReset", "getDeviceNameSize", "getDeviceNameByGUID",
        "downloadFlash", "forceFirmwareUpdate", "forceBootstrapUpdate", "sendTandemMessage",
        "writeEEPROM", "writeEEPROM_MultiByte", "setEEPROM", "readEEPROM", "readEEPROM_MultiByte",
        "_ZN9nKVMRX10017getCurrentVersionERi", "_ZN9nKVMRX10026getOldestCompatibleVersionERi",
        "_ZN9nKVMRX10014compareVersionERK10tSSVersionS2_RiPKc"}));
    // clang-format on
}
