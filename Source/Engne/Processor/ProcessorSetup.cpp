/*
 * Reads a processor's settings from an XML document and derives the values that depend on them.
 * `read_` drives it: `readDocument` loads the file or the text and follows a redirection,
 * `readDataPath` finds the data, and `readKeys` runs the key table over `MASTER` and then over the
 * chain's section. Readers mostly keep a member whose key is missing, which is how defaults,
 * `MASTER` and the section layer on one another. The steps after that settle buffers, latency,
 * log, skin and archive defaults, and their order counts, as they build on members that earlier
 * steps have set. Without a `MASTER`, those steps still run, on the defaults.
 */
#include "ProcessorSetup.h"

#include "CoreHutl.h"
#include "CoreXutl.h"
#include "Files.h"
#include "HostBlock.h"

#include <algorithm>
#include <cmath>

namespace {

using S = ProcessorSetup;

void log(const CoreAnsx& line)
{
    CoreLog_::debug(line, 0, 3);
}

// Adds the "/" that ends a folder's path, if somebody forgot it and one of the places has that folder. Other
// paths stay: they can name an archive, or begin the names of files.
CoreAnsx endFolder(const CoreAnsx& path, const std::vector<CoreAnsx>& places = {""})
{
    // An empty path counts as ended: with a "/" added, it would point to the root instead of to
    // the place itself.
    const bool ends = path == "" || path.str().ends_with('/');
    // Place and path are joined as they are, so a place must bring its own separator. With the
    // default place "", the path is tested by itself.
    const auto hasFolder = [&](const CoreAnsx& place) { return isFolder(place + path); };
    // The places are only searched if the "/" is missing. For example, "Skins" becomes "Skins/" if
    // one place is "/data/" and "/data/Skins" is a folder.
    return !ends && std::ranges::any_of(places, hasFolder) ? path + "/" : path;
}

}

// Of a function, only `fun` is reset, because it alone decides whether the function is in use. The
// old `a` to `d` stay until `loarn` replaces the entry.
void RoutingSection::initr()
{
    input = output = 0;
    for (CoreCflc& function : functions)
        function.fun = CoreButl::sCnull;
}

void RoutingSection::loarn(const CoreNode& section)
{
    // The current value is passed as the default, so a section without the key leaves it alone.
    input = CoreNode::gtnl_<short>(&section, "INPUT", input);
    output = CoreNode::gtnl_<short>(&section, "OUTPUT", output);
    for (size_t i = 0; i < functions.size(); ++i) {
        // The keys count from 1 and the array from 0: `functions[0]` is CHANFUN1, and the last of
        // the 24 is CHANFUN24.
        const CoreAnsx name = CoreAnsx("CHANFUN") + CoreAnsx(static_cast<int>(i + 1));
        if (!section.exslc(name))
            continue;
        // A function that is present replaces the whole entry. If a chain's section has CHANFUN3
        // with only `FUN`, then `A` to `D` become "NULL", even if `MASTER` had given them.
        const CoreNode* function = section.getcd(name);
        const auto text = [&](const char* key) { return CoreNode::gtnls(function, key, CoreButl::sCnull); };
        functions[i] = {.fun = text("FUN"), .a = text("A"), .b = text("B"), .c = text("C"), .d = text("D")};
    }
}

// The table of keys, in the order in which they are read. A row without a reader takes the value as it is.
struct ProcessorSetup::Key {
    using Member = std::variant<bool S::*, short S::*, int S::*, long S::*, double S::*, CoreAnsx S::*>;
    using Reader = void (*)(S&, const CoreNode&, const Key&);

    // `gave_` and `logValues` find rows by this name, so renaming a key here means renaming it
    // there too.
    const char* name;
    // The alternative held here picks the type in which `readValue` reads the key. The readers
    // that call `std::get` need the matching type in their rows: `CoreAnsx` for paths and folders,
    // `bool` for `readPresence`.
    Member member;
    // Links the row to the identifier that `property` searches for. Rows without one hold
    // `std::monostate`.
    AnyProperty property{};
    Reader read = readValue;

    // Passes the member's present value as the default, so a missing key changes nothing. The
    // second pass, over the chain's section, relies on this to keep what `MASTER` has set.
    static void readValue(S& setup, const CoreNode& node, const Key& key)
    {
        std::visit([&](auto member) { setup.*member = CoreNode::gtnl_(&node, key.name, setup.*member); },
                   key.member);
    }

    // The conversion by `ffpen` also runs when the key is missing, so defaults are converted too.
    // With a chain's section it runs twice on the same member, so `ffpen` has to cope with its own
    // result.
    static void readPath(S& setup, const CoreNode& node, const Key& key)
    {
        readValue(setup, node, key);
        CoreAnsx& path = setup.*std::get<CoreAnsx S::*>(key.member);
        path = CoreButl::ffpen(path);
    }

    // The path is relative, so it is looked for below the data path, the setup's folder and the
    // alternative data paths. `readDataPath` must have filled these before. It doesn't matter
    // which place has the folder, as only the ending of the path depends on it.
    static void readFolder(S& setup, const CoreNode& node, const Key& key)
    {
        readPath(setup, node, key);
        std::vector<CoreAnsx> places = {setup.dataPath, setup.folder};
        for (const DataPath& more : setup.alternativeDataPaths)
            places.push_back(more.path);
        CoreAnsx& path = setup.*std::get<CoreAnsx S::*>(key.member);
        path = endFolder(path, places);
    }

