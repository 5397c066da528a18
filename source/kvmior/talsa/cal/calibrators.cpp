/*
 * Takes calibration points, and writes what comes of them to the storage. adjust gives a
 * temperature to its own strategy, and sends other points through collect, where one strategy
 * completes the settings, a second supplies data and a third evaluates them. The degrees wait in
 * their strategy until commit, and _isAdjusted tells commit whether to write constants too.
 * initialize has to come first, and reset clears the mark between calibrations. A calibrator that
 * can only verify still stores the date and a temperature.
 */
#include "kvmior/talsa/cal/calibrators.h"

#include "kvmior/temperatureSensorReading.h"
#include "kvmiorlp/moduleCaps.h"
#include "numbers/attributes.h"
#include "numbers/values.h"
#include "os/iClock.h"

namespace nKVMRX100
{
namespace
{

// Serves modules that can be checked against a reference, but not adjusted. It only stores when that was done, and how
// warm the module was.
class tVerifyOnlyCalibrator final : public tBaseKMODCartridgeCalibrator,
                                    public nKVCLB110::iCalibrationDataPointStrategy,
                                    public iCalContextCompilationStrategy
{
public:
    static inline tClassKey<tVerifyOnlyCalibrator> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<tBaseKMODCartridgeCalibrator, iCalibrationDataPointStrategy>(this, key);
    }

    tVerifyOnlyCalibrator() { _strategies.temperature = &_temperature; }

    void getDataPoints(const tCalibrationContext&, nKVVLU100::iValueReceiver&, tStatus2& status) override
    {
        report(status, statuses::calibrationNotSupported);
    }
    void compile(tCalibrationContext&, tStatus2& status) override { report(status, statuses::calibrationNotSupported); }

private:
    tNoTempSensorStrategy _temperature;
};

const tRegistration<tVerifyOnlyCalibrator> registration{"nKVMRX100::tVerifyOnlyCalibrator"};

}

void tTemperatureStrategy::commit(uint32_t, iCalibrationStorage& storage, tStatus2& status)
{
    // Without a temperature nothing is written here. The area isn't needed, because the
    // calibrator's commit has selected it already.
    if (!_degrees) return;
    tCalibrationContext address;
    address.setValue(attributes::calibrationTemperature, *_degrees, status);
    storage.writeValue(address, *_degrees, status);
}

void tNoTempSensorStrategy::process(const tCalibrationContext&, const tPointData& data, tStatus2& status)
{
    const double degrees = singleValueOf(data, status);
    // The limits are -128 and 127 degrees, so 127.5 is refused. The test is negated so that a NaN,
    // which fails both comparisons, is refused too.
    if (!(degrees >= INT8_MIN && degrees <= INT8_MAX)) report(status, statuses::calibrationTemperatureOutOfRange);
    if (!status.isError()) _degrees = degrees;
}

void tTMP108TempSensorStrategy::process(const tCalibrationContext&, const tPointData&, tStatus2& status)
{
    // Here the temperature comes from the sensor through readTemperature, so one that the caller
    // gives is refused.
    report(status, statuses::calibrationNotSupported);
}

void tTMP108TempSensorStrategy::readTemperature(tWideView physicalChannel, tStatus2& status)
{
    tCalibrationContext context;
    context.setValue(attributes::physicalChannelName, tCaseInsensitiveWString(physicalChannel), status);
    context.setValue(attributes::aiUsageType, values::usageTypeAI::power, status);
    context.setValue(attributes::temperatureReadEnable, 1u, status);

    nKVCLBP4MRX100::tPwrTaskFacade task;
    task.prepare(_host, context, attributes::aiUsageType, status);
    const uint16_t word = task.readSensor(status);
    // The task is destroyed before the status is tested, so this is also reached after a failed
    // reading. The earlier _degrees then stay.
    task.destroyTask(status);
    if (!status.isError()) _degrees = convertTemperatureSensorReading(_caps.temperatureSensorKind, word);
}

void tBaseKMODCartridgeCalibrator::initialize(const tProductDescriptor& product, iCalibrationStorage& storage,
                                              tNarrowView, tWideView deviceName, tStatus2& status)
{
    if (status.isError()) return;
    _deviceName.assign(deviceName);
    if (!checkAllocation(_deviceName, status)) return;
    // Set after the name has been copied, so _checkInitialized vouches for the name too. Product
    // and storage are kept by pointer, and have to outlive the calibrator.
    _product = &product;
    _storage = &storage;
}

