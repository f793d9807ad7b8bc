#pragma once

#include "CBitmap.h"
#include "CoreFsys.h"

#include <map>
#include <tuple>

// The pictures of one editor. Each is loaded once, shared by all controls that show it, and stays until the
// pool goes: after the last of them. Used under the editor's lock.
class CoreBitm {
public:
    // The picture of that name, or the built-in one of that number when `files` have no such name. Where they
    // have it, that of `replacements` comes first. Never null, but without a picture (0 by 0) when there is
    // none, or none that can be read.
    CBitmap* stabm(CoreFsys& files, const CoreAnsx& name, int number, CoreFsys* replacements = nullptr);

    // Is the picture there in that density, too? Only what comes from the same place is the same picture: an
    // archive or the folder.
    static bool has(CoreFsys& files, const CoreAnsx& name, double density);
    double density = 1;    // wanted; where the files lack it, a picture is enlarged

private:
    std::shared_ptr<const Picture> load(CoreFsys& files, const CoreAnsx& name) const;

    std::map<std::tuple<CoreAnsx, CoreAnsx, int>, std::unique_ptr<CBitmap>>
        pictures;    // folder, name, number
};
