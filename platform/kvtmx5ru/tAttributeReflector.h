// The timing chip's own answers about its counters. They are the simulation's: see sim/tTimingChipAttributes.h.
#pragma once

#include "kvaqxfu/deviceQuestions.h"
#include "kvtmx5ru/tTMX5Caps.h"

namespace nKVTMX5R100
{

// The driver client of a chassis passes questions about counters on to this.
class tAttributeReflector final : public nKVTDM100::iDeviceAttributes
{
public:
    // Takes the caps, which must outlive the reflector. It answers nothing without them.
    void initialize(const nKVTMX5RLP100::tTMX5Caps&, tStatus2&);

    void getAttribute(uint32_t id, tWideView channel, nKVVLU100::iValueReceiver&, tStatus2&) override;

private:
    const nKVTMX5RLP100::tTMX5Caps* _caps = nullptr;
};

}
