// Which of the library's topographies describes a product. The framework knows that, not the library; here it is made
// up from the product's family.
#pragma once

#include "kvmiorlp/tProductDescriptor.h"

#include <string>

std::string topographyOf(const nKVMRX100::tProductDescriptor&);
