// What it costs to send a settings record to the driver's side, and to clone one. The counter tells the allocations
// for one record: only its lists and its longer names should need any, and a clone itself.
#include "kvmior/records/analogInputRecords.h"
#include "kvmior/records/inputSubsystemRecords.h"
#include "kvmior/records/moduleRecords.h"
#include "kvmior/records/resourceNames.h"
#include "kvobxu/byteStreams.h"
#include "os/allocationScript.h"

#include <benchmark/benchmark.h>

#include <vector>

using namespace nKVMRX100;

namespace
{

// These overloads have to stand before `measure`: they aren't in the namespace of the records, so
// a call from the template finds only those declared above it.
void fill(tKMODCartridgeFIFOSettings& record, tStatus2& status)
{
    record.runtimeData.resource.assign({}, resourceNames::cartridgeDataMemory, 0, status);
}

void fill(tKMODCartridgeProcessorSettings& record, tStatus2& status)
{
    // Gives the record a long list, so that the cost of its elements shows beside that of the
    // fixed fields.
    record.firmware.words.resize(1024);
    record.runtimeData.resource.assign({}, resourceNames::cartridgeProcessor, 0, status);
}

void fill(tAIScanningFrontEndSettings& record, tStatus2& status)
{
    record.frontEnd.channels.resize(32);
    record.module.resource.assign({}, resourceNames::aiScanningFrontEnd, 0, status);
}

void fill(tTalsaAISubsystemSettings& record, tStatus2& status)
{
    record.data.subsystem.assign({}, resourceNames::aiSubsystem, 0, status);
    record.data.inputSubsystem.assign({}, resourceNames::inputSubsystem, 0, status);
    record.data.moduleTimingControllerIDs.resize(4);
    record.data.frontEndOrCounterIDs.resize(4);
}

// Fills one record and streams it once, then repeats the step on both. A step gets the finished
// stream as a span, which can't grow, so writing goes over the same bytes each time and reading
// always finds a complete record.
template <class Record, class Step> void measure(benchmark::State& state, Step step)
{
    tStatus2 status;
    Record record;
    fill(record, status);
    tVector<uint8_t> stream;
    nKVOBX100::tByteWriter writer(stream);
    record.writeExternal(writer, status);

    // Read after the set-up, so that filling the record and growing the stream don't count.
    const uint64_t before = nAllocationScript::askedByThisThread().requests;
    for (auto _ : state) step(record, std::span<uint8_t>(stream), status);
    const auto allocations = static_cast<double>(nAllocationScript::askedByThisThread().requests - before);

    // The status is shared by the set-up and all the steps, so one check at the end covers them.
    if (status.code() != 0) state.SkipWithError("the record didn't stream");
    // Divided by the number of iterations: 3000 requests in 1000 iterations show as 3. The size of
    // the stream below is reported as it is.
    state.counters["allocations"] = benchmark::Counter(allocations, benchmark::Counter::kAvgIterations);
    state.counters["streamBytes"] = static_cast<double>(stream.size());
}

template <class Record> void writing(benchmark::State& state)
{
    measure<Record>(state, [](const Record& record, std::span<uint8_t> stream, tStatus2& status) {
        nKVOBX100::tByteWriter writer(stream);
        record.writeExternal(writer, status);
    });
}

template <class Record> void reading(benchmark::State& state)
{
    measure<Record>(state, [](const Record&, std::span<uint8_t> stream, tStatus2& status) {
        nKVOBX100::tByteReader reader(stream);
        // A new record each time, so its construction and destruction are timed too, and its lists
        // have to get their memory afresh.
        Record().readExternal(reader, status);
    });
}

template <class Record> void cloning(benchmark::State& state)
{
    // Leaves the stream alone, though `measure` still builds it and reports its size.
    measure<Record>(state, [](const Record& record, std::span<uint8_t>, tStatus2& status) { record.clone(status); });
}

// The last line has no semicolon, since the one after each use supplies it. A record listed below
// needs its own `fill` above.
#define MEASURE(Record)                                                                                                \
    BENCHMARK(writing<Record>);                                                                                        \
    BENCHMARK(reading<Record>);                                                                                        \
    BENCHMARK(cloning<Record>)

MEASURE(tKMODCartridgeFIFOSettings);
MEASURE(tKMODCartridgeProcessorSettings);
MEASURE(tAIScanningFrontEndSettings);
MEASURE(tTalsaAISubsystemSettings);

}
