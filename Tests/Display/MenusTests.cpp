#include "DeskRig.h"
#include "TemporaryFolder.h"

using testing::ElementsAre;

namespace {

std::vector<std::string> slots(const CoreMenu& menu)
{
    std::vector<std::string> texts;
    for (int slot = 0; slot < CoreMenu::iCvisibleitems; ++slot) {
        CoreAnsx text;
        bool plain;
        menu.getvl(slot, text, plain);
        texts.push_back(text.str() + (plain ? "" : "*"));
    }
    return texts;
}

// Returns the texts of a menu's entries. "2:Oak" is an entry under the entry with index 2.
std::vector<std::string> entries(CoreCnst::CorePmcd& table)
{
    std::vector<std::string> texts;
    for (const PopupItem& item : table.items)
        texts.push_back((item.parent < 0 ? "" : std::to_string(item.parent) + ":") + item.text);
    return texts;
}

}

TEST(Menus, aLongBarScrollsByItsMarkers)
{
    CoreMenu menu;
    for (int i = 0; i < 8; ++i)
        menu.addit(i, std::string(1, static_cast<char>('A' + i)));
    EXPECT_TRUE(menu.iskey(2));
    EXPECT_FALSE(menu.iskey(9));
    menu.scroll(false);
    EXPECT_THAT(slots(menu), ElementsAre("A", "B", "C*", "D", "E", "  More> "));
    menu.scroll(true);
    EXPECT_THAT(slots(menu), ElementsAre("  <More ", "C*", "D", "E", "F", "  More> "));
    menu.scroll(true);
    menu.scroll(true);
    EXPECT_THAT(slots(menu), ElementsAre("  <More ", "D", "E", "F", "G", "H"));
}

TEST(Menus, anArmedMenuOpensInTheEditor)
{
    ScriptedInstance instance;
    CoreDsgm menus(&instance);
    CoreCnst::CorePmcd table;
    menus.reset(2);
    menus.setpd(&table, 0);
    const auto menu = menus.getmn(0);
    menu->defne(0, 2, 9, 2);
    CoreNode* folder = menu->adden("A");
    menu->adden("a", folder);
    menu->adden(std::string(60, 'b'), folder);
    menu->adden("B");

    const auto state = [&] {
        CoreCnst::POPMENUSTATELOC state;
        std::memcpy(&state, instance.written[PanelProperty::menuState].data(), sizeof state);
        return state;
    };
    menus.arm__(true, 0, 24, "LIST", "a");
    EXPECT_THAT(entries(table), ElementsAre("LIST", "A", "1:a", "1:" + std::string(47, 'b'), "B", "a"));
    EXPECT_EQ(state().entries, 6);
    EXPECT_EQ(state().width, 9);
    EXPECT_EQ(state().itemsPerColumn, 24);

    menus.setrs(0, "B");
    menus.arm__();
    EXPECT_EQ(entries(table).back(), "B");
    menus.arm__(false, 0, 16, "", "");
    menus.arm__();
    EXPECT_EQ(state().active, 0);
}

TEST(Menus, choosingAnAddOnReplacesThePicture)
{
    const TemporaryFolder folder;
    const auto write = [&](const std::string& name, const std::string& text) {
        std::filesystem::create_directories(std::filesystem::path(folder / name).parent_path());
        std::ofstream(folder / name) << text;
    };
    const auto item = [](const std::string& name, const std::string& source) {
        return "<I><FILENAME>" + name + "</FILENAME><ORIGINALFILENAME>" + source + "</ORIGINALFILENAME></I>";
    };
    const std::string longName = "Walnut " + std::string(50, 'x');
    write("Knob1.xml", "<SETUP>" + item("[Wood] Oak", "Oak") + item("Steel", "Steel") + "</SETUP>");
    write("Knob2.xml", "<SETUP>" + item("Brass", "../Outside") + item(longName, "Oak") + "</SETUP>");
    write("Knob3.xml", "<SETUP><unclosed>");
    write("Oak/Skin/knob.png", "oak");
    write("Steel/Skin/knob.png", "steel");

    auto model = std::make_shared<CoreSkmd::CoreSkmo>();
    model->adddb("KNOB.PNG", CoreSkmd::addOnPicture);
    CoreAdmg addon({}, folder / "", "Knob.v2s", model, "Skin");
    CoreDsmn menu;
    CoreCnst::CorePmcd table;
    addon.pushm(menu);
    menu.pushd(&table, "", "");
    EXPECT_THAT(entries(table),
                ElementsAre(" ", "Brass", "Steel", longName.substr(0, 47), "Wood", "4:[Wood] Oak", " "));
    EXPECT_EQ(addon.getit(1), "Steel");
    EXPECT_EQ(addon.getit(4), "");

    const auto picture = [&]() -> std::string {
        const auto pictures = model->getdb();
        return pictures.empty() ? "" : std::string(pictures[0].data->begin(), pictures[0].data->end());
    };
    EXPECT_EQ(addon.setmr("Steel", false), "Steel");
    EXPECT_EQ(picture(), "steel");
    EXPECT_EQ(addon.setmr(longName.substr(0, 47), true), "Oak");    // the menu shortens the name like this
    EXPECT_EQ(picture(), "oak");
    EXPECT_EQ(addon.setmr(longName.substr(0, 47), true), "");    // the picture is in use already
    EXPECT_EQ(addon.setmr("Gold", false), "0");
    addon.setmr("Brass", false);
    EXPECT_EQ(picture(), "");
}
