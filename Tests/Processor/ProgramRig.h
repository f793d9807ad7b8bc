#pragma once

#include "CoreWavs.h"
#include "Files.h"
#include "HostStream.h"
#include "TemporaryFolder.h"

// A data folder with programs and their responses, and a processor on it that has booted.
struct DataFolder {
    using Samples = HostStream::Samples;

    DataFolder()
    {
        for (const char* name : {"Programs", "Vectors"})
            std::filesystem::create_directory(folder / name);
    }
    void wave(const std::string& name, const Samples& left, const Samples& right = {}, int rate = 44100) const
    {
        CoreWvfw::exprt(std::make_shared<CorePool>(), folder / ("Vectors/" + name), right.empty() ? 1 : 2,
                        rate, static_cast<long>(left.size()), left.data(), right.data(), true);
    }
    void program(const std::string& name, const std::string& content) const
    {
        replaceFile(folder / ("Programs/" + name + ".xml"),
                    "<PROGRAM><NAME>" + name + "</NAME><GAININ>0.0</GAININ><GAINOUT>0.0</GAINOUT>" + content +
                        "</PROGRAM>");
        entries += "<PROGRAM><FILENAME>" + name + "</FILENAME></PROGRAM>";
        replaceFile(folder / "rom.xml", "<SETUP>" + entries + "</SETUP>");
    }
    // An H section of one response.
    static std::string section(int number, const std::string& file, const std::string& keys = "")
    {
        const std::string name = "H" + std::to_string(number);
        return "<" + name +
               "><ELEMENT><VECTOR><COMMON><OT1><LENGTH>1000000</LENGTH></OT1><OT2><LENGTH>1000000"
               "</LENGTH></OT2>" +
               keys + "</COMMON><ELEMENT><FILENAME>" + file + "</FILENAME></ELEMENT></VECTOR></ELEMENT></" +
               name + ">";
    }

    TemporaryFolder folder;

private:
    mutable std::string entries;
};

class LoadedProcessor : public CorePrcs {
public:
    explicit LoadedProcessor(const DataFolder& data, const std::string& keys = "")
        : CorePrcs({.pool = std::make_shared<CorePool>(), .blink = std::make_shared<CoreBlnk>()},
                   {.folder = data.folder / "",
                    .text = "<MASTER><DATAPATH>" + (data.folder / "") +
                            "</DATAPATH><PROGRAMSUBPATH>Programs/</PROGRAMSUBPATH><VECTORSUBPATH>Vectors/"
                            "</VECTORSUBPATH><FORCEOFFSET>0.0</FORCEOFFSET>" +
                            keys + "</MASTER>"})
    {
        sources.library->loads("rom.xml", 0, {});
        boot.pending = false;
    }

    bool load(int slot)
    {
        const Detour detour(*this);
        return ldpsm(slot, false, false, false);
    }
    long delay() const { return bypass.delay; }
    const Convolution& engines() const { return convolution; }
};
