#pragma once

#include "CoreDsmn.h"
#include "CorePool.h"
#include "CoreSkmo.h"

// An add-on of the skin: sets of pictures that replace some of the panel's. Files in the add-on folder list
// them; a name with a group in brackets, "[Wood] Oak", stands in a submenu of that name.
class CoreAdmg {
public:
    // The folder is taken as it stands, with its separator. A file that can't be read is logged and left out.
    CoreAdmg(CoreSptr<CorePool> pool, const CoreAnsx& folder, const CoreAnsx& name,
             CoreSptr<CoreSkmd::CoreSkmo> model, const CoreAnsx& skinName);

    void pushm(CoreDsmn& menu) const;
    CoreAnsx getit(int index) const;    // in order of name; empty outside

    // Gives the skin the pictures of a choice, and answers where they come from: "0" for an unknown choice.
    // With `restore`, one that is in place already gives an empty text.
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
    std::vector<CoreItlc> items;    // by name
    CoreAnsx applied = "NULL";      // by the last restore
};
