// How the framework reaches the calibration of a device: its driver client is the broker of a manager, which keeps
// dates, passwords and constants in a storage.
#pragma once

#include "kvaqxfu/tCalibrationContext.h"
#include "kvfwku/tDriverProxy.h"
#include "kvobxu/tClass.h"

namespace nKVCLB100
{

// Where an operation takes a type, 0 is the self-calibration and 1 the external one.
class iCalibrationManager : public virtual tObject
{
public:
    static tClassKey<iCalibrationManager> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    virtual void openSession(tWideView password, uint32_t& token, tStatus2&) = 0;
    // Action 0 commits, any other discards.
    virtual void closeSession(uint32_t action, uint32_t& token, tStatus2&) = 0;
    virtual tSSTimeAbsolute getCalibrationDate(uint32_t type, tStatus2&) = 0;
    virtual double getCalibrationTemperature(uint32_t type, tStatus2&) = 0;
    virtual void changePassword(tWideView oldPassword, tWideView newPassword, tStatus2&) = 0;
    virtual tCaseInsensitiveWString getCalibrationText(tStatus2&) = 0;
    virtual void setCalibrationText(tWideView, tStatus2&) = 0;
    virtual uint32_t getMaximumCalibrationTextLength(tStatus2&) = 0;
    virtual bool isSelfCalibrationSupported(tStatus2&) = 0;
    virtual void selfCalibrate(tStatus2&) = 0;
    virtual uint32_t getCalibrationBlockValue(tStatus2&) = 0;
    virtual void restoreExternalCalibration(tStatus2&) = 0;
};

class iCalibrationManagerBroker : public virtual tObject
{
public:
    static tClassKey<iCalibrationManagerBroker> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // The manager lives until it is destroyed here, also beyond its broker.
    virtual iCalibrationManager* createCalibrationManager(tStatus2&) = 0;
    // The one that was created last.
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

class iCalibrationManager : public nKVCLB100::iCalibrationManager
{
public:
    static tClassKey<iCalibrationManager> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<nKVCLB100::iCalibrationManager>(this, key);
    }

    // Once, before all else. The proxy is only lent.
    virtual void initialize(nKVRTL120::tDriverProxy&, tStatus2&) = 0;
    // Null, without an error, for an interface that it doesn't offer.
    virtual tObject* getInterface(const tClass&, tStatus2&) = 0;
};

// Has an area for the self-calibration and one for the external calibration.
class iCalibrationStorage : public virtual tObject
{
public:
    static tClassKey<iCalibrationStorage> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // Closes an open one first.
    virtual void open(tStatus2&) = 0;
    virtual void close(tStatus2&) = 0;
    // The area of the accesses that follow, by eepromItem. It stays selected when the storage is closed.
    virtual void setCalibrationType(uint32_t area, tStatus2&) = 0;
    virtual uint32_t getCalibrationType(tStatus2&) = 0;
    virtual void beginRead(tStatus2&) = 0;
    virtual void beginWrite(tStatus2&) = 0;
    // Ends reading too.
    virtual void endWrite(tStatus2&) = 0;
    // Brings the checksums up to date.
    virtual void commitWrites(tStatus2&) = 0;
    // The external calibration over the self-calibration. Commits the writes.
    virtual void copyCalibrationSection(tStatus2&) = 0;
    // To the place that the context's keys select.
    virtual void writeValue(const tCalibrationContext&, const nKVVLU100::iValue&, tStatus2&) = 0;
    virtual uint32_t getImageSize(tStatus2&) = 0;
};

// Takes the points of a calibration one by one, and stores what follows from them.
class iCalibrationDataCollector : public virtual tObject
{
public:
    static tClassKey<iCalibrationDataCollector> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    virtual void adjust(const tCalibrationContext& point, tStatus2&) = 0;
    // Forgets the points.
    virtual void reset(tStatus2&) = 0;
    // Into an area of the storage, by eepromItem.
    virtual void commit(uint32_t area, tStatus2&) = 0;
    // The measuring part of adjust. It adds the settings of the acquisition to the context.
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
