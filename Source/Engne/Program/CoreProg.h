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
    // Objects that the processor shares with its program.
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
        // 9000000 or more: no limit.
        long rateConversionLimit = 0;
        // Upper limit of the key OFFSET in program files, in microseconds; below 0: no limit.
        long forcedOffset = -1;
        long lookAheadLimit = 0;
        long offsetLimit = -1;    // largest sum of section offset and look-ahead; below 0: any offset
        int smallestBlock = 0, largestBlock = 0;    // limits of stage 1's block length

        // Whether each family of units, such as the LFOs, runs only up to its last unit in the program file.
        bool freezeResources = false;
        bool ninthMix = false, tenthMix = false;    // whether controls 9 and 10 are mix controls, not gains
        // Whether CONDITIONALINPUTADJUST, if it isn't 0, replaces a follower's gain INPUTADJUST.
        bool conditionalInputAdjust = false;
        bool disableSideChain = false, disableFollowers = false;
        bool forceMarkers = false;    // whether even long responses can be replaced by one of their samples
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
            long longest = 0;     // upper limit of `length` for the loaded responses
            int length = 0;
            int fadeOut = 0;
            bool operator==(const Stage&) const = default;
        };
        std::array<Stage, 2> stages;
        int block = 0;           // block length of stage 1
        int paddedLength = 0;    // length of stage 1 plus `block` - 1, rounded up to a power of two
        int fadeIn = 0;
        int offset = 0;    // position of the sync point in every response

        CoreSptr<const void> files;    // keeps shared responses available to other programs
        long bufferLength = 0;         // samples that every response has room for
        long usefulLength = 0;         // longest distance from a response's sync point to its end

        // Sync slots, shared by all chains, whose responses are convolved with the section's own.
        SyncRange sync;
        double trainThreshold = 0;    // level that marks the sync point, as part of the peak; see SyncSearch
        // Whether each response can be replaced by one of its samples, a gain: all are very short, or
        // Setup::forceMarkers is set.
        bool marker = false;
        // Whether the section convolves in blocks, even if the setup names a direct algorithm. A hybrid
        // section ignores this.
        bool forceBlockStage = false;

        // Settings of a section that users can change and save. `asRead` is a copy from before the first
        // change, so that a save can detect changes.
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
        std::optional<CoreNode> elementAsRead;    // the section as the file has it
        // If setfh has changed whether the section is hybrid: stage 1's settings for the next load, when this
        // change takes effect.
        std::optional<Saved> afterReload;
    };

    // The A block: a gain for each channel. If it is present, these gains replace the H sections.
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

    // Results of the last load.
    struct Streamed {
        int fileRate = 0;         // sample rate of the last response's file, in Hz
        int convertedRate = 0;    // sample rate after conversion, in Hz; `fileRate` without conversion
        int responses = 0;
        double bytes = 0;            // size of the responses' samples
        int offset = -1;             // largest offset of all sections, in samples
        long commonSyncPoint = 0;    // sync point of the first response, in samples
        // The processor's sample rate during the load, in Hz. The sections' lengths stay in samples of this
        // rate, even if the processor's rate changes later.
        int rate = CoreButl::iCdefaultrate;
    };

    CoreProg(const Services& services, const Setup& setup);
    CoreProg(const CoreProg&) = delete;
    CoreProg& operator=(const CoreProg&) = delete;

    // Loading

    struct Loading {
        bool fileRate = false;      // whether responses keep the sample rates of their files
        bool forcedRate = false;    // whether the program may set the sample rate at which it runs
        // Whether mix controls keep their positions. ProgramSettings::forceMemory can overrule this.
        bool keepMixControls = false;
        bool share = false;    // whether responses are shared with other programs
        long sideDelays[2] = {};
    };
    // Replaces the program by the one in `document`. Returns false if that failed; then no program is loaded,
    // and the log says why.
    bool load_(const CoreNode* document, const Loading& how);
    void uload();    // unloads the program; its name, its settings and most units stay as they are

    // Running

    struct Update {
        // Whether this update can mix responses. If false, response trees still update the sources that they
        // write to.
        bool full = true;
        double samples = 0;           // samples since the last update
        double outputSample = 0;      // latest output sample of the left channel
        double beatsPerMinute = 0;    // tempo; 0 keeps the last one
        bool force = false;           // whether to ignore `kernelPeriod`, which can delay new mixes
        bool hold = false;            // whether to end the delay of new mixes now; no effect with `force`
        bool firstWaits = false;      // whether the first section must not begin a new mix in this update
    };
    // Updates units and responses; called in each update period while sound plays.
    void updte(const Update& update);
    // Mixes the next part of long responses. `frames` is the number of frames received since the last call.
    void mixOn(long frames);
    // Updates the units several times, so that changes also reach units that depend on other units.
    void settleUnits();
    // Updates units and responses repeatedly, until the responses stop changing or a limit is reached. With
    // `frames` above 0, settle may mix only the beginning of the first section's response. The section's
    // kernel can then play at once, while the rest is mixed within `frames` frames.
    void settle(const ResponseReading& firstKernel = {}, long frames = 0);
    void settleOn();    // continues a mix that settle left unfinished; while sound plays, mixOn does this
    // Returns whether settle may take too long for the audio thread. `firstOpens` says whether the first
    // section can play before its response is completely mixed.
    bool settlesLong(bool firstOpens) const;
    // Returns whether all envelopes have ended, and all followers have fallen silent. Ignores followers that
    // follow a source in place of the sound, or that have a detector object.
    bool isQuiet() const;
    // Returns whether tempo, sources and sync slots are still as they were at the end of settle.
    bool stands(double beatsPerMinute) const;
    // Restarts followers, LFOs and envelopes. With `detectorsToo`, also restarts the followers' detector
    // objects.
    void restart(bool detectorsToo);
    // setef feeds samples to the followers. With `sideChain`, it leaves out followers that listen to the side
    // chain; setes feeds these.
    void setef(Stereo input, Stereo output, long count, bool sideChain);
    void setes(Stereo side, Stereo output, long count);
    // Feeds silence to the followers, except those with a detector object. Detector objects can measure
    // across restarts of the program, and silence would distort their results.
    void hearSilence(long count);
    // Updates a follower, holding `lock` if there is one, and returns its level in decibels.
    double getde(short follower, CoreSmph* lock);
    bool isqpr();    // returns whether any follower listens to the side chain

    // Trims are gains that modulation sources control. getti and getto return trims for both channels, getsi
    // and getso for one channel. Multiply the input by getti and getsi, and divide the output by getto and
    // getso. Call each only if its `has` counterpart returns true, such as hasti for getti.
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
    // Returns the part of the longest look-ahead that is in use, 0 to 1.
    double getaf() const { return units.lookAhead.getvl(); }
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

    // Operations on the stages of the H sections. Sections are numbered from 0, and restNumber() is the
    // number of a hybrid section's rest. If the program lacks the section, these operations return 0 and
    // change nothing. After a change of length, the caller must connect the kernels again, as the responses
    // are in new buffers.
    void setot(short section, short stage);          // selects the stage that runs
    long getod(short section, short stage) const;    // returns a stage's length
    // Sets a stage's length. Returns false if the same lengths were already requested.
    bool setod(short section, short stage, long length);
    // Returns the upper limit of a stage's length; with `longest` false, returns the lower limit.
    long getib(short section, short stage, bool longest) const;
    long getco(short section) const;                    // returns the fade-out of stage 1
    long getmo(short section) const;                    // returns the longest fade-out that stage 1 can have
    void setco(short section, long fadeOut);            // sets the fade-out of stage 1
    void setn3(short section, bool forceBlockStage);    // sets whether to force convolution in blocks
    bool getn3(short section) const;
    // Marks the present settings of a section as saved, so that a save writes only later changes.
    void takeAsRead(short section);
    // The first section can have two sets of samples, 0 and 1, so that responses can fade into each other.
    // setsp selects the set for new mixes. `heard` says whether the kernel plays this set; if not, new mixes
    // wait for `takeUp`. Without an H section, don't call `takeUp`, `rest`, isReady or mixingFrames.
    void setsp(short set, bool heard = true);
    void dropMix();    // discards an unfinished mix; the next update starts it again
    bool takeUp() { return sections[0].root->takeUp(); }
    // Frees memory that only new mixes need, if possible. The echoes of the replaced kernel must have ended.
    void rest() { sections[0].root->rest(); }
    bool isReady() const { return sections[0].root->isReady(); }
    long mixingFrames() const { return sections[0].root->mixingFrames(); }
    // Returns which part of a response file is loaded, or nothing if the program doesn't use the file.
    std::optional<CoreVctr::FilePart> getrz(const CoreAnsx& file) const;
    // Sets the lengths of both stages, as near to the given lengths as possible. Returns false if the same
    // lengths were already requested.
    bool setnp(CoreHloc& section, int firstStage, int secondStage);

    // Writes all that can change into the document that the program was loaded from. With `ownRate`, that
    // includes the update period, in microseconds.
    void write(CoreNode& document, bool ownRate, long microseconds);
    // The parts of `write`, in their order

    void chgmx(CoreNode& document);    // writes mix controls and gains
    void chggl(CoreNode& document);    // writes header, settings and H sections
    void chglf(CoreNode& document);    // writes LFOs
    void chgpr(CoreNode& document, bool ownRate, long microseconds) const;    // writes the update period
    void chgfn(CoreNode& document);                                           // writes functions
    void chgef(CoreNode& document);                                           // writes followers
    void chgen(CoreNode& document);                                           // writes envelopes
    void chgdy(CoreNode& document);                                           // writes dynamics
    void chgpt(CoreNode& document);                                           // writes displayed parameters
    // Writes the keys TESSILELEMENT, TESSILELEMENTNAME and TESSILGROUP, if they have values.
    void chgmd(CoreNode& document, int elementNumber, const CoreAnsx& elementName, const CoreAnsx& group);

    Services services;
    Setup setup;
    ProgramHeader header;
    ProgramSettings settings;
    ProgramUnits units;

    // The H sections, and an additional one at restNumber(). If the first section is hybrid, it only plays
    // the beginning of its responses. The additional section then plays the rest, convolved in blocks.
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
    // Delays of the followers' inputs, in samples: see `directdelay` in CoreEnvf::Settings.
    long sideDelays[2] = {};
    // Period at which kernels receive new mixes, in samples; below 0: at each update.
    long kernelPeriod = -1;
    long kernelPeriodLeft = 1;
    double lastTempo = 120;
    std::vector<double> settledSources;    // values of the sources when settle last ended
    long settledSlots = 0;                 // result of slotChanges() when settle last ended

    CoreVctr::Services treeServices() const { return {services.pool, units.sources, services.syncSlots}; }

private:
    void readProgram(const CoreNode* document, const Loading& how);
    void start(const Loading& how);        // loads the H sections' responses
    void starr();                          // loads the RAW sections' data
    CoreHloc::Kept kept(short section);    // returns a section's settings as they would be saved
    void rememberAsRead(short section);    // fills CoreHloc::asRead before the user's first change
    static void cpyir(const CoreHloc& to, const CoreHloc& from);    // copies all responses
    static void trsir(const CoreHloc& section, long count);    // silences the beginning of every response

    void updateUnits(const Update& update);
    void updateTrees(const Update& update);
    // Return a number that grows with each change in the sync slots of a section, or of all sections.
    long slotChanges(const CoreHloc& section) const;
    long slotChanges() const;
};
