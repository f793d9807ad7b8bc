#include "Responses.h"

#include <array>
#include <cmath>
#include <numeric>

// Short responses, for programs that colour the sound and change while they play.

namespace {

constexpr double seconds = 0.014;
constexpr size_t counted = 7 * responseRate / 1000;    // samples from syncPoint to the programs' fade-out

// Returns a filter's response to a click at the sync point.
template <class Filter>
Response answerOf(Filter filter)
{
    Response response(seconds);
    for (size_t i = syncPoint; i < response.left.size(); ++i)
        response.left[i] = response.right[i] = filter(i == syncPoint ? 1.0 : 0.0);
    return response;
}

// Sets the response's gain at 0 Hz to 0, so that convolution removes the DC offset.
void blockDirectCurrent(std::vector<double>& samples)
{
    const double sum = std::accumulate(samples.begin(), samples.end(), 0.0);
    for (size_t i = 0; i < counted; ++i)
        samples[syncPoint + i] -= sum * (1 - std::cos(2 * M_PI * (i + 0.5) / counted)) / counted;
}

// The tube

constexpr int powers = 5;

double transfer(double x)    // clips one side of the wave earlier than the other
{
    constexpr double drive = 1.2, bias = 0.3;
    const double slope = drive * (1 - std::tanh(bias) * std::tanh(bias));
    return (std::tanh(drive * x + bias) - std::tanh(bias)) / slope;
}

// Approximates `transfer` by a power series, for sines of this amplitude. Returns the coefficients of the
// powers 1 to 5.
std::array<double, powers> seriesFor(double amplitude)
{
    // The Chebyshev polynomial n turns a cosine into its harmonic n.
    constexpr int steps = 256;
    double polynomials[powers + 1][powers + 1] = {{1}, {0, 1}};
    for (int n = 2; n <= powers; ++n)
        for (int power = 0; power <= powers; ++power)
            polynomials[n][power] =
                (power > 0 ? 2 * polynomials[n - 1][power - 1] : 0) - polynomials[n - 2][power];

    std::array<double, powers> series{};
    for (int harmonic = 1; harmonic <= powers; ++harmonic) {
        double level = 0;
        for (int i = 0; i < steps; ++i) {
            const double angle = M_PI * (i + 0.5) / steps;
            level += transfer(amplitude * std::cos(angle)) * std::cos(harmonic * angle) * 2 / steps;
        }
        for (int power = 1; power <= powers; ++power)
            series[power - 1] += level * polynomials[harmonic][power] / std::pow(amplitude, power);
    }
    return series;
}

}

// Each sound level has a power series of its own. Loud levels also lose high frequencies, as in a saturated
// transformer.
void makeTube(const std::string& folder)
{
    for (int decibels = -24; decibels <= 36; decibels += 6) {
        const double amplitude = std::pow(10, decibels / 20.0);
        const double brightness = 18000 / (1 + amplitude);
        const auto series = seriesFor(amplitude);
        for (int power = 1; power <= powers; ++power) {
            Response response = answerOf(
                [&, tone = LowPass(brightness)](double x) mutable { return series[power - 1] * tone(x); });
            // Removes the DC offset that even powers add. Up to 12 dB, powers 3 and 5 are filtered too, to
            // keep the sound of saved sessions.
            const bool shifts = power % 2 == 0, isOld = decibels <= 12;
            if (power > 1 && (shifts || isOld))
                for (auto* channel : {&response.left, &response.right})
                    blockDirectCurrent(*channel);
            write(folder + "Tube " + std::to_string(decibels) + " " + std::to_string(power) + ".wav",
                  response);
        }
    }
}

void makeEcho(const std::string& folder)
{
    // A tape head and its amplifier: each repeat loses some of its lows and highs.
    const auto tape = [rumble = LowPass(120), first = LowPass(5000),
                       second = LowPass(9000)](double x) mutable {
        const double tone = second(first(x));
        return tone - rumble(tone);
    };
    write(folder + "Echo.wav", answerOf(tape));

    // Repeats of a tape echo, without the original sound. Each repeat is half as loud as the one before.
    // Saved sessions look for sound files here first, so this one has a name that users hardly give to their
    // own.
    auto repeat = tape;
    constexpr size_t apart = responseRate * 3 / 8;
    Response repeats(2);
    repeats.left[apart] = 1;
    for (size_t i = apart; i < repeats.left.size(); ++i)
        repeats.left[i] = repeats.right[i] = repeat(repeats.left[i] + 0.5 * repeats.left[i - apart]);
    write(folder + "Echo tape repeats.wav", repeats);
}

void makeLeveler(const std::string& folder)
{
    // A transformer that raises low notes a little
    write(folder + "Leveler.wav",
          answerOf([low = LowPass(180)](double x) mutable { return x + 0.12 * low(x); }));
}
