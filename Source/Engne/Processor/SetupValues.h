#pragma once

#include "CoreButl.h"
#include "CoreLog_.h"

// The values of the setup document, grouped by what they are for. Times are in microseconds unless a line
// says otherwise, and buffers in samples.

// The log, booting and loading
struct StartSetup {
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
};

// Latency, blocks and threads
struct BufferSetup {
    long workBuffer = 32000;    // shortest length of the ring buffers
    long hostBuffer = 8192, dspBuffer = 8192;
    long configuredDspBuffer = 8192;    // dspBuffer as the document has it
    int threads = 0;
    long threadsMinimum = 2048;    // samples; without `autoThread`, longer pieces run on the worker thread
    bool autoThread = true, noDrop = false, autoHostBuffer = false;
    bool zeroLatency = false, partitionedLatency = false, preserveOffset = false, syncOffset = false;
    // Longest time from a response's start to its sync point, where the responses are aligned. Below 0,
    // `aheadLength` limits this time, and the latency is reported as 0.
    long forcedOffset = -1;
    long aheadLength = 3000;
    int kernelThreads = 1;
};

struct RateSetup {
    int initialRate = CoreButl::iCdefaultrate;
    long programRate = 3000, processRate = 0, mixRate = -1, mixRateCycles = 0;
    long guiRate = 40000, guiFeedbackRate = 10000, guiFeedbackQuantizedRate = 200000;
    int exportAudioQuality = 1;
    // How often programs are updated if the host reports no process level: 0 as in real time, and
    // HostBlock::offline as in a render.
    int fixedQuality = 0;
    long rateConversion = 0;
    bool dynamicRateConversion = false;
    double defaultTempo = 120;
};

struct ConvolutionSetup {
    short directAlgorithm = 3, blockAlgorithm = 20;    // numbers of algorithms; keys OTIMED and OFREQD
    short sections = 1, mostSections = 10;             // keys HDIM and HDIMMAX
    long directLimit = 10000,    // longest response for direct convolution, in microseconds
        blockLimit = 1000000;    // longest response for convolution in blocks
    CoreAnsx tailFadeDebugPath;
    int tailFadeDebugChannel = -1, tailFade = 10000, tailFadeSmooth = 2;
    bool forceMarkers = false;
};

// Gains, bypass, channels and meters
struct SoundSetup {
    double protection = 24;    // level in decibels from which on the output is clipped
    double bypassGain = 1;     // gain of the dry sound, as a factor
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
};

struct RoutingSetup {
    short row = -1;
    bool forceInternal = false, ghost = false, trueDummy = false;
    short setups = 1;
};

struct FolderSetup {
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
};

// The program library and its menus
struct CatalogueSetup {
    bool cacheSecondLevel = false, cacheRows = false;
    int cacheCompactionThreshold = 0;
    bool noCategoryTruncation = false;
    CoreAnsx lastCategory;
    CoreAnsx vendor = CoreLog_::sCvendor_n;
    bool externalPresetsDisabled = false;
    int presetsMenuType = 1;
    bool lazyScanMenu = false, browser = false, settingsPage = false;
};

struct StateSetup {
    int chunkType = 0;
    bool noMemory = false, forceNoMemory = false;
    bool chunkIgnore = false, chunkIgnoreLazy = false, chunkFirstLazyForcedRate = false;
};

struct PanelSetup {
    CoreAnsx skinName, skinBodyName, alternativeSkinName, alternateSkinName;
    CoreAnsx mergeSkinRootName, mergeSkinSubPath;
    CoreAnsx skinArchiveName;    // `skinName`, or if that is empty, a random archive of the skin folder
    short panelColumns = 24, fontColour = 0, knobControl = -1;
    short expansions = 0, expandedAuxiliaries = 0;
    double ledSpeed = -1;
    bool disableLedSpeed = false;
    int zoomModifier = -1, defaultModifier = -1;
    bool mode = true, up = true, coreH = false, mvcParameters = false, editVdsp = false;
    short disableParallelBatch = 0;
    short midiChannel = -1;
};

struct ServerSetup {
    CoreAnsx serverAddress, serverPort = CoreButl::sCnull;
    CoreAnsx engineServerAddress, engineServerPort = CoreButl::sCnull;
    CoreAnsx discoveryServerAddress, discoveryServerPort = CoreButl::sCnull;
    CoreAnsx nextDiscoveryServerAddress, nextDiscoveryServerPort = CoreButl::sCnull;
    CoreAnsx discoveryServerName, discoveryServerNameSuffix;
    CoreAnsx serverPeers,     // addresses and networks of the clients that the server serves
        serverModulePeers;    // clients whose code modules the server runs
    CoreAnsx moduleKeys;      // public keys of the signers whose code modules may run (ModuleKeys)
    CoreAnsx daemonServerAddress, daemonServerPort = CoreButl::sCnull;
    int discoveryPeriod = -1, discoveryReplication = 1;    // the period is in milliseconds
    bool serverBackupAddress = false;
    bool tessilClient = false, tessilServer = false, tessilBanks = false;
    int tessilRacks = 0, tessilFirstChannel = 1, tessilLastChannel = -1;
    CoreAnsx tessilGroup = "A";
};

struct CaptureSetup {
    // The period and the time are in seconds, the threshold is in decibels.
    int capturePeriod = -1, captureTime = -1, captureThreshold = 0, captureWindow = -1;
};
