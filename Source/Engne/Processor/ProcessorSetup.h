#pragma once

#include "CoreButl.h"
#include "CoreFsys.h"
#include "CoreLog_.h"
#include "CoreXml_.h"

#include <array>
#include <bitset>
#include <variant>

// Where a processor stands in the routing graph of its engine, and the channel functions on its way in.
struct RoutingSection {
    struct CoreCflc {    // a channel function; not in use while its key is "NULL"
        CoreAnsx fun = CoreButl::sCnull;
        CoreAnsx a = CoreButl::sCnull, b = CoreButl::sCnull, c = CoreButl::sCnull, d = CoreButl::sCnull;
    };

    short input = 0;
    short output = 0;
    std::array<CoreCflc, 24> functions;

    void initr();                           // no input, no output, no function in use
    void loarn(const CoreNode& section);    // what the section names; the rest stays
};

// What the setup document says of a processor, with the defaults for what it doesn't say. Times are in
// microseconds, lengths in samples. The document's `MASTER` holds the keys; its child `SETUP1`, `SETUP2`…
// overrides them for one chain.
struct ProcessorSetup {
    struct Source {
        CoreAnsx folder;        // with its last separator
        CoreAnsx name = "0";    // of the document; "0": VORLAN2.XML
        CoreAnsx text = "0";    // used in place of the file, unless it is "0"
        int hostRate = CoreButl::iCdefaultrate;
        int chain = 1;
        bool keepLog = false;    // somebody else has set up the log
    };

    // Reads the document and settles what follows from its values. Malformed text throws a CoreAnsx.
    // A data archive is loaded into `files`, which may be none.
    void read_(const Source& source, const CoreSptr<CoreFsys>& files);

    bool gave_(const char* key) const;    // did the document say anything about it?

    // A value by the property that reads it back; nothing for a property that isn't a setup value.
    enum Kind : char { flag = 'b', small = 'h', whole = 'i', large = 'l', number = 'd', text = 's' };
    using Value = std::variant<bool, short, int, long, double, CoreAnsx>;
    std::optional<Value> property(Kind kind, int id) const;

    static constexpr const char* userVariable = "$USER";
    static constexpr const char* homeVariable = "$HOME";
    static CoreAnsx ofUser(const CoreAnsx& text);    // with the user's name and home folder in their places

    // The document
    CoreXml_ document;
    CoreAnsx path;
    CoreAnsx folder, name;
    bool loaded = false;              // it has a `MASTER`
    bool installerPresent = false;    // another file, "…_installer", was merged into it
    CoreAnsx magic = "0";             // the unique identifier, four characters
    CoreAnsx dataPath = "C:\\VorlanTempRepository\\";
    struct DataPath {
        CoreAnsx written;    // in the document
        CoreAnsx path;       // for this user
    };
    std::vector<DataPath> alternativeDataPaths;
    CoreAnsx patch = "0";    // the text of its `PATCH`
    RoutingSection routing;
    struct MidiMix {
        int status = 176;
        int controller = -1;    // -1: not mapped
    };
    std::array<MidiMix, 8> midiMixes;

    // Booting and loading
    short debugLevel = -1;
    bool fastBoot = false, scanAtBoot = true, frozenBoot = false;
    bool lazyLoading = false, skipDuplicates = false, optimisticLoadFeedback = false,
         lazyOptimization = false;
    bool addonReplaceRecall = false, lazyLoadControl = false, presetsNotSelectedProgram = false;
    short loaderPriority = 1;
    short defaultRateKhz = -1;
    bool forcedRateKhz = false;
    bool forceRate = true;
    bool freezeResources = false, keepSequence = false, roundSequence = false;

    // Latency, blocks and threads
    long workBuffer = 32000;    // of every ring
    long hostBuffer = 8192, dspBuffer = 8192;
    long configuredDspBuffer = 8192;    // as the document has it
    int threads = 0;
    long threadsMinimum = 2048;    // shorter pieces don't need the worker
    bool autoThread = true, noDrop = false, autoHostBuffer = false;
    bool zeroLatency = false, partitionedLatency = false, preserveOffset = false, syncOffset = false;
    long forcedOffset = -1;    // below 0 none
    long aheadLength = 3000;
    int kernelThreads = 1;

    // Rates
    int initialRate = CoreButl::iCdefaultrate;
    long programRate = 3000, processRate = 0, mixRate = -1, mixRateCycles = 0;
    long guiRate = 40000, guiFeedbackRate = 10000, guiFeedbackQuantizedRate = 200000;
    int exportAudioQuality = 1;
    int fixedQuality = 0;    // 4 forces the offline quality
    long rateConversion = 0;
    bool dynamicRateConversion = false;
    double defaultTempo = 120;

    // Convolution
    short directEngine = 3, blockEngine = 20;          // OTIMED, OFREQD
    short sections = 1, mostSections = 10;             // HDIM, HDIMMAX
    long directLimit = 10000, blockLimit = 1000000;    // of a section's two stages
    CoreAnsx tailFadeDebugPath;
    int tailFadeDebugChannel = -1, tailFade = 10000, tailFadeSmooth = 2;
    bool forceMarkers = false;

