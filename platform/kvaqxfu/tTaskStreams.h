// The way of a task's data: between the raw scans of its streams and one value for each of its channels.
#pragma once

#include "kvaqxfu/iExpression.h"
#include "kvaqxfu/tTaskChannels.h"

namespace nKVEXL200
{

class tTaskRecords;

enum class tSampleForm
{
    values,
    // What an analog input measures, calibrated and in the unit of its range: before excitation or completion count.
    measured,
    // The converter's own numbers, without any scaling.
    codes,
    // Of power channels, whose other values and codes are those of the voltage.
    currents,
    currentCodes
};

class tTaskStreams final : private nKVSCL100::iScalerContext
{
public:
    using tChannels = std::span<tTaskChannels::tChannel* const>;

    // After each compile.
    void findTerminals(const tExpertTree&, tStatus2&);
    // The next read or write makes new ones, which remember no earlier scan.
    void forgetScalers();
    tSampleForm exchangeForm(tSampleForm);

    size_t read(tTaskRecords&, tChannels, std::span<double> values, double timeoutSeconds, tStatus2&);
    size_t write(tTaskRecords&, tChannels, std::span<const double> values, double timeoutSeconds, tStatus2&);

private:
    struct tStream
    {
        uint32_t id;
        size_t width;
        // In the joined scan.
        size_t offset;
        // A digital output task has both kinds, for it can read its lines back.
        bool isInput;
        bool isOutput;
    };

    size_t locate(uint32_t streamID, size_t offset, size_t bytes, tStatus2&) const override;
    uint32_t makeRoomForScans(size_t values, size_t channels, tStatus2&);
    template <class Provider, class Scaler, class Getter>
    void refreshScalers(tVector<std::unique_ptr<Scaler>>&, tChannels, Getter getExpression, tStatus2&);

    tVector<tStream> _streams;
    size_t _joinedWidth = 0;
    tSampleForm _form = tSampleForm::values;
    // The scans of one stream after those of another, and one scan of all of them.
    tVector<uint8_t> _raw;
    tVector<uint8_t> _joined;
    tVector<std::unique_ptr<nKVSCL100::iInputScaler>> _inputScalers;
    tVector<std::unique_ptr<nKVSCL100::iOutputScaler>> _outputScalers;
};

}
