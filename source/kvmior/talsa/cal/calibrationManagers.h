// What the framework calibrates a module through. The driver client creates the manager that the product names. A
// calibration goes like this: openSession with a password, adjust for each point, closeSession, which stores the
// constants or drops them.
#pragma once

#include "kvmior/eeprom/tMIOEEPROMRuntimeManager.h"
#include "kvmior/talsa/cal/strategies.h"

namespace nKVMRX100
{

// Knows its product, and collects nothing. What a derived class doesn't take over is calibrationNotSupported.
class tBaseMIOCalibrationManager : public nKVCLB110::iCalibrationManager,
                                   public nKVCLB110::iCalibrationDataCollector,
                                   public nKVCLB110::iCalibrationDataPointStrategy
{
public:
    static inline tClassKey<tBaseMIOCalibrationManager> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<nKVCLB110::iCalibrationManager, iCalibrationDataCollector, iCalibrationDataPointStrategy>(this,
                                                                                                                   key);
    }

    void initialize(nKVRTL120::tDriverProxy&, tStatus2&) final;
    tObject* getInterface(const tClass&, tStatus2&) override;
    bool isSelfCalibrationSupported(tStatus2&) override;
    void selfCalibrate(tStatus2& status) override { _refuse(status); }

    void adjust(const tCalibrationContext&, tStatus2& status) override { _refuse(status); }
    void collect(tCalibrationContext&, tStatus2& status) override { _refuse(status); }
    void commit(uint32_t, tStatus2& status) override { _refuse(status); }
    void reset(tStatus2& status) override { _refuse(status); }
    void getDataPoints(const tCalibrationContext&, nKVVLU100::iValueReceiver&, tStatus2& status) override
    {
        _refuse(status);
    }

protected:
    static void _refuse(tStatus2& status) { report(status, statuses::calibrationNotSupported); }
    // What a derived class has to do for initialize. If that fails, the product is forgotten, and nothing works.
    virtual void _initialize(nKVRTL120::tDriverProxy&, tStatus2&) {}
    // When this answers true, the product is there, with its calibration caps.
    bool _checkInitialized(tStatus2&) const;

    const tProductDescriptor* _product = nullptr;
};

// Keeps passwords, dates, temperatures and a text in the module's EEPROM, and lets one session in at a time. The EEPROM
// is closed between any two operations. The passwords guard against accidents, not against people: anybody can read
// them in the EEPROM, and the second one, which opens a session too, can't be changed.
class tEEPROMCalibrationManager : public tBaseMIOCalibrationManager
{
public:
    ~tEEPROMCalibrationManager() override;

    tObject* getInterface(const tClass&, tStatus2&) override;

    void openSession(tWideView password, uint32_t& token, tStatus2&) override;
    void closeSession(uint32_t action, uint32_t& token, tStatus2&) override;
    tSSTimeAbsolute getCalibrationDate(uint32_t type, tStatus2&) override;
    double getCalibrationTemperature(uint32_t type, tStatus2&) override;
    void changePassword(tWideView oldPassword, tWideView newPassword, tStatus2&) override;
    tCaseInsensitiveWString getCalibrationText(tStatus2&) override;
    void setCalibrationText(tWideView, tStatus2&) override;
    uint32_t getMaximumCalibrationTextLength(tStatus2&) override;
    uint32_t getCalibrationBlockValue(tStatus2&) override;
    void restoreExternalCalibration(tStatus2&) override;

protected:
    void _initialize(nKVRTL120::tDriverProxy&, tStatus2&) override;
    // Stores or drops what the session has calibrated. Its token has been given back already.
    virtual void _endSession(bool commits, tStatus2&) = 0;
    bool _isSessionOpen() const { return _token != 0; }
    bool _checkSession(tStatus2&) const;
    bool _checkAdjustable(tStatus2&) const;
    void _releaseToken(tStatus2&);

    // Runs the work while the EEPROM is open, and closes it whatever becomes of the work.
    template <class Work> void _whileOpen(tStatus2& status, Work work)
    {
        if (!_checkInitialized(status)) return;
        _storage.open(status);
        if (!status.isError()) work();
        withOwnStatus(status, [&](tStatus2& own) { _storage.close(own); });
    }
    // Runs the work while the open EEPROM can be written, and ends that whatever becomes of the work.
    template <class Work> void _whileWriting(tStatus2& status, Work work)
    {
        if (status.isError()) return;
        _storage.beginWrite(status);
        work();
        withOwnStatus(status, [&](tStatus2& own) { _storage.endWrite(own); });
    }
    // Copies the open EEPROM into the store. Only then do tasks get new constants.
    void _copyToStore(tStatus2&);

    tGUID _module;
    tNarrowString _host;
    tKMODCartridgeEEPROMRuntimeManager _storage;

private:
    void _checkPassword(tWideView, tStatus2&);

    uint32_t _token = 0; // It is 0 while there is no session.
};

}
