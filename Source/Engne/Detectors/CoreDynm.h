#pragma once

#include "CoreParm.h"

#include <optional>

// A dynamics control of a program: computes the gain that a compressor or an expander would apply to a level,
// and writes it into a modulation source. It isn't thread-safe.
class CoreDynm {
public:
    struct Settings {
        CoreAnsx thresholdname{}, inputname{};    // sources; the threshold can also be a number
        CoreAnsx rationame{};                     // slope above the threshold; an expander uses 1 / slope
        bool expander = false;
        std::optional<short> curve{};    // knee, from 0 (softest) to 8; none: a hard knee
        double rangelimit = 0;           // decibels above the threshold at which the gain stops changing
        double gainpad = 0;              // decibels, added to the gain above the threshold
    };

    CoreDynm(const CoreSptr<DataSrce>& sources, CoreSptr<CoreSrce> output);

    void setvl(const Settings& settings);
    void setvl();                              // switches the control off
    Settings& settings() { return edited; }    // changes take effect with `rfrvl`
    void rfrvl() { setvl(Settings(edited)); }

    // The number of the curve on the panel: 0 without a curve, otherwise `curve` + 1.
    short getrc() const { return edited.curve ? *edited.curve + 1 : 0; }
    void setrc(short value) { edited.curve = value > 0 ? std::optional<short>(value - 1) : std::nullopt; }

    void updte();    // writes the gain into `output`; called once per update period

private:
    double gainAbove(double decibels) const;

    Settings edited;
    Settings applied;
    CoreParm threshold, input, ratio;
    CoreSptr<CoreSrce> output;
    bool active = false;
};
