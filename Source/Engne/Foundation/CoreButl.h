#pragma once

#include "CoreAnsx.h"
#include "CoreArry.h"

#include <bit>
#include <cstdint>
#include <vector>

// The utilities that everybody uses, by theme: numbers, samples and curves, text, paths, files.
class CoreButl {
public:
    // Constants
    static constexpr double dCpi = 3.141592653589793;
    static constexpr double dCsqrt2 = 1.4142135623730951;
    static constexpr double dClog2fact = 1.4426950408889634;    // 1 / ln 2
    static constexpr double dCdbmin = -192.64;                  // the lowest level that is reported, in dB
    static constexpr double dCdbfact = 0.005191029900332226;    // maps levels from dCdbmin to 0 onto 0 to 1
    static constexpr double dCu = 1000000.0;                    // microseconds in a second
    static constexpr double dCsecondsperday = 86400.0;
    static constexpr double dCmidifactor = 1.0 / 127.0;
    static constexpr double dCsortscale = 10000.0;    // lifts values above 0 before they become sort keys
    static constexpr double dCnoisefloorsynchronization = -60.0;
    static constexpr double dCrangesynchronization = 30.0;
    static constexpr double dCsinermsadjustment = 0.0;
    static constexpr double iCnotcacheddouble = 10000000.0;    // no value is cached yet
    static constexpr int iCdefaultrate = 44100;
    static constexpr int iCdispprecision = 100;      // milliseconds
    static constexpr int iCwaitprecision = 10;       // milliseconds
    static constexpr const char* sCnull = "NULL";    // a name that is not set
    static constexpr const char* sCextwav = ".WAV";
    static constexpr const char* sCextxml = ".XML";
    static constexpr const char* sCextcsv = ".CSV";
    static constexpr const char* sCextv2p = ".V2P";
    static constexpr const char* sCextv2s = ".V2S";
    static constexpr const char* sCextv2k = ".V2K";
    static constexpr const char* bCnameseparator = "_";
    static constexpr const char* bCaddressseparator = ".";
    static constexpr const char* bCreplaceseparator = "$";
    static constexpr const char* bCportseparator = ":";

    // Numbers
    template <class T>
    static T min__(T a, T b)    // with a NaN, b
    {
        return a < b ? a : b;
    }
    template <class T>
    static T max__(T a, T b)
    {
        return a > b ? a : b;
    }
    static long getp2(long n);    // the next power of two from 2 on, n itself when it is one; 0 below 1
    static int geto2(long n);     // its exponent; 0 below 1
    static int setmn(int n, int multiple);    // n rounded up to a multiple
    static long tpfup(int rate,
                      long microseconds);    // whole samples of a time; times of 0 or less stay as they are
    static double tpfud(int rate, long microseconds);     // the same, with its fraction
    static double upftp(int rate, long samples);          // the time of samples in microseconds
    static int toint(double number);                      // toward zero, saturating; NaN is 0
    static long tolng(double number);                     // the same
    static void srnd_();                                  // seeds the random numbers from the clock
    static int getrn(int n);                              // a random number from 0 to n - 1
    static double divmg(double a, double b, double k);    // how the mix of a and b relates to a
    static bool isnul(double value)                       // 0 or subnormal
    {
        constexpr uint64_t exponentBits = 0x7ff0'0000'0000'0000;
        return (std::bit_cast<uint64_t>(value) & exponentBits) == 0;
    }
    static double flush(double value) { return isnul(value) ? 0.0 : value; }
    static void prdex(const CoreArry<double>& roots,
                      CoreArry<double>& polynomial);    // rising powers, leading 1

