/*
 * Checks that a library gives the same programs from its cache as from their files, and that the
 * cache follows those files when they change. Typically a test writes programs and a setup into a
 * rig, loads a library to fill the cache, then loads a new library and compares names, texts or
 * the cache files themselves. What passes from one library to the next is on disk, so the order of
 * writing, changing times and loading decides what a test proves.
 */
#include "Files.h"
#include "LibraryRig.h"

#include <gmock/gmock.h>

using testing::HasSubstr;
using testing::Not;

namespace {

// Returns texts of a slot, which must be the same before and after its program has been read.
std::string told(CoreMmry& library, int slot)
{
    std::string before, after;
    // The first pass reads the texts before getvl fetches the program and the second after, so a
    // text the cache holds wrongly makes the two differ.
    for (std::string* text : {&before, &after}) {
        *text = (library.getnm(slot) + "|" + library.getct(slot, 0) + "|" + library.getct(slot, 1) + "|" +
                 library.getct(slot, 2) + "|" + library.getpc(slot) + "|" + library.getvs(slot))
                    .str();
        *text += "|" + library.getvl(slot, false).str();
    }
    EXPECT_EQ(before, after);
    return after;
}

void changeAt(const std::string& path, int secondsFromNow)
{
    const auto now = std::filesystem::file_time_type::clock::now();
    std::filesystem::last_write_time(path, now + std::chrono::seconds(secondsFromNow));
}

// A rig with the cache switched on; rows picks the CSV form over XML, and secondLevel adds one
// file that gathers the entries.
struct CachedRig : LibraryRig {
    CachedRig(bool rows = false, bool secondLevel = false)
    {
        setup.cached = true;
        setup.cacheRows = rows;
        setup.secondLevel = secondLevel;
    }
    void add(const std::string& file, const CoreAnsx& content) const
    {
        write("Programs/" + file, content);
        // An age of ten seconds makes a later rewrite or a change to the present time show as a
        // different time.
        changeAt(*this / ("Programs/" + file), -10);
    }
    std::string cacheFile(const std::string& name) const
    {
        return readFile(*this / ("Cache/" + name)).value_or("");
    }
};

}

TEST(Cache, aLibraryListsTheSameProgramsWithAndWithoutTheCache)
{
    for (const bool rows : {false, true})
        for (const bool secondLevel : {false, true}) {
            CachedRig rig(rows, secondLevel);
            rig.add("Hall.xml",
                    rig.program("Hall", "<CATEGORY>Reverb</CATEGORY><DESCRIPTION>a\tb</DESCRIPTION>"));
            rig.add("Amp 1.5.xml",
                    rig.program("Amp", "<CATEGORY>Amps</CATEGORY><SUBCATEGORY1>Old</SUBCATEGORY1>"));
            rig.pack("room.v2p", "room.xml", rig.program("Room", "<CATEGORY>Comp</CATEGORY>"));
            // The item is itself an archive, so the program lies two archives deep.
            rig.pack("Archives/Kits.v2s", "Room.v2p", CoreButl::getas(rig / "room.v2p"));
            changeAt(rig / "Archives/Kits.v2s", -10);
            // The names differ from the files in case or in the missing extension; the dot in AMP
            // 1.5 must not be taken for the start of one.
            rig.write(
                "Setups/main.xml",
                "<SETUP><PROGRAM><FILENAME>Hall</FILENAME><PATCH><A>1</A></PATCH></PROGRAM>"
                "<PROGRAM><FILENAME>AMP 1.5</FILENAME></PROGRAM>"
                "<PROGRAM><FILENAME>ROOM.V2P</FILENAME><VECTORSUBPATH>KITS.V2S/</VECTORSUBPATH></PROGRAM>"
                "</SETUP>");

            // Order matters: the first load fills the cache that the next two read.
            const auto cold = rig.loaded("main.xml");
            const auto cached = rig.loaded("main.xml");
            const auto lazy = rig.loaded("main.xml", {.lazy = true});
            EXPECT_THAT(cold->debug("", -1).str(), Not(HasSubstr("CACHED1")));
            EXPECT_THAT(cached->debug("", -1).str(), Not(HasSubstr("CACHED0")));
            EXPECT_EQ(cold->getct(2, 1), "COM");
            for (int slot = 0; slot < 3; ++slot) {
                EXPECT_EQ(told(*cached, slot), told(*cold, slot));
                EXPECT_EQ(told(*lazy, slot), told(*cold, slot));
            }
        }
}

