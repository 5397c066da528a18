#include "products.h"

#include "texts.h"

#include <charconv>

using nKVMRX100::tProductDescriptor;

namespace
{

constexpr char defaultChassis[] = "kMOD-Q123";
constexpr const char* defaultModules[] = {"kMOD-Q142", "kMOD-Q155"};

const tProductDescriptor* findProduct(std::string_view nameOrID, tStatus2& status)
{
    if (nameOrID.starts_with("0x") || nameOrID.starts_with("0X"))
    {
        uint32_t id = 0;
        const auto [end, error] = std::from_chars(nameOrID.begin() + 2, nameOrID.end(), id, 16);
        if (end == nameOrID.end() && error == std::errc()) return nKVMRX100::getProductDescriptorByID(id, status);
    }
    return nKVMRX100::findProductDescriptorByName(nameOrID, status);
}

// Null for a product that can be brought up.
const char* objectionTo(const tProductDescriptor* product, bool asChassis, int32_t lookUpCode)
{
    if (lookUpCode == statuses::productUnsupported) return "is a product that the library doesn't support";
    if (!product) return "is not a known product";
    if (asChassis && !product->chassisCaps) return "is a module, not a chassis or controller";
    if (!asChassis && !product->moduleCaps) return "is not a module";
    return nullptr;
}

const tProductDescriptor* choose(const tProductOption& option)
{
    tStatus2 lookUp;
    const tProductDescriptor* product = findProduct(option.nameOrID, lookUp);
    const char* objection = objectionTo(product, option.isChassis, lookUp.code());
    if (!objection) return product;

    std::string why = '"' + option.nameOrID + "\" " + objection + ". These " +
                      (option.isChassis ? "chassis and controllers" : "modules") + " exist:\n";
    for (const tProductDescriptor& other : nKVMRX100::productDescriptors())
        if (!other.unsupported && (option.isChassis ? !!other.chassisCaps : !!other.moduleCaps))
            why += row(textOf(other), kindOf(other));
    why.pop_back();
    throw tWrongArguments{why};
}

}

std::vector<const tProductDescriptor*> chooseProducts(const std::vector<tProductOption>& options)
{
    std::vector<const tProductDescriptor*> products;
    if (options.empty() || !options.front().isChassis) products.push_back(choose({true, defaultChassis}));
    for (const tProductOption& option : options) products.push_back(choose(option));
    if (std::ranges::all_of(options, &tProductOption::isChassis))
        for (size_t slot = 0; slot < std::size(defaultModules) && slot < products[0]->chassisCaps->moduleSlots; ++slot)
            products.insert(products.begin() + 1 + static_cast<ptrdiff_t>(slot), choose({false, defaultModules[slot]}));

    const tProductDescriptor* chassis = products.front();
    uint32_t modules = 0;
    for (const tProductDescriptor* product : products)
        if (product->chassisCaps)
            std::tie(chassis, modules) = std::pair(product, 0u);
        else if (++modules > chassis->chassisCaps->moduleSlots)
            throw tWrongArguments{textOf(*chassis) + " has no slot left for " + textOf(*product)};
    return products;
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
