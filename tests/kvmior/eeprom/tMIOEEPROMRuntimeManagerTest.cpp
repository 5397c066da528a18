/*
 * Drives the EEPROM manager against a simulated module and compares raw memory, status codes and
 * the stored copy of the image with what is expected. A bench supplies the module, its bytes and
 * one status that the calls share; a test opens a manager, selects a calibration area, writes or
 * loads, and then takes the code, which also resets the status. Damage is done directly to the
 * bytes, so the manager meets it as a change in the memory itself. The last test repeats a whole
 * session while requests are made to fail.
 */
#include "kvmior/eeprom/tMIOEEPROMRuntimeManager.h"

#include "fixtures/refusedAllocations.h"
#include "fixtures/storedConstants.h"
#include "fixtures/tScratchRegistry.h"
#include "fixtures/tasks.h"
#include "kvmior/eeprom/tKMODCartridgeCalCFSLoader.h"
#include "kvmiorlp/tKMODCartridgeCaps.h"

using namespace nKVMRX100;
using namespace nSimulation;
using nKVCLB110::tCalibrationContext;

namespace
{

constexpr uint32_t selfArea = 14693, externalArea = 14694;
// Address of the first byte of the external area: its time fills 88 to 95, its temperature 96 and
// its reference 97 to 100.
constexpr uint32_t externalBlock = 88;

struct tModuleWithEEPROM : tTestBench
{
    explicit tModuleWithEEPROM(const char* product = "kMOD-Q142") : tTestBench{product} {}

    // Gives null if the manager can't be created; the reason is then in status. A failure of
    // opening itself still returns the manager.
    std::unique_ptr<tMIOEEPROMRuntimeManager> open()
    {
        nKVRTL120::tDriverProxy proxy(module.guid, status);
        auto eeprom = createEEPROMRuntimeManager(*productOf(module), proxy, status);
        if (eeprom) eeprom->open(status);
        return eeprom;
    }
    // The image is dropped here, so tests judge a load by its code and by storedImage.
    void load(tMIOEEPROMRuntimeManager& eeprom)
    {
        tVector<uint8_t> image;
        tKMODCartridgeCalCFSLoader::load(module.guid, {}, eeprom, *productOf(module), image, status);
    }
    tBytes bytesAt(size_t address, size_t count) const { return {&bytes[address], &bytes[address + count]}; }
    // Leaves a fresh status behind, so that an expected error doesn't spill into the next check.
    int32_t takeCode() { return std::exchange(status, {}).code(); }

    // bytes is initialised from module and so has to be declared after it. It is a reference,
    // which lets a test change the simulated memory without the manager taking part.
    tDevice& module = device("mod1");
    tBytes& bytes = module.states.get<tEEPROM>().bytes;
    tStatus2 status;
};

tCalibrationContext constant(int32_t kind, const char16_t* channel)
{
    tStatus2 status;
    tCalibrationContext context;
    context.setValue(10717, kind, status);
    context.setValue(6389, tCaseInsensitiveWString(channel), status);
    return context;
}

}

TEST(EEPROMManager, writesTheItemsOfTheSelectedAreaWithTheirChecksum)
{
    tModuleWithEEPROM bench;
    tStatus2& status = bench.status;
    const auto eeprom = bench.open();
    // Opening makes a complete access of its own, begun by 261 and ended by 263, before the test
    // has written anything.
    EXPECT_EQ(bench.codes(tRequest::primitiveOperation), (std::vector<uint32_t>{1, 261, 286, 267, 263}));

    eeprom->setCalibrationType(externalArea, status);
    eeprom->writeCalibrationTime(0x0102030405060708, status);
    eeprom->writeCalibrationTemperature(-3, status);
    eeprom->writeCalibrationReference(0x0A0B0C0D, status);
    // The item has room for four characters, so "Secret" is cut to "Secr", each character taking
    // two bytes with the high one first.
    eeprom->writeTextItem(14692, u"Secret", status);
    EXPECT_EQ(bench.bytesAt(externalBlock, 13), (tBytes{1, 2, 3, 4, 5, 6, 7, 8, 0xFD, 0xA, 0xB, 0xC, 0xD}));
    EXPECT_EQ(bench.bytesAt(60, 10), (tBytes{0, 'S', 0, 'e', 0, 'c', 0, 'r', 0, 0}));

    // Opened again so that the values come from the memory and not from what the manager kept of
    // its own writes.
    eeprom->open(status);
    EXPECT_EQ(eeprom->readCalibrationTime(status), 0x0102030405060708u);
    EXPECT_EQ(eeprom->readCalibrationTemperature(status), -3);
    EXPECT_EQ(asciiOf(eeprom->readTextItem(14692, status).units()), "Secr");
    EXPECT_EQ(asciiOf(eeprom->readTextItem(14691, status).units()), "KV");
    eeprom->setCalibrationType(selfArea, status);
    EXPECT_EQ(eeprom->readCalibrationTemperature(status), 23);
    EXPECT_EQ(bench.takeCode(), 0);

    // Changes the memory beneath the open manager. With false the read still gives the kept value;
    // with true it goes to the memory and finds 9 as the highest byte.
    bench.bytes[externalBlock] = 9;
    EXPECT_EQ(eeprom->readU64BigEndian(externalBlock, false, status), 0x0102030405060708u);
    EXPECT_EQ(eeprom->readU64BigEndian(externalBlock, true, status), 0x0902030405060708u);
    eeprom->setCalibrationType(externalArea, status);
    // The changed byte no longer fits the checksum that the earlier writes left, which gives a
    // positive code here.
    eeprom->readCalibrationTime(status);
    EXPECT_EQ(bench.takeCode(), 200047);
    // 1 is neither of the two areas. The code is taken after both calls, so it doesn't matter
    // which of them refuses.
    eeprom->setCalibrationType(1, status);
    eeprom->writeCalibrationTime(1, status);
    EXPECT_EQ(bench.takeCode(), -200157);
}

