#pragma once

#include "CoreAnsx.h"
#include "CoreArry.h"

#include <string>

// Makes a wave file in memory: float samples after a RIFF header of 44 bytes or a Wave64 header of 104 bytes.
class CoreWavs {
public:
    CoreWavs(short channels, int rate, long frames, bool doubles, bool wave64);

    // Writes the next frames; ignores those beyond the length of the file.
    void setdt(long count, const double* left, const double* right);
    // Returns the size of the whole file in bytes.
    long getmd() const { return static_cast<long>(header.size() + data.size()); }
    void wrtmm(char* buffer) const;    // copies the whole file to a buffer
    // Writes the file. Returns false on failure, also for a RIFF file above 4 GB.
    bool save_(const CoreAnsx& path) const;

private:
    const short channels;
    const bool doubles;
    const bool wave64;
    std::string header;
    std::string data;
    size_t written = 0;
};

// Writes a whole wave file in one call, in place of an older one. Both operations return whether that
// succeeded.
class CoreWvfw {
public:
    static bool exprt(const CoreAnsx& path, short channels, int rate, long frames, const double* left,
                      const double* right, bool doubles);
    // Writes one channel of 64-bit samples.
    static bool debgf(const CoreAnsx& path, const CoreArry<double>& values, int rate);
};
