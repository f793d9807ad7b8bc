#pragma once

#include "CoreEnvu.h"

// A device that somebody measures, as a document of theirs describes it:
//
//     <DEVICE>
//       <TONE>                              the test tone; see CoreEnvu::CoreEnlc
//         <PERIOD>250</PERIOD>              of a sine, in microseconds
//         <LEVELS>11</LEVELS>
//         <HOLDTIME>0.1</HOLDTIME>          one for each hold time of a hold series
//       </TONE>
//       <MODEL><EXP>1</EXP></MODEL>         the follower that imitates it; see CoreEnvu::CoreDclc
//     </DEVICE>
struct MeasuredDevice {
    explicit MeasuredDevice(const CoreAnsx& path);    // throws a text when there is none

    CoreEnvu::CoreEnlc tone{.tonetype = CoreEnvu::sine,
                            .rate = 48000,
                            .period = 250,
                            .tonelength = 0.5,
                            .pause = 0.1,
                            .levels = 11,
                            .levelstep = 3,
                            .tonedouble = true};
    CoreEnvu::CoreDclc model{.exptype = 9, .segments = 10};
};
