// The experts of the timing chip's counters, from which a driver derives its own. They count edges, time periods and
// pulses, decode encoders and make pulses. They offer only the attributes that they heed: no filters, no encoder index,
// no buffer settings.
#pragma once

#include "kvaqxfu/iDeviceExpert.h"
#include "kvaqxfu/inputExpressions.h"
#include "kvaqxfu/streamProviders.h"
#include "kvaqxfu/tContainerlessTimingExpert.h"
#include "kvaqxfu/tTerminal.h"
#include "kvrte2u/tRouteSpecifier.h"
#include "kvtmx5ru/rviInitializers.h"
#include "kvtmx5ru/tAttributeTable.h"
#include "kvtmx5ru/tCounterSettings.h"

namespace nKVSYN100
{

// Lets the user of a counter task wait for its end. A task hands this out by getInterface.
class iTaskDoneAccessor : public virtual tObject
{
public:
    static tClassKey<iTaskDoneAccessor> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // For a running task. -1 seconds is no limit; a task that isn't done in time gives sampleMissing.
    virtual void waitUntilDone(double timeoutSeconds, tStatus2&) = 0;
};

}

namespace nKVTMX5X100
{

using nKVEXL200::iAttribute;
using tOperations = nKVEXL200::iItemAdder<nKVRTL100::tControlOperation>;

// What the experts of one task and device share. The device expert holds it.
struct tCounterChip
{
    nKVEXL200::iTaskFacade* task = nullptr;
    tGUID device;
    const nKVTMX5RLP100::tTMX5Caps* caps = nullptr;
    std::unique_ptr<iCounterRVIInitializer> counterValues;
    std::unique_ptr<iFREQOUTRVIInitializer> frequencyOutputValues;
};

// A route between a terminal that the user names and those of counters.
class tCounterRoute
{
public:
    // Leads a signal to counters. It gives the attribute's current value its device.
    void leadIn(const tCounterChip&, nKVEXL200::tAttribute<tCaseInsensitiveWString>& source, bool inverted,
                std::span<const tCaseInsensitiveWString> inputs, tStatus2&);
    // Leads a counter's output to a terminal. It gives the attribute's current value its device.
    void leadOut(const tCounterChip&, tWideView output, nKVEXL200::tAttribute<tCaseInsensitiveWString>& destination,
                 tStatus2&);
    // Connects nothing any more.
    void release(tStatus2&);

    void addCommitControlOperations(tOperations&, tStatus2&) const;
    void addUncommitControlOperations(tOperations&, tStatus2&) const;

private:
    bool prepare(const tCounterChip&, nKVEXL200::tAttribute<tCaseInsensitiveWString>& named, tStatus2&);

