#include "CoreLutl.h"

#include "CoreArry.h"
#include "CoreHutl.h"
#include "CoreXutl.h"
#include "Files.h"

#include <filesystem>

bool CoreLutl::crtpt(const CoreAnsx& path)
{
    std::error_code error;
    std::filesystem::create_directories(existingPath(path), error);
    return isFolder(path);
}

void CoreLutl::clept(const CoreAnsx& folder)
{
    CoreArry<CoreAnsx> names;
    int count = 0;
    CoreHutl::readr(folder, "*", names, count, "0");
    for (const CoreAnsx& name : names)
        if (!CoreXutl::delfl(folder + "/" + name))
            throw CoreAnsx("Can't remove ") + name;
}
