#include "Responses.h"

#include "Files.h"

#include <mysofa.h>

#include <algorithm>
#include <array>
#include <filesystem>
#include <map>
#include <memory>
#include <stdexcept>

// A dummy head, recorded with a loudspeaker that was moved around it in steps of 5 degrees. The recordings
// also contain the sound of the loudspeaker and of the ear canals, which is the same from every side. That is
// removed. What is left is how the head changes the levels and the arrival of a sound, as this depends on the
// direction.
//
// Between two recordings, both the levels and the arrival are interpolated. This makes neighbouring responses
// so similar that the program can blend them: otherwise, their high frequencies would cancel each other out.

namespace {

using Samples = std::vector<double>;

constexpr int rate = 44100;    // sample rate of the recordings and the responses
constexpr double seconds = 0.004;
constexpr int step = 2;    // degrees from one response to the next
// Index of the sample at which a sound from the side reaches the nearer ear. The program aligns the responses
// there (ALIGNOFFSETSAMPLES), and keeps the 400 microseconds before it (OFFSET).
constexpr int earliest = 16;

struct Ear {
    double arrival;    // index of the sample at which the sound arrives
    Samples levels;    // natural logarithms of the levels, from 0 Hz to half the sample rate
};
using Ears = std::array<Ear, 2>;
using Directions = std::map<double, Ears>;    // keys: degrees from -180 to 180, above 0 on the right

// Returns where the recording first reaches a tenth of its peak. That can be between two samples.
double arrivalOf(const Samples& recording)
{
    const auto level = [&](int i) { return std::abs(recording[i]); };
    const auto [least, most] = std::ranges::minmax(recording);
    const double audible = 0.1 * std::max(-least, most);
    int next = 1;
    while (level(next) < audible)
        ++next;
    return next - (level(next) - audible) / (level(next) - level(next - 1));
}

Samples levelsOf(const Samples& recording)
{
    const int length = static_cast<int>(recording.size());
    Samples cosine(length), levels;
    for (int i = 0; i < length; ++i)
        cosine[i] = std::cos(2 * M_PI * i / length);
    for (int periods = 0; periods <= length / 2; ++periods) {
        double real = 0, imaginary = 0;
        for (int i = 0; i < length; ++i) {
            real += recording[i] * cosine[periods * i % length];
            imaginary += recording[i] * cosine[(periods * i + length / 4) % length];
        }
        levels.push_back(std::log(std::hypot(real, imaginary)));
    }
    return levels;
}

Directions read(const std::string& path)
{
    int problem = 0;
    const std::unique_ptr<MYSOFA_HRTF, decltype(&mysofa_free)> file(mysofa_load(path.c_str(), &problem),
                                                                    mysofa_free);
    if (!file || file->R != 2 || file->DataSamplingRate.values[0] != rate)
        throw std::runtime_error(path + " can't be used");
    mysofa_tospherical(file.get());

    Directions directions;
    for (unsigned i = 0; i < file->M; ++i) {
        const double toLeft = file->SourcePosition.values[3 * i];    // degrees
        const double height = file->SourcePosition.values[3 * i + 1];
        if (std::abs(height) > 0.5)
            continue;
        for (const int ear : {0, 1}) {    // the left ear comes first
            const float* const samples = file->DataIR.values + (2 * i + ear) * file->N;
            const Samples recording(samples, samples + file->N);
            directions[toLeft > 180 ? 360 - toLeft : -toLeft][ear] = {arrivalOf(recording),
                                                                      levelsOf(recording)};
        }
    }
    directions[180] = directions.at(-180);
    return directions;
}

void removeCommonSound(Directions& directions)
{
    // The recordings are too short for lower frequencies, which a head hardly changes.
    constexpr size_t lowest = 3;    // index of the level at 260 Hz

    for (size_t i = 0; i < directions.at(0)[0].levels.size(); ++i) {
        double power = 0;
        for (const auto& [degrees, ears] : directions)
            for (const Ear& ear : ears)
                power += std::exp(2 * ear.levels[i]);
        const double common = std::log(power / (2.0 * std::size(directions))) / 2;
        for (auto& [degrees, ears] : directions)
            for (Ear& ear : ears)
                ear.levels[i] = i < lowest ? 0 : ear.levels[i] - common;
    }
}

Ear between(const Ear& one, const Ear& other, double share)
{
    Ear ear{std::lerp(one.arrival, other.arrival, share), one.levels};
    for (size_t i = 0; i < ear.levels.size(); ++i)
        ear.levels[i] = std::lerp(one.levels[i], other.levels[i], share);
    return ear;
}

// Returns the shortest response with these levels: the one with minimum phase.
Samples responseWith(const Samples& levels)
{
    // With fewer values, the levels become smoother. These leave out the echoes of the measuring room.
    constexpr int values = 128;

    const int last = static_cast<int>(levels.size()) - 1;
    Samples cepstrum(values);
    for (int i = 0; i < values; ++i) {
        double sum = (levels[0] + levels[last] * std::cos(M_PI * i)) / 2;
        for (int k = 1; k < last; ++k)
            sum += levels[k] * std::cos(M_PI * i * k / last);
        const double fade = 0.5 + 0.5 * std::cos(M_PI * i / values);
        cepstrum[i] = (i == 0 ? 1 : 2) * fade * sum / last;
    }

    Samples response(static_cast<size_t>(seconds * rate));
    response[0] = std::exp(cepstrum[0]);
    for (int i = 1; i < std::ssize(response); ++i)
        for (int k = 1; k <= std::min(i, values - 1); ++k)
            response[i] += cepstrum[k] * response[i - k] * k / i;
    return response;
}

// The delay is in samples, and needn't be whole: between the samples, a windowed sinc interpolates.
Samples delayed(const Samples& samples, double delay)
{
    constexpr int reach = earliest;    // samples on either side; more would begin before the response does
    Samples later(samples.size());
    for (int i = 0; i < std::ssize(samples); ++i)
        for (int k = 0; k < std::ssize(samples); ++k) {
            const double distance = M_PI * (i - k - delay);
            if (std::abs(distance) < M_PI * reach)
                later[i] += samples[k] * (0.5 + 0.5 * std::cos(distance / reach)) *
                            (distance == 0 ? 1 : std::sin(distance) / distance);
        }
    return later;
}

}

