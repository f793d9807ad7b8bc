/*
 * Tracks what each buffer holds, so that work on silent blocks can be skipped. Samples enter
 * through settd, td2fd makes them a spectrum, addfd sums spectra or products, and fd2td turns the
 * sum back into samples. Clearing changes only this mark: an empty block may hold old values, so
 * addfd then overwrites instead of adding.
 */
#include "CoreFrto.h"

#include "SimdInterface.h"

#include <algorithm>

CoreFrto::CoreFrto(const CoreSptr<CorePool>& pool, int samples) : size(samples)
{
    buffer.init_(pool, CorePool::doubles, 2 * size, "BUFR");
}

namespace {

bool isSilent(const double* samples, int count)
{
    return std::all_of(samples, samples + count, [](double sample) { return sample == 0; });
}

}

void CoreFrto::settd(const double* from, int count)
{
    content = silence;
    settd(0, from, count);
    if (content == samples)
        std::fill(buffer.begin() + count, buffer.begin() + size, 0.0);
}

void CoreFrto::settd(int offset, const double* from, int count)
{
    if (content == silence && isSilent(from, count))
        return;
    // Silent parts at the start were skipped without writing. If sound first comes at offset 128,
    // the 128 samples before it are zeroed here.
    if (content != samples)
        std::fill_n(buffer.begin(), offset, 0.0);
    std::copy_n(from, count, buffer.begin() + offset);
    content = samples;
}

void CoreFrto::td2fd(const CoreFrtf& transform)
{
    if (content != samples)
        return;
    // The second half must be zero, or the end of a product would wrap around to its start.
    std::fill(buffer.begin() + size, buffer.end(), 0.0);
    transform.forward(buffer.data());
    content = spectrum;
}

void CoreFrto::fd2td(const CoreFrtf& transform)
{
    if (content != spectrum)
        return;
    transform.inverse(buffer.data());
    content = samples;
}

void CoreFrto::addfd(const CoreFrto& other)
{
    if (other.empty())
        return;
    if (empty())
        std::copy(other.buffer.begin(), other.buffer.end(), buffer.begin());
    else
        aafi_(other.getbf(), getbf(), buffer.size());
    content = spectrum;
}

void CoreFrto::addfd(const CoreFrto& a, const CoreFrto& b)
{
    if (a.empty() || b.empty())
        return;
    if (empty())
        ampf_(a.getbf(), b.getbf(), getbf(), buffer.size());
    else
        asmbridge_maaca(buffer.size(), a.getbf(), b.getbf(), getbf());
    content = spectrum;
}

CoreFrtb makeBlocks(const CoreSptr<CorePool>& pool, int samples, int count)
{
    CoreFrtb blocks;
    // A negative count gives no blocks; passed to reserve directly, it would become a huge size.
    blocks.reserve(std::max(count, 0));
    for (int i = 0; i < count; ++i)
        blocks.emplace_back(pool, samples);
    return blocks;
}
