// The registry of classes: the only way in which the framework reaches a library's objects. A class registers itself in
// its .cpp, as the library is loaded, and goes again as it is unloaded:
//
//     static const tRegistration<tFoo> registration{"nKVMEX100::tFoo"};
#pragma once

#include "kvobxu/tObject.h"
#include "os/tBasicString.h"
#include "os/tVector.h"

#include <string_view>

namespace nKVOBX100
{

// One registered class, for as long as this exists. A second class of the same name is dropped, and logged. Use
// tRegistration, which fills this in.
class tClassImplementation
{
public:
    using tCreate = tObject* (*)(tStatus2&);
    using tDestroy = void (*)(tObject*, tStatus2&);

    // The name isn't copied, so it has to last as long as the registration.
    tClassImplementation(std::string_view name, tCreate, tDestroy, tClassKeyBase* key);
    ~tClassImplementation();
    tClassImplementation(const tClassImplementation&) = delete;
    tClassImplementation& operator=(const tClassImplementation&) = delete;

private:
    friend class tClass;
    static tClassImplementation** placeOf(std::string_view name);

    std::string_view _name;
    tCreate _create;
    tDestroy _destroy;
    tClassKeyBase* _key;
    // The next class in the same bucket of the registry. It is mutable, because registrations are constants that their
    // neighbours link to.
    mutable tClassImplementation* _next = nullptr;
};

// Stands for a class, registered or not. It is of no use once the class's library is unloaded.
class tClass
{
public:
    constexpr tClass() = default;
    explicit constexpr tClass(const tClassKeyBase* key) : _key(key) {}

    // Finds a registered class. Names are exact. An unknown one gives unknownClass, explained by the name.
    static tClass forName(tNarrowView name, tStatus2&);
    static tClass forName(tWideView name, tStatus2&);
    // Like forName(), but answers an empty class for an unknown name.
    static tClass find(std::string_view name);
    // The names of all registered classes, sorted.
    static tVector<tNarrowString> registeredNames(tStatus2&);

    const void* key() const { return _key; }
    // The registered name. Empty unless the class is registered.
    std::string_view getName() const;

    // Creates an object, which belongs to the caller. newInstanceOf() answers it as the class that is needed.
    tObject* newInstance(tStatus2&) const;
    // Destroys an object. It leaves the object alone under an error, so give it a status of its own.
    void deleteInstance(tObject*, tStatus2&) const;

    friend bool operator==(const tClass&, const tClass&) = default;

private:
    const tClassImplementation* implementation(tStatus2&) const;

    const tClassKeyBase* _key = nullptr;
};

// The class T, by its key. This works for classes without a registration too.
template <class T> tClass staticGetClass()
{
    return tClass(keyOf<T>());
}

// Creates an object as a T. An object of another class is destroyed again, and gives wrongInterface.
template <class T> std::unique_ptr<T> newInstanceOf(const tClass& itsClass, tStatus2& status)
{
    return castOwned<T>(std::unique_ptr<tObject>(itsClass.newInstance(status)), status);
}

template <class T> std::unique_ptr<T> newInstanceOf(tNarrowView className, tStatus2& status)
{
    return newInstanceOf<T>(tClass::forName(className, status), status);
}

// Creates an object for a tRegistration.
template <class T> tObject* createObject(tStatus2& status)
{
    if (status.isError()) return nullptr;
    T* object = new T;
    if (!object) report(status, statuses::outOfMemory);
    return object;
}
// Destroys an object for a tRegistration. Like every operation it does nothing under an error.
void destroyObject(tObject*, tStatus2&);
// Refuses to create an object, for a tAbstractRegistration.
tObject* createAbstractObject(tStatus2&);
// Refuses to destroy an object, for a tAbstractRegistration.
void destroyAbstractObject(tObject*, tStatus2&);

// Registers a class that can be created by its name.
template <class T> struct tRegistration : tClassImplementation
{
    explicit tRegistration(std::string_view name)
        : tClassImplementation(name, createObject<T>, destroyObject, keyOf<T>())
    {}
};

// Makes the name of an interface or abstract class known. Creating one gives abstractClass.
template <class T> struct tAbstractRegistration : tClassImplementation
{
    explicit tAbstractRegistration(std::string_view name)
        : tClassImplementation(name, createAbstractObject, destroyAbstractObject, keyOf<T>())
    {}
};

}

using nKVOBX100::newInstanceOf;
using nKVOBX100::staticGetClass;
using nKVOBX100::tAbstractRegistration;
using nKVOBX100::tClass;
using nKVOBX100::tRegistration;
