// What a task does with any experts, shown with one that writes down what it is asked. Its device sends back what is
// written to it, one byte for each channel.
#include "fixtures/refusedAllocations.h"
#include "fixtures/runtimes.h"
#include "fixtures/tasks.h"
#include "kvaqxfu/physicalChannels.h"
#include "kvaqxfu/streamProviders.h"
#include "kvaqxfu/streams.h"
#include "kvaqxfu/tTerminal.h"

#include <deque>

using namespace nKVEXL200;
using namespace nKVEXS200;
using namespace nKVSCL100;
using nKVDVC100::tComponentInfo;
using nKVSYN100::tTaskState;

namespace
{

tJournal* journal = nullptr;

void note(const std::string& line, tStatus2& status)
{
    if (status.isError()) return;
    journal->lines.push_back(line);
    if (journal->failures.contains(line)) report(status, journal->failures[line]);
}

class tLoopback final : public tProbeSupervisor,
                        public iInputStreamPrimitiveSupervisor,
                        public iOutputStreamPrimitiveSupervisor,
                        iInputStream,
                        iOutputStream
{
public:
    static inline tClassKey<tLoopback> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<tProbeSupervisor, iInputStreamPrimitiveSupervisor, iOutputStreamPrimitiveSupervisor>(this,
                                                                                                              key);
    }

    iInputStream* getInputStream(tStatus2&) override { return this; }
    iOutputStream* getOutputStream(tStatus2&) override { return this; }

private:
    static constexpr uint32_t capacity = 4;

    uint32_t getAvailableScans(tStatus2&) override { return static_cast<uint32_t>(_scans.size()); }
    uint32_t getRoomInScans(tStatus2& status) override { return capacity - getAvailableScans(status); }

    uint32_t write(uint32_t scans, uint32_t, std::span<const uint8_t> bytes, tStatus2& status) override
    {
        const uint32_t taken = std::min(scans, getRoomInScans(status));
        for (size_t i = 0, width = bytes.size() / scans; i < taken; ++i)
            _scans.emplace_back(bytes.begin() + i * width, bytes.begin() + (i + 1) * width);
        return taken;
    }

    uint32_t read(uint32_t scans, uint32_t, std::span<uint8_t> bytes, iReadCompletion*, tStatus2& status) override
    {
        const uint32_t given = std::min(scans, getAvailableScans(status));
        auto next = bytes.begin();
        for (uint32_t i = 0; i < given; ++i, _scans.pop_front()) next = std::ranges::copy(_scans.front(), next).out;
        return given;
    }

    std::deque<nSimulation::tBytes> _scans;
};

// Reading adds the channel's place in the scan of its stream in hundredths, so that a wrong place shows.
struct tByte final : iInputExpression
{
    struct tScaler final : iInputScaler
    {
        tScaler(size_t place, size_t offset) : place(place), offset(offset) {}
        double scale(const uint8_t* scan) override { return scan[place] + offset / 100.0; }
        size_t place, offset;
    };

    std::unique_ptr<iInputScaler> createScaler(const iScalerContext& context, tStatus2& status) const override
    {
        ++scalersMade;
        return takeNew(new tScaler(context.locate(stream, offset, 1, status), offset), status);
    }

    static inline int scalersMade = 0;
    uint32_t stream = 0;
    size_t offset = 0;
};

struct tByteOut final : iOutputExpression
{
    struct tScaler final : iOutputScaler
    {
        explicit tScaler(size_t place) : place(place) {}
        void scale(double value, uint8_t* scan, tStatus2& status) override
        {
            if (value > 255) report(status, statuses::valueOutOfRange);
            if (!status.isError()) scan[place] = static_cast<uint8_t>(value);
        }
        size_t place;
    };

    explicit tByteOut(const tByte& byte) : byte(byte) {}
    std::unique_ptr<iOutputScaler> createScaler(const iScalerContext& context, tStatus2& status) const override
    {
        return takeNew(new tScaler(context.locate(byte.stream, byte.offset, 1, status)), status);
    }

