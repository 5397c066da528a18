// A channel's filters: the one that comes with an ADC timing mode, and the digital one whose response, order and cutoff
// can be chosen.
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

    tBlock coerceFilter(double sampleRate, tStatus2&);
    // Answers the cutoff and changes no attribute, so that a sample clock can try a rate. The module must have filters.
    double coerceDigitalFilter(double sampleRate, tBlock&, tStatus2&);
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
