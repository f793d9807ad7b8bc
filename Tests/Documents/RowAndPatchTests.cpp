/*
 * The tests cover rows kept in a text file and patches for XML texts. Rows end with '\r' and their
 * fields with '\t'; settf() adds just the rows that the file doesn't have yet. A row without its
 * end counts as cut off.
 */
#include "CoreCsv_.h"
#include "CorePtcx.h"
#include "Files.h"
#include "TemporaryFolder.h"

#include <csignal>
#include <gtest/gtest.h>
#include <sys/resource.h>

TEST(Rows, aSecondSaveAppendsOnlyTheNewRows)
{
    TemporaryFolder folder;
    const CoreAnsx path = folder / "rows.csv";
    CoreCsv_ rows('\r');
    CoreCsvb row('\t');
    // Field 0 is left empty, so the row is written as "\tb\t\r".
    row.set__(1, "b");
    rows.push_(row);
    ASSERT_TRUE(rows.settf(path));
    row.set__(0, "a");
    rows.push_(row);
    ASSERT_TRUE(rows.settf(path));
    EXPECT_EQ(*readFile(path), "\tb\t\ra\tb\t\r");
    ASSERT_TRUE(appendFile(path, "unfinished"));

    CoreCsv_ again('\r');
    // With true, only the last whole row comes back: neither the first row nor the unfinished one
    // is popped.
    ASSERT_TRUE(again.getff(path, true));
    ASSERT_TRUE(again.pop__(row));
    EXPECT_EQ(row.get__(0), "a");
    EXPECT_EQ(row.count(), 2);
    EXPECT_EQ(row.get__(5), "");
    EXPECT_FALSE(again.pop__(row));
    EXPECT_FALSE(again.getff(folder / "missing", false));
}

TEST(Rows, aRowThatAFullDiskCutIsNotJoinedToTheNextRow)
{
    TemporaryFolder folder;
    const CoreAnsx path = folder / "rows.csv";
    ASSERT_TRUE(appendFile(path, "Room\t\rTap"));
    CoreCsv_ rows('\r');
    ASSERT_TRUE(rows.getff(path, false));
    CoreCsvb row('\t');
    ASSERT_TRUE(rows.pop__(row));
    row.set__(0, "Dust");
    rows.push_(row);

    rlimit usual;
    getrlimit(RLIMIT_FSIZE, &usual);
    // The file has 9 bytes, and "\rDust\t\r" would make it 16. At 12 the write stops halfway, and
    // the bytes already added must be taken back.
    const rlimit full{12, usual.rlim_max};
    // The signal would end the process; ignored, it lets the write fail instead.
    const auto handler = signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &full);
    EXPECT_FALSE(rows.settf(path));
    setrlimit(RLIMIT_FSIZE, &usual);
    signal(SIGXFSZ, handler);
    EXPECT_EQ(readFile(path), "Room\t\rTap");

    ASSERT_TRUE(rows.settf(path));
    // The added '\r' ends the cut row, so "Dust" starts a row of its own.
    EXPECT_EQ(readFile(path), "Room\t\rTap\rDust\t\r");
}

TEST(Patches, findTheirTargetWithAndWithoutExtension)
{
    CorePtcx patches("<SKIN><A>1</A></SKIN><Amp><P><B>2</B></P></Amp>");
    CoreAnsx text = "<P><B>1</B><C>3</C></P>";
    patches.patch(text, "other.xml");
    EXPECT_EQ(text, "<P><B>1</B><C>3</C></P>");
    patches.patch(text, "AMP.XML");
    // The element is matched by the name without extension and case. A patched text is written
    // anew, with spaces around its values, even around the unchanged 3.
    EXPECT_EQ(text, "<P><B> 2 </B><C> 3 </C></P>");
    EXPECT_EQ(CorePtcx::ptchr(text, "<PATCH><P><C>4</C></P></PATCH>"), "<P><B> 2 </B><C> 4 </C></P>");
}