    const tByte& byte;
};

struct tNotingChannel final : iChannelExpert, iInputProviderExpert, iOutputProviderExpert
{
    static inline tClassKey<tNotingChannel> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<iInputProviderExpert, iOutputProviderExpert>(this, key);
    }

    void initialize(const tCaseInsensitiveWString&, iTaskFacade&, iChannelExpert*, tStatus2&) override {}
    void setChildChannelExpert(iChannelExpert*) override {}
    iAttribute* queryChannelAttributePtr(uint32_t, const tCaseInsensitiveWString&, tStatus2&) override { return {}; }
    iAttribute* queryChannelAttributePtr(uint32_t id, tStatus2&) override
    {
        for (iAttribute* attribute : std::initializer_list<iAttribute*>{&type, &usage, &isChecked})
            if (attribute->getID() == id) return attribute;
        return nullptr;
    }
    tObject* queryChannelExpertInterfaceChainToParent(const tClass&, tStatus2&) override { return this; }
    tObject* queryChannelExpertInterfaceChainToChild(const tClass&, tStatus2&) override { return this; }
    void exportChannelAttributes(iObjectWriter&, tStatus2&) override {}
    const iInputExpression* getInputExpression(bool&, tStatus2&) override { return &in; }
    const iOutputExpression* getOutputExpression(bool&, tStatus2&) override { return &out; }

    std::string name;
    tAttribute<int32_t> type{attributes::channelType}, usage{attributes::aoUsageType};
    tAttribute<uint32_t> isChecked{attributes::takesPartInChannelChecks};
    tByte in;
    tByteOut out{in};
};

class tNotingExpert final : public iDeviceExpert,
                            public iControlProviderExpert,
                            public iTerminalProviderExpert,
                            nKVSYN100::iTaskStateObserver
{
public:
    static inline tClassKey<tNotingExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<iDeviceExpert, iControlProviderExpert, iTerminalProviderExpert>(this, key);
    }

    ~tNotingExpert() override
    {
        tStatus2 status;
        note(_name + " ends", status);
        if (_task) forEachState(&nKVSYN100::iTaskStateObserverRegistrar::unregisterObserver, status);
    }

    void initialize(iTaskFacade& task, nKVDVC100::IcfsObjectEZPtr entry, tStatus2& status) override
    {
        tGUID guid;
        report(status, entry.getGUID(guid));
        if (status.isError()) return;
        _task = &task;
        _name = nSimulation::tSimulation::inUse()->findDevice(guid)->name;
        note(_name + " initialize", status);
    }
    void setParentExpert(iDeviceExpert& parent, tStatus2& status) override
    {
        _parent = castTo<tNotingExpert>(&parent);
        note(_name + " under " + _parent->_name, status);
    }
    void addChildExpert(iDeviceExpert&, tStatus2& status) override { note(_name + " child", status); }

    iChannelExpert* createChannel(const tCaseInsensitiveWString& name, const tPhysicalChannelConfigurationItr& place,
                                  tStatus2& status) override
    {
        const tPhysicalChannelConfiguration& own = place.getPhysicalChannelConfigurationRef();
        note(_name + " makes " + asciiOf(own.endpointDevice) + ":" + asciiOf(own.names.back()), status);
        if (status.isError()) return nullptr;
        if (_parent) return _parent->createChannel(name, place.getParentPhysicalChannelConfigurationItr(), status);
        _channels.emplace_back().name = asciiOf(name);
        return &_channels.back();
    }
    void disableChannel(const tCaseInsensitiveWString& name, tStatus2& status) override
    {
        if (_parent) return _parent->disableChannel(name, status);
        note(_name + " drops " + asciiOf(name), status);
        _channels.remove_if([&](const tNotingChannel& channel) { return channel.name == asciiOf(name); });
    }

    void analyzeChannels(tStatus2& status) override { note(_name + " channels", status); }
    void analyzeTiming(tStatus2& status) override { note(_name + " timing", status); }
    void compile(tStatus2& status) override
    {
        note(_name + " compile", status);
        if (!_parent && _terminal.primitiveID == noRuntimePrimitiveID) addRecord(status);
        _terminal.rawDataWidth = 0;
        // The other way round than the user's order.
        for (auto channel = _channels.rbegin(); channel != _channels.rend(); ++channel)
            std::tie(channel->in.stream, channel->in.offset) =
                std::pair(_terminal.primitiveID, _terminal.rawDataWidth++);
    }

    tObject* queryExpertInterface(const tClass& wanted, tStatus2&) override
    {
        return ___CPPKRLDynamicCast(wanted.key()) ? this : nullptr;
    }
    iAttribute* queryDeviceAttributePtr(uint32_t, const tCaseInsensitiveWString&, tStatus2&) override { return {}; }
    iAttribute* queryDeviceAttributePtr(uint32_t, tStatus2&) override { return nullptr; }
    void exportDeviceAttributes(iObjectWriter&, tStatus2&) override {}

    using tList = iItemAdder<nKVRTL100::tControlOperation>;
    void addCommitControlOperations(tList& list, tStatus2& status) override { add(list, 1, status); }
    void addStartControlOperations(tList& list, tStatus2& status) override { add(list, 4100, status); }
    void addStopControlOperations(tList& list, tStatus2& status) override { add(list, 4101, status); }
    void addUncommitControlOperations(tList& list, tStatus2& status) override { add(list, 4, status); }
    void addTerminals(iItemAdder<const tTerminal*>& list, bool&, tStatus2& status) override
    {
        list.add(&_terminal, status);
    }