    std::unique_ptr<nKVRTE220::tRouteSpecifier> _specifier;
};

// The expert of one counter or frequency output. It is the only link of its channel.
class tCounterChannelExpert : public virtual nKVEXL200::iChannelExpert,
                              public virtual nKVEXS200::iInputProviderExpert,
                              public nKVEXL200::iAttributeProvider
{
public:
    // What the device expert tells the channel.
    struct tParameters
    {
        const tCounterChip& chip;
        // The number of the counter. The frequency outputs follow the counters.
        uint32_t counter;
    };

    static tClassKey<tCounterChannelExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override;

    explicit tCounterChannelExpert(const tParameters& parameters) : _chip(parameters.chip), _counter(parameters.counter)
    {}
    ~tCounterChannelExpert() override;

    void initialize(const tCaseInsensitiveWString& name, nKVEXL200::iTaskFacade&, iChannelExpert* parent,
                    tStatus2&) override;
    void setChildChannelExpert(iChannelExpert* child) override { _child = child; }
    iAttribute* queryChannelAttributePtr(uint32_t, const tCaseInsensitiveWString&, tStatus2&) override
    {
        return nullptr;
    }
    // An attribute of the channel. Beyond its type and usage, a channel has the attributes of that usage. What the user
    // has set of them stays when the usage changes.
    iAttribute* queryChannelAttributePtr(uint32_t id, tStatus2&) override;
    tObject* queryChannelExpertInterfaceChainToParent(const tClass&, tStatus2&) override;
    tObject* queryChannelExpertInterfaceChainToChild(const tClass&, tStatus2&) override;
    void exportChannelAttributes(iObjectWriter&, tStatus2&) override;

    using iAttributeProvider::getAttributePtr;
    iAttribute* getAttributePtr(uint32_t id, tStatus2& status) override { return queryChannelAttributePtr(id, status); }

    // Null for an output.
    const nKVEXS200::iInputExpression* getInputExpression(bool& changed, tStatus2&) override;

    const tCaseInsensitiveWString& getName() const { return _name; }
    uint32_t getCounter() const { return _counter; }
    uint32_t getPrimitiveID() const { return _terminal.primitiveID; }
    bool isFrequencyOutput() const { return _counter >= tCounterNameTable::counterCount; }
    bool isInput();
    // The full name of one of the counter's terminals, by a name of counterTerminal.
    tCaseInsensitiveWString getTerminal(const char* name, tStatus2&) const;
    tCaseInsensitiveWString getStartTriggerDestinationTerminal(tStatus2& status) const
    {
        return getTerminal(nKVTMX5R100::counterTerminal::start, status);
    }
    tCaseInsensitiveWString getStartArmTriggerDestinationTerminal(tStatus2& status) const
    {
        return getTerminal(nKVTMX5R100::counterTerminal::arm, status);
    }

    // Hands the counter's record to the task, and makes its routes.
    void compile(const nKVTMX5R100::tCounterTiming&, tStatus2&);
    const nKVEXS200::tTerminal& getStreamTerminal() const { return _terminal; }
    void addCommitControlOperations(tOperations&, tStatus2&) const;
    void addUncommitControlOperations(tOperations&, tStatus2&) const;

private:
    class tCompilation;

    // How samples become values. A value is `factor` times the sample plus `offset`, or `factor` over the sample.
    struct tScale final : nKVEXS200::iInputExpression
    {
        nKVEXS200::tScalerPtr createScaler(const nKVSCL100::iScalerContext&, tStatus2&) const override;

        nKVEXS200::tInputDataSpecification samples;
        double factor = 1;
        double offset = 0;
        bool isReciprocal = false;
    };

    // Makes the attributes of all usages.
    void addAttributes(tStatus2&);
    // The usage that the user wants, of an input or an output.
    int32_t usage();
    // Installs defaults and ranges for the usage that the user wants, if it is another than before.
    void installUsage(tStatus2&);

    const tCounterChip& _chip;
    const uint32_t _counter;
    tCaseInsensitiveWString _name;
    iChannelExpert* _child = nullptr;

    tAttributeTable _attributes;
    bool _isInitialized = false;
    // The usage whose defaults are installed. 0 for none.
    int32_t _installedUsage = 0;

    // A usage needs up to three routes.
    std::array<tCounterRoute, 3> _routes;
    nKVEXS200::tTerminal _terminal;
    // Whether the task has the record.
    bool _isAdded = false;
    tScale _scale;
};

using tCounterChannels = tVector<std::unique_ptr<tCounterChannelExpert>>;

class tCounterTimingExpert : public nKVEXL200::tContainerlessTimingExpert, public nKVEXL200::iAttributeProvider
{
public:
    static tClassKey<tCounterTimingExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iTimingExpert>(this, key); }

    tCounterTimingExpert();

    // Only once. Both outlive the expert.
    virtual void initialize(const tCounterChip&, const tCounterChannels&, tStatus2&);
    // Does nothing, because the expert's own settings are checked when they are compiled.
    virtual void analyzeTiming(tStatus2&) {}
    // Chooses the pace, and routes clock and triggers to the counters. A derived expert routes the triggers that come
    // at a time.
    virtual void compile(tStatus2&);
    const nKVTMX5R100::tCounterTiming& getTiming() const { return _timing; }

    virtual void addCommitControlOperations(tOperations&, tStatus2&);
    virtual void addStartControlOperations(tOperations&, tStatus2&);
    virtual void addStopControlOperations(tOperations&, tStatus2&);
    virtual void addUncommitControlOperations(tOperations&, tStatus2&);

    using tContainerlessTimingExpert::queryTimingAttributePtr;
    iAttribute* queryTimingAttributePtr(uint32_t id, tStatus2& status) override
    {
        return _table.getAttributePtr(id, status);
    }
    void exportTimingAttributes(iObjectWriter& out, tStatus2& status) override
    {
        _table.exportUserDesiredValues(out, status);
    }

