/*
 * Rounds sizes, converts between times and samples, narrows doubles to integers, makes random
 * numbers and expands polynomials. The conversions to integers saturate at the limits of their
 * type instead of overflowing. srnd_, getrn and whtns share one random generator per thread, so
 * seeding in one thread leaves the sequences of the others alone.
 */
#include "CoreButl.h"

#include <algorithm>
#include <bit>
#include <chrono>
#include <climits>
#include <cmath>
#include <random>

namespace {

// The generator seeds itself on a thread's first use, so srnd_ need not be called before.
std::minstd_rand& randomNumbers()
{
    thread_local std::minstd_rand numbers{std::random_device()()};
    return numbers;
}

}

long CoreButl::getp2(long n)
{
    if (n < 1)
        return 0;
    // Beyond 2^62 no power of two fits into a long, and bit_ceil would have no valid result. 1
    // gives 2, 5 gives 8, and 8 stays 8.
    return n > LONG_MAX / 2 + 1 ? LONG_MAX : std::max<long>(2, std::bit_ceil(static_cast<unsigned long>(n)));
}

int CoreButl::geto2(long n)
{
    // A power of two has a single bit set, so the zeros below it are the exponent: 5 becomes 8,
    // which gives 3.
    return n < 1 ? 0 : std::countr_zero(static_cast<unsigned long>(getp2(n)));
}

int CoreButl::setmn(int n, int multiple)
{
    if (n < 1 || multiple < 2)
        return n;
    // Computed as long because the sum may exceed an int: 10 with multiple 4 gives 13 / 4 * 4 =
    // 12. The cap is the largest multiple that fits an int, so the result remains a multiple.
    const long roundedUp = (long{n} + multiple - 1) / multiple * multiple;
    return static_cast<int>(std::min<long>(roundedUp, INT_MAX / multiple * long{multiple}));
}

long CoreButl::tpfup(int rate, long microseconds)
{
    if (microseconds <= 0)
        return microseconds;
    // The product may exceed 64 bits before the division. At rate 44100, 1500 microseconds are
    // 66.15 samples, which gives 66.
    const __int128_t samples = static_cast<__int128_t>(rate) * microseconds / 1'000'000;
    return static_cast<long>(std::clamp<__int128_t>(samples, LONG_MIN, LONG_MAX));
}

double CoreButl::tpfud(int rate, long microseconds)
{
    return static_cast<double>(rate) * microseconds / dCu;
}

double CoreButl::upftp(int rate, long samples)
{
    return rate > 0 ? samples * dCu / rate : samples;
}

int CoreButl::toint(double number)
{
    if (std::isnan(number))
        return 0;
    return static_cast<int>(std::clamp<double>(number, INT_MIN, INT_MAX));
}

long CoreButl::tolng(double number)
{
    // LONG_MAX has no exact double and would round up to 2^63, which no longer fits a long. So the
    // limit is 2^63 itself, and reaching it already saturates.
    constexpr double tooLarge = 0x1p63;
    if (std::isnan(number))
        return 0;
    if (number >= tooLarge)
        return LONG_MAX;
    return number < -tooLarge ? LONG_MIN : static_cast<long>(number);
}

void CoreButl::srnd_()
{
    randomNumbers().seed(static_cast<unsigned>(std::chrono::system_clock::now().time_since_epoch().count()));
}

int CoreButl::getrn(int n)
{
    return n < 1 ? 0 : static_cast<int>(randomNumbers()() % n);
}

void CoreButl::whtns(double* values, int count, double amplitude)
{
    std::uniform_real_distribution<double> sample(-1, 1);
    for (int i = 0; i < count; ++i)
        values[i] = sample(randomNumbers()) * amplitude;
}

double CoreButl::divmg(double a, double b, double k)
{
    // k = 0 gives 1 and k = 1 gives b / a; a = 2, b = 4, k = 0.5 gives 1.5. A zero for a yields an
    // infinity or NaN.
    return ((1 - k) * a + k * b) / a;
}

// Multiplies by (x - root) for each root: 2 and 3 give 6, -5, 1. The two arrays must be different
// objects, as the result is set up before the roots are read.
void CoreButl::prdex(const CoreArry<double>& roots, CoreArry<double>& polynomial)
{
    polynomial.init_(roots.size() + 1);
    polynomial[0] = 1;
    unsigned degree = 0;
    for (const double root : roots) {
        // Runs downwards so that polynomial[power - 1] still holds its value from before this
        // root. The top coefficient is read before it is first set, so this relies on init_
        // leaving zeros.
        for (unsigned power = ++degree; power > 0; --power)
            polynomial[power] = polynomial[power - 1] - root * polynomial[power];
        polynomial[0] *= -root;
    }
}