private:
    void add(tList& list, uint32_t code, tStatus2& status) { list.add({_terminal.primitiveID, code}, status); }

    void addRecord(tStatus2& status)
    {
        tProbeSettings record = probeNamed(_name.c_str());
        _terminal.primitiveID = _task->allocateRuntimePrimitiveID(status);
        record.setRuntimePrimitiveID(_terminal.primitiveID, status);
        _task->addPrimitiveSettings(record, "nTests::tLoopback", nKVRTL100::tEnvironmentID::userMode(), status);
        forEachState(&nKVSYN100::iTaskStateObserverRegistrar::registerObserver, status);
    }

    template <class Operation> void forEachState(Operation operation, tStatus2& status)
    {
        for (const tTaskState state : {tTaskState::committed, tTaskState::uncommitted, tTaskState::aborted})
            (castTo<nKVSYN100::iTaskStateObserverRegistrar>(_task)->*operation)(*this, state, status);
    }

    void taskStateChanged(tTaskState state, tStatus2& status) override
    {
        note(_name + " hears " + std::to_string(static_cast<uint32_t>(state)), status);
    }

    iTaskFacade* _task = nullptr;
    tNotingExpert* _parent = nullptr;
    std::string _name;
    std::list<tNotingChannel> _channels;
    tTerminal _terminal;
};

// A device's channel "x" is "_x" on the device that it hangs on.
struct tUpwardMapper final : nKVDVC100::iParentPhysicalChannelMapper
{
    static inline tClassKey<tUpwardMapper> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iParentPhysicalChannelMapper>(this, key); }

    void mapToParentComponents(const nKVDVC100::tDVHConfiguration&, const tComponentInfo& child,
                               tVector<tComponentInfo>& parents, tStatus2&) override
    {
        const tGUID parent = nSimulation::tSimulation::inUse()->findDevice(child.guid)->parent;
        parents = {{parent, {tCaseInsensitiveWString::joined({u"_", child.names.back()})}, "nTests::tNotingExpert"},
                   {child.guid, child.names, "nTests::tNotingExpert"}};
    }
};

