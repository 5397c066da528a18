/*
 * Defines the class key that the header declares, for casts by key.
 */
#include "kvchcu/iDMAEndpointBufferSizeAccessor.h"

PLATFORM_CLASS_KEY(nKVCHC100::iDMAEndpointBufferSizeAccessor);