    // The mere presence of the key switches the member on, whatever its value. Because of `|=`, a
    // chain's section can add the switch but can't take back the one from `MASTER`.
    static void readPresence(S& setup, const CoreNode& node, const Key& key)
    {
        setup.*std::get<bool S::*>(key.member) |= node.exslc(key.name);
    }

    // If the key is missing, the value comes from `aheadLength`, not from the old `programRate`.
    static void readProgramRate(S& setup, const CoreNode& node, const Key& key)
    {
        setup.programRate = CoreNode::gtnl_(&node, key.name, setup.aheadLength);
    }

    // The counterpart of `readProgramRate`, whose row comes earlier in the table. If `MASTER` has
    // PROGRAMRATE 200 and no AHEADLENGTH, `programRate` is already 200 here, and `aheadLength`
    // becomes 200 as well.
    static void readAheadLength(S& setup, const CoreNode& node, const Key& key)
    {
        setup.aheadLength = CoreNode::gtnl_(&node, key.name, setup.programRate);
    }

    // Keeps the document's size in `configuredDspBuffer` too, since `settleBuffers` and
    // `settleLatency` can change `dspBuffer` later.
    static void readDspBuffer(S& setup, const CoreNode& node, const Key& key)
    {
        if (!node.exslc(key.name))
            return;
        setup.dspBuffer = setup.configuredDspBuffer = CoreNode::gtnl_(&node, key.name, 0L);
        // The host's block can't be longer than the processor's. The HOSTBUFFER row must stay
        // before this one, so that its new value is the one limited here: HOSTBUFFER 1024 with
        // DSPBUFFER 512 gives 512 for both.
        setup.hostBuffer = std::min(setup.hostBuffer, setup.dspBuffer);
    }

    // The document has the tempo in thousandths: 120000 gives 120.
    static void readTempo(S& setup, const CoreNode& node, const Key& key)
    {
        if (node.exslc(key.name))
            setup.defaultTempo = node.getld(key.name) * 0.001;
    }

    // One key sets two members. Its row follows ALTERNATIVESKINNAME, so if a section has both
    // keys, this one decides `alternativeSkinName`.
    static void readAlternateSkin(S& setup, const CoreNode& node, const Key& key)
    {
        readValue(setup, node, key);
        setup.alternativeSkinName = CoreNode::gtnls(&node, key.name, setup.alternativeSkinName);
    }

    // Converts decibels to a linear factor: 0 gives 1, and -6 gives 10 to the power of -0.3, about
    // 0.5.
    static void readBypassGain(S& setup, const CoreNode& node, const Key& key)
    {
        if (node.exslc(key.name))
            setup.bypassGain = std::pow(10, node.getld(key.name) * 0.05);
    }

    static void readForceRate(S& setup, const CoreNode& node, const Key& key)
    {
        // The key says the opposite of the member, hence both negations: the inner one turns the
        // current value into the key's default, and the outer one turns the result back. A missing
        // key thus leaves `forceRate` as it was, and a true one clears it.
        setup.forceRate = !CoreNode::gtnlb(&node, key.name, !setup.forceRate);
    }

    // Only a true value has an effect. A chain's section with a false value doesn't undo the
    // choice that `MASTER` has made.
    static void readFixedQuality(S& setup, const CoreNode& node, const Key& key)
    {
        if (CoreNode::gtnlb(&node, key.name, false))
            setup.fixedQuality = HostBlock::offline;
    }

    // Reads numbered pairs, from MIDISTSMIX1 and MIDICTRMIX1 up to MIDISTSMIX8 and MIDICTRMIX8. It
    // doesn't touch `midiChannel`, the member in its row; the MIDICHANNEL row reads that one.
    static void readMidiMixes(S& setup, const CoreNode& node, const Key& key)
    {
        for (size_t i = 0; i < setup.midiMixes.size(); ++i) {
            const CoreAnsx number(static_cast<int>(i + 1));
            MidiMix& mix = setup.midiMixes[i];
            mix.status = CoreNode::gtnli(&node, CoreAnsx("MIDISTSMIX") + number, mix.status);
            mix.controller = CoreNode::gtnli(&node, key.name + number, mix.controller);
        }
    }

    // Hands over the whole section, because INPUT, OUTPUT and the numbered functions are separate
    // keys in it. The member in the row isn't used here.
    static void readRouting(S& setup, const CoreNode& node, const Key&) { setup.routing.loarn(node); }

    static void readPatch(S& setup, const CoreNode& node, const Key& key)
    {
        // Without this check, a chain's section that has no PATCH would have no element to copy
        // below.
        if (!node.exslc(key.name))
            return;
        // The element becomes the root of a temporary document, whose text is then stored. So
        // `patch` holds a complete document of its own, not just the value of an element.
        CoreXml_ document;
        document.setrt(*node.getcd(key.name));
        setup.patch = document.settc();
    }

    // A row's position is also its bit in `given`, so the table can't grow beyond 256 rows without
    // a larger bitset. Some rows depend on earlier ones: AHEADLENGTH on PROGRAMRATE, DSPBUFFER on
    // HOSTBUFFER, and ALTERNATESKINNAME on ALTERNATIVESKINNAME.
    static const std::vector<Key> rows;
};

