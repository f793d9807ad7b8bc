#include "RenderClock.h"

#include <algorithm>
#include <utility>

namespace {

using Seconds = std::chrono::duration<double>;

// The lead is how far the blocks are ahead of real time, in seconds. A lead above `clearLead` means a render.
// The lead never exceeds `longestLead`, so that live blocks lose it soon.
constexpr double clearLead = 0.5, longestLead = 1;
constexpr double faster = 1.25;    // the lead grows if blocks arrive faster than this multiple of real time
constexpr Seconds leadLasts((longestLead - clearLead) / faster);    // time without blocks that ends a render

}

bool RenderClock::outruns(double seconds, Clock::time_point now)
{
    const Seconds passed = now - std::max(lastBlock.exchange(now), ignored.load());
    ahead = std::min(std::max(0.0, ahead - faster * passed.count()) + seconds, longestLead);
    return ahead > clearLead;
}

void RenderClock::end(bool lost, Clock::time_point now)
{
    if (lost || now - lastBlock.load() > leadLasts)
        lastBlock = now;
}

void RenderClock::ignore(Clock::time_point begin, Clock::time_point now)
{
    const Clock::time_point block = lastBlock;
    const auto idle = std::max(begin - std::max(block, ignored.load()), Clock::duration::zero());
    if (now - begin > leadLasts && idle <= leadLasts && block <= begin)    // no blocks came during the wait
        ignored = now - idle;
}

// Gaps of up to a second don't count, because some hosts skip silence.
bool RenderClock::isNewRender(double position, int frames, double rate)
{
    const auto last = std::exchange(rendered, {position, position + frames});
    return position < last.begin || position > last.end + rate;
}
