#pragma once

#include "CoreFsys.h"
#include "CorePtcx.h"
#include "CoreSkel.h"

// How an instance's panel looks: the skin file "ROM.XML" of a folder or an archive, with the patch "SKIN" and
// the skin files and pictures of further places merged in, the later ones over the earlier ones. All is read
// when the skin is made, and then stays.
//
// A skin without that file is an empty one; a malformed file throws its CoreAnsx.
class CoreSkin {
public:
    static constexpr const char* sCdefaultfontname = "Vorlan Classic";
    static constexpr const char* sCskinromname = "ROM.XML";
    static constexpr const char* sCpatchkey = "SKIN";
    static constexpr const char* sCpathseparator = "\\";
    static constexpr const char* sCalternativepriority = "ALT";
    static constexpr double dCnotvalue = -2.0;    // a parameter has no such value

    // The folder may be an archive, which `alternative` replaces when there is such a file. `instanceFiles`
    // may hold the archive; `patches` and `further` may be null.
    CoreSkin(CoreSptr<CorePool> pool, const CoreAnsx& folder, CoreSptr<CoreFsys> instanceFiles = {},
             const CoreSptr<CorePtcx>& patches = {}, const CoreAnsx& alternative = {},
             const CoreArry<CoreAnsx>* further = nullptr);
    explicit CoreSkin(CoreSptr<CorePool> pool);    // the built-in layout, without a file

    const CoreSkel* getsk() const { return &elements; }
    CoreSptr<CoreRout> getrt() const { return elements.routing; }
    CoreSptr<CoreStma> getsm() const { return elements.sequences; }
    CoreSptr<CoreIfmp> getif() const { return elements.interfaces; }
    std::array<short, 128> getpi() const { return elements.parameterIndex; }
    bool slave() const { return buttonList; }    // its setup items are in a list "BUTTONS"
    CoreAnsx getdc() const { return document.settc(true, true); }    // the merged skin file

    // Pictures, by name
    CoreSptr<CoreFsys> getfs() const { return files; }
    void clsfs() { files.reset(); }                  // when all who read pictures have their own handle
    static CoreAnsx getfn(const CoreAnsx& name);     // "0" for "NULL"
    CoreAnsx getfn(short font, short file) const;    // the same for one of a font's files

private:
    void readElements();

    CoreXml_ document;
    CoreSptr<CoreFsys> files;
    CoreSkel elements;
    bool buttonList = false;
};