// clang-format off
const std::vector<ProcessorSetup::Key> ProcessorSetup::Key::rows = {
    {"DL", &S::debugLevel, Property::debugLevel},
    {"FASTBOOT", &S::fastBoot, Property::fastBoot},
    {"SCANBOOT", &S::scanAtBoot, Property::scanAtBoot},
    {"FROZENBOOT", &S::frozenBoot},
    {"LAZYLOADING", &S::lazyLoading, Property::lazyLoading},
    {"NODROP", &S::noDrop, Property::noDrop},
    {"AUTOTHREAD", &S::autoThread, Property::autoThread},
    {"RATECONVERSION", &S::rateConversion, Property::rateConversion},
    {"PROGRAMRATE", &S::programRate, Property::setupProgramRate, readProgramRate},
    {"PROCESSRATE", &S::processRate},
    {"MIXRATE", &S::mixRate},
    {"AHEADLENGTH", &S::aheadLength, {}, readAheadLength},
    {"GUIRATE", &S::guiRate, Property::panelPeriod},
    {"GUIFEEDBACKRATE", &S::guiFeedbackRate, Property::holdOff},
    {"GUIFEEDBACKQUANTIZEDRATE", &S::guiFeedbackQuantizedRate, Property::detentHoldOff},
    {"EXPORTAUDIOQUALITY", &S::exportAudioQuality, Property::audioQuality},
    {"LTIMED", &S::directLimit},
    {"LFREQD", &S::blockLimit},
    {"FORCEOFFSET", &S::forcedOffset, Property::forcedOffset},
    {"FORCOLUMN", &S::panelColumns, Property::displayColumns},
    {"FORCEINITRATE", &S::initialRate},
    {"CHUNKTYPE", &S::chunkType, Property::stateType},
    {"PRESETSMENUTYPE", &S::presetsMenuType, Property::presetMenuType},
    {"PROGRAMSUBPATH", &S::programSubPath, {}, readFolder},
    {"VECTORSUBPATH", &S::vectorSubPath, {}, readFolder},
    {"PROPERTYSUBPATH", &S::propertySubPath, {}, readFolder},
    {"VELTASUBPATH", &S::veltaSubPath, {}, readFolder},
    {"DLAQSUBPATH", &S::captureSubPath, {}, readFolder},
    {"VELTAPLUGINSUBPATH", &S::veltaPluginSubPath, {}, readFolder},
    {"VELTAPLUGINPATH", &S::veltaPluginPath, {}, readPath},
    {"SETUPSUBPATH", &S::setupSubPath, {}, readFolder},
    {"SKINSUBPATH", &S::skinSubPath, {}, readFolder},
    {"DICTIONARYSUBPATH", &S::dictionarySubPath, {}, readFolder},
    {"PRESETSUBPATH", &S::presetSubPath, {}, readFolder},
    {"PRESETSUBPATHROOTNAME", &S::presetRootName, {}, readPath},
    {"DLPRESETSUBPATH", &S::capturePresetSubPath, {}, readPath},
    {"ENGINESUBPATH", &S::engineSubPath, {}, readFolder},
    {"ENGINEVERSION", &S::engineVersion, Property::engineVersion, readPath},
    {"SKINNAME", &S::skinName, Property::skinName},
    {"SKINBODYNAME", &S::skinBodyName},
    {"ALTERNATIVESKINNAME", &S::alternativeSkinName},
    {"ALTERNATESKINNAME", &S::alternateSkinName, {}, readAlternateSkin},
    {"MERGESKINROOTNAME", &S::mergeSkinRootName},
    {"MERGESKINSUBPATH", &S::mergeSkinSubPath},
    {"ADDONSUBPATH", &S::addonSubPath, {}, readFolder},
    {"USERPRESETPATH", &S::userPresetPath, {}, readPath},
    {"USERPRESETSUBPATH", &S::userPresetSubPath, {}, readPath},
    {"USERPRESETNAME", &S::userPresetName, {}, readPath},
    {"CACHESUBPATH", &S::cacheSubPath, {}, readFolder},
    {"ROUTINGSUBPATH", &S::routingSubPath, {}, readFolder},
    {"SETUPROMNAME", &S::setupRomName, Property::libraryName},
    {"DICTIONARYROMNAME", &S::dictionaryRomName},
    {"ROUTINGROMNAME", &S::routingRomName},
    {"WORKBUFFER", &S::workBuffer, Property::workBuffer},
    {"HOSTBUFFER", &S::hostBuffer, Property::hostBlockSize},
    {"DSPBUFFER", &S::dspBuffer, Property::dspBuffer, readDspBuffer},
    {"THREADS", &S::threads},
    {"THREADSMINDIM", &S::threadsMinimum},
    {"METERTYPE", &S::meterType, Property::meterType},
    {"OTIMED", &S::directAlgorithm, Property::directAlgorithm},
    {"OFREQD", &S::blockAlgorithm, Property::blockAlgorithm},
    {"HDIM", &S::sections, Property::sectionLimit},
    {"HDIMMAX", &S::mostSections, Property::mostSections},
    {"BPMDEFAULT", &S::defaultTempo, {}, readTempo},
    {"FONTCOLOUR", &S::fontColour, Property::font},
    {"LOADERPRIORITY", &S::loaderPriority, Property::loaderPriority},
    {"MODE", &S::mode, Property::fullDisplay},
    {"MIDICTRMIX", &S::midiChannel, {}, readMidiMixes},
    {"UP", &S::up, Property::isUp},
    {"FIXEDQUALITY", &S::fixedQuality, {}, readFixedQuality},
    {"SERVERADDRESS", &S::serverAddress, Property::licenceServer},
    {"SERVERPORT", &S::serverPort, Property::licenceServerPort},
    {"V4SERVERADDRESS", &S::engineServerAddress, Property::engineServer},
    {"V4SERVERPORT", &S::engineServerPort, Property::engineServerPort},
    {"V4SERVERPEERS", &S::serverPeers},
    {"V4SERVERMODULEPEERS", &S::serverModulePeers},
    {"MODULEKEYS", &S::moduleKeys},
    {"V4DISCOVERYSERVERADDRESS", &S::discoveryServerAddress, Property::discoveryServer},
    {"V4DISCOVERYSERVERPORT", &S::discoveryServerPort, Property::discoveryPort},
    {"V4DISCOVERYNEXTSERVERADDRESS", &S::nextDiscoveryServerAddress, Property::nextServer},
    {"V4DISCOVERYNEXTSERVERPORT", &S::nextDiscoveryServerPort, Property::nextServerPort},
    {"V4DISCOVERYSERVERNAME", &S::discoveryServerName, Property::serverName},
    {"V4DISCOVERYSERVERNAMESUFFIX", &S::discoveryServerNameSuffix, Property::serverNameSuffix},
    {"CONVXDEBUGPATH", &S::tailFadeDebugPath},
    {"MEMORYLASTCATEGORY", &S::lastCategory},
    {"MARQUILLSERVERADDRESS", &S::daemonServerAddress, Property::moduleServer},
    {"MARQUILLSERVERPORT", &S::daemonServerPort, Property::moduleServerPort},
    {"PROTECTIONDB", &S::protection},
    {"REFRESHOVERFLOW", &S::refreshOverflow},
    {"IPPTHREADS", &S::kernelThreads},
    {"SETUPS", &S::setups, Property::chainsOfSetup},
    {"COREH", &S::coreH, Property::menusFromDocument},
    {"DEFAULTRATEKHZ", &S::defaultRateKhz},
    {"FORCEDRATEKHZ", &S::forcedRateKhz},
    {"KNOBCONTROL", &S::knobControl, Property::knobMode},
    {"NOCATEGORYTRUNCATION", &S::noCategoryTruncation},
    {"EXPANSIONS", &S::expansions, Property::controls},
    {"EXPANDEDAUXS", &S::expandedAuxiliaries, Property::auxiliaries},
    {"FADEOUTBYPASS", &S::fadeOutBypass},
    {"FADEINBYPASS", &S::fadeInBypass},
    {"SKIPDUPLICATES", &S::skipDuplicates},
    {"NOBYPASS", &S::noBypass, Property::neverBypassed},
    {"LEDSPEED", &S::ledSpeed, Property::ledSpeed},
    {"DISABLELEDSPEED", &S::disableLedSpeed, Property::ledSpeedOff},
    {"DISABLESIDECHAIN", &S::disableSideChain},
    {"ROUNDSEQUENCE", &S::roundSequence, Property::roundSequence},
    {"ZOOMMODIFIER", &S::zoomModifier, Property::zoomModifier},
    {"DEFAULTMODIFIER", &S::defaultModifier, Property::defaultModifier},
    {"TESSILRACKS", &S::tessilRacks, Property::consoleRacks},
    {"TESSILFIRSTCHANNEL", &S::tessilFirstChannel},
    {"TESSILLASTCHANNEL", &S::tessilLastChannel},
    {"DLAQPERIOD", &S::capturePeriod, Property::capturePeriod},
    {"DLAQTIME", &S::captureTime, Property::captureLength},
    {"DLTHRESHOLD", &S::captureThreshold, Property::modelThreshold},
    {"DLWINDOW", &S::captureWindow, Property::modelPeriod},
    {"V4DISCOVERYPERIOD", &S::discoveryPeriod, Property::discoveryPeriod},
    {"V4DISCOVERYREPLICATION", &S::discoveryReplication, Property::discoveryReplication},
    {"CONVXDEBUGCHANNEL", &S::tailFadeDebugChannel},
    {"CONVXFADE", &S::tailFade},
    {"CONVXFADESMOOTH", &S::tailFadeSmooth},
    {"GAINBYPASS", &S::bypassGain, {}, readBypassGain},
    {"DISABLEFORCERATE", &S::forceRate, {}, readForceRate},
    {"DYNAMICRATECONVERSION", &S::dynamicRateConversion},
    {"ROW", &S::row, Property::row},
    {"CHANFUN", &S::row, {}, readRouting},
    {"KEEPSEQUENCE", &S::keepSequence},
    {"FREEZERESOURCES", &S::freezeResources},
    {"LEGACYSTEREOCHANNEL", &S::legacyStereoChannel, Property::legacyStereo},
    {"FORCESPEAKERQUADRO", &S::forceSpeakerQuadro, {}, readPresence},
    {"FORCEQUADRORUNNING", &S::forceQuadroRunning, {}, readPresence},
    {"DISABLEEVF", &S::disableFollowers},
    {"FORCEDIRAC", &S::forceMarkers},
    {"FORCEINTERNAL", &S::forceInternal, Property::staysInternal},
    {"GHOST", &S::ghost, Property::isGhost},
    {"TRUEDUMMY", &S::trueDummy, Property::isDummy},
    {"SYNCOFFSET", &S::syncOffset, Property::syncOffset},
    {"INVISIBLETRIMOUT", &S::invisibleTrimOut},
    {"OPTIMISTICLOADFEEDBACK", &S::optimisticLoadFeedback},
    {"NOMEMORY", &S::noMemory},
    {"FORCENOMEMORY", &S::forceNoMemory},
    {"ZEROLATENCY", &S::zeroLatency, Property::zeroLatency},
    {"PARTITIONEDLATENCY", &S::partitionedLatency},
    {"PRESERVEOFFSET", &S::preserveOffset},
    {"AUTOHOSTBUFFER", &S::autoHostBuffer, Property::sizesBlocksByHost},
    {"VECTORSUBPATHPRIORITARY", &S::vectorSubPathPriority},
    {"GAINDRYTRIMOUTCOMPENSATION", &S::gainDryTrimOutCompensation},
    {"GAINPADINTRIMSYNC", &S::gainPadInTrimSync},
    {"MVCPARAMETERS", &S::mvcParameters, Property::parametersTellDisplay},
    {"LAZYSCANMENU", &S::lazyScanMenu, Property::fillsMenus},
    {"LAZYOPTIMIZATION", &S::lazyOptimization},
    {"BROWSER", &S::browser, Property::browser},
    {"SETTINGS", &S::settingsPage, Property::hasNoMaster},
    {"CACHE2NDLEVEL", &S::cacheSecondLevel},
    {"CACHECSV", &S::cacheRows},
    {"MIX9", &S::ninthMix},
    {"MIX10", &S::tenthMix},
    {"FEEDBACKFORCEPINGPONG", &S::feedbackForcePingPong},
    {"CHUNKIGNORE", &S::chunkIgnore},
    {"CHUNKIGNORELAZY", &S::chunkIgnoreLazy},
    {"CONDITIONALINPUTADJUST", &S::conditionalInputAdjust},
    {"EXTPRESETDISABLE", &S::externalPresetsDisabled, Property::presetsOff},
    {"TESSILCLIENT", &S::tessilClient, Property::hasConsole},
    {"TESSILSERVER", &S::tessilServer, Property::isConsole},
    {"TESSILBANKS", &S::tessilBanks, Property::consoleBanks},
    {"V4SERVERBACKUPADDRESS", &S::serverBackupAddress, Property::hasBackupServer},
    {"EDITVDSP", &S::editVdsp, Property::canSelectChain},
    {"PRESETSNOTSELECTEDPROGRAM", &S::presetsNotSelectedProgram},
    {"ADDONREPLACERECALL", &S::addonReplaceRecall},
    {"LAZYLOADCONTROL", &S::lazyLoadControl, Property::waitsForDisplay},
    {"CHUNKFIRSTLAZYFORCEDRATE", &S::chunkFirstLazyForcedRate},
    {"MIXRATECYCLES", &S::mixRateCycles},
    {"ROUTINGCHANNELS", &S::routingChannels, Property::routedChannels},
    {"PROCESSCHANNELS", &S::processChannels},
    {"VENDOR", &S::vendor, Property::vendor},
    {"DISABLEPARALLELVARSBATCH", &S::disableParallelBatch, Property::turns},
    {"CACHE2NDLEVELCOMPACTIONTHRESHOLD", &S::cacheCompactionThreshold},
    {"INPUTCHANNELS", &S::inputChannels, Property::inputChannels},
    {"TESSILGROUP", &S::tessilGroup},
    {"MIDICHANNEL", &S::midiChannel},
    {"PATCH", &S::patch, {}, readPatch},
};
// clang-format on

