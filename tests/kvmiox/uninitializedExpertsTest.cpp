// Whoever creates an expert by its name can use it before it is initialized, and before it has channels.
#include "fixtures/tContextBench.h"
#include "kvaqxfu/iDeviceExpert.h"
#include "kvaqxfu/physicalChannels.h"
#include "kvaqxfu/tItemList.h"
#include "kvdgxu/settingsBuilders.h"
#include "kvobxu/tClass.h"
#include "numbers/attributes.h"

using namespace nKVEXL200;
using nKVDGX100::iDigStreamBuilder;
using nKVEXS200::iTerminalProviderExpert;

namespace
{

using tControlOperations = tItemList<nKVRTL100::tControlOperation>;

// The label goes into the failure message. The lambdas in the tables capture nothing, so they
// convert to plain function pointers and the tables can be constexpr.
template <class Interface> struct tUse
{
    const char* name;
    void (*use)(Interface&, tStatus2&);
};

constexpr tUse<iDeviceExpert> usesOfDevice[] = {
    {"addChildExpert", [](auto& expert, auto& status) { expert.addChildExpert(expert, status); }},
    {"createChannel",
     [](auto& expert, auto& status) {
         // Just the first of the two configurations gets a name; the second stays as its
         // constructor left it.
         tPhysicalChannelConfiguration chain[2];
         chain[0].names.append(u"_ai0");
         expert.createChannel(u"one", tPhysicalChannelConfigurationItr(chain), status);
     }},
    {"disableChannel", [](auto& expert, auto& status) { expert.disableChannel(u"one", status); }},
    {"queryDeviceAttributePtr",
     [](auto& expert, auto& status) {
         expert.queryDeviceAttributePtr(attributes::inputBufferSize, status);
         // The same attribute is asked for a channel called "one", which may not exist, since the
         // createChannel entry before it is allowed to fail.
         expert.queryDeviceAttributePtr(attributes::inputBufferSize, u"one", status);
     }},
    {"queryExpertInterface",
     [](auto& expert, auto& status) {
         expert.queryExpertInterface(staticGetClass<iControlProviderExpert>(), status);
         expert.queryExpertInterface(staticGetClass<iTerminalProviderExpert>(), status);
     }},
    {"analyzeChannels", [](auto& expert, auto& status) { expert.analyzeChannels(status); }},
    {"compile", [](auto& expert, auto& status) { expert.compile(status); }},
};

constexpr tUse<iDigStreamBuilder> usesOfBuilder[] = {
    {"compile", [](auto& builder, auto& status) { builder.compile(status); }},
};

constexpr tUse<iControlProviderExpert> usesOfControlProvider[] = {
    {"commit",
     [](auto& expert, auto& status) {
         tControlOperations list;
         expert.addCommitControlOperations(list, status);
     }},
    {"start",
     [](auto& expert, auto& status) {
         tControlOperations list;
         expert.addStartControlOperations(list, status);
     }},
    {"stop",
     [](auto& expert, auto& status) {
         tControlOperations list;
         expert.addStopControlOperations(list, status);
     }},
    {"uncommit",
     [](auto& expert, auto& status) {
         tControlOperations list;
         expert.addUncommitControlOperations(list, status);
     }},
};

constexpr tUse<iTerminalProviderExpert> usesOfTerminalProvider[] = {
    {"addTerminals",
     [](auto& expert, auto& status) {
         tItemList<const nKVEXS200::tTerminal*> list;
         bool handled = false;
         expert.addTerminals(list, handled, status);
     }},
};

// Returns 1 when the object offers the interface and 0 when it does not, so the caller's sums
// count objects, not calls. The entries run in table order on one and the same object, so whatever
// an earlier use leaves behind is there for the later ones.
template <class Interface, size_t count> size_t useAll(tObject& object, const tUse<Interface> (&uses)[count])
{
    Interface* expert = castTo<Interface>(&object);
    if (!expert) return 0;
    for (const auto& [name, use] : uses)
    {
        // A new status for each use, because an error left by one would otherwise hide what the
        // next one answers.
        tStatus2 status;
        use(*expert, status);
        // Zero is among the accepted codes because doing nothing is as good as refusing. The codes
        // must differ from one another: a value listed twice would be counted as 2 and fail the
        // comparison with 1.
        const int32_t refusals[] = {0, statuses::missingObject, statuses::internalFault,
                                    statuses::physicalChannelNotFound};
        EXPECT_EQ(std::ranges::count(refusals, status.code()), 1) << name << " gives " << status.code();
    }
    return 1;
}

}

TEST(UninitializedExperts, refuseToWorkOrDoNothing)
{
    tStatus2 status;
    size_t devices = 0, builders = 0;
    for (const tNarrowString& name : tClass::registeredNames(status))
    {
        SCOPED_TRACE(name.units());
        tStatus2 refusal; // of an interface, for instance
        // The refusal is not checked, as a registered class need not be one that can be
        // instantiated. The pointer owns the object, so those skipped below are destroyed too.
        const std::unique_ptr<tObject> object(tClass::find(name.units()).newInstance(refusal));
        if (!object || !name.units().starts_with("nKVMEX100::")) continue;
        devices += useAll(*object, usesOfDevice);
        builders += useAll(*object, usesOfBuilder);
        useAll(*object, usesOfControlProvider);
        useAll(*object, usesOfTerminalProvider);
    }
    // Lower bounds keep the test from passing when the list of names is empty or the casts stop
    // matching, yet leave room for more classes.
    EXPECT_GE(devices, 17u);
    EXPECT_GE(builders, 10u);
}

TEST(InitializedExperts, ofAChassisCompileWithoutChannelsOrRefuseTo)
{
    tContextBench bench{"kMOD-Q199"};
    size_t compiled = 0;
    for (const tNarrowString& name : tClass::registeredNames(bench.status))
    {
        SCOPED_TRACE(name.units());
        tStatus2 status; // of an expert for another device, for instance
        // A null expert has to come with an error in status: the check two lines below is all that
        // guards the later calls through the pointer.
        const auto expert = newInstanceOf<iDeviceExpert>(name.units(), status);
        if (expert) expert->initialize(bench.task, bench.entryOf("rack1"), status);
        if (status.isError()) continue;
        ++compiled;
        expert->analyzeChannels(status);
        expert->analyzeTiming(status);
        // Checked before compile, which shares this status and is allowed to fail; afterwards a
        // failure of the analysis could not be told apart.
        EXPECT_EQ(status.code(), 0);
        expert->compile(status);
        // Having no channels may be an error for compile, though it must not be one for the
        // analysis above.
        const int32_t answers[] = {0, statuses::internalFault, statuses::noChannels};
        EXPECT_EQ(std::ranges::count(answers, status.code()), 1) << status.code();
    }
    // Experts that refuse the device are skipped without a failure, so this bound proves that
    // enough of them got as far as compile.
    EXPECT_GE(compiled, 8u);
}
