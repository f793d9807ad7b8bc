#pragma once

#include "CoreNode.h"
#include "CorePool.h"
#include "CoreSptr.h"

#include <optional>

// The name, categories and description in a program file. They can be read and changed without loading the
// program.
struct ProgramSummary {
    CoreAnsx name, categories[3], description;
    CoreAnsx vectorFile;    // name of the archive with the responses; setni ignores it

    // Reads the summary of a program file. Returns nothing if the file holds no program.
    static std::optional<ProgramSummary> getni(const CoreSptr<CorePool>& pool, const CoreAnsx& path);

    // Writes the summary into the program file at `path`, and merges `changes` into its document. If
    // `newPath` isn't "0", saves the result there, and leaves the old file unchanged. Returns false if the
    // file holds no program, or can't be written.
    bool setni(const CoreSptr<CorePool>& pool, const CoreAnsx& path, const CoreNode* changes = nullptr,
               const CoreAnsx& newPath = "0") const;
};
