/*
 * Mixes curves through the tree of CoreVctr and can pass the first value of the mix through a
 * function to a modulation source.
 */
#include "CoreRvct.h"

#include "Levels.h"

CoreRvct::CoreRvct(const Services& services, const Settings& settings, std::vector<Element> elements,
                   const std::optional<Publication>& publication)
    : CoreVctr(services, settings, std::move(elements)), pool(services.pool)
{
    if (!publication)
        return;
    onlyFirstSample = true;
    function = DataRgfn().getgf(publication->functionKey);
    target = services.sources->getsc(publication->target);
    unbounded = publication->unbounded;
}

void CoreRvct::setre(int index, long length, std::span<const double> curve)
{
    auto samples = std::make_shared<StereoBuffer>(pool, length);
    const Stereo channels = *samples;
    // The curve {1, 2} with a length of 4 becomes 1, 2, 2, 2. An empty curve has no last value, so
    // nothing is written.
    for (long i = 0; i < length && !curve.empty(); ++i)
        channels.left[i] = channels.right[i] = i < std::ssize(curve) ? curve[i] : curve.back();
    setip(index, {.samples = samples});
}

void CoreRvct::chnup(int rate)
{
    CoreVctr::chnup(true, false);
    mixParts(0, length());
    if (!function || length() < 1)
        return;

    const double value = *mixed().left;
    const double result = function->xtfun(
        {.c = {&value, 1}, .d = {}, .rate = static_cast<double>(rate), .unbounded = unbounded});
    const std::pair now(value, result);
    // The source is only written when the value or the result differs from the last call, and on
    // the first call.
    if (last == now)
        return;
    last = now;
    target->setvl(toBipolar(result));
}
