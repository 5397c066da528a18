// Some modules carry a voltage reference, and can calibrate their converter against it without any wiring.
#pragma once

#include "kvmior/eeprom/tMIOEEPROMRuntimeManager.h"
#include "kvmior/talsa/cal/strategies.h"

namespace nKVMRX100
{

// Reads the module's internal channels, by a short task each time.
class tAICalibrationTaskManager
{
public:
    explicit tAICalibrationTaskManager(const tModulePlace& place) : _place(place) {}

    // The channel by the module's own name for it.
    tVector<double> readCodes(tWideView channel, const tKFPXScaledRange&, uint32_t count, tStatus2&);
    void destroyTask(tStatus2& status) { _task.destroyTask(status); }

private:
    const tModulePlace& _place;
    nKVCLBP4MRX100::tAITaskFacade _task;
};

// The claim on the module's adjustable calibration source. No procedure drives that: the fixed reference is enough.
struct tKMODCartridgePWMRuntimeManager
{
    void initialize(const tModulePlace& module) { place = &module; }
    void release() { place = nullptr; }

    const tModulePlace* place = nullptr;
};

struct tQ145SWCalibrationLib
{
    // After the input has settled.
    double measureMeanCode(tAICalibrationTaskManager&, tWideView channel, const tKFPXScaledRange&, tStatus2&) const;

    uint32_t settlingMilliseconds = 0;
};

// It measures by tasks, so the storage has to be closed for all but storeConstants.
class iPCalBoardCalibrator : public virtual tObject
{
public:
    static inline tClassKey<iPCalBoardCalibrator> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // All of it outlives the calibrator.
    struct tEquipment
    {
        tMIOEEPROMRuntimeManager& storage;
        tAICalibrationTaskManager& tasks;
        tKMODCartridgePWMRuntimeManager& source;
        const tQ145SWCalibrationLib& library;
        const tProductDescriptor& module;
        const tProductDescriptor& chassis;
    };
    virtual void initialize(const tEquipment&, tStatus2&) = 0;

    // Both keep their constants, or after a failure the earlier ones. The first trusts the reference to be as the last
    // external calibration found it; the second is told its true voltage.
    virtual void selfCalibrate(tStatus2&) = 0;
    virtual void adjust(double referenceVolts, tStatus2&) = 0;
    virtual float getTemperature(tStatus2&) = 0;
    // That of the last adjustment.
    virtual float getReferenceValue() const = 0;
    // Into the selected area.
    virtual void storeConstants(tStatus2&) = 0;
};

// The stored reference is a fraction of 40 V in 32 bits.
inline constexpr double voltsPerReferenceUnit = 40 / 0x1p32;

}
