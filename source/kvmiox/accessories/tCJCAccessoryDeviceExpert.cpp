// A terminal block with cold-junction sensors of its own tells each channel which sensor is nearest to it, and each
// sensor's channel how its voltage becomes a temperature.
#include "kvaqxfu/iAttributeRangeInitializer.h"
#include "kvaqxfu/streamProviders.h"
#include "kvkiwano/configurationStore.h"
#include "kvkiwano/statusGuards.h"
#include "kvmiox/accessories/accessoryTable.h"
#include "kvmiox/accessories/tAccessoryDeviceExpert.h"
#include "numbers/attributes.h"
#include "numbers/values.h"

using namespace nKVEXL200;
using namespace nKVMRX100;
using nKVDVC100::IcfsObjectEZPtr;
using nKVEXS200::iInputExpression;
using nKVEXS200::iInputProviderExpert;

namespace nKVMEX100
{
namespace
{

// Answers the product number of another object in the store, which a property of the entry points to.
uint32_t productOf(const IcfsObjectEZPtr& entry, uint32_t property, tStatus2& status)
{
    if (status.isError()) return 0;
    IcfsObjectEZPtr object;
    report(status, storeStatusCode(entry.getObject(property, object)));
    return getDVHAttributeU32(object, storeProperty::productID, status);
}

// The terminal block's link of a channel: of one that is wired to it, or of one of its own sensors.
class tCJCAccessoryChannelExpert final : public tAccessoryChannelExpert,
                                         public iInputProviderExpert,
                                         public iAttributeProvider
{
public:
    static inline tClassKey<tCJCAccessoryChannelExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<iInputProviderExpert, tChannelExpert>(this, key);
    }

    // Without an entry the attributes keep their defaults.
    void install(iTaskFacade&, const tAccessoryChannel*, tStatus2&);

    void exportChannelAttributes(iObjectWriter&, tStatus2&) override;
    void compile(tStatus2&) override;
    const iInputExpression* getInputExpression(bool& changed, tStatus2&) override;

    iAttribute* getAttributePtr(uint32_t, const tCaseInsensitiveWString&, tStatus2&) override { return nullptr; }
    iAttribute* getAttributePtr(uint32_t id, tStatus2& status) override
    {
        return attributeWithID(attributeList(), id, status);
    }

private:
    std::array<iAttribute*, 7> attributeList()
    {
        return listOf(&_sensorChannel, &_sensorType, &_sensorClass, &_capability, &_scaleKind, &_temperatures,
                      &_sensorValues);
    }

    iAttribute* _queryOwnAttribute(uint32_t id, tStatus2& status) override { return getAttributePtr(id, status); }
    tObject* _queryOwnInterface(const tClass& wanted, tStatus2& status) override
    {
        return !status.isError() && wanted == staticGetClass<iInputProviderExpert>() ? this : nullptr;
    }

    tTextAttribute _sensorChannel{attributes::cjcChannelName};
    tEnumAttribute _sensorType{attributes::cjcSensorType};
    tTextAttribute _sensorClass{attributes::sensorRangeInitializerClass};
    tEnumAttribute _capability{attributes::cjcCapability};
    tEnumAttribute _scaleKind{attributes::sensorScaleKind};
    tAttribute<tVector<double>> _temperatures{attributes::sensorTemperatures};
    tAttribute<tVector<double>> _sensorValues{attributes::sensorValues};
    bool _expressionChanged = false;
};

void tCJCAccessoryChannelExpert::install(iTaskFacade& task, const tAccessoryChannel* entry, tStatus2& status)
{
    for (iAttribute* attribute : attributeList()) attribute->owner = &task;
    _scaleKind.setAllValues(values::sensorScaleKind::none, status);
    _temperatures.setAllValues({}, status);
    _sensorValues.setAllValues({}, status);
    if (!entry) return;

    if (const auto initializer = newInstanceOf<iAttributeRangeInitializer>(entry->rangeInitializer, status))
        initializer->initializeRanges(*this, status);
    _sensorClass.setValueIfChanged(entry->sensorRangeInitializer, status);
    if (!entry->sensorCurve) return;

    const tVector<double> volts(entry->sensorCurve->values);
    tVector<double> degrees;
    degrees.resize(volts.size());
    for (size_t i = 0; i < degrees.size(); ++i)
        degrees[i] = entry->sensorCurve->firstTemperature + static_cast<double>(i);
    _scaleKind.setValueIfChanged(values::sensorScaleKind::table, status);
    _temperatures.setValueIfChanged(degrees, status);
    _sensorValues.setValueIfChanged(volts, status);
}

void tCJCAccessoryChannelExpert::exportChannelAttributes(iObjectWriter& out, tStatus2& status)
{
    for (const iAttribute* attribute : attributeList()) attribute->exportUserDesiredValue(out, status);
    tAccessoryChannelExpert::exportChannelAttributes(out, status);
}

void tCJCAccessoryChannelExpert::compile(tStatus2& status)
{
    const tChannelNameStatusAppender guard(_name, status);
    bool changed = false;
    getInputExpression(changed, status);
    _expressionChanged = changed;
}

// The block changes nothing about how a code becomes a value, so this is the expression of the link above. It is asked
// for anew each time: an auto-zeroed channel needs that of its ground channel, which may not be compiled yet.
const iInputExpression* tCJCAccessoryChannelExpert::getInputExpression(bool& changed, tStatus2& status)
{
    if (status.isError()) return nullptr;
    tObject* above =
        _parent ? _parent->queryChannelExpertInterfaceChainToParent(staticGetClass<iInputProviderExpert>(), status)
                : nullptr;
    auto* provider = castTo<iInputProviderExpert>(above, status);
    changed = std::exchange(_expressionChanged, false) || changed;
    return provider ? provider->getInputExpression(changed, status) : nullptr;
}

// The terminal block. The store tells onto which module it is plugged.
class tCJCAccessoryDeviceExpert final : public tAccessoryDeviceExpert
{
public:
    static inline tClassKey<tCJCAccessoryDeviceExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iDeviceExpert>(this, key); }

    void initialize(iTaskFacade& task, IcfsObjectEZPtr configuration, tStatus2& status) override
    {
        tAccessoryDeviceExpert::initialize(task, std::move(configuration), status);
        _module = getProductDescriptorByID(productOf(_configuration, storeProperty::deviceObject, status), status);
    }

    tObject* queryExpertInterface(const tClass&, tStatus2&) override { return nullptr; }

private:
    std::unique_ptr<tAccessoryChannelExpert> _newChannel(const tPhysicalChannelConfiguration& physical,
                                                         tStatus2& status) override
    {
        const uint32_t productKey = productOf(_configuration, storeProperty::accessoryObject, status);
        const tAccessoryChannel* entry = findAccessoryChannelEntry(
            productKey, physical.getPhysicalChannelNameVtrRef().front(), _module, _connector, status);
        auto channel = takeNew(new tCJCAccessoryChannelExpert, status);
        if (!status.isError()) channel->install(*_task, entry, status);
        return channel;
    }
};

const tRegistration<tCJCAccessoryDeviceExpert> deviceRegistration{"nKVMEX100::tCJCAccessoryDeviceExpert"};
const tRegistration<tCJCAccessoryChannelExpert> channelRegistration{"nKVMEX100::tCJCAccessoryChannelExpert"};

}
}
