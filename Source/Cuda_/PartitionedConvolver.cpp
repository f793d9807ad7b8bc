/*
 * Convolves block by block on the device. For each block, `run` has the input transformed and its
 * products with the partitions added to a ring of spectra. The spectrum that is then complete goes
 * to the group sum, or back to the host, where `putOut` overlaps it with earlier output. Both
 * channels share one cursor, which moves on after accumulator set 1, so that channel must come
 * second. After a failure, a later block starts from cleared buffers and reloads the responses.
 */
#include "PartitionedConvolver.h"

#include "CoreKern.h"

#include <algorithm>

PartitionedConvolver::PartitionedConvolver(const BRIDGEEXTENSION& sizes,
                                           std::unique_ptr<RowTransform> transform)
    : sizes(sizes), transform(std::move(transform)),
      hostRows(hostFloats((sizes.iPartitions + 1) * sizes.iBins * 2))
{
    for (Response& response : responses)
        response.rows = deviceSpectra((sizes.iPartitions + 1) * sizes.iBins);
    for (DeviceSpectra& ring : accumulators)
        ring = deviceSpectra(sizes.iPartitions * sizes.iBins);

    // The parameter `transform` has been moved from, so only `this->transform` can be used here.
    valid = this->transform->isvld() && hostRows && hostRowsCopied.isvld() && responses[0].rows &&
            responses[1].rows && accumulators[0] && accumulators[1] && ipurg();
    healthy = valid;
}

PartitionedConvolver::~PartitionedConvolver()
{
    // Queued work may still use the buffers that the members free next.
    synch(stream);
}

bool PartitionedConvolver::ipurg()
{
    bool done = true;
    for (const Response& response : responses)
        done = done && response.rows &&
               memzr(response.rows.get(), (sizes.iPartitions + 1) * sizes.iBins, stream);
    for (const DeviceSpectra& ring : accumulators)
        done = done && ring && memzr(ring.get(), sizes.iPartitions * sizes.iBins, stream);
    return done;
}

bool PartitionedConvolver::startAfresh()
{
    // Cleared responses would give silence, so `transformInput` must load each one again, even if
    // `*load` is false.
    responses[0].lost = responses[1].lost = true;
    return valid && ipurg();
}

bool PartitionedConvolver::planc(void** data, short mode, long count)
{
    delpc();
    if (mode == opensSum) {
        ownSum = deviceSpectra(count);
        *data = ownSum.get();
    }
    // If the allocation for mode 0 failed, `*data` is null here, and the object stays alone, as
    // `delpc` left it.
    if (mode < opensSum || mode > alone || (mode != alone && !*data))
        return false;

    role = Role(mode);
    groupSum = static_cast<float2*>(*data);
    groupSumSize = count;
    return true;
}

void PartitionedConvolver::delpc()
{
    synch(stream);
    ownSum.reset();
    groupSum = nullptr;
    groupSumSize = 0;
    role = alone;
}

float2* PartitionedConvolver::placeInSum(const ChannelBlock& block) const
{
    // With 513 bins, pair 1 and set 1, the place is 3 * 513 = 1539, which needs a sum of at least
    // 2052 values. Without a group, the size is 0, so no place fits.
    const long place = (block.accumulatorSet + 2 * block.pair) * sizes.iBins;
    return block.pair >= 0 && place + sizes.iBins <= groupSumSize ? groupSum + place : nullptr;
}

void PartitionedConvolver::run(const ChannelBlock& block, Role as, int poll)
{
    healthy = convolve(block, as, poll);

    if (as == endsSum || as == alone)
        putOut(block);
    else if (as == opensSum)
        std::fill_n(block.out, sizes.iBlocksize, 0.0);

    if (block.accumulatorSet == 1 && ++cursor >= sizes.iPartitions)
        cursor = 0;
}

