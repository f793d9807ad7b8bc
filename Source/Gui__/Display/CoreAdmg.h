#pragma once

#include "CoreDsmn.h"
#include "CorePool.h"
#include "CoreSkmo.h"

// An add-on of the skin: sets of pictures, of which the user chooses one in a menu. The pictures of the
// chosen set replace some of the panel's pictures. Files in the add-on folder list the sets. A set with a
// group in brackets in its name, such as "[Wood] Oak", stands in the submenu "Wood".
class CoreAdmg {
public:
    // Reads the lists of sets: all files in `folder` whose names begin with `name`, apart from its extension.
    // `folder` ends with a separator. Malformed files are logged and skipped.
    CoreAdmg(CoreSptr<CorePool> pool, const CoreAnsx& folder, const CoreAnsx& name,
             CoreSptr<CoreSkmd::CoreSkmo> model, const CoreAnsx& skinName);

    void pushm(CoreDsmn& menu) const;    // replaces the menu's entries with the names of the sets
    CoreAnsx getit(int index) const;    // returns the name of a set, or an empty text if there is no such set

    // Gives the skin the pictures of the set `choice`. Returns the folder or archive with these pictures, or
    // "0" for an unknown set. With `restore`, does nothing and returns an empty text if `choice` is the set
    // that was restored last.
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
    std::vector<CoreItlc> items;    // sets, sorted by name
    CoreAnsx applied = "NULL";      // name of the set that was restored last
};
