/*
 * Writes sounds, reads them back and compares formats, lengths, rates and samples, including files
 * that are refused, cut short or damaged. Rate conversion is judged by calculation: a sine is
 * written at one rate, read at another, and its level and single samples are compared with the
 * same sine computed at the target rate. The file systems of these tests share one pool, and the
 * sounds lie in a temporary folder or in an entry held in memory. The last test does the same
 * round trip for samples stored as text.
 */
#include "CoreRcsv.h"
#include "CoreWavs.h"
#include "CoreWvfr.h"
#include "Files.h"
#include "TemporaryFolder.h"

#include <cmath>
#include <complex>
#include <gtest/gtest.h>
#include <numbers>
#include <random>
#include <sndfile.h>
#include <vector>

namespace {

const auto pool = std::make_shared<CorePool>();

std::vector<double> sine(double frequency, int rate, long frames)
{
    // The phase follows from the index rather than from a running sum, so rounding errors don't
    // grow. It starts at zero at each rate, which lets two rates be compared sample by sample.
    std::vector<double> samples(frames);
    for (long i = 0; i < frames; ++i)
        samples[i] = 0.5 * std::sin(2 * std::numbers::pi * frequency * i / rate);
    return samples;
}

// Returns the amplitude of one frequency, through a window that suppresses the neighbouring frequencies.
double level(const std::vector<double>& samples, double frequency, int rate)
{
    // The window starts as ones and is shaped in place.
    std::vector<double> window(samples.size(), 1.0);
    CoreRtcv::flblk(window.size(), window.data(), 1, false);
    std::complex<double> sum = 0;
    double weight = 0;
    for (size_t i = 0; i < samples.size(); ++i) {
        // Turning the samples backwards at the wanted frequency brings that frequency to a
        // standstill, so it adds up while others cancel out.
        sum += samples[i] * window[i] * std::polar(1.0, -2 * std::numbers::pi * frequency * i / rate);
        weight += window[i];
    }
    // A real sine puts half its amplitude on the positive frequency, hence the factor 2. With an
    // amplitude of 0.5 the sum is about 0.25 times the weight, and the result is 0.5 again.
    return 2 * std::abs(sum) / weight;
}

std::vector<double> readAt(const CoreAnsx& path, int rate)
{
    CoreWvfr reader(std::make_shared<CoreFsys>(pool));
    // The rate is requested before opening; getrt then tells this rate, not that of the file.
    reader.setfr(rate);
    reader.open_(path, true);
    EXPECT_EQ(reader.getrt(), rate);
    // The buffer is made as large as getdw asks, then cut to the frames that getdt delivered. The
    // length told by getdr may be off by one frame, because a converted length is seldom a whole
    // number.
    std::vector<double> samples(reader.getdw());
    samples.resize(reader.getdt(samples.size(), samples.data(), nullptr));
    EXPECT_LE(std::abs(static_cast<long>(samples.size()) - reader.getdr(false)), 1);
    return samples;
}

}

TEST(WaveFile, everyFormatIsReadAsItWasWritten)
{
    TemporaryFolder folder;
    const std::vector<double> left = {0, 0.5, -0.25, 1}, right = {1, -1, 0.125, 0};
    const auto files = std::make_shared<CoreFsys>(pool, folder / "");
    for (const bool doubles : {false, true})
        for (const bool wave64 : {false, true})
            for (const short channels : {1, 2}) {
                CoreWavs image(channels, 48000, 4, doubles, wave64);
                // The second call offers nine frames, but the image has room for one after the
                // first three. It must take just that one, as the arrays end there too.
                image.setdt(3, left.data(), right.data());
                image.setdt(9, left.data() + 3, right.data() + 3);
                // Header plus samples: plain mono floats give 44 + 4 * 1 * 4 = 60 bytes, Wave64
                // stereo doubles 104 + 4 * 2 * 8 = 168.
                EXPECT_EQ(image.getmd(), (wave64 ? 104 : 44) + 4 * channels * (doubles ? 8 : 4));
                ASSERT_TRUE(image.save_(folder / "a.wav"));

                CoreWvfr reader(files, doubles);
                // The name differs in case from the saved one, and must be found all the same.
                ASSERT_TRUE(reader.open_("A.WAV", true));
                EXPECT_EQ(reader.getca(), channels);
                EXPECT_EQ(reader.getrt(), 48000);
                EXPECT_EQ(reader.getdr(true), 4);
                EXPECT_EQ(reader.isdbl(), doubles);
                // The sevens show whether a mono file leaves the right buffer untouched.
                std::vector<double> l(4), r(4, 7.0);
                EXPECT_EQ(reader.getdt(100, l.data(), r.data()), 4);
                EXPECT_EQ(l, left);
                EXPECT_EQ(r, channels == 2 ? right : std::vector<double>(4, 7.0));
            }
}

