// The driver clients of network chassis. Such a chassis has to be reserved and connected before it is used. After an
// interruption it may still have to find its modules, or need a reset.
#include "kvcnru/iEthernetKMODStateController.h"
#include "kvcnru/tChassisIPAddressRetriever.h"
#include "kvcnru/tDeviceFirmwareManagerFactory.h"
#include "kvkiwano/textConversions.h"
#include "kvmior/askDevice.h"
#include "kvmior/tKMODCartridgeDetectionThreadBroker.h"
#include "kvmior/talsa/orlen/chassisReservation.h"
#include "kvmior/talsa/orlen/moduleDetection.h"
#include "kvmior/talsa/vexon/tKMODChassisDriverClient.h"
#include "kvnws/tSyncDomainCoordinator.h"
#include "numbers/values.h"
#include "os/tSSVersion.h"

using namespace nKVCNR100;
using namespace nKVTDM100;
using namespace values::reservationStatus;
using nKVRSC100::tStorageSession;

namespace nKVMRX100
{
namespace
{

// Timeouts are in milliseconds.
constexpr uint32_t configurationTimeout = 10000, reservationStateTimeout = 15000;
// These choose among the addresses of a chassis: the one it is known by, or one at which it answers.
constexpr uint32_t usualAddress = 0, answeringAddress = 1;

// Does what the client of any chassis does, after it has made sure of reservation and connection. Besides, it offers
// these to the framework as operations.
class tOrlenDriverClient : public tKMODChassisDriverClient,
                           public iEthernetKMODStateController,
                           public iNetworkDeviceController2,
                           public iDeviceAttributes,
                           public iDeviceFirmwareVersionProvider
{
public:
    static inline tClassKey<tOrlenDriverClient> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<tKMODChassisDriverClient, iEthernetKMODStateController, iNetworkDeviceController2,
                         iDeviceAttributes, iDeviceFirmwareVersionProvider>(this, key);
    }

    void initialize(nKVRTL120::tDriverProxy&, tStatus2&) override;
    void start(tStatus2&) override;
    void reset(tStatus2&) override;
    tObject* getInterface(const tClass&, tStatus2&) override;

    void connect(tStatus2&) override;
    void disconnect(tStatus2&) override;
    void getReservationInfo(tReservationInfo&, tStatus2&) override;
    void resetIfNeeded(uint32_t addressOption, tStatus2&) override;
    bool isResetNeeded(uint32_t addressOption, tStatus2&) override;
    bool isExemptFromReservation(tStatus2&) override;
    void resetDevice(tStatus2&) override;

    bool isReachable(tStatus2&) override;
    int32_t getReservationState(uint32_t timeout, tStatus2&) override;
    void reserve(uint32_t flags, uint32_t timeout, tStatus2&) override;
    void unreserve(uint32_t timeout, tStatus2&) override;
    void performUnsupportedOperation(tStatus2&) override;
    void refreshConnectionInfo(tStatus2&) override;
    void refreshAndReconnect(tStatus2&) override;

    void getAttribute(uint32_t id, tWideView channel, nKVVLU100::iValueReceiver&, tStatus2&) override;
    void getFirmwareVersion(tCaseInsensitiveWString&, tStatus2&) override;

protected:
    // A simulated chassis needs neither reservation nor connection. The answer is false after an error.
    bool _isReal(tStatus2& status) const { return checkInitialized(status) && !_isSimulated; }
    const tGUID& _guid() const { return _proxy->getDeviceGUID(); }

private:
    // Sends an operation with the chassis's address, and reserves the chassis anew if it has forgotten this host.
    uint32_t _sendReconnecting(uint32_t code, uint32_t addressOption, tStatus2&);
    // Refuses a chassis that this host hasn't reserved, and connects it.
    void _checkReservation(tStatus2&);
    // Resets the chassis, once the reservation is sure.
    void _resetReserved(tStatus2&);
    // Answers how many modules the chassis itself knows of.
    size_t _countConfiguredModules(tStatus2&);
    tStorageSession _openStore(tStatus2&) const;
    void _noteReservation(bool isHeld, tStatus2&) const;

