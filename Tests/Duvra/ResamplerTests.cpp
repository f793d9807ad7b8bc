/*
 * Checks the ratio arithmetic, sample counts and latency of the resamplers that convert between a
 * host's rate and a model's rate. The resamplers work in place: a test fills a block, process
 * overwrites it and returns how many samples it now holds. A count or an output can depend on
 * earlier calls, so the tests call process repeatedly on one object. The last test runs a whole
 * processor at many pairs of rates.
 */
#include "DuvraProcessor.h"
#include "LagrangeResampler.h"
#include "ModelText.h"
#include "SoxrResampler.h"

#include <gmock/gmock.h>

using namespace testing;

TEST(Resamplers, approximateTheRatioByAFraction)
{
    // The sign belongs to num. With maxTerms 0 only the whole part is left, so 2.9 gives 2 / 1 and
    // not 3 / 1. 1.0004 gives 1 / 1 because the error is below the tolerance of 0.0005.
    struct Case {
        double x;
        int maxTerms, num, den;
    };
    for (const auto& [x, maxTerms, num, den] : {Case{48000 / 44100.0, 10, 160, 147},
                                                {44100 / 48000.0, 10, 147, 160},
                                                {0.5, 10, 1, 2},
                                                {1, 10, 1, 1},
                                                {96000 / 44100.0, 10, 320, 147},
                                                {-1.5, 10, -3, 2},
                                                {2.9, 0, 2, 1},
                                                {1.0004, 10, 1, 1}}) {
        int gotNum = 0, gotDen = 0;
        ResamplerBase::ratioAsFraction(x, gotNum, gotDen, maxTerms, 0.0005);
        EXPECT_THAT((std::pair{gotNum, gotDen}), Pair(num, den)) << x;
    }
}

TEST(Resamplers, lagrangeReturnsAsManySamplesAsTheRatioGives)
{
    const auto counts = [](double inRate, double outRate, int block) {
        LagrangeResampler resampler(inRate, outRate, block);
        // The output can be longer than the input, as when 147 samples become 160, so the buffer
        // holds twice the block.
        std::vector<float> samples(2 * block);
        std::vector<int> returned(4);
        for (int& count : returned)
            count = resampler.process(samples.data(), block);
        return returned;
    };
    // 160 samples make 160 * 44100 / 48000 = 147. The first call returns one less, and no later
    // call makes up for it.
    EXPECT_THAT(counts(48000, 44100, 160), ElementsAre(146, 147, 147, 147));
    EXPECT_THAT(counts(44100, 48000, 147), Each(160));
    EXPECT_THAT(counts(96000, 48000, 2), ElementsAre(0, 1, 1, 1));
}

TEST(Resamplers, soxrReturnsAnImpulseLateByItsLatency)
{
    FastR8bResampler resampler(44100, 48000, 147);
    std::vector<float> block(160);
    const auto peakAfterAnImpulse = [&](int latency) {
        std::vector<float> output;
        for (int pass = 0; pass < 20; ++pass) {
            std::ranges::fill(block, 0.0f);
            block[0] = pass == 0;
            EXPECT_EQ(resampler.process(block.data(), 147), 160);
            output.insert(output.end(), block.begin(), block.end());
        }
        // The peak's index counts samples at 48000 and the latency counts them at 44100, hence the
        // factor 147 / 160.
        EXPECT_NEAR((std::ranges::max_element(output) - output.begin()) * 147 / 160.0, latency, 1);
    };
    const int latency = resampler.getLatencySamples();
    peakAfterAnImpulse(latency);

    std::ranges::fill(block, 1.0f);
    resampler.process(block.data(), 147);
    // Asking for the latency must also empty the resampler: none of the ones from the pass before
    // may come out in the silent passes below.
    EXPECT_EQ(resampler.getLatencySamples(), latency);
    std::ranges::fill(block, 0.0f);
    for (int pass = 0; pass < 20; ++pass) {
        resampler.process(block.data(), 147);
        EXPECT_THAT(block, Each(FloatNear(0, 1e-7f)));
    }
}

// As many samples must come back from the two resamplers as went in, or the ring between the caller and the
// processor repeats or drops some.
TEST(Resamplers, returnAsManySamplesAsWentInAtAllRates)
{
    // A model text without fields will do, as only the number of samples is checked and not the
    // sound.
    const WaveNet network = *readModel("{}");
    const auto check = [&](int kind, double hostRate, double modelRate) {
        const int taken = ResamplerBase(hostRate, modelRate, 0).getInputBufferLength();
        DuvraProcessor processor(taken, hostRate, modelRate, network, kind);
        std::vector<int> returned;
        for (int pass = 0; pass < 100; ++pass)
            returned.push_back(processor.process(taken));
        // The first three counts are left out, because a resampler can return fewer samples at its
        // start.
        EXPECT_THAT(std::span(returned).subspan(3), Each(taken))
            << kind << ": " << hostRate << ", " << modelRate;
    };
    constexpr double rates[] = {8000, 11025, 16000, 22050, 32000, 44100, 48000, 88200, 96000, 176400, 192000};
    for (int kind : {0, 1, 3}) {
        for (double hostRate : rates)
            for (double modelRate : rates)
                check(kind, hostRate, modelRate);
        check(kind, 48000, 29665.456);
        check(kind, 29665.456, 48000);
    }
}
