#include "kvobxu/tObject.h"

#include "kvobxu/iCloneableExternalizable.h"
#include "kvobxu/tClass.h"

namespace nKVOBX100
{

PLATFORM_CLASS_KEY(tObject);
PLATFORM_CLASS_KEY(iCloneable);
PLATFORM_CLASS_KEY(iExternalizable);
PLATFORM_CLASS_KEY(iCloneableExternalizable);

tObject::~tObject() = default;

void* tObject::___CPPKRLDynamicCast(const void* key)
{
    return castByKey<>(this, key);
}

tClass tObject::getClass(tStatus2& status) const
{
    return status.isError() ? tClass() : tClass(_createdBy);
}

}
