// The suppliers of a point's samples. Each runs one short task for a point, on the host that it was given, and leaves
// its samples as point data.
#pragma once

#include "kvmior/talsa/cal/strategies.h"

namespace nKVMRX100
{

// Reads analog inputs.
class tAIDataSupplier final : public iCalDataSupplier
{
public:
    explicit tAIDataSupplier(tNarrowView host) : _host(host) {}
    void supply(const tCalibrationContext&, tPointData&, tStatus2&) override;
    // The channels of the last point, in the order of its lists.
    std::span<const tCaseInsensitiveWString> channelNames() const { return _task.channelNames(); }

private:
    const tNarrowString _host;
    nKVCLBP4MRX100::tAITaskFacade _task;
};

// Drives a power supply to the point's setpoints, and takes that back whatever happens.
class tAIPwrDataSupplier final : public iCalDataSupplier
{
public:
    tAIPwrDataSupplier(const tPowerCaps& caps, tNarrowView host) : _caps(caps), _host(host) {}
    void supply(const tCalibrationContext&, tPointData&, tStatus2&) override;

private:
    void _takePoint(const tCalibrationContext&, tPointData&, tStatus2&);

    const tPowerCaps& _caps;
    const tNarrowString _host;
    nKVCLBP4MRX100::tPwrTaskFacade _task;
};

// Calibrates an output in pairs of steps. An output step puts out a code, and the measurement step after it brings what
// the reference meter read.
class tAODataSupplier final : public iCalDataSupplier
{
public:
    explicit tAODataSupplier(tNarrowView host) : _host(host) {}
    void supply(const tCalibrationContext&, tPointData&, tStatus2&) override;

private:
    const tNarrowString _host;
    nKVCLBP4MRX100::tAOTaskFacade _task;
};

}
