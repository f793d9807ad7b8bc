/*
 * Builds float wave files in memory. The constructor allocates all sample bytes as zeros and
 * composes the header from their number, setdt fills the samples from the front, and wrtmm or
 * save_ gives out the header followed by the samples. As the header is fixed before samples
 * arrive, frames that setdt never gets stay silent. The static functions of CoreWvfw run this
 * whole sequence in one call.
 */
#include "CoreWavs.h"

#include "Files.h"

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <limits>

namespace {

constexpr uint16_t floatSamples = 3;

void add(std::string& bytes, auto number)
{
    // The argument's type decides the field's width, so callers have to pass the exact integer
    // type that the format prescribes.
    bytes.append(reinterpret_cast<const char*>(&number), sizeof number);
}

void addFormat(std::string& bytes, short channels, int rate, int sampleBytes)
{
    add(bytes, floatSamples);
    add(bytes, channels);
    add(bytes, int32_t{rate});
    // Bytes per second: 48000 Hz with 2 channels of 4 bytes give 384000.
    add(bytes, int32_t{rate * channels * sampleBytes});
    add(bytes, static_cast<int16_t>(channels * sampleBytes));
    add(bytes, static_cast<int16_t>(8 * sampleBytes));
}

std::string riffHeader(short channels, int rate, int sampleBytes, uint64_t dataSize)
{
    std::string bytes = "RIFF";
    // The size leaves out "RIFF" and this field itself: 44 header bytes - 8 = 36.
    add(bytes, static_cast<uint32_t>(36 + dataSize));
    bytes += "WAVEfmt ";
    add(bytes, uint32_t{16});
    addFormat(bytes, channels, rate, sampleBytes);
    bytes += "data";
    add(bytes, static_cast<uint32_t>(dataSize));
    return bytes;
}

// In Wave64, a chunk's name has 16 bytes, and a chunk's size includes its name and the size field.
std::string wave64Header(short channels, int rate, int sampleBytes, uint64_t dataSize)
{
    const std::string riffTail("\x2e\x91\xcf\x11\xa5\xd6\x28\xdb\x04\xc1\x00\x00", 12);
    const std::string chunkTail("\xf3\xac\xd3\x11\x8c\xd1\x00\xc0\x4f\x8e\xdb\x8a", 12);
    std::string bytes = "riff" + riffTail;
    // Unlike RIFF, this counts the whole file, including the 104 bytes of the header.
    add(bytes, uint64_t{104 + dataSize});
    bytes += "wave" + chunkTail + "fmt " + chunkTail;
    add(bytes, uint64_t{24 + 16});
    addFormat(bytes, channels, rate, sampleBytes);
    bytes += "data" + chunkTail;
    add(bytes, uint64_t{24 + dataSize});
    return bytes;
}

}

CoreWavs::CoreWavs(short channels, int rate, long frames, bool doubles, bool wave64)
    : channels(channels), doubles(doubles), wave64(wave64)
{
    const int sampleBytes = doubles ? sizeof(double) : sizeof(float);
    data.assign(static_cast<size_t>(std::max(frames, 0L)) * channels * sampleBytes, '\0');
    header = (wave64 ? wave64Header : riffHeader)(channels, rate, sampleBytes, data.size());
}

void CoreWavs::setdt(long count, const double* left, const double* right)
{
    const auto put = [&](auto sample) {
        std::memcpy(data.data() + written, &sample, sizeof sample);
        written += sizeof sample;
    };
    const size_t frameBytes = static_cast<size_t>(channels) * (doubles ? sizeof(double) : sizeof(float));
    // Stops before a frame that doesn't fit completely, so that put can't write past the end of
    // data.
    for (long frame = 0; frame < count && written + frameBytes <= data.size(); ++frame)
        for (short channel = 0; channel < channels; ++channel) {
            // With one channel, right isn't touched and may be null, as in debgf. Channels after
            // the second get silence.
            const double sample = channel == 0 ? left[frame] : channel == 1 ? right[frame] : 0;
            if (doubles)
                put(sample);
            else
                put(static_cast<float>(sample));
        }
}

void CoreWavs::wrtmm(char* buffer) const
{
    std::copy(data.begin(), data.end(), std::copy(header.begin(), header.end(), buffer));
}

bool CoreWavs::save_(const CoreAnsx& path) const
{
    // RIFF sizes have 32 bits, so larger data would wrap around in the header.
    const bool fits = wave64 || data.size() <= std::numeric_limits<uint32_t>::max() - header.size();
    return fits && replaceFile(path, header + data);
}

bool CoreWvfw::exprt(const CoreAnsx& path, short channels, int rate, long frames, const double* left,
                     const double* right, bool doubles)
{
    CoreWavs image(channels, rate, frames, doubles, false);
    image.setdt(frames, left, right);
    return image.save_(path);
}

bool CoreWvfw::debgf(const CoreAnsx& path, const CoreArry<double>& values, int rate)
{
    return exprt(path, 1, rate, values.size(), values.data(), nullptr, true);
}
