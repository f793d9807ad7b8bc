#include "LoudnessDetectors.h"

#include <algorithm>
#include <cmath>
#include <ebur128.h>

namespace {

constexpr int loudnessSteps = 751;

const auto powerOfBin = [] {
    std::array<double, loudnessSteps> powers;
    for (int bin = 0; bin < loudnessSteps; ++bin)
        powers[bin] = std::pow(10, (bin - 700) * 0.01);
    return powers;
}();

float finite(float value)
{
    return std::isfinite(value) ? value : 0;
}

}

void CoreEvh8::addpt(float loudness)
{
    const float bin = std::floor(10 * loudness + 700.5f);
    if (!(bin >= 0))
        return;
    ++counts[static_cast<int>(std::min<float>(bin, bins - 1))];
    ++entries;
}

CoreEvh8::Integrated CoreEvh8::calci() const
{
    if (entries < 50)
        return {};
    return {.loudness = static_cast<float>(10 * std::log10(meanPower(binUnderMean(10)))),
            .threshold = static_cast<float>(10 * std::log10(meanPower(0)) - 10)};
}

CoreEvh8::Range CoreEvh8::calcr() const
{
    if (entries < 20)
        return {};

    int lowest = binUnderMean(20);
    unsigned inRange = 0;
    for (int bin = lowest; bin < bins; ++bin)
        inRange += counts[bin];

    unsigned below = counts[lowest];
    while (below < 0.1 * inRange)
        below += counts[++lowest];

    int highest = bins - 1;
    unsigned remaining = inRange - counts[highest];
    while (remaining > 0.95 * inRange)
        remaining -= counts[--highest];

    return {.low = loudnessOf(lowest), .high = loudnessOf(highest)};
}

double CoreEvh8::meanPower(int firstBin) const
{
    double power = 0;
    double values = 0;
    for (int bin = firstBin; bin < bins; ++bin) {
        power += counts[bin] * powerOfBin[bin];
        values += counts[bin];
    }
    return power / values;
}

int CoreEvh8::binUnderMean(int decibels) const
{
    const double meanBin = std::floor(100 * std::log10(meanPower(0)) + 0.5) + 700;
    return std::max(static_cast<int>(meanBin) - 10 * decibels, 0);
}

void CoreEvf8::init_(float rate, int)
{
    const float time = 1 / rate;

    const float k = 1 / std::tan(4712.389f * time);
    const float a = 0.89125764f * k;
    const float b = 1.12201f * k;
    const float q = 210 * time + 1.4085f;
    const float d = 1 + q * a + a * a;
    a1 = (2 - 2 * a * a) / d;
    a2 = (1 - q * a + a * a) / d;

    const float w = (48 * time) * (48 * time) * 6.229801f;
    const float e = 1 / (1 + 239.45316f * time + w);
    const float gain = 1.004995f * e;
    b0 = gain * (1 + q * b + b * b) / d;
    b1 = gain * (2 - 2 * b * b) / d;
    b2 = gain * (1 - q * b + b * b) / d;
    c2 = 4 * w * e;
    c1 = 478.9063f * time * e + c2;

    subBlockSamples = samplesLeft = std::max(static_cast<int>(rate) / 20, 1);
}

void CoreEvf8::prcss(const float* samples, int count)
{
    while (count > 0) {
        const int portion = std::min(count, samplesLeft);
        subBlockEnergy += energy(samples, portion);
        samples += portion;
        count -= portion;
        samplesLeft -= portion;
        if (samplesLeft == 0)
            finishSubBlock();
    }
}

// Returns the K-weighted energy, doubled as if a second channel had the same sound.
float CoreEvf8::energy(const float* samples, int count)
{
    float sum = 0;
    for (int i = 0; i < count; ++i) {
        const float input = samples[i] + 1e-15f - a1 * shelf1 - a2 * shelf2;
        const float shelved = b0 * input + b1 * shelf1 + b2 * shelf2;
        const float weighted = shelved - c1 * highpass1 - c2 * highpass2;
        shelf2 = shelf1;
        shelf1 = input;
        highpass2 += highpass1;
        highpass1 += weighted;
        sum += weighted * weighted;
    }
    for (float* state : {&shelf1, &shelf2, &highpass1, &highpass2})
        *state = finite(*state);
    return 2 * sum;
}

void CoreEvf8::finishSubBlock()
{
    energies[subBlocksDone++ % energies.size()] = subBlockEnergy / subBlockSamples;
    subBlockEnergy = 0;
    samplesLeft = subBlockSamples;

    momentary = loudnessOfNewest(8);
    shortTerm = loudnessOfNewest(60);
    if (!gated)
        return;

    if (subBlocksDone % 2 == 0)
        momentaryHistory.addpt(momentary);
    if (subBlocksDone % 10 == 0) {
        shortTermHistory.addpt(shortTerm);
        integrated = momentaryHistory.calci();
        range = shortTermHistory.calcr();
    }
}

float CoreEvf8::loudnessOfNewest(int subBlocks) const
{
    float sum = 0;
    for (int i = 1; i <= subBlocks; ++i)
        sum += energies[(subBlocksDone - i) % energies.size()];
    const float loudness = 10 * std::log10(sum / subBlocks) - 0.6976f;
    return std::isfinite(loudness) && loudness > -200 ? loudness : -200;
}

float CoreEvf8::getou()
{
    return std::pow(10.0f, shortTerm / 20);
}

struct CoreEf10::Library {
    Library(float rate, int mode) : state(ebur128_init(1, static_cast<unsigned long>(rate), mode))
    {
        if (state)
            ebur128_set_channel(state, 0, EBUR128_CENTER);
    }
    ~Library()
    {
        if (state)
            ebur128_destroy(&state);
    }

    double measured(int (*what)(ebur128_state*, double*)) const
    {
        double value = 0;
        if (state)
            what(state, &value);
        return value;
    }
    double peak(int (*what)(ebur128_state*, unsigned, double*)) const
    {
        double value = 0;
        if (state)
            what(state, 0, &value);
        return value;
    }

    ebur128_state* state;
};

CoreEf10::CoreEf10(Mode mode) : mode(mode) {}
CoreEf10::~CoreEf10() = default;

void CoreEf10::init_(float rate, int)
{
    // Uses histograms, as the library otherwise takes more memory with every 100 ms of sound.
    library = std::make_unique<Library>(rate, int{mode} | int{EBUR128_MODE_HISTOGRAM});
    samplesBetweenSums = static_cast<int>(rate) / 100;
}

void CoreEf10::prcss(const float* samples, int count)
{
    if (library->state)
        ebur128_add_frames_float(library->state, samples, count);
    samplesSinceSum += count;
}

double CoreEf10::getls()
{
    if (samplesSinceSum >= samplesBetweenSums) {
        shortTermSum = library->measured(ebur128_loudness_shortterm);
        samplesSinceSum = 0;
    }
    return shortTermSum + 3;
}

double CoreEf10::getlm() const
{
    return library->measured(ebur128_loudness_momentary) + 3;
}

double CoreEf10::getli() const
{
    return library->measured(ebur128_loudness_global) + 3;
}

double CoreEf10::getit() const
{
    return library->measured(ebur128_relative_threshold) + 3;
}

double CoreEf10::getlr() const
{
    return -3 - library->measured(ebur128_loudness_range);
}

double CoreEf10::getsp() const
{
    return library->peak(ebur128_sample_peak);
}

double CoreEf10::gettp() const
{
    return library->peak(ebur128_true_peak);
}
