/*
 * Builds sines of known frequency, amplitude and phase, has extractSingleTone find them again, and
 * compares. Most tests go through toneOf, which expects success and makes the block last a second;
 * those for units, output arrays and errors call the function directly or through
 * codeOfExtraction. The remaining test holds generateSineWave against the same sine helper that
 * makes the input.
 */
#include "signal-analysis/singleTone.h"

#include "fixtures/refusedAllocations.h"
#include "numbers/others.h"
#include "signal-analysis/expectNear.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <random>

using namespace nSignalAnalysis;
using std::numbers::pi;

namespace
{

constexpr int blockLengths[] = {64, 65, 100, 127, 1000, 1001, 4096};

// The second argument counts cycles per block and needn't be whole. A block of 100 at 25 cycles
// and 0 degrees runs 0, 1, 0, -1 times the amplitude.
std::vector<double> sine(int n, double bin, double amplitude, double degrees)
{
    std::vector<double> samples(n);
    for (int i = 0; i < n; ++i) samples[i] = amplitude * std::sin(2 * pi * bin * i / n + degrees * pi / 180);
    return samples;
}

std::vector<double> sumOf(std::vector<double> a, const std::vector<double>& b)
{
    std::ranges::transform(a, b, a.begin(), std::plus());
    return a;
}

// The block lasts a second, so that frequencies come out in bins.
tSingleTone toneOf(const std::vector<double>& samples, const tToneSearch* search = nullptr)
{
    const int n = samples.size();
    tSingleTone tone;
    EXPECT_EQ(extractSingleTone(samples.data(), n, 1.0 / n, search, toneOutput::none, tone), 0);
    return tone;
}

// Dense near both ends, where a tone meets its image.
std::vector<double> binsBetween(double lowest, double highest)
{
    std::vector<double> bins;
    // The steps cover three bins from either end in tenths, and ten of them add a point somewhere
    // across the whole range. A range narrower than 3 bins would be overrun at its other end.
    for (int step = 0; step <= 30; ++step)
    {
        bins.push_back(lowest + 0.1 * step);
        bins.push_back(highest - 0.1 * step);
        if (step % 3 == 1) bins.push_back(std::lerp(lowest, highest, step / 29.0));
    }
    return bins;
}

TEST(SingleTone, isFoundFromATenthOfABinToJustBelowHalfTheSampleRate)
{
    double phase = 0;
    for (const int n : blockLengths)
        for (const double bin : binsBetween(0.1, n / 2.0 - (n % 2 ? 0.6 : 0.1)))
        {
            // Steps of 47.3 degrees, kept from -90 up to 270: after 236.5 comes 283.8, which
            // becomes -76.2.
            phase = std::fmod(phase + 90 + 47.3, 360) - 90;
            SCOPED_TRACE(testing::Message() << n << " samples, bin " << bin << ", phase " << phase);
            const tSingleTone tone = toneOf(sine(n, bin, 1.5, phase));
            ASSERT_NEAR(tone.frequency / bin, 1, 2e-7);
            ASSERT_NEAR(tone.amplitude / 1.5, 1, 2e-5);
            // The remainder measures the short way round the circle, so 269.99 and -90 differ by
            // 0.01 degrees, not by 359.99.
            ASSERT_NEAR(std::remainder(tone.phase - phase, 360), 0, 0.05);
        }
}

TEST(SingleTone, isFoundInNoise)
{
    // A fixed seed, so that a failure can be repeated.
    std::mt19937 random(1);
    std::normal_distribution<double> noise(0, 1.5 * 1e-4);
    std::uniform_real_distribution<double> phase(0, 360);
    for (const int n : blockLengths)
        for (const double bin : binsBetween(1, n / 2.0 - 1))
        {
            SCOPED_TRACE(testing::Message() << n << " samples, bin " << bin);
            std::vector<double> samples = sine(n, bin, 1.5, phase(random));
            for (double& sample : samples) sample += noise(random);
            const tSingleTone tone = toneOf(samples);
            ASSERT_NEAR(tone.frequency, bin, 3e-4);
            ASSERT_NEAR(tone.amplitude / 1.5, 1, 2e-4);
        }
}

TEST(SingleTone, comesInTheUnitsOfTheIntervalWithAPhaseThatIsNotWrapped)
{
    for (const double phase : {-45.0, 30.0, 250.0})
    {
        // Starts at a wrong value to show that the call sets it to 0.
        tSingleTone tone{.spectrumStart = 1};
        // 256 samples at 1 ms last 0.256 s, so 123.4 Hz makes about 31.59 cycles, and the bins lie
        // 1 / 0.256 = 3.90625 Hz apart.
        const std::vector<double> samples = sine(256, 123.4 * 0.256, 1.5, phase);
        ASSERT_EQ(extractSingleTone(samples.data(), 256, 0.001, nullptr, toneOutput::none, tone), 0);
        EXPECT_NEAR(tone.frequency, 123.4, 1e-5);
        EXPECT_NEAR(tone.phase, phase, 1e-4);
        EXPECT_EQ(tone.signalInterval, 0.001);
        EXPECT_EQ(tone.spectrumStart, 0);
        EXPECT_DOUBLE_EQ(tone.spectrumSpacing, 3.90625);
    }
}

TEST(SingleTone, aSearchBandPrefersItsOwnToneUnlessItIsNoBand)
{
    constexpr double strong = 20.3, weak = 60.2;
    const std::vector<double> samples = sumOf(sine(200, strong, 1, 0), sine(200, weak, 0.1, 0));
    // The half width is in percent of the sample rate, here 200. So {60, 25} reaches from 10 to
    // 110 and takes in the strong tone, while {140, 45} begins at 50 and doesn't. {62.9, 1} begins
    // at 60.9, just above the weak tone, and still finds it. A negative width serves like a
    // positive one; one that is zero, infinite or NaN, or a band beyond half the sample rate,
    // leaves the search to the strongest tone.
    const struct
    {
        tToneSearch search;
        double found;
    } cases[] = {
        {{60, 2}, weak},    {{60, -2}, weak},    {{62.9, 1}, weak},   {{57.9, 1.1}, weak},      {{140, 45}, weak},
        {{60, 0}, strong},  {{60, 25}, strong},  {{150, 2}, strong},  {{-50, 2}, strong},       {{1e300, 2}, strong},
        {{NAN, 2}, strong}, {{60, NAN}, strong}, {{-10, 20}, strong}, {{60, INFINITY}, strong},
    };
    for (const auto& c : cases)
        EXPECT_NEAR(toneOf(samples, &c.search).frequency, c.found, 1e-3)
            << c.search.frequency << " +- " << c.search.halfWidthInPercent << " %";
}

TEST(SingleTone, onlyABandReachesTheBinAtHalfTheSampleRate)
{
    for (int n = 64; n < 200; n += 2)
    {
        // The bin below holds half of the top tone, which is less than the other one.
        const std::vector<double> samples = sumOf(sine(n, n / 2.0 - 0.1, 1, 90), sine(n, 10, 1.4, 0));
        // Reaches the whole sample rate to either side of 0, so that the bin at n / 2 takes part,
        // which a search without a band leaves out.
        const tToneSearch everything{0, 100};
        ASSERT_NEAR(toneOf(samples).frequency, 10, 1e-3) << n;
        ASSERT_NEAR(toneOf(samples, &everything).frequency, n / 2.0 - 0.1, 1e-3) << n;
    }
}

TEST(SingleTone, givesInputToneOrResidualWithItsSpectrum)
{
    constexpr int n = 201;
    // An amplitude of sqrt(2) has a root mean square of 1, the 0 dB of the spectrum; the other
    // tone has a hundredth of it, -40 dB. Both complete whole cycles, so neither disturbs the
    // other's level.
    const std::vector<double> tone = sine(n, 20, std::sqrt(2), 30), rest = sine(n, 70, std::sqrt(2) / 100, 0);
    const std::vector<double> input = sumOf(tone, rest);
    constexpr double nothing = -100;
    const struct
    {
        uint32_t mode;
        const std::vector<double>& signal;
        double toneLevel, restLevel;
    } cases[] = {{toneOutput::input, input, 0, -40},
                 {toneOutput::tone, tone, 0, nothing},
                 {toneOutput::residual, rest, nothing, -40}};
    for (const auto& c : cases)
    {
        SCOPED_TRACE(c.mode);
        tSingleTone found;
        std::vector<double> signal(n), spectrum((n + 1) / 2);
        ASSERT_EQ(extractSingleTone(input.data(), n, 0.001, nullptr, c.mode, found, signal.data(), spectrum.data()), 0);
        expectNear(signal, c.signal, 1e-4);
        // Levels under -100 dB count as nothing, however low, minus infinity included.
        EXPECT_NEAR(std::max(spectrum[20], nothing), c.toneLevel, 1e-3);
        EXPECT_NEAR(std::max(spectrum[70], nothing), c.restLevel, 1e-3);
        EXPECT_LT(spectrum.back(), nothing);
    }
}

TEST(SingleTone, aConstantIsAToneOfNoFrequency)
{
    for (int n = 8; n < 200; ++n)
    {
        const tSingleTone tone = toneOf(std::vector<double>(n, 2.0));
        EXPECT_NEAR(tone.frequency, 0, 1e-2) << n;
        EXPECT_NEAR(tone.amplitude, 2, 1e-3) << n;
    }
}

TEST(SingleTone, silenceSucceedsWithNoNumbersAtAnyLength)
{
    for (const int n : {3, 4, 8, 64})
    {
        // The call still has to succeed, as toneOf expects; only its three numbers are NaN.
        const tSingleTone tone = toneOf(std::vector<double>(n));
        EXPECT_TRUE(std::isnan(tone.frequency) && std::isnan(tone.amplitude) && std::isnan(tone.phase)) << n;
    }
}

// Answers the code, and checks that an error clears everything and nothing beyond.
int32_t codeOfExtraction(int n, double dt, uint32_t mode)
{
    const std::vector<double> samples = sine(200, 20, 1, 0);
    // Sevens, so that each zero found later is one that the call has written.
    std::vector<double> signal(200, 7), spectrum(200, 7);
    tSingleTone tone{7, 7, 7, 7, 7, 7};
    const int32_t code = extractSingleTone(samples.data(), n, dt, nullptr, mode, tone, signal.data(), spectrum.data());
    if (code == 0) return code;

    for (const double value :
         {tone.frequency, tone.amplitude, tone.phase, tone.signalInterval, tone.spectrumStart, tone.spectrumSpacing})
        EXPECT_EQ(value, 0);
    // For n = 64 an error leaves 64 zeros in the signal and 32 in the spectrum, and the rest stays
    // 7. A negative length clears nothing.
    EXPECT_EQ(std::ranges::count(signal, 0.0), std::max(n, 0));
    EXPECT_EQ(std::ranges::count(spectrum, 0.0), std::max((n + 1) / 2, 0));
    return code;
}

TEST(SingleTone, checksLengthThenIntervalThenMode)
{
    // Interval and mode are wrong here as well, which shows that the length is checked first.
    EXPECT_EQ(codeOfExtraction(2, 0, 7), statuses::analysisTooFewSamples);
    EXPECT_EQ(codeOfExtraction(INT32_MIN, 1, toneOutput::input), statuses::analysisTooFewSamples);
    EXPECT_EQ(codeOfExtraction(3, 0, 7), statuses::analysisIntervalNotPositive);
    EXPECT_EQ(codeOfExtraction(3, NAN, toneOutput::none), statuses::analysisIntervalNotPositive);
    EXPECT_EQ(codeOfExtraction(3, 1, 4), statuses::analysisOptionNotAllowed);

    const double samples[] = {1, 2, 3};
    tSingleTone tone;
    // A mode that gives back samples is refused when there are no arrays to put them in.
    EXPECT_EQ(extractSingleTone(samples, 3, 1, nullptr, toneOutput::input, tone), statuses::analysisOptionNotAllowed);
}

TEST(SingleTone, refusedMemoryClearsEveryResult)
{
    for (const int n : {64, 107})
        expectEveryRefusedAllocationReported([n] { return codeOfExtraction(n, 0.001, toneOutput::residual); },
                                             statuses::analysisOutOfMemory);
}

TEST(SineWave, keepsItsPhaseAndAmplitudeOverLongBlocks)
{
    for (const int n : {1, 2, 100'000})
        for (const double cyclesPerSample : {0.001, 0.125, 0.49})
        {
            std::vector<double> wave(n);
            ASSERT_EQ(generateSineWave(n, -2, 90, cyclesPerSample * n, wave.data()), 0);
            // The helper computes each sample on its own, so an error that builds up along the
            // generated wave shows towards the end of the 100,000.
            expectNear(wave, sine(n, cyclesPerSample * n, -2, 90), 1e-9);
            EXPECT_LE(std::ranges::max(wave), 2);
        }
    EXPECT_EQ(generateSineWave(0, 1, 0, 1, nullptr), statuses::analysisCountTooSmall);
}

}
