#include "products.h"

#include "kvmiorlp/tKMODCartridgeCaps.h"
#include "os/names.h"
#include "texts.h"

#include <charconv>

using nKVMRX100::tProductDescriptor;

namespace
{

constexpr char defaultChassis[] = "kMOD-Q123";
constexpr const char* defaultModules[] = {"kMOD-Q142", "kMOD-Q155"};

// The catalogue's names are exact, and users may type them in any case.
std::string inItsOwnCase(const std::string& name)
{
    for (const tProductDescriptor& product : nKVMRX100::productDescriptors())
    {
        if (isSameName(product.productName.view(), name)) return product.productName.c_str();
        if (!product.moduleCaps) continue;
        for (const nKVMRX100::tModuleVariant& variant : product.moduleCaps->variants)
            if (isSameName(variant.productName.view(), name)) return variant.productName.c_str();
    }
    return name;
}

tBenchProduct findProduct(const std::string& nameOrID, tStatus2& status)
{
    if (nameOrID.starts_with("0x") || nameOrID.starts_with("0X"))
    {
        uint32_t id = 0;
        const char* const textEnd = nameOrID.data() + nameOrID.size();
        const auto [end, error] = std::from_chars(nameOrID.data() + 2, textEnd, id, 16);
        if (end == textEnd && error == std::errc()) return findBenchProduct(id, status);
    }
    return findBenchProduct(inItsOwnCase(nameOrID), status);
}

// Answers why a product can't be simulated, or null when it can.
const char* objectionTo(const tProductDescriptor* product, bool asChassis, int32_t lookUpCode)
{
    if (lookUpCode == statuses::productUnsupported) return "is a product that the library doesn't support";
    if (!product) return "is not a known product";
    if (asChassis && !product->chassisCaps) return "is a module, not a chassis or controller";
    if (!asChassis && !product->moduleCaps) return "is not a module";
    return nullptr;
}

tBenchProduct choose(const tProductOption& option)
{
    tStatus2 lookUp;
    const tBenchProduct product = findProduct(option.nameOrID, lookUp);
    const char* objection = objectionTo(product.product, option.isChassis, lookUp.code());
    if (!objection) return product;

    constexpr size_t widestProduct = 29;
    tStatus2 listing;
    std::string choices = option.isChassis ? "Chassis and controllers:\n" : "Modules:\n";
    for (const tProductDescriptor& other : nKVMRX100::productDescriptors())
        if (!other.unsupported && (option.isChassis ? !!other.chassisCaps : !!other.moduleCaps))
            choices += row(textOf(findBenchProduct(other.productName.view(), listing)),
                           kindOf(other) + std::string(runsTasks(other) ? "" : ", runs no tasks"), widestProduct);
    throw tWrongArguments{'"' + option.nameOrID + "\" " + objection + ": those above exist", choices + "\n"};
}

}

std::vector<tBenchProduct> chooseProducts(const std::vector<tProductOption>& options)
{
    std::vector<tBenchProduct> products;
    if (options.empty() || !options.front().isChassis) products.push_back(choose({true, defaultChassis}));
    for (const tProductOption& option : options) products.push_back(choose(option));
    if (std::ranges::all_of(options, &tProductOption::isChassis))
        for (size_t slot = 0; slot < std::size(defaultModules) && slot < products[0].product->chassisCaps->moduleSlots;
             ++slot)
            products.insert(products.begin() + 1 + static_cast<ptrdiff_t>(slot), choose({false, defaultModules[slot]}));

    const tBenchProduct* chassis = nullptr;
    uint32_t modules = 0;
    for (const tBenchProduct& each : products)
        if (each.product->chassisCaps)
            std::tie(chassis, modules) = std::pair(&each, 0u);
        else if (++modules > chassis->product->chassisCaps->moduleSlots)
            throw tWrongArguments{textOf(*chassis) + " has no slot left for " + textOf(each)};
    return products;
}

bool runsTasks(const tProductDescriptor& product)
{
    return !product.chassisCaps || product.timingChipCaps;
}

const char* kindOf(const tProductDescriptor& product)
{
    if (product.moduleCaps)
        return product.aiCaps        ? "analog input"
               : product.aoCaps      ? "analog output"
               : product.dioCaps     ? "digital"
               : product.counterCaps ? "counter"
                                     : "without channels";
    switch (product.busCaps ? product.busCaps->kind : 0)
    {
    case busKind::usb: return "USB chassis";
    case busKind::network: return "network chassis";
    case busKind::controller: return "controller";
    }
    return "chassis";
}
