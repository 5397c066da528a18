/*
 * Calls the chassis driver client through its interfaces and compares what reaches the simulated
 * devices with short strings. In these a plain number is an operation on the chassis, m with a
 * number a message, and mod1:1 operation 1 on the module mod1. The fixture has one chassis, rack,
 * and a test sets its fields before it creates the client that is to see them. takeOperations also
 * empties the log, so a check covers what happened since the last one. createClient keeps the
 * creation out of the log, while createClientOf lets it show as 19 32 11.
 */
#include "kvmior/talsa/vexon/tKMODChassisDriverClient.h"

#include "fixtures/refusedAllocations.h"
#include "fixtures/tTestChassis.h"
#include "kvmior/askDevice.h"
#include "numbers/attributes.h"
#include "sim/tTimingChipAttributes.h"

#include <numeric>

namespace
{

using namespace nKVRTL120;
using nKVCHC100::iDMAEndpointBufferSizeAccessor;
using nKVRTL100::iDriverClientCompatibilityAdapter;

// This function and the three after it have one signature, so that tables can hold the steps of a
// client as function pointers, whichever interface a step belongs to.
void startClient(iDriverClient& client, tStatus2& status)
{
    client.start(status);
}

void resetClient(iDriverClient& client, tStatus2& status)
{
    client.reset(status);
}

void beginReset(iDriverClient& client, tStatus2& status)
{
    castTo<iDriverClientCompatibilityAdapter>(&client)->beginReset(status);
}

void endReset(iDriverClient& client, tStatus2& status)
{
    castTo<iDriverClientCompatibilityAdapter>(&client)->endReset(status);
}

std::vector<uint32_t> bufferSizes(iDriverClient& client, tStatus2& status)
{
    tVector<uint32_t> sizes;
    castTo<iDMAEndpointBufferSizeAccessor>(&client)->getDMAEndpointBufferSizes(sizes, status);
    return {sizes.begin(), sizes.end()};
}

// Stands in for the client of a module: its reset shows in the log as the module's operation 1.
struct tRecordingModuleClient final : iDriverClient
{
    static inline tClassKey<tRecordingModuleClient> ___classID;

    // The proxy is lent for the call, so the client keeps a duplicate for its later reset.
    void initialize(tDriverProxy& lent, tStatus2& status) override { proxy = lent.duplicate(status); }
    void start(tStatus2&) override { ADD_FAILURE() << "a chassis doesn't start its modules"; }
    void reset(tStatus2& status) override { nKVMRX100::tellDevice(*proxy, controls::device::resetDevice, status); }
    tObject* getInterface(const tClass&, tStatus2&) override { return nullptr; }

    std::unique_ptr<tDriverProxy> proxy;
};

struct ChassisClient : testing::Test, tTestChassis
{
    // The slot makes the name, so a reset of slot 7 is logged as mod7:1. The class name decides
    // which client the chassis creates for the module, and a test can pass or set another one to
    // make that fail.
    nSimulation::tDevice& plugIn(uint32_t slot, const char* clientClass = "tRecordingModuleClient")
    {
        nSimulation::tDevice& module =
            addModule(*this, rack, slot, productWithID(0x72C5), "mod" + std::to_string(slot));
        module.driver.client = clientClass;
        return module;
    }

