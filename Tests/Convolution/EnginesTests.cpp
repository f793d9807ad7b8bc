/*
 * Runs engines on a block of noise at a time and compares both sides with the direct convolution
 * of the same input and response. Rig owns the convolver and its sound, and passes the elements,
 * work buffers and meters to vltrr() with each call. plan_() has to succeed before play().
 */
#include "CoreCnvl.h"
#include "CoreDnrm.h"
#include "ReferenceSound.h"

#include <gtest/gtest.h>

#include <random>

namespace {

// An engine with its sound: a different input and response on each side.
struct Rig {
    static constexpr int block = 1024, padded = 8192;

    explicit Rig(int engine, int length, CoreCubr* bridge = nullptr)
        : cnvl(pool, "H1", bridge, nullptr, nullptr)
    {
        step = cnvl.set__(engine, block, length, padded, length, {}, 128, false, false);
        cnvl.setup(&changed);
        for (int side : {0, 1}) {
            response[side] = reverb(2 + side, length);
            // Elements have room for the padded length even if the response is shorter, here 8192
            // samples for 200.
            elements[side] = CoreCnvl::nwel1(*pool, std::max(length, padded));
            CoreCnvl::copy1(elements[side], response[side].data(), length, 0, true);
            input[side] = noise(1 + 4 * side, 20 * block);
            output[side].resize(input[side].size());
        }
    }
    ~Rig()
    {
        // Runs before the members are destroyed, so the pool still exists when the elements go
        // back to it.
        for (double* element : elements)
            CoreCnvl::dlel1(*pool, element);
    }

    Stereo in(long from = 0) { return Stereo{input[0].data(), input[1].data()} + from; }
    Stereo out(long from = 0) { return Stereo{output[0].data(), output[1].data()} + from; }
    Stereo kernel() const { return {elements[0], elements[1]}; }

    // Runs the whole input, in pieces of the given length.
    void play(int piece)
    {
        // `piece` must divide the 20480 samples, as the last call isn't shortened, and must not
        // exceed `block`, the size of the work buffers.
        for (size_t done = 0; done < input[0].size(); done += piece)
            cnvl.vltrr(true, in(done), out(done), kernel(), {work[0], work[1]}, {y[0], y[1]}, piece,
                       {meter, meter}, {}, 0);
    }
    double distanceToTextbook(int side) const
    {
        return furthest(output[side], convolution(input[side], response[side]));
    }

    CoreSptr<CorePool> pool = std::make_shared<CorePool>();
    CoreCnvl cnvl;
    CoreTime meter;
    int step = 0;
    bool changed = true;
    Samples input[2], output[2], response[2];
    double* elements[2];
    double work[2][block], y[2][block];
};

TEST(Engines, ConvolveLikeTheTextbook)
{
    for (int engine : {0, 1, 2, 3, 4, 5, 9, 10, 11}) {
        Rig rig(engine, 200);
        ASSERT_TRUE(rig.cnvl.plan_()) << engine;
        rig.play(Rig::block);
        EXPECT_LT(rig.distanceToTextbook(0), 1e-9) << engine;
        EXPECT_LT(rig.distanceToTextbook(1), 1e-9) << engine;
    }
}

}
