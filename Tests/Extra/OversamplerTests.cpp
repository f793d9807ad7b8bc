/*
 * Checks oversampling from two sides: through the extrbridge functions with an effect supplied by
 * the caller, and through a class derived from AudioProcessor. On the first path, a signal is cut
 * into blocks that the library processes in place, calling back into the test with the raised
 * number of samples. On the second, the effect returns silence, so that whatever is heard must
 * come from the dry path. Filters need time to settle, which is why several tests look only at the
 * end of the sound.
 */
#include "CoreBesh.h"
#include "ReferenceSound.h"

#include <cmath>
#include <functional>
#include <gtest/gtest.h>
#include <limits>

namespace {

using Signal = std::vector<std::vector<double>>;

Signal noisy(int channels, int frames)
{
    Signal signal;
    for (int channel = 0; channel < channels; ++channel)
        signal.push_back(noise(1 + channel, frames));
    return signal;
}

// A caller of the library with an effect of its own.
class Caller {
public:
    using Effect = std::function<void(double** channels, int samples)>;

    Caller(
        int channels, int factor, Effect ownEffect = [](double**, int) {})
        : effect(std::move(ownEffect))
    {
        // The library hands this pointer back on each callback, so the object must stay at its
        // address until the destructor frees the handle.
        extrbridge_hovri(&handle, channels, 512, 44100, factor, run, this);
    }
    ~Caller() { extrbridge_hovrf(handle); }
    // A copy would free the same handle twice, and callbacks would still reach the original
    // object.
    Caller(const Caller&) = delete;
    Caller& operator=(const Caller&) = delete;

    // Works on its own copy of the signal, in place. The last block may be shorter: 600 frames in
    // blocks of 512 give 512 and 88.
    Signal process(Signal signal, int blockFrames)
    {
        const int frames = static_cast<int>(signal[0].size());
        for (int done = 0; done < frames; done += blockFrames) {
            std::vector<double*> block;
            for (std::vector<double>& channel : signal)
                block.push_back(channel.data() + done);
            extrbridge_hovrp(handle, block.data(), std::min(blockFrames, frames - done));
        }
        return signal;
    }

    std::vector<int> blocksSeen;

private:
    // Static because the library takes a plain function; the user pointer leads back to the
    // instance.
    static void run(void* user, double** channels, int samples)
    {
        Caller& caller = *static_cast<Caller*>(user);
        caller.blocksSeen.push_back(samples);
        caller.effect(channels, samples);
    }

