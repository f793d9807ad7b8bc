#pragma once

#include "CoreFsys.h"
#include "CorePtcx.h"
#include "CoreSkel.h"

// The skin: how an instance's panel looks. A skin file is the file "ROM.XML" of a folder or an archive. The
// constructor reads the skin file, and merges the patch "SKIN" and the skin files of further folders and
// archives into it. Later files override earlier ones. Pictures are read when they are needed.
//
// Without a skin file, the panel has the built-in layout. If a skin file is malformed, the constructor throws
// a CoreAnsx.
class CoreSkin {
public:
    static constexpr const char* sCdefaultfontname = "Vorlan Classic";
    static constexpr const char* sCskinromname = "ROM.XML";
    static constexpr const char* sCpatchkey = "SKIN";
    static constexpr const char* sCpathseparator = "\\";
    static constexpr const char* sCalternativepriority = "ALT";
    static constexpr double dCnotvalue = -2.0;    // stands for a missing default value

    // `folder` is the folder or archive with the skin file. Such an archive is searched for in
    // `instanceFiles`, then on the disk. If the archive `alternative` exists, it is read instead. `further`
    // lists more folders and archives. `instanceFiles`, `patches` and `further` may be null.
    CoreSkin(CoreSptr<CorePool> pool, const CoreAnsx& folder, CoreSptr<CoreFsys> instanceFiles = {},
             const CoreSptr<CorePtcx>& patches = {}, const CoreAnsx& alternative = {},
             const CoreArry<CoreAnsx>* further = nullptr);
    explicit CoreSkin(CoreSptr<CorePool> pool);    // makes a skin with the built-in layout

    const CoreSkel* getsk() const { return &elements; }
    CoreSptr<CoreRout> getrt() const { return elements.routing; }
    CoreSptr<CoreStma> getsm() const { return elements.sequences; }
    CoreSptr<CoreIfmp> getif() const { return elements.interfaces; }
    std::array<short, 128> getpi() const { return elements.parameterIndex; }
    bool slave() const { return buttonList; }    // returns whether the skin file has a section "BUTTONS"
    CoreAnsx getdc() const { return document.settc(true, true); }    // returns the skin file after all merges

    // Pictures
    CoreSptr<CoreFsys> getfs() const { return files; }    // returns the files with the pictures
    void clsfs() { files.reset(); }                       // releases the files; results of getfs stay valid
    static CoreAnsx getfn(const CoreAnsx& name);          // returns `name`, or "0" for "NULL"
    CoreAnsx getfn(short font, short file) const;         // returns a font's picture name, or "0" for "NULL"

private:
    void readElements();

    CoreXml_ document;
    CoreSptr<CoreFsys> files;
    CoreSkel elements;
    bool buttonList = false;
};