TEST(EEPROMManager, constantsReachTheirEntryBothAreasAndAtItsEndTheStore)
{
    const struct
    {
        const char* product;
        const char16_t* channel;
        int32_t kind, value;
        size_t offset;
        tBytes bytes;
        // 0 means that the context gets no range; 5 stands for -5 to 5.
        double range = 0;
    } cases[] = {{"kMOD-Q142", u"ai2", 14685, -2, 16, {0xFF, 0xFF, 0xFF, 0xFE}},
                 {"kMOD-Q145", u"ai9", 14684, 0x01020304, 12, {1, 2, 3, 4}, 5},
                 {"kMOD-Q190", u"AO3", 14684, 0x01020304, 28, {1, 2, 3, 4}},
                 {"kMOD-Q188", u"ao1", 16094, -2, 19, {0xFF, 0xFF, 0xFE}}};
    for (const auto& each : cases)
    {
        SCOPED_TRACE(each.product);
        tModuleWithEEPROM bench(each.product);
        tCalibrationContext context = constant(each.kind, each.channel);
        if (each.range != 0)
        {
            context.setValue(6166, -each.range, bench.status);
            context.setValue(6165, each.range, bench.status);
        }
        auto eeprom = bench.open();
        eeprom->setCalibrationType(externalArea, bench.status);
        eeprom->writeValue(context, each.value, bench.status);
        eeprom->commitWrites(bench.status);
        eeprom->copyCalibrationSection(bench.status);
        // The manager has to be gone before the store is compared, as the copy is expected there
        // at its end.
        eeprom = nullptr;

        const tProductDescriptor& product = *productOf(bench.module);
        // Fresh data with just the expected bytes patched in. The whole images are compared below,
        // so one stray byte fails the test, as does an area that missed the value.
        tBytes data = newCalibrationData(product);
        std::ranges::copy(each.bytes, &data[each.offset]);
        EXPECT_EQ(bench.takeCode(), 0);
        EXPECT_EQ(bench.bytes, newEEPROMImage(product, product.moduleCaps->variants[0].moduleID, data));
        EXPECT_EQ(storedImage(bench.module), bench.bytes);
    }
}

TEST(EEPROMManager, refusesWhatHasNoPlace)
{
    tModuleWithEEPROM bench;
    const tBytes before = bench.bytes;
    const auto eeprom = bench.open();
    const auto codeOf = [&](const tCalibrationContext& context, const nKVVLU100::iValue& value) {
        eeprom->writeValue(context, value, bench.status);
        return bench.takeCode();
    };
    EXPECT_EQ(codeOf(constant(14684, u"ai99"), 1), -200444);
    // This kind does have an entry on the kMOD-Q188 above, so a kind is judged per product.
    EXPECT_EQ(codeOf(constant(16094, u"ai0"), 1), -200445);
    tCalibrationContext context = constant(14684, u"ai0");
    context.setValue(10721, 16055, bench.status);
    EXPECT_EQ(codeOf(context, 1), -200445);
    context.setValue(6247, 0, bench.status);
    EXPECT_EQ(codeOf(context, 128.0), -50175);

    const uint8_t two[2] = {};
    // Two bytes from 1023 would reach address 1024. 0xFFFFFFFF + 2 is 1 in 32 bits, so a bound
    // check on the plain sum would let it through.
    for (const uint32_t address : {1023u, 0xFFFFFFFFu})
    {
        eeprom->writeEEPROM(265, address, two, bench.status);
        EXPECT_EQ(bench.takeCode(), -50013);
    }
    eeprom->close(bench.status);
    eeprom->beginWrite(bench.status);
    EXPECT_EQ(bench.takeCode(), -50004);
    EXPECT_EQ(bench.bytes, before);
}

