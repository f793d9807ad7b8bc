#pragma once

#include "Cudabridge.h"
#include "ReferenceSound.h"

#include <array>

using Stereo = std::array<Samples, 2>;

// The bridge has three drivers. These structs give their functions the same names.
struct RealDriver {
    using Object = CoreOp32;
    static constexpr auto create = cudabridge_op32p;
    static constexpr auto destroy = cudabridge_op32d;
    static constexpr auto clear = cudabridge_op32c;
    static constexpr auto join = cudabridge_opchp;
    static constexpr auto leave = cudabridge_opchd;
    static constexpr auto run = cudabridge_cnm16;
    static constexpr long bins(long fftSize) { return fftSize / 2 + 1; }
};

struct ChannelDriver : RealDriver {
    static void run(CoreOp32* object, double* in, double* out, double* response, double* ring, long position,
                    short, short channel, bool* load, short)
    {
        cudabridge_cnm15(object, in, out, response, ring, position, channel, load);
    }
};

struct ComplexDriver {
    using Object = CoreAf32;
    static constexpr auto create = cudabridge_af32p;
    static constexpr auto destroy = cudabridge_af32d;
    static constexpr auto clear = cudabridge_af32c;
    static constexpr auto join = cudabridge_afchp;
    static constexpr auto leave = cudabridge_afchd;
    static constexpr auto run = cudabridge_cnm17;
    static constexpr long bins(long fftSize) { return fftSize; }
};

// An object of the bridge with the data that the engine keeps for it: the responses, the output rings and the
// load flag.
template <class Driver>
class Convolution {
public:
    static constexpr long block = 1024, fftSize = 2048, bins = Driver::bins(fftSize);

    explicit Convolution(const Stereo& responses) : responses(responses)
    {
        const long taps = responses[0].size();
        BRIDGEEXTENSION sizes{
            std::max(1L, (taps + block - 1) / block), block, fftSize, bins, taps, block, fftSize};
        valid = Driver::create(&sizes, &object);
    }
    ~Convolution() { Driver::destroy(object); }
    Convolution(const Convolution&) = delete;

    // Convolves one block of both channels, from sample `start` on.
    void run(Stereo& in, Stereo& out, long start, short pair = 0)
    {
        for (short channel : {0, 1}) {
            const short responseSet = oneResponse ? 1 : channel;
            Driver::run(object, &in[channel][start], &out[channel][start],
                        responses[oneResponse ? 0 : channel].data(), rings[channel].data(), position,
                        responseSet, channel, &load, pair);
        }
        position = position == fftSize ? fftSize + block : fftSize;
    }

    typename Driver::Object* object = nullptr;
    // If `load` is true, the next `run` loads the responses. If `oneResponse` is true, both channels use the
    // left response.
    bool valid = false, load = true, oneResponse = false;

private:
    Stereo responses;
    Stereo rings{Samples(3 * fftSize), Samples(3 * fftSize)};
    long position = fftSize;
};
