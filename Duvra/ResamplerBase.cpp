/*
 * Rounds the ratio of two sample rates to a fraction of small integers, and provides a default
 * conversion that passes the samples through without latency.
 */
#include "ResamplerBase.h"

#include <algorithm>
#include <cmath>
#include <utility>

ResamplerBase::ResamplerBase(double inRate, double outRate, int block)
    : ratio(outRate / inRate), blockSize(block)
{
    // The fraction is always the larger rate divided by the smaller one. So a conversion and its reverse get
    // exactly inverse ratios.
    ratioAsFraction(std::max(inRate, outRate) / std::min(inRate, outRate), outputs, inputs, 10, 0.0005);
    // The fraction is at least 1 up to here, so a falling rate needs it upside down.
    if (outRate < inRate)
        std::swap(outputs, inputs);
}

int ResamplerBase::process(float*, int count)
{
    return count;
}

int ResamplerBase::getLatencySamples()
{
    return 0;
}

void ResamplerBase::ratioAsFraction(double x, int& num, int& den, int maxTerms, double tolerance)
{
    double whole = std::trunc(std::abs(x));
    double remainder = std::abs(x) - whole;
    double numerator = whole, denominator = 1;
    double lastNumerator = 1, lastDenominator = 0;

    // Each term refines the quotient: 48000 / 44100 goes from 1 through 12/11 and 37/34 to
    // 160/147. `tolerance` limits the remainder, not the error of the quotient. A whole x skips
    // the loop.
    for (int term = 0; term < maxTerms && remainder > tolerance; ++term) {
        whole = std::trunc(1 / remainder);
        remainder = 1 / remainder - whole;
        lastNumerator = std::exchange(numerator, whole * numerator + lastNumerator);
        lastDenominator = std::exchange(denominator, whole * denominator + lastDenominator);
    }
    num = static_cast<int>(std::copysign(numerator, x));
    den = static_cast<int>(denominator);
}
