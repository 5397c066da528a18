/*
 * Runs the calibration of a module for the framework, and lets one session at a time change the
 * constants. openSession checks a password and takes a token, adjust passes points on to the
 * calibrator, and closeSession gives the token back and then stores or drops the result.
 * initialize has to succeed first, since the checks refuse to work without _product. The managers
 * reach the EEPROM inside _whileOpen, while the calibrator's commit opens and closes it itself.
 * After a commit the EEPROM is copied into the store. A simulated module has a manager that
 * refuses such work.
 */
#include "kvmior/talsa/cal/calibrationManagers.h"

#include "kvaqxfu/tTokenManager.h"
#include "kvmior/askDevice.h"
#include "kvmior/eeprom/tKMODCartridgeCalCFSLoader.h"
#include "kvmior/tScopedTask.h"
#include "kvmior/talsa/cal/calibrators.h"
#include "kvmiorlp/moduleCaps.h"

using nKVRTL120::tDriverProxy;

namespace nKVMRX100
{
namespace
{

constexpr uint32_t longestText = 4;  // Passwords are as short as texts.
constexpr uint32_t commitAction = 0; // Any other action drops the calibration.

// The areas of the EEPROM stand at the number that the framework asks for them by.
constexpr struct tArea
{
    uint32_t item;
    int32_t noDate;
    int32_t noTemperature;
} areas[] = {{eepromItem::selfCalibrationArea, statuses::noSelfCalibrationDate, statuses::noSelfCalibrationTemperature},
             {eepromItem::externalCalibrationArea, statuses::noExternalCalibrationDate,
              statuses::noExternalCalibrationTemperature}};

const tArea& areaOf(uint32_t type, tStatus2& status)
{
    // The type is an index: 0 is the self-calibration, 1 the external one. From 2 on the error is
    // set, and the first area is returned just so that there is something to refer to. Callers
    // must not rely on it.
    if (type < std::size(areas)) return areas[type];
    report(status, statuses::unknownValue);
    return areas[0];
}

}

void tBaseMIOCalibrationManager::initialize(tDriverProxy& module, tStatus2& status)
{
    if (status.isError()) return;
    // _product is set before _initialize runs, because the version for the EEPROM starts with
    // _checkInitialized, which needs it. After a failure it is taken back, so that later calls are
    // refused.
    _product = askProduct(module, status);
    _initialize(module, status);
    if (status.isError()) _product = nullptr;
}

bool tBaseMIOCalibrationManager::_checkInitialized(tStatus2& status) const
{
    // A known product may still have no calibration caps. The answer is also false for an error
    // that was there before, so callers can use it to skip their work.
    if (!_product)
        report(status, statuses::missingObject);
    else if (!_product->calibrationCaps)
        _refuse(status);
    return !status.isError();
}

tObject* tBaseMIOCalibrationManager::getInterface(const tClass& wanted, tStatus2& status)
{
    const bool isOffered = wanted == staticGetClass<iCalibrationDataCollector>() ||
                           wanted == staticGetClass<iCalibrationDataPointStrategy>();
    // The manager hands out itself, so the pointer lasts as long as the manager and isn't the
    // caller's to delete. Null means that the interface isn't offered, and sets no error.
    return isOffered && _product && !status.isError() ? this : nullptr;
}

bool tBaseMIOCalibrationManager::isSelfCalibrationSupported(tStatus2& status)
{
    return _checkInitialized(status) && _product->calibrationCaps->selfCalibration;
}

tEEPROMCalibrationManager::~tEEPROMCalibrationManager()
{
    // The token stands for a pointer to this manager, so it must not outlive it. What an open
    // session has adjusted isn't stored, since _endSession isn't called.
    withDroppedStatus([&](tStatus2& dropped) { _releaseToken(dropped); });
}

void tEEPROMCalibrationManager::_initialize(tDriverProxy& module, tStatus2& status)
{
    if (!_checkInitialized(status)) return;
    _module = module.getDeviceGUID();
    _host.assign(module.getHostname());
    checkAllocation(_host, status);
    _storage.initialize(module, status);
}

tObject* tEEPROMCalibrationManager::getInterface(const tClass& wanted, tStatus2& status)
{
    if (wanted == staticGetClass<iCalibrationStorage>() && _product && !status.isError()) return &_storage;
    return tBaseMIOCalibrationManager::getInterface(wanted, status);
}

bool tEEPROMCalibrationManager::_checkSession(tStatus2& status) const
{
    // Tells whether a session is open, not whether it is the caller's. closeSession is where the
    // tokens are compared.
    if (!_isSessionOpen()) report(status, statuses::wrongCalibrationSession);
    return !status.isError();
}

bool tEEPROMCalibrationManager::_checkAdjustable(tStatus2& status) const
{
    if (_checkInitialized(status) && !_product->calibrationCaps->supportsAdjustment) _refuse(status);
    return !status.isError();
}

void tEEPROMCalibrationManager::_releaseToken(tStatus2& status)
{
    // The exchange sets _token to 0 before deleteToken runs, so the session counts as closed even
    // if that call fails.
    if (_isSessionOpen()) nKVTAI100::tTokenManager::deleteToken(std::exchange(_token, 0), status);
}

void tEEPROMCalibrationManager::_copyToStore(tStatus2& status)
{
    tVector<uint8_t> image;
    // This needs the open storage, so it is called from inside _whileOpen. The image has no
    // further use here, and goes with the return.
    if (!status.isError()) tKMODCartridgeCalCFSLoader::load(_module, _host, _storage, *_product, image, status);
}

void tEEPROMCalibrationManager::_checkPassword(tWideView password, tStatus2& status)
{
    checkAllocation(password, status);
    _whileOpen(status, [&] {
        _storage.setCalibrationType(eepromItem::externalCalibrationArea, status);
        // The texts are compared unit by unit, because case counts.
        const auto isStoredAs = [&](uint32_t item) {
            return _storage.readTextItem(item, status).units() == password.units();
        };
        if (!isStoredAs(eepromItem::password) && !isStoredAs(eepromItem::secondPassword))
            report(status, statuses::wrongPassword);
    });
}

void tEEPROMCalibrationManager::openSession(tWideView password, uint32_t& token, tStatus2& status)
{
    _checkPassword(password, status);
    if (_isSessionOpen()) report(status, statuses::calibrationSessionOpen);
    // The caller's token stays untouched unless the password was right and no session was open.
    if (!status.isError()) token = _token = nKVTAI100::tTokenManager::addPointer(*this, status);
}

void tEEPROMCalibrationManager::closeSession(uint32_t action, uint32_t& token, tStatus2& status)
{
    // While there is no session, _token is 0, so a token of 0 passes this comparison.
    // _checkSession then refuses it.
    if (token != _token) report(status, statuses::wrongCalibrationSession);
    if (!_checkSession(status)) return;
    // From here on the session is over, even if storing fails. So a failed commit can't be
    // repeated without another openSession.
    _releaseToken(status);
    token = 0;
    withOwnStatus(status, [&](tStatus2& own) { _endSession(action == commitAction, own); });
    withOwnStatus(status, [&](tStatus2& own) { _storage.close(own); });
}

tSSTimeAbsolute tEEPROMCalibrationManager::getCalibrationDate(uint32_t type, tStatus2& status)
{
    // An unknown type leaves an error in the status, and with that _whileOpen doesn't open the
    // EEPROM.
    const tArea& area = areaOf(type, status);
    tSSTimeAbsolute date{};
    _whileOpen(status, [&] {
        _storage.setCalibrationType(area.item, status);
        date.seconds = static_cast<int64_t>(_storage.readCalibrationTime(status));
        // A blank item means that there was no calibration.
        if (date.seconds == 0) report(status, area.noDate);
    });
    return date;
}

double tEEPROMCalibrationManager::getCalibrationTemperature(uint32_t type, tStatus2& status)
{
    const tArea& area = areaOf(type, status);
    double degrees = 0;
    _whileOpen(status, [&] {
        _storage.setCalibrationType(area.item, status);
        degrees = _storage.readCalibrationTemperature(status);
        if (degrees == 0) report(status, area.noTemperature);
    });
    return degrees;
}

void tEEPROMCalibrationManager::changePassword(tWideView oldPassword, tWideView newPassword, tStatus2& status)
{
    // The EEPROM would keep only what stands before a NUL.
    const bool isCut = newPassword.units().find(u'\0') != std::u16string_view::npos;
    // A password of five characters is refused. The check of the old one and the writing both go
    // through _whileOpen, so neither touches the EEPROM after this error.
    if (newPassword.size() > longestText || isCut) report(status, statuses::passwordTooLong);
    _checkPassword(oldPassword, status);
    _whileOpen(status, [&] {
        _whileWriting(status, [&] { _storage.writeTextItem(eepromItem::password, newPassword, status); });
    });
}

tCaseInsensitiveWString tEEPROMCalibrationManager::getCalibrationText(tStatus2& status)
{
    tCaseInsensitiveWString text;
    _whileOpen(status, [&] { text = _storage.readTextItem(eepromItem::calibrationText, status); });
    return text;
}

void tEEPROMCalibrationManager::setCalibrationText(tWideView text, tStatus2& status)
{
    _whileOpen(status, [&] {
        _whileWriting(status, [&] { _storage.writeTextItem(eepromItem::calibrationText, text, status); });
    });
    // This comes after the writing, because an error set earlier would keep _whileOpen from
    // running. A text of six characters is thus handed to the storage first, and reported then.
    if (text.size() > longestText) report(status, statuses::calibrationTextCut);
}

uint32_t tEEPROMCalibrationManager::getMaximumCalibrationTextLength(tStatus2& status)
{
    return _checkInitialized(status) ? longestText : 0;
}

uint32_t tEEPROMCalibrationManager::getCalibrationBlockValue(tStatus2& status)
{
    return _checkInitialized(status) ? _product->calibrationCaps->blockValue : 0;
}

void tEEPROMCalibrationManager::restoreExternalCalibration(tStatus2& status)
{
    _checkAdjustable(status);
    _whileOpen(status, [&] {
        // The copy gets a new checksum, and takes the place of constants that may be sound. So damaged constants must
        // not be copied.
        _storage.checkConstants(eepromItem::externalCalibrationArea, status);
        // Puts the external constants in the place of those of the self-calibration. If the check
        // before has failed, neither this nor the copy to the store does anything.
        _whileWriting(status, [&] { _storage.copyCalibrationSection(status); });
        _copyToStore(status);
    });
}

namespace
{

// The manager of most modules. It leaves the points to the calibrator that the product names.
class tKMODCartridgeCalibrationManager : public tEEPROMCalibrationManager
{
public:
    static inline tClassKey<tKMODCartridgeCalibrationManager> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tBaseMIOCalibrationManager>(this, key); }

