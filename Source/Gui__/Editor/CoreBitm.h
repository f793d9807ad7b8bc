#pragma once

#include "CBitmap.h"
#include "CoreFsys.h"

#include <map>
#include <tuple>

// The pictures of one editor. Each picture is loaded once, and shared by all controls that show it. A
// CoreBitm must outlive these controls. Not thread-safe.
class CoreBitm {
public:
    // Returns the picture `name`: from `replacements` if both `files` and `replacements` have it, otherwise
    // from `files`. If `files` lack it, returns the built-in picture `number`. Never returns null: if there
    // is no picture, or if it can't be read, the bitmap is empty (0 by 0).
    CBitmap* stabm(CoreFsys& files, const CoreAnsx& name, int number, CoreFsys* replacements = nullptr);

    // Returns whether the picture `name`, such as "Knob.png", has a file for this density, such as
    // "Knob@2x.png". Returns false if one of the two is an item of `files` and the other a file on disk,
    // because they may show different things.
    static bool has(CoreFsys& files, const CoreAnsx& name, double density);
    double density = 1;    // density of the files to load; a picture without such a file is enlarged

private:
    std::shared_ptr<const Picture> load(CoreFsys& files, const CoreAnsx& name) const;

    std::map<std::tuple<CoreAnsx, CoreAnsx, int>, std::unique_ptr<CBitmap>>
        pictures;    // the key is folder, name and number
};
