#include "signal-analysis/fft/kernels.h"
#include "signal-analysis/fft/realPasses.h"
#include "signal-analysis/fft/referenceTransform.h"

#include <gtest/gtest.h>

#include <map>

using namespace nSignalAnalysis;
using namespace nReferenceTransform;

namespace
{

int multiplications = 0;

// A number that only counts how often it is multiplied.
struct tCounted
{
    friend tCounted operator+(tCounted, tCounted) { return {}; }
    friend tCounted operator-(tCounted, tCounted) { return {}; }
    friend tCounted operator-(tCounted) { return {}; }
    friend tCounted operator*(tCounted x, double constant) { return constant * x; }
    friend tCounted operator*(double, tCounted)
    {
        ++multiplications;
        return {};
    }
};

template <int r> std::pair<int, int> realAndComplexMultiplications()
{
    tCounted a[r], b[r];
    multiplications = 0;
    realModule(tRadix<r>{}, a, b);
    const int real = std::exchange(multiplications, 0);
    complexModule(tRadix<r>{}, a, b);
    return {real, multiplications};
}

struct tModule
{
    int r;
    std::pair<int, int> (*multiplications)();
    decltype(&realRadixKernel<2>) realKernel;
    decltype(&complexRadixKernel<2>) complexKernel;
};

template <int... r> std::vector<tModule> modulesOf(tRadices<r...>)
{
    return {{r, realAndComplexMultiplications<r>, realRadixKernel<r>, complexRadixKernel<r>}...};
}

const std::vector<tModule> modules = modulesOf(tPreferredRadices{});

}

TEST(FFTModules, takeWinogradsCountsOfMultiplications)
{
    const std::map<int, std::pair<int, int>> expected = {
        {2, {0, 0}},     {3, {2, 4}},      {4, {0, 0}},     {5, {5, 10}},    {7, {8, 16}},    {8, {2, 4}},
        {9, {10, 20}},   {10, {10, 20}},   {11, {20, 40}},  {13, {20, 40}},  {14, {16, 32}},  {16, {10, 20}},
        {17, {41, 82}},  {18, {20, 40}},   {19, {38, 76}},  {29, {80, 160}}, {31, {80, 160}}, {32, {46, 100}},
        {37, {95, 190}}, {41, {140, 280}}, {43, {128, 256}}};
    std::map<int, std::pair<int, int>> counted;
    for (const tModule& module : modules) counted[module.r] = module.multiplications();
    EXPECT_EQ(counted, expected);
}

TEST(FFTModules, realKernelsTransformAtAnyStrideAndInPlace)
{
    for (const tModule& module : modules)
    {
        SCOPED_TRACE(module.r);
        const tSignal x(module.r);
        tStrided in(x.re, 3), out(module.r, 5);
        module.realKernel(in.data(), out.data(), 3, 5);
        EXPECT_LT(tReference(x.re, x.im).errorOfHalfComplex(out.samples()), roundingError);
        EXPECT_EQ(in.samples(), x.re);

        module.realKernel(in.data(), in.data(), 3, 3);
        EXPECT_EQ(in.samples(), out.samples());
    }
}

TEST(FFTModules, complexKernelsTransformAtAnyStrideAndInPlace)
{
    for (const tModule& module : modules)
    {
        SCOPED_TRACE(module.r);
        const tSignal x(module.r);
        tStrided re(x.re, 3), im(x.im, 3), outRe(module.r, 5), outIm(module.r, 5);
        module.complexKernel(re.data(), im.data(), outRe.data(), outIm.data(), 3, 5);
        EXPECT_LT(tReference(x.re, x.im).errorOfComplex(outRe.samples(), outIm.samples()), roundingError);

        module.complexKernel(re.data(), im.data(), re.data(), im.data(), 3, 3);
        EXPECT_EQ(re.samples(), outRe.samples());
        EXPECT_EQ(im.samples(), outIm.samples());
    }
}

TEST(FFTModules, giveExactOnesForAnImpulse)
{
    for (const tModule& module : modules)
    {
        tSamples re(module.r), im(module.r);
        re[0] = 1;
        module.complexKernel(re.data(), im.data(), re.data(), im.data(), 1, 1);
        EXPECT_EQ(re, tSamples(module.r, 1));
        EXPECT_EQ(im, tSamples(module.r, 0));
    }
}
