#pragma once

#include "CoreDsmn.h"
#include "CorePool.h"
#include "CoreSkmo.h"

// An add-on of the skin: sets of pictures, of which the user chooses one in a menu. The pictures of the
// chosen set replace some of the panel's pictures. Files in the add-on folder list the sets. A set with a
// group in brackets in its name, such as "[Wood] Oak", is in the submenu "Wood".
class CoreAdmg {
public:
    // Reads the lists of sets: all files in `folder` whose names begin with `name` (without its extension).
    // `folder` ends with a separator. Malformed files are logged and skipped.
    CoreAdmg(CoreSptr<CorePool> pool, const CoreAnsx& folder, const CoreAnsx& name,
             CoreSptr<CoreSkmd::CoreSkmo> model, const CoreAnsx& skinName);

    void pushm(CoreDsmn& menu) const;    // replaces the menu's entries with the names of the picture sets
    CoreAnsx getit(int index) const;    // returns the name of a set, or an empty text if there is no such set

    // Loads the pictures of the set `choice` into the skin. Returns their folder or archive, or "0" for an
    // unknown set. With `restore`, skips the set that was restored last, and returns an empty text for it.
    CoreAnsx setmr(const CoreAnsx& choice, bool restore);

private:
    struct CoreItlc {
        CoreAnsx name;
        CoreAnsx source;    // a folder or an archive in the add-on folder
    };
    void init_(const CoreAnsx& name);
    void readm(const CoreAnsx& path);
    const CoreItlc* find(const CoreAnsx& choice) const;
    void showArchive(const CoreAnsx& source, const CoreAnsx& path, const CoreAnsx& choice);
    void showFolder(const CoreAnsx& path, const CoreAnsx& choice);

    const CoreSptr<CorePool> pool;
    const CoreAnsx folder;
    const CoreSptr<CoreSkmd::CoreSkmo> model;
    const CoreAnsx skinName;
    std::vector<CoreItlc> items;    // picture sets, sorted by name
    CoreAnsx applied = "NULL";      // name of the picture set that was restored last
};
