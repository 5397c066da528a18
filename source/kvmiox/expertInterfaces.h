// What the experts of this library ask of each other, beyond the framework's interfaces. An expert asks another for one
// of these by its class, and gets null when it doesn't offer it.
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
    // Answers the connector of a module, and null for a chassis.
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

// Reads a module's calibration constants for its channel experts, which need them to turn raw codes into volts and
// back. The module's caps name the class. It is initialized and loaded once, and then answers for all channels.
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

// A retriever of analog inputs that can also tell the constants as they are stored.
class iAICalibrationDataRetriever : public virtual iCalibrationDataRetriever
{
public:
    static inline tClassKey<iAICalibrationDataRetriever> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iCalibrationDataRetriever>(this, key); }

    // Appends the offset, and then the gain.
    virtual void getCalibrationCoefficients(tVector<double>& out, tStatus2&) = 0;
};

// A retriever for modules that correct their codes themselves, and need the constants in their settings record.
class iHardwareCalibrationDataRetriever : public virtual iCalibrationDataRetriever
{
public:
    static inline tClassKey<iHardwareCalibrationDataRetriever> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iCalibrationDataRetriever>(this, key); }

    virtual void getHardwareCalibrationData(nKVEXL200::iChannelExpert&, tVector<uint64_t>& out, tStatus2&) = 0;
};

}
