#include "Player.h"

#include "Levels.h"

#include <algorithm>
#include <chrono>

Sound Player::play(const Sound& input, long secondsAfter)
{
    const long delay = latency(), all = input.frames() + delay;
    Sound output{.rate = input.rate};
    long end = all;
    for (long begin = 0; begin < all + secondsAfter * input.rate; begin += blockFrames) {
        processAt(begin, input, output);
        for (const auto* channel : {&output.left, &output.right})
            if (std::any_of(channel->begin() + begin, channel->end(), isAudible))
                end = std::max(end, begin + blockFrames);
    }

    for (auto* channel : {&output.left, &output.right}) {
        channel->resize(end);
        channel->erase(channel->begin(), channel->begin() + delay);
    }
    return output;
}

void Player::processAt(long begin, const Sound& input, Sound& output)
{
    double in[2][blockFrames] = {};
    const long left = std::clamp(input.frames() - begin, 0L, blockFrames);
    std::copy_n(input.left.begin() + std::min(begin, input.frames()), left, in[0]);
    if (input.channels > 1)
        std::copy_n(input.right.begin() + std::min(begin, input.frames()), left, in[1]);
    output.left.resize(begin + blockFrames);
    output.right.resize(begin + blockFrames);

    const auto start = std::chrono::steady_clock::now();
    process({in[0], in[1]}, input.channels, {&output.left[begin], &output.right[begin]});
    secondsWorked += std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    secondsPlayed += static_cast<double>(blockFrames) / input.rate;
}
