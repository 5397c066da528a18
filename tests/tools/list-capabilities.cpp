// Prints what the library installs, one line for each write, with tabs between its fields. With a product ID as its
// argument it prints only that product.
#include "fixtures/installedSettings.h"
#include "kvmiox/initializerFor/productCapabilityTable.h"
#include "kvmiox/initializerFor/sensorChannelTable.h"
#include "numberNames.h"

#include <charconv>
#include <cstdio>
#include <optional>

using namespace nKVMEX100;

namespace
{

// The place must already hold three tab-separated fields (row, product, column); the six added
// here complete the nine that printHeadings names.
void printCell(const std::string& place, const std::vector<tInstalledSetting>& settings)
{
    // A sheet that installs nothing still gets one line, with a dash as its position, which sets
    // it apart from a column without a sheet, for which printProduct prints nothing.
    if (settings.empty()) std::printf("%s\t-\n", place.c_str());
    size_t position = 0;
    for (const auto& [id, type, start, range] : settings)
        std::printf("%s\t%zu\t%u\t%s\t%s\t%s\t%s\n", place.c_str(), position++, id,
                    std::string(nameOf("attributes", id)).c_str(), type.c_str(), start.c_str(), range.c_str());
}

void printProduct(const tProductRow& row, tStatus2& status)
{
    for (uint32_t column = 0; column < tProductFamily::columnCount; ++column)
    {
        if (row.family.sheets[column].empty()) continue;
        char place[64];
        // The row number comes from pointer subtraction, so the row must be a reference into
        // productCapabilityTable() itself; a copy would make the difference meaningless.
        std::snprintf(place, sizeof place, "%td\t0x%04x\t%u", &row - productCapabilityTable().data(), row.productID,
                      column);
        printCell(place,
                  installedSettings([&](auto& provider) { runProductInstaller(column, row, provider, status); }));
    }
}

// The column is that of the product's sheet, one for each kind of expert.
void printHeadings()
{
    std::puts("row\tproduct\tcolumn\tposition\tattribute\tname\ttype\tdefault\trange");
}

void printEverything(tStatus2& status)
{
    printHeadings();
    for (const tProductRow& row : productCapabilityTable()) printProduct(row, status);
    size_t number = 0;
    // Sensor rows have no product or column, so two dashes fill those fields, as in "sensor0",
    // "-", "-".
    for (const tSensorChannelRow& row : sensorChannelTable())
        printCell("sensor" + std::to_string(number++) + "\t-\t-",
                  installedSettings([&](auto& provider) { row.installer(provider, status); }));
}

std::optional<uint32_t> parseProductID(std::string_view text)
{
    // The prefix is checked and skipped by hand because from_chars in base 16 doesn't accept it.
    if (!text.starts_with("0x") && !text.starts_with("0X")) return {};
    uint32_t id = 0;
    const auto [end, error] = std::from_chars(text.begin() + 2, text.end(), id, 16);
    // The whole text must be used: "0x7739" gives 30521, while "0x", "0x77zz" and a value above 32
    // bits give nothing.
    if (error != std::errc() || end != text.end()) return {};
    return id;
}

void printProductWithID(uint32_t id, tStatus2& status)
{
    // The search ends at the first row with this ID. Headings wait for a match, so an unknown ID
    // leaves standard output empty.
    for (const tProductRow& row : productCapabilityTable())
        if (row.productID == id)
        {
            printHeadings();
            return printProduct(row, status);
        }
    report(status, statuses::productNotFound);
}

}

int main(int count, char** arguments)
{
    constexpr char usage[] = "Usage: list-capabilities [PRODUCT-ID, such as 0x7739]\n";
    tStatus2 status;
    // An extra argument fails the count tests and ends in the usage text with exit code 2.
    if (count == 2 && arguments[1] == std::string_view("--help"))
        std::fputs(usage, stdout);
    else if (count == 1)
        printEverything(status);
    else if (const auto id = parseProductID(arguments[1]); id && count == 2)
        printProductWithID(*id, status);
    else
    {
        std::fputs(usage, stderr);
        return 2;
    }

    if (status.code() == statuses::productNotFound)
        std::fputs("list-capabilities: no such product\n", stderr);
    else if (status.isError())
        std::fprintf(stderr, "list-capabilities: error %d\n", status.code());
    // Output is buffered, so a full disk may show only at the flush; ferror also catches writes
    // that failed earlier. Either makes the exit code 1.
    const bool isWritten = std::fflush(stdout) == 0 && !std::ferror(stdout);
    if (!isWritten) std::fputs("list-capabilities: the output can't be written\n", stderr);
    return status.isError() || !isWritten ? 1 : 0;
}