void ProcessorSetup::read_(const Source& source, const CoreSptr<CoreFsys>& files)
{
    // Both are starting values: a redirection replaces the folder, and FORCEINITRATE replaces the
    // rate.
    folder = source.folder;
    initialRate = source.hostRate;
    if (const CoreNode* master = readDocument(source)) {
        magic = CoreNode::gtnls(master, "MAGIC", magic).SubString(1, 4);
        // Must come before `readKeys`, because `readFolder` looks for folders below the paths that
        // are set here.
        readDataPath(*master, source, files);

        readKeys(*master);
        // For chain 2 this is "SETUP2". The name is kept even if `MASTER` has no such element; the
        // chain then simply uses the values of `MASTER`.
        section = CoreAnsx("SETUP") + CoreAnsx(source.chain);
        if (master->exslc(section))
            readKeys(*master->getcd(section));
    }

    // Must come before `settleLatency`, which compares the limited sizes and can then shorten
    // `dspBuffer`.
    settleBuffers();
    settleLatency();
    // Replaces any VENDOR that the document has given.
    if (tessilServer || tessilClient)
        vendor = "Velta";
    // Needs the final data path, and must be known before the log and the archive defaults are set
    // up.
    dataArchive = isArchive(dataPath);
    // A negative level leaves the log's file and level as they are, just like `keepLog`.
    if (!source.keepLog && debugLevel >= 0)
        setUpLog();
    // Comes before the archive defaults, so the log shows CHUNKTYPE and similar keys as they were
    // read, not as they end up.
    logValues(source.hostRate);
    drawSkin();
    settleArchiveDefaults();
}

