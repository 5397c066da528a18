/*
 * Checks the processor's features and cuts the sets it can't run off the front of a static list.
 */
#include "signal-analysis/fft/kernels.h"

namespace nSignalAnalysis
{

std::span<const tKernels* const> availableKernels()
{
#ifdef __x86_64__
    static constexpr const tKernels* all[] = {&kernels8, &kernels4, &kernels2, &kernels1};
    // Width 4 needs both features, so lacking either leaves 2 and 1.
    if (!__builtin_cpu_supports("avx2") || !__builtin_cpu_supports("fma")) return std::span(all).subspan(2);
    if (!__builtin_cpu_supports("avx512f")) return std::span(all).subspan(1);
#else
    static constexpr const tKernels* all[] = {&kernels2, &kernels1};
#endif
    return all;
}

}