    // Makes the class name that plugIn uses by default known as long as the fixture lives.
    const tRegistration<tRecordingModuleClient> registration{"tRecordingModuleClient"};
    tStatus2 status;
};

TEST_F(ChassisClient, sendsWhatItsKindOfChassisNeeds)
{
    // With a detection thread, m3 and m4 enclose the reset, and a reset in two halves sends m3 in
    // the first and m4 in the second. A simulated chassis gets no messages even if it wants a
    // thread. It resets its modules instead, after its own reset or in the second half.
    const struct
    {
        bool simulated, wantsThread;
        const char *start, *reset, *begin, *end;
    } kinds[] = {
        {false, true, "16", "72 m3 1 m4", "m3 2", "3 m4"},
        {false, false, "16", "72 1", "2", "3"},
        {true, true, "", "72 1 mod1:1", "2", "3 mod1:1"},
    };
    plugIn(1);
    for (const auto& kind : kinds)
    {
        rack.saysItIsSimulated = kind.simulated;
        rack.wantsDetectionThread = kind.wantsThread;
        const auto client = createClientOf(rack, status);
        EXPECT_EQ(takeOperations(), "19 32 11");
        for (const auto& [step, operations] : {std::pair(&startClient, kind.start),
                                               {resetClient, kind.reset},
                                               {beginReset, kind.begin},
                                               {endReset, kind.end}})
        {
            tStatus2 failed;
            // Each step first gets a status that already holds an error and must send nothing. The
            // operations compared below therefore come from the second call alone.
            report(failed, -1);
            step(*client, failed);
            step(*client, status);
            EXPECT_EQ(takeOperations(), operations);
        }
        EXPECT_EQ(status.code(), 0);
    }
}

TEST_F(ChassisClient, neverLeavesDetectionSuspendedWhenTheChassisRefuses)
{
    // The number refused counts the requests of that kind within the step. The third service
    // request is the message itself, after loading and creating the dispatcher. Once m3 got
    // through, m4 must follow even if the operation between them fails. If m3 was refused, neither
    // the reset nor m4 is sent. A failed first half sends m4 itself.
    const struct
    {
        void (*step)(iDriverClient&, tStatus2&);
        tRequest kind;
        uint32_t refused;
        const char* operations;
    } cases[] = {
        {resetClient, tRequest::deviceOperation, 1, "72"},
        {resetClient, tRequest::deviceOperation, 2, "72 m3 1 m4"},
        {resetClient, tRequest::service, 3, "72 m3"},
        {beginReset, tRequest::service, 3, "m3"},
        {beginReset, tRequest::deviceOperation, 1, "m3 2 m4"},
        {endReset, tRequest::deviceOperation, 1, "3 m4"},
    };
    const auto client = createClient();
    for (const auto& [step, kind, refused, operations] : cases)
    {
        // With the code of the last row still in it, the step would send nothing.
        status.clear();
        refuse(kind, refused, scriptedRefusal);
        step(*client, status);
        EXPECT_EQ(takeOperations(), operations);
        EXPECT_EQ(status.code(), scriptedRefusal);
    }
}

TEST_F(ChassisClient, ofAChassisOnAnotherHostTalksToThatHost)
{
    rack.host = addHost("far").name;
    createClient()->reset(status);
    // The messages for the far host must not use the services of this one. This is checked first,
    // because takeOperations empties the log.
    EXPECT_EQ(count(tRequest::service), 0u);
    EXPECT_EQ(takeOperations(), "72 m3 1 m4");

    rack.saysItIsSimulated = true;
    plugIn(0);
    createClient()->reset(status);
    EXPECT_EQ(takeOperations(), "72 1 mod0:1");
    EXPECT_EQ(status.code(), 0);
}

TEST_F(ChassisClient, resetsOnlyModulesThatArePresent)
{
    rack.saysItIsSimulated = true;
    plugIn(0);
    // The module is plugged in, but the store says that it isn't present, and the store decides.
    plugIn(3).properties[storeProperty::modulePresent] = 0;
    plugIn(7);
    plugIn(8); // beyond the chassis's slots
    createClient()->reset(status);
    EXPECT_EQ(takeOperations(), "72 1 mod0:1 mod7:1");

    // The store counts the 14 slots of this one, not the 16 positions of its backplane.
    rack.productID = 0x77F4;
    plugIn(13);
    // Slots count from 0, so with 14 of them 13 is the last and this module stays out, while mod8
    // from above now belongs.
    plugIn(14);
    createClient()->reset(status);
    EXPECT_EQ(takeOperations(), "72 1 mod0:1 mod7:1 mod8:1 mod13:1");
    EXPECT_EQ(status.code(), 0);
}

TEST_F(ChassisClient, goesOnToTheNextSlotAfterAFailureAndReportsTheFirst)
{
    rack.saysItIsSimulated = true;
    nSimulation::tDevice& first = plugIn(0);
    plugIn(1);
    plugIn(2);
    // A second failure, after that of slot 0. The refused reset still shows in the log as mod1:1,
    // but its code must not replace the first one.
    answer("mod1", controls::device::resetDevice, {}, scriptedRefusal);
    const auto client = createClient();

    // Either way no client comes into being for slot 0, so mod0 is absent from the log, and the
    // two codes tell the reasons apart.
    const std::pair<const char*, int32_t> faults[] = {{"noSuchClass", statuses::unknownClass},
                                                      {"nKVMRX100::tNetworkVersion", statuses::internalFault}};
    for (const auto& [className, code] : faults)
    {
        status.clear();
        first.driver.client = className;
        client->reset(status);
        EXPECT_EQ(takeOperations(), "72 1 mod1:1 mod2:1");
        EXPECT_EQ(status.code(), code);
    }

    // After opening the store and asking for the first slot.
    refuse(tRequest::storeLookUp, 3, storeResult::propertyNotFound);
    status.clear();
    client->reset(status);
    EXPECT_EQ(takeOperations(), "72 1 mod1:1 mod2:1");
    EXPECT_EQ(status.code(), -50401);
}

TEST_F(ChassisClient, reportsWhateverIsRefusedWhileItResetsModules)
{
    rack.saysItIsSimulated = true;
    plugIn(0);
    plugIn(5);
    const auto flow = [&] {
        tStatus2 status;
        if (const auto client = createClientOf(rack, status)) client->reset(status);
        return status.code();
    };
    expectEveryRefusalReported(tRequest::storeLookUp, flow);
    expectEveryRefusalReported(tRequest::deviceOperation, flow);
    expectEveryRefusedAllocationReported(flow);
}

TEST_F(ChassisClient, asksForBufferSizesUntilItsBlockIsLargeEnoughAndThenNeverAgain)
{
    // Fits a block for 32 sizes that doubles: 33 sizes take a second question, and 129 take four,
    // with 32, 64, 128 and 256. Both calls below share one client, so the strings also show that
    // the second call asks nothing, even when the answer was that there are no sizes.
    for (const auto& [count, operations] : {std::pair(0, "68"), {32, "68"}, {33, "68 68"}, {129, "68 68 68 68"}})
    {
        rack.dmaBufferSizes.resize(count);
        std::iota(rack.dmaBufferSizes.begin(), rack.dmaBufferSizes.end(), 100);
        const auto client = createClient();
        // The caller's warning must neither hide the driver's nor be lost with it.
        report(status, 5);
        EXPECT_EQ(bufferSizes(*client, status), rack.dmaBufferSizes);
        EXPECT_EQ(bufferSizes(*client, status), rack.dmaBufferSizes);
        EXPECT_EQ(takeOperations(), operations);
        EXPECT_EQ(status.code(), 5);
    }

    // A simulated chassis has one fixed size, for which the driver isn't asked.
    rack.saysItIsSimulated = true;
    EXPECT_EQ(bufferSizes(*createClient(), status), std::vector{512u});
    EXPECT_EQ(takeOperations(), "");
}

TEST_F(ChassisClient, remembersNoBufferSizesFromAFailedQuestion)
{
    const auto client = createClient();
    // The first call uses up two answers, as it asks again after the one that was too small. The
    // next answer announces 33 sizes and brings none, and the last brings the size 64 with the
    // warning 7.
    answerInTurn("rack", controls::device::getDMABufferSizes,
                 {{{}, statuses::replyTooSmall}, {{}, scriptedRefusal}, {bytesOf(33)}, {bytesOf(1, 64), 7}});
    // After both failures the client asks anew. The last row comes from its memory, so the warning
    // isn't repeated.
    const std::pair<std::vector<uint32_t>, int32_t> outcomes[] = {
        {{}, scriptedRefusal}, {{}, statuses::internalFault}, {{64}, 7}, {{64}, 0}};
    for (const auto& [sizes, code] : outcomes)
    {
        status.clear();
        EXPECT_EQ(bufferSizes(*client, status), sizes);
        EXPECT_EQ(status.code(), code);
    }
}

TEST_F(ChassisClient, givesUpOnADriverForWhichNoBlockIsLargeEnough)
{
    answer("rack", controls::device::getDMABufferSizes, {}, statuses::replyTooSmall);
    const auto client = createClient();
    bufferSizes(*client, status);
    EXPECT_EQ(status.code(), -50175);
    // The block can't grow without end: a few questions have to be enough to give up.
    EXPECT_LT(log().size(), 10u);
}

TEST_F(ChassisClient, offersItsInterfacesButNoSensorsThatTheChassisLacks)
{
    const auto client = createClient();
    EXPECT_TRUE(interfaceOf<iDriverClientCompatibilityAdapter>(*client, status));
    EXPECT_TRUE(interfaceOf<iDMAEndpointBufferSizeAccessor>(*client, status));
    EXPECT_TRUE(interfaceOf<nKVTDM100::iDeviceTempSensor>(*client, status));
    // The client doesn't hand itself out as the interface through which it is called.
    EXPECT_FALSE(client->getInterface(staticGetClass<iDriverClient>(), status));

    rack.productID = 0x77DA;
    EXPECT_FALSE(interfaceOf<nKVTDM100::iDeviceTempSensor>(*createClient(), status));

    // It outlives the client that hands it out.
    auto* version = interfaceOf<nKVQRPCServer100::iNetworkVersion>(*createClient(), status);
    uint32_t word = 0;
    version->getVersion(word, status);
    EXPECT_EQ(word, versionWord::currentVersion);
    // The interfaces that weren't offered gave null without an error.
    EXPECT_EQ(status.code(), 0);

    // With an error in the status, even an interface that was offered above is withheld.
    report(status, -1);
    EXPECT_FALSE(interfaceOf<iDMAEndpointBufferSizeAccessor>(*client, status));
}

TEST_F(ChassisClient, answersAttributesFromItsProductAndFromItsTimingChip)
{
    struct tReceiver final : nKVVLU100::iValueReceiver
    {
        void setValue(const nKVVLU100::iValue& value, tStatus2& status) override
        {
            last = value.convertTo<double>(status);
        }
        double last = 0;
    } receiver;
    auto& ofTimingChip = states.get<nSimulation::tTimingChipAttributes>().values;
    ofTimingChip.emplace(attributes::deviceCounterTimebaseRate, nKVVLU100::tValue(123.0));
    const auto ask = [&](uint32_t id) {
        // Stays -1 if the receiver isn't called, which tells an attribute without a value from one
        // whose value is 0.
        receiver.last = -1;
        interfaceOf<nKVTDM100::iDeviceAttributes>(*createClient(), status)->getAttribute(id, {}, receiver, status);
        return receiver.last;
    };

    EXPECT_EQ(ask(attributes::deviceAOChannelCount), productWithID(usualChassis).aoCaps.chassis->channelCount);
    EXPECT_EQ(ask(attributes::deviceCounterTimebaseRate), 123.0);
    // Without a value from the timing chip the receiver isn't called, and that is no error.
    ofTimingChip.clear();
    EXPECT_EQ(ask(attributes::deviceCounterTimebaseRate), -1);
    EXPECT_EQ(status.code(), 0);
    EXPECT_EQ(takeOperations(), "");
}

TEST_F(ChassisClient, sendsNothingUnlessItWasInitialized)
{
    nKVMRX100::tKMODChassisDriverClient untouched, failed;
    tDriverProxy proxy(rack.guid, status);
    // No product has this ID, so the initialization fails and leaves a client that has to behave
    // like the untouched one.
    rack.productID = 1;
    failed.initialize(proxy, status);
    EXPECT_EQ(status.code(), statuses::productNotFound);
    clearLog();

    // The plus in the loop turns this lambda into a function pointer, since the elements of the
    // list need one common type.
    const auto askSizes = [](iDriverClient& client, tStatus2& status) { bufferSizes(client, status); };
    for (iDriverClient* client : {&untouched, &failed})
        for (const auto step : {startClient, resetClient, beginReset, endReset, +askSizes})
        {
            status.clear();
            step(*client, status);
            EXPECT_EQ(status.code(), statuses::missingObject);
        }
    status.clear();
    for (iDriverClient* client : {&untouched, &failed})
        EXPECT_EQ(client->getInterface(staticGetClass<nKVTDM100::iDeviceAttributes>(), status), nullptr);
    EXPECT_EQ(takeOperations(), "");
}

}
