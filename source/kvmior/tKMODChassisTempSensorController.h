// The temperature sensors on a chassis's own board. One operation of its driver reads them all.
#pragma once

#include "kvaqxfu/deviceQuestions.h"
#include "kvfwku/tDriverProxy.h"

namespace nKVMRX100
{

class tKMODChassisTempSensorController final : public nKVTDM100::iDeviceTempSensor
{
public:
    static inline tClassKey<tKMODChassisTempSensorController> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iDeviceTempSensor>(this, key); }

    void attach(std::unique_ptr<nKVRTL120::tDriverProxy> chassis, uint8_t sensorCount);
    bool isAttached() const { return _chassis != nullptr; }

    tObject* getInterface(const tClass&, tStatus2&) override;
    void getSensors(tVector<nKVTDM100::tTempSensor>&, tStatus2&) override;
    // After a failed operation there is a NaN for each sensor.
    void readTemperatures(tVector<double>&, tStatus2&) override;

private:
    std::unique_ptr<nKVRTL120::tDriverProxy> _chassis;
    uint8_t _sensorCount = 0;
};

}
