#pragma once

#include <cmath>
#include <random>
#include <string>
#include <vector>

// The responses of the shipped programs are calculated: there is no recording that they would need.

constexpr int responseRate = 48000;
constexpr int syncPoint = 96;    // 2 ms, as much as the shipped setup keeps in front of it

struct Response {
    std::vector<double> left, right;

    explicit Response(double seconds, int rate = responseRate)
        : left(static_cast<size_t>(seconds * rate)), right(left)
    {
    }
};

// The same numbers on every machine, from -1 to 1.
class Noise {
public:
    explicit Noise(unsigned seed) : generator(seed) {}
    double operator()() { return generator() * (2.0 / 4294967295) - 1; }

private:
    std::mt19937 generator;
};

// Of the first order
struct LowPass {
    double speed;
    double level = 0;
    explicit LowPass(double hertz) : speed(1 - std::exp(-2 * M_PI * hertz / responseRate)) {}
    double operator()(double sample) { return level += speed * (sample - level); }
};

void normalize(Response& response, double energy);    // of both channels together
void damp(Response& response, double decibelsPerSecond);
void write(const std::string& path, const Response& response, int rate = responseRate);

void makeRoom(const std::string& folder);
void makePlate(const std::string& folder);
void makeTube(const std::string& folder);
void makeEcho(const std::string& folder);
void makeLeveler(const std::string& folder);
void makeDemo(const std::string& folder);    // a signal to play through them
