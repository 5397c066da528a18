// What it costs an expert to get its defaults and ranges, the look-up of the product included.
#include "kvmiorlp/tProductDescriptor.h"
#include "kvmiox/initializerFor/productCapabilityTable.h"

#include <benchmark/benchmark.h>

#include <unordered_map>

using namespace nKVEXL200;
using namespace nKVMEX100;

namespace
{

std::unique_ptr<iAttribute> attributeFor(const tSetting& setting)
{
    const uint32_t id = setting.id;
    switch (setting.type)
    {
    case tValueType::i32: return std::make_unique<tAttribute<int32_t>>(id);
    case tValueType::observedI32: return std::make_unique<tAttributeObservable<int32_t>>(id);
    case tValueType::u32: return std::make_unique<tAttribute<uint32_t>>(id);
    case tValueType::u64: return std::make_unique<tAttribute<uint64_t>>(id);
    case tValueType::f64: return std::make_unique<tAttribute<double>>(id);
    case tValueType::text: return std::make_unique<tAttribute<tCaseInsensitiveWString>>(id);
    case tValueType::textList: return std::make_unique<tAttribute<tVector<tCaseInsensitiveWString>>>(id);
    case tValueType::zeroTime: return std::make_unique<tAttribute<tSSTimeAbsolute>>(id);
    }
    return nullptr;
}

struct tExpert : iAttributeProvider
{
    explicit tExpert(tSheet sheet)
    {
        for (const tSetting& setting : sheet) attributes[setting.id] = attributeFor(setting);
    }

    using iAttributeProvider::getAttributePtr;
    iAttribute* getAttributePtr(uint32_t id, tStatus2&) override { return attributes.at(id).get(); }

    std::unordered_map<uint32_t, std::unique_ptr<iAttribute>> attributes;
};

void install(benchmark::State& state, uint32_t productID, uint32_t column)
{
    const nKVMRX100::tProductDescriptor product{.productID = productID};
    tStatus2 status;
    const tProductRow* row = findProductRow(product, status);
    if (!row) return state.SkipWithError("no such product");

    tExpert expert(row->family.sheets[column]);
    for (auto _ : state) runProductInstaller(column, product, expert, status);
    if (status.isError()) state.SkipWithError("the installer failed");
}

}

// 138 settings, in the last row of the table.
BENCHMARK_CAPTURE(install, largestCell, 0x7A3F, tableColumn::aiTiming)->Unit(benchmark::kMicrosecond);
// 59 settings and a long list of changes. A task pays this for each of its channels.
BENCHMARK_CAPTURE(install, moduleChannel, 0x7285, tableColumn::aiChannel)->Unit(benchmark::kMicrosecond);
