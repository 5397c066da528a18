#include "kvfwku/tDriverBroker.h"

#include "fixtures/simulation.h"
#include "kvfwku/parameterBlocks.h"
#include "numbers/controls.h"

namespace
{

using namespace controls::device;
using namespace nKVRTL120;
using namespace nSimulation;
using nKVRTL100::tFixedSizeControlParameterBlock;

using tOutcome = std::pair<tBytes, int32_t>;

tOutcome control(const tGUID& device, std::string_view host, uint32_t code, tBytes in, size_t outSize)
{
    tStatus2 status;
    tBytes out(outSize);
    tFixedSizeControlParameterBlock inBlock(in.data(), in.size(), status), outBlock(out.data(), out.size(), status);
    tDriverBroker::controlDriver(device, host, code, &inBlock, outSize != 0 ? &outBlock : nullptr, status);
    return {out, status.code()};
}

TEST(SimulatedDevice, answersItsOperationsInTheirBlocks)
{
    tTestSimulation simulation;
    tDevice& rack = simulation.addDevice({.name = "rack",
                                          .productID = 0x7739,
                                          .isExemptFromReservation = true,
                                          .resetIsDue = true,
                                          .dmaBufferSizes = {512, 1024},
                                          .temperatureWords = {0x1F8, 0xFFF}});
    const tBytes message{9, 9, 9, 9, 9, 9, 9, 2, 0, 3, 0, 0xA, 0xB};
    const struct
    {
        uint32_t code;
        tBytes in;
        tOutcome outcome;
    } inOrder[] = {
        {getProductID, {}, {bytesOf(0x7739), 0}},
        {getModuleDetectionMode, {}, {bytesOf(1), 0}},
        {isReservationExempt, {}, {bytesOf(1), 0}},
        {resumeDevice, {}, {bytesOf(1), 0}},
        {resumeDevice, {}, {{}, 0}},
        {resetDevice, {}, {{}, 0}},
        {isResetNeeded, {}, {bytesOf(0), 0}},
        {getDMABufferSizes, {}, {bytesOf(2, 512, 1024, 0), 0}},
        {getDMABufferSizes, {}, {bytesOf(2, 512), statuses::replyTooSmall}},
        {readTemperatures, {}, {{0xF8, 0x01, 0xFF, 0x0F}, 0}},
        {downloadFlash, bytesOf(1, 2, uint8_t{7}, uint8_t{8}), {{}, 0}},
        {downloadFlash, bytesOf(1, 3, uint8_t{5}), {{}, statuses::internalFault}},
        {setSyncConnections, {1, 2, 3}, {{}, 0}},
        {sendModuleMessage, message, {{0xA, 0xB, 0}, 0}},
        {sendModuleMessage, {9, 9}, {{}, statuses::internalFault}},
        {9999, {}, {{}, statuses::notSupported}},
    };
    for (const auto& [code, in, outcome] : inOrder)
        EXPECT_EQ(control(rack.guid, {}, code, in, outcome.first.size()), outcome) << "operation " << code;
    EXPECT_EQ(rack.flashImage, (tBytes{7, 8}));
    EXPECT_EQ(rack.syncConnections, (tBytes{1, 2, 3}));
}

TEST(SimulatedDevice, tellsItsStatesOfAResetThatWasNotRefused)
{
    struct tResets : iState
    {
        void deviceWasReset() override { ++count; }
        int count = 0;
    };
    tTestSimulation simulation;
    tDevice& rack = simulation.addDevice({.name = "rack"});
    const tResets& resets = rack.states.get<tResets>();

    simulation.refuse(tRequest::deviceOperation, 1, scriptedRefusal);
    control(rack.guid, {}, resetDevice, {}, 0);
    control(rack.guid, {}, resetDevice, {}, 0);
    EXPECT_EQ(resets.count, 1);
}

TEST(DriverBroker, reachesADeviceOnlyOnItsOwnHost)
{
    tTestSimulation simulation;
    const tDriverClasses classes{.client = "nKVMRX100::tBrimcoDriverClient"};
    const tGUID rack =
        simulation.addDevice({.name = "rack", .host = "a host with a long name", .driver = classes}).guid;

    tStatus2 there, here, start;
    const auto client = tDriverBroker::createDriverClient(rack, "a host with a long name", there);
    castTo<iDriverClient>(client.get())->start(there);
    EXPECT_EQ(there.code(), 0);
    EXPECT_EQ(simulation.codes(tRequest::deviceOperation), std::vector{startDevice});

    EXPECT_EQ(tDriverBroker::createDriverClient(rack, {}, here), nullptr);
    tDriverBroker::startDriver(rack, start);
    EXPECT_EQ(here.code(), -50405);
    EXPECT_EQ(start.code(), -50405);
    EXPECT_EQ(control(rack, {}, startDevice, {}, 0).second, -50405);
}

TEST(DriverBroker, stopsButDoesNotStartWithoutASimulation)
{
    tStatus2 stop, start;
    tDriverBroker::stopDriver({}, stop);
    tDriverBroker::startDriver({}, start);
    EXPECT_EQ(stop.code(), 0);
    EXPECT_EQ(start.code(), -50405);
}

}
