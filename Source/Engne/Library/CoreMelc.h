#pragma once

#include "CoreSptr.h"
#include "CoreXml_.h"
#include "Files.h"

#include <array>

// One slot of the program library: a value that is copied and moved as a whole. The program's document is
// never changed, only replaced, so that copies of a slot can share the document.
struct CoreMelc {
    bool valid = false;         // whether the slot holds a program; otherwise it is free
    bool packed = false;        // whether the program file is a packed archive, ".V2P"
    bool multiChain = false;    // whether the slot holds a multi-chain program (see CoreDdsp.h)
    bool lazy = false;          // whether only the program's name is known, as its file is still unread
    bool edited = false;    // true if the document differs from the program file, or if there is no such file

    CoreAnsx name;
    CoreAnsx programFile;         // path of the program file below the program sub-path
    CoreAnsx vectorFile = "0";    // name of the vector file; "0" if it is named like the program file
    std::array<CoreAnsx, 3> categories;
    CoreAnsx description;
    CoreAnsx vendor;
    CoreAnsx cachedFile;    // file that the program was read from; in an archive, the path within the archive
    CoreAnsx vectorSubPath = "0";
    CoreAnsx patch = "0";
    // Name of the program file with "$RATEKHZ" in place of the sample rate, if there are files for several
    // rates; otherwise "0".
    CoreAnsx alternativeFile = "0";
    CoreAnsx veltaFile;    // full path of the archive or descriptor that holds the program; empty without one
    FileStamp source;      // time and size of the file that was read; empty without a file
    CoreSptr<const CoreXml_> document;

    bool pending() const { return valid && !document; }    // returns whether the document has yet to be read

    // Frees the slot. Keeps some data of its program, in case a saved session restores that program.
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