bool tBaseKMODCartridgeCalibrator::_checkInitialized(tStatus2& status) const
{
    if (!_product) report(status, statuses::missingObject);
    return !status.isError();
}

bool tBaseKMODCartridgeCalibrator::_checkAdjustable(tStatus2& status) const
{
    const bool hasStrategies = _strategies.compilation && _strategies.supplier && _strategies.postProcessor;
    if (!_checkInitialized(status)) return false;
    if (!_product->calibrationCaps || !_product->calibrationCaps->supportsAdjustment || !hasStrategies)
        report(status, statuses::calibrationNotSupported);
    return !status.isError();
}

void tBaseKMODCartridgeCalibrator::adjust(const tCalibrationContext& point, tStatus2& status)
{
    if (!_checkInitialized(status)) return;
    // A temperature is handled before _checkAdjustable is asked, so that modules without
    // adjustment can store one. It leaves _isAdjusted alone, and so doesn't make commit write
    // constants.
    if (point.getValue<int32_t>(attributes::calibrationStepKind, status) ==
        values::calibrationStepKind::temperaturePoint)
    {
        if (!_strategies.temperature) report(status, statuses::internalFault);
        tPointData data;
        setSingleValue(data, point.getValue<double>(attributes::calibrationReferenceValue, status), status);
        if (!status.isError()) _strategies.temperature->process(point, data, status);
        return;
    }
    if (!_checkAdjustable(status)) return;
    tCalibrationContext copy;
    // The strategies add their settings to the point, which is the caller's.
    copy.assign(point, status);
    collect(copy, status);
    // One good point is enough to set this, and a later failure doesn't clear it.
    if (!status.isError()) _isAdjusted = true;
}

void tBaseKMODCartridgeCalibrator::collect(tCalibrationContext& point, tStatus2& status)
{
    if (!_checkAdjustable(status)) return;
    tPointData data;
    // The order matters: the supplier works with the settings that compile has added, and the last
    // step with the data supplied.
    _strategies.compilation->compile(point, status);
    _strategies.supplier->supply(point, data, status);
    _strategies.postProcessor->process(point, data, status);
}

void tBaseKMODCartridgeCalibrator::commit(uint32_t area, tStatus2& status)
{
    if (!_checkInitialized(status)) return;
    const bool isExternal = area == eepromItem::externalCalibrationArea;
    _storage->open(status);
    _storage->beginWrite(status);
    // The area is selected before the first value is written, so that constants, date and
    // temperature go to the same one.
    _storage->setCalibrationType(area, status);
    tCalibrationContext date;
    // The 0 is no date. The attribute just names the item, and the time itself is given to
    // writeValue.
    date.setValue(isExternal ? attributes::externalCalibrationDate : attributes::selfCalibrationDate, 0, status);
    const tSSTimeAbsolute now = clockInUse().absoluteTime();

    if (_isAdjusted && _strategies.constants) _strategies.constants->commit(area, *_storage, status);
    _storage->writeValue(date, now, status);
    if (_strategies.temperature) _strategies.temperature->commit(area, *_storage, status);
    _storage->commitWrites(status);
    // An external calibration takes the place of the last self-calibration too.
    if (isExternal) _storage->copyCalibrationSection(status);

    // By now it is settled whether the calibration is stored, so what fails from here on doesn't count.
    withDroppedStatus([&](tStatus2& dropped) { _storage->endWrite(dropped); });
    withDroppedStatus([&](tStatus2& dropped) { _storage->close(dropped); });
}

void tBaseKMODCartridgeCalibrator::reset(tStatus2& status)
{
    // After an error the mark stays, so a caller that has to clear it regardless passes a status
    // of its own.
    if (!status.isError()) _isAdjusted = false;
}

void tBaseKMODCartridgeCalibrator::checkChannelName(tWideView name, tStatus2& status) const
{
    if (!checkAllocation(name, status)) return;
    const size_t slash = name.find(u"/");
    // With Dev1 as the device, Dev1/ai0 passes, ai0 has no slash and is malformed, and Dev2/ai0 is
    // out of range.
    if (slash == name.npos)
        report(status, statuses::channelNameMalformed);
    else if (_deviceName != name.substr(0, slash))
        report(status, statuses::calibrationChannelOutOfRange);
}

}
