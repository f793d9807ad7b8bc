#include "CoreBitm.h"
#include "PanelRig.h"
#include "SkinRig.h"

TEST(PicturePool, sharesPicturesOfTheSkinOrElseBuiltInOnes)
{
    TemporaryFolder folder, others;
    plain(1)->getPlatformBitmap()->writePng(folder / "Knob.png");
    plain(2)->getPlatformBitmap()->writePng(others / "Knob.png");
    plain(2)->getPlatformBitmap()->writePng(others / "Rare.png");
    replaceFile(folder / "Torn.png", "no picture");
    CoreFsys files(pool, folder.path.string() + "/"), replacements(pool);
    for (const char* name : {"Knob.png", "Rare.png"})
        replacements.addit(name, others / name, false);

    CoreBitm pictures;
    CBitmap* const knob = pictures.stabm(files, "KNOB.PNG", 104);
    EXPECT_EQ(colourAt(*knob->getPlatformBitmap(), 5, 5), 1u);
    EXPECT_EQ(pictures.stabm(files, "knob.png", 98), knob);

    CBitmap* const light = pictures.stabm(files, "Missing.png", 98);
    EXPECT_EQ(light->getWidth(), 18);
    for (const char* name : {"0", "NULL", "", "Rare.png"})
        EXPECT_EQ(pictures.stabm(files, name, 98, &replacements), light) << name;

    EXPECT_EQ(pictures.stabm(files, "Torn.png", 98)->getWidth(), 0);
    EXPECT_EQ(pictures.stabm(files, "", 0)->getWidth(), 0);

    for (const double density : {1.5, 2.0}) {    // "Knob@1.5x.png" is the only picture for dense screens
        plain(3, 15, 15)->getPlatformBitmap()->writePng(folder / "Knob@1.5x.png");
        CoreBitm dense;
        dense.density = density;
        const auto& picture = dense.stabm(files, "Knob.png", 0)->getPlatformBitmap();
        EXPECT_EQ(colourAt(*picture, 5, 5), density == 1.5 ? 3u : 1u);
        EXPECT_EQ(dense.stabm(files, "Knob.png", 0)->getWidth(), 10);
        EXPECT_EQ(dense.stabm(files, "", 98)->getPlatformBitmap()->width(), 18 * density);
    }

    CoreBitm replaced;
    replaced.density = 1.5;    // the replacement has no picture of this density
    EXPECT_EQ(colourAt(*replaced.stabm(files, "Knob.png", 0, &replacements)->getPlatformBitmap(), 5, 5), 2u);
}
