// What the library tells the store of a device's channels: the suppliers and the mapper.
#include "fixtures/products.h"
#include "fixtures/refusedAllocations.h"
#include "fixtures/storedConstants.h"
#include "fixtures/tasks.h"
#include "kvaqxfu/channelNames.h"
#include "kvdvcu/channelDirectory.h"
#include "kvkiwano/configurationStore.h"
#include "kvmiox/talsa/moduleChannels.h"

using namespace nKVDVC100;
using namespace nKVMRX100;
using nSimulation::tDevice;

namespace
{

constexpr char twoSegments[] = "kMOD-Q135";

// The store is meant to be used while the returned scope lives, so callers keep the scope in a
// variable until their last call on it.
tDVHConfigurationScope openStore(tStatus2& status)
{
    return {tDVHConfiguration::initialize({}, 0, status), tDVHConfigurationScope::finalizeOnly, status};
}

// The simulated device names the class of its supplier, which is created by that name and asked
// for the channels. Without a supplier the list stays empty, so callers have to look at the status
// as well.
tVector<tPhysicalChannelInfo> channelsOf(const tDevice& device, tStatus2& status)
{
    tVector<tPhysicalChannelInfo> list;
    const auto store = openStore(status);
    if (const auto supplier = newInstanceOf<iPhysicalChannelSupplier>(device.channels.supplier, status))
        supplier->getPhysicalChannels(device.guid, list, *store, status);
    return list;
}

// Turns names in the colon syntax into a list and asks for the chain of devices that they pass:
// the chassis first, then the module, then its accessories.
tVector<tComponentInfo> componentsOf(const tDevice& device, tWideView names, tStatus2& status)
{
    const auto store = openStore(status);
    // Without a store there is nothing to dereference below, and the status already tells why.
    if (!store) return {};
    return findComponents(*store, device.guid, nKVTAI100::parseColonSyntaxStringToVectorW(names, status), status);
}

// Joins the names with single spaces, without one at either end.
std::string textOf(const tVector<tCaseInsensitiveWString>& names)
{
    std::string text;
    for (const tCaseInsensitiveWString& name : names) text += (text.empty() ? "" : " ") + asciiOf(name);
    return text;
}

// "rack1 _ai0 tKMODChassisAIDeviceExpert" for each component.
std::vector<std::string> chainOf(tTestBench& bench, const char* device, tWideView names)
{
    tStatus2 status;
    std::vector<std::string> chain;
    // The namespace is cut off behind the last colon, so nKVMEX100::tKMODCartridgeAIDeviceExpert
    // is shown as tKMODCartridgeAIDeviceExpert.
    for (const tComponentInfo& component : componentsOf(bench.device(device), names, status))
        chain.push_back(bench.findDevice(component.guid)->name + " " + textOf(component.names) + " " +
                        std::string(component.expert.substr(component.expert.rfind(":") + 1).units()));
    if (status.isError()) chain.push_back(std::to_string(status.code()) + " line " + std::to_string(status.line()));
    return chain;
}

// In the last slot of the first segment as mod1, and in the first of the second as mod2.
std::vector<std::string> inBothSegments(const std::string& module)
{
    // The chassis comes first, then six empty slots, so the modules sit in slots 7 and 8.
    return {twoSegments, "", "", "", "", "", "", module, module};
}

}

TEST(PhysicalChannels, anInputIsListedWithItsTerminalsUsagesAndExpert)
{
    tTestBench bench{"kMOD-Q145", "kMOD-Q197"};
    tStatus2 status;
    const auto inputs = channelsOf(bench.device("mod1"), status);
    // The 32 inputs come first and the 11 internal channels after them, so indices 31 and 32 below
    // are the two sides of that border.
    ASSERT_EQ(inputs.size(), 32u + 11u);
    EXPECT_EQ(asciiOf(inputs[0].name), "ai0");
    EXPECT_EQ(inputs[0].device, bench.device("mod1").guid);
    EXPECT_EQ(inputs[0].expert, "nKVMEX100::tKMODCartridgeAIDeviceExpert");
    EXPECT_EQ(inputs[0].terminalConfigurations, (tVector{10106, 10078, 10083}));
    EXPECT_EQ(inputs[0].usageTypes, (tVector{1000010134, 1000010278, 1000010300, 1000010311, 1000010301, 1000010302,
                                             1000010303, 1000010322, 1000010323}));
    EXPECT_FALSE(inputs[31].isInternal);
    EXPECT_TRUE(inputs[32].isInternal);

    const auto counters = channelsOf(bench.device("mod2"), status);
    ASSERT_EQ(counters.size(), 9u);
    // Counters have no terminals to configure, so the list is empty rather than filled with a
    // default.
    EXPECT_TRUE(counters[0].terminalConfigurations.empty());
    EXPECT_EQ(counters[0].usageTypes,
              (tVector{1400010125, 1400016070, 1400010179, 1400010256, 1400010359, 1400010289, 1400010267, 1400015864,
                       1400015865, 1400015866, 1400010360, 1400010361, 1400016078, 1400016079}));
    EXPECT_EQ(status.code(), 0);
}

