// Finds the sheet with an expert's defaults and ranges. The table has a row for each product, and a column
// (tableColumn) for each kind of expert. productRows.cpp fills it, and the folder `sheets` has what it points to.
#pragma once

#include "kvmiox/initializerFor/tInstaller.h"

#include <array>

namespace nKVMRX100
{
struct tProductDescriptor;
}

namespace nKVMEX100
{

// Products with the same sheets.
struct tProductFamily
{
    static constexpr uint32_t columnCount = 24;

    std::array<tSheet, columnCount> sheets = {}; // A sheet is empty where these products have no such expert.
    tProfiles profile = profile::all;
};

struct tProductRow
{
    uint32_t productID;
    const tProductFamily& family;
    tSheet changes = {}; // The product differs from its family in these settings, whatever column they are in.
};

std::span<const tProductRow> productCapabilityTable();

// Reports productNotFound, and answers null, for a product without a row.
const tProductRow* findProductRow(const nKVMRX100::tProductDescriptor&, tStatus2&);
// Both write the defaults and ranges of one kind of expert into its attributes. They report productNotFound when the
// product has no such expert.
void runProductInstaller(uint32_t column, const tProductRow&, nKVEXL200::iAttributeProvider&, tStatus2&);
void runProductInstaller(uint32_t column, const nKVMRX100::tProductDescriptor&, nKVEXL200::iAttributeProvider&,
                         tStatus2&);

}
