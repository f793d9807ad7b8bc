#pragma once

#include "CoreEnvu.h"

// A device that somebody measures, as a document of theirs describes it. What it doesn't say suits a
// compressor's attack.
//
//     <DEVICE>
//       <TONE>                                  the test tone
//         <LEVELS>9</LEVELS>
//         <LEVELSTEP>3</LEVELSTEP>
//       </TONE>
//       <MODEL>                                 what is made of the recording
//         <EXP>1</EXP>
//       </MODEL>
//     </DEVICE>
struct MeasuredDevice {
    MeasuredDevice() = default;
    // Throws a text when there is none, or when a value is no number in its range. Here a "0" is one, too.
    explicit MeasuredDevice(const CoreAnsx& path);

    static CoreAnsx help();    // a line for each key: what it means, and what counts without it

    CoreEnvu::CoreEnlc tone{.tonetype = CoreEnvu::sine,
                            .rate = 48000,
                            .period = 250,
                            .tonelength = 0.5,
                            .pause = 0.7,
                            .levels = 9,
                            .levelstep = 3,
                            .tonedouble = true,
                            .holdseries = true};
    CoreEnvu::CoreDclc model{.exptype = 1, .segments = 3, .firsthold = 1};
    CoreEnvu::Comparison fit{.hinttolerance = 0.1};    // how, without its files
};

// A number that a maker gives, with "." or "," as decimal sign. Throws a text, which `name` begins, when it
// is none from the lowest to the highest.
double givenNumber(const CoreAnsx& text, double lowest, double highest, const CoreAnsx& name = {});
