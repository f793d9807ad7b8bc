#include "CoreFrtz.h"

#include "SimdInterface.h"

#include <algorithm>

CoreFrtz::CoreFrtz(CoreFrty& output, const CoreSptr<CorePool>& pool, int partitionSize)
    : CoreFrts(output, partitionSize, 'Z'), response(pool, size), stretch(pool, size), result(pool, size)
{
    transform.init_(2 * size);
    taps.init_(pool, CorePool::doubles, size, "BUFR");
}

void CoreFrtz::prcss(const double* input, int count, long)
{
    while (count > 0) {
        const bool wholeBlock = filled == 0 && count >= size;
        const int room = size - filled;
        const bool wholeBlockFollows = filled > 0 && count >= room + size;
        const int portion = wholeBlockFollows ? room : std::min(size, count);

        if (!wholeBlock)
            convolve(input, portion);

        filled = (filled + portion) % size;
        time += portion;
        input += portion;
        count -= portion;
    }
}

void CoreFrtz::convolve(const double* input, int count)
{
    if (response.empty() || std::all_of(input, input + count, [](double sample) { return sample == 0; }))
        return;
    if (count <= iCminfftsize) {
        double* const sum = result.getbf();
        const int length = size + count - 1;
        std::fill_n(sum, length, 0.0);
        for (int i = 0; i < count; ++i) {    // asmbridge_mixr2 takes two arrays: split the taps into halves
            double *from = taps.data(), *fromMiddle = from + size / 2;
            double *to = sum + i, *toMiddle = to + size / 2;
            asmbridge_mixr2(size / 2, &to, &toMiddle, &from, &fromMiddle, input[i]);
        }
        output.prcss(time, sum, length);
        return;
    }

    stretch.settd(input, count);
    stretch.td2fd(transform);
    response.td2fd(transform);
    result.clear();
    result.addfd(stretch, response);
    result.fd2td(transform);
    if (!result.empty())
        output.prcss(time, result.getbf(), 2 * size);
}

void CoreFrtz::setir(const double* samples, int length)
{
    response.clear();
    if (!samples)
        return;
    response.settd(samples, std::min(length, size));
    std::copy_n(response.getbf(), size, taps.begin());
}

void CoreFrtz::clear(bool responseToo)
{
    filled = 0;
    if (responseToo)
        response.clear();
}
