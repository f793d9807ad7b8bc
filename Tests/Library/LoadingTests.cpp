#include "CoreLog_.h"
#include "LibraryRig.h"

#include <gmock/gmock.h>

using testing::HasSubstr;
using testing::Not;

namespace {

CoreAnsx entry(const CoreAnsx& file, int sequence, const CoreAnsx& more = "")
{
    return CoreAnsx("<PROGRAM><FILENAME>") + file + "</FILENAME><SEQUENCE>" + sequence + "</SEQUENCE>" +
           more + "</PROGRAM>";
}

CoreAnsx listOf(const CoreAnsx& entries)
{
    return CoreAnsx("<SETUP>") + entries + "</SETUP>";
}

// Returns the names in `count` slots from `slot` on, each with its categories.
std::string row(CoreMmry& library, int slot, int count = 1)
{
    std::string all;
    for (; count > 0; --count, ++slot)
        all += (library.getnm(slot) + ":" + library.getct(slot, 0) + "/" + library.getct(slot, 1) + "/" +
                library.getct(slot, 2) + (count > 1 ? " " : ""))
                   .str();
    return all;
}

}

TEST(Loading, findsEveryKindOfProgram)
{
    LibraryRig rig;
    rig.setup.moreDataPaths.grow_(1, rig / "More/");
    std::filesystem::create_directory(rig / "More/Programs");
    const CoreAnsx categories = "<CATEGORY>Compressor</CATEGORY><SUBCATEGORY1>Vintage</SUBCATEGORY1>"
                                "<SUBCATEGORY2>Bus</SUBCATEGORY2><VECTORFILENAME>own.v2v</VECTORFILENAME>";
    rig.write("Programs/Plain.xml", rig.program("plain", categories));
    rig.write("Programs/Amp 1.5.xml", rig.program("amp"));
    rig.write("Programs/Typed.xml", rig.program("Gr\xc3\xbc\xc3\x9f"
                                                "e"));
    rig.write("Programs/[Mastering] Bank.xml", "<SETUP> </SETUP>");
    rig.write("Programs/Broken.xml", "<PROGRAM>");
    rig.write("Programs/Other.xml", "<OTHER>1</OTHER>");
    rig.write("Plugins/Comp.xml", "any");
    rig.pack("More/Programs/Drum Bus.v2p", "Programs/Drum Bus.xml", rig.program("packed", categories));
    rig.pack("room.v2p", "Programs/room.xml", rig.program("archived", categories));
    rig.pack("Archives/Kits.v2s", "Deep/Room.v2p", CoreButl::getas(rig / "room.v2p"));

    struct Case {
        const char* file;
        const char* vectorSubPath;
        const char* expected;
        const char* programFile;
        const char* vectorFile;
    };
    for (const Case& c : std::initializer_list<Case>{
             {"Plain", "0", "plain:COM/VIN/BUS", "Plain.xml", "Plain.v2v"},
             {"AMP 1.5", "0", "amp://", "AMP 1.5.xml", "AMP 1.5.v2v"},
             {"Typed", "0",
              "Gr\xfc\xdf"
              "e://",
              "Typed.xml", "Typed.v2v"},
             {"DRUM BUS", "0", "packed:COM/VIN/BUS", "DRUM BUS.v2p", "own.v2v"},
             {"ROOM.V2P", "KITS.V2S/DEEP/", "archived:VTU/COM/VIN", "ROOM.V2P", "own.v2v"},
             {"COMP.vlp", "0", "COMP:VTP//", "COMP.vlp", "COMP.v2v"},
             {"[Mastering] Bank", "0", "[Mastering] Bank:Mastering//", "[Mastering] Bank.xml",
              "[Mastering] Bank.v2v"},
             {"ROOM.V2P", "0", "0:0/0/0", "", "0"},
             {"ROOM.V2P", "../KITS.V2S/", "0:0/0/0", "", "0"},
             {"../Programs/Plain.xml", "0", "0:0/0/0", "", "0"},
             {"Broken", "0", "0:0/0/0", "", "0"},
             {"Other", "0", "0:0/0/0", "", "0"},
             {"missing.vlp", "0", "0:0/0/0", "", "0"}}) {
        const auto library = rig.library();
        library->injct(
            listOf(entry(c.file, 1, CoreAnsx("<VECTORSUBPATH>") + c.vectorSubPath + "</VECTORSUBPATH>")), 1,
            0, false, false);
        EXPECT_EQ(row(*library, 1), c.expected) << c.file;
        EXPECT_EQ(library->getpf(1), c.programFile);
        EXPECT_EQ(library->getfv(1, true), c.vectorFile);
        library->fix_l(1, true);
        EXPECT_EQ(row(*library, 1), c.expected) << "again: " << c.file;
    }
}

