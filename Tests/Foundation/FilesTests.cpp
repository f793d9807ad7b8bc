#include "CoreButl.h"
#include "CoreHutl.h"
#include "CoreLog_.h"
#include "CoreLutl.h"
#include "CoreXutl.h"
#include "Files.h"
#include "FolderInUse.h"
#include "TemporaryFolder.h"

#include <cmath>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/file.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

TEST(Files, areFoundInAnyLetterCase)
{
    TemporaryFolder folder;
    ASSERT_TRUE(CoreLutl::crtpt(folder / "Amps/Old"));
    ASSERT_TRUE(replaceFile(folder / "amps\\OLD/Combo.xml", "one"));
    EXPECT_EQ(readFile(folder / "AMPS/old/COMBO.XML"), "one");
    ASSERT_TRUE(replaceFile(folder / "amps/old/COMBO.xml", "two"));    // another spelling of the same file
    CoreArry<CoreAnsx> names;
    int count;
    CoreHutl::readr(folder / "AMPS", "*.xml", names, count, "*");
    EXPECT_EQ(count, 1);
    EXPECT_EQ(names[0], "Old");
    CoreHutl::readr(folder / "amps/old", "c?mbo*", names, count, "0");
    EXPECT_EQ(count, 1);
    EXPECT_EQ(names[0], "Combo.xml");
    EXPECT_GT(CoreHutl::getst(folder / "amps/old/COMBO.XML"), 1e9);
    EXPECT_TRUE(CoreXutl::delfl(folder / "amps/old/COMBO.XML"));
    EXPECT_FALSE(isFile(folder / "Amps/Old/Combo.xml"));

    EXPECT_FALSE(isFile(""));
    EXPECT_FALSE(isFile(folder / "Amps"));
    EXPECT_EQ(CoreButl::getas(folder / "Amps"), "0");
}

TEST(Files, areFoundByNamesInLatin1AndWrittenInUtf8)
{
    TemporaryFolder folder;
    const std::string onDisk = "Gr\xc3\xb6\xc3\x9f"
                               "e \xd0\x96.wav";
    const std::string inside = "Gr\xf6\xdf"
                               "e \xd0\x96.wav";
    ASSERT_TRUE(replaceFile(folder / inside, "1"));
    EXPECT_TRUE(std::filesystem::exists(folder / onDisk));
    for (const std::string& name : {onDisk, inside})
        EXPECT_EQ(readFile(folder / CoreAnsx(name).UpperCase().str()), "1");
}

TEST(Files, aFinderRemembersFolderListingsAndItsOwnWrites)
{
    TemporaryFolder folder;
    ASSERT_TRUE(replaceFile(folder / "Hall.xml", "1"));
    FileFinder finder;
    EXPECT_EQ(finder.existingPath(folder / "HALL.XML"), folder / "Hall.xml");
    EXPECT_EQ(finder.listed(folder / "hall.XML"), folder / "Hall.xml");
    EXPECT_EQ(finder.stampOf(folder / "hall.xml").size, 1);
    EXPECT_FALSE(finder.stampOf(folder / "room.xml"));

    ASSERT_TRUE(finder.replaceFile(folder / "Room.xml", "2"));
    EXPECT_EQ(finder.listed(folder / "ROOM.xml"), folder / "Room.xml");
    ASSERT_TRUE(finder.replaceFile(folder / "ROOM.xml", "3"));
    EXPECT_EQ(readFile(folder / "Room.xml"), "3");

    ASSERT_TRUE(replaceFile(folder / "a.xml", "small"));
    std::filesystem::copy(folder / "a.xml", folder / "A.xml");
    for (const char* name : {"a.xml", "A.xml"})
        EXPECT_EQ(FileFinder().listed(folder / name), folder / name);
}

TEST(Files, replacingAFileReportsFailuresAndKeepsItsPermissions)
{
    TemporaryFolder folder;
    EXPECT_FALSE(CoreButl::setas(folder / "missing/a.xml", "text"));
    EXPECT_FALSE(replaceFile(folder / "", "text"));
    const auto permissions = [&] {
        struct stat about {};
        ::stat((folder / "a").c_str(), &about);
        return about.st_mode & 0777;
    };
    const mode_t usual = ::umask(077);
    ASSERT_TRUE(replaceFile(folder / "a", "old"));
    ::umask(usual);
    EXPECT_EQ(permissions(), 0600u);
    ASSERT_EQ(::chmod((folder / "a").c_str(), 0640), 0);
    ASSERT_TRUE(replaceFile(folder / "a", "new"));
    EXPECT_EQ(permissions(), 0640u);
    ASSERT_EQ(::chmod((folder / "a").c_str(), 0440), 0);
    EXPECT_FALSE(replaceFile(folder / "a", "protected"));
    ASSERT_EQ(::chmod((folder / "a").c_str(), 0640), 0);
    ASSERT_TRUE(CoreButl::logas(folder / "a", "er", true));
    EXPECT_EQ(readFile(folder / "a"), "newer\n");
    CoreLutl::clept(folder.path.string());
    EXPECT_TRUE(std::filesystem::is_empty(folder.path));
}

TEST(Files, aReadErrorIsNotTheEndOfAFile)
{
    EXPECT_FALSE(readFile("/proc/self/mem"));    // a file whose first bytes can't be read
}

