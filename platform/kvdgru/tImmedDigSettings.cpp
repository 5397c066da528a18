/*
 * Gives the port record its class key and registers it by name.
 */
#include "kvdgru/tImmedDigSettings.h"

namespace nKVDGR110
{

PLATFORM_CLASS_KEY(tImmedDigSettings);
static const tRegistration<tImmedDigSettings> registration{"nKVDGR110::tImmedDigSettings"};

}
