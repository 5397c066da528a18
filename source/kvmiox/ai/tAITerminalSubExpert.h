// Which input of its module a channel is, how that is connected and what it measures. The other parts of the channel
// ask this one.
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

// The codes by which the module's multiplexer is switched to a channel.
struct tScanlistCodes
{
    int32_t physicalChannel = -1; // The terminal of the positive input.
    int32_t terminalCode = -1;    // The terminal of the negative input.
    uint32_t compressedIndex = 0; // Counts the inputs that can be differential, without the gaps between them.
};

// What a channel measures, and on which kind of input. Excitation and range are chosen for this.
struct tMeasurement
{
    const nKVMRX100::tChannelCaps* caps = nullptr;
    uint32_t kind = measurementClass::other;
    uint32_t typeIndex = listEnd::measurementTypes; // The usage type, as a usagePosition.
    uint32_t accessory = 0;                         // The product number of what is plugged onto the module, or 0.

    bool accessoryHasShunt() const;
};

class tAITerminalSubExpert
{
public:
    // Finds the channel in the catalogue, and reports a name that the module doesn't have. Nothing else may be called
    // after such an error.
    void initialize(const tExpertContext&, tMIOAttributeMap&, const nKVEXL200::tPhysicalChannelConfiguration&,
                    tStatus2&);

    // The name on the module, such as "ai0".
    const tCaseInsensitiveWString& getChannelName() const { return _channelName; }
    const nKVMRX100::tChannelCaps& getChannelCaps() const { return *_caps; }
    bool measuresGround() const { return _measuresGround; }
    bool measuresColdJunction() const { return _measuresColdJunction; }
    // Whether the channel ends at no terminal of the user, like the module's own ground or its temperature sensor.
    bool isInternal() const { return _isInternal; }

    uint32_t getMeasurementClass(tStatus2&) const;
    uint32_t getMeasurementTypeIndex(tStatus2&) const;
    tScanlistCodes getScanlistChannelCodes(tStatus2&);

    // Replaces a differential configuration on the modules that have another one in its place.
    void coerceTerminalConfiguration(tStatus2&);
    // A module has one input source for all of its channels. The first channel names it in `common`, and one of the
    // others that differs is refused.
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
