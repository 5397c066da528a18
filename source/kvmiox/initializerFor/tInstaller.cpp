/*
 * Walks a sheet, picks the settings that fit the installer's profile, and writes the default and
 * then the range of each into the attribute that the provider finds for its ID. The type of a
 * setting decides which attribute class is cast to, so the two have to agree. Attributes keep
 * pointers into the sheet's ranges, so sheets and changes must outlive them. One status runs
 * through the steps, and an error in it stops the run.
 */
#include "kvmiox/initializerFor/tInstaller.h"

#include <algorithm>

namespace nKVMEX100
{
namespace
{

using namespace nKVEXL200;

template <class T> void attachRange(tAttribute<T>& attribute, const tAnyFlyweight& allowed, tStatus2& status)
{
    if (status.isError()) return;
    const auto attach = [&](const auto& flyweight) {
        // A flyweight that can't make a range for this type of attribute, such as the empty
        // `std::monostate`, fails the test. The branch then drops out, and the attribute keeps its
        // range.
        if constexpr (requires { attribute.range = tRangeFactory::getRangeInstancePtr(flyweight, status); })
        {
            attribute.flyweight = &flyweight;
            attribute.range = tRangeFactory::getRangeInstancePtr(flyweight, status);
        }
    };
    std::visit(attach, allowed);
}

template <class T> void write(iAttribute& found, const T& start, const tAnyFlyweight& allowed, tStatus2& status)
{
    auto* attribute = castTo<tAttribute<T>>(&found, status);
    if (!checkAllocation(start, status)) return;
    attribute->setAllValues(start, status);
    attachRange(*attribute, allowed, status);
}

void writeObserved(iAttribute& found, int32_t start, const tAnyFlyweight& allowed, tStatus2& status)
{
    auto* attribute = castTo<tAttributeObservable<int32_t>>(&found, status);
    if (!attribute) return;
    attribute->setAllValuesObserved(start, status);
    attachRange(*attribute, allowed, status);
}

void install(const tSetting& setting, iAttributeProvider& provider, tStatus2& status)
{
    const auto& [id, type, profiles, start, allowed] = setting;
    iAttribute* found = provider.getAttributePtr(id, status);
    if (!found || status.isError()) return;
    switch (type)
    {
    case tValueType::i32: return write(*found, static_cast<int32_t>(start.number), allowed, status);
    case tValueType::observedI32: return writeObserved(*found, static_cast<int32_t>(start.number), allowed, status);
    case tValueType::u32: return write(*found, static_cast<uint32_t>(start.number), allowed, status);
    case tValueType::u64: return write(*found, static_cast<uint64_t>(start.number), allowed, status);
    case tValueType::f64: return write(*found, start.number, allowed, status);
    case tValueType::text: return write(*found, tCaseInsensitiveWString(start.text), allowed, status);
    case tValueType::textList: return write(*found, tVector<tCaseInsensitiveWString>{u""}, allowed, status);
    case tValueType::zeroTime: return write(*found, tSSTimeAbsolute(), allowed, status);
    }
}

}

void tInstaller::operator()(iAttributeProvider& provider, tStatus2& status) const
{
    for (const tSetting& setting : sheet)
    {
        if (status.isError()) return;
        if (!(setting.profiles & profile)) continue;
        // Changes are looked up by the settings of the sheet, so a change for an attribute that
        // the sheet lacks has no effect. The profile of the sheet's setting counts, not that of
        // the change.
        const auto change = std::find_if(changes.begin(), changes.end(),
                                         [&](const tSetting& candidate) { return candidate.id == setting.id; });
        install(change == changes.end() ? setting : *change, provider, status);
    }
}

void installTextDefault(uint32_t id, const char* text, iAttributeProvider& provider, tStatus2& status)
{
    // Reporting first makes the next line return, before a null text could reach
    // `std::string_view`.
    if (!text) report(status, statuses::missingObject);
    if (status.isError()) return;

    tCaseInsensitiveWString wide;
    // The cast keeps bytes above 127 positive: 0xE9 becomes character 233 instead of a
    // sign-extended value.
    for (const char byte : std::string_view(text)) wide.append(static_cast<unsigned char>(byte));
    if (!checkAllocation(wide, status)) return;
    if (iAttribute* found = provider.getAttributePtr(id, status)) write(*found, wide, {}, status);
}

}
