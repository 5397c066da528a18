// The attributes of an expert that has many of them, and reads them by ID.
#pragma once

#include "kvaqxfu/tAttribute.h"

#include <tuple>

namespace nKVTMX5X100
{

// A provider whose attributes are all added first, and then found by ID. It has a list for each type of value.
class tAttributeTable final : public nKVEXL200::iAttributeProvider
{
public:
    // Makes attributes with these IDs. This is allowed only once for each type, because a list that grows would move
    // its attributes.
    template <class T> void add(nKVEXL200::iTaskFacade& owner, std::initializer_list<uint32_t> ids, tStatus2& status)
    {
        tList<T>& list = std::get<tList<T>>(_lists);
        if (!status.isError() && !list.reserve(ids.size())) report(status, statuses::outOfMemory);
        if (status.isError()) return;
        for (const uint32_t id : ids)
        {
            list.append(nKVEXL200::tAttribute<T>(id));
            list.back().owner = &owner;
        }
    }

    // The attribute with this ID, which must have been added as a T.
    template <class T> nKVEXL200::tAttribute<T>& at(uint32_t id)
    {
        return *std::ranges::find(std::get<tList<T>>(_lists), id, &nKVEXL200::iAttribute::getID);
    }

    // Visits all attributes.
    template <class Visit> void forEach(Visit visit)
    {
        std::apply([&](auto&... lists) { (std::ranges::for_each(lists, visit), ...); }, _lists);
    }

    using iAttributeProvider::getAttributePtr;
    nKVEXL200::iAttribute* getAttributePtr(uint32_t id, tStatus2& status) override
    {
        nKVEXL200::iAttribute* found = nullptr;
        forEach([&](nKVEXL200::iAttribute& attribute) { found = attribute.getID() == id ? &attribute : found; });
        return status.isError() ? nullptr : found;
    }

    void exportUserDesiredValues(iObjectWriter& out, tStatus2& status)
    {
        forEach([&](const nKVEXL200::iAttribute& attribute) { attribute.exportUserDesiredValue(out, status); });
    }

private:
    template <class T> using tList = tVector<nKVEXL200::tAttribute<T>>;

    std::tuple<tList<int32_t>, tList<uint32_t>, tList<uint64_t>, tList<double>, tList<tCaseInsensitiveWString>> _lists;
};

}
