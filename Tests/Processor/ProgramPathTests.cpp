#include "BypassPath.h"
#include "ProgramPath.h"

#include <gtest/gtest.h>

// If the side chain used up the glide, the input's gain would jump, which clicks.
TEST(ProgramPath, theInputAndTheSideChainGetTheSameGlide)
{
    constexpr long frames = 256, period = 128, controlGlide = 512;
    const ProcessorSetup setup;
    ProgramPath path(setup);
    BypassPath past;
    for (StereoRing* ring : {&path.rings.input, &path.rings.sideChain, &past.ring, &past.sideChain})
        *ring = StereoRing(std::make_shared<CorePool>(), 1024);

    const std::vector<float> ones(frames, 1);
    const HostBlock block{
        .inputs = {.rows = {ones.data(), ones.data(), ones.data(), ones.data()}, .channels = 4},
        .frames = frames};
    past.takeIn(block, 0);
    path.gains.inputControl = 0.5;
    path.gains.input[0] = 3;
    path.glide(period);
    path.takeIn(block, past);

    for (const StereoRing* ring : {&path.rings.input, &path.rings.sideChain})
        for (const long frame : {0L, period / 2, period, frames - 1}) {
            const double control = 1 - 0.5 * static_cast<double>(frame + 1) / controlGlide;
            const double trim = 1 + 2 * std::min(1.0, static_cast<double>(frame + 1) / period);
            EXPECT_NEAR(ring->sample(0, frame), control * trim, 1e-9) << "at " << frame;
            EXPECT_NEAR(ring->sample(1, frame), control, 1e-9) << "at " << frame;
        }
}
