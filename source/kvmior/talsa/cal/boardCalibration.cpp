/*
 * Calibrates a converter against the voltage reference on its own board, and works out a gain and
 * an offset for the ranges of the module. A measurement goes from the calibrator through the
 * library, which waits and averages, to the task manager, which runs a short task on an internal
 * channel. initialize has to come first, then selfCalibrate or adjust, which both end in
 * _calibrate and leave their result in _lines. getTemperature and storeConstants work from those
 * lines, and report missingObject while there are none.
 */
#include "kvmior/talsa/cal/boardCalibration.h"

#include "kvclbgu/doubleMean.h"
#include "kvkiwano/tTimerTimeout.h"
#include "kvmior/tScopedTask.h"
#include "kvmior/talsa/cal/constantValidation.h"
#include "kvmiorlp/tModuleAICaps.h"
#include "numbers/attributes.h"
#include "numbers/values.h"

namespace nKVMRX100
{

tVector<double> tAICalibrationTaskManager::readCodes(tWideView channel, const tKFPXScaledRange& range, uint32_t count,
                                                     tStatus2& status)
{
    const tCaseInsensitiveWString device = queryDeviceName(_place.host, _place.module, status);
    tCalibrationContext context;
    context.setValue(attributes::physicalChannelName, tCaseInsensitiveWString::joined({device, u"/", channel}), status);
    context.setValue(attributes::aiUsageType, values::usageTypeAI::voltage, status);
    context.setValue(attributes::aiMinimum, valueToDouble(range.low), status);
    context.setValue(attributes::aiMaximum, valueToDouble(range.high), status);

    tPointData data;
    _task.prepare(_place.host, context, attributes::aiUsageType, status);
    _task.readCodes(data, count, status);
    // The task is destroyed before the status is looked at, so that a failed reading gets here as
    // well. The next reading prepares the same _task again.
    _task.destroyTask(status);
    // There is one channel, so its codes are the first entry. After an error that entry may not be
    // there, and it is not touched.
    return status.isError() ? tVector<double>() : std::move(data[0]);
}

double tQ145SWCalibrationLib::measureMeanCode(tAICalibrationTaskManager& tasks, tWideView channel,
                                              const tKFPXScaledRange& range, tStatus2& status) const
{
    constexpr uint32_t samples = 8;
    // The 0 returned after an error is no measurement, so callers have to look at the status
    // before they use it.
    if (status.isError()) return 0;
    nKVKIWANO_1_0::tTimerTimeout(settlingMilliseconds, status).waitForExpiration(status);
    return nKVCLBG100::doubleMean(tasks.readCodes(channel, range, samples, status), status);
}

namespace
{

// The procedure of the modules with a reference. All ranges share one converter, and so its error of gain. Each has an
// offset of its own.
class tQ145BoardCalibrator final : public iPCalBoardCalibrator
{
public:
    static inline tClassKey<tQ145BoardCalibrator> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iPCalBoardCalibrator>(this, key); }

    void initialize(const tEquipment&, tStatus2&) override;
    void selfCalibrate(tStatus2&) override;
    void adjust(double referenceVolts, tStatus2&) override;
    float getTemperature(tStatus2&) override;
    float getReferenceValue() const override { return _referenceVolts; }
    void storeConstants(tStatus2&) override;

private:
    // The line of a range: volts = gain * code - offset.
    struct tLine
    {
        double gain;
        double offset;
    };

    bool _checkInitialized(tStatus2&) const;
    bool _checkCalibrated(tStatus2&) const;
    // The widest range comes first.
    std::span<const tKFPXScaledRange> _ranges() const { return _board->module.aiCaps.module->ranges; }
    double _measure(tWideView channel, const tKFPXScaledRange& range, tStatus2& status) const
    {
        return _board->library.measureMeanCode(_board->tasks, channel, range, status);
    }
    void _calibrate(double referenceVolts, tStatus2&);
    // Checks each constant, and writes it if there is a storage.
    void _makeConstants(std::span<const tLine>, iCalibrationStorage*, tStatus2&) const;

