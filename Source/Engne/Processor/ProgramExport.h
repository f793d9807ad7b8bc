#pragma once

#include "CoreFsys.h"

// What CorePrcs::svprf makes of the loaded program. "0" is no folder.
struct ProgramExport {
    static constexpr short withWaves = 2;

    // 2: a packed program and the archive of all that it needs. Any other mode saves the program alone: in
    // its own place, or packed in another one.
    short mode = 0;
    CoreAnsx folder = "0";                          // the data folder to write to, when not its own
    CoreSptr<CoreFsys> target;                      // gets the packed program as an item, in place of a disk
    bool xmlAsIs = false;                           // without the values of now
    bool packWaves = false, packProgram = false;    // compresses them
    ArchiveChecksum crcKind = ArchiveChecksum::none;
    CoreXmlm::iCserializertypes serializer = CoreXmlm::plain;

    // Before they are written, waves can be rendered anew: by frequency or else by length.
    int refFreq = -1;         // Hz; below 1 they aren't rendered by frequency
    bool equalise = false;    // the whole program, or each becomes an impulse of its level
    double eqMode = 1;        // 1 makes the response flat, another value fades that part of it at both ends
    bool eqListed = true;     // its gains, on the standard output
    long length = -1;         // microseconds; below 1 they stay as long as they are
    int cutRate = -1;         // of what is cut, in Hz; below 1 its own, and 0 also writes what is shorter
};
