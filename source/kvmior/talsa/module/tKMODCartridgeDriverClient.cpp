// The driver client of a module. It checks that the module is what the store takes it for, resets it, and hands out
// whatever the framework asks of it without a task.
#include "kvcnru/iEthernetKMODStateController.h"
#include "kvfwku/tDriverBroker.h"
#include "kvkiwano/destroyObjectByClass.h"
#include "kvmiop/tKFPX_EEPROMDataRetriever.h"
#include "kvmior/askDevice.h"
#include "kvmior/eeprom/tMIOEEPROMRuntimeManager.h"
#include "kvmior/tAttributeReflector.h"
#include "kvmior/tNetworkVersion.h"
#include "kvmior/talsa/module/moduleStartUp.h"
#include "kvmior/talsa/module/moduleTemperature.h"
#include "kvmior/talsa/module/tKMODSyncConnectionHelper.h"
#include "kvmior/talsa/module/tTEDSRuntimeManager.h"
#include "kvmiorlp/moduleCaps.h"
#include "kvmiorlp/tKMODCartridgeCaps.h"
#include "kvtmx5ru/tAttributeReflector.h"

using nKVCLB110::iCalibrationManager;
using nKVRTL120::tDriverProxy;

namespace nKVMRX100
{
namespace
{

// initialize gathers the product, the module's place and a proxy, and the other operations build
// on these. start, reset and getInterface look at _product before they use them. The helper
// objects belong to the client and are handed out as plain pointers, so such a pointer is good
// only as long as the client lives. The calibration manager is the exception: it is created and
// destroyed through calls of its own.
class tKMODCartridgeDriverClient final : public nKVRTL120::iDriverClient,
                                         public nKVRTL100::iDriverClientCompatibilityAdapter,
                                         public nKVCLB100::iCalibrationManagerBroker
{
public:
    static inline tClassKey<tKMODCartridgeDriverClient> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<iDriverClient, iDriverClientCompatibilityAdapter, iCalibrationManagerBroker>(this, key);
    }

    void initialize(tDriverProxy&, tStatus2&) override;
    void start(tStatus2&) override;
    void reset(tStatus2&) override;
    tObject* getInterface(const tClass&, tStatus2&) override;

    // These two only suspend and resume the device. The work of the reset is in reset, which sends
    // neither of these codes.
    void beginReset(tStatus2& status) override { _tell(controls::device::suspendDevice, status); }
    void endReset(tStatus2& status) override { _tell(controls::device::resumeDevice, status); }

    iCalibrationManager* createCalibrationManager(tStatus2&) override;
    void destroyCalibrationManager(tStatus2&) override;

private:
    bool _checkInitialized(tStatus2&) const;
    void _tell(uint32_t code, tStatus2&);
    tObject* _getCalibrationTemperature(tStatus2&);
    tObject* _getCalibrationStorage(tStatus2&);

    const tProductDescriptor* _product = nullptr;
    tModulePlace _place;
    std::unique_ptr<tDriverProxy> _proxy;
    // Until the driver has been asked, this has the value under which start leaves the module's
    // EEPROM alone.
    bool _isSimulated = true;

