#include "fixtures/products.h"
#include "kvfwku/tDriverBroker.h"
#include "loading/tUtility.h"
#include "sim/networkChassis.h"
#include "simulatedProducts.h"

using DeviceExports = tUtility;
using tCodes = std::vector<uint32_t>;

TEST_F(DeviceExports, aNameIsToldOnlyWhereItFitsWithItsTerminator)
{
    const tPlainGUID device = guidOf(rack);
    uint32_t length = 0;
    EXPORTED(getDeviceNameSize)(&device, &length, &status);
    EXPECT_EQ(length, 4u);

    std::u16string storage = u"xxxxxxx";
    tPlainWideText name{storage.data(), storage.data(), false, storage.data() + 4};
    EXPORTED(getDeviceNameByGUID)(&device, &name, &status);
    EXPECT_EQ(takeCode(), -229862);
    EXPECT_EQ(storage, u"xxxxxxx");
    ++name.endOfStorage;
    EXPORTED(getDeviceNameByGUID)(&device, &name, &status);
    EXPECT_EQ(storage, std::u16string(u"rack\0xx", 7));
    EXPECT_EQ(name.end - name.begin, 4);
    EXPECT_EQ(takeCode(), 0);

    tPlainWideText withoutStorage{};
    EXPORTED(getDeviceNameByGUID)(&device, &withoutStorage, &status);
    EXPECT_EQ(takeCode(), -229862);
    const tPlainGUID stranger{{1}};
    EXPORTED(getDeviceNameSize)(&stranger, &length, &status);
    EXPECT_EQ(takeCode(), statuses::deviceNotFound);
    EXPECT_EQ(length, 0u);
}

TEST_F(DeviceExports, aUSBChassisNeverNeedsAResetAndTakesOne)
{
    const tPlainGUID device = guidOf(rack);
    rack.resetIsDue = true;
    uint32_t needsReset = 1;
    EXPORTED(doesDeviceNeedReset)(&device, &needsReset, &status);
    EXPECT_EQ(needsReset, 0u);

    tStatus2 own;
    nKVRTL120::tDriverBroker::startDriver(rack.guid, own);
    EXPORTED(deviceReset)(&device, &status);
    nKVRTL120::tDriverBroker::stopDriver(rack.guid, own);
    EXPECT_EQ(takeCode(), 0);
    EXPECT_FALSE(rack.resetIsDue);

    const tPlainGUID stranger{{1}};
    needsReset = 1;
    EXPORTED(doesDeviceNeedReset)(&stranger, &needsReset, &status);
    EXPECT_LT(takeCode(), 0);
    EXPECT_EQ(needsReset, 0u);
}

TEST_F(DeviceExports, aNetworkChassisTellsWhenItNeedsAResetAndTakesOne)
{
    nSimulation::tDevice& far = addChassis(simulation, productNamed("kMOD-Q136"), "far");
    const tPlainGUID device = guidOf(far);
    const auto needsReset = [&] {
        uint32_t answer = 7;
        EXPORTED(doesDeviceNeedReset)(&device, &answer, &status);
        return answer;
    };
    EXPORTED(deviceReset)(&device, &status);
    EXPECT_EQ(takeCode(), -201388);

    tStatus2 own;
    nKVRTL120::tDriverBroker::startDriver(far.guid, own);
    EXPECT_EQ(needsReset(), 0u);
    far.resetIsDue = true;
    EXPECT_EQ(needsReset(), 1u);
    EXPORTED(deviceReset)(&device, &status);
    EXPECT_EQ(needsReset(), 0u);

    far.resetIsDue = true;
    simulation.answer("far", 59, {}, -50405);
    EXPECT_EQ(needsReset(), 0u);
    nKVRTL120::tDriverBroker::stopDriver(far.guid, own);
    EXPECT_EQ(takeCode(), 0);
}

TEST_F(DeviceExports, theResetOfANetworkChassisEndsWhenItsModulesAreBack)
{
    using namespace std::chrono_literals;
    nSimulation::tDevice& far = addChassis(simulation, productNamed("kMOD-Q136"), "far");
    auto& found =
        addModule(simulation, far, 0, productNamed("kMOD-Q142"), "mod2").states.get<nSimulation::tModuleDetection>();
    far.states.get<nSimulation::tNetworkChassis>().detectionTime = 2s;
    tStatus2 own;
    nKVRTL120::tDriverBroker::startDriver(far.guid, own);
    const tPlainGUID device = guidOf(far);
    EXPORTED(deviceReset)(&device, &status);
    EXPECT_EQ(takeCode(), 0);
    EXPECT_LE(found.due.value_or(0s), simulation.clock.elapsed());

    simulation.answer("far", 1, {}, -50405);
    EXPORTED(deviceReset)(&device, &status);
    EXPECT_EQ(takeCode(), -201423);
    nKVRTL120::tDriverBroker::stopDriver(far.guid, own);
}

