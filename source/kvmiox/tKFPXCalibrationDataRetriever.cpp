#include "kvmiox/tKFPXCalibrationDataRetriever.h"

#include "kvdiagu/tReport.h"
#include "kvkiwano/configurationStore.h"
#include "kvmiop/tKFPX_EEPROMDataRetriever.h"
#include "kvmiorlp/inputConstants.h"
#include "kvmiox/attributeAccess.h"
#include "numbers/attributes.h"

#include <cmath>

using namespace nKVMRX100;

namespace nKVMEX100
{

void tKFPXCalibrationDataRetriever::initialize(nKVDVC100::IcfsObjectEZPtr configuration,
                                               const tProductDescriptor* product, tStatus2& status)
{
    if (!product || !product->calibrationCaps) report(status, statuses::internalFault);
    if (status.isError()) return;
    report(status, storeStatusCode(configuration.getGUID(_device)));
    _isSimulated = getDVHAttributeU32(configuration, storeProperty::isSimulated, status) != 0;
    if (status.isError()) return;
    _configuration = std::move(configuration);
    _product = product;
}

// An image that was never stored is as unreadable as an empty one. Any other trouble with the store keeps its own code.
tVector<uint8_t> tKFPXCalibrationDataRetriever::_storedImage(tStatus2& status) const
{
    nKVDVC100::IcfsObjectEZPtr capability;
    tVector<uint8_t> image;
    int32_t result = _configuration.getCapabilityByCLSID(nKVDVC100::calibrationCapability, capability);
    if (result >= 0) result = capability.getBlob(storeProperty::capabilityData, image);

    const bool isMissing = result == storeResult::objectNotFound || result == storeResult::propertyNotFound;
    if (!isMissing) report(status, storeStatusCode(result));
    if (image.empty()) _reportUnreadable(status);
    return image;
}

void tKFPXCalibrationDataRetriever::load(tStatus2& status)
{
    if (!_product) report(status, statuses::internalFault);
    if (status.isError()) return;
    _calibrationData.clear();
    // A power module applies its constants itself, so there is nothing to load.
    if (_isSimulated || _product->powerCaps) return;

    const tVector<uint8_t> bytes = _storedImage(status);
    if (status.isError()) return;
    withOwnStatus(status, [&](tStatus2& own) {
        const auto place = nKVMDP100::locateConstants(bytes, _device, own);
        _calibrationData.appendAll(std::span(bytes).subspan(place.address, place.size));
        // To the user an image that points beyond its own end is as unreadable as any other.
        if (own.code() != statuses::imageAddressOutOfRange) return;
        own = {};
        _reportUnreadable(own);
    });
    checkAllocation(_calibrationData, status);
}

auto tKFPXCalibrationDataRetriever::_constants(size_t entry, int32_t gainExponent, int32_t offsetExponent,
                                               tStatus2& status) const -> tConstants
{
    int32_t offset = 0;
    uint32_t gain = 0;
    if (entry < _calibrationData.size() / constantsEntryBytes)
    {
        const auto bytes = std::span(_calibrationData).subspan(entry * constantsEntryBytes);
        offset = nKVMDP100::readI32(bytes, status);
        gain = static_cast<uint32_t>(nKVMDP100::readI32(bytes.subspan(sizeof offset), status));
    }
    if (gain == 0) _reportUnreadable(status);
    return {gain * std::pow(10.0, gainExponent), offset * std::pow(10.0, offsetExponent)};
}

void tKFPXCalibrationDataRetriever::_reportUnreadable(tStatus2& status) const
{
    report(status, statuses::eepromUnreadable).item(reportItem::deviceGUID, _device);
}

std::optional<size_t> tKFPXCalibrationDataRetriever::_channelNumberOf(nKVEXL200::iChannelExpert& channel,
                                                                      tChannelList candidates, tStatus2& status)
{
    const auto* fullName = typedAttribute<tCaseInsensitiveWString>(channel, attributes::physicalChannelName, status);
    if (!fullName) return {};
    const tWideView name = fullName->currentValue;
    for (const tChannelCaps& caps : candidates)
        if (name.substr(name.find(u"/") + 1) == tWideView(caps.name)) return caps.index;
    return {};
}

void tKFPXCalibrationDataRetriever::_appendLine(tVector<double>& out, double offset, double gain, tStatus2& status)
{
    if (status.isError()) return;
    out.append(offset);
    out.append(gain);
    checkAllocation(out, status);
}

}
