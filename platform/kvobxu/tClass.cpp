#include "kvobxu/tClass.h"

#include "os/eventLog.h"

#include <mutex>

namespace nKVOBX100
{
namespace
{

// Registrations link themselves into the buckets: loading a library allocates nothing, and can't fail.
constinit std::mutex registryLock;
constinit tClassImplementation* buckets[512] = {};

// Tells the name that nobody has registered.
void reportUnknown(tWideView name, tStatus2& status)
{
    report(status, statuses::unknownClass).item(reportItem::explanation, name);
}

}

// The link that points, or would point, to the class of this name.
tClassImplementation** tClassImplementation::placeOf(std::string_view name)
{
    tClassImplementation** link = &buckets[std::hash<std::string_view>()(name) % std::size(buckets)];
    while (*link && (*link)->_name != name) link = &(*link)->_next;
    return link;
}

// Runs while a library is loaded, so it mustn't fail.
tClassImplementation::tClassImplementation(std::string_view name, tCreate create, tDestroy destroy, tClassKeyBase* key)
    : _name(name), _create(create), _destroy(destroy), _key(key)
{
    const std::scoped_lock lock(registryLock);
    tClassImplementation** place = placeOf(name);
    if (*place)
    {
        logEvent("The class %.*s is registered already", static_cast<int>(name.size()), name.data());
        return;
    }
    *place = this;
    _key->registered = this;
}

tClassImplementation::~tClassImplementation()
{
    const std::scoped_lock lock(registryLock);
    tClassImplementation** place = placeOf(_name);
    if (*place != this) return;
    *place = _next;
    _key->registered = nullptr;
}

tClass tClass::find(std::string_view name)
{
    const std::scoped_lock lock(registryLock);
    const tClassImplementation* found = *tClassImplementation::placeOf(name);
    return found ? tClass(found->_key) : tClass();
}

tClass tClass::forName(tNarrowView name, tStatus2& status)
{
    if (!checkAllocation(name, status)) return {};
    if (const tClass found = find(name.units()); found.key()) return found;
    tCaseInsensitiveWString wide;
    for (const char unit : name) wide.append(static_cast<uint8_t>(unit));
    reportUnknown(wide, status);
    return {};
}

tClass tClass::forName(tWideView name, tStatus2& status)
{
    // Class names are ASCII: cutting any other unit to a byte could spell one by accident.
    if (std::any_of(name.begin(), name.end(), [](char16_t unit) { return unit > 0x7F; })) reportUnknown(name, status);
    if (!checkAllocation(name, status)) return {};
    tNarrowString narrow;
    for (const char16_t unit : name) narrow.append(static_cast<char>(unit));
    return forName(narrow, status);
}

tVector<tNarrowString> tClass::registeredNames(tStatus2& status)
{
    if (status.isError()) return {};
    tVector<tNarrowString> names;
    const std::scoped_lock lock(registryLock);
    for (const tClassImplementation* entry : buckets)
        for (; entry; entry = entry->_next) names.append(tNarrowString(entry->_name));
    if (!checkAllocation(names, status)) return {};
    std::sort(names.begin(), names.end());
    return names;
}

std::string_view tClass::getName() const
{
    return _key && _key->registered ? _key->registered->_name : std::string_view();
}

const tClassImplementation* tClass::implementation(tStatus2& status) const
{
    if (!_key || !_key->registered) report(status, statuses::unknownClass);
    return status.isError() ? nullptr : _key->registered;
}

tObject* tClass::newInstance(tStatus2& status) const
{
    const tClassImplementation* registered = implementation(status);
    if (!registered) return nullptr;
    tObject* object = registered->_create(status);
    if (object) object->_createdBy = _key;
    return object;
}

void tClass::deleteInstance(tObject* object, tStatus2& status) const
{
    const tClassImplementation* registered = implementation(status);
    if (registered) registered->_destroy(object, status);
}

void destroyObject(tObject* object, tStatus2& status)
{
    if (!status.isError()) delete object;
}

tObject* createAbstractObject(tStatus2& status)
{
    report(status, statuses::abstractClass);
    return nullptr;
}

void destroyAbstractObject(tObject*, tStatus2& status)
{
    report(status, statuses::abstractClass);
}

}
