#pragma once

#include "CoreEnvu.h"
#include "CoreXml_.h"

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
    // Throws a text when there is none, when it has a key that means nothing here, or when a value is no
    // number in its range. Here a "0" is one, too.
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

// What makers give. These throw a text that tells them what is wrong with it.

// A number from the lowest to the highest, with "." or "," as decimal sign. The text begins with the name.
double givenNumber(const CoreAnsx& text, double lowest, double highest, const CoreAnsx& name = {});
// The element of that name which the file holds.
const CoreNode& givenElement(CoreXml_& document, const CoreAnsx& path, const char* name);
