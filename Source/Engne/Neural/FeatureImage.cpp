#include "FeatureImage.h"

#include "CoreButl.h"
#include "CoreFsys.h"
#include "CoreWavs.h"
#include "CoreWvfr.h"
#include "FftInterface.h"
#include "Levels.h"

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <memory>

namespace {

constexpr int barks = 24;
constexpr int largestSide = 4096;
constexpr long longestFrame = 1 << 22;

long frameLength(int rate, double seconds)
{
    return CoreButl::getp2(CoreButl::tpfup(rate, CoreButl::tolng(seconds * CoreButl::dCu)));
}

double decibels(double magnitude)    // keeps a NaN, which decibelsOf would turn into silence
{
    return std::isnan(magnitude) ? magnitude : decibelsOf(magnitude);
}

}

FeatureImage FeatureImage::described(const CoreNode& setup)
{
    const auto whole = [&](const char* name, int otherwise) {
        return CoreNode::gtnli(&setup, name, otherwise);
    };
    return {.rows = whole("DLFREQPX", 0),
            .columns = whole("DLTIMEPX", 0),
            .planes = whole("DLCHINPX", 0),
            .frameSeconds = whole("DLFFTSIZE", 0) / CoreButl::dCu,
            .floor = static_cast<double>(whole("DLDBMIN", 1))};
}

bool FeatureImage::valid(int rate) const
{
    const auto isSide = [](int side) { return side >= 1 && side <= largestSide; };
    const long frame =
        rate > 0 && frameSeconds > 0 && frameSeconds < 60 ? frameLength(rate, frameSeconds) : 0;
    return isSide(rows) && isSide(columns) && planes >= 1 && planes <= 16 && frame >= 2 &&
           frame <= longestFrame;
}

// Computes a spectrum for each column. A row is a band of frequencies: the mean magnitude of its bins, or
// with `phase` their mean phase.
std::vector<double> FeatureImage::plane(const std::vector<double>& signal, int rate, bool phase) const
{
    const long size = frameLength(rate, frameSeconds);
    std::vector<double> window(size, 1), frame(size + 2);
    CoreButl::windw(window.data(), size, 0);
    std::vector<ARCH_TYPE64FC> spectrum(size);
    RealFft* transform = nullptr;
    afir_(&transform, CoreButl::geto2(size), FftScalesForward, 2);
    const std::unique_ptr<RealFft, decltype(&affr_)> owned(transform, affr_);

    const double seconds = static_cast<double>(signal.size()) / rate;
    const double hop = seconds / columns;
    const double rowsPerBark = rows / barks;
    std::vector<double> image(static_cast<size_t>(rows) * columns);
    for (int column = 0; column < columns; ++column) {
        const long start = CoreButl::tpfup(rate, CoreButl::tolng(column * hop * CoreButl::dCu));
        const long count = std::clamp<long>(static_cast<long>(signal.size()) - start, 0, size);
        std::ranges::fill(frame, 0);
        for (long k = 0; k < count; ++k)
            frame[k] = window[k] * signal[start + k];
        affri(frame.data(), transform, nullptr);
        acpfc(frame.data(), spectrum.data(), static_cast<int>(size));

        std::vector<double> sums(rows);
        std::vector<int> bins(rows);
        for (long k = size / 2; k >= 0; --k) {
            const double frequency = static_cast<double>(k) * rate / size;
            const double bark = 26.81 * frequency / (frequency + 1960) - 0.53;
            const int band = std::clamp(static_cast<int>(bark * rowsPerBark), 0, rows - 1);
            const auto [re, im] = spectrum[k];
            sums[band] += !phase ? std::hypot(re, im) : re == 0 ? 0.5 : std::atan2(im, re) / CoreButl::dCpi;
            ++bins[band];
        }
        for (int band = 0; band < rows; ++band)
            image[static_cast<size_t>(rows - 1 - band) * columns + column] =
                bins[band] > 0 ? sums[band] / bins[band] : 0;
    }
    return image;
}

