#pragma once

#include "CoreEnvu.h"
#include "CoreXml_.h"

// Settings for the measurement of a device, from an XML document that a user has written. The defaults suit
// the attack of a compressor.
//
//     <DEVICE>
//       <TONE>                                  the test tone
//         <LEVELS>9</LEVELS>
//         <LEVELSTEP>3</LEVELSTEP>
//       </TONE>
//       <MODEL>                                 how the model is built
//         <EXP>1</EXP>
//       </MODEL>
//     </DEVICE>
struct MeasuredDevice {
    MeasuredDevice() = default;
    // Reads the document. If it is wrong, throws a text that says why.
    explicit MeasuredDevice(const CoreAnsx& path);

    // Returns a line for each key, with its meaning and its default.
    static CoreAnsx help();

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
    CoreEnvu::Comparison fit{.hinttolerance = 0.1};    // settings for a fit; the caller adds the file names
};

// Checks of user input. If the input is wrong, these operations throw a text that says why.

// Returns the number that a text holds, with "." or "," as decimal sign. It must lie between `lowest` and
// `highest`. The thrown text begins with `name`.
double givenNumber(const CoreAnsx& text, double lowest, double highest, const CoreAnsx& name = {});
// Reads the file at `path` into `document`, and returns the element `name`.
const CoreNode& givenElement(CoreXml_& document, const CoreAnsx& path, const char* name);
