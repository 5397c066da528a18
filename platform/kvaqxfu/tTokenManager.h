// The numbers that the framework's users hold in place of objects, such as an open calibration session.
#pragma once

#include "kvobxu/tObject.h"

namespace nKVTAI100::tTokenManager
{

// Makes a token for an object, which stays with its owner. The token is never 0, unless there is an error.
uint32_t addPointer(tObject&, tStatus2&);
// The object behind a token. Null for a token that isn't held.
tObject* findPointer(uint32_t token);
// Forgets a token. One that isn't held is missingObject.
void deleteToken(uint32_t token, tStatus2&);

}
