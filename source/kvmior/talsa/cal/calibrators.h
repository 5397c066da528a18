// A calibrator takes the points of one module's calibration, and stores what follows from them. It measures and fits
// nothing itself: a derived class puts it together from strategies.
#pragma once

#include "kvmior/talsa/cal/strategies.h"

namespace nKVMRX100
{

// Learns at which temperature a calibration was made, and stores that with it. The last one known stays known.
class tTemperatureStrategy : public iCalDataPostProcessor, public iCalConstantCommittalStrategy
{
public:
    void commit(uint32_t area, iCalibrationStorage&, tStatus2&) final;

protected:
    std::optional<double> _degrees;
};

// Is told the temperature, as a point.
class tNoTempSensorStrategy final : public tTemperatureStrategy
{
public:
    void process(const tCalibrationContext&, const tPointData&, tStatus2&) override;
};

// Asks the module's sensor, and refuses points.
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

class tBaseKMODCartridgeCalibrator : public nKVCLB110::iCalibrationDataCollector
{
public:
    static inline tClassKey<tBaseKMODCartridgeCalibrator> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iCalibrationDataCollector>(this, key); }

    // Once, before all else. The host is for the tasks of a derived class's supplier.
    virtual void initialize(const tProductDescriptor&, iCalibrationStorage&, tNarrowView host, tWideView deviceName,
                            tStatus2&);

    void adjust(const tCalibrationContext&, tStatus2&) override;
    void collect(tCalibrationContext&, tStatus2&) override;
    // The date always; the temperature where one is known; constants after a point that wasn't a temperature.
    void commit(uint32_t area, tStatus2&) override;
    void reset(tStatus2&) override;

    // It has to be a channel of this module, such as "mod1/ai0".
    void checkChannelName(tWideView, tStatus2&) const;

protected:
    // They belong to the derived class. Without the first three it can't adjust.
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
    bool _isAdjusted = false;
};

}