    void adjust(const tCalibrationContext& point, tStatus2& status) override
    {
        // An adjustment needs an open session, as commit does. Collecting and resetting do not.
        if (_checkSession(status) && _checkInitialized(status)) _calibrator->adjust(point, status);
    }
    void collect(tCalibrationContext& point, tStatus2& status) override
    {
        if (_checkInitialized(status)) _calibrator->collect(point, status);
    }
    void commit(uint32_t area, tStatus2& status) override
    {
        if (_checkSession(status)) _commit(area, status);
    }
    void reset(tStatus2& status) override
    {
        if (_checkInitialized(status)) _calibrator->reset(status);
    }
    void getDataPoints(const tCalibrationContext& context, nKVVLU100::iValueReceiver& points, tStatus2& status) override
    {
        if (!_checkInitialized(status)) return;
        // Data points are an extra ability. A calibrator that can't be cast to the strategy leads
        // to a refusal.
        auto* strategy = castTo<iCalibrationDataPointStrategy>(_calibrator.get());
        strategy ? strategy->getDataPoints(context, points, status) : _refuse(status);
    }

private:
    void _initialize(tDriverProxy& module, tStatus2& status) override
    {
        // The base goes first, because it checks that the product has calibration caps, and sets
        // up the _storage that the calibrator is given.
        tEEPROMCalibrationManager::_initialize(module, status);
        if (status.isError()) return;
        _calibrator = newInstanceOf<tBaseKMODCartridgeCalibrator>(_product->calibrationCaps->calibratorClass, status);
        const tCaseInsensitiveWString name = queryDeviceName(_host, _module, status);
        // The calibrator keeps pointers to the product and to _storage. _storage belongs to the
        // base class, so it is destroyed after the calibrator.
        if (_calibrator) _calibrator->initialize(*_product, _storage, _host, name, status);
    }
    void _commit(uint32_t area, tStatus2& status)
    {
        if (!_checkInitialized(status)) return;
        // A verification brings no constants, but gives those that are there a new checksum. So damaged constants must
        // not get that far.
        if (!_product->calibrationCaps->supportsAdjustment)
            _whileOpen(status, [&] { _storage.checkConstants(area, status); });
        _calibrator->commit(area, status);
        // The calibrator has closed the storage, so it is opened again for the copy. After a
        // failed commit this does nothing, and the store isn't loaded with a half-written
        // calibration.
        _whileOpen(status, [&] { _copyToStore(status); });
    }
    void _endSession(bool commits, tStatus2& status) override
    {
        // This calls _commit and not commit, because the token is gone by now and commit would
        // refuse.
        if (commits) _commit(eepromItem::externalCalibrationArea, status);
        // reset does nothing if the status holds an error. With the status of a failed commit, the
        // calibrator would stay marked as adjusted, and a commit in the next session would write
        // constants again.
        withOwnStatus(status, [&](tStatus2& own) { reset(own); });
    }

