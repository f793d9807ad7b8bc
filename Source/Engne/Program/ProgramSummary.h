#pragma once

#include "CoreNode.h"
#include "CorePool.h"
#include "CoreSptr.h"

#include <optional>

// What a program file says of itself, read and changed without loading the program.
struct ProgramSummary {
    CoreAnsx name, categories[3], description;
    CoreAnsx vectorFile;    // is only read

    // Nothing when the file holds no program.
    static std::optional<ProgramSummary> getni(const CoreSptr<CorePool>& pool, const CoreAnsx& path);

    // Writes it into the file, or into a copy at the new path when that isn't "0". May also merge a tree into
    // the document. False when there is no program or the file can't be written.
    bool setni(const CoreSptr<CorePool>& pool, const CoreAnsx& path, const CoreNode* changes = nullptr,
               const CoreAnsx& newPath = "0") const;
};
