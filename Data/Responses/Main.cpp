#include "Responses.h"

#include "CoreWavs.h"
#include "Files.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <filesystem>
#include <numeric>

namespace {

// Doubles the difference between the channels. This makes up for the program, which mixes a quarter of each
// channel into the other.
void widen(Response& response)
{
    for (size_t i = 0; i < response.left.size(); ++i) {
        const double middle = (response.left[i] + response.right[i]) / 2, side = response.left[i] - middle;
        response.left[i] = middle + 2 * side;
        response.right[i] = middle - 2 * side;
    }
}

void darken(Response& response)
{
    for (auto* channel : {&response.left, &response.right})
        std::ranges::transform(*channel, channel->begin(), LowPass(2500));
}

}

void normalize(Response& response, double energy)
{
    const auto energyOf = [](const std::vector<double>& x) {
        return std::inner_product(x.begin(), x.end(), x.begin(), 0.0);
    };
    const double gain = std::sqrt(energy / (energyOf(response.left) + energyOf(response.right)));
    for (auto* channel : {&response.left, &response.right})
        for (double& sample : *channel)
            sample *= gain;
}

void damp(Response& response, double decibelsPerSecond)
{
    const double kept = std::pow(10, -decibelsPerSecond / 20 / responseRate);
    for (auto* channel : {&response.left, &response.right})
        for (size_t i = syncPoint; i < channel->size(); ++i)
            (*channel)[i] *= std::pow(kept, i - syncPoint);
}

void write(const std::string& path, const Response& response, int rate)
{
    if (!CoreWvfw::exprt(path, 2, rate, static_cast<long>(response.left.size()), response.left.data(),
                         response.right.data(), false))
        throw std::runtime_error(path + " can't be written");
}

void writeVariants(const std::string& name, const Response& response)
{
    for (const bool isShort : {false, true})
        for (const bool isDark : {false, true}) {
            Response variant = response;
            if (isShort)
                damp(variant, 24);
            if (isDark)
                darken(variant);
            normalize(variant, 2);
            widen(variant);
            write(name + " wide" + (isShort ? " short" : "") + (isDark ? " dark" : "") + ".wav", variant);
        }
}

int main(int count, char** arguments)
try {
    if (count != 2)
        throw std::runtime_error("Responses FOLDER");
    const std::string folder = arguments[1], vectors = folder + "/Vectors/";
    std::filesystem::create_directories(vectors);
    makeRoom(vectors);
    makePlate(vectors);
    makeTube(vectors);
    makeEcho(vectors);
    makeLeveler(vectors);
#ifdef HEAD_RECORDING
    makeHead(vectors, HEAD_RECORDING);
#endif
#ifdef HALL_RECORDING
    makeHall(vectors, HALL_RECORDING);
#endif
    makeDemo(folder + "/");
    replaceFile(vectors + "made", "");
} catch (const std::exception& failure) {
    std::fprintf(stderr, "%s\n", failure.what());
    return 1;
}
