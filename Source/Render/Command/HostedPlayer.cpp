#include "HostedPlayer.h"

#include "Properties.h"

#include <algorithm>
#include <thread>

HostedPlayer::HostedPlayer(const CoreAnsx& path, int rate)
    : bundle(path.str()), host(bundle, rate, blockFrames)
{
    constexpr int joinEngine = 0;
    bundle.calls.newv4(&engine, "0", "0", rate, nullptr, nullptr);
    host.call(EffectCall::vendorSpecific, joinEngine, 0, engine);
    host.switchOn(true);

    const auto deadline = std::chrono::steady_clock::now() + std::chrono::minutes(1);
    for (bool boots = true; boots;) {
        bundle.calls.getbb(engine, &boots, Property::booting, -1, -1);
        if (std::chrono::steady_clock::now() > deadline)
            throw path + " doesn't start";
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
}

HostedPlayer::~HostedPlayer()
{
    bundle.calls.delte(engine);
}

void HostedPlayer::choose(int program)
{
    bundle.calls.setbi(engine, program, Property::loadProgram, -1, -1);
    host.switchOn(true);    // makes the effect report its latency
    startMeasuring();
}

void HostedPlayer::process(const Block& input, short channels, const Block& output)
{
    std::vector<std::vector<double>> sound;
    for (const double* row : {input[0], input[channels > 1 ? 1 : 0]})
        sound.emplace_back(row, row + blockFrames);
    host.play(sound);
    std::ranges::copy(sound[0], output[0]);
    std::ranges::copy(sound[1], output[1]);
}