// The rack A_ with the modules a and b, and the rack C_ with the module c.
struct TaskAndExperts : testing::Test
{
    TaskAndExperts()
    {
        journal = &written;
        const tGUID first = simulation.addDevice({.name = "A_"}).guid,
                    second = simulation.addDevice({.name = "C_"}).guid;
        for (const auto& [name, parent] : {std::pair("a", first), {"b", first}, {"c", second}})
            simulation.addDevice({.name = name, .parent = parent, .channels = {.mapper = "nTests::tUpwardMapper"}});
    }

    // Without the runtime's own steps.
    std::string take()
    {
        std::string text;
        for (const std::string& line : written.take())
            if (line.find("bind") == line.npos && line.find("configure") == line.npos &&
                line.find("settings") == line.npos)
                text += (text.empty() ? "" : ", ") + line;
        return text;
    }

    const tRegistration<tNotingExpert> expert{"nTests::tNotingExpert"};
    const tRegistration<tUpwardMapper> mapper{"nTests::tUpwardMapper"};
    const tRegistration<tLoopback> loopback{"nTests::tLoopback"};
    tTestSimulation simulation;
    tJournal written;
};

}

TEST_F(TaskAndExperts, areMadeFromTheChassisDownAndAnalysedFromTheModulesUp)
{
    {
        tTestTask task(u"a/x0:1, B/x0");
        EXPECT_EQ(take(),
                  "A_ initialize, a initialize, a under A_, A_ child, a makes a:x0, A_ makes :_x0, "
                  "a makes a:x1, A_ makes :_x1, b initialize, b under A_, A_ child, b makes b:x0, A_ makes :_x0");
        task.verify();
        EXPECT_EQ(take(), "a channels, b channels, A_ channels, A_ timing, A_ compile, a compile, b compile");
        task.start();
        take();
    }
    EXPECT_EQ(take(), "A_ 4101, A_ 4, A_ hears 7, A_ unreserve, b ends, a ends, A_ ends");
}

TEST_F(TaskAndExperts, stopGoesBackToWhereStartCameFrom)
{
    tTestTask task(u"a/x");
    task.verify();
    take();
    task.start().start().stop().stop();
    EXPECT_EQ(take(), "A_ reserve, A_ 1, A_ hears 4, A_ 4100, A_ 4101, A_ 4, A_ hears 7, A_ unreserve");
    task.reserve().start().stop();
    EXPECT_EQ(take(), "A_ reserve, A_ 1, A_ hears 4, A_ 4100, A_ 4101, A_ 4, A_ hears 7");
    task.commit().start().stop().verify().start().stop();
    EXPECT_EQ(take(), "A_ 1, A_ hears 4, A_ 4100, A_ 4101, A_ 4100, A_ 4101");

    task.set(attributes::aoUsageType, 1).reserve();
    EXPECT_EQ(take(), "A_ 4, A_ hears 7, A_ unreserve, a ends, A_ ends, A_ initialize, a initialize, a under A_, "
                      "A_ child, a makes a:x, A_ makes :_x, a channels, A_ channels, A_ timing, A_ compile, a compile, "
                      "A_ reserve, A_ reserve")
        << "each verification has its own experts";
    EXPECT_EQ(task.start().add(u"a/y").takeCode(), statuses::attributeReadOnly);
    EXPECT_TRUE(task.task.isRunning());
}

TEST_F(TaskAndExperts, theFirstChassisStartsLastAndStopsFirst)
{
    tTestTask task(u"a/x, c/x");
    task.reserve();
    take();
    task.start().stop();
    EXPECT_EQ(take(), "A_ 1, C_ 1, A_ hears 4, C_ hears 4, C_ 4100, A_ 4100, "
                      "A_ 4101, C_ 4101, C_ 4, A_ 4, A_ hears 7, C_ hears 7");
}

TEST_F(TaskAndExperts, whatIsWrittenAfterAnAbortGoesOut)
{
    const std::pair<const char*, void (*)(tTestTask&)> cases[] = {
        {"idle", [](tTestTask& task) { task.write({{1}}).start().stop().unreserve(); }},
        {"committed", [](tTestTask& task) { task.commit(); }},
        {"running", [](tTestTask& task) { task.write({{1}}).start(); }},
    };
    for (const auto& [state, reachIt] : cases)
    {
        SCOPED_TRACE(state);
        tTestTask task(u"a/x");
        reachIt(task);
        task.task.abort(task.status);
        EXPECT_EQ(task.write({{2}}).read(), (tSamples{{2}}));
    }
}

