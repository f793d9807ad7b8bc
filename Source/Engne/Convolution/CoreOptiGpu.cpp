/*
 * Convolves through the GPU bridge in two ways. With BridgeSpectra, the bridge supplies memory and
 * transforms, while PartitionedKernel uses the spectra and the CPU multiplies them. With
 * BridgeKernel, an object of the bridge gets one block per channel and call, and the kernel keeps
 * the ring of sums that carries the tail from one block to the next. RealObject and ComplexObject
 * choose the bridge functions for that object. In both ways, `init` has to succeed first, because
 * it makes the memory, plans and objects that the other methods use.
 */
#include "CoreCubr.h"
#include "CoreOpti.h"
#include "PartitionedKernel.h"
#include "SimdInterface.h"

#include <climits>

namespace {

// Spectra of floats, in host memory. The GPU transforms them, and the CPU multiplies them.
class BridgeSpectra {
public:
    using Value = float;

    bool init(const CoreFflc& section, long transformPoints, long partitions)
    {
        bridge = section.bridge;
        points = transformPoints;
        // A real transform of `points` samples has points / 2 + 1 complex bins of two floats: 512
        // points give 257 bins, so 514 floats. `room` takes its size from `stride`, so this must
        // be set before the first call of it.
        stride = 2 * (points / 2 + 1);
        if (!bridge || !bridge->initd(0) || !room(work, 2) || !plan(toSamples, work.get(), 1, 1) ||
            !plan(toSpectrum, work.get() + stride, -1, 1))
            return false;
        rows = partitions;
        for (int channel : {0, 1})
            if (!room(responses[channel], rows) || !room(sums[channel], rows) ||
                !plan(toResponses[channel], responses[channel].get(), -1, rows))
                return false;
        return true;
    }

    // The result lies in the second row of `work` and lasts until the next `analyse`. `addSamples`
    // uses the first row and leaves it alone. `count` must not exceed the transform's points.
    const float* analyse(const double* samples, long count)
    {
        float* input = work.get() + stride;
        std::fill(std::copy_n(samples, count, input), input + stride, 0.0f);
        (*bridge)->exect(toSpectrum.get());
        return input;
    }
    // Puts `partitionLength` samples at the start of each row, then transforms all rows in one
    // batch. A response of 1000 samples in partitions of 256 fills four rows, the last with 232
    // samples.
    void load(int channel, const double* samples, long length, long partitionLength)
    {
        // The rows still hold the spectra of the last load, since the transform works in place.
        // Without zeros, these would end up in the padding behind each partition.
        std::fill_n(responses[channel].get(), rows * stride, 0.0f);
        float* to = responses[channel].get();
        for (long at = 0; at < length; at += partitionLength, to += stride)
            std::copy_n(samples + at, std::min(partitionLength, length - at), to);
        (*bridge)->exect(toResponses[channel].get());
    }
    void multiplyAdd(const float* a, const float* b, float* sum) const
    {
        // The count is in complex bins, while `stride` counts floats.
        asmbridge_maacf(stride / 2, a, b, sum);
    }
    void addSamples(const float* spectrum, double* to)
    {
        // The inverse transform overwrites its input, so it gets a copy and the caller's spectrum
        // stays intact.
        std::copy_n(spectrum, stride, work.get());
        (*bridge)->exect(toSamples.get());
        // A forward and an inverse transform together scale the signal by `points`. The division
        // takes that back.
        for (long i = 0; i < points; ++i)
            to[i] += static_cast<double>(work[i]) / points;
    }

    float* response(int channel, long partition) const { return &responses[channel][partition * stride]; }
    float* sum(int channel, long partition) const { return &sums[channel][partition * stride]; }

    void clear(bool responsesToo)
    {
        for (int channel : {0, 1}) {
            std::fill_n(sums[channel].get(), rows * stride, 0.0f);
            if (responsesToo)
                std::fill_n(responses[channel].get(), rows * stride, 0.0f);
        }
    }

    long stride = 0;

private:
    // Returns memory and plans to the bridge that made them. A unique_ptr doesn't call its deleter
    // for null, so the empty members can hold a Release without a bridge.
    struct Release {
        CoreCubr* bridge;
        void operator()(float* memory) const { (*bridge)->free_(memory); }
        void operator()(CoreFc32* plan) const { (*bridge)->despl(plan); }
    };
    using Floats = std::unique_ptr<float[], Release>;
    using Plan = std::unique_ptr<CoreFc32, Release>;