    Effect effect;
    void* handle = nullptr;
};

TEST(Oversampler, keepsAConstantLevelAndPassesEverySampleToTheEffect)
{
    Caller caller(2, 4);
    const Signal out = caller.process(Signal(2, std::vector<double>(2048, 1.0)), 512);

    // 2048 frames in blocks of 512 make four calls, each with 512 · 4 = 2048 samples. The level is
    // checked only in the second half, after the filters have settled.
    EXPECT_EQ(caller.blocksSeen, std::vector<int>(4, 2048));
    for (const std::vector<double>& channel : out)
        for (int i = 1024; i < 2048; ++i)
            ASSERT_NEAR(channel[i], 1.0, 1e-4);
}

// At factor 4, a block of 8192 frames needs twice the room that the buffers have. It must sound like shorter
// blocks.
TEST(Oversampler, givesTheSameSoundInBlocksOfAnyLength)
{
    const Signal sound = noisy(2, 8192);
    const Signal expected = Caller(2, 4).process(sound, 256);
    EXPECT_EQ(Caller(2, 4).process(sound, 512), expected);
    EXPECT_EQ(Caller(2, 4).process(sound, 8192), expected);
}

TEST(Oversampler, passesTheSoundUnchangedWithoutAFactor)
{
    const Signal sound = noisy(2, 600);
    // The comparison is exact, so a factor below 2 must bypass the filters altogether.
    for (const int factor : {1, 0, -3})
        EXPECT_EQ(Caller(2, factor).process(sound, 600), sound) << factor;
}

TEST(Oversampler, touchesNoMoreThanSixChannels)
{
    const Signal sound = noisy(8, 64);
    const auto silence = [](double** channels, int samples) { std::fill_n(channels[0], samples, 0.0); };

    Signal out = Caller(8, 1, silence).process(sound, 64);
    EXPECT_EQ(out[0], std::vector<double>(64, 0.0));
    // The silent first channel proves that the effect ran. With it restored, one comparison shows
    // that the other seven channels are untouched.
    out[0] = sound[0];
    EXPECT_EQ(out, sound);

    // Without channels, neither the missing effect nor the missing channel array may be used.
    for (const int none : {0, -1}) {
        void* handle = nullptr;
        extrbridge_hovri(&handle, none, 512, 44100, 4, nullptr, nullptr);
        extrbridge_hovrp(handle, nullptr, 512);
        extrbridge_hovrf(handle);
    }
}

TEST(Oversampler, recoversFromInfiniteOrInvalidSamples)
{
    // An invalid value would stay in a recursive filter for good. The last sample shows that the
    // level returns to 1.0.
    Signal sound(1, std::vector<double>(4096, 1.0));
    sound[0][100] = std::numeric_limits<double>::quiet_NaN();
    sound[0][200] = std::numeric_limits<double>::infinity();
    EXPECT_NEAR(Caller(1, 2).process(sound, 512)[0].back(), 1.0, 1e-4);
}

// An effect that returns silence, and gives tests access to protected members.
class Muting final : public AudioProcessor {
public:
    Muting() { setNumChans(1); }
    int factor() const { return oversample; }
    // Sets the meter's state directly, so that the fall per read doesn't depend on block length or
    // sample rate.
    void feedMeter(double peak, double fall)
    {
        outputPeaks[0].current = peak;
        peakFallPerRead = fall;
    }

private:
    void processDsp(double** channels, int samples) override { std::fill_n(channels[0], samples, 0.0); }
    void oversampleSetup() override {}
};

TEST(AudioProcessor, mixesTheDrySoundBetweenItsGains)
{
    Muting effect;
    effect.setInputGain(-6.0);
    effect.setOutputGain(20.0);
    for (const int factor : {1, 4})
        for (const double wetShare : {0.0, 0.75, 1.0}) {
            effect.setOversample(factor);
            effect.setDryWet(wetShare);
            std::vector<double> sound(2048, 1.0);
            double* channel = sound.data();
            effect.process(&channel, 2048);
            // Only the dry share is left, and both gains apply to it: -6 dB is 0.501187 and 20 dB
            // is 10, so a wet share of 0.75 gives 0.25 · 5.01187 = 1.253.
            EXPECT_NEAR(sound.back(), (1.0 - wetShare) * 0.501187 * 10.0, 1e-4) << factor << " " << wetShare;
        }
}

TEST(AudioProcessor, choosesTheFactorThatFitsTheBandwidth)
{
    Muting effect;
    // 176400 Hz is 4 · 44100. The last bandwidth would need a factor in the millions and gets the
    // upper limit, 16384.
    for (const auto& [hertz, factor] : {std::pair{176400.0, 4}, {50000.0, 1}, {1000.0, 1}, {1e12, 16384}}) {
        effect.setRequiredBW(hertz);
        EXPECT_EQ(effect.factor(), factor) << hertz;
    }
}

TEST(AudioProcessor, metersHoldAPeakUpToFullScaleAndFall)
{
    Muting effect;
    // The rows build on each other: 3.0 is shown as 1.0, then each read without a new peak takes
    // off 0.4, and the last stops at 0 instead of -0.2.
    for (const auto& [peak, shown] : {std::pair{0.5, 0.5}, {3.0, 1.0}, {0.0, 0.6}, {0.0, 0.2}, {0.0, 0.0}}) {
        effect.feedMeter(peak, 0.4);
        EXPECT_NEAR(effect.getOutputPeak(0), shown, 1e-12);
    }
}

TEST(AudioProcessor, findsThePeakOfEachChannelThatSounds)
{
    Muting effect;
    effect.setNumChans(2);
    Signal sound{{0.1, -0.7, 0.3}, {0.0, 0.0, 0.0}};
    double* channels[] = {sound[0].data(), sound[1].data()};
    // The entry of a silent channel isn't written, so a caller has to give it a value first. That
    // of a sounding channel is replaced, even by a smaller peak.
    double peaks[] = {5.0, 5.0};
    effect.findPeak(channels, 3, peaks);
    EXPECT_EQ(peaks[0], 0.7);
    EXPECT_EQ(peaks[1], 5.0);
}

}
