// The framework's handle on a chassis: starts it, resets it with its modules, and answers questions about it. Until an
// initialize has succeeded, every operation on the chassis reports missingObject.
#pragma once

#include "kvchcu/iDMAEndpointBufferSizeAccessor.h"
#include "kvfwku/driverInterfaces.h"
#include "kvmior/tAttributeReflector.h"
#include "kvmior/tKMODChassisTempSensorController.h"
#include "kvmiorlp/tProductDescriptor.h"
#include "kvtmx5ru/tAttributeReflector.h"

#include <optional>

namespace nKVMRX100
{

class tKMODChassisDriverClient : public nKVRTL120::iDriverClient,
                                 public nKVRTL100::iDriverClientCompatibilityAdapter,
                                 public nKVCHC100::iDMAEndpointBufferSizeAccessor
{
public:
    static inline tClassKey<tKMODChassisDriverClient> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<iDriverClient, iDriverClientCompatibilityAdapter, iDMAEndpointBufferSizeAccessor>(this, key);
    }

    void initialize(nKVRTL120::tDriverProxy&, tStatus2&) override;
    void start(tStatus2&) override;
    void reset(tStatus2&) override;
    tObject* getInterface(const tClass&, tStatus2&) override;

    // The framework calls these two around a reset of the whole driver.
    void beginReset(tStatus2&) override;
    void endReset(tStatus2&) override;

    // A client asks its chassis only once.
    void getDMAEndpointBufferSizes(tVector<uint32_t>& sizes, tStatus2&) override;

protected:
    // Both answer true when the status is free of errors afterwards.
    bool checkInitialized(tStatus2&) const;
    bool checkDeviceEnabled(tStatus2&) const;

    // While a chassis resets, its modules seem to come and go. So their detection has to hold still between these two.
    void suspendDetection(tStatus2&);
    // This works under an error too.
    void resumeDetection(tStatus2&);
    // A real chassis resets its modules itself. Those of a simulated one are reset here, through their own clients.
    void resetModules(tStatus2&);

    const tProductDescriptor* _product = nullptr; // It is null until the chassis is initialized.
    std::unique_ptr<nKVRTL120::tDriverProxy> _proxy;
    bool _isSimulated = false;
    tAttributeReflector _attributes;

private:
    bool _hasDetectionThread = false;
    std::optional<tVector<uint32_t>> _dmaBufferSizes;
    nKVTMX5R100::tAttributeReflector _timingChipAttributes;
    tKMODChassisTempSensorController _temperatureSensors;
};

}
