#include "EditorRig.h"

#include "Glyphs.h"

#include <filesystem>

namespace {

// An editor that shows a page of the character display. Its pictures are kept in the folder "pictures" of the
// build, so that people can look at them in real size.
struct Looks : Editor {
    enum Kind { plain, highlighted, large };

    void open(CoreSptr<CoreSkin> from)
    {
        make(from, {});
        ASSERT_TRUE(editor->open(nullptr));
        now.parameters.fill(0.5f);
        now.levels.fill(-100);
        now.freshLevels = 1;

        const std::string bar(58, ' ');
        write(highlighted, 0, 0, bar);
        write(highlighted, 2, 0, "ProgMode      SMP: 48000     KRN: 1           PRF:  2 %");
        write(large, 0, 1, "Leveler");
        write(plain, 0, 5, "DSC: A compressor that presses harder");
        write(plain, 0, 6, "FRT: 48000 Hz -> 48000 Hz");
        write(plain, 0, 8, "GAIN IN:    0.0000 dB        GAIN OUT:   1.8686 dB");
        write(highlighted, 0, 13, bar);
        write(highlighted, 2, 13, "ProgMode  KernelMode  MIDI Mode  MemoryMod   More>");
        for (const int column : {0, 7, 13, 19, 26, 32, 38, 44}) {
            write(plain, column, 14, "LEVEL");
            write(plain, column, 15, "72.00");
            write(plain, column, 16, "%");
        }
        instance.put(PanelProperty::displayData, display.shown.values.data(), display.shown.values.size());
    }

    void write(Kind kind, int column, int row, std::string_view text)
    {
        const std::string_view glyphs = kind == highlighted ? Glyphs::highlightedSheet : Glyphs::sheet;
        for (const char letter : text)
            display.shown.values[display.shown.cell(kind, column++, row)] =
                double(glyphs.find(letter)) / double(glyphs.size() - 1);
    }

    void keep(const char* name)
    {
        std::filesystem::create_directories("pictures");
        EXPECT_TRUE(frame().picture().writePng(std::string("pictures/") + name + ".png"));
    }

    // Publishes snapshots, so that lights fade in, until a pixel's brightness (0 to 765) reaches `least`.
    bool shines(int x, int y, int least)
    {
        return soon([&] {
            instance.publish(now);
            const Picture& picture = frame().picture();
            const uint32_t pixel = picture.pixel(int(x * picture.density), int(y * picture.density));
            return int((pixel >> 16 & 255) + (pixel >> 8 & 255) + (pixel & 255)) >= least;
        });
    }

    PanelSnapshot now;
};

}

TEST_F(Looks, theShippedSkinShowsMetersKnobsLightsAndMenuThreads)
{
    open(std::make_shared<CoreSkin>(pool, RESOURCES "Skins/Graphite"));
    keep("opened");

    for (const int control : {0, 2, 5, 7})
        now.parameters[control] = float(control + 1) / 9;
    now.levels = {-14, -11, -5, -1};
    EXPECT_TRUE(shines(29, 220, 300)) << "a meter";
    EXPECT_TRUE(shines(520, 67, 300)) << "the ring of a turned knob";
    keep("playing");

    now.bypassed = now.overload = 1;
    EXPECT_TRUE(shines(394, 26, 400)) << "bypass";
    EXPECT_TRUE(shines(815, 52, 400)) << "overload";
    keep("bypassed");

    std::vector<PopupItem> entries(9);
    const char* texts[] = {"Programs", "Echo", "Leveler", "Plate", "-", "Room", "Through", "Tube", "Leveler"};
    for (size_t i = 0; i < entries.size(); ++i)
        std::strcpy(entries[i].text, texts[i]);
    instance.put(PanelProperty::menuItems, entries.data(), entries.size());
    instance.announce(PanelProperty::menuState,
                      CoreCnst::POPMENUSTATELOC{.active = 1, .entries = 9, .y = 1, .width = 10, .height = 2});
    bool seen = false;
    frame().menuInput = [&](CInput&) {
        if (!std::exchange(seen, true))
            keep("menu");
        return false;
    };
    EXPECT_TRUE(soon([&] {
        click(150, 95);
        return seen;
    }));
}

TEST_F(Looks, theBuiltInLayoutShowsTheDisplayThreads)
{
    const SkinOf none("");
    open(CoreSptr<CoreSkin>(CoreSptr<void>(), const_cast<CoreSkin*>(&none.skin)));
    EXPECT_TRUE(shines(200, 54, 150));
    keep("built-in");
    editor.reset();
}
