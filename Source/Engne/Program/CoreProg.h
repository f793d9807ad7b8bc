#pragma once

#include "CoreAria.h"
#include "CoreFsys.h"
#include "CorePlel.h"
#include "CorePmsg.h"
#include "CoreRvct.h"
#include "CoreTlst.h"
#include "ProgramSettings.h"
#include "ProgramUnits.h"

// The program that a processor runs: its units, settings and responses. The processor makes one CoreProg and
// loads every program into it. Units keep their addresses when another program is loaded; trees of responses
// don't.
//
// A CoreProg has no lock of its own. The processor holds its own locks while it loads, updates, plays or
// changes the program.
class CoreProg {
public:
    // What the processor shares with its program.
    struct Services {
        CoreSptr<CorePool> pool;
        CoreSptr<CoreFsys> files;
        CoreSptr<CoreBlnk> blink;
        CoreSptr<CorePlel> elements;     // registry of shared responses; null if programs don't share any
        CoreSptr<CoreVcsy> syncSlots;    // may be null
        CoreSptr<CorePmsg> messages;     // may be null
    };

    // Settings that apply to every program. Lengths are in samples, unless another unit is named.
    struct Setup {
        short sections = 10;         // how many H sections a program can have
        CoreAnsx vectorFolder;       // folder that contains the response files of all programs
        long stageLimits[2] = {};    // longest response in each stage of a section, in microseconds
        // If a response is longer than this, in microseconds, its section keeps the sample rate of the files.
        // From 9000000 on, there is no limit.
        long rateConversionLimit = 0;
        // Upper limit of all vectors' offsets, in microseconds; below 0: no limit.
        long forcedOffset = -1;
        long lookAheadLimit = 0;
        long offsetLimit = -1;    // largest sum of section offset and look-ahead; below 0: any offset
        int smallestBlock = 0, largestBlock = 0;    // limits of CoreHloc::block

        bool freezeResources = false;               // runs units only up to the last one in the file
        bool ninthMix = false, tenthMix = false;    // controls 9 and 10 are mix controls, not gains
        bool conditionalInputAdjust = false;        // followers prefer CONDITIONALINPUTADJUST to INPUTADJUST
        bool disableSideChain = false, disableFollowers = false;
        bool forceMarkers = false;    // treats every response as a marker: see CoreHloc::marker
    };

    // An H section, one of the program's convolutions: a tree of impulse responses, and the two stages that
    // can convolve with them. Stage 0 convolves directly, stage 1 in blocks. Lengths are in samples.
    struct CoreHloc {
        bool present = false;
        std::unique_ptr<CoreVctr> root;
        CoreTlst<CoreVctr> leaves, cores;    // the tree's leaves and its other nodes, children first

        int stage = 0;    // number of the stage that runs
        struct Stage {
            int limit = 0;        // longest length that the setup allows
            int wanted = 0;       // length that the program or the user asks for
            long shortest = 0;    // lower limit of `length`
            long longest = 0;     // upper limit of `length`
            int length = 0;
            int fadeOut = 0;
            bool operator==(const Stage&) const = default;
        };
        std::array<Stage, 2> stages;
        int block = 0;           // block length of stage 1
        int paddedLength = 0;    // length of stage 1 plus `block` - 1, rounded up to a power of two
        int fadeIn = 0;
        int offset = 0;    // position of the sync point in every response

        CoreSptr<const void> files;    // lets other programs share the loaded responses
        long bufferLength = 0;         // samples that every response has room for
        long usefulLength = 0;         // longest distance from a response's sync point to its end

        SyncRange sync;               // sync slots whose responses are convolved with the section's own
        double trainThreshold = 0;    // see SyncSearch
        bool marker = false;          // responses count as single gains: they are short, or the setup says so
        // Whether the section convolves in blocks, even if the setup names a direct engine.
        bool forceBlockStage = false;

