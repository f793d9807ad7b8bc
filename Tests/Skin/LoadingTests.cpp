#include "SkinRig.h"

#include <gmock/gmock.h>

namespace {

std::string displayAt(const std::string& x)
{
    return "<SKIN><GLOBAL><DISPLAYX>" + x + "</DISPLAYX></GLOBAL></SKIN>";
}

CoreAnsx read(const CoreSkin& skin, const CoreAnsx& name)
{
    bool found;
    return skin.getfs()->getas(name, found);
}

void pack(const std::string& archive, const std::map<std::string, std::string>& files)
{
    CoreFsys made(pool);
    for (const auto& [name, content] : files) {
        bool isNew;
        made.setit(made.crtit(isNew, name), content.data(), static_cast<long>(content.size()));
    }
    ASSERT_TRUE(made.savea(archive, ArchiveChecksum::none, CoreXmlm::plain));
}

}

TEST(SkinLoading, patchesAndLaterFoldersOverrideTheSkinsFile)
{
    const struct {
        std::string file, patch, second, third;
        int expected;
    } cases[] = {
        {"5", "7", "9", "11", 11}, {"5", "7", "9", "", 9}, {"5", "7", "", "", 7}, {"0", "0", "0", "0", -1}};
    for (const auto& c : cases) {
        TemporaryFolder folder;
        CoreArry<CoreAnsx> further(2);
        int place = 0;
        for (const auto& [name, x] : {std::pair{"main", c.file}, {"second", c.second}, {"third", c.third}}) {
            std::filesystem::create_directory(folder / name);
            if (place > 0)
                further[place - 1] = folder / name;
            ++place;
            // In further folders, the skin file's name may also be in lower case.
            ASSERT_TRUE(replaceFile(folder / name + (place == 2 ? "/rom.xml" : "/ROM.XML"), displayAt(x)));
        }
        const auto patches = std::make_shared<CorePtcx>("<SKIN>" + displayAt(c.patch) + "</SKIN>");

        const CoreSkin skin(pool, folder / "main", {}, patches, {}, &further);

        EXPECT_EQ(skin.getsk()->layout[SkinLayout::displayX], c.expected);
        EXPECT_EQ(skin.getsk()->display, c.expected != -1);
        const std::string merged = "<DISPLAYX> " + std::to_string(std::max(0, c.expected)) + " <";
        EXPECT_THAT(skin.getdc().str(), testing::HasSubstr(merged));
    }
}

// The skin's archive can itself be inside a data archive. It is then read from `instanceFiles`, by its path
// in the data folder.
TEST(SkinLoading, anArchiveWithinTheDataIsReadAndItsPicturesAreReplaced)
{
    TemporaryFolder folder;
    pack(folder / "skin.v2s", {{"ROM.XML", displayAt("5")}, {"a.png", "old"}, {"b.png", "kept"}});
    const std::string packed = *readFile(folder / "skin.v2s");
    std::filesystem::remove(folder / "skin.v2s");
    pack(folder / "data.v2s", {{"Skins/skin.v2s", packed}});
    const auto instanceFiles = std::make_shared<CoreFsys>(pool, folder.path.string() + "/");
    ASSERT_TRUE(instanceFiles->loada(folder / "data.v2s"));

    std::filesystem::create_directories(folder / "more/sub");
    ASSERT_TRUE(replaceFile(folder / "more/A.PNG", "new"));
    ASSERT_TRUE(replaceFile(folder / "more/sub/b.png", "of another folder"));
    pack(folder / "more.v2s", {{"ROM.XML", displayAt("9")}, {"c.png", "added"}});
    CoreArry<CoreAnsx> further(2);
    further[0] = folder / "more";
    further[1] = folder / "more.v2s";

    const CoreSkin skin(pool, folder / "Skins/skin.v2s", instanceFiles, {}, folder / "missing.v2s", &further);
    EXPECT_EQ(skin.getsk()->layout[SkinLayout::displayX], 9);
    EXPECT_EQ(read(skin, "a.png"), "new");
    EXPECT_EQ(read(skin, "b.png"), "kept");
    EXPECT_EQ(read(skin, "c.png"), "added");

    const CoreSkin other(pool, folder / "Skins/skin.v2s", instanceFiles, {}, folder / "more.v2s");
    EXPECT_EQ(other.getsk()->layout[SkinLayout::displayX], 9);
    EXPECT_EQ(read(other, "b.png"), "0");
}

TEST(SkinLoading, withoutSkinThereIsAnEmptyPanel)
{
    TemporaryFolder folder;
    const CoreSkin missing(pool, folder / "missing");
    ASSERT_TRUE(replaceFile(folder / "ROM.XML", "<OTHER><A>1</A></OTHER>"));
    const CoreSkin other(pool, folder.path.string());

    EXPECT_EQ(missing.getdc(), "0");
    EXPECT_THAT(other.getdc().str(), testing::HasSubstr("<A> 1 </A>"));
    for (const CoreSkin* skin : {&missing, &other}) {
        const CoreSkel& panel = *skin->getsk();
        EXPECT_FALSE(panel.global);
        EXPECT_TRUE(panel.display);
        EXPECT_THAT(panel.layout, testing::Each(-1));
        ASSERT_EQ(panel.fontNames.size(), 1u);
        EXPECT_EQ(panel.fontNames[0], "Vorlan Classic");
        EXPECT_EQ(skin->getfn(0, 0), "0");
        EXPECT_EQ(panel.interfaces->hostParameterOf(7), 7);
    }
}

TEST(SkinLoading, missingSlidersAndMetersAreBuiltIn)
{
    const SkinOf read("<EDIT>2</EDIT>");
    const CoreSkmd::CoreSkmo& model = read.model();
    EXPECT_TRUE(read.panel().edit);
    EXPECT_FALSE(model.slidersPresent);
    EXPECT_FALSE(model.metersPresent);

    const auto areaOf = [&](int slider) {
        const SkinArea& area = model.sliders[slider].area;
        return std::vector{area.left, area.top, area.right, area.bottom, model.sliders[slider].height};
    };
    EXPECT_THAT(areaOf(7), testing::ElementsAre(866, 80, 883, 276, 160));
    EXPECT_THAT(areaOf(9), testing::ElementsAre(113, 142, 167, 276, 98));
    EXPECT_THAT(areaOf(127), testing::Each(0));
    EXPECT_TRUE(model.sliders[127].present);

    const int columns[] = {47, 70, 106, 129};
    for (int i = 0; i < 4; ++i) {
        ASSERT_EQ(model.meters[i].leds.size(), 12u);
        EXPECT_EQ(model.meters[i].leds[11].place.x, columns[i]);
        EXPECT_EQ(model.meters[i].leds[11].place.y, 123);
    }
}

TEST(SkinLoading, aMalformedFileIsReported)
{
    TemporaryFolder folder;
    ASSERT_TRUE(replaceFile(folder / "ROM.XML", "<SKIN><GLOBAL></SKIN>"));
    EXPECT_THROW(CoreSkin(pool, folder.path.string()), CoreAnsx);
}
