// The manager of the modules that calibrate themselves. A board calibrator measures. This stores its constants with
// date, temperature and reference: at once after a self-calibration, and after an adjustment when its session closes.
#include "kvkiwano/hosts.h"
#include "kvkiwano/numbers.h"
#include "kvmior/talsa/cal/boardCalibration.h"
#include "kvmior/talsa/cal/calibrationManagers.h"
#include "kvmiorlp/moduleCaps.h"
#include "numbers/attributes.h"
#include "numbers/values.h"

using nKVMEX100::clampedCast;

namespace nKVMRX100
{
namespace
{

class tQ145CalibrationManager final : public tEEPROMCalibrationManager
{
public:
    static inline tClassKey<tQ145CalibrationManager> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tBaseMIOCalibrationManager>(this, key); }

    ~tQ145CalibrationManager() override
    {
        withDroppedStatus([&](tStatus2& dropped) { _releaseToken(dropped); });
    }

    void openSession(tWideView password, uint32_t& token, tStatus2&) override;
    void selfCalibrate(tStatus2&) override;
    void adjust(const tCalibrationContext&, tStatus2&) override;

private:
    void _initialize(nKVRTL120::tDriverProxy&, tStatus2&) override;
    void _endSession(bool commits, tStatus2&) override;
    void _createComponents(tStatus2&);
    void _select(uint32_t area, tStatus2&);
    void _commit(uint32_t area, tStatus2&);

    // The area that the last calibration was for, if that succeeded.
    std::optional<uint32_t> _calibratedArea;

    // Each of these members stands behind what it uses, and so ends before it.
    tModulePlace _place;
    const tQ145SWCalibrationLib _library{.settlingMilliseconds = 50};
    tAICalibrationTaskManager _tasks{_place};
    std::unique_ptr<iPCalBoardCalibrator> _board;
};

const tRegistration<tQ145CalibrationManager> registration{"nKVMRX100::tQ145CalibrationManager"};

// Says which calibration has failed, in place of the general code.
void explainConstantOutOfRangeAs(int32_t code, tStatus2& status)
{
    if (status.code() != statuses::calibrationConstantOutOfRange) return;
    status.clear();
    report(status, code);
}

void tQ145CalibrationManager::_initialize(nKVRTL120::tDriverProxy& module, tStatus2& status)
{
    tEEPROMCalibrationManager::_initialize(module, status);
    if (!status.isError()) _place = findModulePlace(_host, _module, _product, status);
}

void tQ145CalibrationManager::_createComponents(tStatus2& status)
{
    if (status.isError() || _board) return;
    _board = newInstanceOf<iPCalBoardCalibrator>(_product->calibrationCaps->calibratorClass, status);
    if (_board) _board->initialize({_storage, _tasks, _library, *_product}, status);
    if (status.isError()) _board = nullptr;
}

void tQ145CalibrationManager::_select(uint32_t area, tStatus2& status)
{
    _whileOpen(status, [&] { _storage.setCalibrationType(area, status); });
}

void tQ145CalibrationManager::openSession(tWideView password, uint32_t& token, tStatus2& status)
{
    _checkAdjustable(status);
    tEEPROMCalibrationManager::openSession(password, token, status);
    // Only here, since a caller who is turned away must not cost an open session its adjustment.
    if (!status.isError()) _calibratedArea.reset();
}

void tQ145CalibrationManager::_endSession(bool commits, tStatus2& status)
{
    if (commits && _calibratedArea) _commit(*_calibratedArea, status);
    _tasks.destroyTask(status);
}

void tQ145CalibrationManager::selfCalibrate(tStatus2& status)
{
    if (!isSelfCalibrationSupported(status)) _refuse(status);
    if (!nKVKIWANO_1_0::isLoopbackHostNarrow(_host, status)) report(status, statuses::internalFault);
    // A self-calibration would take the place of an adjustment that the session has yet to store.
    if (_isSessionOpen() && _calibratedArea == eepromItem::externalCalibrationArea)
        report(status, statuses::calibrationSessionOpen);
    _createComponents(status);
    if (status.isError()) return;

    _calibratedArea.reset();
    _select(eepromItem::selfCalibrationArea, status);
    _board->selfCalibrate(status);
    if (!status.isError()) _commit(_calibratedArea.emplace(eepromItem::selfCalibrationArea), status);
    explainConstantOutOfRangeAs(statuses::selfCalibrationOutOfRange, status);
}

void tQ145CalibrationManager::adjust(const tCalibrationContext& point, tStatus2& status)
{
    if (!_checkInitialized(status)) return;
    const tCalibrationCaps& caps = *_product->calibrationCaps;
    if (point.getValue<uint32_t>(attributes::calibrationModel, status) != caps.model ||
        point.getValue<int32_t>(attributes::calibrationStepKind, status) !=
            values::calibrationStepKind::measurementStep)
        _refuse(status);
    const auto reference = point.getValue<double>(attributes::calibrationReferenceValue, status);
    if (!_checkAdjustable(status)) return;

    _calibratedArea.reset();
    if (!(reference >= caps.referenceRange.low && reference <= caps.referenceRange.high))
        report(status, statuses::calibrationReferenceOutOfRange)
            .item(reportItem::referenceMinimum, caps.referenceRange.low)
            .item(reportItem::referenceMaximum, caps.referenceRange.high);
    _createComponents(status);
    if (status.isError()) return;

    _select(eepromItem::externalCalibrationArea, status);
    _board->adjust(reference, status);
    explainConstantOutOfRangeAs(statuses::externalCalibrationOutOfRange, status);
    if (!status.isError()) _calibratedArea = eepromItem::externalCalibrationArea;
}

void tQ145CalibrationManager::_commit(uint32_t area, tStatus2& status)
{
    const bool isExternal = area == eepromItem::externalCalibrationArea;
    const uint64_t now = currentCalibrationTime();
    // The framework may have left the storage open, and the task that reads the temperature needs the module's link.
    _storage.close(status);
    const auto degrees = static_cast<int8_t>(clampedCast<int32_t>(_board->getTemperature(status)));
    const auto reference = static_cast<float>(_board->getReferenceValue() / voltsPerReferenceUnit);

    _whileOpen(status, [&] {
        // Whoever has read a date in between has selected its area.
        _storage.setCalibrationType(area, status);
        // The constants come first, so that a commit that is cut off never leaves a new date beside the old constants.
        _board->storeConstants(status);
        if (isExternal) _storage.writeCalibrationReference(clampedCast<uint32_t>(reference), status);
        _storage.writeCalibrationTemperature(degrees, status);
        _storage.writeCalibrationTime(now, status);
        _whileWriting(status, [&] {
            _storage.commitWrites(status);
            if (isExternal) _storage.copyCalibrationSection(status);
        });
        _copyToStore(status);
    });
}

}
}
