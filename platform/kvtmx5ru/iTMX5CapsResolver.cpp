/*
 * Defines the class key that iTMX5CapsResolver declares for its dynamic casts.
 */
#include "kvtmx5ru/iTMX5CapsResolver.h"

namespace nKVTMX5R100
{

PLATFORM_CLASS_KEY(iTMX5CapsResolver);

}
