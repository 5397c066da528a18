// The channels and modules that the device expert of a chassis keeps, whatever they measure or generate.
#pragma once

#include "kvmiox/controlLists.h"
#include "kvmiox/linkedChannels.h"
#include "kvmiox/talsa/tChassisChannelExpert.h"
#include "kvobxu/tClass.h"

namespace nKVMRX100
{
struct tBackplaneCaps;
}

namespace nKVMEX100
{

using tChassisChannels = tLinkedChannels<tChassisChannelExpert>;

// What the user has told one channel about the task's transfer also holds for the channels that were told nothing. With
// nothing told they all have their defaults back, whatever an earlier transfer made of them.
template <class Channel, class T>
void followUser(const tChassisChannels& channels, tAttribute<T> Channel::*attribute, tStatus2& status)
{
    const auto of = [&](const auto& channel) -> tAttribute<T>& { return static_cast<Channel&>(*channel).*attribute; };
    const auto* told = std::ranges::find_if(channels, [&](const auto& channel) { return of(channel).isSetByUser(); });
    for (const auto& channel : channels)
        if (tAttribute<T>& its = of(channel); !its.isSetByUser())
            its.setValueIfChanged(told == channels.end() ? its.userDesiredValue : of(*told).currentValue, status);
}

// The slots whose modules have these channels, as a mask: bit 0 is slot number 1.
uint16_t slotMaskOf(const tChassisChannels&, tStatus2&);
// The backplane segment of the channel's module. A chassis with one segment has only number 0.
uint32_t segmentOf(tChannelExpert&, const nKVMRX100::tBackplaneCaps&, tStatus2&);
// How many bytes a scan takes from each of the first two segments, when all samples have the same width.
std::array<uint32_t, 2> bytesBySegment(const tChassisChannels&, const nKVMRX100::tBackplaneCaps&, uint32_t sampleBytes,
                                       tStatus2&);

// The modules' device experts, in the order in which they joined the task.
using tModuleExperts = tVector<nKVEXL200::iDeviceExpert*>;

// Asks a module's expert for one of its interfaces. Null exactly after an error.
template <class Interface> Interface* interfaceOf(nKVEXL200::iDeviceExpert& module, tStatus2& status)
{
    return castTo<Interface>(module.queryExpertInterface(staticGetClass<Interface>(), status), status);
}
// Asks a module's device expert for its timing expert. Null exactly after an error.
nKVEXL200::iTimingExpert* timingExpertOf(nKVEXL200::iDeviceExpert& module, tStatus2&);

enum class tOrder
{
    asAdded,
    reversed
};

void addOperationsOfModules(const tModuleExperts&, tOrder, tStep, tControlList&, tStatus2&);

}
