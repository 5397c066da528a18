// How the framework reaches the calibration of a device: its driver client is the broker of a manager, which keeps
// dates, passwords and constants in a storage. The library has classes for all of these.
#pragma once

#include "kvaqxfu/tCalibrationContext.h"
#include "kvfwku/tDriverProxy.h"
#include "kvobxu/tClass.h"

namespace nKVCLB100
{

// Everything that can be asked of a device's calibration as a whole. Where an operation takes a type, 0 is the
// self-calibration and 1 the external one.
class iCalibrationManager : public virtual tObject
{
public:
    static tClassKey<iCalibrationManager> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // Begins a session, in which the external calibration can be changed. The token stands for it until it is closed.
    virtual void openSession(tWideView password, uint32_t& token, tStatus2&) = 0;
    // Ends the session. Action 0 commits what was changed, any other discards it.
    virtual void closeSession(uint32_t action, uint32_t& token, tStatus2&) = 0;
    virtual tSSTimeAbsolute getCalibrationDate(uint32_t type, tStatus2&) = 0;
    // Degrees Celsius at the time of the calibration.
    virtual double getCalibrationTemperature(uint32_t type, tStatus2&) = 0;
    virtual void changePassword(tWideView oldPassword, tWideView newPassword, tStatus2&) = 0;
    // A text that the user may keep with the calibration.
    virtual tCaseInsensitiveWString getCalibrationText(tStatus2&) = 0;
    virtual void setCalibrationText(tWideView, tStatus2&) = 0;
    virtual uint32_t getMaximumCalibrationTextLength(tStatus2&) = 0;
    virtual bool isSelfCalibrationSupported(tStatus2&) = 0;
    // Has the device calibrate itself by its own references.
    virtual void selfCalibrate(tStatus2&) = 0;
    virtual uint32_t getCalibrationBlockValue(tStatus2&) = 0;
    // Drops what self-calibration has changed.
    virtual void restoreExternalCalibration(tStatus2&) = 0;
};

// Offered by the driver client of a device that can be calibrated.
class iCalibrationManagerBroker : public virtual tObject
{
public:
    static tClassKey<iCalibrationManagerBroker> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // The manager lives until it is destroyed here, also beyond its broker.
    virtual iCalibrationManager* createCalibrationManager(tStatus2&) = 0;
    // Destroys the manager that was created last.
    virtual void destroyCalibrationManager(tStatus2&) = 0;
};

// Marks a device whose calibration depends on its temperature.
class iCalibrationTemperature : public virtual tObject
{
public:
    static tClassKey<iCalibrationTemperature> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }
};

}

namespace nKVCLB110
{

// A manager that the framework initializes with a way to the device, and asks for what it offers besides.
class iCalibrationManager : public nKVCLB100::iCalibrationManager
{
public:
    static tClassKey<iCalibrationManager> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<nKVCLB100::iCalibrationManager>(this, key);
    }

    // Once, and before all else. The proxy is only lent.
    virtual void initialize(nKVRTL120::tDriverProxy&, tStatus2&) = 0;
    // Null, without an error, for an interface that it doesn't offer.
    virtual tObject* getInterface(const tClass&, tStatus2&) = 0;
};

// Where a manager keeps dates and constants: the EEPROM of the module. It has an area for the self-calibration and one
// for the external calibration.
class iCalibrationStorage : public virtual tObject
{
public:
    static tClassKey<iCalibrationStorage> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // Opens the storage, and closes an open one first.
    virtual void open(tStatus2&) = 0;
    virtual void close(tStatus2&) = 0;
    // Selects the area of the accesses that follow, by eepromItem. It stays selected when the storage is closed.
    virtual void setCalibrationType(uint32_t area, tStatus2&) = 0;
    virtual uint32_t getCalibrationType(tStatus2&) = 0;
    virtual void beginRead(tStatus2&) = 0;
    virtual void beginWrite(tStatus2&) = 0;
    // Ends writing, and reading too.
    virtual void endWrite(tStatus2&) = 0;
    // Brings the checksums up to date.
    virtual void commitWrites(tStatus2&) = 0;
    // Copies the external calibration over the self-calibration, and commits the writes.
    virtual void copyCalibrationSection(tStatus2&) = 0;
    // Writes a value to the place that the context's keys select.
    virtual void writeValue(const tCalibrationContext&, const nKVVLU100::iValue&, tStatus2&) = 0;
    virtual uint32_t getImageSize(tStatus2&) = 0;
};

// Adjusts a device: takes the points of a calibration one by one, and stores what follows from them.
class iCalibrationDataCollector : public virtual tObject
{
public:
    static tClassKey<iCalibrationDataCollector> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // Takes a point, for which the device has to be set up as the context tells.
    virtual void adjust(const tCalibrationContext& point, tStatus2&) = 0;
    // Forgets the points.
    virtual void reset(tStatus2&) = 0;
    // Computes the constants, and writes them into an area of the storage, by eepromItem.
    virtual void commit(uint32_t area, tStatus2&) = 0;
    // Does the measuring part of adjust(). It adds the settings of the acquisition to the context.
    virtual void collect(tCalibrationContext& point, tStatus2&) = 0;
};

// Tells the reference values at which a device wants to be calibrated.
class iCalibrationDataPointStrategy : public virtual tObject
{
public:
    static tClassKey<iCalibrationDataPointStrategy> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    virtual void getDataPoints(const tCalibrationContext&, nKVVLU100::iValueReceiver&, tStatus2&) = 0;
};

// Measures what the leads of thermocouples add, and keeps that as the lead offset of the task's channels.
class iThermocoupleLeadOffsetNullingCalibration : public virtual tObject
{
public:
    static tClassKey<iThermocoupleLeadOffsetNullingCalibration> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    virtual void performLeadOffsetNulling(tObject& task, std::span<const tCaseInsensitiveWString> channels,
                                          tStatus2&) = 0;
};

}
