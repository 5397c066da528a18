// The chassis's link of an analog or counter channel: how its samples are transferred, on which all channels of a task
// have to agree. The module's link hangs below it, and tells it slot and format.
#pragma once

#include "kvmiox/tChannelExpert.h"
#include "kvmiox/tMIOAttributeMap.h"
#include "numbers/attributes.h"

namespace nKVMEX100
{

struct tExpertContext;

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
    // Its own, or else the parent's. Those of requests are its own only on USB.
    iAttribute* queryChannelAttributePtr(uint32_t id, tStatus2&) override;
    void exportChannelAttributes(iObjectWriter&, tStatus2&) override;

    // From 1, once the module has analysed its channels.
    uint32_t getSlotNumber() const { return _slotNumber.currentValue; }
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

    // Before and after the installer.
    void _setUp(const tExpertContext&, tAttributeHash, const tCaseInsensitiveWString& name, iChannelExpert* parent,
                tStatus2&);
    void _heedRemoteChassis(tStatus2&);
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
