/*
 * Defines the record's class key and registers the record under its name.
 */
#include "kvcnru/tConnectionReestablishingSettings.h"

namespace nKVCNR100
{

PLATFORM_CLASS_KEY(tConnectionReestablishingSettings);
static const tRegistration<tConnectionReestablishingSettings> registration{
    "nKVCNR100::tConnectionReestablishingSettings"};

}
