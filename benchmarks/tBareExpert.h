// Just the attributes of one capability sheet, for an installer to run on.
#pragma once

#include "kvmiox/initializerFor/productCapabilityTable.h"

#include <unordered_map>

// Builds its attributes from the sheet in the constructor and afterwards only looks them up, so an
// installer allocates none of them.
class tBareExpert : public nKVEXL200::iAttributeProvider
{
public:
    explicit tBareExpert(nKVMEX100::tSheet sheet)
    {
        // If an ID occurs twice in a sheet, the later setting replaces the attribute of the
        // earlier.
        for (const nKVMEX100::tSetting& setting : sheet) _attributes[setting.id] = attributeFor(setting);
    }

    using iAttributeProvider::getAttributePtr;
    // The map keeps ownership, so the pointer is good only while this expert lives. An ID that
    // isn't in the sheet makes `at` throw std::out_of_range, and the status stays untouched.
    nKVEXL200::iAttribute* getAttributePtr(uint32_t id, tStatus2&) override { return _attributes.at(id).get(); }

private:
    static std::unique_ptr<nKVEXL200::iAttribute> attributeFor(const nKVMEX100::tSetting& setting)
    {
        using namespace nKVEXL200;
        using nKVMEX100::tValueType;
        const uint32_t id = setting.id;
        // Without a default case, compilers can warn when a new value type isn't handled here.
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

    std::unordered_map<uint32_t, std::unique_ptr<nKVEXL200::iAttribute>> _attributes;
};
