// PLACEHOLDERS (see drafts.h): channels and timing of analog-output modules.
#pragma once

#include "kvmiorlp/catalogue/placeholderModules.h"

namespace nKVMRX100::catalogue::placeholder
{

inline constexpr tModuleAOCaps analogOutput{.format = 1,
                                            .unipolarAllowed = false,
                                            .externalReference = nullptr,
                                            .externalOffset = nullptr,
                                            .coercedLimitMode = 0,
                                            .rateClasses = nullptr,
                                            .slowestTicks = noLimit,
                                            .onboardOnly = true,
                                            .runtimeQueries = false,
                                            .startupDelay = 10,
                                            .actionBit = {1, 0},
                                            .timingExpert = "nKVMEX100::tKMODCartridgeAO_MIOTimingExpert",
                                            .dacSupervisor = "nKVMRX100::tKMODCartridgeDACSupervisor",
                                            .timingControllerSupervisor =
                                                "nKVMRX100::tKMODCartridgeAOTimingControllerSupervisor",
                                            .scanListSupervisor = "nKVMRX100::tKMODCartridgeAOScanlistSupervisor"};

template <const tChannelCaps& type> constexpr tChannelList fourOutputs = moduleChannels<run(u"ao0-ao3", type)>;
template <const tChannelCaps& type> constexpr tChannelList twoOutputs = moduleChannels<run(u"ao0-ao1", type)>;

constexpr void makeCurrentOutput(tModuleAOCaps& ao)
{
    ao.offsetLimits = ao.outputLimits;
    ao.unipolarAllowed = true;
}

inline constexpr tSoundAndVibrationCaps soundAndVibration{.factor = 256,
                                                          .sampleDelay = 34,
                                                          .timebaseDelay = 0,
                                                          .widthPeriods = 0.5,
                                                          .widthSeconds = 0,
                                                          .divisors = 32,
                                                          .minimumRate = 1600};

}
