// The low-pass filter that some modules have behind their measurements of frequency, period and velocity.
#pragma once

#include "kvmior/records/recordParts.h"
#include "kvmiorlp/tModuleAICaps.h"
#include "kvmiorlp/tProductDescriptor.h"
#include "kvmiox/attributeAccess.h"
#include "numbers/attributes.h"

namespace nKVMEX100
{

class tCIFilterSubExpert
{
public:
    auto attributeList() { return listOf(&_enable, &_response, &_order, &_frequency); }

    // Checks what the user has set, and answers the choice for the counter's record. On a module without a filter, for
    // which the caps are null, nothing is checked.
    nKVMRX100::tFilterSettingsBlock compile(const nKVMRX100::tFilterCaps*, double sampleRate, int32_t usage, tStatus2&);
    // Answers the width of the chosen filter in seconds. It is 0 on a module without a filter.
    double width() const { return _width; }

private:
    tU32Attribute _enable{attributes::counterFilterEnable};
    tEnumAttribute _response{attributes::counterFilterResponse};
    tU32Attribute _order{attributes::counterFilterOrder};
    tDoubleAttribute _frequency{attributes::counterFilterFrequency};
    double _width = 0;
};

}
