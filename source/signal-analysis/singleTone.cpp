#include "signal-analysis/singleTone.h"

#include "numbers/others.h"
#include "numbers/statuses.h"
#include "signal-analysis/analysisBuffer.h"
#include "signal-analysis/fft.h"
#include "signal-analysis/toneModel.h"
#include "signal-analysis/windows.h"

#include <algorithm>
#include <functional>
#include <numbers>

using std::numbers::pi;
using std::numbers::sqrt2;

namespace nSignalAnalysis
{
namespace
{

constexpr int32_t fewestSamples = 3;
constexpr int32_t fewestSamplesToMirror = 8;

// Answers the number of bins below half the sample rate.
int32_t binCount(int32_t n)
{
    return n - n / 2;
}

// The spectrum of a block under the Hann window, which keeps a tone between two bins from smearing over all of them. It
// is scaled so that a tone on a bin shows its RMS value there.
class tWindowedSpectrum
{
public:
    explicit tWindowedSpectrum(int32_t n) : _n(n), _plan(acquireFFTPlan(n)), _buffer(2 * ptrdiff_t{n}) {}

    int32_t compute(const double* samples)
    {
        if (!_plan || !_buffer) return statuses::analysisOutOfMemory;
        double* const windowed = _buffer.data() + _n;
        const double scale = 2 * sqrt2 / _n;
        std::transform(samples, samples + _n, windowed, [&](double sample) { return sample * scale; });
        if (const int32_t code = applyCosineSumWindowByType(windowed, _n, windowType::hann, false); code < 0)
            return code;
        return executeRealFFT(_plan.get(), windowed, _buffer.data(), 1, 1, _n);
    }

    // Answers any of the n bins, unpacked from the half-complex order.
    std::complex<double> operator[](int32_t k) const
    {
        const double* const packed = _buffer.data();
        if (k == 0 || k == _n - k) return packed[k];
        return k < _n - k ? std::complex(packed[k], packed[_n - k]) : std::complex(packed[_n - k], -packed[k]);
    }