TEST(Loading, readsProgramsFromGivenFileSystems)
{
    LibraryRig rig;
    const CoreAnsx packed = [&] {
        rig.pack("one.v2p", "Programs/one.xml", rig.program("one"));
        return CoreButl::getas(rig / "one.v2p");
    }();
    const auto holding = [&](const CoreAnsx& item) {
        auto files = std::make_shared<CoreFsys>(rig.pool);
        bool isNew;
        files->setit(files->crtit(isNew, item), packed.c_str(), packed.Length());
        return files;
    };
    rig.setup.cached = true;
    CoreMmry over(rig.pool, rig.setup, holding("Programs/one.v2p"));
    over.injct(listOf(entry("one", 0)), 0, 0, false, false);
    EXPECT_EQ(over.getnm(0), "one");
    over.scanp(true);
    EXPECT_FALSE(std::filesystem::exists(rig / "Cache"));
    EXPECT_FALSE(over.isc2l());

    rig.pack("Programs/one.v2p", "Programs/one.xml", rig.program("on disk"));
    CoreMmry preferring(rig.pool, rig.setup, {}, holding("ONE.V2P"));
    preferring.injct(listOf(entry("one", 0)), 0, 0, false, false);
    EXPECT_EQ(preferring.getnm(0), "one");
}

