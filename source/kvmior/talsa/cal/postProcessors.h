// The post-processors of a point's samples. Each reduces them to one pair for each channel, and adds that to its
// calibration data.
#pragma once

#include "kvmior/talsa/cal/dataSuppliers.h"

namespace nKVMRX100
{

// Pairs the mean reading with the reference, which is 0 where the point has none.
class tAIAveragingPostProcessor final : public iCalDataPostProcessor
{
public:
    tAIAveragingPostProcessor(const tProductDescriptor& product, const tAIDataSupplier& supplier,
                              tCalibrationData& data)
        : _product(product), _supplier(supplier), _data(data)
    {}
    void process(const tCalibrationContext&, const tPointData&, tStatus2&) override;

private:
    const tProductDescriptor& _product;
    const tAIDataSupplier& _supplier;
    tCalibrationData& _data;
};

// Finds the amplitude, the RMS value and the offset of a sinusoid on the inputs, as far as they are wanted.
class tAISinusoidPostProcessor final : public iCalDataPostProcessor
{
public:
    // Where each result goes. A null pointer leaves its result out.
    struct tStores
    {
        tCalibrationData* amplitude = nullptr; // It gets no reference.
        tCalibrationData* rms = nullptr;
        tCalibrationData* offset = nullptr; // Its reference is 0.
    };

    tAISinusoidPostProcessor(const tProductDescriptor& product, const tAIDataSupplier& supplier, const tStores& stores)
        : _product(product), _supplier(supplier), _stores(stores)
    {}
    void process(const tCalibrationContext&, const tPointData&, tStatus2&) override;

private:
    const tProductDescriptor& _product;
    const tAIDataSupplier& _supplier;
    const tStores _stores;
};

// Pairs what the reference meter read with the code of the output step before, and with the module's own reading. A
// supply has one channel, so all goes under channel 0.
class tAIPwrPostProcessor final : public iCalDataPostProcessor
{
public:
    tAIPwrPostProcessor(const tPowerCaps& caps, tCalibrationData& setpoints, tCalibrationData& readings)
        : _caps(caps), _setpoints(setpoints), _readings(readings)
    {}
    void process(const tCalibrationContext&, const tPointData&, tStatus2&) override;

private:
    const tPowerCaps& _caps;
    tCalibrationData& _setpoints;
    tCalibrationData& _readings;
    double _code = 0; // This is the code of the last output step.
};

// Pairs what the reference meter read with the code of the output step before.
class tAOPostProcessor final : public iCalDataPostProcessor
{
public:
    tAOPostProcessor(const tProductDescriptor& product, tCalibrationData& data) : _product(product), _data(data) {}
    void process(const tCalibrationContext&, const tPointData&, tStatus2&) override;

private:
    const tProductDescriptor& _product;
    tCalibrationData& _data;
    double _code = 0; // This is the code of the last output step.
};

}
