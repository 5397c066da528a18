// A calibration is a list of points. For each, the caller applies a known signal and the module measures it, or the
// module puts something out and the caller measures that. A calibrator is put together from the four jobs below, which
// follow each other: compile, supply, process for each point, and in the end commit. Between them stand the pairs of
// values from which constants are fitted.
//
// A point comes as a context, which is a list of settings by attribute. A constant that is stored has its address as a
// context too.
#pragma once

#include "kvaqxfu/calibrationInterfaces.h"
#include "kvclbp/taskFacades.h"
#include "kvmiorlp/tProductDescriptor.h"

namespace nKVMRX100
{

using nKVCLB110::iCalibrationStorage;
using nKVCLB110::tCalibrationContext;
using nKVCLBP4MRX100::tPointData;

// What a point of a module with a power supply is about.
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

// Runs the acquisition of a point.
class iCalDataSupplier
{
public:
    virtual ~iCalDataSupplier() = default;
    virtual void supply(const tCalibrationContext&, tPointData&, tStatus2&) = 0;
};

// Reduces the samples of a point to what a fit needs, and keeps that.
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

// Some points are a single number. Data without one is an internal fault.
void setSingleValue(tPointData&, double, tStatus2&);
double singleValueOf(const tPointData&, tStatus2&);

// The pairs of a calibration, by channel: what the module measured, and what the signal really was.
class tCalibrationData
{
public:
    // Both lists are in the order of the points.
    struct tPairs
    {
        tVector<double> measured;
        tVector<double> reference;
    };

    // This also forgets all pairs.
    void setChannelCount(uint32_t channels, uint32_t pointsPerChannel, tStatus2&);

    // This and the two below append to a channel's lists. A channel that isn't there is calibrationChannelOutOfRange.
    void setMeasuredValue(uint32_t channel, double, tStatus2&);
    void setReferenceValue(uint32_t channel, double, tStatus2&);
    void setPoint(uint32_t channel, double measured, double reference, tStatus2&);

    // Reports a channel that has some of its points, but not all.
    void verifyComplete(tStatus2&) const;
    // Null for a channel in which nothing was measured.
    const tPairs* pairsOf(uint32_t channel) const;

private:
    void _append(uint32_t channel, tVector<double> tPairs::*list, double, tStatus2&);

    tVector<tPairs> _channels;
    uint32_t _pointsPerChannel = 0;
};

}
