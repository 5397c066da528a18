// How experts read and write attributes by ID, their own and each other's, and treat several at once.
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

// Whoever answers for attributes: a map, a channel, a timing expert or a device expert. Only for parameters.
class tAttributeHolder
{
public:
    template <class Holder>
    tAttributeHolder(Holder& holder)
        : _holder(&holder), _find([](void* object, uint32_t id, tStatus2& status) {
              return askOf(*static_cast<Holder*>(object), id, status);
          })
    {}

    // Null, without an error, for an attribute that isn't there.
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

// In all of these an attribute of another type gives wrongInterface, and so does a missing one unless it is optional.

// Null after an error.
template <class T> tAttribute<T>* typedAttribute(tAttributeHolder, uint32_t id, tStatus2&);
template <class T> tAttribute<T>* optionalAttribute(tAttributeHolder, uint32_t id, tStatus2&);

// The current value after the retrieval strategy has run, and the one that was asked for. 0 or empty after an error.
template <class T> T valueOfAttribute(tAttributeHolder, uint32_t id, tStatus2&);
template <class T> T desiredValueOfAttribute(tAttributeHolder, uint32_t id, tStatus2&);

// Asks for a value in the name of an expert, so that its holder coerces it.
template <class T> void setByExpert(tAttributeHolder, uint32_t id, const std::type_identity_t<T>&, tStatus2&);
// Writes the current value alone.
template <class T> void setCurrentValue(tAttributeHolder, uint32_t id, const std::type_identity_t<T>&, tStatus2&);

// An expert lists its attributes once, with null for one that the product lacks:
//
//     auto attributeList() { return listOf(&_rate, &_source, hasIdleOutput() ? &_idleOutput : nullptr); }
using tAttributeList = std::span<iAttribute* const>;

template <class... Attributes> std::array<iAttribute*, sizeof...(Attributes)> listOf(Attributes*... attributes)
{
    return {attributes...};
}

// Null when the list has none, and under an error.
iAttribute* attributeWithID(tAttributeList, uint32_t id, const tStatus2&);

}
