// The framework's update service tells this class which network chassis it works on, and this tells the connection
// library. A chassis that can't be described is passed over in silence. Only the lack of its address reaches the
// caller.
#include "kvcnru/tChassisReserver.h"
#include "kvdvcu/iOvraClientUpdateResourceProvider.h"
#include "kvkiwano/configurationStore.h"
#include "kvkiwano/textConversions.h"
#include "kvobxu/tClass.h"
#include "numbers/values.h"

using nKVDVC100::IcfsObjectEZPtr;

namespace nKVMRX100
{
namespace
{

tCaseInsensitiveWString readText(const IcfsObjectEZPtr& object, uint32_t id, tStatus2& status)
{
    tCaseInsensitiveWString text;
    if (!status.isError()) report(status, storeStatusCode(object.getAttributeString(id, text)));
    return text;
}

// "1.2.3.4" gives 0x04030201. A part that is missing is 0.
uint32_t parseFirmwareVersion(tWideView text, tStatus2& status)
{
    tNarrowString narrow;
    for (const char16_t unit : text) narrow.append(static_cast<char>(unit));
    if (!checkAllocation(narrow, status)) return 0;
    uint32_t word = 0;
    const char* field = narrow.c_str();
    for (uint32_t shift = 0; shift < 32; shift += 8)
    {
        char* end = nullptr;
        word |= uint32_t{static_cast<uint8_t>(std::strtol(field, &end, 10))} << shift;
        if (end == field || *end != '.') break;
        field = end + 1;
    }
    return word;
}

uint32_t readFirmwareVersion(const IcfsObjectEZPtr& device, tStatus2& status)
{
    tVector<IcfsObjectEZPtr> components;
    if (!status.isError()) report(status, storeStatusCode(device.getObjects(storeProperty::components, components)));
    for (const IcfsObjectEZPtr& component : components)
        if (getDVHAttributeU32(component, storeProperty::componentKind, status) ==
            values::componentKind::firmwareComponent)
            return parseFirmwareVersion(readText(component, storeProperty::firmwareVersion, status), status);
    report(status, statuses::missingObject);
    return 0;
}

uint32_t readAddressValue(const IcfsObjectEZPtr& device, tStatus2& status)
{
    IcfsObjectEZPtr owner;
    const int32_t result = device.getObject(storeProperty::addressOwner, owner);
    if (result != storeResult::propertyNotFound) report(status, storeStatusCode(result));
    return getDVHAttributeU32(owner, storeProperty::addressValue, status);
}

// Describes one chassis to the connection library. What goes wrong stays in a status of its own.
class tRegistrationOfChassis
{
public:
    explicit tRegistrationOfChassis(const IcfsObjectEZPtr& device) : _device(device) {}

    bool isReal()
    {
        return getDVHAttributeU32(_device, storeProperty::isSimulated, _status) == 0 && !_status.isError();
    }
    bool hasRequest()
    {
        const uint32_t request = getDVHAttributeU32(_device, storeProperty::deviceReservationRequest, _status);
        return request == values::reservationRequest::reserve || request == values::reservationRequest::release;
    }

    void add(tStatus2& callersStatus)
    {
        _identify();
        const uint32_t firmware = readFirmwareVersion(_device, _status);
        const tCaseInsensitiveWString address = readText(_device, storeProperty::addressText, _status);
        uint32_t addressValue = 0;
        withOwnStatus(callersStatus, [&](tStatus2& own) { addressValue = readAddressValue(_device, own); });
        nKVCNR100::tChassisReserver::addChassis(_productID, _identity, firmware, address, addressValue, _status);
    }

    // The answer is true when it succeeded.
    bool remove()
    {
        _identify();
        nKVCNR100::tChassisReserver::removeChassis(_productID, _identity, _status);
        return !_status.isError();
    }

private:
    void _identify()
    {
        if (_status.isError() || !_identity.empty()) return;
        tGUID guid;
        report(_status, storeStatusCode(_device.getClassAttributeU32(storeProperty::classProductID, _productID)));
        report(_status, storeStatusCode(_device.getGUID(guid)));
        convertMultiByteToWide(tNarrowString::joined({"{", guid.toString().data(), "}"}), _identity, _status);
    }

    const IcfsObjectEZPtr& _device;
    tStatus2 _status;
    uint32_t _productID = 0;
    tCaseInsensitiveWString _identity;
};

class tOrlenOvraClientUpdateResourceProvider final : public nKVRSC100::iOvraClientUpdateResourceProvider
{
public:
    static inline tClassKey<tOrlenOvraClientUpdateResourceProvider> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<iOvraClientUpdateResourceProvider>(this, key);
    }

    void registerResources(tDevices devices, tStatus2& status) override
    {
        if (status.isError()) return;
        for (const IcfsObjectEZPtr& device : devices)
            if (tRegistrationOfChassis chassis(device); chassis.isReal()) chassis.add(status);
    }

    void releaseResources(tDevices devices, tStatus2& status) override
    {
        if (status.isError()) return;
        for (const IcfsObjectEZPtr& device : devices)
            if (tRegistrationOfChassis chassis(device); chassis.isReal()) chassis.remove();
    }

    // A chassis that is to be reserved or released is registered afresh.
    void acquireResources(std::span<const tChange> changes, tStatus2& status) override
    {
        if (status.isError()) return;
        for (const tChange& change : changes)
        {
            tRegistrationOfChassis chassis(change.device);
            if (chassis.isReal() && std::ranges::count(change.properties, storeProperty::deviceReservationRequest) &&
                chassis.hasRequest() && chassis.remove())
                chassis.add(status);
        }
    }
};

const tRegistration<tOrlenOvraClientUpdateResourceProvider> registration{
    "nKVMRX100::tOrlenOvraClientUpdateResourceProvider"};

}
}
