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

// The units of a program, which modulate, shape and delay the sound around the convolution. Every program has
// the same units, whatever its file says: units are built once, and a load only configures them. Most units
// write their output to a modulation source, which all units can read.
struct ProgramUnits {
    struct Services {
        CoreSptr<CorePool> pool;
        CoreSptr<CoreVcsy> syncSlots;    // may be null
        CoreSptr<CoreBlnk> blink;
    };
    // Controls 9 and 10 are gains, unless `ninthMix` and `tenthMix` make them mix controls.
    ProgramUnits(const Services& services, bool ninthMix, bool tenthMix);

    CoreSptr<DataSrce> sources = std::make_shared<DataSrce>();

    std::array<CoreLfo_, 4> lfos;
    std::array<CoreFun_, 24> functions;
    std::array<CoreRfun, 5> rawFunctions;
    std::array<CoreSptr<CorePrm_>, 16> displayed;    // displayed parameters, in the order the user has chosen
    std::array<CoreEnvf, 8> followers;
    std::array<CoreDynm, 2> dynamics;
    std::array<CoreEnv_, 2> envelopes;
    std::array<CoreConn, 4> connections;

    CorePfun clipper, inputClipper;
    std::array<CoreBfun, 8> blenders, inputBlenders;
    CoreDlyx delayer;

    std::array<CoreIfce, 128> controls;    // controls that the host and the panel can change

    // Return the gains of controls 9 and 10. In its middle position, a control has a gain of 1.
    double inputGain() const { return 2 * controls[8].getvl(false, true); }
    double outputGain() const { return 2 * controls[9].getvl(false, true); }

    // Values that the processor reads, and that modulation sources can control

    std::array<CoreParm, 16> auxiliaries;
    CoreParm feedback, dry, lookAhead;
    struct Trim {
        // Trims of both channels. `both` multiplies the sound of the input, but divides that of the output.
        // `second` always divides the sound.
        CoreParm both, second;
        std::array<CoreParm, 2> eachChannel;    // trims of the left and the right channel

        // Last trim factors; trimRaiseStep limits the next ones.
        double lastBoth = 1;
        std::array<double, 2> lastOfEach{1, 1};

        bool eachActive() const { return eachChannel[0].actve() && eachChannel[1].actve(); }
    } inputTrim, outputTrim;
};

template <class Units>
auto* unitAt(Units& units, int index)
{
    return index >= 0 && index < std::ssize(units) ? &units[index] : nullptr;
}
