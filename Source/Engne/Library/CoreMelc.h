#pragma once

#include "CoreSptr.h"
#include "CoreXml_.h"
#include "Files.h"

#include <array>

// One slot of the program library: a value that is copied, moved and emptied as a whole. Its document is
// never changed, only replaced, so copies share it.
struct CoreMelc {
    bool valid = false;     // it holds a program; otherwise it is free
    bool packed = false;    // the program file is an archive of its own, ".V2P"
    bool plugin = false;    // not a program but the descriptor of a Velta plug-in
    bool lazy = false;      // only registered so far: nothing but its name is known
    bool edited = false;    // its document is what a user has made of it: its file says something else

    CoreAnsx name;
    CoreAnsx programFile;         // below the program sub-path
    CoreAnsx vectorFile = "0";    // "0": named like the program file
    std::array<CoreAnsx, 3> categories;
    CoreAnsx description;
    CoreAnsx vendor;
    CoreAnsx cachedFile;    // the full path that the program was read from
    CoreAnsx vectorSubPath = "0";
    CoreAnsx patch = "0";
    CoreAnsx alternativeFile = "0";    // a program file name with "$RATEKHZ" in it
    CoreAnsx veltaFile;                // the archive or descriptor that it came from
    FileStamp source;                  // of the file that it was read from; none when it came from elsewhere
    CoreSptr<const CoreXml_> document;

    bool pending() const { return valid && !document; }    // to be read when somebody asks for the document

    // What a free slot still knows of its last program helps a saved session that brings the program back.
    void reset()
    {
        CoreMelc empty;
        empty.programFile = std::move(programFile);
        empty.vectorSubPath = std::move(vectorSubPath);
        empty.patch = std::move(patch);
        empty.veltaFile = std::move(veltaFile);
        *this = std::move(empty);
    }
};
