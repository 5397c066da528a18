// One counter of a counter module in a task, or the module's status channel, which tells whether the counters' values
// are valid. What a counter measures is up to its measurement expert, which is made at the first question that nobody
// else can answer.
#pragma once

#include "kvaqxfu/streamProviders.h"
#include "kvmiox/ctr/tCIFilterSubExpert.h"
#include "kvmiox/ctr/tCIWiringSubExpert.h"
#include "kvmiox/ctr/tKMODCounterBaseMeasurementExpert.h"
#include "kvmiox/tChannelExpert.h"

namespace nKVEXL200
{
class iChannelTaskFacade;
struct tPhysicalChannelConfiguration;
}

namespace nKVMEX100
{

class tKMODCartridgeCIChannelExpert final : public tChannelExpert,
                                            public nKVEXS200::iInputProviderExpert,
                                            public nKVEXS200::iInputProviderExpert2,
                                            private nKVEXL200::iAttributeObserver
{
public:
    static inline tClassKey<tKMODCartridgeCIChannelExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<tChannelExpert, iInputProviderExpert, iInputProviderExpert2>(this, key);
    }

    // Lets go of the status channel, which leaves the task with its last owner.
    ~tKMODCartridgeCIChannelExpert() override;

    void setUp(const tExpertContext&, const tCaseInsensitiveWString& name,
               const nKVEXL200::tPhysicalChannelConfiguration&, uint32_t counter, iChannelExpert* parent, tStatus2&);

    iAttribute* queryChannelAttributePtr(uint32_t id, const tCaseInsensitiveWString& channel, tStatus2&) override;
    iAttribute* queryChannelAttributePtr(uint32_t id, tStatus2&) override;
    void exportChannelAttributes(iObjectWriter&, tStatus2&) override;
    const nKVEXS200::iInputExpression* getInputExpression(bool& changed, tStatus2&) override;
    const nKVEXS200::iInputExpression* getMaskedInputExpression(bool& changed, const nKVEXS200::iInputExpression&,
                                                                tStatus2&) override;

    const tCaseInsensitiveWString& physicalName() const { return _physicalName; }
    bool isStatusChannel() const;

    void analyzeChannel(tStatus2&);
    void compileCounterSettings(tCounterSettingsBlock&, const tCounterClock&, tStatus2&);
    // Called after the chassis has given the channel its place in the scan. The status channel, if there is one, has
    // its turn first.
    void updateInputExpression(const tKMODCartridgeCIChannelExpert* statusChannel, tStatus2&);

    // The threshold of all single-ended inputs, on modules that have only one.
    tDoubleAttribute sharedThreshold{attributes::sharedThreshold};

private:
    tObject* _queryOwnInterface(const tClass&, tStatus2&) override;
    void attributeChanged(const iAttribute& before, iAttribute& now, tStatus2&) override;

    // The expert for what the user measures. It is made anew, with its own attributes at their defaults, when that has
    // changed. It is null for the status channel.
    tKMODCounterBaseMeasurementExpert* measurement(tStatus2&);
    // Refuses attributes that mean nothing for this measurement or this module.
    void refuseWhatIsNotServed(uint32_t id, tStatus2&) const;
    iAttribute* findWiringAttribute(uint32_t id, tStatus2&);
    // Shows the user how wide the filter really is.
    void tellFilterWidth(const tCounterClock&, tStatus2&);

    const tExpertContext* _context = nullptr;
    nKVEXL200::iChannelTaskFacade* _channels = nullptr;
    uint32_t _counter = 0;
    tCaseInsensitiveWString _physicalName;

    tMIOAttributeMap _attributes;
    tCounterChannelAttributes _shared;
    tEnumAttribute _usage{attributes::ciUsageType};
    tTextAttribute _qualifiedName{attributes::physicalChannelName};
    tDoubleAttribute _timebaseRate{attributes::counterTimebaseRate};
    tTextAttribute _statusChannelName{attributes::companionChannelName};
    tDoubleAttribute _filterWidth{attributes::effectiveFilterWidth};
    tEnumAttribute _filterWidthUnits{attributes::effectiveFilterWidthUnits};

    tCIFilterSubExpert _filter;
    std::unique_ptr<tCIWiringSubExpert> _wiring;
    std::unique_ptr<tKMODCounterBaseMeasurementExpert> _measurement;
    // What the measurement expert was made for.
    int32_t _measuredUsage = 0;

    nKVEXS200::tInputDataSpecification _sample;
    std::optional<nKVEXS200::tInputDataSpecification> _statusSample;
    const nKVEXS200::iInputExpression* _expression = nullptr;
};

}
