/*
 * Checks how terminal names are built, completed, compared and looked up for a chassis and its
 * modules, and then how a chassis address and a module's capability record are chosen. The tests
 * are mostly tables of inputs with the expected name and status code, run through one loop per
 * table. Tests on the TerminalNames fixture share its two chassis contexts and its status, which
 * takeCode reads and leaves clear for the next step. Calls that refuse are therefore followed by
 * takeCode before success is expected again.
 */
#include "fixtures/products.h"
#include "fixtures/tContextBench.h"
#include "kvmiorlp/tKMODCartridgeCaps.h"
#include "kvmiox/capabilityRecords.h"
#include "kvmiox/chassisAddress.h"
#include "kvmiox/routeUtils.h"

namespace
{

using namespace nKVMEX100;
using tSignal = tEngineSignal;

// Narrows a name to std::string, so that expectations can be written as plain literals and a
// mismatch prints readably.
std::string text(tWideView name)
{
    return asciiOf(name.units());
}

// The bench is a base class, so it is built before the two references are bound to its contexts.
// GoogleTest makes a new fixture for each test, so a device changed in one test doesn't affect
// another.
struct TerminalNames : testing::Test, tContextBench
{
    TerminalNames() : tContextBench(twoChassis) {}

    const tExpertContext& wide = contextOf("rack1");
    const tExpertContext& narrow = contextOf("rack2");
};

TEST(EngineTerminals, existOnlyForTheEnginesThatHaveTheSignal)
{
    const auto in = inputEngineTerminal, out = outputEngineTerminal;
    // An empty name marks a refused combination. The side matters as well as the number: with
    // scheme 2, engine 1 is te1 as input but do as output. The edges are covered too: with scheme
    // 3, input engine 7 gives it7 and 8 is refused, while anyEngine puts a question mark where the
    // engine would stand.
    const struct
    {
        decltype(in) side;
        tSignal signal;
        uint32_t scheme, engine;
        std::string name;
    } cases[] = {{in, tSignal::engine, 2, 0, "te0"},
                 {in, tSignal::sampleClockTimebase, 2, 1, "te1/SampleClockTimebase"},
                 {in, tSignal::scanInProgress, 0, 2, "ai/ScanInProgress"},
                 {in, tSignal::referenceTrigger, 4, 3, "di/ReferenceTrigger"},
                 {in, tSignal::sampleStart, 2, anyEngine, "?/SampleStart"},
                 {in, tSignal::samplePulse, 2, 1, "te1/SamplePulse"},
                 {in, tSignal::pauseTrigger, 3, 7, "it7/PauseTrigger"},
                 {in, tSignal::startTrigger, 3, anyEngine, "?/StartTrigger"},
                 {out, tSignal::sampleClock, 2, 1, "do/SampleClock"},
                 {out, tSignal::startTrigger, 3, 2, "ot2/StartTrigger"},
                 {out, tSignal::engine, 2, anyEngine, "?"},
                 {in, tSignal::sampleClock, 2, 4, ""},
                 {in, tSignal::samplePulse, 2, 3, ""},
                 {in, tSignal::sampleStart, 3, anyEngine, ""},
                 {in, tSignal::sampleClock, 3, 8, ""},
                 {out, tSignal::sampleClock, 2, 2, ""},
                 {out, tSignal::referenceTrigger, 2, 0, ""}};
    for (const auto& [side, signal, scheme, engine, name] : cases)
    {
        tStatus2 status, failed;
        EXPECT_EQ(text(side(signal, scheme, engine, status)), name);
        EXPECT_EQ(status.code(), name.empty() ? -50150 : 0) << name;
        // A status that has already failed must not change the name, and it keeps its first code.
        // Even the rows that would give -50150 still end with scriptedRefusal.
        report(failed, scriptedRefusal);
        EXPECT_EQ(text(side(signal, scheme, engine, failed)), name);
        EXPECT_EQ(failed.code(), scriptedRefusal);
    }
}

TEST_F(TerminalNames, onlyWhatAChassisHasInEachSegmentGetsItsNumber)
{
    // The device name now contains the word Segment itself, so a search for that word anywhere in
    // the name would wrongly take the prefix as present. The rename has to come before the names
    // are built.
    device("rack1").name = "SlotSegment";
    // The segment counts from zero while the name counts from one, so 1 gives Segment2 and 8 gives
    // Segment9. A prefix that is already there stays, even in lower case and for another segment:
    // segment1 is kept although 1 is asked for. PFI0, names on other devices and an empty name
    // pass unchanged without an error, and a refused name is left as it was.
    const struct
    {
        const char16_t* name;
        uint32_t segment;
        std::string result;
        int32_t code = 0;
    } cases[] = {{u"/SlotSegment/te0/SampleClock", 1, "/SlotSegment/Segment2/te0/SampleClock"},
                 {u"slot3/timer", 0, "Segment1/slot3/timer"},
                 {u"SyncPulse?", 8, "Segment9/SyncPulse?"},
                 {u"segment1/te0/SampleClock", 1, "segment1/te0/SampleClock"},
                 {u"/SlotSegment/PFI0", 1, "/SlotSegment/PFI0"},
                 {u"/mod1/ai/SampleClock", 1, "/mod1/ai/SampleClock"},
                 {u"/rack2/ai/SampleClock", 1, "/rack2/ai/SampleClock"},
                 {u"", 1, ""},
                 {u"SyncPulse0", 9, "SyncPulse0", -50150},
                 {u"/SlotSegment", 0, "/SlotSegment", -200040}};
    for (const auto& [given, segment, result, code] : cases)
    {
        // addSegmentPrefix edits the name in place, so each row starts from its own copy.
        tCaseInsensitiveWString name = given;
        tTerminalNameBuilder(wide, segment).addSegmentPrefix(name, status);
        EXPECT_EQ(text(name), result);
        EXPECT_EQ(takeCode(), code) << result;
    }
    // For rack2 the name gets the device but no segment, although the builder is given segment 1.
    EXPECT_EQ(text(tTerminalNameBuilder(narrow, 1).qualifyTerminalName(u"ai/SampleClock", status)),
              "/rack2/ai/SampleClock");

    // Built without a context, as by those who work for several chassis.
    tCaseInsensitiveWString name = u"ai/StartTrigger";
    // The terminals come from rack2's context but the product and chassis are rack1's, and the
    // name does get its segment, unlike the one from rack2's own builder above.
    tTerminalNameBuilder(*narrow.terminals, *wide.product, wide.chassis, 1, wide.chassis)
        .addSegmentPrefix(name, status);
    EXPECT_EQ(text(name), "Segment2/ai/StartTrigger");
}

TEST_F(TerminalNames, attributesTellTheTerminalsOfTheEngineInItsSegment)
{
    const tTerminalNameBuilder names(wide, 1);
    // Engine 1 in segment 1 is te1 for input and do for output, yet 12063 gives te1 even on the
    // output side. The last row is an ID that is refused on the input side and leaves the value
    // empty.
    const struct
    {
        uint32_t id;
        tEngineSide side;
        std::string name;
    } cases[] = {{12059, tEngineSide::input, "/rack1/Segment2/te1/SampleClock"},
                 {12060, tEngineSide::output, "/rack1/Segment2/do/SampleClockTimebase"},
                 {12062, tEngineSide::output, "/rack1/Segment2/do/StartTrigger"},
                 {12063, tEngineSide::output, "/rack1/Segment2/te1/ReferenceTrigger"},
                 {12064, tEngineSide::input, "/rack1/Segment2/te1/PauseTrigger"},
                 {12061, tEngineSide::input, ""}};
    for (const auto& [id, side, name] : cases)
    {
        // A new attribute for each row, so that the empty value expected after a refusal can't be
        // left over from the row before.
        tTextAttribute attribute(id);
        names.buildTimingEngineTerminalName(attribute, 1, side, status);
        EXPECT_EQ(text(attribute.currentValue), name);
        EXPECT_EQ(takeCode(), name.empty() ? -50150 : 0);
    }

    // Does nothing when called, since its presence on the attribute is what counts: with a
    // retrieval set the value stays SyncPulse0, and once it is null the same call adds Segment2.
    // The attribute gets a plain pointer to this local, which is declared first and so outlives
    // it.
    struct : nKVEXL200::iAttributeRetrievalStrategy
    {
        void retrieve(iAttribute&, tStatus2&) override {}
    } strategy;
    tTextAttribute terminal(8766);
    terminal.setAllValues(u"SyncPulse0", status);
    terminal.retrieval = &strategy;
    names.buildSegmentTerminalName(terminal, status);
    EXPECT_EQ(text(terminal.currentValue), "SyncPulse0");
    terminal.retrieval = nullptr;
    names.buildSegmentTerminalName(terminal, status);
    EXPECT_EQ(text(terminal.currentValue), "Segment2/SyncPulse0");

    // A short name is completed with the builder's own device and segment before comparing, and
    // case is ignored. With the builder on segment 1, the name under Segment1 is therefore a
    // different terminal.
    EXPECT_TRUE(names.isSameTerminal(u"ai/sampleclock", u"/rack1/Segment2/ai/SampleClock", status));
    EXPECT_FALSE(names.isSameTerminal(u"ai/SampleClock", u"/rack1/Segment1/ai/SampleClock", status));
}

TEST_F(TerminalNames, timebasesAreFoundByNameAndByRate)
{
    const tTerminalNameBuilder names(narrow, 0);
    // The name is matched without regard to case. A timebase of another chassis gives an unset
    // rate rather than an error, as the final takeCode confirms.
    EXPECT_EQ(names.findTimebaseRateByName(u"/RACK2/100khztimebase", status).getValue(status), 100e3);
    EXPECT_FALSE(names.findTimebaseRateByName(u"/rack1/100kHzTimebase", status).isSet());
    const auto& controller = productNamed("kFPX-Q108");
    // The rate is compared with a small tolerance: 5e-8 above 20 MHz is a different double but
    // still finds the name, while 1e-6 above 100 kHz finds none. A miss gives an empty name and no
    // error.
    EXPECT_EQ(text(findTimebaseNameByRate(20e6 + 5e-8, controller, status)), "20MHzTimebase");
    EXPECT_EQ(text(findTimebaseNameByRate(12.8e6, controller, status)), "12.8MHzTimebase");
    EXPECT_EQ(text(findTimebaseNameByRate(100e3 + 1e-6, controller, status)), "");
    EXPECT_EQ(text(findTimebaseNameByRate({}, controller, status)), "");
    EXPECT_EQ(takeCode(), 0);
}

TEST_F(TerminalNames, aTimebaseTakesTheFastPathsWhereItsSourceNeedsThem)
{
    // A module's SampleClockTimebase gains the HF ending when shared, and the destination gains it
    // too; unshared, both stay. A source that already ends in HF isn't given a second one. The
    // source can also stay while the destination changes, as with 10mhztimebase, or be replaced
    // outright, as on mod3. The refused row leaves both names alone.
    const struct
    {
        const char16_t* source;
        bool isShared;
        std::string adjusted;
        bool destinationIsFast;
        int32_t code = 0;
    } cases[] = {{u"/rack1/20MHzTimebase", true, "/rack1/20MHzTimebase", false},
                 {u"/rack1/10mhztimebase", false, "/rack1/10mhztimebase", true},
                 {u"/rack2/12.8MHzTimebase", false, "/rack2/12.8MHzTimebase", true},
                 {u"/mod1/ai/SampleClockTimebase", false, "/mod1/ai/SampleClockTimebase", false},
                 {u"/mod1/ai/SampleClockTimebase", true, "/mod1/ai/SampleClockTimebaseHF", true},
                 {u"/mod1/ao/SampleClockTimebaseHF", true, "/mod1/ao/SampleClockTimebaseHF", true},
                 {u"/mod1/13.1072MHzTimebase", true, "/mod1/13.1072MHzTimebaseHF", true},
                 {u"/mod1/port0line3", true, "/mod1/port0line3", false},
                 {u"/mod3/ai/SampleClockTimebase", false, "/mod3/OversampleHF", true},
                 {u"/rack2/PFI0", false, "/rack2/PFI0", false, -200077}};
    for (const auto& [given, isShared, adjusted, destinationIsFast, code] : cases)
    {
        // Both names are changed in place, so they are set afresh for each row.
        tCaseInsensitiveWString source = given, destination = u"ai/SampleClockTimebase";
        adjustTimebaseTerminal(source, destination, wide, isShared, status);
        EXPECT_EQ(text(source), adjusted);
        EXPECT_EQ(text(destination), destinationIsFast ? "ai/SampleClockTimebaseHF" : "ai/SampleClockTimebase")
            << adjusted;
        EXPECT_EQ(takeCode(), code);
    }
}

TEST_F(TerminalNames, onlyTheUsersOwnLinesCanBeFiltered)
{
    EXPECT_TRUE(isFilterableUserTerminal(u"pfi1", narrow, status));
    // A PFI line of the other chassis counts as well, although the context is rack2's, but one on
    // a module does not.
    EXPECT_TRUE(isFilterableUserTerminal(u"/rack1/PFI0", narrow, status));
    EXPECT_FALSE(isFilterableUserTerminal(u"ai/StartTrigger", narrow, status));
    EXPECT_FALSE(isFilterableUserTerminal(u"/mod3/PFI0", narrow, status));

    // With 1 as the first argument the name carries no segment and even 5 is accepted. With 2, the
    // second argument counts from zero: 1 gives Segment2, and 2 is past the end and refused with
    // an empty name.
    EXPECT_EQ(terminalGroups::filterableInternalTrigger(1, 5, status), "FilterableInternalTrigger");
    EXPECT_EQ(terminalGroups::filterableInternalTrigger(2, 1, status), "Segment2FilterableInternalTrigger");
    EXPECT_EQ(takeCode(), 0);
    EXPECT_EQ(terminalGroups::filterableInternalTrigger(2, 2, status), "");
    EXPECT_EQ(takeCode(), -50150);
}

TEST_F(TerminalNames, aChannelAsASourceMayNameItsDevice)
{
    const tExpertContext& module = contextOf("mod2");
    // The two answers are independent: mod1/ai0 is a channel by the product's naming yet lies
    // elsewhere, and APFI0 is here but no channel. The first row spells out std::tuple to fix the
    // element type for the rows after it.
    for (const auto& [given, isChannel, isHere] : {std::tuple{u"AI0", true, true},
                                                   {u"mod2/ai1", true, true},
                                                   {u"mod1/ai0", true, false},
                                                   {u"APFI0", false, true}})
    {
        const tTerminalPath path(given);
        EXPECT_EQ(path.isChannelOf(*module.product, status), isChannel);
        EXPECT_EQ(path.isOnDevice(module.device, *module.terminals, status), isHere);
    }
    EXPECT_EQ(text(tTerminalPath(u"ai3").onDevice(module.device, *module.terminals, status)), "mod2/ai3");
    EXPECT_EQ(takeCode(), 0);
}

TEST(ChassisAddress, isAJsonStringAndTheHostsOwnForAChassisThatIsOne)
{
    tTestBench bench{"kMOD-Q138"};
    tStatus2 status;
    nKVMRX100::tChassisCaps caps;
    const tNarrowString address = getPreferredChassisIPAddress(caps, bench.device("rack1").guid, {}, status);
    // The quotes belong to the result, being part of the JSON string. The pattern checks the
    // shape, four groups of digits parted by dots, and not the range of each number.
    EXPECT_TRUE(testing::internal::RE::FullMatch(address.c_str(), "\"[0-9]+(\\.[0-9]+){3}\"")) << address.c_str();
    caps.loopback = true;
    // With loopback set, an empty GUID is enough, and the host name comes back in quotes as well.
    EXPECT_EQ(getPreferredChassisIPAddress(caps, tGUID(), {}, status), "\"localhost\"");
    EXPECT_EQ(status.code(), 0);
}

TEST(ModuleVariant, ofAnUnknownProductIsTheDefaultElseOneThatIsNoProduct)
{
    using tVariant = nKVMRX100::tModuleVariant;
    // The product looked up is 7. An exact match beats the default, the default wins even when it
    // names product 8, and of two variants without a product the later one is taken. If both name
    // other products and neither is the default, nothing is found.
    const struct
    {
        tVariant first, second;
        uint32_t found; // its module ID, 0 for none
    } cases[] = {{{.moduleID = 1, .isDefault = true}, {.moduleID = 2, .productID = 7}, 2},
                 {{.moduleID = 1, .productID = 8, .isDefault = true}, {.moduleID = 2}, 1},
                 {{.moduleID = 1}, {.moduleID = 2}, 2},
                 {{.moduleID = 1, .productID = 8}, {.moduleID = 2, .productID = 9}, 0}};
    for (const auto& c : cases)
    {
        const nKVMRX100::tKMODCartridgeCaps caps{.variants = {c.first, c.second}};
        const tVariant* found = findCapabilityRecord(caps, 7);
        EXPECT_EQ(found ? found->moduleID : 0, c.found) << &c - cases;
    }
}

TEST(ModuleVariant, isToldByTheStoresImageOrOfASimulatedModuleByItsProduct)
{
    tContextBench bench{"kMOD-Q143"};
    const auto& product = productNamed("kMOD-Q143");
    const auto& variants = product.moduleCaps->variants;
    nSimulation::tDevice& module = bench.device("mod1");
    const auto variant = [&] { return getCapabilityRecord(bench.entryOf("mod1"), &product, bench.status); };
    // Refers to an element inside module.capabilities, so it must not be used after the clear()
    // further down.
    nSimulation::tBytes& image = module.capabilities[nKVDVC100::calibrationCapability][storeProperty::capabilityData];

    // The module ID stands in bytes 6 and 7, high byte first: 0x1234 would be stored as 0x12,
    // 0x34.
    image = {
        0, 0, 0, 0, 0, 0, static_cast<uint8_t>(variants[1].moduleID >> 8), static_cast<uint8_t>(variants[1].moduleID)};
    EXPECT_EQ(variant(), &variants[1]);
    // Flipping the top bit changes the ID by 0x8000, so it no longer matches the second variant
    // and the lookup falls back to the first.
    image[6] ^= 0x80;
    EXPECT_EQ(variant(), &variants[0]);
    // Seven bytes cut off the low half of the ID. That is an error of its own, distinct from the
    // code for having no image at all, tested next.
    image.pop_back();
    EXPECT_EQ(variant(), nullptr);
    EXPECT_EQ(bench.takeCode(), -200324);
    module.capabilities.clear();
    EXPECT_EQ(variant(), nullptr);
    EXPECT_EQ(bench.takeCode(), -50303);

    // The capabilities are still empty here, so the product ID alone must lead to the variant.
    // Dereferencing productID relies on the second variant of this product having one.
    module.saysItIsSimulated = true;
    module.productID = *variants[1].productID;
    EXPECT_EQ(variant(), &variants[1]);
    EXPECT_EQ(bench.takeCode(), 0);
}

}
