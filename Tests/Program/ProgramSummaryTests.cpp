/*
 * Builds a program archive and checks that `ProgramSummary` finds the right document in it, reads
 * its fields and writes them back, either to the same archive or to a copy. The inner block
 * destroys the archive's writer before the summary is read.
 */
#include "CoreFsys.h"
#include "ProgramSummary.h"
#include "TemporaryFolder.h"

#include <cstring>
#include <gtest/gtest.h>

TEST(ProgramSummary, isReadAndChangedInItsFile)
{
    const TemporaryFolder folder;
    const auto pool = std::make_shared<CorePool>();
    {
        CoreFsys files(pool);
        // Only the last entry is the program's document: its name equals the archive's apart from
        // case. The first merely begins alike, and the second isn't XML.
        for (const auto& [name, text] : std::vector<std::pair<const char*, const char*>>{
                 {"My Prog long.xml", "<PROGRAM><NAME>Other</NAME></PROGRAM>"},
                 {"my prog.wav", "no document <"},
                 {"MY PROG.xml", "<PROGRAM><NAME>Mine</NAME><KEEP>1</KEEP></PROGRAM>"}}) {
            bool made;
            files.setit(files.crtit(made, name), text, static_cast<long>(strlen(text)));
        }
        ASSERT_TRUE(files.savea(folder / "My prog.v2p", ArchiveChecksum::none, CoreXmlm::plain));
    }

    auto entry = ProgramSummary::getni(pool, folder / "My prog.v2p");
    ASSERT_TRUE(entry);
    EXPECT_EQ(entry->name, "Mine");
    EXPECT_EQ(entry->description, "NULL");
    EXPECT_EQ(entry->categories[0], "");
    EXPECT_EQ(entry->vectorFile, "NULL");

    entry->name = "New";
    entry->categories[1] = "Sub";
    // With a target path, the change goes into the copy and the source keeps its old name.
    EXPECT_TRUE(entry->setni(pool, folder / "My prog.v2p", nullptr, folder / "Copy.v2p"));
    EXPECT_EQ(ProgramSummary::getni(pool, folder / "My prog.v2p")->name, "Mine");
    const auto copy = ProgramSummary::getni(pool, folder / "Copy.v2p");
    ASSERT_TRUE(copy);
    EXPECT_EQ(copy->name, "New");
    EXPECT_EQ(copy->categories[1], "Sub");
    // Writing fills in the document's own name, in its own case, where the field was missing.
    EXPECT_EQ(copy->vectorFile, "MY PROG");

    EXPECT_TRUE(entry->setni(pool, folder / "My prog.v2p"));
    EXPECT_EQ(ProgramSummary::getni(pool, folder / "My prog.v2p")->name, "New");
    EXPECT_FALSE(ProgramSummary::getni(pool, folder / "missing.v2p"));
    // Changing a missing archive fails and must not create one.
    EXPECT_FALSE(entry->setni(pool, folder / "missing.v2p"));
    EXPECT_FALSE(std::filesystem::exists(folder / "missing.v2p"));
}