bool PartitionedConvolver::convolve(const ChannelBlock& block, Role as, int poll)
{
    const int bins = sizes.iBins;
    float2* const sum = as == alone ? nullptr : placeInSum(block);
    if (as != alone && !sum)
        return false;
    if (as == opensSum && !memzr(sum, bins, stream))
        return false;

    if (!healthy && !startAfresh())
        return false;
    float2* const input = responses[block.responseSet].rows.get();
    float2* const ring = accumulators[block.accumulatorSet].get();
    float2* const due = ring + long(cursor) * bins;
    if (!transformInput(block) || !muacp(input, input + bins, ring, bins, sizes.iPartitions, cursor, stream))
        return false;

    // Once multiplied, the input's row is free, so `fetch` uses it for the output samples.
    const bool passedOn = as == alone     ? fetch(due, input, poll)
                          : as == endsSum ? addfl(sum, due, bins, stream) && fetch(due, input, poll)
                                          : addfl(due, sum, bins, stream);
    // Clears the row even if passing it on failed, because products for a later block are added to
    // it next.
    return memzr(due, bins, stream) && passedOn;
}

bool PartitionedConvolver::transformInput(const ChannelBlock& block)
{
    // An earlier copy may still be reading `hostRows`, since the roles without output don't wait
    // for the device.
    if (!hostRowsCopied.wait(briefPoll))
        return false;

    Response& response = responses[block.responseSet];
    const bool loads = *block.load || response.lost;
    const long rows = loads ? sizes.iPartitions + 1 : 1;
    std::fill_n(hostRows.get(), rows * sizes.iBins * 2, 0.0f);
    const auto write = [&](const double* samples, long count, long row) {
        float* const to = hostRows.get() + row * sizes.iBins * 2;
        for (long i = 0; i < count; ++i)
            to[i * transform->floatsPerSample] = float(samples[i]);
    };

    write(block.in, sizes.iBlocksize, 0);
    if (loads) {
        // A response of 1000 samples in partitions of 256 fills rows with 256, 256, 256 and 232
        // samples. For a row past its end, the count isn't positive, and the row stays zero.
        for (long start = 0, row = 1; row < rows; ++row, start += sizes.iPartsize)
            write(block.response + start, std::min(sizes.iPartsize, sizes.iIrlength - start), row);
        // If the copy below fails, `startAfresh` sets this again.
        response.lost = false;
        if (block.responseSet == 1)
            *block.load = false;
    }

    return cudaMemcpyAsync(response.rows.get(), hostRows.get(), rows * sizes.iBins * sizeof(float2),
                           cudaMemcpyHostToDevice, stream) == cudaSuccess &&
           hostRowsCopied.set(stream) && transform->forward(response.rows.get(), loads);
}

bool PartitionedConvolver::fetch(float2* spectrum, float2* row, int poll)
{
    return transform->inverse(spectrum, row) &&
           cudaMemcpyAsync(hostRows.get(), row, sizes.iBins * sizeof(float2), cudaMemcpyDeviceToHost,
                           stream) == cudaSuccess &&
           hostRowsCopied.set(stream) && (poll ? hostRowsCopied.wait(poll) : synch(stream));
}

void PartitionedConvolver::putOut(const ChannelBlock& block) const
{
    double* const ring = block.ring + block.position;
    double* const mirror = ring - sizes.iMirror;

    if (healthy) {
        for (long i = 0; i < sizes.iFftsize; ++i) {
            const double sample = double(hostRows[i * transform->floatsPerSample]) / sizes.iFftsize;
            ring[i] += sample;
            mirror[i] += sample;
        }
    } else {
        std::fill_n(ring, sizes.iBlocksize, 0.0);
    }

    std::copy_n(ring, sizes.iBlocksize, block.out);
    // Empties both copies of the samples just returned, as later output is added to whatever the
    // ring holds.
    std::fill_n(ring, sizes.iBlocksize, 0.0);
    std::fill_n(mirror, sizes.iBlocksize, 0.0);
}