TEST(Cache, storesProgramDataAsRowsOrAsXml)
{
    const CoreAnsx about = "<CATEGORY>REV</CATEGORY><DESCRIPTION>long</DESCRIPTION>";
    CachedRig rows(true, true);
    rows.add("Hall.xml", rows.program("Hall", about));
    rows.write("Setups/main.xml", "<SETUP><PROGRAM><FILENAME>Hall.xml</FILENAME></PROGRAM></SETUP>");
    rows.loaded("main.xml");
    // Columns are separated by tabs, and empty ones stay, so each value keeps its place.
    const std::string row =
        "Hall.xml\t\tHall\tREV\t\t\t\tlong\t0\t0\t" + rows.setup.dataPath.str() + "Programs/Hall.xml\t";
    EXPECT_EQ(rows.cacheFile("Hall.csv"), row + "\n");
    // The same row follows a key in capitals without the extension, set off by \b and closed by
    // \r.
    EXPECT_EQ(rows.cacheFile("~2ndlevel.csv"), "HALL\b" + row + "\b\r");

    CachedRig xml(false, true);
    // The less-than sign has to be escaped inside the XML but not in the name of the cache file.
    xml.add("A<B.xml", xml.program("A", about + "<VENDOR>us</VENDOR>"));
    xml.write("Setups/main.xml", "<SETUP><PROGRAM><FILENAME>A&lt;B.xml</FILENAME></PROGRAM></SETUP>");
    xml.loaded("main.xml");
    const std::string entry =
        "<CACHE><ORIGINALFILENAME> A&lt;B.xml </ORIGINALFILENAME><NAME> A </NAME><VENDOR> us "
        "</VENDOR><CATEGORY> REV </CATEGORY><DESCRIPTION> long </DESCRIPTION><WASCRYPTED> 0 "
        "</WASCRYPTED><CACHEDFILE> " +
        xml.setup.dataPath.str() + "Programs/A&lt;B.xml </CACHEDFILE></CACHE>";
    EXPECT_EQ(xml.cacheFile("A<B.xml"), CoreButl::sCxmlheader + entry + "\n");
    EXPECT_EQ(xml.cacheFile("~2ndlevel.xml"), "<CACHE2NDLEVEL>" + entry + "</CACHE2NDLEVEL>\n");
}

TEST(Cache, noticesWhenProgramFilesHaveChanged)
{
    for (const bool rows : {false, true}) {
        CachedRig rig(rows, true);
        // Allows two files of the same name in different folders, which must not share a cache
        // entry.
        std::filesystem::create_directory(rig / "Programs/Deep");
        rig.add("Hall.xml", rig.program("Hall"));
        rig.add("Deep/Hall.xml", rig.program("Deep Hall"));
        rig.write("Setups/main.xml", "<SETUP><PROGRAM><FILENAME>Hall</FILENAME></PROGRAM>"
                                     "<PROGRAM><FILENAME>Deep/Hall.xml</FILENAME></PROGRAM></SETUP>");
        const auto names = [&] {
            const auto library = rig.loaded("main.xml");
            return library->getnm(0) + "," + library->getnm(1);
        };
        rig.loaded("main.xml");
        const auto session = rig.loaded("main.xml");
        // Edits to a running session, from here to the last setvl, must not get into the cache:
        // names() loads a new library and has to see the names in the files.
        session->dumpi("<SETUP><PROGRAM><NAME>Lead vocal, song 7</NAME><ORIGINALFILENAME>Hall.xml"
                       "</ORIGINALFILENAME></PROGRAM></SETUP>",
                       true);
        session->setvl(0, session->getvl(0, false), true);
        session->setnm(1, "never saved");
        session->setvl(1, rig.program("never saved"), true);
        session->loads("main.xml", 1, {});
        EXPECT_EQ(names(), "Hall,Deep Hall");

        const auto before = std::filesystem::last_write_time(rig / "Programs/Hall.xml");
        // Back is as long as Hall, so the size stays the same, and the old time is put back after
        // the write, which changes it.
        rig.write("Programs/Hall.xml", rig.program("Back"));
        std::filesystem::last_write_time(rig / "Programs/Hall.xml", before);
        EXPECT_EQ(names(), "Hall,Deep Hall");    // same time and size, so the old cache is used
        // Without this cache file the program is read again, although the second-level file still
        // exists.
        std::filesystem::remove(rig / (rows ? "Cache/Hall.csv" : "Cache/Hall.xml"));
        EXPECT_EQ(names(), "Back,Deep Hall");
        std::filesystem::last_write_time(rig / "Programs/Hall.xml", before - std::chrono::hours(1));
        // Longer is three letters shorter than Deep Hall, so the size changes along with the time.
        rig.write("Programs/Deep/Hall.xml", rig.program("Longer"));
        EXPECT_EQ(names(), "Back,Longer");
        rig.pack("Programs/Hall.v2p", "Hall.xml", rig.program("Packed"));    // preferred to the XML file
        EXPECT_EQ(names(), "Packed,Longer");

        std::filesystem::remove(rig / "Programs/Hall.xml");
        std::filesystem::remove(rig / "Programs/Hall.v2p");
        EXPECT_EQ(rig.loaded("main.xml")->sizet(), 1);
    }
}