    bool room(Floats& memory, long spectra)
    {
        const long bytes = spectra * stride * long{sizeof(float)};
        void* made = nullptr;
        // The bridge takes the size as an int, so a larger request has to fail before the cast.
        // `memory` is only replaced on success.
        if (bytes > INT_MAX || !(*bridge)->mallc(&made, static_cast<int>(bytes)))
            return false;
        memory = Floats(static_cast<float*>(made), Release{bridge});
        std::fill_n(memory.get(), spectra * stride, 0.0f);
        return true;
    }
    bool plan(Plan& plan, float* place, int direction, long batch)
    {
        CoreFc32* made = nullptr;
        const bool done = (*bridge)->plan_(static_cast<int>(points), place, place, direction,
                                           static_cast<int>(batch), &made);
        // Takes over `made` before the result is known, so that a plan left by a failed call is
        // released too.
        plan = Plan(made, Release{bridge});
        return done;
    }

    CoreCubr* bridge = nullptr;
    long points = 0;
    long rows = 0;
    Floats work{nullptr, Release{}};    // room for a spectrum of output, then one of input
    Floats responses[2] = {{nullptr, Release{}}, {nullptr, Release{}}};
    Floats sums[2] = {{nullptr, Release{}}, {nullptr, Release{}}};
    // Declared after the buffers they work on, so the plans are destroyed before the memory is
    // freed.
    Plan toSamples{nullptr, Release{}}, toSpectrum{nullptr, Release{}};
    Plan toResponses[2] = {{nullptr, Release{}}, {nullptr, Release{}}};
};

// The two kinds of convolution object that the GPU bridge has, each with the functions that handle it.
struct RealObject {
    using Type = CoreOp32;
    using Functions = CoreCubr::Functions;
    static constexpr auto make = &Functions::op32p;
    static constexpr auto release = &Functions::op32d;
    static constexpr auto clear = &Functions::op32c;
    static constexpr auto join = &Functions::opchp;
    static constexpr auto leave = &Functions::opchd;
    static constexpr auto process = &Functions::cnm16;
    // A real signal only needs half of its spectrum: 512 points have 257 bins here, but 512 in
    // ComplexObject.
    static long bins(long points) { return points / 2 + 1; }
};
struct ComplexObject {
    using Type = CoreAf32;
    using Functions = CoreCubr::Functions;
    static constexpr auto make = &Functions::af32p;
    static constexpr auto release = &Functions::af32d;
    static constexpr auto clear = &Functions::af32c;
    static constexpr auto join = &Functions::afchp;
    static constexpr auto leave = &Functions::afchd;
    static constexpr auto process = &Functions::cnm17;
    static long bins(long points) { return points; }
};

// A kernel that leaves the whole convolution to an object of the GPU bridge. The object takes blocks of
// `longestCall` samples.
template <class Kind, bool canShare>
class BridgeKernel final : public Kernel {
public:
    std::optional<long> init(const CoreFflc& section) override
    {
        bridge = section.bridge;
        longestCall = section.longestCall;
        // A block and a partition of `longestCall` samples convolve to 2 * longestCall - 1
        // samples, 511 for 256. With fewer points, the end would wrap around into the beginning.
        points = CoreButl::getp2(2 * longestCall - 1);
        // The partition count is rounded up: 1000 samples in blocks of 256 give 1255 / 256 = 4. An
        // empty response still gets one partition.
        BRIDGEEXTENSION sizes = {.iPartitions =
                                     std::max(1L, (section.secondLength + longestCall - 1) / longestCall),
                                 .iBlocksize = longestCall,
                                 .iMirror = points,
                                 .iBins = Kind::bins(points),
                                 .iIrlength = section.secondLength,
                                 .iPartsize = longestCall,
                                 .iFftsize = points};
        if (!bridge || !bridge->initd(0))
            return std::nullopt;
        typename Kind::Type* made = nullptr;
        const bool done = invoke(Kind::make, &sizes, &made);
        // Takes ownership before `done` is tested, so that a failed `make` goes through `release`
        // as well.
        object.reset(made,
                     [bridge = bridge](auto* object) { (bridge->operator->()->*Kind::release)(object); });
        if (!done)
            return std::nullopt;

        input.init_(section.pool, CorePool::doubles, longestCall, "CNV7");
        output.init_(section.pool, CorePool::doubles, longestCall, "CNV7");
        for (auto& ring : rings)
            ring.init_(section.pool, CorePool::doubles, 2 * points, "CNV0");
        return points;
    }

