/*
 * Evaluates the discrete Fourier transform by its definition in long double and measures how far
 * results under test lie from it. A tReference tabulates the roots of unity, sums both parts of
 * the input at the chosen bins and keeps those sums; its two public error methods differ only in
 * how they read a bin from a result. tSignal supplies the input, and tStrided spreads it out with
 * filler in between, which samples() checks before it picks the elements.
 */
#include "signal-analysis/fft/referenceTransform.h"

#include <gtest/gtest.h>

#include <numbers>
#include <numeric>
#include <random>

namespace nReferenceTransform
{
namespace
{

constexpr double filler = 1e100;

std::vector<ptrdiff_t> binsToCheck(ptrdiff_t n)
{
    std::vector<ptrdiff_t> bins(n <= 300 ? n : 50);
    std::iota(bins.begin(), bins.end(), 0);
    if (std::ssize(bins) == n) return bins;
    // A length of 1000 gives 50 bins drawn with the length as seed, the same in each run, and 5
    // fixed ones. A bin drawn twice just weighs double in the error.
    std::minstd_rand random(n);
    for (ptrdiff_t& k : bins) k = random() % n;
    bins.insert(bins.end(), {0, 1, n / 4, n / 2, n - 1});
    return bins;
}

// In runs, so that a long signal doesn't fetch each root from far away.
tExact directSum(const tSamples& x, const std::vector<tExact>& roots, ptrdiff_t k)
{
    // The root for sample start + j is the product of those for start and for j, so a further run
    // needs only one more root. Ten samples go in runs of 3, 3, 3 and 1.
    const ptrdiff_t n = std::ssize(x), run = std::lround(std::sqrt(n));
    std::vector<tExact> rootsOfRun(run);
    for (ptrdiff_t j = 0; j < run; ++j) rootsOfRun[j] = roots[j * k % n];

    tExact total;
    for (ptrdiff_t start = 0; start < n; start += run)
    {
        tExact sum;
        for (ptrdiff_t j = 0; j < std::min(run, n - start); ++j)
            sum += rootsOfRun[j] * static_cast<long double>(x[start + j]);
        total += sum * roots[start * k % n];
    }
    return total;
}

}

tSignal::tSignal(ptrdiff_t n) : re(n), im(n)
{
    std::mt19937_64 random(n);
    for (tSamples* part : {&re, &im})
        for (double& sample : *part) sample = static_cast<double>(random()) * 0x1p-63 - 1;
}

tExact rootOfUnity(ptrdiff_t k, ptrdiff_t n)
{
    return std::polar(1.0L, -2 * std::numbers::pi_v<long double> * k / n);
}

tSamples pick(const tSamples& samples, ptrdiff_t first, ptrdiff_t stride, ptrdiff_t count)
{
    tSamples picked(count);
    for (ptrdiff_t k = 0; k < count; ++k) picked[k] = samples.at(first + k * stride);
    return picked;
}

tReference::tReference(const tSamples& re, const tSamples& im)
{
    const ptrdiff_t n = std::ssize(re);
    std::vector<tExact> roots(n);
    // Ascending order matters: the upper half mirrors roots already filled in, as roots[3] from
    // roots[2] for n = 5.
    for (ptrdiff_t k = 0; k < n; ++k) roots[k] = 2 * k <= n ? rootOfUnity(k, n) : std::conj(roots[n - k]);
    for (const ptrdiff_t k : binsToCheck(n)) _bins.push_back({k, directSum(re, roots, k), directSum(im, roots, k)});
}

double tReference::errorOfComplex(const tSamples& re, const tSamples& im) const
{
    return error([&](ptrdiff_t k) { return tExact(re[k], im[k]); }, tExact(0, 1));
}

double tReference::errorOfHalfComplex(const tSamples& half) const
{
    // Bin k has its real part at k and its imaginary part at n - k, and the upper bins are
    // conjugates of the lower. With n = 4, bin 3 is half[1] - i * half[3].
    const auto bin = [&, n = std::ssize(half)](ptrdiff_t k) {
        if (k == 0 || 2 * k == n) return tExact(half[k]);
        return 2 * k < n ? tExact(half[k], half[n - k]) : tExact(half[n - k], -half[k]);
    };
    return error(bin, 0);
}

double tReference::error(const std::function<tExact(ptrdiff_t)>& result, tExact weightOfIm) const
{
    long double error = 0, total = 0;
    for (const tBin& bin : _bins)
    {
        const tExact exact = bin.ofRe + weightOfIm * bin.ofIm;
        // A NaN in the result makes the error NaN, which no upper bound accepts.
        error += std::norm(result(bin.k) - exact);
        total += std::norm(exact);
    }
    return static_cast<double>(std::sqrt(error / total));
}

tStrided::tStrided(ptrdiff_t n, ptrdiff_t stride) : _n(n), _stride(stride), _memory((n - 1) * stride + 1, filler) {}

tStrided::tStrided(const tSamples& samples, ptrdiff_t stride) : tStrided(std::ssize(samples), stride)
{
    for (ptrdiff_t k = 0; k < _n; ++k) _memory[k * stride] = samples[k];
}

tSamples tStrided::samples() const
{
    ptrdiff_t overwritten = 0;
    for (ptrdiff_t i = 0; i < std::ssize(_memory); ++i) overwritten += i % _stride != 0 && _memory[i] != filler;
    EXPECT_EQ(overwritten, 0) << "between the elements";
    return pick(_memory, 0, _stride, _n);
}

}