    std::unique_ptr<iDeviceFirmwareManager2> _firmwareManager;
    uint32_t _networkKind = 0;
    // A reset connects the chassis first, and connecting may call for a reset. This keeps them from going round in
    // circles.
    bool _isResettingToConnect = false;
};

// The client of a chassis that keeps time. The service of the sync domains has resources for it, which go with the
// connection.
class tSorvikDriverClient final : public tOrlenDriverClient
{
public:
    static inline tClassKey<tSorvikDriverClient> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tOrlenDriverClient>(this, key); }

    void disconnect(tStatus2& status) override
    {
        tOrlenDriverClient::disconnect(status);
        if (!_isReal(status)) return;
        const tNarrowString address = tChassisIPAddressRetriever::getPreferredChassisIPAddress({}, _guid(), 1, status);
        if (!status.isError()) nKVMEX100::tSyncDomainCoordinator::unloadNetworkDeviceResources(address, status);
    }
};

const tRegistration<tOrlenDriverClient> orlen{"nKVMRX100::tOrlenDriverClient"};
const tRegistration<tSorvikDriverClient> sorvik{"nKVMRX100::tSorvikDriverClient"};

// A reset can break the connection, and then fails in one of these ways.
bool meansLostConnection(int32_t code)
{
    using namespace statuses;
    constexpr int32_t codes[] = {connectionLost201250, connectionLost50405, storeEntryNotFound,
                                 storeReadFailed,      connectionLost50803, connectionLost50802};
    return std::ranges::count(codes, code) != 0;
}

void tOrlenDriverClient::initialize(nKVRTL120::tDriverProxy& proxy, tStatus2& status)
{
    tKMODChassisDriverClient::initialize(proxy, status);
    if (status.isError()) return;
    _networkKind = networkKindOf(*_product, 0);
    _firmwareManager = tDeviceFirmwareManagerFactory::create(_guid(), status);
    if (status.isError()) _product = nullptr;
}

void tOrlenDriverClient::start(tStatus2& status)
{
    if (!checkDeviceEnabled(status) || _isSimulated) return;
    _checkReservation(status);
    resetIfNeeded(usualAddress, status);
    tellDevice(*_proxy, controls::device::startDevice, status);
}

void tOrlenDriverClient::reset(tStatus2& status)
{
    if (!checkDeviceEnabled(status)) return;
    _checkReservation(status);
    _resetReserved(status);
}

void tOrlenDriverClient::_resetReserved(tStatus2& status)
{
    tellDevice(*_proxy, controls::device::prepareReset, status);
    if (status.isError()) return;

    suspendDetection(status);
    if (!status.isError())
    {
        _sendReconnecting(controls::device::resetDevice, usualAddress, status);
        resumeDetection(status);
        resetModules(status);
    }
    if (!meansLostConnection(status.code())) return;
    status.clear();
    report(status, statuses::reconnectionFailed);
}

tObject* tOrlenDriverClient::getInterface(const tClass& wanted, tStatus2& status)
{
    if (status.isError() || !_product) return nullptr;
    if (wanted == staticGetClass<iEthernetKMODStateController>() ||
        wanted == staticGetClass<iNetworkDeviceController>() || wanted == staticGetClass<iNetworkDeviceController2>() ||
        wanted == staticGetClass<iDeviceFirmwareVersionProvider>() || wanted == staticGetClass<iDeviceAttributes>())
        return this;
    if (wanted == staticGetClass<iDeviceFirmwareManager2>()) return _firmwareManager.get();
    return tKMODChassisDriverClient::getInterface(wanted, status);
}

// A chassis that was switched off in between has forgotten who holds it.
uint32_t tOrlenDriverClient::_sendReconnecting(uint32_t code, uint32_t addressOption, tStatus2& status)
{
    const tSockAddrStorage address =
        _isSimulated ? tSockAddrStorage() : getPreferredChassisAddress(_guid(), _networkKind, addressOption, status);
    if (status.isError()) return 0;
    uint32_t answer = sendWithAddress(*_proxy, code, address, status);
    if (status.code() != statuses::reservationLost) return answer;

    status.clear();
    requestReservation(_guid(), 0, readConnectionTimeout(status), *_product, _networkKind, status);
    answer = sendWithAddress(*_proxy, code, address, status);
    if (status.code() != statuses::reservationLost) return answer;
    status.clear();
    report(status, statuses::resendFailed);
    return 0;
}

