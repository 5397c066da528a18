// A chassis's share of a digital channel whose lines are those of a module. The module's share hangs below it.
#pragma once

#include "kvmiox/cdio/tCDIOChannelExpert.h"

namespace nKVMEX100
{

class tKMODChassisDIOChannelExpert : public tCDIOChannelExpert
{
public:
    static inline tClassKey<tKMODChassisDIOChannelExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tCDIOChannelExpert>(this, key); }

    void initialize(const nKVDGX100::tDigDeviceParts&, const tCaseInsensitiveWString& name, tLineNames,
                    tStatus2&) override;

    using tCDIOChannelExpert::getAttributePtr;
    using tCDIOChannelExpert::queryChannelAttributePtr;
    iAttribute* getAttributePtr(uint32_t id, tStatus2&) override;
    iAttribute* queryChannelAttributePtr(uint32_t id, tStatus2&) override;

    // Leaves the line period alone, which is the module's business.
    void beginAttributeTransaction(uint32_t id, tStatus2&) override;
    // Leaves the line period alone, which is the module's business.
    void endAttributeTransaction(uint32_t id, tStatus2&) override;

    // The primitive of the module's SPI, which the module's channel tells.
    tU32Attribute spiID{attributes::dioSPISettingsID};
    // The physical slot, which the module's channel tells.
    tU32Attribute slotIndex{attributes::slotNumber};
    tEnumAttribute syncUnlockBehavior{attributes::syncUnlockBehavior};

private:
    auto ownAttributes() { return listOf(&spiID, &slotIndex, &syncUnlockBehavior); }
};

// A channel whose lines can be moved to the chassis's own ports, which carry clocked outputs.
class tVardoChassisDIOChannelExpert final : public tKMODChassisDIOChannelExpert
{
public:
    static inline tClassKey<tVardoChassisDIOChannelExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tKMODChassisDIOChannelExpert>(this, key); }

    // Moves a line. When the old node is this channel's, the new one takes its name and place, and the old one is
    // destroyed. Answers whether that happened: then no further channel has to be asked.
    bool replaceLineNode(const nKVDGX100::tLineNode& oldNode, nKVDGX100::tLineNode& newNode, tStatus2&);

private:
    std::unique_ptr<nKVDGX100::tTristateCommittal> _createTristateCommittal(nKVDGX100::tLineNode&, tStatus2&) override;
};

}