TEST(WaveFile, integersAreReadAndOtherFormatsRefused)
{
    TemporaryFolder folder;
    struct Case {
        int format;
        bool read;
    };
    for (const Case& c : {Case{SF_FORMAT_WAV | SF_FORMAT_PCM_U8, true},
                          {SF_FORMAT_WAV | SF_FORMAT_PCM_16, true},
                          {SF_FORMAT_W64 | SF_FORMAT_PCM_24, true},
                          {SF_FORMAT_WAV | SF_FORMAT_ALAW, false},
                          {SF_FORMAT_AIFF | SF_FORMAT_PCM_16, false}}) {
        SF_INFO about{
            .frames = 0, .samplerate = 8000, .channels = 1, .format = c.format, .sections = 0, .seekable = 0};
        SNDFILE* file = sf_open((folder / "i.wav").c_str(), SFM_WRITE, &about);
        const double samples[] = {0.5, -0.5};
        sf_write_double(file, samples, 2);
        sf_close(file);

        CoreArry<double> values;
        int rate;
        // The rate has no value before the call, so a refusal must set it to -1 itself. The
        // tolerance of 0.01 leaves room for 8-bit samples, whose steps are 1/128, about 0.008.
        EXPECT_EQ(CoreWvfr::debgr(folder / "i.wav", values, rate), c.read) << std::hex << c.format;
        EXPECT_EQ(rate, c.read ? 8000 : -1);
        EXPECT_NEAR(values[1], c.read ? -0.5 : 0, 0.01);
    }
    // A file without frames is valid for debgr, which must also empty the array of three, but
    // open_ refuses it.
    CoreWvfw::exprt(folder / "empty.wav", 1, 48000, 0, nullptr, nullptr, true);
    CoreArry<double> values(3);
    int rate = 0;
    EXPECT_TRUE(CoreWvfr::debgr(folder / "empty.wav", values, rate));
    EXPECT_EQ(rate, 48000);
    EXPECT_EQ(values.size(), 0u);

    CoreWvfr reader(std::make_shared<CoreFsys>(pool));
    EXPECT_FALSE(reader.open_(folder / "empty.wav", false));
    // The second argument decides how a missing file is reported: true throws, false only returns
    // false.
    EXPECT_THROW(reader.open_(folder / "missing.wav", true), CoreAnsx);
    EXPECT_FALSE(reader.open_(folder / "missing.wav", false));
    EXPECT_EQ(reader.getdr(true), -1);
}

