#include "Responses.h"

#include <algorithm>
#include <cmath>

// A steel plate of 2 by 1 metres, half a millimetre thick, with a driver near its middle and two pickups. It
// rings in thousands of bending modes; high notes travel faster in it than low ones.

namespace {

constexpr double length = 1.96, width = 1.03;
constexpr double stiffness = 0.764;    // square metres a second, for half a millimetre of steel
constexpr double highest = 13000;      // Hz

struct Place {
    double x, y;
    double modeShape(int m, int n) const
    {
        return std::sin(M_PI * m * x / length) * std::sin(M_PI * n * y / width);
    }
};

double decaySeconds(double hertz)    // returns the time to fall by 60 dB
{
    const double damper = 120 / hertz, air = hertz / 5200;
    return 2.9 / (1 + damper * damper + air * air);
}

// Adds a decaying sine to both channels. Neighbouring samples are calculated together, which compilers can
// vectorise.
void ring(Response& response, double hertz, double left, double right)
{
    constexpr int lanes = 8;
    const double decay = std::log(1000) / (decaySeconds(hertz) * responseRate);
    const double angle = 2 * M_PI * hertz / responseRate;
    float real[lanes], imaginary[lanes];
    for (int i = 0; i < lanes; ++i) {
        real[i] = static_cast<float>(std::exp(-decay * i) * std::cos(angle * i));
        imaginary[i] = static_cast<float>(std::exp(-decay * i) * std::sin(angle * i));
    }
    const auto turnReal = static_cast<float>(std::exp(-decay * lanes) * std::cos(angle * lanes));
    const auto turnImaginary = static_cast<float>(std::exp(-decay * lanes) * std::sin(angle * lanes));

    constexpr double inaudible = 1.5;    // a mode falls by 90 dB in 1.5 times its decay time
    const auto end = std::min<size_t>(response.left.size(),
                                      static_cast<size_t>(inaudible * decaySeconds(hertz) * responseRate));
    for (size_t begin = syncPoint; begin + lanes <= end; begin += lanes)
        for (int i = 0; i < lanes; ++i) {
            response.left[begin + i] += left * imaginary[i];
            response.right[begin + i] += right * imaginary[i];
            const float turned = real[i] * turnReal - imaginary[i] * turnImaginary;
            imaginary[i] = real[i] * turnImaginary + imaginary[i] * turnReal;
            real[i] = turned;
        }
}

}

void makePlate(const std::string& folder)
{
    constexpr Place driver{0.83, 0.41}, pickups[2] = {{0.31, 0.22}, {1.59, 0.74}};
    Response response(3.5);
    for (int m = 1;; ++m) {
        const auto hertz = [m](int n) {
            return stiffness * M_PI / 2 * (m * m / (length * length) + n * n / (width * width));
        };
        if (hertz(1) > highest)
            break;
        for (int n = 1; hertz(n) <= highest; ++n) {
            const double high = hertz(n) / highest;    // the nearer to 1, the less the driver moves the plate
            const double driven = driver.modeShape(m, n) * (1 - high * high);
            if (hertz(n) > 40)
                ring(response, hertz(n), driven * pickups[0].modeShape(m, n),
                     driven * pickups[1].modeShape(m, n));
        }
    }

    normalize(response, 2);
    write(folder + "Plate.wav", response);    // no program uses this file, but saved sessions name it

    writeVariants(folder + "Plate", response);
}