TEST(EEPROMManager, aDamagedEEPROMStaysOutOfTheStoreAndCanBeWrittenAnew)
{
    const struct
    {
        const char* what;
        void (*damage)(tBytes&);
        // The codes expected from loading, from reading the date, and from reading it with the
        // override set.
        int32_t ofLoading, ofReadingTheDate, ofReadingItAllTheSame;
    } cases[] = {{"blank", [](tBytes& b) { std::ranges::fill(b, 0xFF); }, 0, -200152, -200152},
                 {"cut", [](tBytes& b) { b.resize(100); }, 0, -200152, -200152},
                 {"empty", [](tBytes& b) { b.clear(); }, 0, -200152, -200152},
                 {"header", [](tBytes& b) { b[13] ^= 1; }, 0, -200152, 0},
                 {"length of the data", [](tBytes& b) { b[84] = 0x70; }, 0, -200152, -200152},
                 {"a constant", [](tBytes& b) { b[externalBlock + 16] ^= 1; }, 200046, 0, 0}};
    // Each case runs twice: number / 2 picks it and an odd number sets the override, so 7 is
    // "header" with errors overridden.
    for (uint32_t number = 0; number < 2 * std::size(cases); ++number)
    {
        const auto& each = cases[number / 2];
        const bool isOverridden = number % 2 != 0;
        SCOPED_TRACE(each.what + std::string(isOverridden ? ", errors overridden" : ""));
        tScratchRegistry registry;
        registry.set(nKVRTK100::driverParameters::overrideEEPROMLoadingError, isOverridden);
        tModuleWithEEPROM bench;
        const tBytes sound = bench.bytes;
        each.damage(bench.bytes);
        const auto eeprom = bench.open();
        // Opening has to succeed even on a damaged memory, or there would be no manager to write
        // it anew with.
        ASSERT_EQ(bench.takeCode(), 0);
        bench.load(*eeprom);
        EXPECT_EQ(bench.takeCode(), each.ofLoading);
        // The store already held the sound image and has to keep it.
        EXPECT_EQ(storedImage(bench.module), sound);
        eeprom->readCalibrationTime(bench.status);
        EXPECT_EQ(bench.takeCode(), isOverridden ? each.ofReadingItAllTheSame : each.ofReadingTheDate);

        // As long as the memory is now: 100 bytes for "cut" and none for "empty", where writing
        // nothing has to succeed too.
        const tBytes start(sound.begin(), sound.begin() + std::ssize(bench.bytes));
        eeprom->writeEEPROM(265, 0, start, bench.status);
        eeprom->commitWrites(bench.status);
        EXPECT_EQ(bench.takeCode(), 0);
        EXPECT_EQ(bench.bytes, start);
    }
}

TEST(EEPROMManager, theStoreNeedsAPlaceForTheCopyOfACalibratedModule)
{
    tModuleWithEEPROM bench;
    const auto eeprom = bench.open();
    storedImage(bench.module).clear();
    // Size and content change after opening, so equality shows that loading reads the memory
    // again.
    bench.bytes.assign(4096, 7);
    bench.load(*eeprom);
    EXPECT_EQ(storedImage(bench.module), bench.bytes);
    EXPECT_EQ(bench.takeCode(), 0);

    // First an entry without content, then no entry at all: both leave the copy without a place
    // and give the same code.
    bench.module.capabilities.begin()->second.clear();
    bench.load(*eeprom);
    EXPECT_EQ(bench.takeCode(), -50303);
    bench.module.capabilities.clear();
    bench.load(*eeprom);
    EXPECT_EQ(bench.takeCode(), -50303);
    // With this answer the missing place is no error, and loading doesn't create one either.
    bench.answer("nKVMRX100::tKMODCartridgeEEPROMSupervisor", 288, bytesOf(uint32_t{1}));
    bench.load(*eeprom);
    EXPECT_EQ(bench.takeCode(), 0);
    EXPECT_TRUE(bench.module.capabilities.empty());
}

TEST(EEPROMManager, anyRefusalIsReportedAndEndsTheAccess)
{
    tModuleWithEEPROM bench;
    const auto flow = [&] {
        if (const auto eeprom = bench.open())
        {
            eeprom->writeCalibrationTemperature(30, bench.status);
            bench.load(*eeprom);
            // Closing gets a status of its own, so that an earlier error in bench.status can't
            // keep it from ending the access.
            withOwnStatus(bench.status, [&](tStatus2& own) { eeprom->close(own); });
        }
        int isOpen = 0;
        // Replays the log: a 261 that succeeded opens the access, a refused one doesn't, and 263
        // ends it whatever its status. The manager is already destroyed here, so requests from its
        // end count as well.
        for (const tLogEntry& entry : bench.log(tRequest::primitiveOperation))
            isOpen = entry.code == 261 ? entry.status == 0 : isOpen && entry.code != 263;
        EXPECT_FALSE(isOpen);
        return bench.takeCode();
    };
    expectEveryFailureReported(bench, {tRequest::primitiveOperation, tRequest::runtimeStep, tRequest::storeLookUp},
                               flow);
}