TEST_F(TaskAndExperts, eachRunGetsScalersThatRememberNoEarlierScan)
{
    tTestTask task(u"a/x");
    task.write({{1, 2, 3}});
    tByte::scalersMade = 0;
    task.read();
    task.read();
    EXPECT_EQ(tByte::scalersMade, 1);
    task.stop().read();
    EXPECT_EQ(tByte::scalersMade, 2);
}

TEST_F(TaskAndExperts, aFailureTakesTheTaskDownAndTheNextStartWorks)
{
    const std::pair<const char*, const char*> cases[] = {
        {"a compile", "a compile"},
        {"A_ 1", "A_ 1, A_ unreserve"},
        {"A_ hears 4", "A_ hears 4, A_ 4 (reset), A_ unreserve, A_ hears 9"},
        {"A_ 4100", "A_ 4100, A_ 4 (reset), A_ unreserve, A_ hears 9"},
        {"A_ 4101", "A_ 4101, A_ 4 (reset), A_ unreserve, A_ hears 9"},
    };
    for (const auto& [failing, fromThere] : cases)
    {
        tTestTask task(u"a/x");
        take();
        written.failures = {{failing, scriptedRefusal}};
        EXPECT_EQ(task.start().stop().takeCode(), scriptedRefusal);
        const std::string lines = take();
        EXPECT_EQ(lines.substr(lines.find(failing)), fromThere);
        EXPECT_FALSE(task.task.isRuntimeAvailable(task.status));

        written.failures.clear();
        EXPECT_TRUE(task.start().task.isRunning());
    }
}

TEST_F(TaskAndExperts, aListOfChannelsIsMadeWholeOrNotAtAll)
{
    tTestTask task(u"a/x0");
    written.failures = {{"b makes b:x1", scriptedRefusal}, {"c under C_", scriptedRefusal}};
    const struct
    {
        tWideView channels;
        int32_t code;
        std::string description;
    } cases[] = {
        {u"b/x0:1", scriptedRefusal, "0:\"b/x1\""},
        {u"b/x0, A/X0", statuses::channelNamedTwice, "0:\"A/X0\""},
        {u"b/x0, d/x0", -200220, "0:\"d/x0\""},
        {u"b/x0, x1", -200050, "0:\"x1\""},
        {u" ", -200087, ""},
    };
    for (const auto& c : cases)
    {
        const tStatus2 status = task.add(c.channels).takeStatus();
        EXPECT_EQ(status.code(), c.code);
        EXPECT_EQ(descriptionText(status), c.description);
        EXPECT_EQ(task.write({{7}}).read(), (tSamples{{7}}));
        task.unreserve();
    }

    EXPECT_EQ(task.add(u"c/x0").takeCode(), scriptedRefusal);
    EXPECT_EQ(task.verify().takeCode(), 0) << "the expert that was half linked is gone";
}

TEST_F(TaskAndExperts, optionsNameGroupAndTypeTheChannels)
{
    using namespace values;
    tTestTask task(u"a/x4:5", {.type = channelType::analogOutput, .usage = usageTypeAO::current, .name = u"loop"});
    EXPECT_EQ(task.get<int32_t>(onChannels(u"loop1"), attributes::aoUsageType), usageTypeAO::current);

    take();
    task.add(u"a/line0:7", {.type = channelType::digitalOutput, .name = u"word", .asOneChannel = true});
    EXPECT_TRUE(take().ends_with("a makes a:line7, A_ makes :_line7"));
    const tStatus2 status = task.verify().takeStatus();
    EXPECT_EQ(status.code(), statuses::channelsDiffer);
    EXPECT_EQ(descriptionText(status), "43:attribute 6271 | 83:enum of 6271 10153 | 0:\"word\"");
    EXPECT_EQ(task.add(u"a/line0, b/line0", {.asOneChannel = true}).takeCode(), statuses::channelNotOnDevice);
}

