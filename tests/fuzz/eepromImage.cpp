// Any bytes as the EEPROM of a module: for the reader of its layout, for the content map, and as the store's copy for a
// retriever.
#include "kvmiop/tKFPX_EEPROMDataRetriever.h"

#include "kvdvcu/tDVHConfiguration.h"
#include "kvmior/eeprom/tKFPXContentMap.h"
#include "kvmiorlp/tModuleAICaps.h"
#include "kvmiox/ai/inputCalibrationDataRetrievers.h"
#include "simulatedProducts.h"

#include <cmath>
#include <cstdlib>

using namespace nKVMDP100;

namespace
{

// Ends the process at once, so a broken promise stops the run in every build, where an assert may
// be compiled away.
void expect(bool promise)
{
    if (!promise) std::abort();
}

// The two errors that a damaged or short image may cause. Success and mere warnings pass as well;
// any other error code breaks the promise.
bool isAboutTheImage(const tStatus2& status)
{
    return !status.isError() || status.code() == statuses::eepromUnreadable ||
           status.code() == statuses::imageAddressOutOfRange;
}

void readLayout(std::span<const uint8_t> bytes, bool overridesErrors)
{
    tStatus2 status;
    const tKFPXVectorEEPROMData image(bytes, status);
    tKFPX_EEPROMDataRetriever reader(&image, static_cast<uint32_t>(bytes.size()), false, {}, status);
    reader.overrideLoadingErrors(overridesErrors);
    reader.parseHeader(status);
    expect(isAboutTheImage(status) && reader.contents().hasHeader == !status.isError());
    // With the loading errors overridden, parsing must not call the image unreadable; an address
    // beyond the end may still be reported.
    expect(!overridesErrors || status.code() != statuses::eepromUnreadable);

    for (uint32_t number = 0; number <= 20; ++number)
    {
        // Each question gets a status of its own, so the failure of one can't be taken for that of
        // another.
        tStatus2 ofField, ofText, ofSection;
        reader.readField(tEEPROMField{number}, ofField);
        reader.getSectionLocation(tEEPROMText{number}, ofText);
        reader.verifySection(tEEPROMSection{number}, ofSection);
        expect(isAboutTheImage(ofField) && isAboutTheImage(ofText) && isAboutTheImage(ofSection));
        if (ofSection.isError() || overridesErrors) continue;
        const tEEPROMLocation place = reader.locateSection(tEEPROMSection{number}, ofSection);
        // The sum has to stay below the size, not just reach it: in an image of 100 bytes a
        // section at 90 may have 9 bytes, but not 10. The address is widened first, so that a huge
        // one can't wrap round to a small sum.
        expect(uint64_t{place.address} + place.size < bytes.size());
    }
}

void locateItems(std::span<const uint8_t> bytes, bool mayBeDamaged)
{
    tStatus2 status;
    const nKVMRX100::tKFPXContentMap map(bytes, {}, mayBeDamaged, status);
    const auto expectWithin = [&](const nKVMRX100::tEEPROMItem& item) {
        // Checked whatever the status says: even a place that comes with an error must lie within
        // the image. Here an item may end exactly at the end.
        expect(uint64_t{item.address} + item.size <= bytes.size());
    };
    for (const tEEPROMSection section : map.sections) expectWithin(map.checksumOf(section, status).place);
    for (const uint32_t area : {eepromItem::selfCalibrationArea, eepromItem::externalCalibrationArea})
    {
        expectWithin(map.locateBlock(area, status));
        for (uint32_t item = eepromItem::calibrationTime; item <= eepromItem::password; ++item)
        {
            // A copy, so that an item which can't be located leaves the shared status alone for
            // the next item and for the last check.
            tStatus2 ofItem = status;
            expectWithin(map.locate(item, area, ofItem));
        }
    }
    expect(!status.isError() || status.code() == statuses::eepromUnreadable);
}

void retrieveConstants(std::span<const uint8_t> bytes)
{
    tStatus2 status;
    const auto* product = nKVMRX100::findProductDescriptorByName("kMOD-Q145", status);
    nSimulation::tSimulation simulation;
    nSimulation::tDevice& module = simulation.addDevice({.name = "module", .kind = nSimulation::tDeviceKind::module});
    // The bytes must be in place before the store is initialized and the retriever fetches the
    // module's entry from it.
    module.capabilities[nKVDVC100::calibrationCapability][storeProperty::capabilityData].assign(bytes.begin(),
                                                                                                bytes.end());
    nKVDVC100::tDVHConfiguration* store = nKVDVC100::tDVHConfiguration::initialize({}, 0, status);
    expect(store);

    nKVMEX100::tKFPX_PCalCalibrationDataRetriever retriever;
    tVector<double> coefficients;
    nKVDVC100::IcfsObjectEZPtr entry;
    expect(store->getStorage().getObject(module.guid, entry) >= 0);
    retriever.initialize(entry, product, status);
    retriever.load(status);
    retriever.retrieve(coefficients, &product->aiCaps.module->ranges[0], status);
    // The coefficients are looked at only after a success, since a failed retrieval need not have
    // filled the vector. A NaN fails either test.
    expect(status.isError() ? status.code() == statuses::eepromUnreadable
                            : std::isfinite(coefficients[0]) && coefficients[1] > 0);
    withDroppedStatus([&](tStatus2& own) { store->finalize(own); });
}

}

void fuzzEepromImage(std::span<const uint8_t> bytes)
{
    retrieveConstants(bytes);
    locateItems(bytes, false);
    locateItems(bytes, true);
    // An empty image is put to the retriever and the map, but not to the layout reader.
    if (bytes.empty()) return;
    readLayout(bytes, false);
    readLayout(bytes, true);
}
