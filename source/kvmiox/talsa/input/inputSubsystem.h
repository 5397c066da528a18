// The input subsystem of a chassis ties a timing engine, the modules of a task and the transfer of their scans
// together. Analog and counter input set up its record with the parts of this file.
#pragma once

#include "kvkiwano/f64k.h"
#include "kvmior/records/inputSubsystemRecords.h"
#include "kvmior/records/tSettingsManager.h"

namespace nKVMEX100
{

class iKMODChassisInputDeviceExpert;
class iKMODChassisInputTimingExpert;
struct tExpertContext;

// Has a bit for each engine that the driver may give to the task, by the driver's own numbers.
uint32_t inputEngineMask(const tExpertContext&);
// Claims the engine that the user has asked for, under the number that the driver gives it. When the chassis has no
// such engine, the driver may choose any.
void claimInputEngine(nKVMRX100::tTalsaAISubsystemData&, const tExpertContext&, std::string_view subsystemName,
                      uint32_t engine, uint32_t engineCount, tStatus2&);

// On a controller, routes reach the signals of a subsystem only through this record. Other chassis need none, and there
// this class does nothing.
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
    std::array<uint32_t, 2> bytesBySegment{}; // how many bytes of a scan each backplane segment sends
    f64k rate;
    uint64_t samplesPerChannel = 0;
    uint64_t pretriggerSamples = 0;
    uint32_t referenceTriggerWord = 0; // one of values::referenceTriggerWord
    // A start trigger that fires for each of several records makes the stream endless, and lost samples are then
    // reported as an overflow of the cartridge timer.
    bool isRetriggerable = false;
    uint32_t exportedSignalLine = specialValue::none;
    // The command that asks for the time of the first sample. There is none unless the task stamps its sample clock.
    std::optional<nKVRTL100::tControlOperation> timestampQuery;

    // The channels wish for a condition and for requests of a size and number. The transfer may change these, and the
    // channels then tell the user what became of them.
    int32_t condition = 0;
    uint32_t usbRequestSize = 0;
    uint32_t usbRequestCount = 0;
    uint32_t requestResult = 0; // only the transfer sets it

    // The transfer answers with the primitive in whose scans the channels find their samples.
    uint32_t dataID = noRuntimePrimitiveID;
};

// What a transfer works with. All of it belongs to the device expert.
struct tInputSubsystem
{
    // Takes the words that transfers fill from the record of an analog or of a counter subsystem, which differ only in
    // the rest.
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
    // Rounds the scan up to whole words, since the clocked transfers move nothing smaller, and tells the record its
    // widths.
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
