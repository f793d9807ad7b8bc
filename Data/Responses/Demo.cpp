#include "Responses.h"

#include <array>
#include <cmath>

// Two bars of a plucked string and drums, with time for the programs' echoes at the end.

namespace {

constexpr int rate = 44100;
constexpr double beat = 0.6;    // seconds

struct Tape {
    Response sound;

    void add(double beats, double pan, double level, const std::vector<double>& samples)
    {
        const auto begin = static_cast<size_t>(beats * beat * rate);
        for (size_t i = 0; i < samples.size() && begin + i < sound.left.size(); ++i) {
            sound.left[begin + i] += samples[i] * level * std::sqrt(1 - pan);
            sound.right[begin + i] += samples[i] * level * std::sqrt(pan);
        }
    }
};

std::vector<double> drum(double seconds, double from, double to, double pitchSeconds, double noisiness)
{
    std::vector<double> samples(static_cast<size_t>(seconds * rate));
    Noise noise(2);
    double phase = 0, lastNoise = 0;
    for (size_t i = 0; i < samples.size(); ++i) {
        const double time = static_cast<double>(i) / rate;
        phase += 2 * M_PI * (to + (from - to) * std::exp(-time / pitchSeconds)) / rate;
        const double hiss = noise();
        const double attack = std::min(time * 2000, 1.0), end = 1 - time / seconds;
        samples[i] =
            attack * end * end *
            ((1 - noisiness) * std::sin(phase) + noisiness * (hiss - lastNoise) * std::exp(-time * 18));
        lastNoise = hiss;
    }
    return samples;
}

// Simulates a string: noise circulates in a delay line, and loses its high frequencies first.
std::vector<double> pluck(double hertz)
{
    const double period = rate / hertz - 0.5;
    const auto whole = static_cast<size_t>(period);
    const double fraction = period - static_cast<double>(whole);
    std::vector<double> samples(2 * rate);
    Noise noise(static_cast<unsigned>(hertz));
    double soft = 0, softer = 0;
    for (size_t i = 1; i <= whole; ++i) {
        soft += 0.35 * (noise() - soft);
        samples[i] = soft - softer;    // removes the DC offset, which would fade last
        softer += 0.02 * samples[i];
    }
    for (size_t i = whole + 2; i < samples.size(); ++i) {
        const double one = samples[i - whole], two = samples[i - whole - 1], three = samples[i - whole - 2];
        samples[i] += 0.4985 * ((1 - fraction) * (one + two) + fraction * (two + three));
    }
    for (size_t i = 0; i < samples.size(); ++i)
        samples[i] *= 1 - static_cast<double>(i) / static_cast<double>(samples.size());
    return samples;
}

}

void makeDemo(const std::string& folder)
{
    Tape tape{Response(8 * beat, rate)};
    const auto kick = drum(0.35, 190, 48, 0.03, 0.03), snare = drum(0.25, 260, 185, 0.02, 0.6);
    for (const double at : {0.0, 2.5, 4.0})
        tape.add(at, 0.5, 0.8, kick);
    for (const double at : {1.0, 3.0, 5.0})
        tape.add(at, 0.45, 0.55, snare);

    constexpr std::array notes = {110.0, 164.81, 220.0,  261.63, 329.63, 246.94,
                                  220.0, 164.81, 130.81, 196.0,  329.63};
    for (size_t i = 0; i < notes.size(); ++i)
        tape.add(0.5 * static_cast<double>(i), 0.6, 0.5 * (i % 3 == 0 ? 1 : 0.6), pluck(notes[i]));
    normalize(tape.sound, 2500);
    write(folder + "Demo.wav", tape.sound, rate);
}
