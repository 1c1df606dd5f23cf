/*
 * A tree is saved over an old file by way of a new one in the same folder, and the tests look at
 * what the folder then holds: the content, the number of files, the owner, the group and the mode.
 * ActingAs gives up the powers of root for a time, because they override the file rights under
 * test. One test kills a child process in the middle of writing.
 */
#include "platform/core/storage/new_file.h"
#include "platform/core/storage_tree.h"
#include "tests/folder.h"

#include <csignal>
#include <fstream>
#include <grp.h>
#include <optional>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>
#include <vector>

namespace {

constexpr uid_t Caller = 61001, Colleague = 61002;
constexpr gid_t OwnGroup = 61001, Team = 61003, Strangers = 61004;

// Root may write anything, so it acts as an ordinary member of the team for a while.
class ActingAs {
public:
    explicit ActingAs(uid_t user) : m_groups(std::size_t(getgroups(0, nullptr)))
    {
        EXPECT_LE(0, getgroups(int(m_groups.size()), m_groups.data()));
        // The user id changes last, since without root's id the groups can no longer be set; the
        // destructor takes the user id back first for the same reason.
        EXPECT_TRUE(setgroups(1, &Team) == 0 && setegid(OwnGroup) == 0 && seteuid(user) == 0);
    }
    ~ActingAs()
    {
        EXPECT_TRUE(seteuid(0) == 0 && setegid(m_group) == 0 && setgroups(m_groups.size(), m_groups.data()) == 0);
    }

private:
    const gid_t m_group = getegid();
    std::vector<gid_t> m_groups;
};

struct Rights {
    uid_t owner;
    gid_t group;
    mode_t mode;

    bool operator==(const Rights&) const = default;
};

class NewFile : public testing::Test {
protected:
    // Lets the ordinary user create and rename files in a folder that root has made.
    NewFile() { EXPECT_EQ(0, chmod((folder / "").c_str(), 0777)); }

    void MakeOld() const
    {
        // Otherwise an existing file would keep its owner and mode.
        std::filesystem::remove(path);
        std::ofstream(path) << "old";
    }
    std::ptrdiff_t CountFiles() const
    {
        return std::distance(std::filesystem::directory_iterator(folder / ""), std::filesystem::directory_iterator());
    }
    bool IsOld() const { return std::filesystem::file_size(path) == 3; }

    const Folder folder;
    const std::string path = folder / "a.xml";
    qor_ns::SCL::cStorageTree tree;
};

} // namespace

TEST_F(NewFile, DoesntReplaceAFileThatIsReadOnly)
{
    std::optional<ActingAs> ordinary;
    if (geteuid() == 0)
        ordinary.emplace(Caller);
    MakeOld();
    ASSERT_EQ(0, chmod(path.c_str(), 0444));
    EXPECT_FALSE(tree.Save(path));
    EXPECT_NE(std::string::npos, tree.GetError().find("Permission denied")) << tree.GetError();
    EXPECT_TRUE(IsOld());
    EXPECT_EQ(1, CountFiles());
}

TEST_F(NewFile, LeavesNothingBehindForGood)
{
    const pid_t killed = fork();
    if (killed == 0) {
        qor_ns::SCL::NewFile file(path);
        file.Write("<storage>");
        // No destructor runs after this signal, so the unfinished file stays and is the one
        // counted below; the next Save removes it.
        raise(SIGKILL);
    }
    ASSERT_EQ(killed, waitpid(killed, nullptr, 0));
    EXPECT_EQ(1, CountFiles());
    ASSERT_TRUE(tree.Save(path)) << tree.GetError();
    EXPECT_EQ(1, CountFiles());
}

TEST_F(NewFile, LeavesAnotherOneAloneThatIsBeingWritten)
{
    qor_ns::SCL::NewFile other(path);
    ASSERT_TRUE(tree.Save(path)) << tree.GetError();
    other.Write("old");
    // Puts its three bytes over the tree saved meanwhile, which works only if Save left this file
    // alone.
    other.ReplaceOld();
    EXPECT_TRUE(IsOld());
    EXPECT_EQ(1, CountFiles());
}

TEST_F(NewFile, KeepsGroupAndOwnerWhereItCanAndGivesNobodyNewRights)
{
    if (geteuid() != 0)
        GTEST_SKIP() << "only root can make the files of others";
    // Row 1: the group may write, so Caller replaces the file and becomes its owner. Row 2: 0644
    // gives the team no right to write. Row 3: Caller is not in Strangers, so the file falls to
    // OwnGroup, which gets only what others had, hence 0644 from 0664. Row 4: root keeps
    // everything as it was.
    const struct {
        uid_t caller;
        Rights before;
        bool isReplaced;
        Rights after;
    } cases[] = {
        {Caller, {Colleague, Team, 0660}, true, {Caller, Team, 0660}},
        {Caller, {Colleague, Team, 0644}, false, {Colleague, Team, 0644}},
        {Caller, {Caller, Strangers, 0664}, true, {Caller, OwnGroup, 0644}},
        {0, {Colleague, Strangers, 0640}, true, {Colleague, Strangers, 0640}},
    };
    for (const auto& [caller, before, isReplaced, after] : cases) {
        SCOPED_TRACE(testing::Message() << "mode " << std::oct << before.mode);
        MakeOld();
        ASSERT_TRUE(chown(path.c_str(), before.owner, before.group) == 0 && chmod(path.c_str(), before.mode) == 0);
        {
            const ActingAs acting(caller);
            EXPECT_EQ(isReplaced, tree.Save(path)) << tree.GetError();
        }
        struct stat file = {};
        ASSERT_EQ(0, stat(path.c_str(), &file));
        EXPECT_EQ(after, (Rights{file.st_uid, file.st_gid, file.st_mode & 0777}));
        EXPECT_NE(isReplaced, IsOld());
    }
}
