// Times the transform against FFTW's, and prints our time over theirs: with planning, and with a plan at hand.
// An argument limits the doubles to a vector, as on an older machine.
#include "signal-analysis/analysisBuffer.h"
#include "signal-analysis/fft/FFTPlan.h"

#include <fftw3.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <functional>
#include <random>
#include <vector>

using namespace nSignalAnalysis;

namespace
{

constexpr int lengths[] = {256, 1000, 1024, 4096, 10000, 51200, 65536, 100000, 1 << 20, 2879, 9999, 10007};
constexpr int rounds = 41;
constexpr double secondsPerRound = 0.004;

void require(bool condition, const char* complaint)
{
    if (condition) return;
    std::fprintf(stderr, "compare-transform: %s\n", complaint);
    std::exit(EXIT_FAILURE);
}

// Of this thread alone: what else the machine does meanwhile shouldn't count.
double processorSeconds()
{
    timespec now{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
    return static_cast<double>(now.tv_sec) + 1e-9 * static_cast<double>(now.tv_nsec);
}

using tWork = std::function<void()>;

double secondsPerCall(const tWork& work, int calls)
{
    work(); // The rival has just filled the caches.
    const double start = processorSeconds();
    for (int call = 0; call < calls; ++call) work();
    return (processorSeconds() - start) / calls;
}

// The two take turns, so that both meet the same load and clock rate.
double medianRatio(const tWork& ours, const tWork& theirs)
{
    const int calls = 1 + static_cast<int>(secondsPerRound / secondsPerCall(theirs, 3));
    std::vector<double> ratios;
    for (int round = 0; round < rounds; ++round)
        ratios.push_back(secondsPerCall(ours, calls) / secondsPerCall(theirs, calls));
    std::ranges::sort(ratios);
    return ratios[rounds / 2];
}

// Each side takes the same memory in its own layout: we as two halves, FFTW with the parts interleaved.
class tComparison
{
public:
    tComparison(int n, bool isReal, const tKernels& widest)
        : _n(n), _isReal(isReal), _widest(widest), _in(2 * n), _out(2 * n)
    {
        require(_in && _out, "out of memory");
    }

    double withPlanning() const
    {
        fillInput();
        return medianRatio([&] { transform(tHeldPlan(acquireFFTPlan(_n, _widest)).get()); },
                           [&] {
                               const fftw_plan plan = theirPlan(FFTW_ESTIMATE);
                               fftw_execute(plan);
                               fftw_destroy_plan(plan);
                           });
    }

    double withPlansAtHand() const
    {
        const tHeldPlan ours(acquireFFTPlan(_n, _widest));
        const fftw_plan theirs = theirPlan(FFTW_MEASURE);
        fillInput(); // Measuring has overwritten it.
        const double ratio = medianRatio([&] { transform(ours.get()); }, [&] { fftw_execute(theirs); });
        fftw_destroy_plan(theirs);
        return ratio;
    }

private:
    void fillInput() const
    {
        std::mt19937 random;
        std::generate_n(_in.data(), 2 * _n, [&] { return std::uniform_real_distribution(-1.0, 1.0)(random); });
    }

    void transform(const FFTPlan* plan) const
    {
        double* const in = _in.data();
        double* const out = _out.data();
        const int32_t status = _isReal ? executeRealFFT(plan, in, out, 1, 1, _n)
                                       : executeComplexFFT(plan, in, in + _n, out, out + _n, 1, 1, _n);
        require(status == 0, "the transform failed");
    }

    fftw_plan theirPlan(unsigned flags) const
    {
        auto* const out = reinterpret_cast<fftw_complex*>(_out.data());
        if (_isReal) return fftw_plan_dft_r2c_1d(_n, _in.data(), out, flags);
        return fftw_plan_dft_1d(_n, reinterpret_cast<fftw_complex*>(_in.data()), out, FFTW_FORWARD, flags);
    }

    int _n;
    bool _isReal;
    const tKernels& _widest;
    tAnalysisBuffer _in, _out;
};

}

int main(int argumentCount, char** arguments)
{
    const auto available = availableKernels();
    const ptrdiff_t width = argumentCount > 1 ? std::atoi(arguments[1]) : available.front()->width;
    const auto kernels = std::ranges::find(available, width, &tKernels::width);
    require(kernels != available.end(), "this machine has no vectors of that many doubles");

    std::printf("# our time over FFTW's, %td doubles to a vector\n# points  input    planning  measured\n", width);
    for (const int n : lengths)
    {
        for (const bool isReal : {true, false})
        {
            // In this order, and forgotten afterwards: FFTW would answer an estimate with a plan that it has measured.
            const tComparison comparison(n, isReal, **kernels);
            const double withPlanning = comparison.withPlanning();
            const double withPlansAtHand = comparison.withPlansAtHand();
            fftw_cleanup();
            std::printf("%8d  %-7s  %8.2f  %8.2f\n", n, isReal ? "real" : "complex", withPlanning, withPlansAtHand);
            std::fflush(stdout);
        }
    }
}
