#include "Checks.h"

#include "CoreButl.h"
#include "Files.h"
#include "Levels.h"
#include "Report.h"
#include "Sound.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

void checkNumbers(const CoreAnsx& path, NumberRange levels, NumberRange numbers)
{
    CoreXml_ document;
    const CoreNode& vector = givenElement(document, path, "VECTOR");
    if (!vector.getcd("ELEMENT"))
        throw path + " has no ELEMENT";
    for (const CoreNode& element : vector.getcn()) {
        if (sameName(element.gettx(), "COMMON"))
            continue;
        if (!sameName(element.gettx(), "ELEMENT"))
            throw path + ": VECTOR has no " + element.gettx();
        for (const char* needed : {"FILENAME", "BUSWEIGHT"})
            if (!element.getcd(needed))
                throw path + ": an ELEMENT has no " + needed;

        givenNumber(element.getcd("BUSWEIGHT")->getvl(), levels.lowest, levels.highest,
                    path + ": BUSWEIGHT ");
        const CoreAnsx name = element.getls("FILENAME");
        const auto file = pathBelow(CoreButl::getpt(path), name);
        const auto text = file ? readFile(*file) : std::nullopt;
        if (!text)
            throw path + ": " + name + " can't be read";
        const size_t end = text->find(';');
        if (end == std::string::npos)
            throw name + ": its number doesn't end in a \";\"";
        givenNumber(text->substr(0, end), numbers.lowest, numbers.highest, name + ": ");
    }
}

namespace {

// Warns if a sine stays at its highest level for a sixth of its period: then the recording is clipped.
// Measured devices also flatten a sine, but for a shorter time.
void tellClipping(const CoreAnsx& path, const Sound& recording, int period)
{
    const long twelfth = std::max(std::lround(CoreButl::tpfud(recording.rate, period) / 12), 1L);
    for (const auto* samples : {&recording.left, &recording.right}) {
        const double highest = CoreButl::getgn(samples->data(), 0, std::ssize(*samples));
        const auto isHighest = [&](long i) { return std::abs((*samples)[i]) > 0.99 * highest; };
        for (long i = twelfth; i + twelfth < std::ssize(*samples); ++i)
            if (isHighest(i) && isHighest(i - twelfth) && isHighest(i + twelfth)) {
                std::fprintf(stderr, "%s is clipped at %.1f dB, first after %.2f s: record it softer\n",
                             path.c_str(), decibelsOf(highest), static_cast<double>(i) / recording.rate);
                return;
            }
    }
}

}

void checkRecording(const CoreAnsx& path, CoreEnvu::CoreEnlc tone)
{
    if (tone.tonetype != CoreEnvu::sine && tone.tonetype != CoreEnvu::square)
        throw CoreAnsx("TYPE: only a sine or a square shows times");

    Sound recording = Sound::read(path);
    if (tone.tonetype == CoreEnvu::sine)
        tellClipping(path, recording, tone.period);
    if (recording.channels > 1)
        std::ranges::transform(recording.left, recording.right, recording.left.begin(),
                               [](double left, double right) { return (left + right) / 2; });
    const int start = CoreEnvu::tstrt(recording.left, 0);
    if (start == recording.frames())
        throw path + " has nothing louder than -30 dB";

    // The builder cuts the recording into steps of a fixed length, so the first burst must begin on time.
    tone.rate = recording.rate;
    const double late = static_cast<double>(start) / tone.rate - tone.pause;
    const bool beginsLoud = tone.levelstep >= 0;
    if (beginsLoud && late > tone.tonelength / 2)
        throw path + formatted(" begins %.2f s late: cut off that much", late);
    if (beginsLoud && late < -tone.tonelength / 10)
        throw path + formatted(" begins %.2f s early: it lacks some of the tone's first pause", -late);

    // The recording may end without the last step's final pause, so add a pause to its length.
    const long bursts = (recording.frames() + tone.samples(tone.pause)) / tone.stepSamples();
    const long wanted = tone.levels * std::max<long>(1, tone.holdtimes.size());
    if (bursts < wanted)
        throw path + " ends too early: it has " + bursts + " of " + wanted + " steps";

    constexpr double settled = 0.1;    // decibels
    const int tenth = tone.samples((tone.release ? tone.secondlength : tone.tonelength) / 10);
    const int end =
        start + tone.samples(tone.tonelength) + (tone.release ? tone.samples(tone.secondlength) : 0);
    const auto levelBefore = [&](int place) {
        return decibelsOf(CoreButl::getgn(recording.left.data(), place - tenth, tenth));
    };
    if (std::abs(levelBefore(end - tenth) - levelBefore(end - 2 * tenth)) > settled)
        std::fprintf(stderr,
                     "%s: the device still moves when the first burst ends. It should have a longer %s\n",
                     path.c_str(), tone.release ? "SECONDLENGTH" : "LENGTH");
}
