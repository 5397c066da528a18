// Gives an object that was created by name back to the class that made it.
#pragma once

#include "kvobxu/tClass.h"

namespace nKVMRX100
{

// Takes null. Leaves the object alone under an error: in a teardown, give it a status of its own.
inline void destroyObjectByClass(tObject* object, tStatus2& status)
{
    if (object) object->getClass(status).deleteInstance(object, status);
}

}
