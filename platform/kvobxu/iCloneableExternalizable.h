// Objects that can be copied, and sent as a stream, by someone who doesn't know their class.
#pragma once

#include "kvobxu/objectStreams.h"
#include "kvobxu/tObject.h"

namespace nKVOBX100
{

// An object that can copy itself, whatever its class.
class iCloneable : public virtual tObject
{
public:
    static tClassKey<iCloneable> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    virtual std::unique_ptr<iCloneable> clone(tStatus2&) const = 0;
};

// An object that can put its content on a stream, and take it back from one.
class iExternalizable : public virtual tObject
{
public:
    static tClassKey<iExternalizable> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    virtual void writeExternal(iObjectWriter&, tStatus2&) const = 0;
    virtual void readExternal(iObjectReader&, tStatus2&) = 0;
};

// An object that can do both, as settings records and resource identifiers can.
class iCloneableExternalizable : public iCloneable, public iExternalizable
{
public:
    static tClassKey<iCloneableExternalizable> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iCloneable, iExternalizable>(this, key); }
};

// Copies an object, and answers the copy as the class that the original was given as.
template <class T> std::unique_ptr<T> cloneOf(const T& original, tStatus2& status)
{
    return castOwned<T>(original.clone(status), status);
}

}
