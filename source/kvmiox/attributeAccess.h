// How experts read and write attributes by ID. An expert knows the others only by their interfaces, so it reaches their
// attributes through these functions, and its own through its members.
#pragma once

#include "kvaqxfu/tAttribute.h"

namespace nKVEXL200
{
class iChannelExpert;
class iDeviceExpertAccessor;
class iTimingExpert;
}

namespace nKVMEX100
{

using nKVEXL200::iAttribute;
using nKVEXL200::tAttribute;

using tEnumAttribute = tAttribute<int32_t>;
using tU32Attribute = tAttribute<uint32_t>;
using tU64Attribute = tAttribute<uint64_t>;
using tDoubleAttribute = tAttribute<double>;
using tTextAttribute = tAttribute<tCaseInsensitiveWString>;
using tTextListAttribute = tAttribute<tVector<tCaseInsensitiveWString>>;
using tTimeAttribute = tAttribute<tSSTimeAbsolute>;

// By the user or by an expert.
inline bool isSet(const iAttribute& attribute)
{
    return attribute.state != attributeState::installedDefault;
}

// Has the user's wish hold again, or the default without one, whatever an earlier verification has made of it.
template <class T> void returnToWish(tAttribute<T>& attribute, tStatus2& status)
{
    attribute.setValueIfChanged(attribute.userDesiredValue, status);
}

// Lets the functions below take whoever answers for attributes: a map, a channel, a timing expert or a device expert.
// It only refers to them, so use it for parameters and never as a member.
class tAttributeHolder
{
public:
    template <class Holder>
    tAttributeHolder(Holder& holder)
        : _holder(&holder), _find([](void* object, uint32_t id, tStatus2& status) {
              return askOf(*static_cast<Holder*>(object), id, status);
          })
    {}

    // Answers null, without an error, when the holder has no such attribute.
    iAttribute* find(uint32_t id, tStatus2& status) const { return _find(_holder, id, status); }

private:
    static iAttribute* askOf(nKVEXL200::iAttributeProvider&, uint32_t id, tStatus2&);
    static iAttribute* askOf(nKVEXL200::iChannelExpert&, uint32_t id, tStatus2&);
    static iAttribute* askOf(nKVEXL200::iTimingExpert&, uint32_t id, tStatus2&);
    static iAttribute* askOf(nKVEXL200::iDeviceExpertAccessor&, uint32_t id, tStatus2&);
    static iAttribute* askOf(const tAttributeHolder& holder, uint32_t id, tStatus2& status)
    {
        return holder.find(id, status);
    }

    void* _holder;
    iAttribute* (*_find)(void*, uint32_t, tStatus2&);
};

// Answers null after an error. An attribute of another type is the error wrongInterface, and so is a missing one.
template <class T> tAttribute<T>* typedAttribute(tAttributeHolder, uint32_t id, tStatus2&);
// Does the same, but a missing attribute is no error.
template <class T> tAttribute<T>* optionalAttribute(tAttributeHolder, uint32_t id, tStatus2&);

// Answers the current value, which the attribute's retrieval strategy may fetch from the hardware first. After an error
// the answer is 0 or empty.
template <class T> T valueOfAttribute(tAttributeHolder, uint32_t id, tStatus2&);
// Answers the value that the user or an expert asked for, before it was coerced. After an error it is 0 or empty.
template <class T> T desiredValueOfAttribute(tAttributeHolder, uint32_t id, tStatus2&);

// Asks for a value as the user would, but in the name of an expert: the attribute coerces it to its range.
template <class T> void setByExpert(tAttributeHolder, uint32_t id, const std::type_identity_t<T>&, tStatus2&);
// Writes the current value past the range, and leaves the wish as it is. Experts tell by this what they have chosen.
template <class T> void setCurrentValue(tAttributeHolder, uint32_t id, const std::type_identity_t<T>&, tStatus2&);

// An expert lists its attributes once, to add them to its map, to find one by its ID and to export them. A null stands
// for an attribute that the product lacks:
//
//     auto attributeList() { return listOf(&_rate, &_source, hasIdleOutput() ? &_idleOutput : nullptr); }
using tAttributeList = std::span<iAttribute* const>;

template <class... Attributes> std::array<iAttribute*, sizeof...(Attributes)> listOf(Attributes*... attributes)
{
    return {attributes...};
}

// Answers null when the list has no such attribute, and under an error.
iAttribute* attributeWithID(tAttributeList, uint32_t id, const tStatus2&);
bool areAllVerified(tAttributeList);
// Not under an error.
void markVerified(tAttributeList, tStatus2&);

}
