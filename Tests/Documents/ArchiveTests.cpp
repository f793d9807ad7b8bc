/*
 * The tests save archives of named items, load them from files or from memory, and check what can
 * still be read after damage, edits, cut writes or failing reads. Most go through put(), which
 * fills an item, and read(), which fetches its content by name. A file starts with a header of 44
 * bytes, and several tests rely on that number to change or keep exactly the bytes behind it.
 * Archives can lie in each other, be loaded side by side, and grow by appending; names that aren't
 * items fall back to files on the disk.
 */
#include "CoreFsys.h"
#include "Files.h"
#include "TemporaryFolder.h"

#include <gtest/gtest.h>
#include <random>
#include <thread>

namespace {

const auto pool = std::make_shared<CorePool>();

// Creates the item or takes the existing one of that name, so a second call replaces the content.
// `made` isn't needed here.
int put(CoreFsys& files, const CoreAnsx& name, const std::string& content, bool enciphered = false,
        bool compressed = false)
{
    bool made;
    const int item = files.crtit(made, name, enciphered, compressed);
    files.setit(item, content.data(), static_cast<long>(content.size()));
    return item;
}

// Returns "0" if nothing can be read, which the tests below use as the sign of a failure.
CoreAnsx read(CoreFsys& files, const CoreAnsx& name)
{
    bool found;
    return files.getas(name, found);
}

}

TEST(Archive, loadsWhatItHasSavedInEveryFormat)
{
    TemporaryFolder folder;
    const std::string longText(5000, 'x');
    for (const auto checksum : {ArchiveChecksum::none, ArchiveChecksum::crc32, ArchiveChecksum::byteSum})
        for (const auto serializer : {CoreXmlm::plain, CoreXmlm::keyed}) {
            CoreFsys made(pool);
            put(made, "plain & simple.xml", "one");
            put(made, "Packed.wav", longText, false, true);
            put(made, "secret.xml", longText, true, true);
            put(made, "empty", "");
            ASSERT_TRUE(made.savea(folder / "a.v2s", checksum, serializer));

            const std::string bytes = *readFile(folder / "a.v2s");
            EXPECT_EQ(bytes.substr(0, 8), "Vorlan2 ");
            // The header names its kind of checksum at byte 35, so loading needs no hint about the
            // format.
            EXPECT_EQ(bytes[35], static_cast<char>(checksum));
            // The two long texts have 10,000 characters together, so this holds only if both were
            // compressed, the enciphered one too.
            EXPECT_LT(bytes.size(), 3000u);
            CoreFsys loaded(pool);
            // Upper and lower case don't matter in the path, nor in the names of items, where
            // spaces at the ends are ignored as well.
            ASSERT_TRUE(loaded.loada(folder / "A.V2S"));
            EXPECT_EQ(loaded.llvcn(), 4);
            EXPECT_EQ(read(loaded, " Plain & SIMPLE.xml "), "one");
            EXPECT_EQ(read(loaded, "packed.wav"), longText);
            EXPECT_EQ(read(loaded, "secret.xml"), longText);
            // The empty item is counted above, but it doesn't exist for exstf().
            EXPECT_FALSE(loaded.exstf("empty"));
            EXPECT_FALSE(loaded.exstf("missing"));
        }
}

