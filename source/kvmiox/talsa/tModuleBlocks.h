// The records by which the device expert of any module sets up the module's digital engine. What doesn't depend on the
// kind of task is filled in here; the expert writes the rest.
#pragma once

#include "kvmior/records/moduleRecords.h"
#include "kvmiox/controlLists.h"

namespace nKVMEX100
{

struct tExpertContext;

class tModuleBlocks
{
public:
    // How the commands that bring the blocks up and down are sent.
    struct tCommands
    {
        bool inBatch = true;
        bool withLink = true;  // the lines of a parallel module need no interface
        bool withFIFO = false; // on the way up; otherwise the expert finds a place for it
    };

    // A module has either SPI or the high-speed interface. The other of the two stays without an ID.
    void initialize(const tExpertContext&, tStatus2&);

    bool usesSPI() const;
    tSettingsRegistration& link() { return usesSPI() ? static_cast<tSettingsRegistration&>(spi) : hsi; }
    const tSettingsRegistration& link() const
    {
        return usesSPI() ? static_cast<const tSettingsRegistration&>(spi) : hsi;
    }

    // For a record that reaches the module through these blocks.
    void enterIDs(auto& record) const
    {
        record.miscID = misc.getSettingsID();
        record.processorID = processor.getSettingsID();
        record.spiID = spi.getSettingsID();
        record.usesSPI = usesSPI();
    }

    // The image for clocked tasks, or the one for static use.
    void loadFirmware(bool timed, tStatus2&);
    // Lets the interface bring data in: from converters or from counters.
    void setUpInput();
    // All but the FIFO, which not every task has.
    void commit(tStatus2&);

    void addControlOperations(tStep, tCommands, tControlList&, tStatus2&) const;

    tSettingsManager<nKVMRX100::tKMODCartridgeFIFOSettings> fifo;
    tSettingsManager<nKVMRX100::tKMODCartridgeHSISettings> hsi;
    tSettingsManager<nKVMRX100::tKMODCartridgeMiscSettings> misc;
    tSettingsManager<nKVMRX100::tKMODCartridgeProcessorSettings> processor;
    tSettingsManager<nKVMRX100::tKMODCartridgeSPISettings> spi;
    tSettingsManager<nKVMRX100::tTandemBatchSettings> batch;

private:
    void fill(tStatus2&);

    const tExpertContext* _context = nullptr;
};

}
