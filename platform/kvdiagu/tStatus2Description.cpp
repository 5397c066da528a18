#include "kvdiagu/tStatus2Description.h"

#include "kvdiagu/tReport.h"
#include "kvobxu/objectStreams.h"

namespace nKVDIAG100
{
namespace
{

// The members of each type of item, in stream order.
template <class Item, class Visit> void forEachMember(Item& item, [[maybe_unused]] Visit visit)
{
    if constexpr (requires { item.guid; }) visit(item.guid);
    if constexpr (requires { item.id; }) visit(item.id);
    if constexpr (requires { item.values; }) visit(item.values);
}

// An item of the type at this position in tReportable, by which streams know it. Nothing for a position that doesn't
// exist.
template <size_t type = 0> std::optional<tReportable> emptyItemOfType(size_t wanted)
{
    if constexpr (type == std::variant_size_v<tReportable>)
        return std::nullopt;
    else
        return wanted == type ? tReportable(std::in_place_index<type>) : emptyItemOfType<type + 1>(wanted);
}

}

template <class T> bool tIntrinsicTypeReportable<T>::operator==(const tIntrinsicTypeReportable& other) const
{
    if constexpr (std::is_same_v<T, tCaseInsensitiveWString>)
        return std::equal(values.begin(), values.end(), other.values.begin(), other.values.end(),
                          [](tWideView a, tWideView b) { return a.units() == b.units(); });
    else
        return values == other.values;
}

template <class T>
void tIntrinsicTypeReportable<T>::render(const iReportableTranslator& translator, tCaseInsensitiveWString& out,
                                         tStatus2& status) const
{
    if (status.isError()) return;
    out.assign(translator.opening());
    if (values.empty()) out.append(translator.emptyList());
    for (const T& value : values)
    {
        if (&value != values.begin()) out.append(translator.separator());
        const tCaseInsensitiveWString text = translator.translate(value, status);
        if (!checkAllocation(text, status)) return;
        out.append(text);
    }
    checkAllocation(out, status);
}

template struct tIntrinsicTypeReportable<tCaseInsensitiveWString>;
template struct tIntrinsicTypeReportable<double>;
template struct tIntrinsicTypeReportable<uint32_t>;
template struct tIntrinsicTypeReportable<int32_t>;
template struct tIntrinsicTypeReportable<uint64_t>;

bool tStatus2Description::tEntry::allocationFailed() const
{
    return std::visit([](const auto& value) { return lacksMemory(value); }, item);
}

void tStatus2Description::addReportItem(uint32_t kind, tReportable item, tStatus2& status)
{
    tEntry entry{kind, std::move(item)};
    if (!checkAllocation(entry, status)) return;
    if (!_entries.tryAppend(std::move(entry))) report(status, statuses::outOfMemory);
}

void tStatus2Description::replaceReportItemAtIndex(size_t index, uint32_t kind, tReportable item, tStatus2& status)
{
    if (index >= _entries.size()) report(status, statuses::internalFault);
    tEntry entry{kind, std::move(item)};
    if (checkAllocation(entry, status)) _entries[index] = std::move(entry);
}

std::optional<size_t> tStatus2Description::findMatchingUsageType(uint32_t kind, size_t from) const
{
    for (size_t index = from; index < _entries.size(); ++index)
    {
        const tEntry& entry = _entries[index];
        const bool isItem =
            !std::holds_alternative<tNewline>(entry.item) && !std::holds_alternative<tHeader>(entry.item);
        if (isItem && entry.kind == kind) return index;
    }
    return std::nullopt;
}

void tStatus2Description::writeExternal(iObjectWriter& out, tStatus2& status) const
{
    writeCount(out, _entries.size(), status);
    for (const tEntry& entry : _entries)
    {
        out.writeU32(entry.kind, status);
        out.writeU8(static_cast<uint8_t>(entry.item.index()), status);
        const auto write = [&](const auto& member) { writeValue(out, member, status); };
        std::visit([&](const auto& item) { forEachMember(item, write); }, entry.item);
    }
}

void tStatus2Description::readExternal(iObjectReader& in, tStatus2& status)
{
    if (status.isError()) return;
    _entries.clear();
    const uint32_t count = readCount(in, sizeof(uint32_t) + sizeof(uint8_t), status);
    for (uint32_t i = 0; i < count && !status.isError(); ++i)
    {
        const uint32_t kind = in.readU32(status);
        std::optional<tReportable> item = emptyItemOfType(in.readU8(status));
        if (!item)
        {
            report(status, statuses::unknownValue);
            return;
        }
        const auto read = [&](auto& member) { readValue(in, member, status); };
        std::visit([&](auto& typed) { forEachMember(typed, read); }, *item);
        addReportItem(kind, std::move(*item), status);
    }
}

}
