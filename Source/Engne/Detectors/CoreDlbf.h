#pragma once

#include "CoreArpl.h"

#include <vector>

// One channel's delay line, in whole samples. A ring with a fade length blends from the old delay to a new
// one over that many samples, less one. Its owner keeps all calls apart.
class CoreDlbf {
public:
    CoreDlbf(const CoreSptr<CorePool>& pool, long longestDelay, int fadeSamples = 0);

    void setrp(long delaySamples);    // ignores a delay beyond the longest
    void clean();                     // silences the line but keeps the delay

    double prcdb(double sample)    // takes a sample and answers the delayed one
    {
        ring[writePosition] = sample;
        step(writePosition);
        const double delayed = ring[readPosition];
        step(readPosition);
        if (fadeStepsLeft == 0)
            return delayed;

        const Old mix = faded({delayed, 0});
        return mix.sample + mix.shareOfInput * sample;
    }
    void prcss(double& sample) { sample = prcdb(sample); }

private:
    // One sample of what the line would have gone on to give without the change of delay. Where the signal
    // was not delayed, that is the input which is still to come.
    struct Old {
        double sample;
        double shareOfInput;
    };

    void step(int& position) const { position = position + 1 < ring.size() ? position + 1 : 0; }
    Old faded(Old stream);    // one step of the running fade
    void rememberOldStream();

    CoreArpl<double> ring;
    int writePosition = 0;
    int readPosition = 0;

    int fadeSamples;
    int fadeStepsLeft = 0;    // also the place of the next old sample, from the last to the first
    std::vector<Old> oldStream;
    std::vector<Old> nextOldStream;    // apart, because a running fade is still read while it is made
};

// A plain delay of a few channels.
class CoreDlys {
public:
    CoreDlys(CoreSptr<CorePool> pool, int channels) : pool(std::move(pool)), channels(channels) {}

    void setvl(long delaySamples);    // before the first sample; starts from silence
    void clean()
    {
        for (CoreDlbf& line : lines)
            line.clean();
    }

    void prcss(double& left, double& right)
    {
        lines[0].prcss(left);
        lines[1].prcss(right);
    }
    double prcss(int channel, double sample) { return lines[channel].prcdb(sample); }
    float prcss(int channel, float sample) { return static_cast<float>(lines[channel].prcdb(sample)); }

private:
    CoreSptr<CorePool> pool;
    int channels;
    std::vector<CoreDlbf> lines;
};
