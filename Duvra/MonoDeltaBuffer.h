#pragma once

#include <vector>

// The ring buffer between a caller with blocks of any size and a processor that takes multiples of a fixed
// number of samples. The processor's output replaces its input in the ring. The caller reads each sample with
// a delay of `delay` samples, so that the processor has replaced it by then.
template <typename Sample>
class MonoDeltaBuffer {
public:
    // `blockSize` is the size of the caller's largest block. The processor takes multiples of `blockLength`
    // samples.
    MonoDeltaBuffer(int blockSize, int blockLength)
        : delay(blockLength + 1), ring(blockSize + delay), writeIndex(delay), returnIndex(delay)
    {
    }

    void write(const double* samples, int count)
    {
        for (int i = 0; i < count; ++i)
            ring[advance(writeIndex)] = static_cast<Sample>(samples[i]);
        pending += count;
    }

    // Copies the oldest samples that giveBack hasn't replaced yet. If the processor returned fewer samples
    // than it took, it therefore gets its last input samples again.
    void feed(Sample* samples, int count) const
    {
        for (int i = 0, index = returnIndex; i < count; ++i)
            samples[i] = ring[advance(index)];
    }

    // Replaces the oldest unprocessed samples by the processor's output.
    void giveBack(const Sample* samples, int count)
    {
        for (int i = 0; i < count; ++i)
            ring[advance(returnIndex)] = samples[i];
        pending -= count;
    }

    void read(double* samples, int count)
    {
        for (int i = 0; i < count; ++i)
            samples[i] = ring[advance(readIndex)];
    }

    int pending = 0;    // number of written samples that the processor's output hasn't replaced yet
    const int delay;

private:
    int advance(int& index) const
    {
        return index = index + 1 < static_cast<int>(ring.size()) ? index + 1 : 0;
    }

    std::vector<Sample> ring;
    // Each index is the place in the ring that was used last.
    int writeIndex;
    int readIndex = 0;
    int returnIndex;
};
