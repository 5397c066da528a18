/*
 * Defines the class key that the header declares for this interface.
 */
#include "kvcnru/iEthernetKMODStateController.h"

PLATFORM_CLASS_KEY(nKVCNR100::iEthernetKMODStateController);