// Tries the real reading on a temporary setup and sees how far it gets. As `files` is null, no
// archive is loaded.
CoreAnsx ProcessorSetup::faultOf(Source source)
{
    // `source` is a copy, so the caller's one keeps its flag. Without this, a mere test would
    // redirect the log of the whole program.
    source.keepLog = true;
    ProcessorSetup setup;
    try {
        setup.read_(source, nullptr);
    } catch (const CoreAnsx& error) {
        // `path` is set before the text is parsed, so it names the file that failed, also if that
        // is the target of a redirection.
        return setup.path + ": " + error;
    }
    if (setup.loaded)
        return {};
    // Nothing was thrown and there is no `MASTER`, so the file itself is looked at to tell three
    // cases apart: missing, unreadable, or readable without a `MASTER`.
    if (!isFile(setup.path))
        return setup.path + ": there is no such file";
    return setup.path + (readFile(setup.path) ? ": it has no MASTER" : ": it can't be read");
}

// The document

const CoreNode* ProcessorSetup::readDocument(const Source& source)
{
    name = source.name == "0" ? CoreAnsx(usualName) : CoreButl::setfx(source.name, CoreButl::sCextxml);
    // The folder must end with a separator, as none is added here.
    path = folder + name;
    // If the text is given directly, `path` still gets its value above: the installer's file is
    // searched by it, and errors show it.
    const CoreNode* root = source.text == "0" ? document.getff(path) : document.getfc(source.text);
    if (!root || !root->exslc("MASTER"))
        return nullptr;

    // Comes before the redirection is looked up, so that the lookup sees the merged document.
    // `root` is used again afterwards, so the merge has to leave the root element in place.
    mergeInstaller();
    // Set before the call below, because `redirected` takes it back if the other file has no
    // `MASTER`.
    loaded = true;
    return redirected(*root->getcd("MASTER"));
}

