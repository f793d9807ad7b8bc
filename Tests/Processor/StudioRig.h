#pragma once

#include "ProgramRig.h"
#include "RunCommand.h"

#include <gtest/gtest.h>

// Programs, and an effect that plays them, for the random tests (Walk.h) of the engine.

// Five programs, two of which have the same name. The responses are single samples of different levels, which
// the first control scales.
struct Studio : DataFolder {
    Studio()
    {
        add("Init", "Init", 0.3);
        add("Hall", "Hall", 0.4);
        add("Hall from last year", "Hall", 0.5);
        add("Plate", "Plate", 0.6);
        add("Cabinet", "Cabinet", 0.7);
        replaceFile(folder / "VORLAN2.XML",
                    "<MASTER><DATAPATH></DATAPATH><PROGRAMSUBPATH>Programs/</"
                    "PROGRAMSUBPATH><VECTORSUBPATH>Vectors/</VECTORSUBPATH>"
                    "<SETUPROMNAME>rom.xml</SETUPROMNAME><PRESETSUBPATH>./</PRESETSUBPATH>"
                    "<DYNAMICRATECONVERSION>1</DYNAMICRATECONVERSION><FASTBOOT>1</FASTBOOT><OTIMED>3</OTIMED>"
                    "<DSPBUFFER>64</DSPBUFFER><WORKBUFFER>1024</WORKBUFFER><FORCEOFFSET>0.0</FORCEOFFSET>"
                    "<FADEINBYPASS>1000</FADEINBYPASS><FADEOUTBYPASS>1000</FADEOUTBYPASS></MASTER>");
    }
    void add(const std::string& file, const std::string& name, double level) const
    {
        wave(file, {level});
        program(file,
                "<NAME>" + name +
                    "</NAME><MIX1>0.0</MIX1><H1><ELEMENT><VECTOR><COMMON><OT1><LENGTH>1000</LENGTH></OT1>"
                    "</COMMON><ELEMENT><FILENAME>" +
                    file +
                    "</FILENAME></ELEMENT></VECTOR><CONTROL><GAINSOURCE>MIX1</GAINSOURCE></CONTROL>"
                    "</ELEMENT></H1>");
    }
};

// Returns the name by which these tests know a program: that of its file, without extension and in capitals,
// as a library may list it in capitals.
inline std::string programOf(const CoreAnsx& file)
{
    return CoreButl::setfx(file, "").UpperCase().str();
}

class Effect : public CorePrcs {
public:
    Effect(const TemporaryFolder& folder, int rate)
        : CorePrcs({.pool = std::make_shared<CorePool>(), .blink = std::make_shared<CoreBlnk>()},
                   {.folder = folder / ""})
    {
        irate(rate);
        EXPECT_TRUE(boots(true).succeeded);
    }

    void run(const char* command, const Variables& variables = {}) { runCommand(*this, command, variables); }

    struct Place {
        int slot;
        std::string program;
    };
    Place place() { return {loaded.slot, programOf(getbs(Property::slotFile, At(loaded.slot)))}; }
    std::vector<Place> places()    // returns all programs in the library's memory
    {
        std::vector<Place> places;
        for (int slot = 0; slot < sources.library->getdm(); ++slot)
            if (const std::string program = programIn(slot); program != "")
                places.push_back({slot, program});
        return places;
    }
    Place place(unsigned number)
    {
        const std::vector<Place> all = places();
        return all[number % all.size()];
    }
    std::string programIn(int slot) { return programOf(getbs(Property::slotFile, At(slot))); }
    std::vector<std::string> firstBank()
    {
        std::vector<std::string> programs;
        for (const auto& [slot, program] : places())
            if (slot < 100)
                programs.push_back(program);
        return programs;
    }
    int presets() const { return sources.presetCount; }

    // Returns whether the library has changes to a program, which load with the program.
    bool isEdited(int slot) const { return sources.library->isEdited(slot); }
    double positionIn(int slot) const    // returns the position of the first control, 0 to 1
    {
        CoreXml_ document;
        return (document.getfc(sources.library->getvl(slot, false))->getcd("PROGRAM")->getld("MIX1") + 1) / 2;
    }

    // The settings that the random tests change: whether each of two data paths is in the setup, and the
    // numbers of the MIDI controllers for the first two controls.
    using Settings = std::array<int, 4>;
    Settings settings()
    {
        const auto paths = sources.moreDataPaths.all__();
        const auto has = [&](const char* path) { return static_cast<int>(std::ranges::count(paths, path)); };
        return {has(dataPaths[0]), has(dataPaths[1]), midi.getms(0).number, midi.getms(1).number};
    }
    void change(unsigned setting, int value)
    {
        if (setting >= 2)
            midi.setms(static_cast<int>(setting) - 2, 176, value);
        else
            setbs(settings()[setting] ? Property::dropDataPath : Property::addDataPath, dataPaths[setting]);
    }
    std::string presetFile(int preset) const { return programOf(sources.presets->getpf(preset)); }

    // What a user sees and hears of the program that plays. Two levels are equal if they differ by less than
    // 1e-5, as files store six digits.
    struct Impression {
        CoreAnsx look;
        double level = 0;
        bool operator==(const Impression& other) const
        {
            return look == other.look && std::abs(level - other.level) < 1e-5;
        }
    };
    Impression impression()
    {
        const auto shown = [](const char* what, double value) {
            return CoreAnsx(what) + std::round(value * 1e4) / 1e4;
        };
        const CoreAnsx look =
            getbs(Property::programName) + shown(": control ", getbd(Property::position, At(0))) +
            shown(", gain ", getbd(Property::position, At(9))) +
            shown(", LFO ", getbd(Property::lfoFastest, At(0))) + shown(", dry ", getbd(Property::dry)) +
            shown(", feedback ", getbd(Property::feedback));
        const double level = HostStream{*this}.play(HostStream::Samples(4096, 0.1))[0].back();
        if (getbb(Property::bypassed))
            return {look + ", bypassed"};
        return {look + ", level ", level};
    }

private:
    static constexpr const char* dataPaths[] = {"/samples/", "/more/"};
};
