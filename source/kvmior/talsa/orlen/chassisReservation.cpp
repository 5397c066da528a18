/*
 * Collects what it takes to reserve a chassis on the network and to talk to it. requestReservation
 * has fillReservationInfo turn the product's capabilities into version texts and file paths, and
 * hands them to the reserver. The other functions are independent helpers: they choose the network
 * kind, read the timeout, save the reservation flag, find the chassis's address and send that
 * address to its driver. No state is kept between calls.
 */
#include "kvmior/talsa/orlen/chassisReservation.h"

#include "kvcnru/tChassisIPAddressRetriever.h"
#include "kvfwku/parameterBlocks.h"
#include "kvkiwano/frameworkSettings.h"
#include "kvkiwano/numberText.h"
#include "kvrtk/driverParameters.h"
#include "numbers/controls.h"

#include <bit>

namespace nKVMRX100
{
namespace
{

tNarrowString formatHexWord(uint32_t word, tStatus2& status)
{
    // Eight digits and the null at the end, which the conversion to text below relies on.
    char digits[9];
    nKVKIWANO_1_0::unsignedToHex8(digits, word);
    tNarrowString text = tNarrowString::joined({"0x", static_cast<const char*>(digits)});
    checkAllocation(text, status);
    return text;
}

// The files stand below the framework's directory. The path is empty for a product without such a file.
tCaseInsensitiveWString buildFirmwareFilePath(const char* name, tStatus2& status)
{
    tCaseInsensitiveWString path;
    // An empty path isn't an error here. fillReservationInfo uses it to tell that there is no
    // image.
    if (!name || !*name) return path;
    withPlainStatus(status, [&](tPlainStatus& plain) { nKVKIWANO_1_0::getInstallPath(path, plain); });
    if (status.isError()) return {};
    path.append(u"fpgaFiles\\");
    // Without the cast, a letter above 127 would be sign-extended where char is signed: 0xE9 would
    // become 0xFFE9.
    for (const char letter : std::string_view(name)) path.append(static_cast<uint8_t>(letter));
    std::replace(path.data(), path.data() + path.size(), u'/', u'\\');
    checkAllocation(path, status);
    return path;
}

}

uint32_t networkKindOf(const tProductDescriptor& product, uint32_t otherwise)
{
    // The fallback applies both to a product without busCaps and to one whose busCaps name no
    // network kind.
    return product.busCaps ? product.busCaps->networkKind.value_or(otherwise) : otherwise;
}

uint32_t readConnectionTimeout(tStatus2& status)
{
    using namespace nKVRTK100;
    return getGlobalDriverParameter(driverParameters::connectionTimeout, tRead::fresh, status);
}

void fillReservationInfo(const tProductDescriptor& product, nKVCNR100::tReservationInfo& info, tStatus2& status)
{
    if (!product.chassisFirmwareCaps || !product.chassisCaps) report(status, statuses::missingObject);
    if (status.isError()) return;
    const tChassisFirmwareCaps& firmware = *product.chassisFirmwareCaps;
    info.firmwareVersion = formatHexWord(firmware.firmwareVersion, status);
    info.driverVersion = formatHexWord(versionWord::currentVersion, status);
    info.reservationVersion = formatHexWord(versionWord::reservationVersion, status);
    info.fpgaPath = buildFirmwareFilePath(firmware.fpgaFile, status);
    info.firmwareImagePath = buildFirmwareFilePath(firmware.firmwareFile, status);
    // Needs the path from the line before. Without an image file the version is formatted from 0,
    // so path and version agree.
    info.firmwareImageVersion =
        formatHexWord(info.firmwareImagePath.empty() ? 0 : versionWord::firmwareImageVersion, status);
    info.slotPositions = product.chassisCaps->slotPositions;
}

void requestReservation(const tGUID& chassis, uint32_t flags, uint32_t timeout, const tProductDescriptor& product,
                        uint32_t networkKind, tStatus2& status)
{
    nKVCNR100::tReservationInfo info;
    fillReservationInfo(product, info, status);
    nKVCNR100::tChassisReserver::reserveChassis(chassis, flags, timeout, info, networkKind, status);
}

void saveReservationFlag(nKVRSC100::tStorageSession& store, const tGUID& chassis, bool isHeld, tStatus2& status)
{
    store.setAttributeU32(chassis, storeProperty::reservationFlag, isHeld, status);
    store.save(status);
}

tSockAddrStorage getPreferredChassisAddress(const tGUID& chassis, uint32_t networkKind, uint32_t addressOption,
                                            tStatus2& status)
{
    // This compiles only while both address types have the same size and can be copied bytewise.
    return std::bit_cast<tSockAddrStorage>(
        nKVCNR100::tChassisIPAddressRetriever::getPreferredSocketAddress(chassis, networkKind, addressOption, status));
}

uint32_t sendWithAddress(nKVRTL120::tDriverProxy& chassis, uint32_t code, const tSockAddrStorage& address,
                         tStatus2& status)
{
    // The zeros cover what writeExternal may leave unwritten, and give the result when no answer
    // is fetched.
    uint8_t inBytes[sizeof address] = {}, outBytes[sizeof(uint32_t)] = {};
    nKVRTL100::tFixedSizeControlParameterBlock in(inBytes, sizeof inBytes, status);
    nKVRTL100::tFixedSizeControlParameterBlock out(outBytes, sizeof outBytes, status);
    address.writeExternal(in.writer(), status);
    // A reset is sent without an output block, so outBytes keeps its zeros and the function
    // answers 0.
    chassis.control(code, &in, code == controls::device::resetDevice ? nullptr : &out, status);
    return out.readU32(status);
}

}
