/*
 * Convolves on the CPU with packed spectra of doubles. PackedSpectra holds the spectra of the
 * responses and the running sums, and PartitionedKernel works on them. SingleKernel changes only
 * the partitioning, to one partition with a transform long enough for the whole result.
 * GroupKernel first convolves the response with those of the sync slots, then collects spectra in
 * a sum that its group shares. The sections of a group have to run in the order first, middle,
 * last for each call, because the first one overwrites what the sum held before.
 */
#include "CoreFrtf.h"
#include "CoreOpti.h"
#include "CoreVcsy.h"
#include "PartitionedKernel.h"
#include "SimdInterface.h"

namespace {

// Packed spectra of doubles. The CPU transforms and multiplies them.
class PackedSpectra {
public:
    using Value = double;

    bool init(const CoreFflc& section, long points, long partitions)
    {
        // A packed spectrum takes as many doubles as the transform has points, so samples and
        // spectrum fit the same row.
        stride = points;
        transform.init_(points);
        work.init_(section.pool, CorePool::doubles, points, "CNV4");
        // The arrays decay to pointers here, so the loop sets up the members themselves and not
        // copies.
        for (auto* arrays : {responses, sums})
            for (int channel : {0, 1})
                arrays[channel].init_(section.pool, CorePool::doubles, partitions * points, "CNV4");
        return true;
    }

    // The result lasts until the next call, which overwrites `work`.
    const double* analyse(const double* samples, long count)
    {
        analyse(samples, count, work.data());
        return work.data();
    }
    // Each partition is padded and transformed on its own: 1000 samples in partitions of 256 write
    // four spectra, the last from 232 samples. Rows after these keep their contents.
    void load(int channel, const double* samples, long length, long partitionLength)
    {
        double* to = responses[channel].data();
        for (long at = 0; at < length; at += partitionLength, to += stride)
            analyse(samples + at, std::min(partitionLength, length - at), to);
    }
    void multiplyAdd(const double* a, const double* b, double* sum) const
    {
        asmbridge_maaca(stride, a, b, sum);
    }
    // Transforms in place, so `spectrum` holds samples afterwards and can't be used as a spectrum
    // again.
    void addSamples(double* spectrum, double* to) const
    {
        transform.inverse(spectrum);
        aafi_(spectrum, to, static_cast<int>(stride));
    }

    double* response(int channel, long partition) const { return &responses[channel][partition * stride]; }
    double* sum(int channel, long partition) const { return &sums[channel][partition * stride]; }

    void clear(bool responsesToo)
    {
        for (int channel : {0, 1}) {
            std::ranges::fill(sums[channel], 0.0);
            if (responsesToo)
                std::ranges::fill(responses[channel], 0.0);
        }
    }

    long stride = 0;

private:
    void analyse(const double* samples, long count, double* spectrum) const
    {
        CoreButl::movp0(stride, count, spectrum, samples);
        transform.forward(spectrum);
    }

    CoreFrtf transform;
    CoreArpl<double> work;
    CoreArpl<double> responses[2], sums[2];
};

// A kernel that takes the whole response as a single partition.
class SingleKernel final : public PartitionedKernel<PackedSpectra> {
public:
    std::optional<long> init(const CoreFflc& section) override
    {
        const long length = std::max(section.secondLength, 1L);
        // A block of 256 samples and a response of 1000 convolve to 1255 samples. The transform
        // needs at least that many points, or the tail would wrap around. A larger `paddedLength`
        // takes precedence.
        const long room = section.longestCall + length - 1;
        return plan(section, length, CoreButl::getp2(std::max(section.paddedLength, room)));
    }
};

// Convolves a response with the responses in a range of sync slots.
class SyncedResponse {
public:
    void init(const CoreFflc& section)
    {
        // Leaves `slots` null, which makes `apply` return the response unchanged.
        if (!section.syncSlots || section.sync.empty())
            return;
        slots = section.syncSlots;
        range = section.sync;
        length = section.secondLength;
        // Convolving count + 1 responses of `length` samples gives (count + 1) * (length - 1) + 1
        // samples: 2 slots and 1000 samples need 3 * 999 + 1 = 2998. The inner maximum keeps the
        // size at 1 for an empty response.
        transform.init_(CoreButl::getp2((range.count() + 1) * std::max(length - 1, 0L) + 1));
        for (auto* array : {&result, &slotResponse})
            array->init_(section.pool, CorePool::doubles, transform.size(), "CNV4");
    }

