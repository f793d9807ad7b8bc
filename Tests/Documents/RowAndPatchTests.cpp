#include "CoreCsv_.h"
#include "CorePtcx.h"
#include "Files.h"
#include "TemporaryFolder.h"

#include <gtest/gtest.h>

TEST(Rows, onlyNewOnesAreAppended)
{
    TemporaryFolder folder;
    const CoreAnsx path = folder / "rows.csv";
    CoreCsv_ rows('\r');
    CoreCsvb row('\t');
    row.set__(1, "b");
    rows.push_(row);
    ASSERT_TRUE(rows.settf(path));
    row.set__(0, "a");
    rows.push_(row);
    ASSERT_TRUE(rows.settf(path));
    EXPECT_EQ(*readFile(path), "\tb\t\ra\tb\t\r");
    ASSERT_TRUE(appendFile(path, "unfinished"));

    CoreCsv_ again('\r');
    ASSERT_TRUE(again.getff(path, true));
    ASSERT_TRUE(again.pop__(row));
    EXPECT_EQ(row.get__(0), "a");
    EXPECT_EQ(row.count(), 2);
    EXPECT_EQ(row.get__(5), "");
    EXPECT_FALSE(again.pop__(row));
    EXPECT_FALSE(again.getff(folder / "missing", false));
}

TEST(Patches, findTheirTargetWithAndWithoutExtension)
{
    CorePtcx patches("<SKIN><A>1</A></SKIN><Amp><P><B>2</B></P></Amp>");
    CoreAnsx text = "<P><B>1</B><C>3</C></P>";
    patches.patch(text, "other.xml");
    EXPECT_EQ(text, "<P><B>1</B><C>3</C></P>");
    patches.patch(text, "AMP.XML");
    EXPECT_EQ(text, "<P><B> 2 </B><C> 3 </C></P>");
    EXPECT_EQ(CorePtcx::ptchr(text, "<PATCH><P><C>4</C></P></PATCH>"), "<P><B> 2 </B><C> 4 </C></P>");
}
