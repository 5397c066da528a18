// Tells the timing chip's library, which creates this class by name, what the chip of a product can do.
#include "kvmiorlp/tProductDescriptor.h"
#include "kvobxu/tClass.h"
#include "kvtmx5ru/iTMX5CapsResolver.h"

namespace nKVMRX100
{
namespace
{

using nKVTMX5RLP100::tTMX5Caps;

class tTMX5CapsResolver final : public nKVTMX5R100::iTMX5CapsResolver
{
public:
    static inline tClassKey<tTMX5CapsResolver> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iTMX5CapsResolver>(this, key); }

    const tTMX5Caps* getTimingCapsByProductID(const void*, uint32_t productID, tStatus2& status) const override
    {
        return timingChipOf(getProductDescriptorByID(productID, status));
    }

    const tTMX5Caps* getTimingCapsByName(std::string_view productName, tStatus2& status) const override
    {
        return timingChipOf(findProductDescriptorByName(productName, status));
    }

private:
    static const tTMX5Caps* timingChipOf(const tProductDescriptor* product)
    {
        return product ? product->timingChipCaps : nullptr;
    }
};

const tRegistration<tTMX5CapsResolver> registration{"nKVMRX100::tTMX5CapsResolver"};

}
}
