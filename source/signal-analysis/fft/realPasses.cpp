/*
 * Instantiates the real leaf and radix passes for each radix in `tPreferredRadices` and gathers
 * them in two dispatch tables, which `constinit` has ready before any dynamic initialisation runs.
 */
#include "signal-analysis/fft/realPasses.h"

#include "signal-analysis/fft/kernels.h"

namespace nSignalAnalysis
{
namespace
{

template <int... r> constexpr tDispatchTable<tRealLeafPass> leafPassesOf(tRadices<r...>)
{
    return tableOf<r...>(realLeafPass<r>...);
}

template <int... r> constexpr tDispatchTable<tRealRadixPass> radixPassesOf(tRadices<r...>)
{
    return tableOf<r...>(realRadixPass<r>...);
}

}

constinit const tDispatchTable<tRealLeafPass> realLeafPassTable = leafPassesOf(tPreferredRadices{});
constinit const tDispatchTable<tRealRadixPass> realRadixPassTable = radixPassesOf(tPreferredRadices{});

}
