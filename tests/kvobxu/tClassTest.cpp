#include "kvobxu/tClass.h"

#include "fixtures/descriptionText.h"
#include "fixtures/refusedAllocations.h"
#include "os/eventLog.h"

#include <thread>

namespace
{

struct iLeft : virtual tObject
{
    static inline tClassKey<iLeft> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }
};

struct iRight : virtual tObject
{
    static inline tClassKey<iRight> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }
};

struct tBoth : iLeft, iRight
{
    static inline tClassKey<tBoth> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iLeft, iRight>(this, key); }
};

}

TEST(Class, createsByNameAndCastsToEveryBase)
{
    const tRegistration<tBoth> registration{"nTest::tBoth"};
    tStatus2 status;
    const auto both = newInstanceOf<tBoth>(tClass::forName(u"nTest::tBoth", status), status);
    ASSERT_EQ(status.code(), 0);
    EXPECT_EQ(castTo<iRight>(static_cast<iLeft*>(both.get())), static_cast<iRight*>(both.get()));
    EXPECT_EQ(castTo<tObject>(both.get()), static_cast<tObject*>(both.get()));
    EXPECT_EQ(both->getClass(status).getName(), "nTest::tBoth");
    EXPECT_EQ(tBoth(*both).getClass(status), tClass());

    expectEveryRefusedAllocationReported([] {
        tStatus2 own;
        newInstanceOf<iRight>("nTest::tBoth", own);
        return own.code();
    });
}

TEST(Class, tellsWhyItGivesNoObjectAndLeavesNoneBehind)
{
    const tRegistration<iLeft> left{"nTest::iLeft"};
    const tAbstractRegistration<iRight> right{"nTest::iRight"};
    const struct
    {
        const char16_t* name;
        int32_t code;
        const char* description;
    } cases[] = {
        {u"nTest::iLeft", statuses::wrongInterface, ""},
        {u"nTest::iRight", statuses::abstractClass, ""},
        {u"nTest::ileft", statuses::unknownClass, "435:\"nTest::ileft\""},
        {u"nTest::iLef\u0174", statuses::unknownClass, "435:\"nTest::iLef?\""}, // its low byte is a 't'
    };
    const int64_t blocks = nAllocationScript::blocksInUse();
    for (const auto& [name, code, description] : cases)
    {
        tStatus2 status;
        EXPECT_EQ(newInstanceOf<tBoth>(tClass::forName(name, status), status), nullptr);
        EXPECT_EQ(status.code(), code);
        EXPECT_EQ(descriptionText(status), description);
    }
    EXPECT_EQ(nAllocationScript::blocksInUse(), blocks);
}

TEST(Class, destroysNothingUnderAnError)
{
    const tRegistration<tBoth> registration{"nTest::tBoth"};
    tStatus2 status, failed;
    report(failed, statuses::internalFault);
    const int64_t blocks = nAllocationScript::blocksInUse();
    tObject* object = staticGetClass<tBoth>().newInstance(status);

    staticGetClass<tBoth>().deleteInstance(object, failed);
    EXPECT_EQ(nAllocationScript::blocksInUse(), blocks + 1);
    staticGetClass<tBoth>().deleteInstance(object, status);
    EXPECT_EQ(nAllocationScript::blocksInUse(), blocks);
}

TEST(Class, keepsTheFirstOfTwoRegistrationsOfAName)
{
    const tRegistration<iLeft> first{"nTest::tTwice"};
    takeLoggedEvents();
    {
        const tRegistration<iRight> second{"nTest::tTwice"};
    }
    tStatus2 status;
    EXPECT_EQ(tClass::forName("nTest::tTwice", status), staticGetClass<iLeft>());
    EXPECT_EQ(takeLoggedEvents(), std::vector<std::string>{"The class nTest::tTwice is registered already"});
}

TEST(Class, isFoundWhileAnotherThreadRegistersAndUnregisters)
{
    const tRegistration<iLeft> staying{"nTest::iLeft"};
    const std::jthread other([] {
        for (int i = 0; i < 1000; ++i) const tRegistration<iRight> passing{"nTest::iRight"};
    });
    tStatus2 status;
    for (int i = 0; i < 20; ++i)
    {
        EXPECT_NE(newInstanceOf<iLeft>("nTest::iLeft", status), nullptr);
        EXPECT_FALSE(tClass::registeredNames(status).empty());
    }
}
