// What a module's driver client hands out about the module's temperature.
#pragma once

#include "kvaqxfu/calibrationInterfaces.h"
#include "kvaqxfu/deviceQuestions.h"
#include "kvmiorlp/tProductDescriptor.h"

namespace nKVMRX100
{

// Reads the module's one sensor. That goes through a task on the first channel, or through the driver while another
// task has the module.
class tKMODCartridgeDeviceTempSensorAccessor final : public nKVTDM100::iDeviceTempSensor
{
public:
    static inline tClassKey<tKMODCartridgeDeviceTempSensorAccessor> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iDeviceTempSensor>(this, key); }

    // An accessor that was created by name has no module to read.
    tKMODCartridgeDeviceTempSensorAccessor() = default;
    tKMODCartridgeDeviceTempSensorAccessor(const tProductDescriptor& product, const nKVRTL120::tDriverProxy& module,
                                           tStatus2& status)
        : _product(&product), _module(module.duplicate(status))
    {}

    tObject* getInterface(const tClass&, tStatus2&) override;
    void getSensors(tVector<nKVTDM100::tTempSensor>&, tStatus2&) override;
    void readTemperatures(tVector<double>&, tStatus2&) override;

private:
    const tProductDescriptor* _product = nullptr;
    std::unique_ptr<nKVRTL120::tDriverProxy> _module;
};

// The framework asks whether a module has this interface. The interface has no operations, so the class needs to know
// nothing.
class tLM50CalibrationTemperature final : public nKVCLB100::iCalibrationTemperature
{
public:
    static inline tClassKey<tLM50CalibrationTemperature> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iCalibrationTemperature>(this, key); }
};

}