FeatureImage::Planes FeatureImage::analyse(const std::vector<double>& left, const std::vector<double>& right,
                                           int rate, int wanted) const
{
    std::vector<double> middle(left.size()), sides(left.size());
    for (size_t i = 0; i < left.size(); ++i) {
        middle[i] = (left[i] + right[i]) * 0.5;
        sides[i] = (left[i] - right[i]) * 0.5;
    }
    Planes image;
    image.fill(std::vector<double>(static_cast<size_t>(rows) * columns));
    image[0] = plane(middle, rate, false);
    if (wanted == 2 || wanted == 3)
        image[1] = plane(sides, rate, false);
    if (wanted == 3)
        image[2] = plane(middle, rate, true);
    return image;
}

// Makes the magnitudes of the mid and side signals relative to the loudest band of the mid signal. Sets the
// phase to 0 where the mid signal isn't above the floor.
void FeatureImage::normalise(Planes& image, double peak, bool withPhase) const
{
    const double reference = decibels(peak);
    const auto level = [&](double magnitude) { return (reference - decibels(magnitude)) / floor + 1; };
    for (size_t i = 0; i < image[0].size(); ++i) {
        image[0][i] = level(image[0][i]);
        image[1][i] = level(image[1][i]);
        if (withPhase)
            image[2][i] = image[0][i] > 0 ? std::abs(image[2][i]) : 0;
    }
}

std::vector<float> FeatureImage::packed(const Planes& image) const
{
    std::vector<float> values;
    values.reserve(image[0].size() * planes);
    for (size_t i = 0; i < image[0].size(); ++i)
        for (int plane = 0; plane < planes; ++plane)
            values.push_back(plane < planesAtMost ? static_cast<float>(std::clamp(image[plane][i], 0.0, 1.0))
                                                  : 0.0f);
    return values;
}

std::vector<float> FeatureImage::of(const std::vector<double>& left, const std::vector<double>& right,
                                    int rate) const
{
    Planes image = analyse(left, right, rate, planes);
    normalise(image, std::ranges::max(image[0]), planes == 3);
    if (planes != 2 && planes != 3)
        std::ranges::fill(image[1], 0);
    return packed(image);
}

bool FeatureImage::exportWave(const CoreAnsx& archivePath, const CoreAnsx& picture, const CoreAnsx& wavePath,
                              const CoreAnsx& features, double leastActiveShare) const
{
    const auto archive = std::make_shared<CoreFsys>(std::make_shared<CorePool>());
    archive->loada(archivePath);
    CoreWvfr wave(archive);
    if (!wave.open_(CoreButl::sCextwav, false))
        return false;
    const long frames = wave.getdr(false);
    const int rate = wave.getrt();
    if (planes > planesAtMost || frames < 1 || !valid(rate))
        return false;
    std::vector<double> left(wave.getdw()), right(wave.getdw());
    wave.getdt(frames, left.data(), right.data());
    left.resize(frames);
    right.resize(frames);
    if (wave.getca() == 1)
        right = left;
    if (wavePath != "0")
        CoreWvfw::exprt(wavePath, wave.getca(), rate, frames, left.data(), right.data(), false);

    const double threshold = std::pow(10, floor / 20);
    const auto active =
        std::ranges::count_if(left, [&](double sample) { return std::abs(sample) > threshold; });
    if (static_cast<double>(active) / frames < leastActiveShare) {
        std::filesystem::remove(wavePath.str());
        return false;
    }

    Planes image = analyse(left, right, rate, 3);
    normalise(image, std::ranges::max(image[0]), true);
    if (picture != "0") {
        CoreButl::Picture pixels;
        pixels.init_(rows);
        for (int row = 0; row < rows; ++row) {
            pixels[row].init_(columns);
            for (int column = 0; column < columns; ++column) {
                pixels[row][column].init_(planesAtMost);
                for (int plane = 0; plane < planesAtMost; ++plane)
                    pixels[row][column][plane] = image[plane][static_cast<size_t>(row) * columns + column];
            }
        }
        CoreButl::wrbmp(picture, pixels);
    }
    const std::vector<float> values = packed(image);
    return CoreButl::logbu(features, values.data(), static_cast<long>(values.size() * sizeof(float)), false);
}