// Writes a response for each direction, and the vector that lists them for the program.
void makeHead(const std::string& folder, const std::string& recording)
{
    Directions directions = read(recording);
    removeCommonSound(directions);
    double first = rate;
    for (const auto& [degrees, ears] : directions)
        first = std::min({first, ears[0].arrival, ears[1].arrival});

    std::filesystem::create_directories(folder + "Head");
    std::string elements;
    for (int degrees = -180; degrees <= 180; degrees += step) {
        const auto next = directions.lower_bound(degrees);
        const auto last = next->first == degrees ? next : std::prev(next);
        const double share = next == last ? 0 : (degrees - last->first) / (next->first - last->first);
        Response response(seconds, rate);
        for (const int ear : {0, 1}) {
            const Ear heard = between(last->second[ear], next->second[ear], share);
            (ear == 0 ? response.left : response.right) =
                delayed(responseWith(heard.levels), heard.arrival - first + earliest);
        }
        const std::string name = "Head/" + std::to_string(degrees) + ".wav";
        write(folder + name, response, rate);
        elements += "<ELEMENT><WEIGHT>" + std::to_string(degrees) + ".0</WEIGHT><FILENAME>" + name +
                    "</FILENAME></ELEMENT>\n";
    }
    replaceFile(folder + "Head/Directions.xml",
                "<VECTOR>\n"
                "<COMMON><MINVALUE>-180</MINVALUE><MAXVALUE>180</MAXVALUE><OFFSET>400</OFFSET>"
                "<OT1><LENGTH>4000</LENGTH><FADEOUT>500</FADEOUT></OT1></COMMON>\n" +
                    elements + "</VECTOR>\n");
}
