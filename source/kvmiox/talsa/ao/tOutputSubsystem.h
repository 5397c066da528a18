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
    // The first channel speaks for all: they agree on how they are transferred.
    tKMODChassisAOChannelExpert& firstChannel() const { return asAOChannel(channels.front()); }
    uint32_t channelCount() const { return static_cast<uint32_t>(channels.size()); }
    template <class T> T timingValue(uint32_t id, tStatus2& status) const
    {
        return valueOfAttribute<T>(*timing, id, status);
    }
    // Answers a word for the transfer's record that only controllers have, and specialValue::none for any other
    // chassis.
    uint32_t controllerTransferValue(tStatus2&) const;

    // Gives each channel that many bytes of a scan, and lists the channels in the controller's record. The samples of
    // another segment begin at a multiple of the alignment.
    void layOutScan(uint32_t streamID, uint32_t sampleBytes, uint32_t alignment, tStatus2&);
    // Tells all channels when the chassis asks for more samples.
    void setTransferCondition(int32_t, tStatus2&);
    // For a transfer that never waits for room in a buffer.
    void refuseWaitModeIfSet(tStatus2&) const;

    const tExpertContext& context;
    const tChassisChannels& channels;
    nKVEXL200::iTimingExpert* timing = nullptr;
    tSettingsManager<nKVMRX100::tOutputTimingControllerSettings>* controller = nullptr;

    // These are attributes of the device. Sizes count the samples of each channel.
    tU64Attribute bufferSize{attributes::outputBufferSize};
    tU64Attribute onboardBufferSize{attributes::outputOnboardBufferSize};
    tEnumAttribute regenerationMode{attributes::regenerationMode};
    tEnumAttribute waitMode{attributes::outputWaitMode};
    tDoubleAttribute waitTime{attributes::outputWaitTime};

    uint32_t widestSampleBytes = 0;
    // The slots with delta-sigma modules, as a mask.
    uint16_t deltaSigmaSlots = 0;
    // Whether the user has set the transfer mechanism on some channel.
    bool mechanismIsSet = false;
    // Whether the user has set the size of USB requests on some channel.
    bool usbRequestSizeIsSet = false;
    // Whether the user has set the number of USB requests on some channel.
    bool usbRequestCountIsSet = false;
};

}
