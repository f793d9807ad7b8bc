#pragma once

#include "CoreFsys.h"

// How CorePrcs::Export::svprf exports the loaded program.
struct ProgramExport {
    static constexpr short withWaves = 2;

    // `withWaves` writes a packed program and an archive of all files that it needs; with `target`, only the
    // program. Other modes never write the archive. If neither `folder` nor `target` is set, they save the
    // program in its own file.
    short mode = 0;
    CoreAnsx folder = "0";        // data folder to write to; "0": the program's own
    CoreSptr<CoreFsys> target;    // if set: archive that gets the packed program; no file is written
    bool xmlAsIs = false;         // whether to save the program's own file without the latest edits
    bool packWaves = false, packProgram = false;    // whether to compress the waves or the program
    ArchiveChecksum crcKind = ArchiveChecksum::none;
    CoreXmlm::iCserializertypes serializer = CoreXmlm::plain;

    // The settings from here on change the waves (the recorded responses) before they are written.
    int refFreq = -1;    // reference frequency in Hz; below 1, neither value of `equalise` has an effect
    // True equalises the waves. False replaces each wave by a single impulse, as loud as the wave at refFreq.
    bool equalise = false;
    // How to equalise: 1 makes the program's frequency response flat. A value between 0 and 1 only levels the
    // ends of the spectrum: see CoreEleq::Fit::edgeFraction.
    double eqMode = 1;
    bool eqListed = true;    // whether to print the equaliser's gains to the standard output
    long length = -1;        // new length of the waves in microseconds; below 1, they aren't cut
    // New sample rate in Hz for waves that are cut, if refFreq isn't set. 0 and -1 keep the rate. With -1,
    // only waves longer than `length` are rewritten; with 0, shorter ones, too.
    int cutRate = -1;
};