TEST(Files, oneProcessAtATimeWorksOnAFolder)
{
    constexpr int processes = 3, rounds = 30;
    const TemporaryFolder folder;
    const std::string counter = folder / "counter";
    ASSERT_TRUE(replaceFile(counter, "0"));
    for (int process = 0; process < processes; ++process)
        if (fork() == 0) {
            for (int round = 0; round < rounds; ++round) {
                const FolderInUse hold(folder.path.string());
                replaceFile(counter, std::to_string(std::stoi(readFile(counter).value()) + 1));
            }
            _exit(0);
        }
    while (wait(nullptr) > 0) {
    }
    EXPECT_EQ(readFile(counter), std::to_string(processes * rounds));
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.path), {}), 1);
}

TEST(Files, theNextWriteRemovesTheTemporaryFileOfAKilledWriter)
{
    TemporaryFolder folder;
    const std::string longest = std::string(251, 'x') + ".xml";
    ASSERT_TRUE(replaceFile(folder / longest, "old"));
    ASSERT_TRUE(replaceFile(folder / (longest.substr(0, 250) + ".2"), "a user's own"));
    const auto killWriter = [&] {
        if (fork() == 0) {
            const rlimit none{}, few{1000, 1000};
            setrlimit(RLIMIT_CORE, &none);
            setrlimit(RLIMIT_FSIZE, &few);
            replaceFile(folder / longest, std::string(2000, 'x'));
            _exit(0);
        }
        int status = 0;
        wait(&status);
        return WIFSIGNALED(status);
    };
    const auto files = [&] { return std::distance(std::filesystem::directory_iterator(folder.path), {}); };
    ASSERT_TRUE(killWriter());
    EXPECT_EQ(files(), 3);
    ASSERT_TRUE(replaceFile(folder / longest, "new"));
    EXPECT_EQ(files(), 2);

    ASSERT_TRUE(killWriter());
    for (const auto& file : std::filesystem::directory_iterator(folder.path))
        if (file.file_size() == 1000) {
            const int writing = open(file.path().c_str(), O_RDONLY);    // simulates a running writer
            flock(writing, LOCK_EX);
            EXPECT_TRUE(replaceFile(folder / longest, "newer"));
            EXPECT_EQ(files(), 3);
            close(writing);
        }
    ASSERT_TRUE(replaceFile(folder / longest, "newest"));
    EXPECT_EQ(files(), 2);
    EXPECT_EQ(readFile(folder / longest), "newest");
}

TEST(FilesThreads, manyWritersOfOneFileAllSucceedAndLeaveNothingElse)
{
    TemporaryFolder folder;
    std::vector<std::thread> writers;
    for (int i = 0; i < 8; ++i)
        writers.emplace_back([&folder, content = std::string(1000 + i, char('a' + i))] {
            for (int time = 0; time < 20; ++time)
                EXPECT_TRUE(replaceFile(folder / "a.xml", content));
        });
    for (std::thread& writer : writers)
        writer.join();
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.path), {}), 1);
    const std::string content = *readFile(folder / "a.xml");
    EXPECT_EQ(content, std::string(1000 + content[0] - 'a', content[0]));
}

TEST(Files, bitmapsHaveRowsFromTheBottomUpPaddedToWholeWords)
{
    TemporaryFolder folder;
    CoreButl::Picture picture(2);
    for (auto& row : picture) {
        row.init_(1);
        row[0].init_(3);
    }
    picture[0][0][0] = 1;      // a red pixel in the upper row
    picture[1][0][1] = 0.5;    // a green pixel in the lower row
    picture[1][0][2] = -NAN;
    ASSERT_TRUE(CoreButl::wrbmp(folder / "a.bmp", picture));
    const std::string bytes = *readFile(folder / "a.bmp");
    EXPECT_EQ(bytes.substr(0, 6), std::string("BM\x3e\0\0\0", 6));
    EXPECT_EQ(bytes.substr(54), std::string("\0\x80\0\0\0\0\xff\0", 8));
}

TEST(Files, namesThatLeaveTheirFolderAreRefused)
{
    EXPECT_EQ(pathBelow("/data/", "amps/a..b.xml"), "/data/amps/a..b.xml");
    for (const char* name : {"/etc/passwd", "\\x", "../x", "a\\..\\..\\x", "a/.."})
        EXPECT_FALSE(pathBelow("/data/", name)) << name;
}

TEST(Files, theLogHasOnlyMessagesUpToItsLevel)
{
    TemporaryFolder folder;
    CoreLog_::setpt(folder / "");
    CoreLog_::setfn("x.log");
    CoreLog_::setdb(2, false);
    CoreLog_::debug("quiet", 1, 3);
    CoreLog_::debug("deep", 2, 2);
    CoreLog_::loger("broken", 0);
    CoreLog_::setdb(2, true);
    CoreLog_::debug("timed", 1, 1);
    CoreLog_::setfn("");
    CoreLog_::debug("nowhere", 0, 0);
    CoreLog_::setdb(0, false);

    const CoreAnsx log = CoreButl::getas(folder / "x.log");
    EXPECT_EQ(log.AnsiPos("quiet"), 0);
    EXPECT_GT(log.AnsiPos(" >--deep<\n"), 0);
    EXPECT_GT(log.AnsiPos(" ***ERROR***> broken\n"), 0);
    EXPECT_GT(log.AnsiPos(" >-timed<\n"), 0);
}