    // Samples and curves
    static void setp0(long n, double* to);
    static void movp0(long n, double* to, const double* from);
    static void movp0(long size, long n, double* to,
                      const double* from);    // zeroes what follows, up to size
    static void movp0(long size, long n, double* to, const double* from, double gain);
    static void movp0(long lead, long size, long n, double* to,
                      const double* from);                            // at `lead`, with zeros around it
    static double getgn(const double* values, long start, long n);    // the largest magnitude
    static long gettg(double* const* channels, short channel, long start, long count,
                      double threshold);    // samples above it
    // The value at a position of a curve whose points lie `step` apart; `next` becomes the point it moves to.
    static double envsv(double position, int count, const double* values, double step, double& next,
                        bool skipFirst);
    // Fills a fade from 1 to 0, or rising. Shapes: to 1 linear, to 19 its powers, 20 to 30 decibels, from 31
    // windows.
    static void fdecc(long n, double* values, short shape, bool rising);
    static void fdecc(long n, double* values) { fdecc(n, values, 1, true); }
    static void cfdcc(long n, double* values);    // 1 minus each value
    static void windw(double* values, long n,
                      short type);    // multiplies by a window: 0 Hann, 1 Hamming, 4 with 11 terms
    static void whtns(double* values, int count, double amplitude);    // white noise
    // Fades the ends of a row of magnitudes, in decibels, towards its level at a reference point (0: in the
    // middle).
    static void fixbd(double* values, int n, double fraction, int reference);

    // Text
    static CoreAnsx intas(int number) { return number; }
    static CoreAnsx dotas(double number) { return number; }
    static CoreAnsx disps(const CoreAnsx& value);    // as shown: "0 " for no value
    static CoreAnsx getnv(const CoreAnsx& value);    // "NULL" for no value
    static CoreAnsx getky(const CoreAnsx& name);    // a name as a key: trimmed, upper case; no value is empty
    static CoreAnsx getby(double bytes);            // as in "1.5 MB"
    static CoreAnsx order(double value,
                          double offset);    // a key whose text order is the order of the numbers
    static CoreAnsx safes(const char* buffer, int size);    // from a buffer that may lack its final zero
    static CoreAnsx sbstr(const CoreAnsx& text, int start,
                          int count);    // " " past the end; a count below 1 takes the rest
    static CoreAnsx lpad_(const CoreAnsx& text, int width, char fill);    // cut, or filled on the left
    static CoreAnsx rpad_(const CoreAnsx& text, int width, char fill);
    static CoreAnsx cpad_(const CoreAnsx& text, int width, char fill);
    static CoreAnsx getcn(const CoreAnsx& text, int width);    // centred by blanks in front
    static CoreAnsx rplce(const CoreAnsx& text, const CoreAnsx& what, const CoreAnsx& by);
    static void spltb(const CoreAnsx& text, const CoreAnsx& separator, std::vector<CoreAnsx>& parts);
    static void split(const CoreAnsx& text, const CoreAnsx& separator,
                      std::vector<CoreAnsx>& pieces);    // ends at an empty piece
    // Which entry a value is: the equal text, or the nearest number. When there is none -1, or 0 without
    // `minusOne`.
    static int getci(const CoreAnsx& value, int count, const CoreAnsx* list, bool numeric, bool minusOne);

    // Paths
    static CoreAnsx ffpen(const CoreAnsx& path);    // with "/" for "\"
    static CoreAnsx getpt(const CoreAnsx& path);    // the folder, with its last separator
    static CoreAnsx getfn(const CoreAnsx& path, bool withoutExtension);
    static CoreAnsx getfx(const CoreAnsx& path);    // the extension with its dot, in upper case
    static CoreAnsx setfx(const CoreAnsx& path,
                          const CoreAnsx& extension);    // written in lower case; empty removes it
    static CoreAnsx rnfle(const CoreAnsx& path, const CoreAnsx& suffix,
                          bool nameOnly);                         // the suffix before the extension
    static CoreAnsx getvs(const CoreAnsx& name, short digits);    // the next version: name_01, name_02…

    // Files; the writers answer whether they succeeded
    static CoreAnsx getas(const CoreAnsx& path);    // the whole file, "0" when it can't be opened
    static bool setas(const CoreAnsx& path, const CoreAnsx& text,
                      bool append = false);    // the text and a line feed; never appends
    static bool svatx(const CoreAnsx& path, const CoreAnsx& text,
                      bool append = false);    // the same, behind the XML header lines
    static bool logas(const CoreAnsx& path, const CoreAnsx& text, bool append);
    static bool logbu(const CoreAnsx& path, const void* buffer, long size, bool append);
};
