#pragma once

#include "CoreParm.h"
#include "UnitTime.h"

#include <array>

// The state of an envelope on its way through the stages.
struct EnvelopeCourse {
    enum Stage { attack, decay, slope, sustain, release, idle };

    bool wasActivated = false, wasDeactivated = false;
    bool releaseRequested = false;

    Stage stage = idle;
    long position = 0;    // samples since the start
    long stageStart = 0, stageEnd = 0;
    double startLevel = 0, targetLevel = 0;
    int curve = 1;
    double level = 0;
};

// A five-stage envelope of a program. It starts when its activation source rises to 0 or above: attack, decay
// and slope lead to three levels in turn. The last level is held until the deactivation source has risen to
// 0 or above. It isn't thread-safe: the caller keeps changes of the settings and updates apart.
class CoreEnv_ : private EnvelopeCourse {
public:
    struct Settings {
        CoreAnsx activationname{}, deactivationname{};
        // Levels at the start and after attack, decay and slope. With a start level of 0, an envelope that
        // still sounds starts from its present level.
        std::array<double, 4> levels{};
        std::array<UnitTime, 4> times{};    // times of attack, decay, slope and release
        std::array<short, 4> curves{};      // exponents of these stages; up to 1: linear
        // All times, and all levels but the start level, are multiplied by a factor and by a source (0 to 1).
        double levelfactor = 0, timefactor = 0;
        CoreAnsx levelname{}, timename{};
    };

    CoreEnv_(const CoreSptr<DataSrce>& sources, CoreSptr<CoreSrce> output);

    void setvl(const Settings& settings);
    void setvl();                              // switches the envelope off
    Settings& settings() { return edited; }    // changes take effect with `rfrvl`
    void rfrvl() { setvl(Settings(edited)); }
    void setrt(int newRate, int oldRate);                           // sets the sample rate; the times stay
    void restart() { static_cast<EnvelopeCourse&>(*this) = {}; }    // goes back to the idle stage

    void updte(double samples);    // moves on by `samples`; called once per update period
    bool isQuiet() const { return stage == idle; }

private:
    void start();
    void advance(int samples);
    void beginNextStage();
    void aimAt(double level, int timeIndex);

    Settings edited;
    Settings applied;
    CoreParm activation, deactivation, levelScale, timeScale;
    CoreSptr<CoreSrce> output;

    bool enabled = false;
};
