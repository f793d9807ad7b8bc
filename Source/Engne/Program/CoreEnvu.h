#pragma once

#include "CoreArry.h"
#include "CoreFsys.h"
#include "CoreWave.h"

// Reads one measured response into memory: a wave file, or sample values as text (".CSV"). Those who build
// models of measured devices also describe their work here.
class CoreEnvu {
public:
    // The test signal that was played into the device: bursts of a tone, a step of levels apart.
    struct CoreEnlc {
        int tonetype = 0;    // 0 square, 1 white noise, 2 sine, 3 constant
        int rate = 0;
        int period = 0;                // of the tone, in microseconds
        double tonelength = 0;         // of a burst, in seconds
        double pause = 0;              // seconds of silence before and after the bursts of each level
        int levels = 0;                // how many steps
        double levelstep = 0;          // decibels that each is lower than the one before
        double startlevel = 0;         // decibels, of the first
        bool tonedouble = false;       // the file holds 64-bit samples
        bool release = false;          // a second burst follows the first, to time the way to its level
        double secondlength = 0;       // seconds
        double secondoffset = 0;       // decibels from the first
        bool holdseries = false;       // bursts of many lengths, in place of the steps
        CoreArry<double> holdtimes;    // seconds
        bool kscale = false;           // measured times are divided by 1000
    };

    // How a model is built from the response.
    struct CoreDclc {
        bool datadouble = false;    // it is written with 64-bit samples
        int exptype = 0;            // the follower type that it imitates
        bool weighttime = false;    // elements are placed by time, not by level
        bool splitmode = false;     // otherwise their mean counts
        int segments = 0;           // into which a transition is cut
        bool perhold = false;       // a model for each hold time, not for each level
        int firsthold = 0, lasthold = 0;
        CoreArry<CoreAnsx> templates;    // of the models' documents
    };

    // A point of a curve over level differences, sorted by its key.
    struct SORTEDLOC {
        CoreAnsx key;
        double x = 0, y = 0;
        CoreAnsx source;    // the file that it came from
    };

    CoreEnvu(CoreSptr<CorePool> pool, CoreSptr<CoreFsys> archive);

    long open_(const CoreAnsx& path);    // how many samples there are; 0 when it can't be read
    // The samples, in one channel; of a stereo file the second one. Whoever holds them keeps them.
    CoreSptr<CoreWave> getim() const { return response; }
    void close() { response.reset(); }

    const CoreSptr<CorePool> pool;
    const CoreSptr<CoreFsys> archive;

private:
    CoreSptr<CoreWave> response;    // none before the first file
};
