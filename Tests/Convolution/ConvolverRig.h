#pragma once

#include "CoreCnvl.h"
#include "ReferenceSound.h"
#include "StereoBuffer.h"

// A convolver with test sound. Each channel has noise as its input, and a response of its own.
struct ConvolverRig {
    static constexpr int block = 1024, padded = 8192, hostBlock = 128;

    explicit ConvolverRig(int algorithm, int length, CoreCubr* bridge = nullptr, CoreVcsy* slots = nullptr,
                          SyncRange sync = {})
        : cnvl(pool, "H1", bridge, slots, nullptr)
    {
        cnvl.set__({.algorithm = algorithm,
                    .block = block,
                    .firstLength = length,
                    .secondLength = length,
                    .paddedLength = padded,
                    .sync = sync,
                    .hostBlock = hostBlock});
        cnvl.setup(&changed);
        for (int side : {0, 1}) {
            input[side] = noise(1 + 4 * side, 20000);
            output[side].resize(input[side].size());
            setResponse(side, reverb(2 + 4 * side, length));
        }
    }

    // Replaces the response of a channel, 0 or 1.
    void setResponse(int side, const Samples& samples)
    {
        response[side] = samples;
        CoreCnvl::copy1(Stereo(elements)[side], samples.data(), static_cast<long>(samples.size()), 0, true);
        changed = true;
    }

    // Play the whole input, or the given samples of it, in calls of `piece` frames.
    void play(int piece) { play(0, input[0].size(), piece); }
    void play(long from, long to, int piece)
    {
        for (long at = from; at < to; at += piece)
            cnvl.vltry(false, true, pieceAt(at, static_cast<int>(std::min<long>(piece, to - at))),
                       {.power = {work[0].data(), work[1].data()}, .answer = {y[0].data(), y[1].data()}});
    }
    CoreCnvl::Piece pieceAt(long at, int frames)
    {
        return {.in = Stereo{input[0].data(), input[1].data()} + at,
                .out = Stereo{output[0].data(), output[1].data()} + at,
                .response = elements,
                .frames = frames,
                .meters = meters()};
    }
    CoreCnvl::Meters meters() { return {processorMeter, deviceMeter}; }

    CoreSptr<CorePool> pool = std::make_shared<CorePool>();
    CoreCnvl cnvl;
    CoreTime processorMeter, deviceMeter;
    bool changed = true;    // whether the convolver has to read `elements` again
    StereoBuffer elements{pool, padded};
    Samples input[2], output[2], response[2];
    Samples work[2] = {Samples(20000), Samples(20000)}, y[2] = {Samples(20000), Samples(20000)};
};
