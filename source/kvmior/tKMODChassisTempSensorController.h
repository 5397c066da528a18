// The temperature sensors on a chassis's own board. The chassis's driver client hands this out.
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

    // Until this is called there is nothing to read.
    void attach(std::unique_ptr<nKVRTL120::tDriverProxy> chassis, uint8_t sensorCount);
    bool isAttached() const { return _chassis != nullptr; }

    tObject* getInterface(const tClass&, tStatus2&) override;
    void getSensors(tVector<nKVTDM100::tTempSensor>&, tStatus2&) override;
    // One operation of the driver reads all sensors. After a failure there is a NaN for each.
    void readTemperatures(tVector<double>&, tStatus2&) override;

private:
    std::unique_ptr<nKVRTL120::tDriverProxy> _chassis;
    uint8_t _sensorCount = 0;
};

}
