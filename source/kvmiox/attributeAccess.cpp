/*
 * Finds an attribute by its ID in whatever holds it, makes sure of its value type, and then reads
 * or writes it. A lookup runs from tAttributeHolder::find to the askOf overload for the holder's
 * interface, and then through a cast to the wanted type. The functions that read or write values
 * build on typedAttribute, so a missing attribute is an error for them. Errors gather in the
 * caller's status, and the answer is then null or an empty value. The functions at the end work on
 * an expert's own list instead and need no holder.
 */
#include "kvmiox/attributeAccess.h"

#include "kvaqxfu/iDeviceExpert.h"
#include "kvaqxfu/iTimingExpert.h"

namespace nKVMEX100
{
namespace
{

// A text or a list that got no memory for its copy is reported here, so that no caller takes it for an empty one.
template <class T> T checkedCopy(const T& value, tStatus2& status)
{
    T copy = value;
    if (checkAllocation(copy, status)) return copy;
    return T{};
}

}

// The compiler picks the overload by the static type of the holder. A class that derives from two
// of these interfaces has to be cast to one of them first, or the call is ambiguous.
iAttribute* tAttributeHolder::askOf(nKVEXL200::iAttributeProvider& provider, uint32_t id, tStatus2& status)
{
    return provider.getAttributePtr(id, status);
}

iAttribute* tAttributeHolder::askOf(nKVEXL200::iChannelExpert& channel, uint32_t id, tStatus2& status)
{
    return channel.queryChannelAttributePtr(id, status);
}

iAttribute* tAttributeHolder::askOf(nKVEXL200::iTimingExpert& timing, uint32_t id, tStatus2& status)
{
    return timing.queryTimingAttributePtr(id, status);
}

iAttribute* tAttributeHolder::askOf(nKVEXL200::iDeviceExpertAccessor& device, uint32_t id, tStatus2& status)
{
    return device.queryDeviceAttributePtr(id, status);
}

template <class T> tAttribute<T>* typedAttribute(tAttributeHolder holder, uint32_t id, tStatus2& status)
{
    return castTo<tAttribute<T>>(holder.find(id, status), status);
}

template <class T> tAttribute<T>* optionalAttribute(tAttributeHolder holder, uint32_t id, tStatus2& status)
{
    // The null is sorted out before the cast, because castTo would turn it into the error
    // wrongInterface.
    iAttribute* found = holder.find(id, status);
    return found ? castTo<tAttribute<T>>(found, status) : nullptr;
}

template <class T> T valueOfAttribute(tAttributeHolder holder, uint32_t id, tStatus2& status)
{
    tAttribute<T>* attribute = typedAttribute<T>(holder, id, status);
    return attribute ? checkedCopy(attribute->getValue(status), status) : T{};
}

template <class T> T desiredValueOfAttribute(tAttributeHolder holder, uint32_t id, tStatus2& status)
{
    // Reads the stored wish directly. Unlike getValue, this starts no retrieval.
    const tAttribute<T>* attribute = typedAttribute<T>(holder, id, status);
    return attribute ? checkedCopy(attribute->userDesiredValue, status) : T{};
}

// The type_identity_t keeps T from being deduced from the value, so callers must name it. The
// value then converts to it: setByExpert<double> with the integer 5 asks for 5.0.
template <class T>
void setByExpert(tAttributeHolder holder, uint32_t id, const std::type_identity_t<T>& value, tStatus2& status)
{
    if (auto* attribute = typedAttribute<T>(holder, id, status))
        attribute->set(attributeState::setByExpert, value, status);
}

template <class T>
void setCurrentValue(tAttributeHolder holder, uint32_t id, const std::type_identity_t<T>& value, tStatus2& status)
{
    if (auto* attribute = typedAttribute<T>(holder, id, status)) attribute->setValueIfChanged(value, status);
}

// Instantiating the templates once here keeps them out of the files of all experts.
#define INSTANTIATE_FOR(T)                                                                                             \
    template tAttribute<T>* typedAttribute<T>(tAttributeHolder, uint32_t, tStatus2&);                                  \
    template tAttribute<T>* optionalAttribute<T>(tAttributeHolder, uint32_t, tStatus2&);                               \
    template T valueOfAttribute<T>(tAttributeHolder, uint32_t, tStatus2&);                                             \
    template T desiredValueOfAttribute<T>(tAttributeHolder, uint32_t, tStatus2&);                                      \
    template void setByExpert<T>(tAttributeHolder, uint32_t, const T&, tStatus2&);                                     \
    template void setCurrentValue<T>(tAttributeHolder, uint32_t, const T&, tStatus2&)

// The template bodies stand in this file alone, so a value type that is missing from these lines
// compiles in an expert but fails to link.
INSTANTIATE_FOR(int32_t);
INSTANTIATE_FOR(uint32_t);
INSTANTIATE_FOR(uint64_t);
INSTANTIATE_FOR(double);
INSTANTIATE_FOR(tCaseInsensitiveWString);
INSTANTIATE_FOR(tSSTimeAbsolute);
INSTANTIATE_FOR(tVector<int32_t>);
INSTANTIATE_FOR(tVector<uint32_t>);
INSTANTIATE_FOR(tVector<double>);
INSTANTIATE_FOR(tVector<tCaseInsensitiveWString>);

iAttribute* attributeWithID(tAttributeList list, uint32_t id, const tStatus2& status)
{
    if (status.isError()) return nullptr;
    // If two entries had the same ID, the first would win.
    for (iAttribute* attribute : list)
        if (attribute && attribute->getID() == id) return attribute;
    return nullptr;
}

bool areAllVerified(tAttributeList list)
{
    // An empty list, or one with nothing but nulls, counts as verified.
    return std::all_of(list.begin(), list.end(), [](const iAttribute* each) { return !each || each->verified; });
}

void markVerified(tAttributeList list, tStatus2& status)
{
    // Leaves the flags as they were after a failed verification, so that areAllVerified doesn't
    // take it for a finished one.
    if (status.isError()) return;
    for (iAttribute* attribute : list)
        if (attribute) attribute->verified = true;
}

}
