#include "CoreDlbf.h"

#include <algorithm>
#include <climits>
#include <cmath>

CoreDlbf::CoreDlbf(const CoreSptr<CorePool>& pool, long longestDelay, int fadeSamples)
    : fadeSamples(std::max(fadeSamples, 0)), oldStream(this->fadeSamples), nextOldStream(this->fadeSamples)
{
    ring.init_(pool, CorePool::doubles, std::clamp<long>(longestDelay, 0, INT_MAX - 1) + 1, "DLBF");
}

void CoreDlbf::setrp(long delaySamples)
{
    if (delaySamples >= ring.size())
        return;
    int newPosition = writePosition - static_cast<int>(std::max(delaySamples, 0L));
    if (newPosition < 0)
        newPosition += ring.size();
    if (newPosition == readPosition)
        return;

    if (fadeSamples > 0)
        rememberOldStream();
    readPosition = newPosition;
}

// A delay shorter than the fade runs out of samples: silence follows them.
void CoreDlbf::rememberOldStream()
{
    const bool undelayed = readPosition == writePosition;
    std::fill(nextOldStream.begin(), nextOldStream.end(), Old{0, 0});

    for (int i = fadeSamples - 1; i >= 0 && (undelayed || readPosition != writePosition); --i) {
        Old& next = nextOldStream[i];
        next = undelayed ? Old{0, 1} : Old{ring[readPosition], 0};
        if (fadeStepsLeft > 0)
            next = faded(next);
        if (!undelayed)
            step(readPosition);
    }
    std::swap(oldStream, nextOldStream);
    fadeStepsLeft = fadeSamples - 1;
}

CoreDlbf::Old CoreDlbf::faded(Old stream)
{
    const Old& old = oldStream[fadeStepsLeft];
    const double oldWeight = fadeStepsLeft / (fadeSamples - 1.0);
    --fadeStepsLeft;
    return {std::lerp(stream.sample, old.sample, oldWeight),
            std::lerp(stream.shareOfInput, old.shareOfInput, oldWeight)};
}

void CoreDlbf::clean()
{
    std::fill(ring.begin(), ring.end(), 0.0);
    fadeStepsLeft = 0;
}

void CoreDlys::setvl(long delaySamples)
{
    lines.clear();
    for (int channel = 0; channel < channels; ++channel)
        lines.emplace_back(pool, delaySamples).setrp(delaySamples);
}
