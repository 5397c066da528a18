// The chassis's link of an analog or counter channel: how its samples are transferred, on which all channels of a task
// have to agree. The module's link hangs below it, and tells it slot and format.
#pragma once

#include "kvmiox/tChannelExpert.h"
#include "kvmiox/tMIOAttributeMap.h"
#include "numbers/attributes.h"

namespace nKVMEX100
{

struct tExpertContext;

// How samples are transferred. All channels of a task have to agree on these.
struct tTransferValues
{
    int32_t mechanism = 0;
    int32_t condition = 0;
    uint32_t usbRequestSize = 0;
    uint32_t usbRequestCount = 0;
};

class tChassisChannelExpert : public tChannelExpert
{
public:
    using tChannelExpert::queryChannelAttributePtr;
    // Finds an attribute of this link, or else of its parent. Those of USB requests are its own only on a USB chassis.
    iAttribute* queryChannelAttributePtr(uint32_t id, tStatus2&) override;
    void exportChannelAttributes(iObjectWriter&, tStatus2&) override;

    // The number of the module's slot, from 1. The module has told it once it has analysed its channels.
    uint32_t getSlotNumber() const { return _slotNumber.currentValue; }
    // Gives the channel what the task as a whole has settled on.
    void applyTransferValues(const tTransferValues&, tStatus2&);

    tEnumAttribute mechanism;
    tEnumAttribute condition;
    tU32Attribute usbRequestSize;
    tU32Attribute usbRequestCount;

protected:
    struct tAttributeIDs
    {
        uint32_t rawFormat, mechanism, condition, usbRequestSize, usbRequestCount;
    };

    explicit tChassisChannelExpert(const tAttributeIDs&);

    // Adds the attributes. The derived link then installs their defaults and ranges.
    void _setUp(const tExpertContext&, tAttributeHash, const tCaseInsensitiveWString& name, iChannelExpert* parent,
                tStatus2&);
    // Comes after the installer: keeps the channel from asking that somebody watch a chassis of another host.
    void _heedRemoteChassis(tStatus2&);
    // Lets the task go on when its chassis falls out of step.
    void _ignoreSyncLoss(tStatus2&);

    const tExpertContext* _context = nullptr;
    tMIOAttributeMap _attributes;
    tEnumAttribute _rawFormat;
    tU32Attribute _slotNumber{attributes::slotNumber};

private:
    tTextAttribute _text{6438};
    tEnumAttribute _channelType{attributes::channelType};
    tEnumAttribute _onSyncUnlock{attributes::syncUnlockBehavior};
};

}
