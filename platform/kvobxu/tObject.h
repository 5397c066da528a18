// The base of everything that the framework creates by name or asks for an interface.
//
// Casts go by class key, not by the language's type information, so an object decides what it answers to. A class
// that can be cast to has a key and passes other keys on to its bases, in order:
//
//     static inline tClassKey<tFoo> ___classID;
//     void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iBar, iBaz>(this, key); }
//
// The platform's classes leave out the `inline` and have PLATFORM_CLASS_KEY(tFoo) in a .cpp, so that the key has one
// address in the whole process.
#pragma once

#include "kvdiagu/tReport.h"
#include "os/memory.h"

#include <memory>
#include <type_traits>

namespace nKVOBX100
{

class tClass;
class tClassImplementation;

// The identity of a class: objects are cast by the address of their class's key. It also leads to the registration.
struct tClassKeyBase
{
    const tClassImplementation* registered = nullptr;
};

// The key of the class T. The type keeps a class from passing off the key of its base as its own.
template <class T> struct tClassKey : tClassKeyBase
{};

// The key of T. It doesn't compile for a class without a key of its own.
template <class T> tClassKeyBase* keyOf()
{
    static_assert(std::is_same_v<decltype(T::___classID), tClassKey<T>>, "the class has no key of its own");
    return &T::___classID;
}

// The common base. Its `new` answers null without memory, so check it with takeNew().
class tObject : public tPlatformAllocated
{
public:
    static tClassKey<tObject> ___classID;

    constexpr tObject() = default;
    // Copies get no creator, because who created an object is no part of its value.
    tObject(const tObject&) noexcept {}
    tObject& operator=(const tObject&) noexcept { return *this; }
    virtual ~tObject();

    // This object as the class of the key, or null. Use castTo(), which knows the type.
    virtual void* ___CPPKRLDynamicCast(const void* key);
    // The class that created this object by name. It is empty for an object that was made in any other way.
    virtual tClass getClass(tStatus2&) const;

private:
    friend class tClass;
    const tClassKeyBase* _createdBy = nullptr;
};

// Asks one base of an object, and no class that derives from it.
template <class Base> void* castInBase(Base* object, const void* key)
{
    return object->Base::___CPPKRLDynamicCast(key);
}

// What the cast of a class does: answers the object for the class's own key, and else asks the bases in turn.
template <class... Bases, class T> void* castByKey(T* object, const void* key)
{
    void* found = key == keyOf<T>() ? object : nullptr;
    ((found = found ? found : castInBase<Bases>(object, key)), ...);
    return found;
}

// The object as a T. Null for null, and for an object of another class.
template <class T> T* castTo(tObject* object)
{
    return object ? static_cast<T*>(object->___CPPKRLDynamicCast(keyOf<T>())) : nullptr;
}

template <class T> const T* castTo(const tObject* object)
{
    return castTo<T>(const_cast<tObject*>(object));
}

// Casts like the one above, but null is the error wrongInterface.
template <class T, class Object>
auto* castTo(Object* object, tStatus2& status, const char* path = __builtin_FILE(), uint32_t line = __builtin_LINE())
{
    auto* found = status.isError() ? nullptr : castTo<T>(object);
    if (!found) report(status, statuses::wrongInterface, path, line);
    return found;
}

// Hands an object over as a T. An object of another class is destroyed, and gives wrongInterface.
template <class T, class Object> std::unique_ptr<T> castOwned(std::unique_ptr<Object> object, tStatus2& status)
{
    T* found = castTo<T>(object.get(), status);
    if (found) static_cast<void>(object.release());
    return std::unique_ptr<T>(found);
}

}

#define PLATFORM_CLASS_KEY(Class) constinit tClassKey<Class> Class::___classID

using nKVOBX100::castByKey;
using nKVOBX100::castTo;
using nKVOBX100::tClassKey;
using nKVOBX100::tObject;
