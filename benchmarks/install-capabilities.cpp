// What it costs an expert to get its defaults and ranges, the look-up of the product included.
#include "kvmiorlp/tProductDescriptor.h"
#include "tBareExpert.h"

#include <benchmark/benchmark.h>

using namespace nKVMEX100;

namespace
{

void install(benchmark::State& state, uint32_t productID, uint32_t column)
{
    const nKVMRX100::tProductDescriptor product{.productID = productID};
    tStatus2 status;
    const tProductRow* row = findProductRow(product, status);
    if (!row) return state.SkipWithError("no such product");

    tBareExpert expert(row->family.sheets[column]);
    for (auto _ : state) runProductInstaller(column, product, expert, status);
    if (status.isError()) state.SkipWithError("the installer failed");
}

}

// 138 settings, in the last row of the table.
BENCHMARK_CAPTURE(install, largestCell, 0x7A3F, tableColumn::aiTiming)->Unit(benchmark::kMicrosecond);
// 59 settings and a long list of changes. A task pays this for each of its channels.
BENCHMARK_CAPTURE(install, moduleChannel, 0x7285, tableColumn::aiChannel)->Unit(benchmark::kMicrosecond);
