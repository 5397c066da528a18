// Tells which of the library's topographies describes a product. In the real system the framework knows that, and not
// the library. Here the name is made up from the product's family.
#pragma once

#include "kvmiorlp/tProductDescriptor.h"

#include <string>

std::string topographyOf(const nKVMRX100::tProductDescriptor&);