        // The settings of a section that a save writes. Before the user's first change, `asRead` gets the
        // values that the file has, so that a save writes only the differences.
        struct Saved {
            int length = 0, fadeOut = 0;
            bool operator==(const Saved&) const = default;
        };
        struct Kept {
            bool forceBlockStage = false;
            std::array<Saved, 2> stages;
            bool operator==(const Kept&) const = default;
        };
        std::optional<Kept> asRead;
        std::optional<CoreNode> elementAsRead;    // XML element of the section, as the file has it
        // After setfh, a save writes these values for stage 1: the next load needs another length.
        std::optional<Saved> afterReload;
    };

    // The A block: a gain for each channel, which takes the place of the H sections if the program has it.
    struct CoreAloc {
        bool present = false;
        CoreSptr<CoreAria> table;
    };

    // A RAW section: a tree of measured data. Clippers read the first leaf of the tree as MeasuredLevels.
    struct RAWLOC final : MeasuredLevels {
        bool present = false;
        std::unique_ptr<CoreRvct> root;
        CoreTlst<CoreRvct> leaves, cores;

        int levels() const override;
        double decibels(int level) const override;
        double response(int level) const override;
    };

    // Index of the last unit that runs in each family of units, from 0; −1 if no unit of the family runs.
    struct LastActive {
        int lfos = 3, followers = 5, dynamics = 1, functions = 11, envelopes = 1, rawFunctions = 4;
        int connections = 3, raws = 4, blenders = 7, inputBlenders = 7;
    };

    // What was read and measured during the last load.
    struct Streamed {
        int fileRate = 0;         // sample rate of the last response's file, in Hz
        int convertedRate = 0;    // sample rate after conversion, in Hz; `fileRate` without conversion
        int responses = 0;
        double bytes = 0;            // size of the responses' samples
        int offset = -1;             // largest offset of all sections, in samples
        long commonSyncPoint = 0;    // sync point of the first response, in samples
        // The program's sample rate during the load, in Hz. The sections' lengths stay in samples of this
        // rate, even if the program's rate changes later.
        int rate = CoreButl::iCdefaultrate;
    };

    CoreProg(const Services& services, const Setup& setup);
    CoreProg(const CoreProg&) = delete;
    CoreProg& operator=(const CoreProg&) = delete;

    // Loading

    struct Loading {
        bool fileRate = false;      // responses keep the rate of their files
        bool forcedRate = false;    // the program may set the sample rate at which it runs
        // Whether mix controls keep their positions. ProgramSettings::forceMemory can overrule this.
        bool keepMixControls = false;
        bool share = false;    // shares responses with other programs
        long sideDelays[2] = {};
    };
    // Replaces the program by the one in `document`. Returns false if that failed; then no program is loaded,
    // and the log says why.
    bool load_(const CoreNode* document, const Loading& how);
    void uload();    // unloads the program; its name, its settings and most units stay as they are

    // Running

    struct Step {
        // Whether responses are mixed. Otherwise only the units are updated, and the sources that response
        // trees write to.
        bool full = true;
        double samples = 0;           // samples since the last update
        double outputSample = 0;      // latest output sample of the left channel
        double beatsPerMinute = 0;    // tempo; 0 keeps the last one
        bool force = false;           // ignores update dividers of the trees' roots, and `kernelPeriod`
        bool hold = false;            // hands this mix to the engines at once, whatever `kernelPeriod` says
        bool firstWaits = false;      // mixes no new response for the first section
    };
    // Updates units and responses; called in each update period while sound plays.
    void updte(const Step& step);
    // Mixes the next part of long responses. `frames` have come in since the last call.
    void mixOn(long frames);
    // Updates the units until further updates change nothing, with the controls where they are.
    void settleUnits();
    // Updates units and responses until further updates change nothing. A block of the host has no time to
    // mix all of a long response. So if `frames` is above 0, the first section's engine already reads the
    // response while the rest is mixed, within that many frames.
    void settle(const ResponseReading& firstEngine = {}, long frames = 0);
    void settleOn();    // mixes more of a response that settle has only begun; call this while nothing plays
    // Returns whether settle takes too long for a block. `firstOpens` says that the first section's response
    // can be mixed further while it plays.
    bool settlesLong(bool firstOpens) const;
    bool isQuiet() const;    // returns whether followers and envelopes have forgotten the last sound
    // Returns whether tempo, sources and sync slots are still as they were at the end of settle.
    bool stands(double beatsPerMinute) const;
    // Puts followers, LFOs and envelopes back to their beginning. `detectorsToo`: see CoreEnvf::restart.
    void restart(bool detectorsToo);
    // setef feeds samples to the followers. With `sideChain`, it leaves out followers that listen to the side
    // chain; setes feeds these.
    void setef(Stereo input, Stereo output, long count, bool sideChain);
    void setes(Stereo side, Stereo output, long count);
    // Feeds silence to all followers, except followers that measure for long: these would count the silence
    // each time that the program begins anew.
    void hearSilence(long count);
    // Updates a follower, holding `lock` if there is one, and returns its level in decibels.
    double getde(short follower, CoreSmph* lock);
    bool isqpr();    // returns whether any follower listens to the side chain