TEST(Cache, distinguishesProgramsOfOneNameInOneArchive)
{
    CachedRig rig;
    CoreFsys archive(rig.pool);
    for (const char* folder : {"A", "B"}) {
        rig.pack("room.v2p", "room.xml", rig.program(folder));
        const std::string content = *readFile(rig / "room.v2p");
        bool isNew;
        // Gives A/ROOM.V2P and B/ROOM.V2P, whose programs are named after their folders.
        archive.setit(archive.crtit(isNew, CoreAnsx(folder) + "/ROOM.V2P"), content.data(), content.size());
    }
    archive.savea(rig / "Archives/Kits.v2s", ArchiveChecksum::none, CoreXmlm::plain);
    rig.write(
        "Setups/main.xml",
        "<SETUP><PROGRAM><FILENAME>ROOM.V2P</FILENAME><VECTORSUBPATH>KITS.V2S/A/</VECTORSUBPATH></PROGRAM>"
        "<PROGRAM><FILENAME>ROOM.V2P</FILENAME><VECTORSUBPATH>KITS.V2S/B/</VECTORSUBPATH></PROGRAM></SETUP>");
    // The second start reads what the first cached; a key without the folder would give both slots
    // one name.
    for (int start = 0; start < 2; ++start) {
        const auto library = rig.loaded("main.xml");
        EXPECT_EQ(library->getnm(0), "A");
        EXPECT_EQ(library->getnm(1), "B");
    }
}

TEST(Cache, recreatesItsLostOrDamagedFiles)
{
    for (const bool rows : {false, true}) {
        CachedRig rig(rows, true);
        rig.add("Hall.xml", rig.program("Hall"));
        rig.add("Room.xml", rig.program("Room"));
        rig.write("Setups/main.xml", "<SETUP><PROGRAM><FILENAME>Hall.xml</FILENAME></PROGRAM>"
                                     "<PROGRAM><FILENAME>Room.xml</FILENAME></PROGRAM></SETUP>");
        rig.loaded("main.xml");
        const std::string secondLevel = rows ? "~2ndlevel.csv" : "~2ndlevel.xml";
        const std::string sound = rig.cacheFile(secondLevel);
        const std::string index = rig.cacheFile("~index");
        std::filesystem::remove(rig / ("Cache/" + secondLevel));
        rig.loaded("main.xml");
        EXPECT_EQ(rig.cacheFile(secondLevel), sound);
        // Cuts the index at every length from 0 to one byte short, and each load has to cope with
        // the remainder.
        for (size_t size = 0; size < index.size(); ++size) {
            rig.write("Cache/~index", index.substr(0, size));
            ASSERT_EQ(rig.loaded("main.xml")->getnm(1), "Room");
        }
        // The last load started from an index one byte short, so the full length shows that it was
        // completed again.
        EXPECT_EQ(rig.cacheFile("~index").size(), index.size());
    }
}

TEST(Cache, rewritesItsLogWhenTooManyRowsAreOutdated)
{
    CachedRig rig(true, true);
    rig.add("Hall.xml", rig.program("Hall"));
    rig.write("Setups/main.xml", "<SETUP><PROGRAM><FILENAME>Hall.xml</FILENAME></PROGRAM></SETUP>");
    // Gives the file a new time and refreshes slot 0, which adds a row to the log and leaves the
    // former one outdated.
    const auto again = [&](const CoreSptr<CoreMmry>& library) {
        changeAt(rig / "Programs/Hall.xml", 0);
        library->fix_l(0, true);
    };
    again(rig.loaded("main.xml"));
    const auto rows = [&] { return std::ranges::count(rig.cacheFile("~2ndlevel.csv"), '\r'); };
    EXPECT_EQ(rows(), 2);
    // One outdated row is within a threshold of 1, so both rows stay; with 0 it is too many, and
    // the next load keeps just the current one.
    rig.setup.compactionThreshold = 1;
    rig.loaded("main.xml");
    EXPECT_EQ(rows(), 2);
    rig.setup.compactionThreshold = 0;
    const auto library = rig.loaded("main.xml");
    EXPECT_EQ(rows(), 1);
    EXPECT_EQ(library->getnm(0), "Hall");
    // Adding has to work after the rewrite too: one row becomes two.
    again(library);
    EXPECT_EQ(rows(), 2);
}
