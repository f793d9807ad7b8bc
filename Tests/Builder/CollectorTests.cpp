#include "CoreHdco.h"
#include "Files.h"
#include "TemporaryFolder.h"

#include <gtest/gtest.h>

namespace {

CoreAnsx contentOf(const CoreAnsx& archive, const CoreAnsx& item)
{
    CoreFsys files(std::make_shared<CorePool>());
    files.loada(archive);
    const auto content = files.getct(files.getit(item));
    return content ? CoreAnsx(content->rest()) : "missing";
}

}

TEST(Collector, createsItsFileWithTheFirstItemAndAddsTheOthers)
{
    TemporaryFolder folder;
    const CoreAnsx path = folder / "times.v2k";
    replaceFile(path, "an older file");

    CoreHdco collector(path);
    EXPECT_EQ(*readFile(path), "an older file");
    collector.addit("first", 3, "a\0b");
    collector.addit("second", 2, "cd");

    EXPECT_EQ(contentOf(path, "first"), CoreAnsx("a\0b", 3));
    EXPECT_EQ(contentOf(path, "second"), "cd");
    EXPECT_EQ(readFile(path)->find("cd"), std::string::npos) << "stored as it is";
}

TEST(Collector, createsTheFileLaterWhenItCouldNotBefore)
{
    TemporaryFolder folder;
    const CoreAnsx path = folder / "models/times.v2k";
    CoreHdco collector(path);
    collector.addit("lost", 2, "ab");

    std::filesystem::create_directory(folder / "models");
    collector.addit("kept", 2, "cd");
    EXPECT_EQ(contentOf(path, "kept"), "cd");
}
