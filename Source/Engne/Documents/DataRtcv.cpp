/*
 * Wraps the soxr library for streams of interleaved doubles and keeps the list of permitted rates.
 * A converter holds the state of one stream, so its blocks have to be passed in order, with a call
 * of 0 frames at the end. flblk is independent of this and needs no converter.
 */
#include "DataRtcv.h"

#include "CoreButl.h"

#include <algorithm>
#include <cmath>
#include <soxr.h>

const std::vector<int>& DataRtcv::inits()
{
    // Has to stay in rising order, because isspp uses a binary search.
    static const std::vector<int> rates = {8000,  11025, 12000, 16000,  22050,  24000,  32000,  44100, 48000,
                                           64000, 88200, 96000, 128000, 176400, 192000, 352800, 384000};
    return rates;
}

bool DataRtcv::isspp(int rate)
{
    return std::ranges::binary_search(inits(), rate);
}

namespace {

soxr_t soxrConverter(int from, int to, int channels)
{
    constexpr unsigned long finestRecipe = SOXR_32_BITQ;
    const soxr_io_spec_t doubles = soxr_io_spec(SOXR_FLOAT64_I, SOXR_FLOAT64_I);
    const soxr_quality_spec_t quality = soxr_quality_spec(finestRecipe, 0);
    soxr_error_t error = nullptr;
    const soxr_t converter = soxr_create(from, to, channels, &error, &doubles, &quality, nullptr);
    if (error)
        throw CoreAnsx("Rate conversion: ") + error;
    return converter;
}

}

CoreRtcv::CoreRtcv(int from, int to, int channels) : converter(soxrConverter(from, to, channels)) {}

CoreRtcv::~CoreRtcv()
{
    soxr_delete(converter);
}

long CoreRtcv::convert(const double* input, long frames, double* output, long room, long& taken)
{
    size_t used = 0;
    size_t made = 0;
    // A null input tells soxr that the input has ended, and makes it give out the samples it still
    // holds.
    soxr_process(converter, frames > 0 ? input : nullptr, frames, &used, output, room, &made);
    taken = static_cast<long>(used);
    return static_cast<long>(made);
}

void CoreRtcv::flblk(long n, double* values, double power, bool half)
{
    // A power of 0.5 gives the exponent 2; 0 or less leaves the plain window.
    const double exponent = power > 0 ? std::ceil(power) + 1 : 1;
    const long last = half ? n / 2 : n - 1;
    // The second condition matters for n = 0 with `half`, where last is 0 but there is no value.
    for (long i = 0; i <= last && i < n; ++i) {
        const double angle = 2 * CoreButl::dCpi * i / std::max(n - 1, 1L);
        values[i] *= std::pow(0.42 - 0.5 * std::cos(angle) + 0.08 * std::cos(2 * angle), exponent);
    }
}
