/*
 * Holds the table of follower types and the functions its rows are put together from. A tracking
 * row names a function that measures each sample of a batch, moves the first stage towards it and
 * passes the result through the later stages, with all state kept in the LevelTracker. A detector
 * row names a function that makes an object and one that reads its level. The row also gives the
 * factors and functions that turn times into coefficients, and the gain. FollowerType::of finds
 * the row for a number.
 */
#include "FollowerTypes.h"

#include "CoreButl.h"
#include "LevelDetectors.h"
#include "Levels.h"
#include "LoudnessDetectors.h"

namespace {

using Samples = std::span<const double>;

// How a sample is measured

double magnitude(LevelTracker&, double sample)
{
    return std::abs(sample);
}

double square(LevelTracker&, double sample)
{
    return sample * sample;
}

double heldPeak(LevelTracker& tracker, double sample)
{
    return tracker.heldPeak.add(std::abs(sample));
}

double softMagnitude(LevelTracker& tracker, double sample)
{
    // Rounds off the corner of the magnitude at 0. With k = 0.3, a sample of 0.4 gives 0.5 - 0.3 =
    // 0.2, and a sample of 0 still gives 0. Large samples come out lower by nearly k.
    const double k = tracker.softness;
    return k > 0 ? std::sqrt(k * k + sample * sample) - k : std::abs(sample);
}

// How a level follows the measured samples

void approach(double& level, double input, double remainder)
{
    // `remainder` is the share of the distance that is left afterwards: from level 1 towards input
    // 0, 0.9 leaves 0.9. With 0 the level jumps to the input.
    level = (level - input) * remainder + input;
}

void finishSample(LevelTracker& tracker, double input, bool rising)
{
    // Each later stage follows the stage before it, which has already moved for this sample. At
    // the end, `input` and `rising` belong to the last stage; with a single stage the loop is
    // skipped and the caller's values are stored.
    for (int i = 1; i < tracker.stageCount; ++i) {
        double& level = tracker.stages[i];
        input = std::abs(tracker.stages[i - 1]);
        rising = input > level;
        approach(level, input, rising ? tracker.attack : tracker.release);
    }
    tracker.lastInput = input;
    tracker.rising = rising;
}

enum Attack { smooth, instant };

template <auto measure, Attack attack>
void follow(LevelTracker& tracker, Samples samples)
{
    for (const double sample : samples) {
        const double input = measure(tracker, sample);
        double& level = tracker.stages[0];
        // The step has to come before the level moves: after an instant attack the difference
        // would be 0, and the direction would be lost.
        const bool rising = tracker.charge.step(input - level);
        // An instant attack applies to this stage alone. Later stages still use tracker.attack, so
        // instant types with several stages rise smoothly at their end.
        approach(level, input, !rising ? tracker.release : attack == instant ? 0 : tracker.attack);
        finishSample(tracker, input, rising);
    }
}

// Makes the first stage overshoot its input. The overshoot is a fraction of the input's distance from
// `turnLevel`, the level at which the direction last changed.
template <Attack attack>
void followWithOvershoot(LevelTracker& tracker, Samples samples)
{
    for (const double sample : samples) {
        const double magnitude = std::abs(sample);
        // With turnLevel 0.2 and overshoot 0.1, a magnitude of 0.7 gives an excess of 0.05, so the
        // stage heads for 0.75. The excess is dropped if the sum would pass the ceiling or fall
        // below 0, as for magnitude 0.2, turnLevel 1 and overshoot 0.5, where it is -0.4.
        double excess = (magnitude - tracker.turnLevel) * tracker.overshoot;
        if (magnitude + excess > tracker.overshootCeiling || magnitude < -excess)
            excess = 0;

        const bool wasRising = tracker.charge.charging;
        // A one-pole level nears its input without quite getting there. Aiming at 99 % of the
        // excess lets the level pass the aim, which turns the direction and sets a new turnLevel,
        // so that the overshoot dies away. A level equal to the aim counts as arrived in both
        // directions.
        const double aim = magnitude + 0.99 * excess;
        const bool rising = wasRising ? aim > tracker.level() : aim >= tracker.level();
        if (rising != wasRising)
            tracker.turnLevel = tracker.level();
        tracker.charge.step(rising ? 1 : -1);

        // A single stage keeps its attack time, as no later stage could smooth the jump.
        const bool jumps = attack == instant && tracker.stageCount > 1;
        const double input = magnitude + excess;
        approach(tracker.stages[0], input, !rising ? tracker.release : jumps ? 0 : tracker.attack);
        finishSample(tracker, input, rising);
    }
}

void followInEqualSteps(LevelTracker& tracker, Samples samples)
{
    for (const double sample : samples) {
        double& level = tracker.stages[0];
        tracker.lastInput = sample * sample;
        const double difference = tracker.lastInput - level;
        tracker.charge.step(difference);
        // Here tracker.attack is the share of the distance to move, not the share left, and it
        // serves both directions. With 0.25, a level of 0 goes to 0.25 and then 0.4375 for an
        // input of 1.
        level += difference * tracker.attack;
    }
}

void averageWindow(LevelTracker& tracker, Samples samples)
{
    if (tracker.window.size() == 0)
        return;
    for (const double sample : samples) {
        double& level = tracker.stages[0];
        tracker.lastInput = sample * sample;
        // Compares the sample with the average before that sample enters it.
        tracker.charge.step(tracker.lastInput - level);
        level += tracker.window.change(tracker.lastInput);
    }
}

// Maximum and minimum with a smooth transition where a and b are nearly equal. `followSoftly` uses them to
// blend attack and release.

double softMaximum(double a, double b, double softness)
{
    if (softness <= 0)
        return std::max(a, b);
    // For 1 and 0 with a softness of 0.2 this gives about 0.91, and softMinimum about 0.09. The
    // two results add up to a + b, and for equal arguments both return that value.
    return (a + b - softness + std::sqrt(softness * softness + (a - b) * (a - b))) / 2;
}

double softMinimum(double a, double b, double softness)
{
    if (softness <= 0)
        return std::min(a, b);
    return (a + b + softness - std::sqrt(softness * softness + (a - b) * (a - b))) / 2;
}

enum Counted { notCounted, firstStage, lastStage };

template <auto measure, Attack firstAttack, Counted counted>
void followSoftly(LevelTracker& tracker, Samples samples)
{
    const int lastIndex = tracker.stageCount - 1;
    const bool jumps = firstAttack == instant && lastIndex > 0;
    const double k = tracker.softness;

    for (const double sample : samples) {
        double input = measure(tracker, sample);
        for (int i = 0; i <= lastIndex; ++i) {
            double& level = tracker.stages[i];
            const double before = level;
            if (i > 0)
                input = softMagnitude(tracker, tracker.stages[i - 1]);
            // No direction is chosen: the level is pulled up, then down, for every sample. With k
            // = 0 one of the pulls has no effect: if the input is above the level, the soft
            // minimum of the second call is the level itself. With a larger k both act when input
            // and level are close.
            approach(level, softMaximum(input, level, k), jumps && i == 0 ? 0 : tracker.attack);
            approach(level, softMinimum(input, level, k),
                     jumps && i == 0 ? tracker.chargeRelease : tracker.release);
            // The charge follows the net change of one stage, after both pulls, so it is stepped
            // at most once per sample.
            if ((counted == firstStage && i == 0) || (counted == lastStage && i == lastIndex))
                tracker.charge.step(level - before);
        }
        tracker.lastInput = input;
    }
}

// Functions that make detector objects and read their levels

template <class Detector, auto... arguments>
std::unique_ptr<CoreEvfb> make()
{
    return std::make_unique<Detector>(arguments...);
}

double level(CoreEvfb& detector)
{
    return detector.getou();
}

template <class Detector, auto getter>
double level(CoreEvfb& detector)
{
    // The cast is valid only if the detector was made as this class, so a row of the table must
    // name the same class in make and in its reader.
    return (static_cast<Detector&>(detector).*getter)();
}

template <class Detector, auto getter>
double loudness(CoreEvfb& detector)
{
    return gainOf(level<Detector, getter>(detector));
}

// Factors from a time in the settings to a one-pole time constant
constexpr double timeConstant = 1;
// A one-pole level takes ln 9, or about 2.2, time constants from 10 % to 90 %, so a rise time of
// 100 ms becomes a time constant of 45.5 ms.
constexpr double tenToNinety = 0.45511961331341866;    // rise time from 10 % to 90 %: 1 / ln 9
constexpr double analog = 1.0003277665825259;          // rise time to 63.2 %
constexpr double digital = 0.21714724095162594;        // rise time to 99 %: 1 / ln 100

double onePole(double samples)
{
    // The share of the distance left after one sample: 0.99 for 100 samples. A time of 0 gives
    // exp(-∞) = 0, an immediate jump.
    return std::exp(-1 / samples);
}

double equalSteps(double samples)
{
    // The limit of 1 keeps times shorter than a sample from carrying the level past its input.
    return std::min(1 / samples, 1.0);
}

double immediate(double)
{
    return 0;
}

// Gains of the output
constexpr double none = 1;
// A sine with a peak of 1 has a root mean square of 0.7071, which this gain brings to 0.9988,
// almost the peak.
constexpr double plus3dB = 1.4125375446227544;
constexpr double sineForm = 1.5689347391281367;    // the form factor of a sine, times 3 dB
// For VU meters: 0.76 dB, and another 3.13 dB, which are a factor of π/2 · √(5/6).
constexpr double needle = 1.0914403364487566 * 1.433934302386369;

enum Scale { linear, root };

constexpr FollowerType tracks(void (*detect)(LevelTracker&, Samples), int stages, double timeFactor,
                              Scale scale, double gain, double (*attackCoefficient)(double) = onePole)
{
    return {.detect = detect,
            .stages = stages,
            .timeFactor = timeFactor,
            .attackCoefficient = attackCoefficient,
            .root = scale == root,
            .gain = gain};
}

constexpr FollowerType averages(Scale scale, double gain)
{
    FollowerType type = tracks(averageWindow, 1, timeConstant, scale, gain);
    type.usesWindow = true;
    return type;
}

constexpr FollowerType asks(std::unique_ptr<CoreEvfb> (*make)(), double (*read)(CoreEvfb&) = level)
{
    return {.make = make, .read = read, .attackCoefficient = onePole};
}

constexpr int byOrder = 0;

// A type's number is its position here, so a row inserted or moved renumbers others, and the row
// for `off` has to stay at position 9. In types 10 to 14 and 20 to 24, the first stage jumps and
// the others smooth the attack.
constexpr FollowerType types[] = {
    tracks(follow<magnitude, smooth>, 1, timeConstant, linear, none),
    tracks(follow<square, smooth>, 1, timeConstant, root, none),
    tracks(follow<heldPeak, instant>, 1, timeConstant, linear, none, immediate),
    tracks(follow<magnitude, smooth>, 1, timeConstant, linear, sineForm),
    tracks(follow<square, smooth>, 1, timeConstant, root, plus3dB),
    tracks(follow<magnitude, smooth>, 1, tenToNinety, linear, none),
    tracks(follow<magnitude, smooth>, 1, tenToNinety, linear, plus3dB),
    tracks(followWithOvershoot<smooth>, byOrder, analog, linear, needle),
    tracks(followInEqualSteps, 1, timeConstant, root, plus3dB, equalSteps),
    {.timeFactor = digital, .attackCoefficient = onePole},    // off
    // Types 10 to 19
    tracks(follow<heldPeak, instant>, 2, digital, linear, none),
    tracks(follow<heldPeak, instant>, 3, digital, linear, none),
    tracks(follow<heldPeak, instant>, 4, digital, linear, none),
    tracks(follow<heldPeak, instant>, 5, digital, linear, none),
    tracks(follow<heldPeak, instant>, 6, digital, linear, none),
    tracks(follow<square, smooth>, 2, digital, root, plus3dB),
    tracks(follow<square, smooth>, 3, digital, root, plus3dB),
    tracks(follow<square, smooth>, 4, digital, root, plus3dB),
    tracks(follow<square, smooth>, 5, digital, root, plus3dB),
    tracks(follow<square, smooth>, 6, digital, root, plus3dB),
    // Types 20 to 29
    tracks(follow<magnitude, instant>, 2, digital, linear, none),
    tracks(follow<magnitude, instant>, 3, digital, linear, none),
    tracks(follow<magnitude, instant>, 4, digital, linear, none),
    tracks(follow<magnitude, instant>, 5, digital, linear, none),
    tracks(follow<magnitude, instant>, 6, digital, linear, none),
    tracks(follow<magnitude, instant>, 2, analog, linear, none),
    tracks(follow<magnitude, instant>, 3, analog, linear, none),
    tracks(follow<magnitude, instant>, 4, analog, linear, none),
    tracks(follow<magnitude, instant>, 5, analog, linear, none),
    tracks(follow<magnitude, instant>, 6, analog, linear, none),
    // Types 30 to 39
    averages(root, none),
    tracks(followSoftly<square, smooth, firstStage>, byOrder, digital, root, plus3dB),
    tracks(followSoftly<softMagnitude, instant, lastStage>, byOrder, digital, linear, none),
    tracks(followWithOvershoot<instant>, byOrder, digital, linear, none),
    tracks(followSoftly<square, smooth, firstStage>, byOrder, digital, root, plus3dB),
    tracks(followSoftly<softMagnitude, instant, lastStage>, byOrder, digital, linear, none),
    tracks(followSoftly<square, smooth, notCounted>, byOrder, timeConstant, root, plus3dB),
    tracks(followSoftly<softMagnitude, instant, notCounted>, byOrder, timeConstant, linear, none),
    asks(make<CoreEvf1>),
    asks(make<CoreEvf2>),
    // Types 40 to 49
    asks(make<CoreEvf3>),
    asks(make<CoreEvf4>),
    asks(make<CoreEvf5>),
    asks(make<CoreEvf6>),
    asks(make<CoreEvf7>),
    asks(make<CoreEvf8, false>),
    asks(make<CoreEvf8, false>, loudness<CoreEvf8, &CoreEvf8::getlm>),
    asks(make<CoreEvf9>),
    asks(make<CoreEf10, CoreEf10::shortTerm>, loudness<CoreEf10, &CoreEf10::getls>),
    asks(make<CoreEf10, CoreEf10::momentary>, loudness<CoreEf10, &CoreEf10::getlm>),
    // Types 50 to 57
    asks(make<CoreEf10, CoreEf10::truePeak>, level<CoreEf10, &CoreEf10::gettp>),
    asks(make<CoreEf10, CoreEf10::samplePeak>, level<CoreEf10, &CoreEf10::getsp>),
    asks(make<CoreEvf8, true>, loudness<CoreEvf8, &CoreEvf8::getli>),
    asks(make<CoreEf10, CoreEf10::integrated>, loudness<CoreEf10, &CoreEf10::getli>),
    asks(make<CoreEvf8, true>, loudness<CoreEvf8, &CoreEvf8::getlr>),
    asks(make<CoreEf10, CoreEf10::loudnessRange>, loudness<CoreEf10, &CoreEf10::getlr>),
    asks(make<CoreEvf8, true>, loudness<CoreEvf8, &CoreEvf8::getit>),
    asks(make<CoreEf10, CoreEf10::integrated>, loudness<CoreEf10, &CoreEf10::getit>),
};

}

const FollowerType& FollowerType::of(int number)
{
    // Catches a missing or extra row, but not two rows in the wrong order.
    static_assert(std::size(types) == 58);
    const bool known = number >= 0 && number < static_cast<int>(std::size(types));
    return types[known ? number : off];
}
