// The place by which users know the errors of the capability tables.
#pragma once

namespace nKVMEX100
{

inline constexpr char initializerForSource[] = "objects/codegen/kvmrx/kvmiox/initializerFor";

}
