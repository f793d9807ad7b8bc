#include "CoreWave.h"

#include <algorithm>
#include <climits>

CoreWave::CoreWave(CoreSptr<CorePool> pool, long length, short channels)
    : frames(std::clamp<long>(length, 0, INT_MAX)), samples(std::max<short>(channels, 0))
{
    for (auto& channel : samples) {
        channel.init_(pool, CorePool::doubles, static_cast<int>(frames), "WAVE");
        starts.push_back(channel.data());
    }
}

double* CoreWave::getwv(short channel) const
{
    return channel >= 0 && channel < getch() ? starts[channel] : nullptr;
}

void CoreWave::reset()
{
    for (double* channel : starts)
        std::fill_n(channel, frames, 0.0);
}

void CoreWave::copy_(long to, long count, const CoreWave& source, long from, short channel)
{
    if (to < 0 || from < 0)
        return;
    count = std::min({count, frames - to, source.frames - from});
    const short last = std::min(getch(), source.getch()) - 1;
    for (short c = std::max<short>(channel, 0);
         c <= (channel < 0 ? last : std::min(channel, last)) && count > 0; ++c)
        std::copy_n(source.starts[c] + from, count, starts[c] + to);
}
