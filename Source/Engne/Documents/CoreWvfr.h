#pragma once

#include "CoreArry.h"
#include "CoreFsys.h"
#include "DataRtcv.h"

#include <memory>

// Reads a plain or archived wave file. It may be WAV or Wave64, with integers of 8, 16 or 24 bits or floats
// of 32 or 64 bits. Samples are returned as doubles, at the file's own rate or converted to another. While no
// file is open, channels, rates and numbers of frames are -1.
class CoreWvfr {
public:
    static constexpr int iCfilebufferdim = 1024;

    explicit CoreWvfr(CoreSptr<CoreFsys> files, bool loadWhole = false);
    ~CoreWvfr();

    // Sets the sample rate to which files are converted, from the next open_ on; 0: no conversion. Only rates
    // that DataRtcv lists can be converted.
    void setfr(int rate, bool = true);
    void set32(bool on) { singlePrecision = on; }    // rounds 64-bit samples to 32 bits

    // Returns false if the file can't be read, or is empty. With `strict`, throws an empty text instead.
    bool open_(const CoreAnsx& name, bool strict);
    void close();
    const char* problem() const { return whyNot; }    // returns why open_ failed, as in "is not there"

    short getca() const;     // returns the number of channels
    int getrr() const;       // returns the file's rate in Hz
    int getrt() const;       // returns the rate of the samples from getdt
    double getrc() const;    // returns getrt / getrr; 1 without conversion
    bool isdbl() const;      // returns whether the file has 64-bit samples
    // Returns the number of frames: in the file if `raw`, else after conversion, rounded down.
    long getdr(bool raw) const;
    long getdw() const;    // returns an upper limit for the number of frames from getdt
    // Reads the next frames, and returns how many there were. `right` stays unchanged if the file has one
    // channel. Throws an empty text if the file can't be read to its end.
    long getdt(long count, double* left, double* right);

    // Reads the first channel of a wave file on disk. The file may have no samples. Returns false if the file
    // can't be used.
    static bool debgr(const CoreAnsx& path, CoreArry<double>& samples, int& rate);

private:
    struct SoundFile;

    long readFrames(double* interleaved, long frames);
    long convertFrames(double* interleaved, long frames);

    const CoreSptr<CoreFsys> files;
    const bool loadWhole;
    int targetRate = 0;
    bool singlePrecision = false;
    bool mayBeEmpty = false;
    const char* whyNot = "";
    std::unique_ptr<SoundFile> file;
    std::unique_ptr<CoreRtcv> converter;
    long delivered = 0;
};
