// The connectors and terminal blocks through which the inputs of a module are wired. For each, the table has how it is
// recognised, what its pins are called, and which of its sensors measure the cold junctions. Accessory experts read it,
// and so does the mapper that decides whether a channel needs such an expert.
#pragma once

#include "kvaqxfu/tCaseInsensitiveWString.h"
#include "kvmiorlp/tProductDescriptor.h"

namespace nKVMEX100
{

// What is printed beside a pin.
struct tPinLabel
{
    int32_t pin;
    const char16_t* label;
};

// The volts that a cold-junction sensor gives at the first temperature, at one degree more, and so on.
struct tSensorCurve
{
    double firstTemperature;
    std::span<const double> values;
};

// What an accessory knows about one channel of its module.
struct tAccessoryChannel
{
    const char16_t* name;
    // This class of iAttributeRangeInitializer gives the accessory's link of the channel its defaults.
    const char* rangeInitializer;
    // A sensor's channel tells the framework this class, which has the ranges of the sensor itself.
    const char16_t* sensorRangeInitializer = u"";
    const tSensorCurve* sensorCurve = nullptr;
};

struct tAccessory
{
    bool hasColdJunctionSensors() const { return !channels.empty(); }
    // Answers null for a pin that has no label.
    const char16_t* labelOf(int32_t pin) const;

    uint32_t productKey; // The product number, or 0 for a kind of connector that isn't sold by itself.
    const char16_t* name;
    // The ground pin of each channel, by the channel's index.
    std::span<const int32_t> commonPins{};
    // A connector that has a class takes only accessories of the same one. A connector without a class takes any.
    uint32_t variantClass = 0;
    std::span<const tPinLabel> pinLabels{};
    // The first entry also stands for any channel that isn't listed.
    std::span<const tAccessoryChannel> channels{};
};

// Finds an accessory by its product number, and without one by the name of the module's own connector. When neither
// fits, the answer is null, without an error.
const tAccessory* findAccessoryTableRow(uint32_t productKey, const nKVMRX100::tProductDescriptor* module,
                                        const nKVMRX100::tConnectorCaps*, tStatus2&);
// Finds the same accessory, and answers its entry for the channel. It is null when the accessory knows of no channels.
const tAccessoryChannel* findAccessoryChannelEntry(uint32_t productKey, tWideView channel,
                                                   const nKVMRX100::tProductDescriptor* module,
                                                   const nKVMRX100::tConnectorCaps*, tStatus2&);

// The number of a terminal's pin, as users read it. Without a terminal it is empty.
tCaseInsensitiveWString pinOf(const nKVMRX100::tConnectorTerminal*);

// Whether each channel of the module has an accessory of its own.
bool hasAccessoryPerChannel(const nKVMRX100::tProductDescriptor& module);
// Answers which connector of such a module a channel has. It is the number at the end of the name, read in base 2 as
// far as that goes, so "ai1" has connector 1. A name that is all digits has none.
std::optional<uint32_t> connectorOfChannel(tWideView name);

}
