#pragma once

#include "CoreParm.h"
#include "UnitTime.h"

#include <array>

// Where an envelope is in its stages.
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

// A five-stage envelope of a program. A source that rises to 0 starts it: attack, decay and slope lead to
// three levels in turn, and the last one lasts until another source releases it. It takes no lock: whoever
// applies settings keeps that apart from updating.
class CoreEnv_ : private EnvelopeCourse {
public:
    struct Settings {
        CoreAnsx activationname{}, deactivationname{};
        std::array<double, 4> levels{};     // at the start and after attack, decay and slope
        std::array<UnitTime, 4> times{};    // of attack, decay, slope and release
        std::array<short, 4> curves{};      // exponents, 1 is a line
        double levelfactor = 0, timefactor = 0;
        CoreAnsx levelname{}, timename{};    // scale further, from 0 to 1
    };

    CoreEnv_(const CoreSptr<DataSrce>& sources, CoreSptr<CoreSrce> output);

    void setvl(const Settings& settings);
    void setvl();                              // off
    Settings& settings() { return edited; }    // what is changed here counts after `rfrvl`
    void rfrvl() { setvl(Settings(edited)); }
    void setrt(int newRate, int oldRate);    // another sample rate: its times stay
    void restart() { static_cast<EnvelopeCourse&>(*this) = {}; }

    void updte(double samples);    // once a period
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
