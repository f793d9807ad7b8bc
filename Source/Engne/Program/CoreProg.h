#pragma once

#include "CoreAria.h"
#include "CoreFsys.h"
#include "CorePlel.h"
#include "CorePmsg.h"
#include "CoreRvct.h"
#include "CoreTlst.h"
#include "ProgramSettings.h"
#include "ProgramUnits.h"

// The program that a processor runs. The processor makes one and loads every program into it; what it has
// taken from here keeps its address meanwhile, but for the trees and what they mix.
//
// It takes no lock. The processor holds its own while it loads, updates, processes, or changes what is here.
class CoreProg {
public:
    // What the processor shares with its program.
    struct Services {
        CoreSptr<CorePool> pool;
        CoreSptr<CoreFsys> files;
        CoreSptr<CoreBlnk> blink;
        CoreSptr<CorePlel> elements;    // none: responses aren't shared with other programs
        CoreSptr<CoreVcsy> syncSlots;
        CoreSptr<CorePmsg> messages;    // may be none
    };

    // What the processor's setup says of every program. Stages and the forced offset are in microseconds, the
    // rest in samples.
    struct Setup {
        short sections = 10;      // how many H sections a program can have
        CoreAnsx vectorFolder;    // before the name of every element file
        long stageLimits[2] = {};
        long rateConversionLimit = 0;    // longer responses keep their rate
        long forcedOffset = -1;          // limits the offsets of all vectors; below 0 it doesn't
        long lookAheadLimit = 0;
        long offsetLimit = -1;    // of a section; below 0 there is none
        int smallestBlock = 0, largestBlock = 0;

        bool freezeResources = false;    // runs only the units that a program has
        bool ninthMix = false, tenthMix = false;
        bool conditionalInputAdjust = false;
        bool disableSideChain = false, disableFollowers = false;
        bool forceMarkers = false;    // treats every response as a marker
    };

    // An H section: a tree of responses and the two stages, direct and in blocks, that can convolve with it.
    // Lengths are in samples.
    struct CoreHloc {
        bool present = false;
        std::unique_ptr<CoreVctr> root;
        CoreTlst<CoreVctr> leaves, cores;    // of the tree, in the order they were built

        struct Stage {
            int limit = 0;        // what the setup allows
            int wanted = 0;       // what the program or the user asks for
            long shortest = 0;    // the range that it can have
            long longest = 0;
            int length = 0;
            int fadeOut = 0;
        } stages[2];
        int block = 0;           // of the second stage
        int paddedLength = 0;    // likewise
        int fadeIn = 0;
        int offset = 0;    // where the sync points of all responses lie

        long bufferLength = 0;       // of every response
        long longestResponse = 0;    // as read
        long usefulLength = 0;       // the longest from a sync point to the end
        int longestStored = 0;

        SyncRange sync;
        double trainThreshold = 0;
        bool marker = false;    // its responses are single gains
        bool forceBlockStage = false;
        bool changed = false;    // by the user, so the file gets its stages
    };

    // The A block: a stage of gains, in place of the H sections. A load replaces the table, which outlives an
    // unload.
    struct CoreAloc {
        bool present = false;
        CoreSptr<CoreAria> table;
    };

    // A RAW section: a tree of measured data. Clippers look at it through its levels.
    struct RAWLOC final : MeasuredLevels {
        bool present = false;
        std::unique_ptr<CoreRvct> root;
        CoreTlst<CoreRvct> leaves, cores;

        int levels() const override;
        double decibels(int level) const override;
        double response(int level) const override;
    };

    // The highest unit of each family that runs, from 0 on; −1 for none.
    struct LastActive {
        int lfos = 3, followers = 5, dynamics = 1, functions = 11, envelopes = 1, rawFunctions = 4;
        int connections = 3, raws = 4, blenders = 7, inputBlenders = 7;
    };

    // What was read and measured during the last load.
    struct Streamed {
        int fileRate = 0;         // of the last response
        int convertedRate = 0;    // as it was read
        int responses = 0;
        double bytes = 0;
        int offset = -1;    // the largest of all sections
        int commonSyncPoint = 0;
    };

    CoreProg(const Services& services, const Setup& setup);
    CoreProg(const CoreProg&) = delete;
    CoreProg& operator=(const CoreProg&) = delete;

    void uload();    // leaves the units, the name and the settings

    Services services;
    Setup setup;
    ProgramHeader header;
    ProgramSettings settings;
    ProgramUnits units;

    std::vector<CoreHloc> sections;    // and, as the last one, the second part of a hybrid first section
    short sectionCount = 0;            // how many the program has
    CoreAloc aBlock;
    std::array<RAWLOC, 5> raws;

    bool loaded = false;
    int rate = CoreButl::iCdefaultrate;
    LastActive lastActive;
    Streamed streamed;
    long sideDelays[2] = {};    // samples, of the followers with direct routing
    long kernelPeriod = -1;     // samples between the updates that engines take up; −1: all
    long kernelPeriodLeft = 1;
};
