// Which input of its module a channel is, how that is connected and what it measures.
#pragma once

#include "kvmiorlp/tChannelCaps.h"
#include "kvmiox/tMIOAttributeMap.h"
#include "kvmiox/terminalNames.h"
#include "numbers/attributes.h"

namespace nKVEXL200
{
struct tPhysicalChannelConfiguration;
}

namespace nKVMEX100
{

struct tExpertContext;

// What the front end switches to for a channel.
struct tScanlistCodes
{
    int32_t physicalChannel = -1;
    int32_t terminalCode = -1;    // the negative input
    uint32_t compressedIndex = 0; // counts the differential inputs without their gaps
};

// What a channel's excitation and range are chosen for.
struct tMeasurement
{
    const nKVMRX100::tChannelCaps* caps = nullptr;
    uint32_t kind = measurementClass::other;
    uint32_t typeIndex = listEnd::measurementTypes; // a usagePosition
    uint32_t accessory = 0;                         // a product number

    bool accessoryHasShunt() const;
};

class tAITerminalSubExpert
{
public:
    // Fails for a name that the module doesn't have; everything else needs it to have succeeded.
    void initialize(const tExpertContext&, tMIOAttributeMap&, const nKVEXL200::tPhysicalChannelConfiguration&,
                    tStatus2&);

    // As in "ai0".
    const tCaseInsensitiveWString& getChannelName() const { return _channelName; }
    const nKVMRX100::tChannelCaps& getChannelCaps() const { return *_caps; }
    bool measuresGround() const { return _measuresGround; }
    bool measuresColdJunction() const { return _measuresColdJunction; }
    // One that ends at no terminal.
    bool isInternal() const { return _isInternal; }

    uint32_t getMeasurementClass(tStatus2&) const;
    uint32_t getMeasurementTypeIndex(tStatus2&) const;
    tScanlistCodes getScanlistChannelCodes(tStatus2&);

    void coerceTerminalConfiguration(tStatus2&);
    // A module has one input source for all of its channels: the first names it.
    void getOrVerifyInputSource(bool isFirst, tCaseInsensitiveWString& common, tStatus2&) const;

    tEnumAttribute terminalConfiguration{attributes::aiTerminalConfiguration};
    tTextAttribute inputSource{attributes::aiInputSource};
    tTextAttribute physicalChannelName{attributes::physicalChannelName};
    tEnumAttribute usageType{attributes::aiUsageType};

private:
    int32_t negativeTerminal(tStatus2&);
    void applyInputSource(tScanlistCodes&, tStatus2&);

    const tExpertContext* _context = nullptr;
    tMIOAttributeMap* _map = nullptr;
    const nKVMRX100::tChannelCaps* _caps = nullptr;
    tCaseInsensitiveWString _channelName;
    bool _measuresGround = false;
    bool _measuresColdJunction = false;
    bool _isInternal = false;
};

}