TEST(Archive, damagedBytesCauseErrorsButNoCrash)
{
    CoreFsys made(pool);
    put(made, "a.xml", std::string(300, 'a'), true, true);
    put(made, "b.xml", "plain");
    // A fixed seed makes a failure repeatable.
    std::minstd_rand random(1);
    for (const auto serializer : {CoreXmlm::plain, CoreXmlm::keyed}) {
        CoreVfle memory;
        ASSERT_TRUE(made.savea(memory, ArchiveChecksum::none, serializer));
        const std::string sound(memory.data(), memory.size());
        // Each byte is replaced in turn by the lowest, the highest and a random value, without a
        // checksum that would refuse the file early. Loading may succeed or fail, and the items of
        // a loaded archive are read too, since damage may only show there.
        for (size_t place = 0; place < sound.size(); ++place)
            for (const int change : {0, 255, static_cast<int>(random() % 256)}) {
                std::string damaged = sound;
                damaged[place] = static_cast<char>(change);
                CoreFsys files(pool);
                if (files.loada(std::make_shared<CoreVfle>(damaged)))
                    for (int item = 0; item < files.llvcn(); ++item)
                        files.ct2as(item);
                CoreFsys cut(pool);
                // The archive also ends before each byte once. The result doesn't matter, only
                // that the call returns.
                cut.loada(std::make_shared<CoreVfle>(sound.substr(0, place)));
            }
    }

    // A header of 8 + 36 = 44 bytes, followed by a table of a million entries, about 49 MB. It
    // must be refused.
    std::string endless = "Vorlan2 " + std::string(36, '\0') + "<TOC>";
    for (int item = 0; item < 1'000'000; ++item)
        endless += "<ITEM><ENTRY>a</ENTRY><ADDRESS>1</ADDRESS></ITEM>";
    EXPECT_FALSE(CoreFsys(pool).loada(std::make_shared<CoreVfle>(endless + "</TOC>")));

    CoreVfle memory;
    ASSERT_TRUE(made.savea(memory, ArchiveChecksum::crc32, CoreXmlm::plain));
    std::string changed(memory.data(), memory.size());
    // Byte 50 lies behind the header, so the checksum has to notice the change.
    ++changed[50];
    EXPECT_FALSE(CoreFsys(pool).loada(std::make_shared<CoreVfle>(changed)));
}

TEST(Archive, itemsKnowTheirArchiveWhenSeveralAreLoadedTogether)
{
    TemporaryFolder folder;
    // The item `own` has its own name as content, which shows later whether the saved or the
    // edited text was read.
    const auto write = [&](const char* name, const char* common, const char* own) {
        CoreFsys files(pool);
        put(files, "common.xml", common);
        put(files, own, own);
        ASSERT_TRUE(files.savea(folder / name, ArchiveChecksum::none, CoreXmlm::plain));
    };
    write("1.v2s", "first", "one.xml");
    write("2.v2s", "second", "two.xml");

    CoreFsys files(pool);
    ASSERT_TRUE(files.loada(folder / "1.v2s"));
    ASSERT_TRUE(files.loada(folder / "2.v2s"));
    EXPECT_FALSE(files.loada(folder / "3.v2s"));
    // Both archives have "common.xml", which counts once; the archive loaded last wins.
    EXPECT_EQ(files.llvcn(), 3);
    EXPECT_EQ(read(files, "common.xml"), "second");

    put(files, "two.xml", "edited");
    // Forgets the edit, so the next read gets the content from the archive again.
    files.uload(".xml");
    EXPECT_EQ(read(files, "two.xml"), "two.xml");
    put(files, "two.xml", "edited");
    put(files, "new.xml", "new");
    ASSERT_TRUE(files.savea());    // saves 2.v2s, with the items that were made since it was loaded
    put(files, "two.xml", "edited again");
    // After the save, the same step leads back to "edited", the text that was saved, and not to
    // the first one.
    files.rload(".xml");
    EXPECT_EQ(read(files, "two.xml"), "edited");

    CoreFsys again(pool);
    ASSERT_TRUE(again.loada(folder / "2.v2s"));
    // These are "common.xml", "two.xml" and "new.xml". "one.xml" belongs to the other archive and
    // wasn't saved here.
    EXPECT_EQ(again.llvcn(), 3);
    EXPECT_EQ(again.getit("one.xml"), -1);
    // `again` hasn't read the item yet, so it gets the content from the file as it is now.
    write("2.v2s", "rewritten by another", "two.xml");
    EXPECT_EQ(read(again, "common.xml"), "rewritten by another");

    EXPECT_FALSE(again.savea(folder / "missing/x.v2s", ArchiveChecksum::none, CoreXmlm::plain));
    EXPECT_FALSE(
        again.savea(folder / "x.v2s", ArchiveChecksum::none, CoreXmlm::plain));    // "new.xml" can't be read
}