    nKVTMX5R100::tAttributeReflector _timingChipAttributes;
    // initialize puts the address of _timingChipAttributes into this one, so both have to stay in
    // the same object.
    tAttributeReflector _attributes;
    std::unique_ptr<tKMODCartridgeTEDSRuntimeManager> _teds;
    std::unique_ptr<tKMODCartridgeDeviceTempSensorAccessor> _temperatureSensor;
    std::unique_ptr<tLM50CalibrationTemperature> _calibrationTemperature;
    iCalibrationManager* _calibrationManager = nullptr; // The framework has it destroyed.
};

const tRegistration<tKMODCartridgeDriverClient> registration{"nKVMRX100::tKMODCartridgeDriverClient"};

// After an interruption, a network chassis may need a reset itself before its modules.
void resetChassisIfNeeded(const tModulePlace& place, tStatus2& status)
{
    using nKVCNR100::iEthernetKMODStateController;
    // This owns the chassis's client until the function ends. The pointers below lead into it and
    // must not be kept.
    const auto object = nKVRTL120::tDriverBroker::createDriverClient(place.chassis, place.host, status);
    auto* client = castTo<nKVRTL120::iDriverClient>(object.get(), status);
    if (!client) return;
    tObject* offered = client->getInterface(staticGetClass<iEthernetKMODStateController>(), status);
    if (auto* state = castTo<iEthernetKMODStateController>(offered, status)) state->resetIfNeeded(0, status);
}

// The product is set last: until then every operation reports missingObject.
void tKMODCartridgeDriverClient::initialize(tDriverProxy& proxy, tStatus2& status)
{
    if (status.isError()) return;
    _product = nullptr;
    // The client keeps a duplicate, so it doesn't depend on how long the caller's proxy lives.
    _proxy = proxy.duplicate(status);
    if (!_proxy) return;
    _isSimulated = askIsSimulated(*_proxy, status);
    const tProductDescriptor* product = askProduct(*_proxy, status);
    if (!product) return;
    _place = findModulePlace(_proxy->getHostname(), _proxy->getDeviceGUID(), product, status);
    if (status.isError()) return;

    // From here on a failure doesn't return early. It keeps the product from being set at the end,
    // and without a product getInterface hands out none of what has been made.
    if (product->tedsCaps)
        _teds = takeNew(new tKMODCartridgeTEDSRuntimeManager(*product, _place.module, _place.host, status), status);
    const nKVTMX5RLP100::tTMX5Caps* timingChip = _place.chassisProduct->timingChipCaps;
    if (timingChip) _timingChipAttributes.initialize(*timingChip, status);
    // Without a timing chip the pointer is null, so that the reflector isn't led to an object that
    // was not initialized.
    _attributes.timingChipReflector = timingChip ? &_timingChipAttributes : nullptr;
    _attributes.deviceRecord = product;
    _attributes.chassisRecord = _place.chassisProduct;
    _attributes.slot = _place.slotIndex;
    // A product whose kind is 0 gets no accessor, and getInterface then answers null for
    // iDeviceTempSensor.
    if (product->moduleCaps && product->moduleCaps->temperatureSensorKind != 0 && !_temperatureSensor)
        _temperatureSensor = takeNew(new tKMODCartridgeDeviceTempSensorAccessor(*product, *_proxy, status), status);
    if (!status.isError()) _product = product;
}

bool tKMODCartridgeDriverClient::_checkInitialized(tStatus2& status) const
{
    // An error that was already in status also gives false, so callers need only this one test.
    if (!_product) report(status, statuses::missingObject);
    return !status.isError();
}

void tKMODCartridgeDriverClient::_tell(uint32_t code, tStatus2& status)
{
    // Because the check fails under an error too, nothing is sent then. In reset, for example, a
    // failed chassis reset keeps resetDevice from going out.
    if (_checkInitialized(status)) tellDevice(*_proxy, code, status);
}

// Refuses a module that isn't the product that the store expects in its slot.
void tKMODCartridgeDriverClient::start(tStatus2& status)
{
    // A simulated module and a product without an EEPROM have no identity to read, so they pass
    // without a comparison.
    if (!_checkInitialized(status) || _isSimulated || !_product->eepromCaps) return;
    const auto eeprom = createEEPROMRuntimeManager(*_product, *_proxy, status);
    if (!eeprom) return;
    eeprom->open(status);
    eeprom->beginRead(status);
    // While reading, a write reaches only the driver's copy of the EEPROM. It makes the driver fetch these words from
    // the module anew.
    constexpr uint8_t forgotten[] = {0xFF, 0xFF};
    for (const uint32_t address : {nKVMDP100::moduleIDAddress, nKVMDP100::modelNumberAddress})
        eeprom->writeEEPROM(controls::primitive::writeEEPROMBytes, address, forgotten, status);
    // The words are read only after both have been forgotten. Otherwise a module that was
    // exchanged in the slot could be judged by the words of the one before it.
    const uint16_t moduleID = eeprom->readWord(nKVMDP100::moduleIDAddress, status);
    const uint16_t model = eeprom->readWord(nKVMDP100::modelNumberAddress, status);
    // The status is looked at only after this call, so that an access that was begun is also
    // finished when a read has failed.
    eeprom->finishAccess(status);
    if (status.isError()) return;

    const tKMODCartridgeCaps& caps = *_product->moduleCaps;
    // One match is enough; the module is refused only if both numbers are wrong. If the variants
    // are 5 and 6, a module with the ID 7 still passes when its model number equals
    // modelDesignation.
    if (!std::ranges::count(caps.variants, moduleID, &tModuleVariant::moduleID) && model != caps.modelDesignation)
        report(status, statuses::moduleIdentityMismatch);
}

// After the reset, the module is brought into its starting state again, as its initializer has done before.
void tKMODCartridgeDriverClient::reset(tStatus2& status)
{
    if (!_checkInitialized(status)) return;
    if (_place.chassisProduct->busCaps->kind == busKind::network) resetChassisIfNeeded(_place, status);
    _tell(controls::device::resetDevice, status);
    // This stands before the test for simulation, so a simulated module gets its stored
    // connections as well.
    if (_product->moduleCaps && _product->moduleCaps->syncConnections != 0)
        sendStoredSyncConnections(_place.module, _place.host, status);
    // What follows sets the hardware's supply, outputs and lines, which a simulated module doesn't
    // have.
    if (_isSimulated) return;

    if (_product->powerCaps) resetPowerDevice(*_proxy, status);
    // The form that reads the image itself is used, because no image is at hand here, unlike in
    // the initializer.
    if (_product->aoCaps) zeroAnalogOutputs(*_proxy, status);
    if (_product->dioCaps) buildKMODCartridgeDIODirectionRuntimeSpecification(_place.module, _place.host, status);
}

// Most of this exists only for some products, and is null for the others.
tObject* tKMODCartridgeDriverClient::getInterface(const tClass& wanted, tStatus2& status)
{
    // One object serves every client and lasts until the program ends, so its address outlives the
    // client that hands it out.
    static tNetworkVersion networkVersion;

    // Before initialize has succeeded the answer is null without an error, whereas the operations
    // that use _checkInitialized report missingObject.
    if (status.isError() || !_product) return nullptr;
    if (wanted == staticGetClass<iDriverClientCompatibilityAdapter>()) return this;
    if (wanted == staticGetClass<nKVQRPCServer100::iNetworkVersion>()) return &networkVersion;
    if (wanted == staticGetClass<nKVTDM100::iDeviceAttributes>()) return &_attributes;
    if (wanted == staticGetClass<nKVTDM100::iTEDSCommunicator>()) return _teds.get();
    if (wanted == staticGetClass<nKVTDM100::iDeviceTempSensor>()) return _temperatureSensor.get();
    // The interfaces below are about calibration, so a product without calibrationCaps has none of
    // them. _getCalibrationStorage relies on this check and follows the pointer without one of its
    // own.
    if (!_product->calibrationCaps) return nullptr;
    if (wanted == staticGetClass<iCalibrationManagerBroker>()) return this;
    if (wanted == staticGetClass<nKVCLB100::iCalibrationTemperature>()) return _getCalibrationTemperature(status);
    if (wanted == staticGetClass<nKVCLB110::iCalibrationStorage>()) return _getCalibrationStorage(status);
    return nullptr;
}

tObject* tKMODCartridgeDriverClient::_getCalibrationTemperature(tStatus2& status)
{
    // Made at the first question and then kept, so that later questions get the same object.
    if (!_calibrationTemperature) _calibrationTemperature = takeNew(new tLM50CalibrationTemperature, status);
    return _calibrationTemperature.get();
}

tObject* tKMODCartridgeDriverClient::_getCalibrationStorage(tStatus2& status)
{
    using nKVCLB110::iCalibrationStorage;
    // A kind of 0 is answered before a manager is made, so the question alone doesn't create one
    // for such a product.
    if (_product->calibrationCaps->storageKind == 0) return nullptr;
    // The storage is an interface of the calibration manager. One that exists is used again, and
    // otherwise one is made here and remembered, just as if the framework had asked for it.
    if (!_calibrationManager && !createCalibrationManager(status)) return nullptr;
    return castTo<iCalibrationStorage>(_calibrationManager->getInterface(staticGetClass<iCalibrationStorage>(), status),
                                       status);
}

iCalibrationManager* tKMODCartridgeDriverClient::createCalibrationManager(tStatus2& status)
{
    // A product without calibration gives null and no error, while a client that isn't initialized
    // reports missingObject.
    if (!_checkInitialized(status) || !_product->calibrationCaps) return nullptr;
    // The product gives its manager's class by name. A simulated module gets the simulated manager
    // whatever the product names.
    auto manager = newInstanceOf<iCalibrationManager>(
        _isSimulated ? "nKVMRX100::tSimulatedCalibrationManager" : _product->calibrationCaps->managerClass, status);
    // The new object still belongs to the local pointer here, so if this fails, it is destroyed on
    // return.
    if (manager) manager->initialize(*_proxy, status);
    // After a failure the earlier manager stays remembered, or nobody could have it destroyed.
    if (status.isError()) return nullptr;
    // From here on no smart pointer owns the manager. It lives until destroyCalibrationManager is
    // called.
    return _calibrationManager = manager.release();
}

void tKMODCartridgeDriverClient::destroyCalibrationManager(tStatus2& status)
{
    // The field is emptied before the manager is destroyed, so a later question for the storage
    // makes a new manager and doesn't reach the old one. The separate status lets this run even
    // when an error came in.
    withOwnStatus(status,
                  [&](tStatus2& own) { destroyObjectByClass(std::exchange(_calibrationManager, nullptr), own); });
}

}
}
