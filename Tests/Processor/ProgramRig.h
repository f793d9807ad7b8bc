#pragma once

#include "CorePrcsConvolution.h"
#include "CoreWavs.h"
#include "Files.h"
#include "HostStream.h"
#include "TemporaryFolder.h"

// A data folder with programs and their responses. LoadedProcessor, below, has the library of such a folder,
// and starts without a program.
struct DataFolder {
    using Samples = HostStream::Samples;

    DataFolder()
    {
        for (const char* name : {"Programs", "Vectors", "Collections"})
            std::filesystem::create_directory(folder / name);
    }
    void wave(const std::string& name, const Samples& left, const Samples& right = {}, int rate = 44100) const
    {
        CoreWvfw::exprt(folder / ("Vectors/" + name), right.empty() ? 1 : 2, rate,
                        static_cast<long>(left.size()), left.data(), right.data(), true);
    }
    // Writes a program's file, and lists the program in the next slot of the library. `entry` is the content
    // of the program's entry there. If `entry` is empty, the program isn't listed.
    void program(const std::string& name, const std::string& content) const
    {
        program(name, content, "<FILENAME>" + name + "</FILENAME>");
    }
    void program(const std::string& name, const std::string& content, const std::string& entry) const
    {
        replaceFile(folder / ("Programs/" + name + ".xml"),
                    "<PROGRAM><NAME>" + name + "</NAME><GAININ>0.0</GAININ><GAINOUT>0.0</GAINOUT>" + content +
                        "</PROGRAM>");
        if (!entry.empty())
            entries += "<PROGRAM>" + entry + "</PROGRAM>";
        replaceFile(folder / "rom.xml", "<SETUP>" + entries + "</SETUP>");
    }
    // Returns the text of section H`number`, whose response is a wave file. `keys` go into its COMMON
    // element.
    static std::string section(int number, const std::string& file, const std::string& keys = "")
    {
        const std::string name = "H" + std::to_string(number);
        return "<" + name +
               "><ELEMENT><VECTOR><COMMON><OT1><LENGTH>1000000</LENGTH></OT1><OT2><LENGTH>1000000"
               "</LENGTH></OT2>" +
               keys + "</COMMON><ELEMENT><FILENAME>" + file + "</FILENAME></ELEMENT></VECTOR></ELEMENT></" +
               name + ">";
    }

    // Moves a file into an archive, which is created if there is none.
    void pack(const std::string& archive, const std::string& file) const
    {
        CoreFsys files(std::make_shared<CorePool>());
        files.loada(folder / archive);
        const std::string content = readFile(folder / file).value();
        bool isNew;
        files.setit(files.crtit(isNew, file), content.data(), static_cast<long>(content.size()));
        files.savea(folder / archive, ArchiveChecksum::none, CoreXmlm::plain);
        std::filesystem::remove(folder / file);
    }
    TemporaryFolder folder;

private:
    mutable std::string entries;
};

class LoadedProcessor : public CorePrcs {
public:
    using CorePrcs::convolution;

    explicit LoadedProcessor(const DataFolder& data, const std::string& keys = "",
                             CoreMmry::LoadOptions options = {})
        : CorePrcs({.pool = std::make_shared<CorePool>(),
                    .files = std::make_shared<CoreFsys>(std::make_shared<CorePool>()),
                    .blink = std::make_shared<CoreBlnk>(),
                    .syncSlots = std::make_shared<CoreVcsy>(std::make_shared<CorePool>(), 4)},
                   {.folder = data.folder / "",
                    .text = "<MASTER><DATAPATH>" + (data.folder / "") +
                            "</DATAPATH><PROGRAMSUBPATH>Programs/</PROGRAMSUBPATH><VECTORSUBPATH>Vectors/"
                            "</VECTORSUBPATH><FORCEOFFSET>0.0</FORCEOFFSET>" +
                            keys + "</MASTER>"})
    {
        sources.library->loads("rom.xml", 0, options);
        boot.pending = false;
    }

    bool load(int slot)
    {
        const Detour detour(*this);
        return ldpsm(detour, slot);
    }
    CoreAnsx playing() const { return program->loaded ? program->header.name : CoreAnsx(); }
    long delay() const { return programPath.rings.delay + programPath.rings.ahead + convolution->offset(); }
    bool hearsSide() const { return !programPath.rings.sideChain.empty(); }
    CoreVcsy& syncSlots() { return *services.syncSlots; }
};
