// A calibrator takes the points of one module's calibration, and stores what follows from them. It measures and fits
// nothing itself: a derived class puts it together from strategies. The catalogue names the calibrator of each product,
// and its calibration manager creates it.
#pragma once

#include "kvmior/talsa/cal/strategies.h"

namespace nKVMRX100
{

// Learns at which temperature a calibration was made, and stores that with it. The last temperature that was known
// stays known.
class tTemperatureStrategy : public iCalDataPostProcessor, public iCalConstantCommittalStrategy
{
public:
    void commit(uint32_t area, iCalibrationStorage&, tStatus2&) final;

protected:
    std::optional<double> _degrees;
};

// For a module without a sensor: the caller tells the temperature, as a point.
class tNoTempSensorStrategy final : public tTemperatureStrategy
{
public:
    void process(const tCalibrationContext&, const tPointData&, tStatus2&) override;
};

// Asks the module's own sensor, and refuses a temperature that comes as a point.
class tTMP108TempSensorStrategy final : public tTemperatureStrategy
{
public:
    tTMP108TempSensorStrategy(const tCalibrationCaps& caps, tNarrowView host) : _caps(caps), _host(host) {}
    void process(const tCalibrationContext&, const tPointData&, tStatus2&) override;
    void readTemperature(tWideView physicalChannel, tStatus2&);

private:
    const tCalibrationCaps& _caps;
    const tNarrowString _host;
};

// Does in order what all calibrators have to do.
class tBaseKMODCartridgeCalibrator : public nKVCLB110::iCalibrationDataCollector
{
public:
    static inline tClassKey<tBaseKMODCartridgeCalibrator> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iCalibrationDataCollector>(this, key); }

    // Called once, before all else. The host is for the tasks of a derived class's supplier.
    virtual void initialize(const tProductDescriptor&, iCalibrationStorage&, tNarrowView host, tWideView deviceName,
                            tStatus2&);

    // Takes one point.
    void adjust(const tCalibrationContext&, tStatus2&) override;
    void collect(tCalibrationContext&, tStatus2&) override;
    // Stores the date always, the temperature where one is known, and constants only after a point that wasn't a
    // temperature.
    void commit(uint32_t area, tStatus2&) override;
    void reset(tStatus2&) override;

    // Refuses a name that isn't that of a channel of this module, such as "mod1/ai0".
    void checkChannelName(tWideView, tStatus2&) const;

protected:
    // The strategies belong to the derived class. Without the first three it can't adjust.
    struct
    {
        iCalContextCompilationStrategy* compilation = nullptr;
        iCalDataSupplier* supplier = nullptr;
        iCalDataPostProcessor* postProcessor = nullptr;
        tTemperatureStrategy* temperature = nullptr;
        iCalConstantCommittalStrategy* constants = nullptr;
    } _strategies;

private:
    bool _checkInitialized(tStatus2&) const;
    bool _checkAdjustable(tStatus2&) const;

    const tProductDescriptor* _product = nullptr;
    iCalibrationStorage* _storage = nullptr;
    tCaseInsensitiveWString _deviceName;
    bool _isAdjusted = false; // There are new constants to commit.
};

}