TEST(Archive, anItemCanItselfBeAnArchive)
{
    TemporaryFolder folder;
    CoreVfle inner;
    // Packs a single item named "4" into an archive in memory; getem() below takes it out again
    // with its name.
    ASSERT_TRUE(CoreFsys::setem("deep", 4, inner, "4", ArchiveChecksum::crc32, true));
    CoreAnsx name;
    EXPECT_EQ(CoreFsys::getem(CoreVfle(std::string(inner.data(), inner.size())), name)->rest(), "deep");
    EXPECT_EQ(name, "4");

    auto outer = std::make_shared<CoreFsys>(pool);
    put(*outer, "program.v2p", std::string(inner.data(), inner.size()));
    ASSERT_TRUE(outer->savea(folder / "outer.v2s", ArchiveChecksum::none, CoreXmlm::plain));
    auto loaded = std::make_shared<CoreFsys>(pool);
    ASSERT_TRUE(loaded->loada(folder / "outer.v2s"));
    CoreFsys program(pool);
    // Opens the archive that is an item of `loaded`, without a file of its own.
    ASSERT_TRUE(program.loada("program.v2p", loaded));
    EXPECT_EQ(read(program, "4"), "deep");

    put(program, "5", "more");
    // Adds one item of `program` to the outer file. `loaded` sees it only after it has loaded the
    // file again.
    ASSERT_TRUE(program.appnd(folder / "outer.v2s", "5", ArchiveChecksum::byteSum));
    std::vector<CoreAnsx> names;
    CoreFsys::getin(folder / "outer.v2s", ".V2P", names);
    // Only names with the asked extension are listed, in upper case, so "5" is absent.
    EXPECT_EQ(names, std::vector<CoreAnsx>{"PROGRAM.V2P"});
    ASSERT_TRUE(loaded->loada(folder / "outer.v2s"));
    EXPECT_EQ(read(*loaded, "5"), "more");
}

TEST(Archive, staysReadableIfTheWriterIsKilledWhileAppending)
{
    TemporaryFolder folder;
    const CoreAnsx path = folder / "a.v2s";
    for (const auto checksum : {ArchiveChecksum::none, ArchiveChecksum::crc32, ArchiveChecksum::byteSum})
        for (const auto serializer : {CoreXmlm::plain, CoreXmlm::keyed}) {
            CoreFsys files(pool);
            put(files, "first", std::string(3000, '1'));
            ASSERT_TRUE(files.savea(path, checksum, serializer));
            const std::string before = *readFile(path);
            put(files, "first", std::string(100, '2'), true);
            // The content looks like the end of the table, which a search for that text would take
            // for the real one.
            put(files, "second", "</TOC>");
            ASSERT_TRUE(files.appnd(path, "second", checksum));
            const std::string after = *readFile(path);
            // Appending leaves the old bytes behind the header as they were, so the old header
            // stays valid until it is replaced.
            EXPECT_EQ(after.substr(44, before.size() - 44), before.substr(44));

            // The writer may be killed at any point before it changes the header.
            for (size_t size = before.size(); size <= after.size(); ++size) {
                CoreFsys torn(pool);
                // The old header with any part of the new bytes must still give the old archive,
                // with its single item.
                ASSERT_TRUE(torn.loada(
                    std::make_shared<CoreVfle>(before.substr(0, 44) + after.substr(44, size - 44))));
                ASSERT_EQ(torn.llvcn(), 1);
            }
            // Starts again from the old file with a rest of an unfinished append at its end.
            ASSERT_TRUE(replaceFile(path, before + "torn"));
            for (int time = 0; time < 100; ++time)
                for (const char* name : {"second", "first"})
                    ASSERT_TRUE(files.appnd(path, name, checksum));
            // Appending 100 times the 100 characters of "first" would alone add 10,000 bytes to a
            // file of little more than 3,000, so the space of replaced items must be given back.
            EXPECT_LT(readFile(path)->size(), 2 * before.size());
            CoreFsys loaded(pool);
            ASSERT_TRUE(loaded.loada(path));
            EXPECT_EQ(loaded.llvcn(), 2);
            EXPECT_EQ(read(loaded, "first"), std::string(100, '2'));
            EXPECT_EQ(read(loaded, "second"), "</TOC>");
        }
}

