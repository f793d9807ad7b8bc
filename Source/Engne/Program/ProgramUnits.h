#pragma once

#include "CoreBfun.h"
#include "CoreConn.h"
#include "CoreDlyx.h"
#include "CoreDynm.h"
#include "CoreEnv_.h"
#include "CoreEnvf.h"
#include "CoreFun_.h"
#include "CoreIfce.h"
#include "CoreLfo_.h"
#include "CorePfun.h"
#include "CorePrm_.h"
#include "CoreRfun.h"

#include <array>

// The units of a program: what moves, shapes and delays around the convolution. Every program has the same
// ones, whatever its file says. They are built once and stay where they are; a load only configures them.
// What a unit puts out is a source that every other can be bound to.
struct ProgramUnits {
    struct Services {
        CoreSptr<CorePool> pool;
        CoreSptr<CoreVcsy> syncSlots;    // may be none
        CoreSptr<CoreBlnk> blink;
    };
    // The ninth and tenth control are gains, unless they are asked for as mix controls.
    ProgramUnits(const Services& services, bool ninthMix, bool tenthMix);

    CoreSptr<DataSrce> sources = std::make_shared<DataSrce>();

    std::array<CoreLfo_, 4> lfos;
    std::array<CoreFun_, 24> functions;
    std::array<CoreRfun, 5> rawFunctions;
    std::array<CoreSptr<CorePrm_>, 16> displayed;    // the user can exchange them
    std::array<CoreEnvf, 8> followers;
    std::array<CoreDynm, 2> dynamics;
    std::array<CoreEnv_, 2> envelopes;
    std::array<CoreConn, 4> connections;

    CorePfun clipper, inputClipper;
    std::array<CoreBfun, 8> blenders, inputBlenders;
    CoreDlyx delayer;

    std::array<CoreIfce, 128> controls;    // of the host and the panel

    // The ninth and tenth control hold half of a gain: their middle changes nothing.
    double inputGain() const { return 2 * controls[8].getvl(false, true); }
    double outputGain() const { return 2 * controls[9].getvl(false, true); }

    // Inputs of the processor itself
    std::array<CoreParm, 16> auxiliaries;
    CoreParm feedback, dry, lookAhead;
    struct Trim {
        CoreParm both, second;                  // of both channels
        std::array<CoreParm, 2> eachChannel;    // left and right

        double lastBoth = 1;    // what was given out, where steps are limited
        std::array<double, 2> lastOfEach{1, 1};

        bool eachActive() const { return eachChannel[0].actve() && eachChannel[1].actve(); }
    } inputTrim, outputTrim;
};

// The unit of that index, or null for one outside: callers pass on numbers that came over the network.
template <class Units>
auto* unitAt(Units& units, int index)
{
    return index >= 0 && index < std::ssize(units) ? &units[index] : nullptr;
}