    using iAttributeProvider::getAttributePtr;
    iAttribute* getAttributePtr(uint32_t id, tStatus2& status) override { return queryTimingAttributePtr(id, status); }

protected:
    // The first channel of the task. Null without channels.
    tCounterChannelExpert* _findFirstChannel() const;

    const tCounterChannels* _channels = nullptr;
    tAttributeTable _table;

private:
    // The value of an attribute that is an enumeration.
    int32_t enumeration(uint32_t id) { return _table.at<int32_t>(id).currentValue; }
    // Fills _timing from the attributes.
    void chooseTiming(tStatus2&);
    // Leads a signal that the user names to the same terminal of each counter, if it is used.
    void leadToCounters(tCounterRoute&, bool isUsed, uint32_t sourceID, bool inverted, const char* terminal, tStatus2&);

    const tCounterChip* _chip = nullptr;
    nKVTMX5R100::tCounterTiming _timing;
    std::array<tCounterRoute, 4> _routes;
};

// The expert of the chip as a device of the task.
class tCounterDeviceExpert : public virtual nKVEXL200::iDeviceExpert,
                             public virtual nKVEXL200::iControlProviderExpert,
                             public virtual nKVEXS200::iTerminalProviderExpert,
                             public virtual nKVSYN100::iTaskDoneAccessor,
                             public nKVEXL200::iAttributeProvider
{
public:
    static tClassKey<tCounterDeviceExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override;

    tObject* queryExpertInterface(const tClass&, tStatus2&) override;
    iAttribute* queryDeviceAttributePtr(uint32_t, const tCaseInsensitiveWString&, tStatus2&) override
    {
        return nullptr;
    }
    iAttribute* queryDeviceAttributePtr(uint32_t, tStatus2&) override { return nullptr; }

    // Only once.
    void initialize(nKVEXL200::iTaskFacade&, nKVDVC100::IcfsObjectEZPtr configuration, tStatus2&) override;
    // Refused, because the chip is always at the root.
    void setParentExpert(iDeviceExpert&, tStatus2&) override;
    void addChildExpert(iDeviceExpert&, tStatus2&) override;
    // Makes a channel of "_ctr0" to "_ctr7", "_freqout" or "_freqout1", each only once.
    nKVEXL200::iChannelExpert* createChannel(const tCaseInsensitiveWString& name,
                                             const nKVEXL200::tPhysicalChannelConfigurationItr&, tStatus2&) override;
    void disableChannel(const tCaseInsensitiveWString& name, tStatus2&) override;
    void exportDeviceAttributes(iObjectWriter&, tStatus2&) override {}
    void analyzeChannels(tStatus2&) override {}
    void analyzeTiming(tStatus2&) override;
    void compile(tStatus2&) override;

    void addCommitControlOperations(tOperations&, tStatus2&) override;
    void addStartControlOperations(tOperations&, tStatus2&) override;
    void addStopControlOperations(tOperations&, tStatus2&) override;
    void addUncommitControlOperations(tOperations&, tStatus2&) override;
    void addTerminals(nKVEXL200::iItemAdder<const nKVEXS200::tTerminal*>&, bool& handled, tStatus2&) override;
    void waitUntilDone(double timeoutSeconds, tStatus2&) override;

    using iAttributeProvider::getAttributePtr;
    iAttribute* getAttributePtr(uint32_t id, tStatus2& status) override { return queryDeviceAttributePtr(id, status); }

protected:
    // What only the driver knows. The initializers go by their registered names.
    struct tProduct
    {
        const nKVTMX5RLP100::tTMX5Caps* caps;
        const char* counterInitializer;
        const char* frequencyOutputInitializer;
    };

    virtual tProduct describeProduct() const = 0;
    // Makes the timing expert, which isn't initialized yet. Null after an error.
    virtual std::unique_ptr<tCounterTimingExpert> allocateTimingExpert(tStatus2&);
    // Makes a channel, which isn't initialized yet. Null after an error.
    virtual std::unique_ptr<tCounterChannelExpert> allocateChannelExpert(const tCounterChannelExpert::tParameters&,
                                                                         tStatus2&);

    // False under an error, and with one when initialize() hasn't succeeded.
    bool _isReady(tStatus2&) const;

    tCounterChip _chip;
    tCounterChannels _channels;
    std::unique_ptr<tCounterTimingExpert> _timing;

private:
    tVector<iDeviceExpert*> _children;
};

}
