// What the transfers of an analog-output task work on. The device expert of the chassis has one, and keeps it up to
// date.
#pragma once

#include "kvdiagu/tReport.h"
#include "kvmior/records/tSettingsManager.h"
#include "kvmior/records/timingRecords.h"
#include "kvmiox/talsa/ao/tKMODChassisAOChannelExpert.h"
#include "kvmiox/talsa/chassisChannels.h"

namespace nKVMEX100
{

struct tOutputSubsystem
{
    // All channels agree with it on how they are transferred.
    tKMODChassisAOChannelExpert& firstChannel() const { return asAOChannel(channels.front()); }
    uint32_t channelCount() const { return static_cast<uint32_t>(channels.size()); }
    template <class T> T timingValue(uint32_t id, tStatus2& status) const
    {
        return valueOfAttribute<T>(*timing, id, status);
    }
    // Only a controller has one.
    uint32_t controllerTransferValue(tStatus2&) const;

    // Gives each channel that many bytes of a scan, and lists the channels in the controller's record. The samples of
    // another segment begin at a multiple of the alignment.
    void layOutScan(uint32_t streamID, uint32_t sampleBytes, uint32_t alignment, tStatus2&);
    void setTransferCondition(int32_t, tStatus2&);
    // For a transfer that never waits for room in a buffer.
    void refuseWaitModeIfSet(tStatus2&) const;

    const tExpertContext& context;
    const tChassisChannels& channels;
    nKVEXL200::iTimingExpert* timing = nullptr;
    tSettingsManager<nKVMRX100::tOutputTimingControllerSettings>* controller = nullptr;

    // The device's attributes. Sizes are samples of each channel.
    tU64Attribute bufferSize{attributes::outputBufferSize};
    tU64Attribute onboardBufferSize{attributes::outputOnboardBufferSize};
    tEnumAttribute regenerationMode{attributes::regenerationMode};
    tEnumAttribute waitMode{attributes::outputWaitMode};
    tDoubleAttribute waitTime{attributes::outputWaitTime};

    uint32_t widestSampleBytes = 0;
    uint16_t deltaSigmaSlots = 0;
    // By the user, on some channel.
    bool mechanismIsSet = false;
    bool usbRequestSizeIsSet = false;
    bool usbRequestCountIsSet = false;
};

}
