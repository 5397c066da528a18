// Tells a channel's wiring in the terms of the connector or terminal block that the user has before them: its name,
// and the numbers or labels of its pins.
#include "kvkiwano/configurationStore.h"
#include "kvkiwano/format.h"
#include "kvmiorlp/tKMODCartridgeCaps.h"
#include "kvmiox/accessories/accessoryTable.h"
#include "kvmiox/accessories/tAccessoryDeviceExpert.h"
#include "numbers/attributes.h"

using namespace nKVEXL200;
using namespace nKVMRX100;

namespace nKVMEX100
{
namespace
{

// Reads the number at the beginning of a text. What follows the digits doesn't matter, and a text without digits is 0.
int32_t leadingNumber(tWideView text)
{
    text = text.substr(text.units().find_first_not_of(u" \t\n\v\f\r"));
    const bool isNegative = text.startsWith(u"-");
    int64_t number = 0;
    for (size_t i = isNegative; i < text.size() && text[i] >= u'0' && text[i] <= u'9'; ++i)
        number = std::min<int64_t>(number * 10 + (text[i] - u'0'), INT32_MAX);
    return static_cast<int32_t>(isNegative ? -number : number);
}

// The connector's link of a channel. The module names terminals by their pins, and this translates them to what the
// user reads on the connector.
class tConnectionChannelExpert final : public tAccessoryChannelExpert
{
public:
    tConnectionChannelExpert(uint32_t productKey, const tProductDescriptor* module, const tConnectorCaps* connector)
        : _productKey(productKey), _module(module), _connector(connector)
    {}

private:
    // Most tasks never ask for the wiring, so these are made at the first question.
    struct tWiring : tPlatformAllocated
    {
        auto attributeList() { return listOf(&positive, &negative, &label, &connectorName); }

        tTextAttribute positive{attributes::wiringPositiveInput};
        tTextAttribute negative{attributes::wiringNegativeInput};
        tTextAttribute label{attributes::wiringLabel};
        tTextAttribute connectorName{attributes::wiringConnectorName};
    };

    tObject* _queryOwnInterface(const tClass&, tStatus2&) override { return nullptr; }
    iAttribute* _queryOwnAttribute(uint32_t id, tStatus2&) override;
    void setUp(tStatus2&);
    void translatePin(const tAccessory&, const tCaseInsensitiveWString& pin, tTextAttribute& own, tStatus2&);
    void translateNegative(const tAccessory&, const tCaseInsensitiveWString& terminal, tStatus2&);

    const uint32_t _productKey;
    const tProductDescriptor* const _module;
    const tConnectorCaps* const _connector;
    std::unique_ptr<tWiring> _wiring;
    bool _isSetUp = false; // After a failure the next question tries again.
};

iAttribute* tConnectionChannelExpert::_queryOwnAttribute(uint32_t id, tStatus2& status)
{
    if (id != attributes::wiringPositiveInput && id != attributes::wiringNegativeInput &&
        id != attributes::wiringLabel && id != attributes::wiringConnectorName)
        return nullptr;
    if (!_isSetUp) setUp(status);
    return _isSetUp ? attributeWithID(_wiring->attributeList(), id, status) : nullptr;
}

// Asks the module for each name, by the same attribute of the link above, and stores the translation.
void tConnectionChannelExpert::setUp(tStatus2& status)
{
    if (!_wiring) _wiring = takeNew(new tWiring, status);
    if (!_wiring) return;
    for (iAttribute* attribute : _wiring->attributeList())
    {
        attribute->owner = _task;
        attribute->readOnly = true;
    }
    const tAccessory* accessory = findAccessoryTableRow(_productKey, _module, _connector, status);
    if (!accessory) return;

    const auto ofModule = [&](const tTextAttribute& own) {
        return valueOfAttribute<tCaseInsensitiveWString>(*_parent, own.getID(), status);
    };
    const tCaseInsensitiveWString name = ofModule(_wiring->connectorName);
    _wiring->connectorName.setAllValues(name.empty() ? accessory->name : name, status);
    translatePin(*accessory, ofModule(_wiring->positive), _wiring->positive, status);
    _wiring->label.setValueIfChanged(ofModule(_wiring->label), status);
    translateNegative(*accessory, ofModule(_wiring->negative), status);
    _isSetUp = !status.isError();
}

// On a connector with labels, a pin that has none isn't for the user to connect, and its name stays empty.
void tConnectionChannelExpert::translatePin(const tAccessory& accessory, const tCaseInsensitiveWString& pin,
                                            tTextAttribute& own, tStatus2& status)
{
    if (accessory.pinLabels.empty())
        own.setValueIfChanged(pin, status);
    else if (const char16_t* label = accessory.labelOf(leadingNumber(pin)))
        own.setValueIfChanged(label, status);
}

// The module names the ground of channel n "AIGND/n"; only the connector knows which pin that is.
void tConnectionChannelExpert::translateNegative(const tAccessory& accessory, const tCaseInsensitiveWString& terminal,
                                                 tStatus2& status)
{
    constexpr tWideView ground = u"AIGND/";
    if (!terminal.startsWith(ground)) return translatePin(accessory, terminal, _wiring->negative, status);

    const auto channel = static_cast<size_t>(leadingNumber(terminal.substr(ground.size())));
    char16_t pin[16];
    const bool isKnown = channel < accessory.commonPins.size() &&
                         nKVKIWANO_1_0::formatWide(pin, "%d", accessory.commonPins[channel]) > 0;
    _wiring->negative.setValueIfChanged(isKnown ? pin : terminal, status);
}

// The connector. It also tells accessories that are plugged onto it which module they belong to.
class tConnectionDeviceExpert final : public tAccessoryDeviceExpert, public iCapsProvider
{
public:
    static inline tClassKey<tConnectionDeviceExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iCapsProvider, iDeviceExpert>(this, key); }

    tObject* queryExpertInterface(const tClass& wanted, tStatus2& status) override
    {
        return !status.isError() && wanted == staticGetClass<iCapsProvider>() ? this : nullptr;
    }

    using tAccessoryDeviceExpert::queryDeviceAttributePtr;
    iAttribute* queryDeviceAttributePtr(uint32_t id, const tCaseInsensitiveWString&, tStatus2& status) override
    {
        return queryDeviceAttributePtr(id, status);
    }

    const tProductDescriptor* getProductDescriptor(tStatus2&) override { return _module; }
    const tConnectorCaps* getCapabilityRecord(tStatus2&) override { return _connector; }

private:
    std::unique_ptr<tAccessoryChannelExpert> _newChannel(const tPhysicalChannelConfiguration&,
                                                         tStatus2& status) override
    {
        const uint32_t productKey = getDVHAttributeU32(_configuration, storeProperty::productID, status);
        return takeNew(new tConnectionChannelExpert(productKey, _module, _connector), status);
    }
};

const tRegistration<tConnectionDeviceExpert> registration{"nKVMEX100::tConnectionDeviceExpert"};

}
}
