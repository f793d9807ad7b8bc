#pragma once

#include "CoreArry.h"
#include "CoreFsys.h"
#include "DataRtcv.h"

#include <memory>

// Reads a wave file or archive item: WAV or Wave64, integers of 8, 16 and 24 bits or floats of 32 and 64.
// Samples come as doubles, in the file's own rate or converted. Everything answers -1 while nothing is open.
class CoreWvfr {
public:
    static constexpr int iCfilebufferdim = 1024;

    explicit CoreWvfr(CoreSptr<CoreFsys> files, bool loadWhole = false);
    ~CoreWvfr();

    void setfr(int rate, bool = true);               // converts what is opened from now on; below 1 nothing
    void set32(bool on) { singlePrecision = on; }    // rounds 64-bit samples to 32 bits

    // When strict, it throws an empty text instead of answering false.
    bool open_(const CoreAnsx& name, bool strict);
    void close();
    const char* problem() const { return whyNot; }    // of the last file that wasn't opened: "is not there"

    short getca() const;           // channels
    int getrr() const;             // the file's rate
    int getrt() const;             // the rate of what is delivered
    double getrc() const;          // how the second relates to the first; 1 without conversion
    bool isdbl() const;            // does it hold 64-bit samples?
    long getdr(bool raw) const;    // frames in the file, or delivered (rounded down)
    long getdw() const;            // room that the arrays of getdt need for all of it
    // Reads on and answers how many frames there were. The right channel is left alone when the file has one.
    // Throws an empty text when the file can't be read to its end.
    long getdt(long count, double* left, double* right);

    // The first channel of a plain file, which may hold nothing. False without a file (then the rate is -1)
    // or a usable rate.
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
