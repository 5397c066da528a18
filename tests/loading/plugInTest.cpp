// This program holds none of the library's code, and goes by the registry: a new class is covered once it registers.
#include "kvfwku/tDriverBroker.h"
#include "kvobxu/byteStreams.h"
#include "kvobxu/iCloneableExternalizable.h"
#include "kvobxu/tClass.h"
#include "os/allocationScript.h"
#include "os/eventLog.h"
#include "os/tPlugIn.h"
#include "os/tSSVersion.h"
#include "sim/tSimulation.h"

#include <gtest/gtest.h>

#include <optional>
#include <set>

namespace
{

using tNames = std::set<std::string>;

tNames registeredNames()
{
    tNames names;
    for (const tNarrowString& name : withDroppedStatus(tClass::registeredNames)) names.emplace(name.units());
    return names;
}

// Every test ends with an unload that must leave nothing behind.
class PlugIn : public testing::Test
{
protected:
    void SetUp() override { load(); }
    void TearDown() override
    {
        unload();
        EXPECT_EQ(nAllocationScript::blocksInUse(), _blocksBefore);
    }

    void load()
    {
        library.emplace(LIBRARY_PATH);
        ASSERT_TRUE(library->isLoaded()) << library->failure();
        classes = registeredNames();
        for (const std::string& name : _platformClasses) classes.erase(name);
        ASSERT_FALSE(classes.empty());
    }

    void unload()
    {
        library.reset();
        EXPECT_FALSE(tPlugIn::isInProcess(LIBRARY_PATH));
        EXPECT_EQ(registeredNames(), _platformClasses);
    }

    template <class Check> void forEachClass(Check check)
    {
        for (const std::string& name : classes)
        {
            SCOPED_TRACE(name);
            tStatus2 status;
            const tClass itsClass = tClass::forName(name, status);
            ASSERT_EQ(itsClass.getName(), name);
            check(itsClass);
        }
    }

    std::optional<tPlugIn> library;
    tNames classes;

private:
    const tNames _platformClasses = registeredNames();
    const int64_t _blocksBefore = nAllocationScript::blocksInUse();
};

struct tStranger : tObject
{
    static inline tClassKey<tStranger> ___classID;
};

// False for an abstract class.
bool createCastAndDestroy(const tClass& itsClass)
{
    tStatus2 status;
    tObject* object = itsClass.newInstance(status);
    EXPECT_EQ(status.code(), object ? 0 : statuses::abstractClass);
    if (!object) return false;
    EXPECT_EQ(object->getClass(status), itsClass);
    EXPECT_NE(object->___CPPKRLDynamicCast(itsClass.key()), nullptr);
    EXPECT_EQ(castTo<tStranger>(object), nullptr);
    // The platform's keys are the same on both sides.
    EXPECT_EQ(castTo<nKVOBX100::iCloneable>(object), dynamic_cast<nKVOBX100::iCloneable*>(object));
    itsClass.deleteInstance(object, status);
    EXPECT_EQ(status.code(), 0);
    return true;
}

}

TEST_F(PlugIn, everyClassIsCreatedCastAndDestroyedAlsoAfterAReload)
{
    const tNames atFirst = classes;
    for (int round = 0; round < 2; ++round)
    {
        size_t created = 0;
        forEachClass([&](const tClass& itsClass) { created += createCastAndDestroy(itsClass); });
        EXPECT_GT(created, 0u);
        unload();
        ASSERT_NO_FATAL_FAILURE(load());
        EXPECT_EQ(classes, atFirst);
    }
}

