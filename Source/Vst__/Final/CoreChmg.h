#pragma once

#include "CoreDdst.h"
#include "ProgramRequests.h"

#include <string>

// Turns the engine's state into the bytes that a host saves with its session, and gives them back.
//
// Types 2 to 4 are wrapped: "NOCHUNK" with its zero, then an archive of one compressed item, whose name is
// the type. All others are the engine's text as it is. Reading goes by what the bytes are, whatever the type.
class CoreChmg {
public:
    CoreChmg(CoreSptr<CoreDdst> engine, int type);

    // Empty: the engine had no answer. It saves programs already that have still to come.
    std::string getck(bool forStateFile, const std::vector<ProgramRequests::Request>& toCome = {});
    void setck(const char* bytes, long size);

    // Numbered state files, which the engine asks to save or to load.
    bool isup_() const { return stateFiles != ""; }
    void doup_();    // does what it asked for, if anything

private:
    struct Form {
        int engineType = 0;    // 0: isn't told
        bool lazy = false;
        bool withoutMenus = false;
        int tag = 0;    // 0: not wrapped
    };
    Form formOf(bool forStateFile) const;
    static std::string wrapped(const std::string& state, int tag);
    static std::optional<std::string> unwrapped(const char* bytes, long size);

    const CoreSptr<CoreDdst> engine;
    const int type;
    const CoreAnsx stateFiles;    // their path, without a number
    CoreSmph asking;    // one state at a time is read or restored; the engine is told before what to save
};
