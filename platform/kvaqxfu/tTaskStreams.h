// The way of a task's data: between the raw scans of its streams and one value for each of its channels.
#pragma once

#include "kvaqxfu/iExpression.h"
#include "kvaqxfu/streams.h"
#include "kvaqxfu/tTaskChannels.h"

namespace nKVEXL200
{

class tTaskRecords;

// What a read or write has for each sample.
enum class tSampleForm
{
    // The values in the units that the user has chosen.
    values,
    // What an analog input measures, calibrated and in the unit of its range: before excitation or completion count.
    measured,
    // The converter's own numbers, without any scaling.
    codes,
    // The currents of power channels, whose other values are voltages.
    currents,
    // The converter's own numbers for the currents of power channels.
    currentCodes
};

// The part of a task that reads and writes. It asks each channel for its expression, and keeps the scaler that this
// makes.
class tTaskStreams final : private nKVSCL100::iScalerContext
{
public:
    using tChannels = std::span<tTaskChannels::tChannel* const>;

    // Learns which streams the task has. To be called after each compile.
    void findTerminals(const tExpertTree&, tStatus2&);
    // Forgets the scans of an earlier run. To be called before each start.
    void startOver();
    // Chooses the form of the samples, and answers the one before.
    tSampleForm exchangeForm(tSampleForm);

    // Reads whole scans, and answers how many.
    size_t read(tTaskRecords&, tChannels, std::span<double> values, double timeoutSeconds, tStatus2&);
    // Writes whole scans, and answers how many.
    size_t write(tTaskRecords&, tChannels, std::span<const double> values, double timeoutSeconds, tStatus2&);

private:
    // One stream of the task. The scans of all streams at one tick are put side by side, which makes the joined scan.
    struct tStream
    {
        uint32_t id;
        // The bytes of one scan.
        size_t width;
        // The place of the stream's scan in the joined scan.
        size_t offset;
        // Whether samples come from the stream. A digital output task has both kinds, for it can read its lines back.
        bool isInput;
        bool isOutput;
        // Whether the stream holds many scans, and may lose some.
        bool isBuffered;
        // How many scans of this run were read or lost.
        uint64_t nextScan = 0;
        // The scan with which the present read begins.
        uint64_t firstScan = 0;
    };

    // Has the next read or write make new scalers, which remember no earlier scan.
    void forgetScalers();
    // The furthest scan before which a stream has lost some, among those to which the source has come. Else 0.
    uint64_t furthestLost(nKVSCL100::iBufferedInputStream& source) const;
    // Has all streams go on with the same scan if they can, and reports scans that were lost.
    void beginRead(tTaskRecords&, tStatus2&);
    size_t locate(uint32_t streamID, size_t offset, size_t bytes, tStatus2&) const override;
    // Makes _raw and _joined large enough. Answers the number of scans.
    uint32_t makeRoomForScans(size_t values, size_t channels, tStatus2&);
    // Asks each channel for its expression, and makes scalers of those that are new.
    template <class Provider, class Scaler, class Getter>
    void refreshScalers(tVector<std::unique_ptr<Scaler>>&, tChannels, Getter getExpression, tStatus2&);

    tVector<tStream> _streams;
    // The bytes of a joined scan.
    size_t _joinedWidth = 0;
    // Whether the user has said for each chassis what becomes of unread scans.
    bool _isLossIntended = false;
    // Whether the last read was refused because of lost scans.
    bool _isLossTold = false;
    tSampleForm _form = tSampleForm::values;
    // All scans of one stream, after all scans of another.
    tVector<uint8_t> _raw;
    // One joined scan.
    tVector<uint8_t> _joined;
    tVector<std::unique_ptr<nKVSCL100::iInputScaler>> _inputScalers;
    tVector<std::unique_ptr<nKVSCL100::iOutputScaler>> _outputScalers;
};

}