    // Trims are gains that sources control, for both channels together (ti, to) or for each channel (si, so).
    // hasti, hasto, hassi and hasso return whether the program has such a trim; without one, the other
    // operations have no meaning. getti and getsi return factors for the input, getto and getso divisors for
    // the output.
    bool hasti() const { return units.inputTrim.both.actve(); }
    bool hasto() const { return units.outputTrim.both.actve(); }
    bool hassi() const { return units.inputTrim.eachActive(); }
    bool hasso() const { return units.outputTrim.eachActive(); }
    double getti();
    double getto();
    double getsi(short channel);
    double getso(short channel);

    // Sample rate, look-ahead, feedback and other settings

    void setrt(int newRate);    // sets the sample rate; times stay the same, and responses aren't converted
    long getab() const;         // returns the longest look-ahead, in samples
    long getad() const;         // returns how many samples are added to every look-ahead
    double getaf() const { return units.lookAhead.getvl(); }    // returns how much of getab() is used, 0 to 1
    long lookAhead() const { return static_cast<long>(getaf() * static_cast<double>(getab())) + getad(); }
    void setar(const CoreAnsx& source);    // sets which source controls the look-ahead
    void setfs(const CoreAnsx& source);    // sets which source controls the gain of the feedback
    bool hasfb() const { return settings.feedback.factor > 0; }
    // Returns the gain of the feedback.
    double getrf() const { return settings.feedback.factor * units.feedback.getvl(); }
    void setys(const CoreAnsx& source);    // sets which source controls the gain of the dry sound
    // Returns the gain of the dry sound.
    double getry() const { return settings.dry.factor * units.dry.getvl(); }
    // Returns the gain of the wet sound.
    double getrc() const { return settings.dry.compensation ? 1 - getry() : 1; }
    double getax(short auxiliary) const;    // returns an auxiliary's level, in decibels
    short gethc(bool all) const;            // returns how many H sections can run; with `all`, how many exist
    // Sets whether the first section is hybrid: stage 0 plays the beginning of its responses, and stage 1 the
    // rest. The change is only heard after the program has been saved and loaded again.
    void setfh(bool on);
    bool bvers() const;    // returns whether the program file allows this version of the engine

