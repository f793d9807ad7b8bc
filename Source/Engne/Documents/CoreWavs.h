#pragma once

#include "CoreAnsx.h"
#include "CoreArry.h"

#include <string>

// A wave file being written in memory: float samples behind a RIFF header of 44 bytes or a Wave64 one of 104.
class CoreWavs {
public:
    CoreWavs(short channels, int rate, long frames, bool doubles, bool wave64);

    // The next frames; what exceeds the file is dropped.
    void setdt(long count, const double* left, const double* right);
    long getmd() const
    {
        return static_cast<long>(header.size() + data.size());
    }                                          // bytes of the whole image
    void wrtmm(char* buffer) const;            // all of them
    bool save_(const CoreAnsx& path) const;    // false too when a RIFF file can't be that long

private:
    const short channels;
    const bool doubles;
    const bool wave64;
    std::string header;
    std::string data;
    size_t written = 0;
};

// Writes samples as a wave file in one call, replacing any of that name. False when that failed.
class CoreWvfw {
public:
    static bool exprt(const CoreAnsx& path, short channels, int rate, long frames, const double* left,
                      const double* right, bool doubles);
    // One channel of 64-bit samples.
    static bool debgf(const CoreAnsx& path, const CoreArry<double>& values, int rate);
};
