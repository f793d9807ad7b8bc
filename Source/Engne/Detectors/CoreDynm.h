#pragma once

#include "CoreParm.h"

#include <optional>

// A dynamics control of a program: writes into a source the gain that a compressor or an expander would give
// to a level. It isn't thread-safe: the caller keeps changes of the settings and updates apart.
class CoreDynm {
public:
    struct Settings {
        CoreAnsx thresholdname{}, inputname{};    // sources; the threshold can also be a number
        CoreAnsx rationame{};    // slope above the threshold, or for an expander the inverse slope
        bool expander = false;
        std::optional<short> curve{};    // how fast the slope goes from 1 to the ratio; none: at once
        double rangelimit = 0;           // decibels above the threshold at which the gain stops changing
        double gainpad = 0;              // decibels, added to the gain above the threshold
    };

    CoreDynm(const CoreSptr<DataSrce>& sources, CoreSptr<CoreSrce> output);

    void setvl(const Settings& settings);
    void setvl();                              // switches the control off
    Settings& settings() { return edited; }    // changes take effect with `rfrvl`
    void rfrvl() { setvl(Settings(edited)); }

    // The curve as the panel counts it: 0 without a curve, otherwise `curve` + 1.
    short getrc() const { return edited.curve ? *edited.curve + 1 : 0; }
    void setrc(short value) { edited.curve = value > 0 ? std::optional<short>(value - 1) : std::nullopt; }

    void updte();    // writes the gain into the source; called once per update period

private:
    double gainAbove(double decibels) const;

    Settings edited;
    Settings applied;
    CoreParm threshold, input, ratio;
    CoreSptr<CoreSrce> output;
    bool active = false;
};
