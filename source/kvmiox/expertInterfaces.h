// What the experts of this library ask of each other, beyond the framework's interfaces.
#pragma once

#include "kvaqxfu/iDeviceExpert.h"
#include "kvaqxfu/iTimingExpert.h"
#include "kvmiorlp/tProductDescriptor.h"

namespace nKVMEX100
{

// A device expert tells the experts below it which product it stands for.
class iCapsProvider : public virtual tObject
{
public:
    static inline tClassKey<iCapsProvider> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    virtual const nKVMRX100::tProductDescriptor* getProductDescriptor(tStatus2&) = 0;
    // Null for a chassis.
    virtual const nKVMRX100::tConnectorCaps* getCapabilityRecord(tStatus2&) = 0;
};

// A chassis's timing expert tells a synchronisation strategy which task and product it works for.
class iSyncStrategyTaskInfoProvider : public virtual tObject
{
public:
    static inline tClassKey<iSyncStrategyTaskInfoProvider> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    virtual nKVEXL200::iTaskFacade* getTaskFacade(tStatus2&) = 0;
    virtual const nKVMRX100::tProductDescriptor* getProductDescriptor(tStatus2&) = 0;
};

// A module's timing expert hands out its sub-experts, such as that of its analog trigger.
class iTimingExpertWithQueryInterface : public virtual nKVEXL200::iTimingExpert
{
public:
    static inline tClassKey<iTimingExpertWithQueryInterface> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<nKVEXL200::iTimingExpert>(this, key); }

    virtual tObject* queryInterface(const tClass&, tStatus2&) = 0;
};

// Reads a module's calibration constants for its channel experts.
class iCalibrationDataRetriever : public virtual tObject
{
public:
    static inline tClassKey<iCalibrationDataRetriever> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    virtual void initialize(nKVDVC100::IcfsObjectEZPtr configuration, const nKVMRX100::tProductDescriptor*,
                            tStatus2&) = 0;
    virtual void load(tStatus2&) = 0;
    // Appends the polynomial that scales the raw codes of the channel, lowest power first.
    virtual void getScalingCoefficients(tVector<double>& out, nKVEXL200::iChannelExpert&, tStatus2&) = 0;
};

class iAICalibrationDataRetriever : public virtual iCalibrationDataRetriever
{
public:
    static inline tClassKey<iAICalibrationDataRetriever> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iCalibrationDataRetriever>(this, key); }

    // Appends the constants themselves: offset, then gain.
    virtual void getCalibrationCoefficients(tVector<double>& out, tStatus2&) = 0;
};

// For modules that apply the constants themselves.
class iHardwareCalibrationDataRetriever : public virtual iCalibrationDataRetriever
{
public:
    static inline tClassKey<iHardwareCalibrationDataRetriever> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iCalibrationDataRetriever>(this, key); }

    virtual void getHardwareCalibrationData(nKVEXL200::iChannelExpert&, tVector<uint64_t>& out, tStatus2&) = 0;
};

}
