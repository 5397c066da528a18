#include "kvmiorlp/tProductDescriptor.h"

#include "kvdiagu/tReport.h"
#include "kvmiorlp/tKMODCartridgeCaps.h"

#include <algorithm>

namespace nKVMRX100
{
namespace
{

bool hasVariant(const tProductDescriptor& product, auto matches)
{
    return product.moduleCaps && std::ranges::any_of(product.moduleCaps->variants, matches);
}

bool hasProductID(const tProductDescriptor& product, uint32_t id)
{
    return product.productID == id || hasVariant(product, [&](const auto& variant) { return variant.productID == id; });
}

bool hasModuleID(const tProductDescriptor& product, uint32_t id)
{
    return hasVariant(product, [&](const auto& variant) { return variant.moduleID == id; });
}

bool hasName(const tProductDescriptor& product, std::string_view name)
{
    const auto isSoldUnderName = [&](const auto& variant) {
        return variant.productID && variant.productName.view() == name;
    };
    return product.productName.view() == name || hasVariant(product, isSoldUnderName);
}

const tProductDescriptor* findFirst(auto matches, tStatus2& status)
{
    if (status.isError()) return nullptr;
    for (const tProductDescriptor& product : productDescriptors())
        if (matches(product)) return &product;
    report(status, statuses::productNotFound);
    return nullptr;
}

const tProductDescriptor* findSupported(auto matches, tStatus2& status)
{
    const tProductDescriptor* product = findFirst(matches, status);
    if (!product || !product->unsupported) return product;
    report(status, statuses::productUnsupported);
    return nullptr;
}

}

const tProductDescriptor* getProductDescriptorByID(uint32_t productID, tStatus2& status)
{
    return findSupported([&](const auto& product) { return hasProductID(product, productID); }, status);
}

const tProductDescriptor* findProductDescriptorByName(std::string_view name, tStatus2& status)
{
    return findSupported([&](const auto& product) { return hasName(product, name); }, status);
}

const tProductDescriptor* findParentProductDescriptor(uint32_t moduleID, tStatus2& status)
{
    return findFirst([&](const auto& product) { return hasModuleID(product, moduleID); }, status);
}

bool isKnownProductID(uint32_t id, const tStatus2& status)
{
    if (status.isError() || id == specialValue::variantProductID) return false;
    return std::ranges::any_of(productDescriptors(), [&](const auto& product) {
        return hasProductID(product, id) || hasModuleID(product, id);
    });
}

}