TEST_F(TaskAndExperts, aChannelOfTheExpertsIsHiddenFromTheUserAndGoesWithItsLastOwner)
{
    tTestTask task(u"a/x0:1");
    iChannelTaskFacade& facade = *castTo<iChannelTaskFacade>(&task.task);
    facade.createChannel({u"_a/ground", u"a", {u"ground"}}, u"a/x0", task.status);
    for (const char16_t* owner : {u"a/x0", u"a/x1"}) facade.addChannelOwner(u"_a/ground", owner, task.status);
    task.set(attributes::takesPartInChannelChecks, 1);
    EXPECT_EQ(task.get<uint32_t>(onChannels(u"_a/ground"), attributes::takesPartInChannelChecks), 0u);
    EXPECT_EQ(task.attribute(onChannels(u"_a/ground"), 8586)->state, attributeState::setByExpert);
    EXPECT_EQ(task.write({{1}, {2}}).read(), (tSamples{{1.02}, {2.01}}));
    task.unreserve();

    take();
    for (const char16_t* owner : {u"a/x0", u"a/x0"}) facade.removeChannel(u"_a/ground", owner, task.status);
    EXPECT_EQ(take(), "");
    facade.removeChannel(u"_a/ground", u"a/x1", task.status);
    EXPECT_EQ(take(), "A_ drops _a/ground");
    EXPECT_FALSE(facade.hasChannel(u"_a/ground", task.status));
    EXPECT_EQ(task.write({{1}, {2}}).read(), (tSamples{{1.01}, {2}}));
}

TEST_F(TaskAndExperts, valuesGoToTheStreamsOfTheirChassisAndComeBackInTheUsersOrder)
{
    tTestTask task(u"a/x, c/x, b/x");
    task.write({{1, 2, 3}, {4, 5, 6}, {7, 8, 9}});
    EXPECT_FALSE(task.task.isRunning());
    EXPECT_EQ(task.read(2), (tSamples{{1.01, 2.01}, {4, 5}, {7, 8}}));

    const tStatus2 refused = task.write({{1, 1}, {1, 256}, {1, 1}}).takeStatus();
    EXPECT_EQ(refused.code(), statuses::valueOutOfRange);
    EXPECT_EQ(descriptionText(refused), "0:\"c/x\"");
    EXPECT_EQ(task.read(2), (tSamples{{3.01}, {6}, {9}})) << "nothing goes out of a refused write";
    EXPECT_EQ(task.takeCode(), statuses::sampleMissing);

    const std::vector<double> fiveScans(15);
    EXPECT_EQ(task.task.write(fiveScans, 0, task.status), 4u);
    EXPECT_EQ(task.takeCode(), statuses::sampleMissing);
    for (const double timeout : {-2.0, 5e6, std::nan("")})
    {
        task.read(1, timeout);
        EXPECT_EQ(task.takeCode(), statuses::invalidTimeout);
    }
    EXPECT_EQ(task.read(1, -1).size(), 3u);
}

TEST_F(TaskAndExperts, reportEveryRefusal)
{
    const auto flow = [] {
        tTestTask task(u"a/aChannelWithALongName0:1, c/x");
        task.task.createChannel({u"_a/theGroundOfTheModule", u"a", {u"ground"}}, u"a/aChannelWithALongName0",
                                task.status);
        task.set(attributes::aoUsageType, 1);
        const double scan[] = {1, 2, 3};
        double back[3];
        task.task.write(scan, 1, task.status);
        task.task.read(back, 1, task.status);
        return task.unreserve().takeCode();
    };
    expectEveryRefusedAllocationReported(flow);
    simulation.expectEveryRefusalReported(tRequest::storeLookUp, flow);
}
