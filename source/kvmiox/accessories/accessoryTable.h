// The connectors and terminal blocks through which the inputs of a module are wired: how each is recognised, what its
// pins are called, and which of its sensors measure the cold junctions.
#pragma once

#include "kvaqxfu/tCaseInsensitiveWString.h"
#include "kvmiorlp/tProductDescriptor.h"

namespace nKVMEX100
{

struct tPinLabel
{
    int32_t pin;
    const char16_t* label;
};

// The voltage of a cold-junction sensor, from the first temperature on in steps of one degree.
struct tSensorCurve
{
    double firstTemperature;
    std::span<const double> values;
};

struct tAccessoryChannel
{
    const char16_t* name;
    // Registered classes of iAttributeRangeInitializer.
    const char* rangeInitializer;
    const char16_t* sensorRangeInitializer = u"";
    const tSensorCurve* sensorCurve = nullptr;
};

struct tAccessory
{
    bool hasColdJunctionSensors() const { return !channels.empty(); }
    // Null for a pin without one.
    const char16_t* labelOf(int32_t pin) const;

    uint32_t productKey; // 0: a kind of connector that is no product
    const char16_t* name;
    std::span<const int32_t> commonPins{}; // by the index of the channel
    uint32_t variantClass = 0;             // not 0: fits only connectors of this class, or of none
    std::span<const tPinLabel> pinLabels{};
    std::span<const tAccessoryChannel> channels{}; // the first also stands for any that isn't listed
};

// By the product number, else by the name of the module's own connector. Null, without an error, for neither.
const tAccessory* findAccessoryTableRow(uint32_t productKey, const nKVMRX100::tProductDescriptor* module,
                                        const nKVMRX100::tConnectorCaps*, tStatus2&);
const tAccessoryChannel* findAccessoryChannelEntry(uint32_t productKey, tWideView channel,
                                                   const nKVMRX100::tProductDescriptor* module,
                                                   const nKVMRX100::tConnectorCaps*, tStatus2&);

bool hasAccessoryPerChannel(const nKVMRX100::tProductDescriptor& module);
// The digits at the end, read in base 2 as far as they go. Nothing for a name that is all digits.
std::optional<uint32_t> connectorOfChannel(tWideView name);

}