// A chassis that doesn't need a reset only has to find its modules again. Those that the store doesn't know yet aren't
// waited for.
void tOrlenDriverClient::connect(tStatus2& status)
{
    if (!checkDeviceEnabled(status)) return;
    const bool asksForReset = _sendReconnecting(controls::device::resumeDevice, usualAddress, status) != 0;
    if (status.code() == statuses::connectAnswerIgnored) status.clear();

    const tModuleDetectionWatch detection(_proxy->getHostname(), _guid(), status);
    size_t expected = 0;
    if (asksForReset)
    {
        _isResettingToConnect = true;
        resetDevice(status);
        _isResettingToConnect = false;
    }
    else
    {
        expected = detection.clearMarks(tModuleDetectionWatch::all, status);
        expected = std::min(expected, _countConfiguredModules(status));
    }
    if (!askUsesDetectionThread(*_proxy, status) || _isSimulated) return;

    _noteReservation(true, status);
    // Saving is tried once more, with the store opened anew.
    if (status.code() == statuses::reservationNotSaved)
    {
        status.clear();
        _noteReservation(true, status);
    }
    tKMODCartridgeDetectionThreadBroker::instance().endRuntimeChange(_proxy->getHostname(), _guid(), status);
    if (!asksForReset) detection.waitFor(expected, status);
}

void tOrlenDriverClient::disconnect(tStatus2& status)
{
    if (!checkInitialized(status)) return;
    if (!_isSimulated)
        tKMODCartridgeDetectionThreadBroker::instance().beginRuntimeChange(_proxy->getHostname(), _guid(), status);
    tellDevice(*_proxy, controls::device::suspendDevice, status);
}

void tOrlenDriverClient::getReservationInfo(tReservationInfo& info, tStatus2& status)
{
    if (checkInitialized(status)) fillReservationInfo(*_product, info, status);
}

void tOrlenDriverClient::resetIfNeeded(uint32_t addressOption, tStatus2& status)
{
    if (isResetNeeded(addressOption, status)) resetDevice(status);
}

bool tOrlenDriverClient::isResetNeeded(uint32_t addressOption, tStatus2& status)
{
    return _isReal(status) && _sendReconnecting(controls::device::isResetNeeded, addressOption, status) != 0;
}

bool tOrlenDriverClient::isExemptFromReservation(tStatus2& status)
{
    return checkInitialized(status) &&
           (_isSimulated || askDevice(*_proxy, controls::device::isReservationExempt, status) != 0);
}

void tOrlenDriverClient::resetDevice(tStatus2& status)
{
    if (!_isReal(status) || !checkDeviceEnabled(status)) return;
    // This connects, which marks the modules as found. So the marks are cleared only afterwards.
    _checkReservation(status);
    const tModuleDetectionWatch detection(_proxy->getHostname(), _guid(), status);
    const size_t present = detection.clearMarks(tModuleDetectionWatch::present, status);
    _resetReserved(status);
    detection.waitFor(std::min(present, _countConfiguredModules(status)), status);
}

void tOrlenDriverClient::_checkReservation(tStatus2& status)
{
    if (isExemptFromReservation(status) || status.isError()) return;
    if (tChassisReserver::getChassisReservationState(_guid(), reservationStateTimeout, _networkKind, status) !=
        reservedByThisHost)
        report(status, statuses::chassisNotReserved);
    if (!_isResettingToConnect) connect(status);
}

size_t tOrlenDriverClient::_countConfiguredModules(tStatus2& status)
{
    if (!_isReal(status)) return 0;
    const tChassisConfiguration configuration =
        tChassisReserver::getChassisConfigurationObject(_guid(), configurationTimeout, _networkKind, status);
    return static_cast<size_t>(
        std::ranges::count_if(configuration.slots, [](const auto& slot) { return slot.productID != 0; }));
}

tStorageSession tOrlenDriverClient::_openStore(tStatus2& status) const
{
    tCaseInsensitiveWString host;
    convertMultiByteToWide(_proxy->getHostname(), host, status);
    return tStorageSession(host, status);
}