    // Operations on the stages of the H sections. Sections are numbered from 0; restNumber() stands for the
    // rest of a hybrid section. For a section that the program lacks, these operations return 0 and change
    // nothing. After a new length, engines have to be connected anew, as they read buffers of the section's
    // root.
    void setot(short section, short stage);          // selects the stage that runs
    long getod(short section, short stage) const;    // returns a stage's length
    // Sets a stage's length. Returns false if nothing changes, as the same lengths were asked for before.
    bool setod(short section, short stage, long length);
    // Returns the largest length that a stage can have, or the smallest unless `longest` is set.
    long getib(short section, short stage, bool longest) const;
    long getco(short section) const;                    // returns the fade-out of stage 1
    long getmo(short section) const;                    // returns the longest fade-out that stage 1 can have
    void setco(short section, long fadeOut);            // sets the fade-out of stage 1
    void setn3(short section, bool forceBlockStage);    // see CoreHloc::forceBlockStage
    bool getn3(short section) const;
    // Lets the present settings of a section count as those in the file.
    void takeAsRead(short section);
    // The first section can have two sets of samples, for two kernels that take turns: see setcc, drop,
    // takeUp, rest and isReady in CoreVctr. setsp selects the set that new responses are mixed into. takeUp,
    // rest, isReady and mixingFrames need an H section.
    void setsp(short set, bool heard = true);
    void dropMix();    // gives up the present mix, so that settle mixes anew
    bool takeUp() { return sections[0].root->takeUp(); }
    // Frees memory of the unheard set, which must be silent by now.
    void rest() { sections[0].root->rest(); }
    bool isReady() const { return sections[0].root->isReady(); }
    long mixingFrames() const { return sections[0].root->mixingFrames(); }
    // Returns which part of a response file is loaded, or nothing if the program doesn't use the file.
    std::optional<CoreVctr::FilePart> getrz(const CoreAnsx& file) const;
    // Sets the lengths of both stages, as near to the given lengths as possible. Returns false if the same
    // lengths were asked for before.
    bool setnp(CoreHloc& section, int firstStage, int secondStage);

    // These operations write the program back into the document that it was loaded from. Call them in this
    // order.

    void chgmx(CoreNode& document);    // writes mix controls and gains
    void chggl(CoreNode& document);    // writes header, settings and H sections
    void chglf(CoreNode& document);    // writes LFOs
    void chgpr(CoreNode& document, bool ownRate, long microseconds) const;    // writes the update period
    void chgfn(CoreNode& document);                                           // writes functions
    void chgef(CoreNode& document);                                           // writes followers
    void chgen(CoreNode& document);                                           // writes envelopes
    void chgdy(CoreNode& document);                                           // writes dynamics
    void chgpt(CoreNode& document);                                           // writes displayed parameters
    // Writes the number, name and group of the program's `TESSILELEMENT`.
    void chgmd(CoreNode& document, int elementNumber, const CoreAnsx& elementName, const CoreAnsx& group);

    Services services;
    Setup setup;
    ProgramHeader header;
    ProgramSettings settings;
    ProgramUnits units;

    // The H sections. The last one, at restNumber(), is for a hybrid first section. It holds the rest of that
    // section's responses, which is convolved in blocks, behind the direct stage.
    std::vector<CoreHloc> sections;
    short sectionCount = 0;    // number of H sections that the program has
    short restNumber() const { return static_cast<short>(sections.size() - 1); }
    CoreHloc* hybridRest();    // returns null if the first section isn't hybrid
    CoreAloc aBlock;
    std::array<RAWLOC, 5> raws;
    std::vector<CoreAnsx> fileNames;    // names of all files that the program's trees need

    bool loaded = false;
    CoreAnsx readingTag;    // key that a load is reading, for the log if the load fails
    int rate = CoreButl::iCdefaultrate;
    LastActive lastActive;
    Streamed streamed;
    long sideDelays[2] = {};    // delays of followers with direct routing, in samples: see CoreEnvf::Settings
    // Samples between two new mixes that engines take up; −1: engines take up every mix.
    long kernelPeriod = -1;
    long kernelPeriodLeft = 1;
    double lastTempo = 120;
    std::vector<double> settledSources;    // values of the sources after settle
    long settledSlots = 0;                 // number of changes in the sync slots up to the end of settle

    CoreVctr::Services treeServices() const { return {services.pool, units.sources, services.syncSlots}; }

private:
    void readProgram(const CoreNode* document, const Loading& how);
    void start(const Loading& how);        // loads the responses
    void starr();                          // loads the measured data
    CoreHloc::Kept kept(short section);    // returns what a save would write of a section
    void rememberAsRead(short section);    // keeps the file's values before a user changes them
    static void cpyir(const CoreHloc& to, const CoreHloc& from);    // copies all responses
    static void trsir(const CoreHloc& section, long count);    // silences the beginning of every response

    void updateUnits(const Step& step);
    void updateTrees(const Step& step);
    long slotChanges(const CoreHloc& section) const;    // counts changes in the section's sync slots
    long slotChanges() const;                           // counts changes in all sections' sync slots
};