    // Returns `response` convolved with the responses in the slots. Each slot has a sync offset: the result
    // leaves out as many samples at the beginning as these offsets add up to.
    const double* apply(const double* response, int channel)
    {
        if (!slots)
            return response;
        CoreButl::movp0(transform.size(), length, result.data(), response);
        transform.forward(result.data());
        long offset = 0;
        // The range includes its last slot.
        for (short slot = range.begin(); slot <= range.end(); ++slot) {
            if (!slots->begin(slot))
                continue;
            // A slot that delivers nothing changes neither the product nor the offset. `end__`
            // still has to follow, since `begin` succeeded.
            if (slots->get__(slot, channel, 0, length, transform.size(), slotResponse.data())) {
                transform.forward(slotResponse.data());
                ampfi(slotResponse.data(), result.data(), static_cast<int>(transform.size()));
                offset += slots->getof(slot);
            }
            slots->end__(slot);
        }
        transform.inverse(result.data());
        // The caller reads `length` samples from here, so the offset is limited to what leaves
        // that many: at most 3096 for a transform of 4096 and a length of 1000. The next `apply`
        // overwrites them.
        return result.data() + std::clamp(offset, 0L, transform.size() - length);
    }

private:
    CoreVcsy* slots = nullptr;    // null if there are no sync slots to read
    SyncRange range;
    long length = 0;
    CoreFrtf transform;
    CoreArpl<double> result, slotResponse;
};

// A kernel that can add its spectra to those of other sections in a group sum (see GroupRole), so that only
// the last section has to transform back.
class GroupKernel final : public PartitionedKernel<PackedSpectra> {
public:
    std::optional<long> init(const CoreFflc& section) override
    {
        pool = section.pool;
        // `loadResponses` goes through `sync`, so it is prepared before the base class sets up the
        // partitions.
        sync.init(section);
        return PartitionedKernel::init(section);
    }

    long groupKey() const override { return points; }
    // The first section has to join before the others, because it allocates the sum that they
    // receive through `shared`. The sum has room for two channels.
    bool join(GroupRole newRole, CoreSptr<void>& shared, long size) override
    {
        if (newRole == GroupRole::first) {
            auto made = std::make_shared<GroupSum>();
            made->init_(pool, CorePool::doubles, 2 * size, "CNV+");
            shared = made;
        }
        // The cast isn't checked, so `shared` must come from the `join` of a GroupKernel.
        groupSum = std::static_pointer_cast<GroupSum>(shared);
        role = newRole;
        return true;
    }
    void leave() override
    {
        groupSum.reset();
        role = GroupRole::alone;
    }

private:
    using GroupSum = CoreArpl<double>;

    // `apply` reuses its buffer, so each channel is loaded before the next is prepared. In mono
    // only channel 0 is loaded, and `responseOf` directs both channels to it.
    void loadResponses(const CoreFfxt& call) override
    {
        for (int channel = 0; channel < (call.mono ? 1 : 2); ++channel)
            spectra.load(channel, sync.apply(call.response[channel], channel), responseLength,
                         partitionLength);
    }
    int responseOf(const CoreFfxt& call, int channel) const override { return call.mono ? 0 : channel; }

    // Returns whether this section has to transform `spectrum` back itself. For the last section,
    // `spectrum` then includes the group sum.
    bool isHeard(const CoreFfxt& call, int channel, double* spectrum) override
    {
        // Each call of a piece has its own two spectra. With 512 points and a `size` of 2048, the
        // sum holds 4096 doubles: call 3, channel 1 starts at 3584 and just fits, while call 4
        // would start at 4096 and is put out separately.
        const long at = (2 * call.callOfPiece + channel) * points;
        if (!groupSum || at + points > groupSum->size())
            return true;    // without a group, each section puts out its own sound
        double* shared = groupSum->data() + at;
        const int count = static_cast<int>(points);
        switch (role) {
        case GroupRole::first:
            std::copy_n(spectrum, count, shared);
            return false;
        case GroupRole::middle:
            aafi_(spectrum, shared, count);
            return false;
        case GroupRole::last:
            aafi_(shared, spectrum, count);
            return true;
        case GroupRole::alone:
            return true;
        }
        return true;
    }

    CoreSptr<CorePool> pool;
    SyncedResponse sync;
    CoreSptr<GroupSum> groupSum;
    GroupRole role = GroupRole::alone;
};

}

CoreOpti::Made CoreOpti::cns10()
{
    return std::make_unique<SingleKernel>();
}
CoreOpti::Made CoreOpti::cns11()
{
    return std::make_unique<PartitionedKernel<PackedSpectra>>();
}
CoreOpti::Made CoreOpti::cns12()
{
    return std::make_unique<GroupKernel>();
}
