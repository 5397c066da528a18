#include "kvmiox/initializerFor/productCapabilityTable.h"

#include "kvmiorlp/tKMODCartridgeCaps.h"
#include "kvmiorlp/tProductDescriptor.h"
#include "kvmiox/initializerFor/sourceFile.h"

namespace nKVMEX100
{
namespace
{

constexpr uint32_t lineOfMissingRow = 2338;

// The lines at which users know an error for an empty column, in the order of tableColumn. No expert asks for column
// 10, so it has no line of its own.
constexpr std::array<uint32_t, tProductFamily::columnCount> lineOfEmptyColumn = {
    2403, 2437, 2369, 2518, 2552, 2484, 2748, 2782, 2714, 2633, lineOfMissingRow, 2599, 2863, 2897,
    2829, 2931, 2965, 2999, 3033, 3067, 3101, 3135, 3169, 3203};

// A product that is sold in variants stands in the table by the ID of its first one.
uint32_t keyOf(const nKVMRX100::tProductDescriptor& product)
{
    const bool hasVariants = product.moduleCaps && !product.moduleCaps->variants.empty();
    if (product.productID != specialValue::variantProductID || !hasVariants) return product.productID;
    return product.moduleCaps->variants[0].productID.value_or(product.productID);
}

}

const tProductRow* findProductRow(const nKVMRX100::tProductDescriptor& product, tStatus2& status)
{
    if (status.isError()) return nullptr;
    const uint32_t key = keyOf(product);
    for (const tProductRow& row : productCapabilityTable())
        if (row.productID == key) return &row;
    report(status, statuses::productNotFound, initializerForSource, lineOfMissingRow);
    return nullptr;
}

void runProductInstaller(uint32_t column, const tProductRow& row, nKVEXL200::iAttributeProvider& provider,
                         tStatus2& status)
{
    if (column >= tProductFamily::columnCount)
        report(status, statuses::internalFault);
    else if (row.family.sheets[column].empty())
        report(status, statuses::productNotFound, initializerForSource, lineOfEmptyColumn[column]);
    else
        tInstaller{row.family.sheets[column], row.family.profile, row.changes}(provider, status);
}

void runProductInstaller(uint32_t column, const nKVMRX100::tProductDescriptor& product,
                         nKVEXL200::iAttributeProvider& provider, tStatus2& status)
{
    if (const tProductRow* row = findProductRow(product, status)) runProductInstaller(column, *row, provider, status);
}

}