TEST(Archive, namesThatAreNoItemsAreReadAsFilesBelowTheDataFolder)
{
    TemporaryFolder folder;
    std::filesystem::create_directory(folder / "data");
    ASSERT_TRUE(replaceFile(folder / "data/Amp.xml", "<A>1</A>"));
    ASSERT_TRUE(replaceFile(folder / "outside.xml", "secret"));
    CoreFsys files(pool, folder / "data/");
    CoreXml_ document;
    EXPECT_EQ(files.getff(document, "AMP.XML")->getls("A"), "1");
    // A missing file gives an empty document, not null.
    EXPECT_EQ(files.getff(document, "missing")->getcn().size(), 0u);
    // The file exists, but the path leads out of the data folder.
    EXPECT_EQ(read(files, "../outside.xml"), "0");

    bool made;
    const int item = files.crtit(made, "amp.xml");
    // Reading the file above has not made an item. The new one has no content until loadc() gets
    // it from the file of that name.
    EXPECT_TRUE(made);
    EXPECT_TRUE(files.exstf("amp.xml"));
    EXPECT_TRUE(files.loadc(item));
    EXPECT_EQ(files.ct2as(item), "<A>1</A>");

    CoreArry<CoreAnsx> more(1);
    more[0] = folder / "data/";
    CoreAnsx found;
    // The first folder doesn't have the file, so the search goes on in `more`, and `found` tells
    // which folder had it.
    EXPECT_TRUE(files.exstf(folder / "", more, "amp.xml", found));
    EXPECT_EQ(found, folder / "data/");
    // An empty name is never found, and it clears the earlier result.
    EXPECT_FALSE(files.exstf(folder / "", more, "", found));
    EXPECT_EQ(found, "");

    CoreVfle memory("before");
    // A failed read leaves the old content in memory.
    EXPECT_FALSE(CoreFsys::getbu(memory, folder / "missing"));
    EXPECT_EQ(memory.rest(), "before");
    EXPECT_TRUE(CoreFsys::getbu(memory, folder / "DATA/amp.xml"));
    EXPECT_EQ(memory.rest(), "<A>1</A>");
}

TEST(Archive, aFileWhoseEndCannotBeReadCountsAsMissing)
{
    struct FailingDisk : CoreFsys {
        using CoreFsys::CoreFsys;
        CoreSptr<CoreVfle> openFile(const CoreAnsx& path) override
        {
            const auto file = CoreFsys::openFile(path);
            // The file shrinks after it was opened, so a length taken at opening no longer holds.
            // Of the 8 + 100 + 8 = 116 bytes of the content, 60 remain, enough for the first
            // element only.
            if (fails)
                std::filesystem::resize_file(path.str(), 60);
            return file;
        }
        bool fails = false;
    };
    const std::string content = "<A>1</A>" + std::string(100, ' ') + "<B>2</B>";
    TemporaryFolder folder;
    ASSERT_TRUE(replaceFile(folder / "a.xml", content));
    CoreFsys made(pool);
    put(made, "b.xml", content);
    ASSERT_TRUE(made.savea(folder / "a.v2s", ArchiveChecksum::none, CoreXmlm::plain));

    FailingDisk files(pool);
    ASSERT_TRUE(files.loada(folder / "a.v2s"));
    // Set after loading, so that the table of the archive was read whole and only the items fail.
    files.fails = true;
    EXPECT_EQ(read(files, folder / "a.xml"), "0");
    // Saving has to copy "b.xml" from the cut archive, and must fail rather than save a part of
    // it.
    EXPECT_FALSE(files.savea(folder / "copy.v2s", ArchiveChecksum::none, CoreXmlm::plain));
}

TEST(ArchiveThreads, itemsStayReadableWhileOthersAreMade)
{
    CoreFsys files(pool);
    put(files, "kept", "content");
    std::thread maker([&] {
        for (int i = 0; i < 500; ++i)
            put(files, CoreAnsx("item") + CoreAnsx(i), "x");
    });
    // Reads while the other thread adds items, so a list that moves as it grows must not disturb
    // the reader.
    for (int i = 0; i < 500; ++i)
        ASSERT_EQ(read(files, "kept"), "content");
    maker.join();
    // The 500 new items and "kept".
    EXPECT_EQ(files.llvcn(), 501);
}
