#include "LibraryRig.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;

TEST(Slots, areCreatedWhenTheyAreFirstRead)
{
    LibraryRig rig;
    const auto library = rig.library();
    EXPECT_EQ(library->getbk(), 1);
    EXPECT_EQ(library->getnm(7), "0");
    EXPECT_EQ(library->getdm(), 8);
    for (const int none : {-1, 65536, 2'000'000'000}) {
        EXPECT_EQ(library->getnm(none), "0");
        EXPECT_EQ(library->getpf(none), "");
        library->setvl(none, LibraryRig::program("A"), false);
        library->mvepr(0, none, true);
        library->clear(none);
    }
    EXPECT_EQ(library->getdm(), 8);
    library->clear();
    EXPECT_EQ(library->getdm(), 100);
    library->getnm(149);
    library->clear();
    EXPECT_EQ(library->getdm(), 200);
    library->clear(2);
    EXPECT_EQ(library->getdm(), 300);
}

TEST(Slots, storeTheNameCategoriesAndFilesOfAProgram)
{
    LibraryRig rig;
    const auto library = rig.library();
    library->setnm(3, "nobody");
    place(*library, {{3, "Hall", " bright ", "Hi"}});
    EXPECT_EQ(library->getnm(3), "Hall");
    EXPECT_EQ(library->getct(3, 0), "BRI");
    EXPECT_EQ(library->getct(3, 1), "HI");
    EXPECT_EQ(library->getct(3, 3), "0");
    library->setct(3, " deep ", 2);
    library->setct(3, "x", -1);
    EXPECT_EQ(library->getct(3, 2), "DEE");

    for (const auto& [given, file] : std::initializer_list<std::pair<const char*, const char*>>{
             {"Hall", "Hall.xml"}, {"Hall.V2P", "Hall.xml"}, {"Amp 1.5_01", "Amp 1.5_01.xml"}}) {
        library->setfp(3, given);
        EXPECT_EQ(library->getpf(3), file);
    }
    library->setap(3, "Hall.v2p");
    bool hasAlternative = true;
    EXPECT_EQ(library->getfp(hasAlternative, 3, false), "Programs/Hall.v2p");
    EXPECT_FALSE(hasAlternative);
    EXPECT_EQ(library->getfv(3, false), "Vectors/dummy.v2v");
    library->setap(3, "../../Hall.xml");
    EXPECT_EQ(library->getfp(hasAlternative, 3, false), "0");

    library->fceap(3, "Hall_$RATEKHZ.xml");
    CoreAnsx bare = "given.xml";
    EXPECT_EQ(library->getap(3, bare, 0), "Programs/given.xml");
    EXPECT_EQ(library->getap(3, bare, 44100), "Programs/Hall_44.xml");
    EXPECT_EQ(bare, "Hall_44.xml");
    EXPECT_EQ(library->zroap(3), "Hall_$RATEKHZ.xml");
    EXPECT_EQ(library->zroap(3), "0");

    library->clrpr(3);
    EXPECT_EQ(library->getnm(3), "0");
    EXPECT_EQ(library->getfp(hasAlternative, 3, true), "0");
}

TEST(Slots, moveAndCopyAsAWhole)
{
    LibraryRig rig;
    const auto library = rig.library();
    rig.write("Plugins/Comp.xml", "any");
    library->injct("<SETUP><PROGRAM><FILENAME>Comp.vlp</FILENAME><SEQUENCE>1</SEQUENCE></PROGRAM></SETUP>", 1,
                   0, false, false);
    library->fceap(1, "other.xml");
    library->mvepr(1, 1, true);
    EXPECT_TRUE(library->isvtp(1));

    library->mvepr(1, 2, false);
    EXPECT_TRUE(library->isvtp(2));
    bool hasAlternative;
    library->getfp(hasAlternative, 2, true);
    EXPECT_FALSE(hasAlternative);
    library->mvepr(1, 3, true);
    library->getfp(hasAlternative, 3, true);
    EXPECT_TRUE(hasAlternative);
    EXPECT_EQ(library->getvt(3), rig / "Plugins/Comp.xml");
    place(*library, {{1, "Hall"}});
    EXPECT_FALSE(library->isvtp(1));
    EXPECT_FALSE(library->iscnt(1));

    const auto copy = std::make_shared<CoreMmry>(library, true);
    EXPECT_EQ(copy->getdm(), library->getdm());
    EXPECT_EQ(copy->getnm(1), "Hall");
    EXPECT_FALSE(copy->getel(1).document);
    library->setnm(1, "Edited");
    library->getel(1, 1, copy, true);
    EXPECT_EQ(library->getnm(1), "Hall");
    EXPECT_THAT(library->getvl(1, false).str(), HasSubstr("<NAME> Hall </NAME>"));
    library->getel(1, 9, copy, false);
    EXPECT_EQ(library->getnm(1), "0");
}

TEST(Slots, areFoundByNameAndWhenFree)
{
    LibraryRig rig;
    const auto library = rig.library();
    place(*library, {{0, "Bright Hall"}, {1, "Room"}, {3, ""}});
    EXPECT_EQ(library->srcnm(" bright hall ", false), 0);
    EXPECT_EQ(library->srcnm("bright hall", true), -1);
    EXPECT_EQ(library->srcnm("Room", true), 1);
    EXPECT_EQ(library->srcnm("", false), 3);
    EXPECT_EQ(library->srcnm("0", false), -1);

    EXPECT_EQ(library->size_(), 2);
    EXPECT_EQ(library->sizet(), 3);
    EXPECT_EQ(library->getcf(1), 2);
    EXPECT_EQ(library->getcf(3), 2);
    EXPECT_EQ(library->getcf(-1), -1);
    place(*library, {{2, "Plate"}});
    EXPECT_EQ(library->getcf(1), -1);
    EXPECT_EQ(library->getcf(4), 4);
}

TEST(Browsing, stepsThroughCategories)
{
    LibraryRig rig;
    const auto library = rig.library();
    EXPECT_EQ(library->getck(0, 1), 0);
    place(*library, {{1, "a", "A", "X"}, {2, "b", "B", "Y"}, {4, "c", "A", "Z"}, {5, "d"}});

    const auto listed = [&](int count) {
        std::vector<CoreAnsx> names;
        for (int i = 0; i < count; ++i)
            names.push_back(library->getbc(i));
        return names;
    };
    EXPECT_THAT(listed(library->getbc()), ElementsAre("A", "B"));
    EXPECT_EQ(library->getbc(2), "");
    library->setbs(0, "A");
    library->setbs(7, "B");
    EXPECT_EQ(library->getbk(2, 1), 4);
    EXPECT_EQ(library->getbk(5, 1), 0);     // no program matches from there on
    EXPECT_EQ(library->getbk(0, -1), 1);    // after slot 0, the search goes forwards
    EXPECT_EQ(library->setbb(1), 1);
    EXPECT_THAT(listed(library->getbs()), ElementsAre("X", "Z"));

    library->pushb();
    EXPECT_EQ(library->setbb(0), 0);
    library->setbs(0, "B");
    library->popb_();
    EXPECT_THAT(listed(library->getbs()), ElementsAre("X", "Z"));
    EXPECT_EQ(library->setbb(5), 2);
    EXPECT_EQ(library->setbb(-9), 0);

    EXPECT_EQ(library->getck(3, 1), 4);
    EXPECT_EQ(library->getck(3, -1), 2);
    EXPECT_EQ(library->getck(-1, 1), 5);
    EXPECT_EQ(library->getck(6, 1), 1);
    EXPECT_EQ(library->getck(3, 0), 0);
}

TEST(PresetMenu, isATreeOfCategoriesInTheDictionarysOrder)
{
    LibraryRig rig;
    rig.write("words.xml", "<DICTIONARY><category><sat> Saturation </sat><SAT>second</SAT></category>"
                           "<CATEGORY><CMP>Compressor</CMP><NIL>0</NIL></CATEGORY></DICTIONARY>");
    const auto dictionary = std::make_shared<CoreDcry>(rig / "words.xml");
    EXPECT_EQ(dictionary->getvl("CATEGORY", "SAT"), "Saturation");
    EXPECT_EQ(dictionary->getvl("CATEGORY", "sat"), "sat");
    EXPECT_EQ(dictionary->getvl("CATEGORY", "NIL"), "NIL");
    EXPECT_EQ(dictionary->getvl("0", "SAT"), "SAT");
    EXPECT_EQ(CoreDcry("").getvl("CATEGORY", "SAT"), "SAT");

    const auto library = rig.library();
    library->setdc(dictionary);
    place(*library, {{3, "Tape", "SAT"}, {5, "Bus", "CMP", "OPT"}, {9, "Bus", "CMP", "", "VIN"}});
    library->updtt(false, PresetMenu::numbered);
    library->ordrt();

    const auto at = [&](std::initializer_list<int> path) {
        int depth = 0;
        for (const int index : path)
            library->settr(depth++, index);
        library->settr(depth, -1);
        const CoreAnsx text = library->gettt();
        return text + (library->islte() ? "." : " ") + library->gettn();
    };
    EXPECT_EQ(at({}), "ROOT 2");
    EXPECT_EQ(at({0}), "Compressor 2");
    EXPECT_EQ(at({0, 0}), "OPT 1");
    EXPECT_EQ(at({0, 0, 0}), "5 - Bus.0");
    EXPECT_EQ(at({0, 1, 0}), "9 - Bus.0");
    EXPECT_EQ(at({5}), ".0");
    library->updtt(true, PresetMenu::namesOnly);
    EXPECT_EQ(at({0, 0}), "Tape.0");

    EXPECT_EQ(
        library->mdump(),
        "<SETUP><NODE><CATEGORY> Compressor (CMP) </CATEGORY><NODE><NAME> 9 - Bus </NAME></NODE><NODE>"
        "<CATEGORY> OPT (OPT) </CATEGORY><NODE><NAME> 5 - Bus </NAME></NODE></NODE></NODE><NODE><CATEGORY> "
        "Saturation (SAT) </CATEGORY><NODE><NAME> 3 - Tape </NAME></NODE></NODE></SETUP>");
    library->setap(3, "TAPE.XML");
    EXPECT_EQ(library->debug("> ", 3), "> 3- Tape-V(dummy.xml)-P(TAPE.XML)-A(0)-S(0)-PACKED0-CACHED0\n");
}