    // Empty until initialize succeeds. It is an optional because the equipment consists of
    // references, which can't be left unset.
    std::optional<tEquipment> _board;
    tVector<tLine> _lines; // There is one for each range, after a calibration.
    // Set by adjust alone. selfCalibrate leaves it as it was.
    float _referenceVolts = 0;
};

const tAbstractRegistration<iPCalBoardCalibrator> ofAnyBoard{"nKVMRX100::iPCalBoardCalibrator"};
const tRegistration<tQ145BoardCalibrator> registration{"nKVMRX100::tQ145BoardCalibrator"};

double widthOf(const tKFPXScaledRange& range)
{
    return valueToDouble(range.high) - valueToDouble(range.low);
}

void tQ145BoardCalibrator::initialize(const tEquipment& board, tStatus2& status)
{
    const tModuleAICaps* ai = board.module.aiCaps.module;
    // An empty list is refused here because _calibrate and getTemperature take the first range
    // without asking.
    if (!ai || ai->ranges.empty()) report(status, statuses::calibrationNotSupported);
    if (!status.isError()) _board.emplace(board);
}

bool tQ145BoardCalibrator::_checkInitialized(tStatus2& status) const
{
    if (!_board) report(status, statuses::missingObject);
    return !status.isError();
}

bool tQ145BoardCalibrator::_checkCalibrated(tStatus2& status) const
{
    // There are lines only after _calibrate, which runs only after _checkInitialized. So this
    // check covers _board too.
    if (_lines.empty()) report(status, statuses::missingObject);
    return !status.isError();
}

void tQ145BoardCalibrator::selfCalibrate(tStatus2& status)
{
    if (!_checkInitialized(status)) return;
    tMIOEEPROMRuntimeManager& storage = _board->storage;
    // Whoever has selected an area finds it selected again.
    const uint32_t selected = storage.getCalibrationType(status);
    storage.open(status);
    storage.setCalibrationType(eepromItem::externalCalibrationArea, status);
    // The stored number counts units of 40 V / 2^32. So 0x20000000 gives 536870912 * 40 /
    // 4294967296 = 5 V.
    const double referenceVolts = storage.readCalibrationReference(status) * voltsPerReferenceUnit;
    // With a status of its own, this happens even if the reading has failed. The storage has to be
    // closed before _calibrate, whose tasks need the module's link.
    withOwnStatus(status, [&](tStatus2& own) {
        storage.setCalibrationType(selected, own);
        storage.close(own);
    });
    _calibrate(referenceVolts, status);
}

void tQ145BoardCalibrator::adjust(double referenceVolts, tStatus2& status)
{
    if (_checkInitialized(status)) _calibrate(referenceVolts, status);
    if (!status.isError()) _referenceVolts = static_cast<float>(referenceVolts);
}

void tQ145BoardCalibrator::_calibrate(double referenceVolts, tStatus2& status)
{
    tVector<double> zeros;
    // A grounded input gives the offset of each range. The reference is only measured on the widest, which surely holds
    // it.
    for (const tKFPXScaledRange& range : _ranges()) zeros.append(_measure(u"_aignd_vs_aignd", range, status));
    const double reference = _measure(u"_calref_vs_aignd", _ranges()[0], status);
    if (!checkAllocation(zeros, status)) return;
    // Equal codes would make the divisor of the gain zero.
    if (reference == zeros[0]) report(status, statuses::calibrationConstantOutOfRange);
    if (status.isError()) return;

    tVector<tLine> lines;
    for (size_t i = 0; i < zeros.size(); ++i)
    {
        // A range that is half as wide has half as many volts for a code.
        const double gain = referenceVolts / (reference - zeros[0]) * widthOf(_ranges()[i]) / widthOf(_ranges()[0]);
        // The offset is the zero code in volts, so that a grounded input comes out as 0 V. With a
        // reference of 5 V, a code of 100 for zeros[0] and 20100 for the reference, the widest
        // range has a gain of 5 / 20000 = 0.00025 and an offset of 0.025. A range half as wide,
        // with a zero code of 40, has 0.000125 and 0.005.
        lines.append({gain, gain * zeros[i]});
    }
    checkAllocation(lines, status);
    // Constants that the module can't store are refused now, and not when they are to be stored.
    _makeConstants(lines, nullptr, status);
    if (!status.isError()) _lines = std::move(lines);
}

void tQ145BoardCalibrator::_makeConstants(std::span<const tLine> lines, iCalibrationStorage* storage,
                                          tStatus2& status) const
{
    namespace kinds = values::calibrationConstantKind;
    // The first channel stands for all, since they share their constants.
    const tWideView channel = _board->module.channelCaps->analogInput[0].name;
    for (size_t i = 0; i < lines.size(); ++i)
    {
        tAICalConstantValidationStrategy validation;
        validation.initialize(_board->module, _ranges()[i], status);
        tCalibrationContext range;
        range.setValue(attributes::aiRangeLow, valueToDouble(_ranges()[i].low), status);
        range.setValue(attributes::aiRangeHigh, valueToDouble(_ranges()[i].high), status);
        for (const auto& [kind, value] :
             {std::pair(kinds::gain, lines[i].gain), std::pair(kinds::offset, lines[i].offset)})
        {
            // The address tells range, kind and channel. A module with four ranges thus gets eight
            // constants, a gain and an offset for each range.
            const tCalibrationContext address = constantContext(range, kind, channel, status);
            const nKVVLU100::iValue constant = validation.toCheckedConstant(address, value, status);
            if (storage) storage->writeValue(address, constant, status);
        }
    }
}

float tQ145BoardCalibrator::getTemperature(tStatus2& status)
{
    constexpr double degreesPerVolt = 100, degreesAtZeroVolts = -50;
    if (!_checkCalibrated(status)) return 0;
    const double volts =
        _lines[0].gain * _measure(u"_boardTempSensor_vs_aignd", _ranges()[0], status) - _lines[0].offset;
    // With a gain of 0.00025 and an offset of 0.025, a code of 3100 is 0.775 - 0.025 = 0.75 V, and
    // 100 * 0.75 - 50 = 25 degrees.
    return status.isError() ? 0 : static_cast<float>(degreesPerVolt * volts + degreesAtZeroVolts);
}

void tQ145BoardCalibrator::storeConstants(tStatus2& status)
{
    // The constants pass the same checks a second time on their way to the storage.
    if (_checkCalibrated(status)) _makeConstants(_lines, &_board->storage, status);
}

}
}