TEST(WaveFile, readingThrowsIfTheFileWasCutSinceItWasOpened)
{
    TemporaryFolder folder;
    const std::vector<double> samples(100'000, 0.5);
    ASSERT_TRUE(CoreWvfw::exprt(folder / "a.wav", 1, 48000, samples.size(), samples.data(), nullptr, false));
    CoreWvfr reader(std::make_shared<CoreFsys>(pool));
    ASSERT_TRUE(reader.open_(folder / "a.wav", true));
    // The header was accepted while the file was whole. At 4 or 8 bytes a sample the file had at
    // least 400,000 bytes, so the header now promises frames that are gone.
    std::filesystem::resize_file(folder / "a.wav", 200'000);
    std::vector<double> read(samples.size());
    EXPECT_THROW(reader.getdt(read.size(), read.data(), nullptr), CoreAnsx);
}

TEST(WaveFile, damagedBytesCauseErrorsButNoCrash)
{
    std::string forms[2];
    for (const bool wave64 : {false, true}) {
        CoreWavs image(2, 44100, 50, wave64, wave64);
        // wrtmm writes into memory that the caller provides, so the string needs its full size
        // first.
        forms[wave64].resize(image.getmd());
        image.wrtmm(forms[wave64].data());
    }
    // The fixed seed repeats the same damage in each run, so a failure can be reproduced.
    std::minstd_rand random(1);
    for (int round = 0; round < 1200; ++round) {
        const std::string& sound = forms[round % 2];
        const size_t headerSize = round % 2 ? 104 : 44;
        // About one round in three cuts the sound at a random place, possibly down to nothing. The
        // changed byte then lies in the header or the four bytes after it, where damage affects
        // how the rest is read.
        std::string damaged = sound.substr(0, random() % 3 ? sound.size() : random() % sound.size());
        if (!damaged.empty())
            damaged[random() % std::min(damaged.size(), headerSize + 4)] = static_cast<char>(random());
        const auto files = std::make_shared<CoreFsys>(pool);
        bool made;
        files->setit(files->crtit(made, "a.wav"), damaged.data(), static_cast<long>(damaged.size()));
        CoreWvfr reader(files);
        if (!reader.open_("a.wav", false))
            continue;
        // The buffers hold 200 frames although the sound has 50, and getdt is told that size, so a
        // damaged length can't make it write past them.
        std::vector<double> left(200), right(200);
        for (long count = reader.getdt(200, left.data(), right.data()), i = 0; i < count; ++i)
            ASSERT_TRUE(std::isfinite(left[i]));
    }
}

TEST(WaveFile, convertedRatesKeepLevelTimeAndSilenceAboveTheBand)
{
    TemporaryFolder folder;
    const int rates[] = {8000, 44100, 48000, 96000, 384000};
    for (const int from : rates)
        for (const int to : rates) {
            if (from == to)
                continue;
            // The lower of the two rates limits what survives, up to half of it. From 44100 to
            // 8000 the sines have 80, 2400 and 3600 Hz.
            const double lower = std::min(from, to);
            for (const double frequency : {lower * 0.01, lower * 0.3, lower * 0.45}) {
                const auto samples = sine(frequency, from, from / 4);
                ASSERT_TRUE(CoreWvfw::exprt(folder / "s.wav", 1, from, samples.size(), samples.data(),
                                            nullptr, true));
                const auto converted = readAt(folder / "s.wav", to);
                EXPECT_NEAR(20 * std::log10(level(converted, frequency, to) / 0.5), 0, 0.01)
                    << from << " to " << to << " at " << frequency;

                // The conversion must not delay the sound, so each sample's value is known.
                const auto expected = sine(frequency, to, converted.size());
                // The middle is far from both ends, where a filter lacks part of its input.
                const size_t middle = converted.size() / 2;
                for (size_t i = middle; i < middle + 20; ++i)
                    EXPECT_NEAR(converted[i], expected[i], 1e-3);
            }
            if (from > to) {
                // This lies above half the target rate. From 96000 to 48000 it is 26,880 Hz, which
                // would fold down to 48,000 - 26,880 = 21,120 Hz if the filter let it through, so
                // that is where the level is measured.
                const double above = to * 0.56;
                const auto samples = sine(above, from, from / 4);
                ASSERT_TRUE(CoreWvfw::exprt(folder / "s.wav", 1, from, samples.size(), samples.data(),
                                            nullptr, true));
                const auto converted = readAt(folder / "s.wav", to);
                // The small addend keeps the logarithm finite for complete silence, which then
                // gives -240 dB.
                EXPECT_LT(20 * std::log10(level(converted, to - above, to) / 0.5 + 1e-12), -140)
                    << from << " to " << to;
            }
        }
}

TEST(SampleText, keepsSixteenDecimals)
{
    TemporaryFolder folder;
    CoreRcsv text(std::make_shared<CoreFsys>(pool, folder / ""));
    const double values[] = {0.1234567890123456, -3};
    // The last argument chooses between replacing the file and appending to it, so the second call
    // adds a third line. The first value has just sixteen decimals, so its text leads back to the
    // same double.
    ASSERT_TRUE(text.wfile("v.csv", values, 2, false));
    ASSERT_TRUE(text.wfile("v.csv", values, 1, true));
    EXPECT_EQ(*readFile(folder / "v.csv"),
              "0.1234567890123456;\n-3.0000000000000000;\n0.1234567890123456;\n");
    ASSERT_TRUE(text.open_("v.csv"));
    CoreArry<double> read;
    EXPECT_EQ(text.getdt(read), 3);
    EXPECT_EQ(read[0], values[0]);
    EXPECT_EQ(read[1], values[1]);
    // After a failed open_ nothing of the file opened before may be delivered.
    EXPECT_FALSE(text.open_("missing"));
    EXPECT_EQ(text.getdt(), 0);
}
