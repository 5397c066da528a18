// Which attribute starts with which default and range on which product: a row for each product, and a column
// (tableColumn) for each kind of expert.
#pragma once

#include "kvmiox/initializerFor/tInstaller.h"

#include <array>

namespace nKVMRX100
{
struct tProductDescriptor;
}

namespace nKVMEX100
{

struct tProductFamily
{
    static constexpr uint32_t columnCount = 24;

    std::array<tSheet, columnCount> sheets = {}; // empty: these products have no such expert
    tProfiles profile = profile::all;
};

struct tProductRow
{
    uint32_t productID;
    const tProductFamily& family;
    tSheet changes = {}; // for all columns
};

std::span<const tProductRow> productCapabilityTable();

// A product without a row, and a column that its row leaves empty, give productNotFound.
const tProductRow* findProductRow(const nKVMRX100::tProductDescriptor&, tStatus2&);
void runProductInstaller(uint32_t column, const tProductRow&, nKVEXL200::iAttributeProvider&, tStatus2&);
void runProductInstaller(uint32_t column, const nKVMRX100::tProductDescriptor&, nKVEXL200::iAttributeProvider&,
                         tStatus2&);

}
