// The channels of a task by name: those that the user has asked for, and those that experts want beside them.
#pragma once

#include "kvaqxfu/physicalChannels.h"
#include "kvaqxfu/tAttribute.h"
#include "kvaqxfu/tExpertTree.h"
#include "numbers/attributes.h"

namespace nKVEXL200
{

// The channels belong to a task. They last longer than the experts, which serve a single verification.
class tTaskChannels
{
public:
    // One channel. It remembers how it was asked for, so that new experts can make their links of it.
    struct tChannel : tPlatformAllocated, tLocalChannelSpecification
    {
        // The lowest link of the channel's chain. Null while there are no experts.
        iChannelExpert* expert = nullptr;
        // The place in the tree of that link's device expert.
        size_t node = 0;
        // The channels that want this one. Empty for one of the user's.
        tVector<tCaseInsensitiveWString> owners;
        // The volts that the leads of a thermocouple add.
        mutable tAttribute<double> leadOffset{attributes::leadOffset};
        // The volts that a bridge without load puts out.
        mutable tAttribute<double> initialBridgeVoltage{attributes::initialBridgeVoltage};

        // The one of the two offsets that the channel's sensor has, and that a read takes off. Null for any other
        // sensor.
        tAttribute<double>* sensorOffset(tStatus2&) const;
    };

    // Whether the attribute is one of those two offsets, which tasks keep themselves.
    static bool isSensorOffset(uint32_t attribute)
    {
        return attribute == attributes::leadOffset || attribute == attributes::initialBridgeVoltage;
    }

    explicit tTaskChannels(tExpertTree& experts) : _experts(experts) {}

    // Makes a channel and its experts. Without an owner the channel is the user's. An expert may come back here while
    // it makes its link.
    tChannel* create(const tLocalChannelSpecification&, tWideView owner, const nKVDVC100::tDVHConfiguration&,
                     tStatus2&);
    // Removes a channel, also under an error.
    void remove(tChannel&, tStatus2&);
    // To be called before the experts go. The channels that these have made go with them, and those of the user wait
    // for new ones. What was set on them has to be said again too.
    void forgetExperts();
    // Makes new experts for all channels of the user.
    void createExperts(const nKVDVC100::tDVHConfiguration&, tStatus2&);

    // The channel of this name. Null when there is none.
    tChannel* find(tWideView name) const;
    // The channel of this name. One that isn't there is channelNotInTask.
    tChannel* get(tWideView name, tStatus2&) const;
    // The user's channels in order of creation, which is that of the values in a scan.
    std::span<tChannel* const> ofUser() const { return _ofUser; }

private:
    const std::unique_ptr<tChannel>* placeOf(tWideView name) const;
    void createExperts(tChannel&, const nKVDVC100::tDVHConfiguration&, tStatus2&);

    tExpertTree& _experts;
    // All channels, sorted by name.
    tVector<std::unique_ptr<tChannel>> _byName;
    tVector<tChannel*> _ofUser;
};

// Adds the name to the description of an error that names no channel yet.
void addChannelNameToStatusDescription(tWideView channel, tStatus2&);

}
