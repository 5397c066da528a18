// The records by which the device expert of any module sets up the module's digital engine: its firmware, its bus and
// its FIFO. What doesn't depend on the kind of task is filled in here; the expert writes the rest.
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

    // Binds the records that this module needs. It has either SPI or the high-speed interface, and the record of the
    // other one never gets an ID.
    void initialize(const tExpertContext&, tStatus2&);

    bool usesSPI() const;
    // The record of whichever interface the module has.
    tSettingsRegistration& link() { return usesSPI() ? static_cast<tSettingsRegistration&>(spi) : hsi; }
    const tSettingsRegistration& link() const
    {
        return usesSPI() ? static_cast<const tSettingsRegistration&>(spi) : hsi;
    }

    // Tells a record that reaches the module through these blocks where to find them.
    void enterIDs(auto& record) const
    {
        record.miscID = misc.getSettingsID();
        record.processorID = processor.getSettingsID();
        record.spiID = spi.getSettingsID();
        record.usesSPI = usesSPI();
    }

    // Chooses the module's firmware: the image for clocked tasks, or the one for static use.
    void loadFirmware(bool timed, tStatus2&);
    // Has the interface bring data in, from converters or from counters.
    void setUpInput();
    // Hands all records to the task but that of the FIFO, which not every task has.
    void commit(tStatus2&);
    // Takes all of them back, that of the FIFO too.
    void uncommit(tStatus2&);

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
