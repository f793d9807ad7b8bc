#pragma once

#include "CoreParm.h"

#include <optional>

// A dynamics control of a program: publishes the gain that a compressor or an expander would give to a level.
// It takes no lock: whoever applies settings keeps that apart from updating.
class CoreDynm {
public:
    struct Settings {
        CoreAnsx thresholdname{}, inputname{};
        CoreAnsx rationame{};    // the slope above the threshold; its inverse for an expander
        bool expander = false;
        std::optional<short> curve{};    // how steeply the slope moves to the ratio; none takes it at once
        double rangelimit = 0;           // decibels above the threshold that count at most
        double gainpad = 0;              // decibels, added above the threshold
    };

    CoreDynm(const CoreSptr<DataSrce>& sources, CoreSptr<CoreSrce> output);

    void setvl(const Settings& settings);
    void setvl();                              // off
    Settings& settings() { return edited; }    // what is changed here counts after `rfrvl`
    void rfrvl() { setvl(Settings(edited)); }

    // The curve as the panel counts it: 0 is off, otherwise the order + 1.
    short getrc() const { return edited.curve ? *edited.curve + 1 : 0; }
    void setrc(short value) { edited.curve = value > 0 ? std::optional<short>(value - 1) : std::nullopt; }

    void updte();    // once a period

private:
    double gainAbove(double decibels) const;

    Settings edited;
    Settings applied;
    CoreParm threshold, input, ratio;
    CoreSptr<CoreSrce> output;
    bool active = false;
};