TEST(PhysicalChannels, aPortIsListedWithItsLinesAndThenTheCountersThatItsModuleBorrows)
{
    tTestBench bench{"kMOD-Q200"};
    tStatus2 status;
    std::vector<std::string> listed;
    // A port shows the lines it expands to, and the others show their aliases. The port counts as
    // digital as well and therefore carries a line number, 0. The last usage type stands for the
    // whole list.
    for (const tPhysicalChannelInfo& info : channelsOf(bench.device("mod1"), status))
        listed.push_back(asciiOf(info.name) + (info.isDigital ? " #" + std::to_string(info.line) : "") + " [" +
                         textOf(info.isPort ? info.expansionList : info.aliases) + "] " +
                         std::to_string(info.usageTypes.back()));
    EXPECT_EQ(listed, (std::vector<std::string>{
                          "port0 #0 [port0/line0 port0/line1 port0/line2 port0/line3] 1300010421",
                          "port0/line0 #0 [line0 PFI0] 1300010421", "port0/line1 #1 [line1 PFI1] 1300010421",
                          "port0/line2 #2 [line2 PFI2] 1300010421", "port0/line3 #3 [line3 PFI3] 1300010421",
                          "ctr0 [] 1500010269", "ctr1 [] 1500010269", "ctr2 [] 1500010269", "ctr3 [] 1500010269",
                          "freqout [] 1500010119"}));
}

// Takes the names from the supplier and gives them to the mapper, so that the two cannot drift
// apart for any supported module, in either segment.
TEST(PhysicalChannels, everyNameOfEveryModuleLeadsToItsChassisInBothSegments)
{
    // Counts the names that were checked, because empty lists would let the loops pass without
    // testing anything.
    size_t names = 0;
    for (const tProductDescriptor& product : productDescriptors())
    {
        if (!product.moduleCaps || product.unsupported) continue;
        tTestBench bench(inBothSegments(product.productName.c_str()));
        for (const char* module : {"mod1", "mod2"})
        {
            tStatus2 status;
            for (const tPhysicalChannelInfo& info : channelsOf(bench.device(module), status))
            {
                // An alias has to lead to the same devices as the full name, so both kinds go
                // through the same checks.
                tVector<tCaseInsensitiveWString> spellings = info.aliases;
                spellings.append(info.name);
                for (const tCaseInsensitiveWString& name : spellings)
                {
                    SCOPED_TRACE(product.productName.c_str() + (" " + asciiOf(name)));
                    const tVector<tComponentInfo> chain = componentsOf(bench.device(module), name, status);
                    ASSERT_EQ(status.code(), 0);
                    // Modules with analog inputs have a third component, the connection behind the
                    // module.
                    ASSERT_EQ(chain.size(), product.aiCaps ? 3u : 2u);
                    EXPECT_EQ(chain[0].guid, bench.device("rack1").guid);
                    // A port is passed on to the chassis as its lines: port0 with four lines gives
                    // four names there. A channel that expands to nothing gives one.
                    EXPECT_EQ(chain[0].names.size(), std::max<size_t>(info.expansionList.size(), 1));
                    EXPECT_EQ(chain[1].guid, bench.device(module).guid);
                    EXPECT_EQ(chain[1].expert, info.expert);
                    ++names;
                }
            }
        }
    }
    EXPECT_GT(names, 2000u);
}

