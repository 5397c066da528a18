// How a fitted gain or offset becomes the number that a module stores, and whether that lies within the product's
// limits. The context says which of the two a constant is, and may name its range.
#pragma once

#include "kvmior/talsa/cal/strategies.h"
#include "kvmiorlp/tCalRanges.h"

namespace nKVMRX100
{

// Checks a constant before it is stored, as far as inputs and outputs share that.
class tBaseCalConstantValidationStrategy
{
public:
    virtual ~tBaseCalConstantValidationStrategy() = default;

    // Null exactly when the status ends with an error.
    virtual const nKVMRXLP100::tCalLimits* getLimits(const tCalibrationContext&, tStatus2&) const = 0;
    void validateConstant(const tCalibrationContext&, const nKVVLU100::iValue&, tStatus2&) const;
    void storeNominalConstant(const tCalibrationContext&, nKVVLU100::iValue& target, tStatus2&) const;
    // Turns the value into the units of the constant, cut toward zero: an unsigned word for a gain, a signed one for an
    // offset. What doesn't fit, or lies outside its limits, is calibrationConstantOutOfRange.
    nKVVLU100::iValue toCheckedConstant(const tCalibrationContext&, double, tStatus2&) const;

    // The storage types are 1 for a float, 2 to 4 for signed and 5 to 7 for unsigned integers.
    static void storeConstantAsType(double, nKVVLU100::iValue& target, uint32_t storageType, tStatus2&);
    static double valueAsDouble(const nKVVLU100::iValue&, uint32_t storageType, tStatus2&);

protected:
    // How the module stores a kind of constant.
    struct tFormat
    {
        int32_t exponent = 0; // The unit of the constant is ten to this power.
        uint32_t storageType = 0;
    };

    const nKVMRXLP100::tCalRanges* _ranges = nullptr;
    tFormat _gain;
    tFormat _offset;
};

// Checks the constants of an input. Each range has limits of its own.
class tAICalConstantValidationStrategy final : public tBaseCalConstantValidationStrategy
{
public:
    // Takes the units of the module's first range.
    void initialize(const tProductDescriptor&, tStatus2&);
    // Takes the units of the given range.
    void initialize(const tProductDescriptor&, const tKFPXScaledRange&, tStatus2&);
    const nKVMRXLP100::tCalLimits* getLimits(const tCalibrationContext&, tStatus2&) const override;
};

// Checks the constants of an output.
class tAOCalConstantValidationStrategy final : public tBaseCalConstantValidationStrategy
{
public:
    void initialize(const tProductDescriptor&, tStatus2&);
    const nKVMRXLP100::tCalLimits* getLimits(const tCalibrationContext&, tStatus2&) const override;
};

// Cuts toward zero. What doesn't fit, or is no number, is calibrationConstantOutOfRange.
template <class Integer> Integer toConstant(double value, tStatus2& status)
{
    using tRange = std::numeric_limits<Integer>;
    if (!(value > tRange::min() - 1.0 && value < tRange::max() + 1.0))
        report(status, statuses::calibrationConstantOutOfRange);
    return status.isError() ? Integer{} : static_cast<Integer>(value);
}

// The address of a constant: the keys of the base, its kind and its channel.
tCalibrationContext constantContext(const tCalibrationContext& base, int32_t kind, tWideView channel, tStatus2&);

}
