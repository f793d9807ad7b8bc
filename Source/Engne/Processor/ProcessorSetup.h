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

// A processor's place in the routing graph of its engine, and the channel functions that mix its input.
struct RoutingSection {
    struct CoreCflc {    // a channel function; not in use while `fun` is "NULL"
        CoreAnsx fun = CoreButl::sCnull;
        CoreAnsx a = CoreButl::sCnull, b = CoreButl::sCnull, c = CoreButl::sCnull, d = CoreButl::sCnull;
    };

    short input = 0;
    short output = 0;
    std::array<CoreCflc, 24> functions;

    void initr();                           // resets the input and the output, and switches all functions off
    void loarn(const CoreNode& section);    // reads the values that `section` has, and keeps the others
};

// The settings of a processor: what its setup document says, and defaults for the rest. The document's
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
        CoreAnsx folder;        // ends with a separator
        CoreAnsx name = "0";    // file name of the document; "0" stands for usualName
        CoreAnsx text = "0";    // text of the document; "0": reads the file
        int hostRate = CoreButl::iCdefaultrate;
        int chain = 1;
        bool keepLog = false;    // whether the log's file and level stay unchanged
    };

    // Reads the document, and computes the values that follow from it. Malformed text throws a CoreAnsx. If
    // the data path names an archive, loads it into `files`, which may be null.
    void read_(const Source& source, const CoreSptr<CoreFsys>& files);

    static CoreAnsx faultOf(Source source);    // returns why a setup can't be read, with its path, or nothing

    bool gave_(const char* key) const;    // returns whether the document has this key
    // Returns the keys that `MASTER` and the chains' sections can have, but not those for `MASTER` alone. Of
    // numbered keys, returns one name without its number.
    static std::vector<CoreAnsx> keys();

    using AnyProperty = std::variant<std::monostate, Property::Flag, Property::Small, Property::Whole,
                                     Property::Large, Property::Number, Property::Text>;
    using Value = std::variant<bool, short, int, long, double, CoreAnsx>;
    // Returns the value that a property reads, or nothing if the property isn't a setup value.
    std::optional<Value> property(const AnyProperty& id) const;

    static constexpr const char* usualName = "VORLAN2.XML";
    static constexpr const char* installerSuffix = "_installer";    // ends the name of an installer's file
    static constexpr const char* userVariable = "$USER";
    static constexpr const char* homeVariable = "$HOME";
    // Returns the text with the user's name and home folder in place of the variables.
    static CoreAnsx ofUser(const CoreAnsx& text);

    // The document
    CoreXml_ document;
    CoreAnsx path;
    CoreAnsx folder, name;
    CoreAnsx section;                 // name of this chain's element in `MASTER`
    bool loaded = false;              // whether `MASTER` was found; after a redirection, in the other file
    bool installerPresent = false;    // whether there is an installer's file next to the document
    CoreAnsx magic = "0";             // the plug-in's unique identifier, four characters
    CoreAnsx dataPath = "C:\\VorlanTempRepository\\";
    struct DataPath {
        CoreAnsx written;    // path as the document has it
        CoreAnsx path;       // `written`, with $USER and $HOME replaced
    };
    std::vector<DataPath> alternativeDataPaths;
    CoreAnsx patch = "0";    // the document's `PATCH`, as text
    RoutingSection routing;
    struct MidiMix {
        int status = 176;
        int controller = -1;    // -1: not mapped
    };
    std::array<MidiMix, 8> midiMixes;

    // Values that follow from those above
    bool threaded = false;         // whether the processor has a worker thread
    long collectedBlock = 8192;    // `dspBuffer` before PARTITIONEDLATENCY has shortened it
    long processingDelay = 0;      // samples
    bool dataArchive = false;      // whether the data path names an archive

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

    bool dataPathGiven = false;    // whether the document has a data path; without one, there is no log
    std::bitset<256> given;        // which rows of the key table the document has
};