TEST_F(PlugIn, onlyInterfacesAndSomeBasesAreAbstract)
{
    tNames found;
    forEachClass([&](const tClass& itsClass) {
        const std::string name(itsClass.getName().substr(itsClass.getName().rfind(':') + 1));
        const bool isCreated = createCastAndDestroy(itsClass);
        const bool isInterface = name[0] == 'i';
        EXPECT_FALSE(isInterface && isCreated);
        if (!isInterface && !isCreated) found.insert(name);
    });
    EXPECT_EQ(found, (tNames{"tBaseDataSupplier", "tBaseMIOCalibrationManager", "tChannelExpertScaler",
                             "tDefaultConstantKMODCartridgeCalibrationManager", "tDeferredRoutingSupervisor",
                             "tKMODBaseSyncStrategy", "tKMODMixedBaseSyncStrategy", "tKMOD_DSABaseSyncStrategy",
                             "tScalingChannelExpert"}));
}

TEST_F(PlugIn, aStrategyAnswersToTheFamiliesThatItBelongsTo)
{
    const std::pair<std::string, tNames> cases[] = {{"_AI", {}},
                                                    {"_AO", {}},
                                                    {"_DI", {}},
                                                    {"_DO", {}},
                                                    {"_AI_DSA", {"_DSABase"}},
                                                    {"_AO_DSA", {"_DSABase"}},
                                                    {"_AIMixed", {"MixedBase", "_DSABase"}},
                                                    {"_AOMixed", {"MixedBase", "_DSABase"}},
                                                    {"Time", {}},
                                                    {"HybridTime", {"Time"}},
                                                    {"_DSATime", {"_DSABase"}},
                                                    {"_DSAHybridTime", {"_DSATime", "_DSABase"}},
                                                    {"MixedTime", {"_DSATime", "_DSABase"}},
                                                    {"MixedHybridTime", {"_DSATime", "_DSABase"}}};
    const auto fullName = [](const std::string& name) { return "nKVMEX100::tKMOD" + name + "SyncStrategy"; };
    for (const auto& [name, families] : cases)
    {
        tNames expected{fullName(name), fullName("Base")}, answered;
        for (const std::string& family : families) expected.insert(fullName(family));
        tStatus2 status;
        const std::unique_ptr<tObject> strategy(tClass::forName(fullName(name), status).newInstance(status));
        ASSERT_TRUE(strategy) << name;
        for (const std::string& other : classes)
            if (strategy->___CPPKRLDynamicCast(tClass::find(other).key())) answered.insert(other);
        EXPECT_EQ(answered, expected) << name;
    }
}

TEST_F(PlugIn, interfacesAndUnknownNamesGiveNoObject)
{
    const struct
    {
        const char* name;
        int32_t held, expected;
    } cases[] = {{"nKVMEX100::iCapsProvider", 0, -88306},
                 {"nKVMEX100::iCapsProvider", -50150, -50150},
                 {"nKVMEX100::icapsprovider", 0, statuses::unknownClass}};
    for (const auto& c : cases)
    {
        tStatus2 status;
        report(status, c.held);
        EXPECT_EQ(tClass::forName(c.name, status).newInstance(status), nullptr);
        EXPECT_EQ(status.code(), c.expected) << c.name;
    }
}

TEST_F(PlugIn, everyCreationSurvivesEveryRefusedAllocation)
{
    forEachClass([](const tClass& itsClass) {
        if (!createCastAndDestroy(itsClass)) return;
        bool wasRefused = true;
        for (uint32_t n = 1; wasRefused; ++n)
        {
            tStatus2 status;
            nAllocationScript::refuse(n);
            const std::unique_ptr<tObject> object(itsClass.newInstance(status));
            wasRefused = !nAllocationScript::isRefusalPending();
            nAllocationScript::refuse(0);
            // A constructor has no status: a member that got no memory is marked, and reported when it is used.
            EXPECT_EQ(status.code(), object ? 0 : statuses::outOfMemory) << n;
            EXPECT_TRUE(n == 1 ? !object : object || wasRefused) << n;
        }
    });
}

