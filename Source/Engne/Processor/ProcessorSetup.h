#pragma once

#include "CoreButl.h"
#include "CoreFsys.h"
#include "CoreLog_.h"
#include "CoreXml_.h"
#include "Properties.h"
#include "SetupValues.h"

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

// What the setup document says of a processor, with the defaults for what it doesn't say. The document's
// `MASTER` holds the keys; its child `SETUP1`, `SETUP2`… overrides them for one chain.
struct ProcessorSetup : StartSetup,
                        BufferSetup,
                        RateSetup,
                        ConvolutionSetup,
                        SoundSetup,
                        RoutingSetup,
                        FolderSetup,
                        CatalogueSetup,
                        StateSetup,
                        PanelSetup,
                        ServerSetup,
                        CaptureSetup {
    struct Source {
        CoreAnsx folder;        // with its last separator
        CoreAnsx name = "0";    // of the document; "0": the usual one
        CoreAnsx text = "0";    // used in place of the file, unless it is "0"
        int hostRate = CoreButl::iCdefaultrate;
        int chain = 1;
        bool keepLog = false;    // somebody else has set up the log
    };

    // Reads the document and settles what follows from its values. Malformed text throws a CoreAnsx.
    // A data archive is loaded into `files`, which may be none.
    void read_(const Source& source, const CoreSptr<CoreFsys>& files);

    static CoreAnsx faultOf(Source source);    // why it can't be read, with the path; else empty

    bool gave_(const char* key) const;    // did the document say anything about it?

    // A value by the property that reads it back; nothing for a property that isn't a setup value.
    using AnyProperty = std::variant<std::monostate, Property::Flag, Property::Small, Property::Whole,
                                     Property::Large, Property::Number, Property::Text>;
    using Value = std::variant<bool, short, int, long, double, CoreAnsx>;
    std::optional<Value> property(const AnyProperty& id) const;

    static constexpr const char* usualName = "VORLAN2.XML";
    static constexpr const char* installerSuffix = "_installer";    // of another file that is merged into it
    static constexpr const char* userVariable = "$USER";
    static constexpr const char* homeVariable = "$HOME";
    static CoreAnsx ofUser(const CoreAnsx& text);    // with the user's name and home folder in their places

    // The document
    CoreXml_ document;
    CoreAnsx path;
    CoreAnsx folder, name;
    CoreAnsx section;                 // of this chain, in `MASTER`
    bool loaded = false;              // it has a `MASTER`
    bool installerPresent = false;    // and was merged with the installer's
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