void ProcessorSetup::mergeInstaller()
{
    const CoreAnsx installer = CoreButl::rnfle(path, installerSuffix, false);
    // Tells only that the file exists. It stays true if the file turns out to be damaged and
    // nothing is merged.
    installerPresent = isFile(installer);
    try {
        // Parsed into a document of its own, so a parsing error is thrown before the setup's
        // document has been touched.
        CoreXml_ companion;
        if (companion.getff(installer))
            document.merge(companion);
    } catch (const CoreAnsx&) {    // a damaged installer's file must not keep the processor from starting
    }
}

// The setup can name another file in place of itself. A redirection in that file isn't followed.
const CoreNode* ProcessorSetup::redirected(const CoreNode& master)
{
    // If both keys are present, REDIRECT wins. Its path is taken as written, without the setup's
    // folder in front.
    if (master.exslc("REDIRECT")) {
        path = master.getls("REDIRECT");
    } else if (master.exslc("REDIRECTPARENTLEVEL")) {
        // Each level cuts the folder's path at the previous "/". For "/a/b/c/", level 1 only drops
        // the last "/" and leaves "/a/b/c", and level 2 leaves "/a/b". The result, with the XML
        // extension, is the file to read: it lies beside a folder and has that folder's name.
        std::string parent = CoreButl::ffpen(folder).str();
        size_t end = parent.size();
        // If there are more levels than folders, `end` becomes `npos`, the loop stops, and
        // `substr` returns the whole path. The test for `end > 0` matters: with 0, `end - 1` would
        // wrap around, and the search would start again from the end of the text.
        for (int level = CoreNode::gtnli(&master, "REDIRECTPARENTLEVEL", 0);
             level > 0 && end != std::string::npos; --level)
            end = end > 0 ? parent.rfind('/', end - 1) : std::string::npos;
        path = CoreButl::setfx(parent.substr(0, end), CoreButl::sCextxml);
    } else {
        return &master;
    }

    // The other file is read into a separate document, because `master` points into the current
    // one and must stay valid if the reading fails.
    CoreXml_ target;
    const CoreNode* root = target.getff(path);
    if (!root || !root->exslc("MASTER")) {
        // The old `MASTER` still supplies the values, but `path` already names the other file, so
        // `faultOf` reports that one.
        loaded = false;
        return &master;
    }
    // From here on `master` is invalid, as its document is gone. What the installer's file had
    // added is gone as well, because it was merged into the old document.
    document = std::move(target);
    // Name and folder follow the redirection, so that later steps look for data next to the new
    // file.
    name = CoreButl::getfn(path, true);
    folder = CoreButl::getpt(path);
    return document.getrt()->getcd("MASTER");
}

void ProcessorSetup::readDataPath(const CoreNode& master, const Source& source,
                                  const CoreSptr<CoreFsys>& files)
{
    // The document can have several of these, and their order is kept: the first one can take the
    // place of the data path below.
    for (int i = 0; i < master.getcc("ALTERNATIVEDATAPATH"); ++i) {
        const CoreAnsx written = master.getls("ALTERNATIVEDATAPATH", i);
        alternativeDataPaths.push_back({written, endFolder(ofUser(CoreButl::ffpen(written)))});
    }
    // An empty path is valid: the data are next to the setup.
    const CoreNode* given = master.getcd("DATAPATH");
    // Then `dataPath` keeps its default and `dataPathGiven` stays false, which also keeps
    // `setUpLog` from switching the log on.
    if (!given || given->getvl() == "0")
        return;

    dataPathGiven = true;
    dataPath = endFolder(CoreButl::ffpen(master.getls("DATAPATH")));
    if (dataPath == "")
        dataPath = folder + "/";
    // A plain folder needs no more work. Without `files`, as in `faultOf`, an archive's path stays
    // as the document has it.
    if (!files || !isArchive(dataPath))
        return;
    // For a setup read from a file, an archive is looked for in the setup's folder. If there are
    // alternative data paths, the first one replaces the archive's path completely. With a setup
    // given as text, the path is used as it is.
    if (source.text == "0")
        dataPath = alternativeDataPaths.empty() ? folder + "/" + dataPath : alternativeDataPaths.front().path;
    files->setdt(CoreButl::getpt(dataPath));
    files->loada(dataPath);
}

CoreAnsx ProcessorSetup::ofUser(const CoreAnsx& text)
{
    return CoreButl::rplce(CoreButl::rplce(text, userVariable, CoreXutl::getus(false)), homeVariable,
                           CoreXutl::getus(true));
}

// Calls the reader of every row, also for missing keys, since some readers do work then:
// `readPath` converts defaults, and `readAheadLength` copies another value.
void ProcessorSetup::readKeys(const CoreNode& section)
{
    for (size_t row = 0; row < Key::rows.size(); ++row) {
        const Key& key = Key::rows[row];
        // Collects over both passes, so a key counts as given if either `MASTER` or the chain's
        // section has it.
        given[row] = given[row] || section.exslc(key.name);
        key.read(*this, section, key);
    }
}

