#include "kvmior/talsa/vexon/tKMODChassisDriverInitializer.h"

#include "kvmior/askDevice.h"
#include "kvmior/tKMODCartridgeDetectionThreadBroker.h"
#include "kvrtk/driverParameters.h"

namespace nKVMRX100
{

static const tRegistration<tKMODChassisDriverInitializer> initializer{"nKVMRX100::tKMODChassisDriverInitializer"};
static const tRegistration<tKMODChassisDriverFinalizer> finalizer{"nKVMRX100::tKMODChassisDriverFinalizer"};

bool isProductEnabled(const tProductDescriptor& product, tStatus2& status)
{
    using namespace nKVRTK100;
    const bool enabled = product.enabled || getGlobalDriverParameter(driverParameters::overrideDisabledDevices,
                                                                     tRead::cached, status) != 0;
    return enabled && !status.isError();
}

void tKMODChassisDriverInitializer::initialize(nKVRTL100::tDriverProxy& chassis, tStatus2& status)
{
    const bool simulated = askIsSimulated(chassis, status);
    const tProductDescriptor* product = askProduct(chassis, status);
    if (!product || !isProductEnabled(*product, status)) return;

    tellDevice(chassis, controls::device::initializeDevice, status);
    if (!simulated && askUsesDetectionThread(chassis, status))
        tKMODCartridgeDetectionThreadBroker::instance().createDetectionThread(chassis.getDeviceGUID(), status);
}

// The initializer is long gone, and with it the knowledge whether there is a detection thread. So the broker also takes
// a chassis that has none.
void tKMODChassisDriverFinalizer::finalize(nKVRTL120::tDriverProxy& chassis, tStatus2& status)
{
    tKMODCartridgeDetectionThreadBroker::instance().destroyDetectionThread(chassis.getDeviceGUID(), status);
}

}
