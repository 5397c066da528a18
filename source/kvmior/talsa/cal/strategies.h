// The four jobs of which a calibrator is put together, and the pairs of values that they gather for a fit.
#pragma once

#include "kvaqxfu/calibrationInterfaces.h"
#include "kvclbp/taskFacades.h"
#include "kvmiorlp/tProductDescriptor.h"

namespace nKVMRX100
{

using nKVCLB110::iCalibrationStorage;
using nKVCLB110::tCalibrationContext;
using nKVCLBP4MRX100::tPointData;

// What a point of a power module is about.
namespace powerChannelKind
{
inline constexpr int32_t voltage = 15100;
inline constexpr int32_t secondVoltage = 15101;
inline constexpr int32_t current = 15102;

constexpr bool isVoltage(int32_t kind)
{
    return kind == voltage || kind == secondVoltage;
}
}

// Adds the settings of a point's acquisition to its context.
class iCalContextCompilationStrategy
{
public:
    virtual ~iCalContextCompilationStrategy() = default;
    virtual void compile(tCalibrationContext&, tStatus2&) = 0;
};

// Runs the acquisition.
class iCalDataSupplier
{
public:
    virtual ~iCalDataSupplier() = default;
    virtual void supply(const tCalibrationContext&, tPointData&, tStatus2&) = 0;
};

// Reduces the samples to what a fit needs, and keeps that.
class iCalDataPostProcessor
{
public:
    virtual ~iCalDataPostProcessor() = default;
    virtual void process(const tCalibrationContext&, const tPointData&, tStatus2&) = 0;
};

// Computes constants, and writes them to a storage that is open for it.
class iCalConstantCommittalStrategy
{
public:
    virtual ~iCalConstantCommittalStrategy() = default;
    virtual void commit(uint32_t area, iCalibrationStorage&, tStatus2&) = 0;
};

// For a point that is a single number. Data without one is an internal fault.
void setSingleValue(tPointData&, double, tStatus2&);
double singleValueOf(const tPointData&, tStatus2&);

class tCalibrationData
{
public:
    // In the order of the points.
    struct tPairs
    {
        tVector<double> measured;
        tVector<double> reference;
    };

    // Also forgets all pairs.
    void setChannelCount(uint32_t channels, uint32_t pointsPerChannel, tStatus2&);

    // These append. A channel that it doesn't have is calibrationChannelOutOfRange.
    void setMeasuredValue(uint32_t channel, double, tStatus2&);
    void setReferenceValue(uint32_t channel, double, tStatus2&);
    void setPoint(uint32_t channel, double measured, double reference, tStatus2&);

    // Each channel has to have all of its points, or none.
    void verifyComplete(tStatus2&) const;
    // Null for a channel in which nothing was measured.
    const tPairs* pairsOf(uint32_t channel) const;

private:
    void _append(uint32_t channel, tVector<double> tPairs::*list, double, tStatus2&);

    tVector<tPairs> _channels;
    uint32_t _pointsPerChannel = 0;
};

}