TEST_F(PlugIn, aStatusOutlivesTheLibraryThatSetIt)
{
    // No record can hold a list as long as these bytes announce.
    const std::vector<uint8_t> bytes(1024, 0xFF);
    tStatus2 status;
    forEachClass([&](const tClass& itsClass) {
        tStatus2 own;
        nKVOBX100::tByteReader in(bytes);
        if (const auto record = newInstanceOf<nKVOBX100::iExternalizable>(itsClass, own)) record->readExternal(in, own);
        if (own.component() == std::string_view("kvmrxu")) status.merge(own);
    });
    const std::string path = status.path();
    unload();

    EXPECT_EQ(status.code(), statuses::outOfMemory);
    EXPECT_STREQ(status.component(), "kvmrxu");
    EXPECT_NE(path, "");
    EXPECT_EQ(status.path(), path);
}

TEST_F(PlugIn, loadingAllocatesNothingAndLogsOnlyItsStages)
{
    unload();
    takeLoggedEvents();
    const uint64_t requestsBefore = nAllocationScript::askedByThisThread().requests;
    EXPECT_TRUE(tPlugIn(LIBRARY_PATH).isLoaded());
    EXPECT_EQ(nAllocationScript::askedByThisThread().requests, requestsBefore);

    // Two classes of one name would show here too.
    std::vector<std::string> events = takeLoggedEvents();
    for (std::string& event : events) event = event.substr(0, event.find(','));
    EXPECT_EQ(events, (std::vector<std::string>{"kvmrxu.dll: package event 0", "kvmrxu.dll: package event 2",
                                                "kvmrxu.dll: package event 3", "kvmrxu.dll: package event 1"}));
}

TEST_F(PlugIn, isAttachedAfterEveryRegistration)
{
    unload();
    for (const std::string& name : classes)
    {
        // With its name taken, the class's registration leaves a line in the log.
        const tAbstractRegistration<tStranger> rival(name);
        takeLoggedEvents();
        const tPlugIn reloaded(LIBRARY_PATH);
        EXPECT_EQ(takeLoggedEvents().at(0), "The class " + name + " is registered already");
    }
}

TEST_F(PlugIn, unloadingGivesBackWhatWasLoadedForAChassisThatNeverStopped)
{
    nSimulation::tSimulation simulation;
    const tGUID rack = simulation
                           .addDevice({.name = "rack",
                                       .productID = 0x7739,
                                       .driver = {.initializer = "nKVMRX100::tKMODChassisDriverInitializer"},
                                       .wantsDetectionThread = true})
                           .guid;
    tStatus2 status;
    nKVRTL120::tDriverBroker::startDriver(rack, status);
    ASSERT_EQ(status.code(), 0);

    const std::string threadClass = "kernel component: load class nKVMRX100::tKMODCartridgeDetectionThread";
    EXPECT_EQ(std::ranges::count(simulation.leftovers(), threadClass), 1);
    unload();
    EXPECT_EQ(std::ranges::count(simulation.leftovers(), threadClass), 0);
}

TEST_F(PlugIn, exportsItsVersion)
{
    using tGetVersion = tSSVersion (*)(int32_t&);
    const auto current = reinterpret_cast<tGetVersion>(library->findExport("_ZN9nKVMRX10017getCurrentVersionERi"));
    const auto oldest =
        reinterpret_cast<tGetVersion>(library->findExport("_ZN9nKVMRX10026getOldestCompatibleVersionERi"));
    ASSERT_TRUE(current && oldest);
    int32_t code = -1;
    EXPECT_EQ(current(code).word, 0x1680C0D4u);
    EXPECT_EQ(oldest(code).word, 0x02004000u);
    EXPECT_EQ(code, -1);
    EXPECT_NE(library->findExport("_ZN9nKVMRX10014compareVersionERK10tSSVersionS2_RiPKc"), nullptr);
}

TEST(PlugInLoader, tellsWhyALibraryDoesNotLoad)
{
    const tPlugIn missing("/nowhere/libmissing.so");
    EXPECT_FALSE(missing.isLoaded());
    EXPECT_NE(missing.failure().find("libmissing.so"), std::string::npos);
    EXPECT_EQ(missing.findExport("malloc"), nullptr);
}