bool ProcessorSetup::gave_(const char* name) const
{
    // The `string_view` makes this compare the texts; two plain pointers would be compared by
    // address.
    const auto row = std::ranges::find(Key::rows, std::string_view(name), &Key::name);
    // A name that isn't in the table counts as not given. Numbered keys such as CHANFUN1 aren't
    // noticed either, because `readKeys` tests for the row's name without a number.
    return row != Key::rows.end() && given[row - Key::rows.begin()];
}

std::vector<CoreAnsx> ProcessorSetup::keys()
{
    std::vector<CoreAnsx> names;
    for (const Key& key : Key::rows)
        names.push_back(key.name);
    return names;
}

std::optional<ProcessorSetup::Value> ProcessorSetup::property(const AnyProperty& id) const
{
    // Two variants are only equal if they hold the same type and the same value, so identifiers of
    // different property types can't be mixed up even if their numbers agree.
    const auto row = std::ranges::find(Key::rows, id, &Key::property);
    if (row == Key::rows.end())
        return {};
    // `Value` has an alternative for every type that a row's member can have, so the value keeps
    // its type: a `short` stays a `short`.
    return std::visit([&](auto member) { return Value(this->*member); }, row->member);
}

// Steps after the values are read

void ProcessorSetup::settleBuffers()
{
    // Clients of a server can write these settings. Without limits, they could use up the server's memory.
    constexpr long shortestBlock = 16, longestBlock = 1 << 16, longestRing = 1 << 22;
    constexpr long longestDelay = 1'000'000;    // microseconds
    // One second is the most that either of these two can ask for.
    forcedOffset = std::min(forcedOffset, longestDelay);
    aheadLength = std::min(aheadLength, longestDelay);
    // The limits apply before `getp2`, so it never gets a size outside them. Only this size also
    // has a lower limit; the other two are just capped.
    dspBuffer = CoreButl::getp2(std::clamp(dspBuffer, shortestBlock, longestBlock));
    workBuffer = CoreButl::getp2(std::min(workBuffer, longestRing));
    hostBuffer = CoreButl::getp2(std::min(hostBuffer, longestBlock));
    // Keeps the full size for the case that `settleLatency` shortens `dspBuffer`.
    collectedBlock = dspBuffer;
}

void ProcessorSetup::settleLatency()
{
    // Splitting the delay only makes sense if the host's blocks are shorter than the processor's.
    // From here on, the flag tells whether it really happens, not what the document asked for.
    partitionedLatency = partitionedLatency && dspBuffer > hostBuffer && !zeroLatency;
    if (zeroLatency) {
        // With `preserveOffset`, the offset from the document survives even without latency.
        if (!preserveOffset)
            forcedOffset = 0;
        aheadLength = 0;
        // Leaves `threaded` false and `processingDelay` 0, their initial values, whatever THREADS
        // says.
        return;
    }
    // For example, with a `dspBuffer` of 8192 and a `hostBuffer` of 512, `dspBuffer` becomes 512
    // while `collectedBlock` stays 8192. The delay below is then 512 samples, or 1024 with a
    // worker.
    if (partitionedLatency)
        dspBuffer = hostBuffer;
    threaded = threads > 0;
    processingDelay = threaded ? 2 * dspBuffer : dspBuffer;    // the worker needs one more block
}

void ProcessorSetup::setUpLog() const
{
    // With an archive, the log is named after it and goes to the setup's folder, since the data
    // path is then a file and not a folder.
    CoreLog_::setfn(dataArchive ? CoreButl::getfn(dataPath, true) + ".LOG" : CoreAnsx(CoreLog_::sVfilename));
    const CoreAnsx logFolder = dataArchive ? folder : dataPath;
    CoreLog_::setpt(logFolder);
    // Both conditions must hold; otherwise the level -1 is passed in place of the document's.
    const bool usable = dataPathGiven && CoreXutl::ispvl(logFolder);
    CoreLog_::setdb(usable ? debugLevel : -1, false);
}

// Chooses a skin at random if the document names none. Only `skinArchiveName` changes; `skinName`
// stays empty, so it still tells that no skin was asked for.
void ProcessorSetup::drawSkin()
{
    skinArchiveName = skinName;
    if (skinArchiveName != "")
        return;
    CoreArry<CoreAnsx> skins;
    int count = 0;
    // If nothing is found, the name stays empty. With three skins, the draw below is among the
    // first two; with one, `std::max` keeps the range at 1 so that this skin can be drawn.
    CoreHutl::readr(dataPath + skinSubPath, "*.V2S", skins, count, "0");
    // If there are several skins, the last one is never chosen.
    if (count > 0)
        skinArchiveName = skins[CoreButl::getrn(std::max(count - 1, 1))];
}

void ProcessorSetup::settleArchiveDefaults()
{
    // 0 stands for "not chosen", so a document that has CHUNKTYPE 0 gets the same default as one
    // without the key.
    if (chunkType == 0)
        chunkType = dataArchive ? 6 : 1;
    if (dataArchive) {
        // With an archive, these three are on unless the document says otherwise: a missing key
        // gives true, and a key with the value 0 stays false. This is why `given` is needed, as
        // the value alone can't tell the two cases apart.
        keepSequence = keepSequence || !gave_("KEEPSEQUENCE");
        freezeResources = freezeResources || !gave_("FREEZERESOURCES");
        legacyStereoChannel = legacyStereoChannel || !gave_("LEGACYSTEREOCHANNEL");
    }
    // Here the default works in both directions: without the key, external presets are off with an
    // archive and on with a folder.
    if (!gave_("EXTPRESETDISABLE"))
        externalPresetsDisabled = dataArchive;
}