void tOrlenDriverClient::_noteReservation(bool isHeld, tStatus2& status) const
{
    tStorageSession store = _openStore(status);
    saveReservationFlag(store, _guid(), isHeld, status);
}

// A chassis is reachable when one of its addresses answers.
bool tOrlenDriverClient::isReachable(tStatus2& status)
{
    if (!_isReal(status)) return !status.isError();
    tStatus2 lookUp;
    getPreferredChassisAddress(_guid(), _networkKind, answeringAddress, lookUp);
    return !lookUp.isError();
}

int32_t tOrlenDriverClient::getReservationState(uint32_t timeout, tStatus2& status)
{
    if (!_isReal(status)) return status.isError() ? notReserved : reservedByThisHost;
    const int32_t state = tChassisReserver::getChassisReservationState(_guid(), timeout, _networkKind, status);
    // When the chassis doesn't answer, the store tells what it was last.
    if (!status.isError()) return state;
    tStatus2 own;
    return _openStore(own).getAttributeU32(_guid(), storeProperty::reservationFlag, own) != 0 ? reservedByThisHost
                                                                                              : notReserved;
}

void tOrlenDriverClient::reserve(uint32_t flags, uint32_t timeout, tStatus2& status)
{
    if (!_isReal(status) || !checkDeviceEnabled(status) || isExemptFromReservation(status) || status.isError()) return;
    requestReservation(_guid(), flags, timeout, *_product, _networkKind, status);
    _noteReservation(true, status);
    connect(status);
    if (!status.isError()) return;

    // A chassis that can't be connected isn't kept from other hosts.
    withOwnStatus(status, [&](tStatus2& own) { _noteReservation(false, own); });
    withOwnStatus(status, [&](tStatus2& own) { disconnect(own); });
    withOwnStatus(status,
                  [&](tStatus2& own) { tChassisReserver::unreserveChassis(_guid(), timeout, _networkKind, own); });
}

void tOrlenDriverClient::unreserve(uint32_t timeout, tStatus2& status)
{
    if (!_isReal(status)) return;
    if (_product->chassisCaps && _product->chassisCaps->unreserveOperation)
        tellDevice(*_proxy, controls::device::releaseReservation, status);
    tChassisReserver::unreserveChassis(_guid(), timeout, _networkKind, status);
    _noteReservation(false, status);
    disconnect(status);
}

void tOrlenDriverClient::performUnsupportedOperation(tStatus2& status)
{
    if (_isReal(status)) report(status, statuses::notSupported);
}

void tOrlenDriverClient::refreshConnectionInfo(tStatus2& status)
{
    if (_isReal(status)) tChassisIPAddressRetriever::refreshConnectionInfo(_guid(), status);
}

// The chassis may have got another address.
void tOrlenDriverClient::refreshAndReconnect(tStatus2& status)
{
    if (!_isReal(status)) return;
    refreshConnectionInfo(status);
    tStatus2 own;
    resetIfNeeded(usualAddress, own);
    if (own.code() == statuses::chassisNotReserved)
        connect(status);
    else
        status.merge(own);
}

void tOrlenDriverClient::getAttribute(uint32_t id, tWideView channel, nKVVLU100::iValueReceiver& receiver,
                                      tStatus2& status)
{
    if (!checkInitialized(status)) return;
    if (id != storeProperty::firmwareVersionText) return _attributes.getAttribute(id, channel, receiver, status);
    tCaseInsensitiveWString version;
    getFirmwareVersion(version, status);
    if (!status.isError()) receiver.setValue(std::move(version), status);
}

void tOrlenDriverClient::getFirmwareVersion(tCaseInsensitiveWString& version, tStatus2& status)
{
    if (!checkInitialized(status)) return;
    const tSSVersion word{
        tChassisReserver::getChassisConfigurationObject(_guid(), configurationTimeout, _networkKind, status)
            .firmwareVersion};
    char text[tSSVersion::textSize];
    word.toString(text, sizeof text);
    convertMultiByteToWide(static_cast<const char*>(text), version, status);
}

}
}
