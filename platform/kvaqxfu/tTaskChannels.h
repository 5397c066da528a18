// The channels of a task by name: those that the user has asked for, and those that experts want beside them.
#pragma once

#include "kvaqxfu/physicalChannels.h"
#include "kvaqxfu/tAttribute.h"
#include "kvaqxfu/tExpertTree.h"
#include "numbers/attributes.h"

namespace nKVEXL200
{

class tTaskChannels
{
public:
    struct tChannel : tPlatformAllocated, tLocalChannelSpecification
    {
        // The lowest link of its chain, and that link's device expert in the tree. Null while there are no experts.
        iChannelExpert* expert = nullptr;
        size_t node = 0;
        // The channels that want it. Empty for one of the user's.
        tVector<tCaseInsensitiveWString> owners;
        // The volts that the leads of a thermocouple add, and those of a bridge without load.
        mutable tAttribute<double> leadOffset{attributes::leadOffset};
        mutable tAttribute<double> initialBridgeVoltage{attributes::initialBridgeVoltage};

        // That of the two which its sensor has, and which a read takes off. Null for any other sensor.
        tAttribute<double>* sensorOffset(tStatus2&) const;
    };

    static bool isSensorOffset(uint32_t attribute)
    {
        return attribute == attributes::leadOffset || attribute == attributes::initialBridgeVoltage;
    }

    explicit tTaskChannels(tExpertTree& experts) : _experts(experts) {}

    // Without an owner the channel is the user's. An expert may come back here while it makes its link.
    tChannel* create(const tLocalChannelSpecification&, tWideView owner, const nKVDVC100::tDVHConfiguration&,
                     tStatus2&);
    // Also under an error.
    void remove(tChannel&, tStatus2&);
    // Before the experts go. The channels that these have made go with them, and those of the user wait for new ones.
    void forgetExperts();
    // For all channels of the user.
    void createExperts(const nKVDVC100::tDVHConfiguration&, tStatus2&);

    tChannel* find(tWideView name) const;
    // The same, but a name that isn't there is channelNotInTask.
    tChannel* get(tWideView name, tStatus2&) const;
    // In order of creation, which is that of the values in a scan.
    std::span<tChannel* const> ofUser() const { return _ofUser; }

private:
    const std::unique_ptr<tChannel>* placeOf(tWideView name) const;
    void createExperts(tChannel&, const nKVDVC100::tDVHConfiguration&, tStatus2&);

    tExpertTree& _experts;
    tVector<std::unique_ptr<tChannel>> _byName;
    tVector<tChannel*> _ofUser;
};

// Adds the name to the description of an error that names no channel yet.
void addChannelNameToStatusDescription(tWideView channel, tStatus2&);

}