TEST(PhysicalChannels, haveANameOnEachDeviceThatTheyPass)
{
    const std::string notFound = "-200170 line 390";
    const struct
    {
        const char* module;
        const char* device;
        tWideView names;
        // Stays empty for refused names, where the chain has no second entry.
        std::string onChassis, onModule{};
    } cases[] = {
        {"kMOD-Q142", "mod2", u"AI3", "rack1 _ai3 tKMODChassisAIDeviceExpert", "mod2 AI3 tKMODCartridgeAIDeviceExpert"},
        {"kMOD-Q190", "mod1", u"ao1", "rack1 _ao1 tKMODChassisAODeviceExpert", "mod1 ao1 tKMODCartridgeAODeviceExpert"},
        // The second segment begins at the ninth position of the backplane.
        {"kMOD-Q200", "mod1", u"pfi3, port0/line1", "rack1 _slot7/port0/line3 _slot7/port0/line1",
         "mod1 pfi3 port0/line1 tKMODCartridgeDIODeviceExpert"},
        {"kMOD-Q200", "mod2", u"line3, port0",
         "rack1 _slot9/port0/line3 _slot9/port0/line0 _slot9/port0/line1 _slot9/port0/line2 _slot9/port0/line3",
         "mod2 line3 port0/line0 port0/line1 port0/line2 port0/line3 t"},
        {"kMOD-Q198", "mod2", u"LINE5", "rack1 _slot9/port1/line5", "mod2 LINE5"},
        {"kMOD-Q200", "mod1", u"ctr1", "rack1 _ctr1 tTMX5Counter", "mod1 ctr1 tKMODCartridgeParallelCtrDeviceExpert"},
        {"kMOD-Q200", "mod2", u"ctr1", "rack1 _ctr5 tTMX5Counter", "mod2 ctr1 tKMODCartridgeParallelCtrDeviceExpert"},
        {"kMOD-Q197", "mod2", u"_ctrStatus", "rack1 _ctrStatus tKMODChassisCIDeviceExpert", "mod2 _ctrStatus"},
        {"kMOD-Q142", "mod1", u"ai0, ai8", notFound},
        {"kMOD-Q142", "mod1", u"_ai0", notFound},
        {"kMOD-Q198", "mod1", u"ctr0", notFound},
        {"kMOD-Q200", "mod1", u"line4", notFound},
        {"kMOD-Q200", "mod1", u"line3a", notFound},
        {"kMOD-Q200", "mod1", u"line+3", notFound},
        {"kMOD-Q200", "mod1", u"line4294967299", notFound},
        {"kMOD-Q200", "mod1", u"port3", notFound},
        {"kMOD-Q200", "mod1", u"line", notFound},
        {"kMOD-Q200", "rack1", u"_ctr9", "-200170"},
    };
    for (const auto& c : cases)
    {
        tTestBench bench(inBothSegments(c.module));
        std::vector<std::string> chain = chainOf(bench, c.device, c.names);
        // Gives a refused chain, which holds just the error, an empty second entry, and cuts off
        // the accessories, which have a test of their own.
        chain.resize(2);
        // The expected text has to be the beginning of the actual one, so a row may leave out the
        // end, such as the name of the expert.
        EXPECT_EQ(chain[0].substr(0, c.onChassis.size()), c.onChassis) << asciiOf(c.names);
        EXPECT_EQ(chain[1].substr(0, c.onModule.size()), c.onModule) << asciiOf(c.names);
    }
}

TEST(PhysicalChannels, ofAnalogInputsPassTheirAccessories)
{
    // The accessories differ: none on mod1, one with sensors on mod2, one on connector 1 of mod3,
    // one on the output module mod4 and an unknown one on mod5.
    tTestBench bench{"kMOD-Q142", "kMOD-Q154", "kMOD-Q158", "kMOD-Q190", "kMOD-Q142"};
    addAccessory(bench, bench.device("mod2"), 0x753E);
    addAccessory(bench, bench.device("mod3"), 0x7796, 1);
    addAccessory(bench, bench.device("mod4"), 0x7184);
    addAccessory(bench, bench.device("mod5"), 0x1234);
    // The first row has two inputs but a single connection, which carries the first name, ai2. On
    // mod3 the accessory sits on connector 1 and is passed by ai1 but not by ai0.
    const struct
    {
        const char* device;
        tWideView names;
        std::vector<std::string> accessories;
    } cases[] = {
        {"mod1", u"ai2, ai1", {"mod1 ai2 tConnectionDeviceExpert"}},
        {"mod2",
         u"_cjtemp1",
         {"mod2-connector0 _cjtemp1 tConnectionDeviceExpert",
          "mod2-connector0-sensors _cjtemp1 tCJCAccessoryDeviceExpert"}},
        {"mod3", u"ai1", {"mod3-connector1 ai1 tConnectionDeviceExpert"}},
        {"mod3", u"ai0", {}},
        {"mod4", u"ao0", {}},
        // An unknown accessory stands for the module's own connector.
        {"mod5", u"ai0", {"mod5-connector0 ai0 tConnectionDeviceExpert"}},
    };
    for (const auto& c : cases)
    {
        const std::vector<std::string> chain = chainOf(bench, c.device, c.names);
        // Chassis and module come first and are skipped below, which needs at least two entries.
        ASSERT_GE(chain.size(), 2u) << chain.at(0);
        EXPECT_EQ(std::vector(chain.begin() + 2, chain.end()), c.accessories);
    }
}

