// Builds the records of a chassis's ports, which also tell the driver the slots and modules behind the lines. The
// chassis's own ports come first, then a parallel port for each slot position, then the serial ones.
#pragma once

#include "kvmior/records/digitalLineRecords.h"
#include "kvmiox/cdio/correlatedParts.h"

namespace nKVMEX100
{

// The physical slot that a port belongs to. The chassis's own ports belong to none.
std::optional<uint32_t> slotOfSubdevice(const nKVMRX100::tChassisCaps&, uint32_t subdevice);

// Fills what every record of a port holds: its slot with these lines, its owner and the backplane.
void fillChassisFields(nKVMRX100::tKMODChassisImmedDigSettings&, const tExpertContext&, uint32_t subdevice,
                       uint32_t lines, tStatus2&);

class tKMODChassisCDIOImmedDigSettingsBuilder final : public tCDIOImmedDigSettingsBuilder
{
public:
    using tModules = std::span<nKVEXL200::iDeviceExpert* const>;

    static inline tClassKey<tKMODChassisCDIOImmedDigSettingsBuilder> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tCDIOImmedDigSettingsBuilder>(this, key); }

    void initialize(const nKVDGX100::tDigDeviceParts&, std::string_view primitiveName, tStatus2&) override;

    // Learns the SPI record of each slot from the channels. Answers the slots that have channels, as a mask.
    uint32_t takeSPIRecordsOfChannels(tStatus2&);
    // Learns the line periods and the module value of each slot from the modules.
    void takeSettingsOfModules(tModules, tStatus2&);
    // Tells each module the primitive of its port. The records have to be compiled before.
    void givePortIDsToModules(tModules, tStatus2&) const;

    // The device expert sets these three, and each record gets them.
    bool onDemand = true;
    bool usesOnlyOnboardMemory = false;
    uint32_t streamDirection = nKVMRX100::tKMODChassisImmedDigSettings::notStreamed;

private:
    struct tSlot
    {
        uint32_t spiID = noRuntimePrimitiveID;
        uint32_t moduleValueSteps = 0;
        tVector<uint32_t> linePeriodTicks;
    };

    std::unique_ptr<nKVDGR110::tImmedDigSettings> _createNewSettings(tStatus2&) override;
    std::string_view _populateIDAndAdditionalSettings(nKVDGR110::tImmedDigSettings&, const nKVDGX100::tSubdeviceNode&,
                                                      tStatus2&) override;
    void _setupControlProviderExpert(tStatus2&) override;

    // The slot of a module or channel. Null after an error.
    tSlot* slotOf(tAttributeHolder, tStatus2&);
    void describeSerialModule(nKVMRX100::tKMODChassisImmedDigSettings&, uint32_t subdevice, tStatus2&) const;
    void listSlotsOfOwnPort(nKVMRX100::tKMODChassisImmedDigSettings&, const nKVDGX100::tSubdeviceNode&) const;

    // The slots by their physical index.
    tVector<tSlot> _slots;
};

}