    void powerSpectrumDb(double* out) const
    {
        for (int32_t k = 0; k < binCount(_n); ++k) out[k] = 10 * std::log10(std::norm((*this)[k]));
    }

private:
    int32_t _n;
    tHeldPlan _plan;
    tAnalysisBuffer _buffer;
};

struct tBinRange
{
    int32_t first, last;
};

// Converts the band to bins. The whole spectrum is searched when the band doesn't meet it.
tBinRange binsToSearch(const tToneSearch* search, int32_t n, double dt)
{
    const tBinRange all{0, binCount(n) - 1};
    if (!search || search->halfWidthInPercent == 0) return all;

    const double rate = 1 / dt;
    const double halfWidth = std::abs(search->halfWidthInPercent) * 0.01 * rate;
    const double low = search->frequency - halfWidth;
    const double high = search->frequency + halfWidth;
    const bool meetsTheSpectrum = low < rate / 2 && high > 0;
    if (!meetsTheSpectrum) return all;

    const auto binOf = [&](double frequency) {
        // The quotient could miss the last bin by rounding.
        if (frequency >= rate / 2) return n / 2;
        const double spacing = 1 / (n * dt);
        return static_cast<int32_t>(std::fmin(std::max(frequency, 0.0) / spacing, n / 2));
    };
    return {binOf(low), binOf(high)};
}

// Answers the strongest bin: the lowest of equal ones, and bin 0 when none has any power.
int32_t findSpectralPeak(const tWindowedSpectrum& spectrum, tBinRange range)
{
    int32_t best = 0;
    double top = 0;
    for (int32_t k = range.first; k <= range.last; ++k)
    {
        if (const double power = std::norm(spectrum[k]); power > top)
        {
            top = power;
            best = k;
        }
    }
    return best;
}

// Fits a tone to the peak and its two neighbours.
tFittedTone fitToneAround(const tWindowedSpectrum& x, int32_t n, int32_t peak)
{
    const double length = n;
    const int32_t highestStart = n / 2 - 2;
    if (n < fewestSamplesToMirror || peak < highestStart)
    {
        const int32_t s = std::max(peak - 1, 0);
        return refineToneFrequency({s / length, 1 / length, {x[s], x[s + 1], x[s + 2]}}, n);
    }

    // The fit copes with a tone's image next to 0, but not next to half the sample rate. So it gets the spectrum that
    // the block would have with every second sample negated, in which the two ends have changed places.
    const int32_t s = std::min(peak - 1, highestStart);
    const PeakRecord mirrored{0.5 - (s + 2) / length, 1 / length, {conj(x[s + 2]), conj(x[s + 1]), conj(x[s])}};
    const tFittedTone fit = refineToneFrequency(mirrored, n);
    return {0.5 - fit.frequency, fit.rms, -fit.cosinePhase};
}

int32_t checkArguments(int32_t n, double dt, uint32_t mode, bool hasArrays)
{
    if (n < fewestSamples) return statuses::analysisTooFewSamples;
    if (dt <= 0 || std::isnan(dt)) return statuses::analysisIntervalNotPositive;
    if (mode > toneOutput::residual || (mode != toneOutput::none && !hasArrays))
        return statuses::analysisOptionNotAllowed;
    return 0;
}

int32_t analyse(const double* samples, int32_t n, double dt, const tToneSearch* search, uint32_t mode,
                tSingleTone& tone, double* signal, double* decibels)
{
    // The peak bin tells the frequency only to within a bin, so it comes first, and the fit then finds the place
    // between the bins.
    tWindowedSpectrum spectrum(n);
    if (const int32_t code = spectrum.compute(samples); code < 0) return code;
    const tFittedTone fit = fitToneAround(spectrum, n, findSpectralPeak(spectrum, binsToSearch(search, n, dt)));
    tone = {fit.frequency / dt, fit.rms * sqrt2, fit.cosinePhase + 90, dt, 0, 1 / (n * dt)};
    if (mode == toneOutput::none) return 0;

    if (mode == toneOutput::input)
    {
        std::copy_n(samples, n, signal);
    }
    else
    {
        generateSineWave(n, tone.amplitude, tone.phase, n * dt * tone.frequency, signal);
        if (mode == toneOutput::residual) std::transform(samples, samples + n, signal, signal, std::minus());
        if (const int32_t code = spectrum.compute(signal); code < 0) return code;
    }
    spectrum.powerSpectrumDb(decibels);
    return 0;
}

}

int32_t extractSingleTone(const double* samples, int32_t n, double dt, const tToneSearch* search, uint32_t mode,
                          tSingleTone& tone, double* signal, double* spectrum)
{
    int32_t code = checkArguments(n, dt, mode, signal && spectrum);
    if (code == 0) code = analyse(samples, n, dt, search, mode, tone, signal, spectrum);
    if (code == 0) return 0;

    tone = {};
    if (signal) std::fill_n(signal, n, 0.0);
    if (spectrum) std::fill_n(spectrum, binCount(n), 0.0);
    return code;
}

int32_t generateSineWave(int32_t n, double amplitude, double phase, double cycles, double* out)
{
    if (n < 1) return statuses::analysisCountTooSmall;
    const double start = phase * (pi / 180);
    const double step = 2 * pi * (cycles / n);
    out[0] = amplitude * std::sin(start);
    if (n > 1) out[1] = amplitude * std::sin(start + step);

    // Sine and cosine each leap over the other's last value. Rounding must not carry the sine beyond its amplitude.
    double cosines[] = {amplitude * std::cos(start), amplitude * std::cos(start + step)};
    const double leap = 2 * std::sin(step);
    const double limit = std::abs(amplitude);
    for (int32_t k = 2; k < n; ++k)
    {
        out[k] = std::clamp(out[k - 2] + leap * cosines[(k - 1) % 2], -limit, limit);
        cosines[k % 2] -= leap * out[k - 1];
    }
    return 0;
}

}
