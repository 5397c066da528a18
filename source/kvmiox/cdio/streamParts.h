// What the stream builders of correlated digital tasks have in common, those of this folder and those of tmx5/cdio.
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

// Reads the task's ports at one moment, into a sample that is laid out like those of its stream. Each port has a
// reader, and a further primitive combines what they read.
class tPortReaders
{
public:
    enum tCombining
    {
        always,
        onlySeveral // A single port's reader is used directly.
    };
    // The primitive from which the samples come.
    struct tSource
    {
        uint32_t id = noRuntimePrimitiveID;
        uint32_t sampleBytes = 0;
    };

    void initialize(const tCDIOParts&, tStatus2&);
    // Makes the records, and answers where to read from. A sample that would be shorter than the given number of bytes
    // is filled up.
    tSource compile(tCombining, uint32_t leastSampleBytes, tStatus2&);

private:
    using tReader = tSettingsManager<nKVDGR100::tImmedDigStreamSettings>;

    // Makes a reader when it is first needed. Answers null after an error.
    tReader* readerAt(size_t index, tStatus2&);

    tCDIOParts _parts;
    tVector<std::unique_ptr<tReader>> _readers;
    tSettingsManager<nKVDGR100::tSplittingCombiningSettings> _combining;
};

// Lets the user of an output task read its lines as they are at that moment.
class tReadBackStream
{
public:
    void initialize(const tCDIOParts&, tStatus2&);
    // Makes the record of the stream, and tells the channels to read from it.
    void compile(uint32_t wordBytes, tStatus2&);
    void addTerminal(nKVEXL200::iItemAdder<const nKVEXS200::tTerminal*>&, tStatus2&) const;

private:
    tCDIOParts _parts;
    tPortReaders _ports;
    tSettingsManager<nKVDGR100::tDigStreamSettings> _stream;
    nKVEXS200::tTerminal _terminal;
};

// Tells the DMA expert how samples are packed for a digital output. All that other kinds of task tell it too is in
// talsa/dmaStreams.h.
void tellOutputPacketLayout(nKVUKPDX100::tDMAExpert&, uint32_t wordBytes, tStatus2&);

}
