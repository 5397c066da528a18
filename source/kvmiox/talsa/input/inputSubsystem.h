// What analog and counter input share: the subsystem that ties a timing engine of the chassis to a data transfer.
#pragma once

#include "kvkiwano/f64k.h"
#include "kvmior/records/inputSubsystemRecords.h"
#include "kvmior/records/tSettingsManager.h"

namespace nKVMEX100
{

class iKMODChassisInputDeviceExpert;
class iKMODChassisInputTimingExpert;
struct tExpertContext;

// The engines from which the driver may choose.
uint32_t inputEngineMask(const tExpertContext&);
// Claims the timing engine, which the driver numbers in its own way. One that the chassis lacks stands for any.
void claimInputEngine(nKVMRX100::tTalsaAISubsystemData&, const tExpertContext&, std::string_view subsystemName,
                      uint32_t engine, uint32_t engineCount, tStatus2&);

// On a controller, routes reach the signals of a subsystem only through this record. Elsewhere it does nothing.
class tInputRoutableResource
{
public:
    void initialize(const tExpertContext&, uint32_t subsystemID, tStatus2&);
    void commit(tStatus2&);

private:
    tSettingsManager<nKVMRX100::tInputRoutableResourceSettings> _resource;
};

// What the device expert has worked out for the transfer that it picks.
struct tInputTransferParameters
{
    uint32_t scanBytes = 0;
    uint32_t widestSampleBytes = 0;
    std::array<uint32_t, 2> bytesBySegment{};
    f64k rate;
    uint64_t samplesPerChannel = 0;
    uint64_t pretriggerSamples = 0;
    uint32_t referenceTriggerWord = 0;
    bool isRetriggerable = false; // the stream is then endless, and an overflow is the cartridge timer's
    uint32_t exportedSignalLine = specialValue::none;
    std::optional<nKVRTL100::tControlOperation> timestampQuery;

    // The transfer may change these, and the channels then tell what became of them.
    int32_t condition = 0;
    uint32_t usbRequestSize = 0;
    uint32_t usbRequestCount = 0;
    uint32_t requestResult = 0;

    // The transfer's answer: the primitive in whose scans the channels find their samples.
    uint32_t dataID = noRuntimePrimitiveID;
};

// What a transfer works with. All of it belongs to the device expert.
struct tInputSubsystem
{
    // For the `subsystem` of an analog or of a counter record.
    template <class Record>
    static tInputSubsystem of(const tExpertContext& context, iKMODChassisInputDeviceExpert& device,
                              iKMODChassisInputTimingExpert& timing, tSettingsManager<Record>& manager,
                              tInputTransferParameters& parameters)
    {
        auto& words = manager.settings.subsystem;
        return {context,
                device,
                timing,
                parameters,
                manager,
                manager.settings.data,
                words.control,
                words.usbPretriggerRequests,
                words.ownSegmentStream,
                words.otherSegmentStream,
                words.endpoint};
    }

    enum class tStreamUse
    {
        polled,
        dma,
        singlePoint
    };

    // Tells the record of the stream of each segment that has channels.
    void describeStreams(tStreamUse, tStatus2&);
    // For the clocked transfers, which move whole words: pads the scan and tells the record its widths.
    void padScanToWords(tStatus2&);

    const tExpertContext& context;
    iKMODChassisInputDeviceExpert& device;
    iKMODChassisInputTimingExpert& timing;
    tInputTransferParameters& parameters;

    const tSettingsRegistration& record;
    nKVMRX100::tTalsaAISubsystemData& data;
    nKVMRX100::tScanFormat& control;
    uint32_t& usbPretriggerRequests;
    nKVMRX100::tSegmentStream& ownSegmentStream;
    nKVMRX100::tSegmentStream& otherSegmentStream;
    nKVMRX100::tEndpointUse& endpoint;
};

}
