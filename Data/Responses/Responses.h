#pragma once

#include <cmath>
#include <random>
#include <string>
#include <vector>

// Makes the responses of the shipped programs. Those of Head and Hall are made of recordings, if these were
// found (see CMakeLists.txt). All others are calculated.

constexpr int responseRate = 48000;
// Index of the sound's first sample. The shipped setup expects the sound to begin after 2 ms.
constexpr int syncPoint = 96;

struct Response {
    std::vector<double> left, right;

    explicit Response(double seconds, int rate = responseRate)
        : left(static_cast<size_t>(seconds * rate)), right(left)
    {
    }
};

// Random numbers from −1 to 1, the same on every machine.
class Noise {
public:
    explicit Noise(unsigned seed) : generator(seed) {}
    double operator()() { return generator() * (2.0 / 4294967295) - 1; }

private:
    std::mt19937 generator;
};

// A low-pass filter of the first order.
struct LowPass {
    double speed;
    double level = 0;
    explicit LowPass(double hertz) : speed(1 - std::exp(-2 * M_PI * hertz / responseRate)) {}
    double operator()(double sample) { return level += speed * (sample - level); }
};

// Scales a response, so that both channels together have the given energy.
void normalize(Response& response, double energy);
void damp(Response& response, double decibelsPerSecond);    // fades the response from syncPoint on
void write(const std::string& path, const Response& response, int rate = responseRate);
// Writes a reverb's variants, which the program's controls for decay and tone blend: "NAME wide short
// dark.wav" and so on. All are equally loud.
void writeVariants(const std::string& name, const Response& response);

void makeRoom(const std::string& folder);
void makePlate(const std::string& folder);
void makeTube(const std::string& folder);
void makeEcho(const std::string& folder);
void makeLeveler(const std::string& folder);
void makeHead(const std::string& folder, const std::string& recording);
void makeHall(const std::string& folder, const std::string& recording);
void makeDemo(const std::string& folder);    // a sound to play through the programs
