#pragma once

#include "CoreSkin.h"
#include "Files.h"
#include "TemporaryFolder.h"

inline const auto pool = std::make_shared<CorePool>();

// Writes a skin file with the given sections into a temporary folder, and reads it.
struct SkinOf {
    explicit SkinOf(const std::string& sections)
        : folder(), written(replaceFile(folder / "ROM.XML", "<SKIN>" + sections + "</SKIN>")),
          skin(pool, folder.path.string())
    {
    }

    const CoreSkel& panel() const { return *skin.getsk(); }
    CoreSkmd::CoreSkmo& model() const { return *panel().model; }

    TemporaryFolder folder;
    bool written;
    CoreSkin skin;
};
