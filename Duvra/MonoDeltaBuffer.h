#pragma once

#include <vector>

// The ring between a caller with blocks of any size and a processor that takes a fixed number of samples. The
// processor's output replaces its input in the ring, and the caller reads `delay` samples behind what he
// writes: far enough to find only processed samples there.
template <typename Sample>
class MonoDeltaBuffer {
public:
    MonoDeltaBuffer(int blockSize, int blockLength)    // the caller's largest block, the processor's unit
        : delay(blockLength + 1), ring(blockSize + delay), writeIndex(delay), returnIndex(delay)
    {
    }

    void write(const double* samples, int count)
    {
        for (int i = 0; i < count; ++i)
            ring[advance(writeIndex)] = static_cast<Sample>(samples[i]);
        pending += count;
    }

    // The processor's next input. When it returns fewer samples than it took, it takes the last ones again.
    void feed(Sample* samples, int count) const
    {
        for (int i = 0, index = returnIndex; i < count; ++i)
            samples[i] = ring[advance(index)];
    }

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

    int pending = 0;    // samples written that no output has replaced yet
    const int delay;

private:
    int advance(int& index) const
    {
        return index = index + 1 < static_cast<int>(ring.size()) ? index + 1 : 0;
    }

    std::vector<Sample> ring;
    int writeIndex;    // each index is the slot used last
    int readIndex = 0;
    int returnIndex;
};
