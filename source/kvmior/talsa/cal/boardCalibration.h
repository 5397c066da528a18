// Some modules carry a voltage reference, and can calibrate their converter against it without any wiring.
#pragma once

#include "kvmior/eeprom/tMIOEEPROMRuntimeManager.h"
#include "kvmior/talsa/cal/strategies.h"
#include "kvmiorlp/tKFPXScaledQuantity.h"

namespace nKVMRX100
{

// Reads the module's internal channels. Each reading is a short task.
class tAICalibrationTaskManager
{
public:
    explicit tAICalibrationTaskManager(const tModulePlace& place) : _place(place) {}

    // The channel has the module's own name for it.
    tVector<double> readCodes(tWideView channel, const tKFPXScaledRange&, uint32_t count, tStatus2&);
    void destroyTask(tStatus2& status) { _task.destroyTask(status); }

private:
    const tModulePlace& _place;
    nKVCLBP4MRX100::tAITaskFacade _task;
};

// How a board calibrator measures.
struct tQ145SWCalibrationLib
{
    // Lets the input settle first.
    double measureMeanCode(tAICalibrationTaskManager&, tWideView channel, const tKFPXScaledRange&, tStatus2&) const;

    uint32_t settlingMilliseconds = 0;
};

// Measures the errors of a module's converter, and makes constants of them. It measures by tasks, which need the
// module's link. So the storage has to be closed for all but storeConstants.
class iPCalBoardCalibrator : public virtual tObject
{
public:
    static inline tClassKey<iPCalBoardCalibrator> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // All that a calibrator works with. It outlives the calibrator.
    struct tEquipment
    {
        tMIOEEPROMRuntimeManager& storage;
        tAICalibrationTaskManager& tasks;
        const tQ145SWCalibrationLib& library;
        const tProductDescriptor& module;
    };
    virtual void initialize(const tEquipment&, tStatus2&) = 0;

    // Calibrates against the module's own reference, and trusts that to be as the last external calibration found it.
    // After a failure the earlier constants stay.
    virtual void selfCalibrate(tStatus2&) = 0;
    // Calibrates against a reference whose true voltage the caller has measured. After a failure the earlier constants
    // stay.
    virtual void adjust(double referenceVolts, tStatus2&) = 0;
    virtual float getTemperature(tStatus2&) = 0;
    // The voltage that the last adjustment was told.
    virtual float getReferenceValue() const = 0;
    // Writes the constants into the selected area of the open storage.
    virtual void storeConstants(tStatus2&) = 0;
};

// The stored reference is a fraction of 40 V in 32 bits.
inline constexpr double voltsPerReferenceUnit = 40 / 0x1p32;

}