TEST_F(DeviceExports, imagesAndMessagesArriveByteForByte)
{
    const nSimulation::tBytes image = {1, 0, 255, 7, 9};
    int32_t code = 0;
    EXPORTED(downloadFlash)("RACK", -2, image.data(), 5, &code);
    EXPECT_EQ(rack.flashImage, image);
    EXPORTED(downloadFlash)("rack", -2, nullptr, 0, &code);
    EXPECT_EQ(simulation.log(tRequest::deviceOperation).back().in, bytesOf(int32_t{-2}, uint32_t{0}));

    nSimulation::tBytes reply(4, 0xEE);
    EXPORTED(sendTandemMessage)("rack", 1, 2, 3, 4, 2, 3, image.data() + 2, reply.data(), &code);
    EXPECT_EQ(simulation.log(tRequest::deviceOperation).back().in,
              (nSimulation::tBytes{1, 2, 0, 3, 0, 4, 0, 2, 0, 3, 0, 255, 7}));
    EXPECT_EQ(reply, (nSimulation::tBytes{255, 7, 0, 0xEE}));
    EXPORTED(sendTandemMessage)("rack", 1, 2, 3, 4, 0, 3, nullptr, nullptr, &code);

    EXPORTED(forceFirmwareUpdate)("rack", nullptr);
    EXPORTED(forceBootstrapUpdate)("rack", &code);
    EXPECT_EQ(simulation.codes(tRequest::deviceOperation), (tCodes{10, 10, 25, 25, 23, 24}));
    EXPECT_EQ(code, 0);
}

TEST_F(DeviceExports, nothingIsSentUnderAnErrorToAStrangerOrOfAnImageTooLarge)
{
    const uint8_t byte = 0;
    const struct
    {
        const char* device;
        uint32_t size;
        int32_t before, after;
    } cases[] = {{"rack", 1, -5, -5},
                 {"nobody", 1, 77, statuses::deviceNotFound},
                 {nullptr, 1, 0, -50004},
                 {"rack", 0xFFFFFFF8, 0, -50352}};
    for (const auto& each : cases)
    {
        int32_t code = each.before;
        EXPORTED(downloadFlash)(each.device, 0, &byte, each.size, &code);
        EXPECT_EQ(code, each.after);
    }
    EXPECT_EQ(simulation.count(tRequest::deviceOperation), 0u);

    int32_t warning = 77;
    EXPORTED(forceFirmwareUpdate)("rack", &warning);
    EXPECT_EQ(warning, 77);
    EXPECT_EQ(simulation.count(tRequest::deviceOperation), 1u);
}

TEST_F(DeviceExports, anyRefusalLeavesNothingBehind)
{
    isDropped = [](const auto& refused) { return refused.name == "revertConfiguration" || refused.name == "finalize"; };
    expectNothingLeftAfterAnyRefusal({tRequest::storeLookUp, tRequest::deviceOperation}, [&] {
        const tPlainGUID device = guidOf(rack);
        uint32_t length = 0;
        EXPORTED(getDeviceNameSize)(&device, &length, &status);
        int32_t code = takeCode();
        uint8_t bytes[2] = {3, 0xEE};
        EXPORTED(downloadFlash)("rack", 0, bytes, 1, &code);
        EXPORTED(sendTandemMessage)("rack", 1, 2, 3, 4, 1, 1, bytes, bytes + 1, &code);
        EXPECT_EQ(bytes[1], code < 0 ? 0xEE : 3);
        return code;
    });
}

TEST_F(DeviceExports, aProductAtTheEndOfItsLifeLetsTheDriverStartAndIsRefused)
{
    rack.driver = {"nKVMRX100::tEOLDriverInitializer", "nKVMRX100::tEOLDriverClient"};
    tStatus2 own;
    nKVRTL120::tDriverBroker::startDriver(rack.guid, own);
    const auto client = nKVRTL120::tDriverBroker::createDriverClient(rack.guid, {}, own);
    ASSERT_EQ(own.code(), 0);
    castTo<nKVRTL120::iDriverClient>(client.get())->start(own);
    EXPECT_EQ(own.code(), -209852);
    EXPECT_NE(own.description(), nullptr);

    const tPlainGUID device = guidOf(rack);
    EXPORTED(deviceReset)(&device, &status);
    EXPECT_EQ(status.line, 53u);
    EXPECT_EQ(takeCode(), -209852);
    EXPECT_EQ(simulation.count(tRequest::deviceOperation), 0u);
}
