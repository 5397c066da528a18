// The Q158 takes its signals through an exchangeable accessory, whose product number is the module's mode (0 without
// one). The accessory decides how a channel is wired and what it may measure.
#pragma once

#include "kvaqxfu/tCaseInsensitiveWString.h"
#include "kvdiagu/tStatus2.h"
#include "kvmiorlp/tKFPXScaledQuantity.h"

#include <optional>

namespace nKVMRX100::tKFPXQ158Enums
{

struct tTerminalLabels
{
    tWideView positiveInput{};
    tWideView negativeInput{};
    tWideView positiveExcitation{};
    tWideView negativeExcitation{};
    tWideView fifth{};
};

namespace shuntCode
{
inline constexpr uint32_t internal = 1;
inline constexpr uint32_t external = 2;
}

struct tChannelConfiguration
{
    int32_t usageType = 0;
    uint32_t bridgeCode = 0;
    double bridgeResistance = 0;
    double excitation = 0;
    uint32_t shuntCode = 0;
};

// Empty where the channel's value will do.
struct tRequiredValues
{
    std::optional<double> bridgeResistance{};
    std::optional<double> excitation{};
};

tWideView getModeName(uint32_t mode, tStatus2&);

// -1 for an unknown mode, without an error. The range may be null.
int32_t getRangeIndex(uint32_t mode, const tKFPXScaledRange*, tStatus2&);

// Without an excitation its two labels are left as they are.
void getTerminalLabels(uint32_t mode, const tKFPXScaledRange*, double excitation, tTerminalLabels&, tStatus2&);

void checkMeasurementType(tWideView channelName, uint32_t mode, int32_t usageType, tStatus2&);

// Reports a wrong bridge or shunt. For a wrong resistance or excitation it only answers the right one: reporting those
// is up to the caller.
tRequiredValues checkChannelConfiguration(tWideView channelName, uint32_t mode, const tChannelConfiguration&,
                                          tStatus2&);

}
