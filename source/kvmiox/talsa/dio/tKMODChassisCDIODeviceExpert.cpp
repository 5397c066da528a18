#include "kvmiox/talsa/dio/tKMODChassisCDIODeviceExpert.h"

#include "kvmiox/cdio/streamBuilders.h"
#include "kvmiox/talsa/dio/chassisDIOChannels.h"
#include "kvmiox/talsa/dio/tKMODChassisCDIOImmedDigSettingsBuilder.h"
#include "kvmiox/talsa/tChassisLink.h"

using namespace nKVDGX100;
using nKVMRX100::tKMODChassisImmedDigSettings;

namespace nKVMEX100
{
namespace
{

using tPortBuilder = tKMODChassisCDIOImmedDigSettingsBuilder;

// A stream that hears when its chassis is reset.
template <class Builder> class tWithResetSentinel : public Builder
{
protected:
    void _initialize(const tDigDeviceParts& parts, tStatus2& status) override
    {
        Builder::_initialize(parts, status);
        if (!status.isError()) _sentinel.initialize(this->_parts.context(), status);
    }

    void _compile(tStatus2& status) override
    {
        Builder::_compile(status);
        _sentinel.commit(status);
    }

private:
    tResetSentinel _sentinel;
};

class tKMODChassisCDIOInputStreamSettingsBuilder final : public tWithResetSentinel<tCDIOInputStreamSettingsBuilder>
{
public:
    static inline tClassKey<tKMODChassisCDIOInputStreamSettingsBuilder> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<tCDIOInputStreamSettingsBuilder>(this, key);
    }

private:
    std::unique_ptr<nKVDGR110::tImmedDigSettings> _createImmedDigSettings(tStatus2& status) override
    {
        return newInstanceOf<tKMODChassisImmedDigSettings>(staticGetClass<tKMODChassisImmedDigSettings>(), status);
    }

    void _completeImmedDigSettings(nKVDGR110::tImmedDigSettings& settings, tStatus2& status) override
    {
        if (auto* record = castTo<tKMODChassisImmedDigSettings>(&settings, status))
            fillChassisFields(*record, _parts.context(), 0, record->lines, status);
    }
};

class tKMODChassisCDIOOutputStreamSettingsBuilder final : public tWithResetSentinel<tCDIOOutputStreamSettingsBuilder>
{
public:
    static inline tClassKey<tKMODChassisCDIOOutputStreamSettingsBuilder> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<tCDIOOutputStreamSettingsBuilder>(this, key);
    }
};

const tRegistration<tKMODChassisCDIODeviceExpert> expert{"nKVMEX100::tKMODChassisCDIODeviceExpert"};
const tRegistration<tKMODChassisCDIOInputStreamSettingsBuilder> input{
    "nKVMEX100::tKMODChassisCDIOInputStreamSettingsBuilder"};
const tRegistration<tKMODChassisCDIOOutputStreamSettingsBuilder> output{
    "nKVMEX100::tKMODChassisCDIOOutputStreamSettingsBuilder"};

}

std::unique_ptr<tImmedDigSettingsBuilder> tKMODChassisCDIODeviceExpert::_createImmedSettingsBuilder(tStatus2& status)
{
    return takeNew(new tPortBuilder, status);
}

std::unique_ptr<tDigChannelExpert> tKMODChassisCDIODeviceExpert::_createChannelExpert(tStatus2& status)
{
    return newInstanceOf<tKMODChassisDIOChannelExpert>("nKVMEX100::tKMODChassisDIOChannelExpert", status);
}

std::unique_ptr<iDigStreamBuilder> tKMODChassisCDIODeviceExpert::_createInputStreamBuilder(tStatus2& status)
{
    return newInstanceOf<iDigStreamBuilder>("nKVMEX100::tKMODChassisCDIOInputStreamSettingsBuilder", status);
}

void tKMODChassisCDIODeviceExpert::_initialize(nKVEXL200::iTaskFacade& task, nKVDVC100::IcfsObjectEZPtr configuration,
                                               tStatus2& status)
{
    tCDIODeviceExpert::_initialize(task, std::move(configuration), status);
    if (status.isError()) return;
    _statuses.initialize(digitalStatuses, _children, _deviceAttributes, status);
    _correlated.capabilities->installAttributes(tableColumn::dioDevice, _deviceAttributes, status);
}

iAttribute* tKMODChassisCDIODeviceExpert::queryDeviceAttributePtr(uint32_t id, tStatus2& status)
{
    if (_statuses.holds(id)) return _statuses.queryAttribute(id, status);
    return tCDIODeviceExpert::queryDeviceAttributePtr(id, status);
}

void tKMODChassisCDIODeviceExpert::_analyzeChannels(tStatus2& status)
{
    if (auto* ports = castTo<tPortBuilder>(_immediateBuilder.get(), status)) ports->takeSPIRecordsOfChannels(status);
}

void tKMODChassisCDIODeviceExpert::_compile(tStatus2& status)
{
    auto* ports = castTo<tPortBuilder>(_immediateBuilder.get(), status);
    if (!ports) return;
    ports->onDemand = valueOfAttribute<int32_t>(static_cast<iTimingExpert&>(*this), attributes::sampleTimingType,
                                                status) == values::sampleTimingType::onDemand;
    ports->takeSettingsOfModules(_children, status);
    tCDIODeviceExpert::_compile(status);
    ports->givePortIDsToModules(_children, status);
}

}