    void process(const CoreFfxt& call) override
    {
        const bool mono = canShare && call.mono;
        bool load = fresh || *call.responseChanged;
        // Channel 0 has to come first. In stereo it loads set 0 and `load` stays true, so that
        // channel 1 loads set 1. In mono, channel 0 already loads set 1, and channel 1 uses it
        // without loading again.
        for (int channel : {0, 1}) {
            CoreButl::movp0(longestCall, call.frames, input.data(), call.input[channel]);
            std::ranges::fill(output, 0.0);
            // The object has response sets 0 and 1 for the two channels, and clears `load` when set 1 is
            // loaded. A mono response only needs set 1.
            invoke(Kind::process, object.get(), input.data(), output.data(),
                   call.response[mono ? 0 : channel], rings[channel].data(), points, mono ? 1 : channel,
                   channel, &load, call.callOfPiece);
            std::copy_n(output.data(), call.frames, call.output[channel]);
            moveOn(rings[channel]);
        }
        // If the object didn't clear `load`, both flags stay set and the next call loads again.
        fresh = *call.responseChanged = load;
    }

    // The bridge's object always discards the response as well. Unless `responsesToo` is set, `process` loads
    // the response again.
    void clear(bool responsesToo) override
    {
        invoke(Kind::clear, object.get());
        for (auto& ring : rings)
            std::ranges::fill(ring, 0.0);
        // After a clear with `responsesToo`, nothing is loaded until the caller sets
        // `responseChanged`.
        fresh = !responsesToo;
    }

    long groupKey() const override { return canShare ? 2 * Kind::bins(points) : -1; }
    // `memory` is passed by address, so the bridge can hand back the sum through it. On failure,
    // `shared` and the members stay as they were.
    bool join(GroupRole role, CoreSptr<void>& shared, long size) override
    {
        void* memory = shared.get();
        if (!invoke(Kind::join, object.get(), &memory, static_cast<short>(role), size))
            return false;
        // The first section's object owns the group sum, and keeps it until the last section has released the
        // sum.
        ownsSum = role == GroupRole::first;
        // The deleter holds a reference to the object, so the object outlives its kernel if other
        // sections still use the sum.
        if (ownsSum)
            shared.reset(memory, [bridge = bridge, object = object](void*) { forget(bridge, object.get()); });
        groupSum = shared;
        return true;
    }
    // The other sections detach their objects at once. The first only drops its reference, and the
    // deleter from `join` detaches its object once no section holds the sum. A second call does
    // nothing.
    void leave() override
    {
        if (groupSum && !ownsSum)
            forget(bridge, object.get());
        groupSum.reset();
    }

private:
    // Static because the deleter of the group sum can run after this kernel is gone, so it can't
    // use `this`.
    static void forget(CoreCubr* bridge, typename Kind::Type* object)
    {
        (bridge->operator->()->*Kind::leave)(object);
    }

    // Arguments are passed by value, so the bridge can only return results through pointers such
    // as `&made` and `&load`.
    template <class Member, class... Arguments>
    auto invoke(Member function, Arguments... arguments) const
    {
        return (bridge->operator->()->*function)(arguments...);
    }

    // Shifts the sums in the upper half of the ring by `longestCall` samples. Clears the lower half: the
    // bridge's object also adds its output there, but this kernel doesn't need it.
    void moveOn(CoreArpl<double>& ring) const
    {
        // With 512 points and blocks of 256, the sums 256 to 511 move to 0 to 255, and zeros take
        // their place.
        double* sums = ring.data() + points;
        std::fill_n(ring.data(), points, 0.0);
        std::fill(std::copy(sums + longestCall, sums + points, sums), sums + points, 0.0);
    }

    CoreCubr* bridge = nullptr;
    long longestCall = 0;
    long points = 0;
    CoreSptr<typename Kind::Type> object;
    CoreArpl<double> input, output;
    CoreArpl<double> rings[2];
    CoreSptr<void> groupSum;
    bool ownsSum = false;
    bool fresh = true;
};

}

CoreOpti::Made CoreOpti::cns14()
{
    return std::make_unique<PartitionedKernel<BridgeSpectra>>();
}
// Without sharing, `groupKey` is -1 and a mono response is loaded into both sets.
CoreOpti::Made CoreOpti::cns15()
{
    return std::make_unique<BridgeKernel<RealObject, false>>();
}
CoreOpti::Made CoreOpti::cns16()
{
    return std::make_unique<BridgeKernel<RealObject, true>>();
}
CoreOpti::Made CoreOpti::cns17()
{
    return std::make_unique<BridgeKernel<ComplexObject, true>>();
}
