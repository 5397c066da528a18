// Destroys an object that was created by its registered name, through the class that made it.
#pragma once

#include "kvobxu/tClass.h"

namespace nKVMRX100
{

// Does nothing for null, and nothing under an error. So a teardown, which has to delete in any case, gives it a status
// of its own.
inline void destroyObjectByClass(tObject* object, tStatus2& status)
{
    if (object) object->getClass(status).deleteInstance(object, status);
}

}
