/*
 * Gives out a module's temperature as a list with one reading. To read it, a short-lived task is
 * built on the module's first analog input, and the raw word comes from an attribute of that task.
 * If the status then says that another task has the module, the driver is asked for the word
 * instead. Both ways end in the same conversion, which depends on the product's kind of sensor.
 */
#include "kvmior/talsa/module/moduleTemperature.h"

#include "kvfwku/parameterBlocks.h"
#include "kvmior/tScopedTask.h"
#include "kvmior/temperatureSensorReading.h"
#include "kvmiorlp/measurementTypes.h"
#include "kvmiorlp/tKMODCartridgeCaps.h"
#include "numbers/attributes.h"
#include "numbers/controls.h"

using nKVEXL200::onChannels;

namespace nKVMRX100
{
namespace
{

const tRegistration<tKMODCartridgeDeviceTempSensorAccessor> accessor{"nKVMIOR::tKMODCartridgeDeviceTempSensorAccessor"};
const tRegistration<tLM50CalibrationTemperature> ofCalibration{"nKVMRX100::tLM50CalibrationTemperature"};

// Any channel will do, for whatever it measures first in its list.
void addFirstChannel(tScopedTask& task, const tGUID& module, const tProductDescriptor& product, tStatus2& status)
{
    if (!product.channelCaps || product.channelCaps->analogInput.empty()) report(status, statuses::unknownValue);
    if (status.isError()) return;
    const tChannelCaps& channel = product.channelCaps->analogInput.front();
    // The list holds positions in measurementTypes, so the position is checked against the table's
    // size before it serves as an index.
    const size_t position = (*channel.usageTypeList)[0];
    if (position >= std::size(measurementTypes)) report(status, statuses::valueNotInTable);
    if (status.isError()) return;
    const tMeasurementType& type = measurementTypes[position];
    task.createChannelsOn(module, channel.name, {.type = type.channelType, .usage = type.usageType}, status);
}

// The answer is empty when the driver doesn't know the temperature either.
std::optional<uint16_t> askDriver(nKVRTL120::tDriverProxy& module)
{
    // With a status of its own, a failure here only makes the answer empty, and the caller keeps
    // its deviceTaken.
    tStatus2 status;
    uint8_t bytes[sizeof(uint16_t)] = {};
    nKVRTL100::tFixedSizeControlParameterBlock answer(bytes, sizeof bytes, status);
    module.control(controls::device::readTemperatures, nullptr, &answer, status);
    const uint16_t word = answer.readU16(status);
    if (status.isError() || status.code() == statuses::endOfBlock) return {};
    return word;
}

}

tObject* tKMODCartridgeDeviceTempSensorAccessor::getInterface(const tClass& wanted, tStatus2& status)
{
    return !status.isError() && wanted == staticGetClass<iDeviceTempSensor>() ? this : nullptr;
}

void tKMODCartridgeDeviceTempSensorAccessor::getSensors(tVector<nKVTDM100::tTempSensor>& sensors, tStatus2& status)
{
    if (status.isError()) return;
    sensors.clear();
    sensors.append({.index = 1});
    checkAllocation(sensors, status);
}

void tKMODCartridgeDeviceTempSensorAccessor::readTemperatures(tVector<double>& degrees, tStatus2& status)
{
    // The constructor that sets _module sets _product too, so this one check covers both pointers.
    if (!_module) report(status, statuses::missingObject);
    if (status.isError()) return;
    degrees.clear();

    tScopedTask task(_module->getHostname(), status);
    addFirstChannel(task, _module->getDeviceGUID(), *_product, status);
    // This has to be set before verify and reserve, so that the task is reserved with it.
    if (_product->powerCaps) task.setAttribute(onChannels(), attributes::temperatureReadEnable, uint32_t{1}, status);
    task.verify(status);
    task.reserve(status);

    std::optional<uint16_t> word;
    // While another task has the module, its driver can still be asked.
    if (status.code() == statuses::deviceTaken) word = askDriver(*_module);
    // Only a word from the driver clears the error. Without one, an error from the task stays in
    // status, and the function returns below with degrees empty.
    if (word)
        status.clear();
    else
        word = static_cast<uint16_t>(
            task.getAttribute(onChannels(), attributes::rawTemperature, status).convertTo<uint32_t>(status));
    if (status.isError()) return;
    degrees.append(convertTemperatureSensorReading(_product->moduleCaps->temperatureSensorKind, *word));
    checkAllocation(degrees, status);
}

}
