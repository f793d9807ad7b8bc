#pragma once

#include "CoreParm.h"
#include "UnitTime.h"

#include <array>

// The part of an envelope's state that its `restart` resets.
struct EnvelopeCourse {
    enum Segment { attack, decay, slope, sustain, release, idle };

    bool wasActivated = false, wasDeactivated = false;
    bool releaseRequested = false;

    Segment segment = idle;
    long position = 0;    // samples since the start
    long segmentStart = 0, segmentEnd = 0;
    double startLevel = 0, targetLevel = 0;
    int curve = 1;
    double level = 0;
};

// A five-segment envelope of a program. It starts when its activation source rises to 0 or above. Attack,
// decay and slope each lead to a new level. The level after the slope is held until the deactivation source
// has risen to 0 or above. The envelope isn't thread-safe.
class CoreEnv_ : private EnvelopeCourse {
public:
    struct Settings {
        CoreAnsx activationname{}, deactivationname{};
        // Levels at the start and after attack, decay and slope. With a start level of 0, the envelope starts
        // from its current level.
        std::array<double, 4> levels{};
        std::array<UnitTime, 4> times{};    // times of attack, decay, slope and release
        std::array<short, 4> curves{};      // exponents of these segments; 1 or less: linear
        // All times, and all levels but the start level, are multiplied by a factor and by a source (0 to 1).
        double levelfactor = 0, timefactor = 0;
        CoreAnsx levelname{}, timename{};
    };

    CoreEnv_(const CoreSptr<DataSrce>& sources, CoreSptr<CoreSrce> output);

    void setvl(const Settings& settings);
    void setvl();                              // switches the envelope off
    Settings& settings() { return edited; }    // changes take effect with `rfrvl`
    void rfrvl() { setvl(Settings(edited)); }
    void setrt(int newRate, int oldRate);                           // converts the times to a new sample rate
    void restart() { static_cast<EnvelopeCourse&>(*this) = {}; }    // makes the envelope idle

    void updte(double samples);    // advances by `samples`; called once per update period
    bool isQuiet() const { return segment == idle; }

private:
    void start();
    void advance(int samples);
    void beginNextSegment();
    void aimAt(double level, int timeIndex);

    Settings edited;
    Settings applied;
    CoreParm activation, deactivation, levelScale, timeScale;
    CoreSptr<CoreSrce> output;

    bool enabled = false;
};