TEST(Loading, placesAListsProgramsByTheirNumbers)
{
    LibraryRig rig;
    for (const char* name : {"a", "b", "c", "d", "IR 96"})
        rig.write(std::string("Programs/") + name + ".xml", rig.program(name));
    const CoreAnsx programs = CoreAnsx("<OTHER>1</OTHER>") + entry("a", 5, "<LOAD>1</LOAD>") +
                              entry("missing $RATEKHZ", 2) + entry("b", 1) + entry("IR $RATEKHZ", 3);
    rig.write("Setups/main.xml", listOf(programs));
    const auto library = rig.library();
    EXPECT_EQ(library->getpr(), -1);
    place(*library, {{0, "former"}, {1, "former"}, {99, "former"}});
    rig.write("Setups/bad.xml", "<SETUP>");
    EXPECT_FALSE(library->loads("bad.xml", 0, {.clearBank = true}));
    EXPECT_FALSE(library->loads("../main.xml", 0, {.clearBank = true}));
    EXPECT_EQ(library->sizet(), 3);

    EXPECT_TRUE(library->loads("MAIN.XML", 0, {.clearBank = true, .rateKHz = 96}));
    EXPECT_EQ(row(*library, 0, 4), "b:// IR 96:// a:// 0:0/0/0");
    EXPECT_EQ(library->getpr(), 2);
    EXPECT_EQ(library->zroap(1), "IR $RATEKHZ");
    EXPECT_EQ(library->zroap(2), "0");    // program "a" has one file for all rates
    EXPECT_TRUE(library->loads("main.xml", 0, {.rateKHz = 96, .forcedRate = true}));
    EXPECT_EQ(row(*library, 3, 2), "b:// IR 96://");
    EXPECT_EQ(library->zroap(4), "0");
    EXPECT_TRUE(library->loads("main.xml", 700, {}));
    EXPECT_EQ(library->sizet(), 6);

    EXPECT_TRUE(library->injct(listOf(programs), 1, 96, false, false));
    EXPECT_FALSE(library->injct(listOf(programs), 1, 96, false, false));
    EXPECT_EQ(row(*library, 1, 5), "b:// 0:0/0/0 IR 96:// IR 96:// a://");
    EXPECT_FALSE(library->injct("<SETUP>", 5, 96, false, false));
    library->injct(listOf(entry("c", 2'000'000'000)), 5, 0, false, false);
    EXPECT_EQ(library->getdm(), 100);

    // Saved sessions rely on this order of programs with equal numbers.
    const auto equals = rig.library();
    rig.write("Setups/equals.xml", listOf(entry("a", 2) + entry("b", 2) + entry("c", 1) + entry("d", 1)));
    equals->loads("equals.xml", 0, {});
    EXPECT_EQ(row(*equals, 0, 4), "c:// d:// a:// b://");
}

TEST(Loading, aSavedBankIsLoadedWithItsArchivesAndPatches)
{
    LibraryRig rig;
    rig.write("Programs/a.xml", rig.program("a"));
    rig.pack("room.v2p", "room.xml", rig.program("room"));
    rig.pack("Archives/Kits.v2s", "Room.v2p", CoreButl::getas(rig / "room.v2p"));
    const auto library = rig.library();
    library->injct(listOf(entry("a", 200, "<PATCH><PROGRAM><GAIN>2</GAIN></PROGRAM></PATCH>") +
                          entry("ROOM.V2P", 203, "<VECTORSUBPATH>KITS.V2S/</VECTORSUBPATH>") +
                          entry("a", 205)),
                   200, 0, false, false);
    EXPECT_TRUE(library->saves("bank.xml", 2));
    EXPECT_FALSE(library->saves("missing/bank.xml", 2));
    EXPECT_FALSE(library->saves("../bank.xml", 2));

    EXPECT_TRUE(library->loads("bank.xml", 2, {.clearBank = true}));
    EXPECT_EQ(row(*library, 200, 4), "a:// room:VTU// a:// 0:0/0/0");
    EXPECT_EQ(library->getpc(200), "<PATCH><PROGRAM><GAIN> 2 </GAIN></PROGRAM></PATCH>");
    EXPECT_TRUE(library->saves("empty.xml", 3));
    EXPECT_TRUE(library->loads("empty.xml", 2, {.clearBank = true}));
    EXPECT_EQ(library->sizet(), 0);
}

TEST(Loading, aDocumentIsReadOnceAndEditsStay)
{
    LibraryRig rig;
    rig.setup.cached = true;
    rig.write("Programs/a.xml", rig.program("a"));
    rig.write("Programs/b.xml", rig.program("b"));
    rig.write("Setups/main.xml", listOf(entry("a", 0) + entry("b", 1) + entry("missing", 2)));
    const auto library = rig.loaded("main.xml", {.lazy = true});
    EXPECT_THAT(library->debug("", 1).str(), HasSubstr("CACHED1"));
    EXPECT_EQ(library->getvl(2, false), "0");
    EXPECT_EQ(library->getnm(2), "missing");
    EXPECT_EQ(library->getvl(1, false), "<PROGRAM><NAME> b </NAME></PROGRAM>");
    std::filesystem::remove(rig / "Programs/b.xml");
    EXPECT_EQ(library->getvl(1, false), "<PROGRAM><NAME> b </NAME></PROGRAM>");

    // The host edits the first program before its file has been read again.
    library->loads("main.xml", 0, {.clearBank = true});
    library->setvl(0, rig.program("edited"), true);
    EXPECT_THAT(library->dumpo(0, false, {}).str(), HasSubstr("edited"));
    EXPECT_THROW(library->setvl(0, "<PROGRAM>", true), CoreAnsx);
    EXPECT_THAT(library->getvl(0, true).str(), HasSubstr("edited"));
}

// A name is in UTF-8 on disk, and in Latin-1 in sessions and archives. Both must lead to the same program.
TEST(Scan, aNameInUtf8OrLatin1LeadsToTheSameProgram)
{
    LibraryRig rig;
    const std::string onDisk = "Gr\xc3\xb6\xc3\x9f"
                               "e",
                      inside = "Gr\xf6\xdf"
                               "e";
    rig.write("Programs/" + onDisk + ".xml", rig.program("plain"));
    rig.pack("Programs/" + onDisk + " 2.v2p", inside + " 2.xml", rig.program("packed"));
    const auto library = rig.library();
    library->scanp(true);
    EXPECT_TRUE(library->loads("0", 2, {}));
    EXPECT_EQ(row(*library, 200, 2), "plain:// packed://");
    const int programs = library->sizet();
    for (const std::string& name : {inside, onDisk}) {
        library->dumps(
            CoreAnsx("<SETUP><PROGRAM><NAME>plain</NAME><SEQUENCE>6</SEQUENCE><ORIGINALFILENAME>") + name +
                ".xml</ORIGINALFILENAME></PROGRAM></SETUP>",
            -1);
        EXPECT_EQ(library->sizet(), programs);
        EXPECT_FALSE(library->isEdited()) << "it says no more than the file";
    }
}

TEST(Scan, listsProgramsThatAreInNoSlot)
{
    LibraryRig rig;
    rig.setup.veltaPluginPath = rig / "More/";
    rig.write("Programs/Hall.xml", rig.program("hall"));
    rig.write("Programs/Amp 1.5.xml", rig.program("amp"));
    rig.write("Programs/Amp 1.6.xml", rig.program("amp 6"));
    rig.write("Programs/A<B & C.xml", rig.program("odd"));
    rig.write("Programs/D:Hall.xml", rig.program("colon"));
    rig.write("Programs/null.xml", rig.program("null"));
    rig.write("Programs/Drum Bus.xml", rig.program("plain"));
    rig.pack("Programs/DRUM BUS.v2p", "Programs/drum bus.xml", rig.program("packed"));
    rig.pack("room.v2p", "room.xml", rig.program("room", "<CATEGORY>Compressor</CATEGORY>"));
    rig.pack("Archives/Kits.v2s", "Room.v2p", CoreButl::getas(rig / "room.v2p"));
    rig.pack("Archives/Kits 2.v2s", "Room.v2p", CoreButl::getas(rig / "room.v2p"));
    rig.write("More/Comp.xml", "any");
    const auto library = rig.library();
    library->injct(listOf(entry("Hall.xml", 0) + entry("Amp 1.5", 1)), 0, 0, false, false);

    library->scanp(false);
    EXPECT_FALSE(library->loads("0", 2, {}));
    library->scanp(true);
    EXPECT_TRUE(library->loads("0", 2, {}));
    const std::string found = "odd:// amp 6:// COMP:VTP// colon:// packed:// room:VTU/COM/ 0:0/0/0";
    EXPECT_EQ(row(*library, 200, 7), found);
    library->scanp(true);
    EXPECT_TRUE(library->loads("0", 3, {}));
    EXPECT_EQ(library->sizet(), 8);

    const auto frozen = rig.library();
    rig.write("Setups/main.xml", listOf(entry("Hall.xml", 0)));
    library->clear(2);
    library->scanp(true);
    EXPECT_TRUE(frozen->loads(CoreMmry::sCscanboot, 2, {}));
    EXPECT_EQ(row(*frozen, 200, 7), found);
}
