/*
 * Tests how archives and modules behave when a link to a server stands behind them, with a mock in
 * the server's place. The first test saves a small archive, keeps its bytes and later lets the
 * link deliver them for a path with no local file behind it. The second lets the link accept one
 * module and refuse the next, and compares what the two module objects then report.
 */
#include "CoreDlls.h"
#include "CoreFsyt.h"
#include "Files.h"
#include "TemporaryFolder.h"

#include <gmock/gmock.h>

namespace {

using testing::_;
using testing::Return;

struct FakeLink : ServerLink {
    MOCK_METHOD(bool, iscst, (), (const, override));
    MOCK_METHOD(bool, getfc, (const CoreAnsx&, std::string&), (override));
    MOCK_METHOD(int, setsd, (const char*, int), (override));
    MOCK_METHOD(void, release, (int), (override));
    MOCK_METHOD(bool, binds, (int, int), (override));
    MOCK_METHOD(long, newi4, (int), (override));
    MOCK_METHOD(void, deli4, (int, long), (override));
    MOCK_METHOD(int, versn, (int), (override));
    MOCK_METHOD(bool, sdilo, (int, long, const int (&)[4], const char*, int), (override));
    MOCK_METHOD(bool, sdipr, (int, long, const float*, int, float*, int), (override));
};

}

TEST(ServerLink, archivesAreFetchedOnceFromTheServerOrElseReadLocally)
{
    const TemporaryFolder folder;
    const CoreAnsx archive = folder / "Data.V2S";
    const auto pool = std::make_shared<CorePool>();
    CoreFsys made(pool);
    bool isNew;
    for (const char* name : {"first", "second"})
        made.setit(made.crtit(isNew, name), name, 5);
    ASSERT_TRUE(made.savea(archive, ArchiveChecksum::crc32, CoreXmlm::plain));
    const std::string bytes = *readFile(archive);

    const auto link = std::make_shared<testing::NiceMock<FakeLink>>();
    // A new tree for each call keeps content loaded earlier from answering. Both entries were
    // stored with a length of 5, so "first" is complete while "second" comes back as "secon".
    const auto readsBoth = [&](const CoreAnsx& path) {
        CoreFsyt tree(pool, "", link);
        return tree.loada(path) && tree.ct2as(tree.getit("first")) == "first" &&
               tree.ct2as(tree.getit("second")) == "secon";
    };
    // A mocked bool is false by default, so the link counts as absent here. Expectations added
    // later are tried first, so the one for "there" overrides this ban, which still holds for
    // other paths.
    EXPECT_CALL(*link, getfc).Times(0);
    EXPECT_TRUE(readsBoth(archive));

    ON_CALL(*link, iscst).WillByDefault(Return(true));
    EXPECT_CALL(*link, getfc(CoreAnsx("there"), _)).WillOnce([&](const CoreAnsx&, std::string& content) {
        content = bytes;
        return true;
    });
    EXPECT_TRUE(readsBoth("there"));
}

TEST(ServerLink, modulesRunOnTheServerIfItAcceptsThem)
{
    const auto link = std::make_shared<testing::NiceMock<FakeLink>>();
    const auto manager = std::make_shared<CoreDlmg>("", link);
    ON_CALL(*link, iscst).WillByDefault(Return(true));
    ON_CALL(*link, binds(7, CoreDlls::version)).WillByDefault(Return(true));
    ON_CALL(*link, versn(7)).WillByDefault(Return(12));

    // The first answer, 7, is the number that binds, versn and release must then be given.
    EXPECT_CALL(*link, setsd).WillOnce(Return(7)).WillOnce(Return(-1));
    EXPECT_CALL(*link, release(7));
    {
        CoreDlls taken("code", 4, manager);
        EXPECT_TRUE(taken.getpd(CoreDlls::version));
        EXPECT_EQ(taken.versn(), 12);
    }
    CoreDlls refused("code", 4, manager);    // the server refuses it, and unsigned code doesn't run here
    EXPECT_FALSE(refused.getpd(CoreDlls::version));
    EXPECT_EQ(refused.versn(), 0);
}
