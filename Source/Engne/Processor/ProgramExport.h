#pragma once

#include "CoreFsys.h"

// How CorePrcs::Export::svprf exports the loaded program.
struct ProgramExport {
    static constexpr short withWaves = 2;

    // `withWaves` writes a packed program, and an archive of all files that it needs. Any other mode saves
    // the program alone: in its own file, or packed to `folder` or `target`.
    short mode = 0;
    CoreAnsx folder = "0";        // data folder to write to; "0": the program's own
    CoreSptr<CoreFsys> target;    // if set, gets the packed program as an item; no file is written
    bool xmlAsIs = false;         // leaves the present values out of the program's own file
    bool packWaves = false, packProgram = false;    // compress the waves or the program
    ArchiveChecksum crcKind = ArchiveChecksum::none;
    CoreXmlm::iCserializertypes serializer = CoreXmlm::plain;

    // Waves (the recorded responses) can be changed before they are written: by frequency, by length, or
    // both.
    int refFreq = -1;    // frequency in Hz; below 1, waves aren't changed by frequency
    // With refFreq: true equalises the program, and false turns each wave into a single impulse that is as
    // loud as the wave at refFreq.
    bool equalise = false;
    // 1 makes the program's response flat. Any other value is the part of the spectrum, at both ends, that
    // fades to the level of one band. refFreq selects the band: see CoreEleq::Fit::edgeReference.
    double eqMode = 1;
    bool eqListed = true;    // lists the equalisation's gains on the standard output
    long length = -1;        // microseconds; below 1, waves aren't cut
    // Sample rate in Hz for waves that are only cut by `length`. Below 1, waves keep their rate; 0 also
    // rewrites waves that are shorter than `length`.
    int cutRate = -1;
};