void ProcessorSetup::logValues(int hostRate) const
{
    const auto logKeys = [&](std::initializer_list<const char*> names) {
        for (const char* name : names) {
            // The result of the search is used without a check, so each name in the lists below
            // must be the name of a row.
            const Key& key = *std::ranges::find(Key::rows, std::string_view(name), &Key::name);
            const CoreAnsx value =
                std::visit([&](auto member) { return CoreAnsx(this->*member); }, key.member);
            log(CoreAnsx(name) + ":" + value);
        }
    };

    log(CoreAnsx(CoreLog_::sCproductn) + " " + CoreLog_::sCversion_);
    if (magic != "0")
        log(CoreAnsx("MAGIC:") + magic);
    logKeys({"FASTBOOT", "SCANBOOT", "NODROP", "AUTOTHREAD", "MODE", "LEGACYSTEREOCHANNEL", "PROGRAMRATE",
             "PROCESSRATE", "MIXRATE", "GUIRATE", "GUIFEEDBACKRATE", "GUIFEEDBACKQUANTIZEDRATE",
             "EXPORTAUDIOQUALITY", "LTIMED", "LFREQD", "FORCEOFFSET", "RATECONVERSION"});
    // The data path isn't in the key table, so `logKeys` can't write it. The same goes for the
    // other values that are logged one by one with a text of their own, such as the host's rate.
    log(CoreAnsx("DATAPATH:") + dataPath);
    logKeys({"PROGRAMSUBPATH", "VECTORSUBPATH", "SETUPSUBPATH", "PROPERTYSUBPATH", "VELTASUBPATH",
             "VELTAPLUGINSUBPATH", "VELTAPLUGINPATH", "PRESETSUBPATH", "PRESETSUBPATHROOTNAME",
             "DLPRESETSUBPATH", "ENGINESUBPATH", "ENGINEVERSION", "SETUPROMNAME", "DICTIONARYROMNAME",
             "ROUTINGROMNAME", "CACHESUBPATH", "ROUTINGSUBPATH", "DICTIONARYSUBPATH", "WORKBUFFER"});
    // The two sizes differ only if `settleLatency` has shortened the first, for example to 512 and
    // 8192.
    log(CoreAnsx("DSPBUFFER: delay ") + CoreAnsx(dspBuffer));
    log(CoreAnsx("DSPBUFFER: dspbf ") + CoreAnsx(collectedBlock));
    logKeys({"HOSTBUFFER", "METERTYPE", "HDIM", "HDIMMAX", "BPMDEFAULT", "FONTCOLOUR", "LOADERPRIORITY",
             "FORCOLUMN", "PROTECTIONDB", "IPPTHREADS", "FROZENBOOT", "LAZYLOADING", "KNOBCONTROL",
             "NOCATEGORYTRUNCATION", "EXPANSIONS", "EXPANDEDAUXS"});
    log(CoreAnsx("*rate:") + CoreAnsx(hostRate));
    logKeys({"FORCEINITRATE", "FADEINBYPASS", "FADEOUTBYPASS", "SKIPDUPLICATES", "NOBYPASS", "LEDSPEED",
             "DISABLELEDSPEED", "DISABLESIDECHAIN", "ROUNDSEQUENCE", "GAINBYPASS", "DISABLEFORCERATE"});
    log(CoreAnsx("KEEPSEQUENCE:") + CoreAnsx(int{!keepSequence}));
    logKeys({"FORCEINTERNAL",
             "FORCESPEAKERQUADRO",
             "FORCEQUADRORUNNING",
             "GHOST",
             "TRUEDUMMY",
             "SYNCOFFSET",
             "INVISIBLETRIMOUT",
             "OPTIMISTICLOADFEEDBACK",
             "NOMEMORY",
             "ZEROLATENCY",
             "PRESERVEOFFSET",
             "AUTOHOSTBUFFER",
             "FREEZERESOURCES",
             "GAINDRYTRIMOUTCOMPENSATION",
             "GAINPADINTRIMSYNC",
             "MIXRATECYCLES",
             "ROUTINGCHANNELS",
             "PROCESSCHANNELS",
             "MIDICHANNEL",
             "DISABLEPARALLELVARSBATCH",
             "DYNAMICRATECONVERSION",
             "MVCPARAMETERS",
             "CACHE2NDLEVEL",
             "CACHECSV",
             "LAZYSCANMENU",
             "LAZYOPTIMIZATION",
             "BROWSER",
             "SETTINGS",
             "VENDOR",
             "CACHE2NDLEVELCOMPACTIONTHRESHOLD",
             "INPUTCHANNELS",
             "MIX9",
             "MIX10",
             "FEEDBACKFORCEPINGPONG",
             "CONDITIONALINPUTADJUST",
             "EXTPRESETDISABLE",
             "TESSILCLIENT",
             "TESSILSERVER",
             "DLTHRESHOLD",
             "DLWINDOW",
             "CHUNKTYPE",
             "DISABLEEVF",
             "FORCEDIRAC",
             "MARQUILLSERVERADDRESS",
             "MARQUILLSERVERPORT"});
    // The smallest size for threads matters only with a worker, which there isn't if `zeroLatency`
    // is on.
    if (threaded)
        logKeys({"THREADSMINDIM"});
}