    std::unique_ptr<tBaseKMODCartridgeCalibrator> _calibrator; // It is there once the manager is initialized.
};

// Some families of modules have a manager's name of their own, but differ only in their calibrators.
template <int family> struct tManagerOfFamily final : tKMODCartridgeCalibrationManager
{
    // Each family number makes a class of its own, with its own key. Nothing else depends on the
    // number.
    static inline tClassKey<tManagerOfFamily> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<tKMODCartridgeCalibrationManager>(this, key);
    }
};

// This is only a registered name, which can't be created.
struct tDefaultConstantKMODCartridgeCalibrationManager : tEEPROMCalibrationManager
{
    // The class stays abstract because it leaves _endSession pure.
    static inline tClassKey<tDefaultConstantKMODCartridgeCalibrationManager> ___classID;
};

// Serves a module that says it is simulated: it has no EEPROM, and was never calibrated.
class tSimulatedCalibrationManager final : public tBaseMIOCalibrationManager
{
public:
    static inline tClassKey<tSimulatedCalibrationManager> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tBaseMIOCalibrationManager>(this, key); }

    tSSTimeAbsolute getCalibrationDate(uint32_t type, tStatus2& status) override
    {
        // areaOf runs first, so an unknown type sets its own error before this one is reported.
        report(status, areaOf(type, status).noDate);
        return {};
    }
    double getCalibrationTemperature(uint32_t type, tStatus2& status) override
    {
        report(status, areaOf(type, status).noTemperature);
        return 0;
    }
    bool isSelfCalibrationSupported(tStatus2&) override { return false; }

    void openSession(tWideView, uint32_t&, tStatus2& status) override { _refuse(status); }
    void closeSession(uint32_t, uint32_t&, tStatus2& status) override { _refuse(status); }
    void changePassword(tWideView, tWideView, tStatus2& status) override { _refuse(status); }
    tCaseInsensitiveWString getCalibrationText(tStatus2& status) override
    {
        return _none<tCaseInsensitiveWString>(status);
    }
    void setCalibrationText(tWideView, tStatus2& status) override { _refuse(status); }
    uint32_t getMaximumCalibrationTextLength(tStatus2& status) override { return _none<uint32_t>(status); }
    uint32_t getCalibrationBlockValue(tStatus2& status) override { return _none<uint32_t>(status); }
    void restoreExternalCalibration(tStatus2& status) override { _refuse(status); }

