#pragma once

#include "CoreAnsx.h"

// The kind of this build: 1 is a release. In a development build (2), tools write more files.
struct ZeduDir_ {
    static constexpr short aZaziraroz = 1;
};

// The log file, with a line of text for each message. setpt sets its folder, and setfn its name. While one of
// them is empty, nothing is written. setdb sets the highest level of messages that are written. The audio
// thread must not use this class.
class CoreLog_ {
public:
    // Writes a message, after `indent` dashes.
    static void debug(const CoreAnsx& text, int indent, short level);
    static void loger(const CoreAnsx& text, short level);    // logs an error
    static void logfl(const CoreAnsx& text, short level);    // logs "Error in file " and the text
    static void logtg(const CoreAnsx& text, short level);    // logs "Error in tag " and the text

    static void setpt(const CoreAnsx& folder);
    static void setfn(const CoreAnsx& name);
    static void setdb(short level, bool timestamps);

    static constexpr const char* sVfilename = "UVelta.log";
    static constexpr const char* sCproductn = "UVelta";
    static constexpr const char* sCvendor_n = "Tolvane Audio";
    static constexpr const char* sCversion_ = "1.4.440";
    static constexpr const char* sCsubvrsn_ = "";
    static constexpr const char* sCmagicnum = "o010";
    static constexpr short iCproductn = 1;
    static constexpr double dVsecondsperday = 86400.0;

    static constexpr const char* sCstatspar = "Parsing";
    static constexpr const char* sCstatsloa = "Loading";

    static constexpr const char* sCwarngbin = "TOLVANE LOADER ver ";
    static constexpr const char* sCwarngbdl = "DEBUG level: ";
    static constexpr const char* sCwarngbmo = "MASTER Ok ";
    static constexpr const char* sCwarngbmk = "MASTER Ko: master descriptor not found ";
    static constexpr const char* sCwarngbro = "ROM MEMORY Ok ";
    static constexpr const char* sCwarngbrk = "ROM MEMORY Ko: rom descriptor not found ";
    static constexpr const char* sCwarngbpo = "PROGRAM MANAGER Ok ";
    static constexpr const char* sCwarngbso = "SSE2 supported ";
    static constexpr const char* sCwarngbsk = "SSE2 not supported ";
    static constexpr const char* sCwarngbco = "CONVOLVER ENGINE Ok ";
    static constexpr const char* sCwarngbgo = "GRAPHICS Ok ";
    static constexpr const char* sCwarngbio = "PROGRAM #0 Ok ";
    static constexpr const char* sCwarngsto = "SETTINGS Ok ";
    static constexpr const char* sCwarngbeo = "STARTING...";
};
