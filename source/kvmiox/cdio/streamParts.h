// What the stream builders of correlated digital tasks have in common.
#pragma once

#include "kvaqxfu/tTerminal.h"
#include "kvdgru/digitalStreams.h"
#include "kvmior/records/tSettingsManager.h"
#include "kvmiox/cdio/correlatedParts.h"

namespace nKVUKPDX100
{
class tDMAExpert;
}

namespace nKVMEX100
{

// Reads the task's ports at one moment, into a sample that is laid out like its stream's: a reader for each, and one
// that combines them.
class tPortReaders
{
public:
    enum tCombining
    {
        always,
        onlySeveral
    };
    struct tSource
    {
        uint32_t id = noRuntimePrimitiveID;
        uint32_t sampleBytes = 0;
    };

    void initialize(const tCDIOParts&, tStatus2&);
    tSource compile(tCombining, uint32_t leastSampleBytes, tStatus2&);

private:
    using tReader = tSettingsManager<nKVDGR100::tImmedDigStreamSettings>;

    // Null after an error.
    tReader* addReader(tStatus2&);

    tCDIOParts _parts;
    tVector<std::unique_ptr<tReader>> _readers;
    tSettingsManager<nKVDGR100::tSplittingCombiningSettings> _combining;
};

// Lets the user read the outputs of the task as they are at that moment.
class tReadBackStream
{
public:
    void initialize(const tCDIOParts&, tStatus2&);
    // Also tells the channel group.
    void compile(uint32_t wordBytes, tStatus2&);
    void addTerminal(nKVEXL200::iItemAdder<const nKVEXS200::tTerminal*>&, tStatus2&) const;

private:
    tCDIOParts _parts;
    tPortReaders _ports;
    tSettingsManager<nKVDGR100::tDigStreamSettings> _stream;
    nKVEXS200::tTerminal _terminal;
};

// What only digital streams tell their DMA expert; talsa/dmaStreams.h has the rest.
void tellOutputPacketLayout(nKVUKPDX100::tDMAExpert&, uint32_t wordBytes, tStatus2&);

}
