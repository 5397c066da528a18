/*
 * Makes a firmware manager that knows nothing but which chassis it belongs to.
 */
#include "kvcnru/tDeviceFirmwareManagerFactory.h"

namespace nKVCNR100::tDeviceFirmwareManagerFactory
{
namespace
{

struct tFirmwareManager final : nKVTDM100::iDeviceFirmwareManager2
{
    explicit tFirmwareManager(const tGUID& itsChassis) : chassis(itsChassis) {}
    tGUID getDeviceGUID() const override { return chassis; }

    // A copy, so the manager doesn't depend on the caller's identifier after create returns.
    const tGUID chassis;
};

}

std::unique_ptr<nKVTDM100::iDeviceFirmwareManager2> create(const tGUID& chassis, tStatus2& status)
{
    if (status.isError()) return nullptr;
    return takeNew(new tFirmwareManager(chassis), status);
}

}
