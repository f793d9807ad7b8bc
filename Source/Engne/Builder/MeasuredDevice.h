#pragma once

#include "CoreEnvu.h"

// A device that somebody measures, as a document of theirs describes it. What it doesn't say suits a
// compressor's attack.
//
//     <DEVICE>
//       <TONE>                                  the test tone (CoreEnvu::CoreEnlc); times are in seconds
//         <LEVELS>9</LEVELS>
//         <LEVELSTEP>3</LEVELSTEP>
//         <SECONDLENGTH>0.5</SECONDLENGTH>      a second burst: it is the release that is measured
//         <SECONDOFFSET>-12</SECONDOFFSET>
//         <HOLDTIME>0.1</HOLDTIME>              of the first one; there can be several
//       </TONE>
//       <MODEL>                                 what is made of the recording (CoreEnvu::CoreDclc)
//         <EXP>1</EXP>
//       </MODEL>
//     </DEVICE>
struct MeasuredDevice {
    explicit MeasuredDevice(const CoreAnsx& path);    // throws a text when there is none

    CoreEnvu::CoreEnlc tone{.tonetype = CoreEnvu::sine,
                            .rate = 48000,
                            .period = 250,
                            .tonelength = 0.5,
                            .pause = 0.7,
                            .levels = 9,
                            .levelstep = 3,
                            .tonedouble = true,
                            .holdseries = true};
    CoreEnvu::CoreDclc model{.exptype = 1, .segments = 3};
};