    // Gains and the sound's way
    double protection = 24;    // decibels, where the output is clipped
    double bypassGain = 1;     // a factor
    long fadeOutBypass = 500000, fadeInBypass = 100000;
    bool noBypass = false;
    long refreshOverflow = 10000000;
    bool gainDryTrimOutCompensation = false, gainPadInTrimSync = false, invisibleTrimOut = false;
    bool feedbackForcePingPong = false, ninthMix = false, tenthMix = false;
    bool disableSideChain = false, disableFollowers = false, conditionalInputAdjust = false;
    bool forceSpeakerQuadro = false, forceQuadroRunning = false, legacyStereoChannel = false;
    short inputChannels = -1, routingChannels = -1;
    int processChannels = -1;
    short meterType = 2;

    // Routing
    short row = -1;
    bool forceInternal = false, ghost = false, trueDummy = false;
    short setups = 1;

    // Folders and files
    CoreAnsx programSubPath, vectorSubPath, propertySubPath, setupSubPath, skinSubPath, cacheSubPath;
    CoreAnsx veltaSubPath, veltaPluginSubPath, veltaPluginPath;
    CoreAnsx dictionarySubPath, routingSubPath, engineSubPath, engineVersion;
    CoreAnsx presetSubPath, presetRootName;
    CoreAnsx captureSubPath, capturePresetSubPath;
    CoreAnsx userPresetPath, userPresetSubPath, userPresetName;
    CoreAnsx addonSubPath;
    CoreAnsx setupRomName;
    CoreAnsx dictionaryRomName = CoreButl::sCnull, routingRomName = CoreButl::sCnull;
    bool vectorSubPathPriority = false;

    // The library
    bool cacheSecondLevel = false, cacheRows = false;
    int cacheCompactionThreshold = 0;
    bool noCategoryTruncation = false;
    CoreAnsx lastCategory;
    CoreAnsx vendor = CoreLog_::sCvendor_n;
    bool externalPresetsDisabled = false;
    int presetsMenuType = 1;
    bool lazyScanMenu = false, browser = false, settingsPage = false;

    // The saved state
    int chunkType = 0;
    bool noMemory = false, forceNoMemory = false;
    bool chunkIgnore = false, chunkIgnoreLazy = false, chunkFirstLazyForcedRate = false;

    // Skin and panel
    CoreAnsx skinName, skinBodyName, alternativeSkinName, alternateSkinName;
    CoreAnsx mergeSkinRootName, mergeSkinSubPath;
    CoreAnsx skinArchiveName;    // the skin's name, or one drawn from the skin folder
    short panelColumns = 24, fontColour = 0, knobControl = -1;
    short expansions = 0, expandedAuxiliaries = 0;
    double ledSpeed = -1;
    bool disableLedSpeed = false;
    int zoomModifier = -1, defaultModifier = -1;
    bool mode = true, up = true, coreH = false, mvcParameters = false, editVdsp = false;
    short disableParallelBatch = 0;
    short midiChannel = -1;

    // Servers
    CoreAnsx serverAddress, serverPort = CoreButl::sCnull;
    CoreAnsx engineServerAddress, engineServerPort = CoreButl::sCnull;
    CoreAnsx discoveryServerAddress, discoveryServerPort = CoreButl::sCnull;
    CoreAnsx nextDiscoveryServerAddress, nextDiscoveryServerPort = CoreButl::sCnull;
    CoreAnsx discoveryServerName, discoveryServerNameSuffix;
    CoreAnsx serverPeers, serverModulePeers;    // addresses and networks that are served, and whose code runs
    CoreAnsx moduleKeys;                        // whose code modules run (ModuleKeys)
    CoreAnsx daemonServerAddress, daemonServerPort = CoreButl::sCnull;
    int discoveryPeriod = -1, discoveryReplication = 1;
    bool serverBackupAddress = false;
    bool tessilClient = false, tessilServer = false, tessilBanks = false;
    int tessilRacks = 0, tessilFirstChannel = 1, tessilLastChannel = -1;
    CoreAnsx tessilGroup = "A";

    // Capture
    int capturePeriod = -1, captureTime = -1, captureThreshold = 0, captureWindow = -1;

    // What follows from the values
    bool threaded = false;         // a worker processes the blocks
    long collectedBlock = 8192;    // the DSP buffer, before partitioned latency shortened it
    long processingDelay = 0;
    bool dataArchive = false;    // the data path names an archive

private:
    struct Key;
    const CoreNode* readDocument(const Source& source);
    const CoreNode* redirected(const CoreNode& master);
    void mergeInstaller();
    void readDataPath(const CoreNode& master, const Source& source, const CoreSptr<CoreFsys>& files);
    void readKeys(const CoreNode& section);
    void settleBuffers();
    void settleLatency();
    void setUpLog() const;
    void logValues(int hostRate) const;
    void drawSkin();
    void settleArchiveDefaults();

    bool dataPathGiven = false;    // otherwise there is no log
    std::bitset<256> given;        // which rows of the key table the document has
};