TEST(PhysicalChannels, ofAnalogInputsNeedTheStoreToKnowTheVariant)
{
    // Each damage takes away more of what the store holds on the module: the end of its image, the
    // content of an entry, and then all entries. Each has its own code.
    const std::pair<int32_t, void (*)(tDevice&)> cases[] = {
        {-200324, [](tDevice& module) { storedImage(module).resize(7); }},
        {-50401, [](tDevice& module) { module.capabilities.begin()->second.clear(); }},
        {-50303, [](tDevice& module) { module.capabilities.clear(); }}};
    for (const auto& [code, damage] : cases)
    {
        tTestBench bench{"kMOD-Q142", "kMOD-Q190"};
        // Two statuses, since the error of the input would otherwise hide whether the output still
        // works.
        tStatus2 ofInput, ofOutput;
        damage(bench.device("mod1"));
        damage(bench.device("mod2"));
        EXPECT_TRUE(componentsOf(bench.device("mod1"), u"ai0", ofInput).empty());
        EXPECT_EQ(ofInput.code(), code);
        // The output module is damaged in the same way and is mapped all the same, because its
        // chain does not depend on the variant.
        componentsOf(bench.device("mod2"), u"ao0", ofOutput);
        EXPECT_EQ(ofOutput.code(), 0);
    }
}

TEST(PhysicalChannels, areRefusedForAModuleOutsideTheSlotsOrInAnUnsupportedChassis)
{
    tTestBench bench{"kMOD-Q142"};
    tDevice& module = bench.device("mod1");
    tStatus2 listing, mapping;
    // Positions count from 0, so 8 lies behind the last slot of this chassis.
    module.position = 8;
    channelsOf(module, listing);
    EXPECT_EQ(listing.code(), -50150);
    EXPECT_EQ(listing.line(), 35u);

    // The position is put right again, so that the second refusal can come from the chassis alone.
    module.position = 0;
    bench.device("rack1").productID = 0x715E;
    componentsOf(module, u"ai0", mapping);
    EXPECT_EQ(mapping.code(), -209852);
    EXPECT_EQ(descriptionText(mapping), "435:\"Vexondoc\"");
}

TEST(PhysicalChannels, reportEveryRefusal)
{
    tTestBench bench{"kMOD-Q200", "kMOD-Q154"};
    addAccessory(bench, bench.device("mod2"), 0x753E);
    // Both modules share one status. The port covers the expansion to lines, and the internal
    // channel of mod2 covers the way through its accessory.
    const auto flow = [&] {
        tStatus2 status;
        channelsOf(bench.device("mod1"), status);
        componentsOf(bench.device("mod1"), u"port0", status);
        componentsOf(bench.device("mod2"), u"_aignd_vs_aignd", status);
        return status.code();
    };
    expectEveryRefusedAllocationReported(flow);
    // Fails one look-up in the store after the other. The code has to reach the caller, and
    // nothing may stay open in the bench after any of them.
    bench.refuseEachInTurn(tRequest::storeLookUp, flow, [&](const nSimulation::tLogEntry& refused, int32_t code) {
        // Without the module's image nobody knows its variant.
        EXPECT_EQ(code, refused.name == "getCapabilityByCLSID" ? -50303 : scriptedRefusal);
        bench.expectClean();
    });
}

// The slot is answered from 0 on: _slot3/port0/line5 gives slot 2 and port0/line5. A line on port1
// of the chassis comes back as port0 of the module. A line without a slot is refused, and so is
// _slot9 in the first chassis, though the second one has it.
TEST(PhysicalChannels, aLineOfTheChassisLeadsBackToItsSlotAndModuleLine)
{
    const struct
    {
        uint32_t chassis;
        tWideView line;
        std::string answer;
    } cases[] = {
        {0x7739, u"_slot3/port0/line5", "2 port0/line5"}, {0x7739, u"_slot4/port1/line1", "3 port0/line1"},
        {0x77F4, u"_slot9/port0/line7", "8 port0/line7"}, {0x77F4, u"_slot15/port1/line0", "14 port0/line0"},
        {0x7739, u"_port0/line1", "-200170 line 549"},    {0x7739, u"_slot9/port0/line0", "-200170 line 444"},
    };
    for (const auto& c : cases)
    {
        tStatus2 status;
        tCaseInsensitiveWString line;
        // A slot that is not among the expected answers, so that a mapper which forgets to set it
        // is noticed.
        uint32_t slot = 99;
        nKVMEX100::mapChassisLineToModuleLine(productWithID(c.chassis), c.line, line, slot, status);
        EXPECT_EQ(status.isError() ? std::to_string(status.code()) + " line " + std::to_string(status.line())
                                   : std::to_string(slot) + " " + asciiOf(line),
                  c.answer);
    }
}