private:
    template <class T> static T _none(tStatus2& status)
    {
        // The value that goes with the error is 0 or an empty text.
        _refuse(status);
        return {};
    }
};

const tAbstractRegistration<tBaseMIOCalibrationManager> base{"nKVMRX100::tBaseMIOCalibrationManager"};
const tAbstractRegistration<tDefaultConstantKMODCartridgeCalibrationManager> withDefaultConstants{
    "nKVMRX100::tDefaultConstantKMODCartridgeCalibrationManager"};
const tRegistration<tSimulatedCalibrationManager> simulated{"nKVMRX100::tSimulatedCalibrationManager"};
const tRegistration<tKMODCartridgeCalibrationManager> general{"nKVMRX100::tKMODCartridgeCalibrationManager"};
const tRegistration<tManagerOfFamily<147>> q147{"nKVMRX100::tQ147_Q148CalibrationManager"};
const tRegistration<tManagerOfFamily<149>> q149{"nKVMRX100::tQ149CalibrationManager"};
const tRegistration<tManagerOfFamily<150>> q150{"nKVMRX100::tQ150_Q151CalibrationManager"};
const tRegistration<tManagerOfFamily<152>> q152{"nKVMRX100::tQ152CalibrationManager"};
const tRegistration<tManagerOfFamily<164>> q164{"nKVMRX100::tQ164_Q168CalibrationManager"};
const tRegistration<tManagerOfFamily<180>> q180{"nKVMRX100::tQ180_Q181CalibrationManager"};
const tRegistration<tManagerOfFamily<7768>> filtering{"nKVMRX100::tAD7768CalibrationManager"};

}
}
