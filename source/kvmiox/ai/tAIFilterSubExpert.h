// A channel's filters. One comes with the ADC timing mode of some modules, and can only be switched on or off. The
// other is digital, and its response, order and cutoff can be chosen. The user can't set both.
#pragma once

#include "kvmior/records/recordParts.h"
#include "kvmiorlp/tModuleAICaps.h"
#include "kvmiox/tMIOAttributeMap.h"
#include "numbers/attributes.h"

namespace nKVMEX100
{

class tAIFilterSubExpert
{
public:
    using tBlock = nKVMRX100::tFilterSettingsBlock;

    void initialize(const nKVMRX100::tModuleAICaps&, tMIOAttributeMap&, tStatus2&);

    bool followsTimingMode() const { return _ai->timingModes && _ai->timingModes->filterFollowsMode; }

    // Brings the attributes to what the module can do at this sample rate, and answers the choice for its record.
    tBlock coerceFilter(double sampleRate, tStatus2&);
    // Fills the block, answers the cutoff and changes no attribute, so that a sample clock can try out a rate. The
    // module must have digital filters.
    double coerceDigitalFilter(double sampleRate, tBlock&, tStatus2&);
    // Refuses a filter that differs from the one of the channels before, which `common` hands on from channel to
    // channel, on a module whose channels share one.
    void verifyModuleFilter(bool isFirst, tBlock& common, tStatus2&);

    tU32Attribute enable{attributes::aiFilterEnable};
    tDoubleAttribute delay{attributes::aiFilterDelay};
    tU32Attribute digitalEnable{attributes::digitalFilterEnable};
    tEnumAttribute response{attributes::digitalFilterResponse};
    tU32Attribute order{attributes::digitalFilterOrder};
    tDoubleAttribute cutoff{attributes::digitalFilterCutoff};

private:
    std::array<iAttribute*, 6> attributeList() { return {&enable, &delay, &digitalEnable, &response, &order, &cutoff}; }

    void followTimingMode(tStatus2&);
    void chooseRow(tBlock&, tStatus2&);

    const nKVMRX100::tModuleAICaps* _ai = nullptr;
    tMIOAttributeMap* _map = nullptr;
};

}
