/*
 * Lists the sensors of a chassis and reads their temperatures through the driver proxy that attach
 * hands over. Until then the count is 0, so getSensors gives an empty list, and readTemperatures
 * reports missingObject. The sensors are numbered from 1, while the readings are a plain list that
 * starts at position 0.
 */
#include "kvmior/tKMODChassisTempSensorController.h"

#include "kvfwku/parameterBlocks.h"
#include "kvmior/temperatureSensorReading.h"
#include "numbers/controls.h"

namespace nKVMRX100
{

static const tRegistration<tKMODChassisTempSensorController> registration{"nKVMIOR::tKMODChassisTempSensorController"};

void tKMODChassisTempSensorController::attach(std::unique_ptr<nKVRTL120::tDriverProxy> chassis, uint8_t sensorCount)
{
    _chassis = std::move(chassis);
    _sensorCount = sensorCount;
}

tObject* tKMODChassisTempSensorController::getInterface(const tClass& wanted, tStatus2& status)
{
    // Another class, or an earlier error, gets null, and no new error is reported for it.
    return !status.isError() && wanted == staticGetClass<iDeviceTempSensor>() ? this : nullptr;
}

void tKMODChassisTempSensorController::getSensors(tVector<nKVTDM100::tTempSensor>& sensors, tStatus2& status)
{
    if (status.isError()) return;
    sensors.clear();
    for (uint32_t index = 1; index <= _sensorCount; ++index) sensors.append({.index = index});
    checkAllocation(sensors, status);
}

void tKMODChassisTempSensorController::readTemperatures(tVector<double>& degrees, tStatus2& status)
{
    if (!_chassis) report(status, statuses::missingObject);
    // Up to here the caller's list is untouched. NaN readings come only from failures further
    // down.
    if (status.isError()) return;
    // Each sensor takes one 16-bit word, so four sensors need a block of 8 bytes.
    nKVRTL100::tFixedSizeControlParameterBlock words(_sensorCount * sizeof(uint16_t), status);
    _chassis->control(controls::device::readTemperatures, nullptr, &words, status);

    degrees.clear();
    for (uint32_t sensor = 0; sensor < _sensorCount; ++sensor)
    {
        // The loop goes on after an error, so that the list keeps one entry per sensor. If the
        // driver call fails, all are NaN; if only the third word can't be read, the first two keep
        // their values.
        const uint16_t word = words.readU16(status);
        degrees.append(status.isError() ? std::numeric_limits<double>::quiet_NaN()
                                        : convertTemperatureSensorReading(temperatureSensor::wholeAndFraction, word));
        checkAllocation(degrees, status);
    }
}

}
