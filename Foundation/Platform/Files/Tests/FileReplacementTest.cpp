/*
 * Tests how a file is replaced by way of a separate file that takes over its name on commit. Each
 * case begins a replacement, then disturbs something before or after the commit: the old file's
 * mode or name, the user, the host or the life of the process. Work that must give up its rights
 * or be killed runs in a forked child, which reports back through its exit status alone.
 */
#include "Platform/Files/FileReplacement.h"

#include "Platform/Files/FileSystem.h"
#include "Testing/FileContent.h"
#include "Testing/PrintText.h"

#include <csignal>
#include <grp.h>
#include <linux/posix_acl.h>
#include <linux/posix_acl_xattr.h>
#include <sched.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <sys/xattr.h>
#include <unistd.h>

using platform::FileReplacement;

namespace {

int countFiles(const std::string& folder) {
    return int(std::distance(std::filesystem::directory_iterator(folder), {}));
}

// Runs `work` in a process of its own and returns its result; false if it ends in another way.
template <class Work> bool succeedsInChild(Work work) {
    const pid_t child = fork();
    // _exit leaves out the exit handlers and stream buffers copied from the parent, which would
    // otherwise take effect twice.
    if (child == 0) _exit(work() ? 0 : 1);
    int status = 0;
    return waitpid(child, &status, 0) == child && WIFEXITED(status) && WEXITSTATUS(status) == 0;
}

bool replaceIn(const std::string& path, std::string_view content) {
    FileReplacement file(path);
    return file.write(content) && file.commit();
}

constexpr gid_t team = 2001;

// Groups go first and the user last, because a process that has given up user 0 may no longer
// change its groups.
bool becomeUser(uid_t id) {
    return setgroups(1, &team) == 0 && setresgid(id, id, id) == 0 && setresuid(id, id, id) == 0;
}

} // namespace

TEST(FileReplacement, TakesTheAccessRightsThatTheOldFileHasAtTheEnd) {
    const std::string path = platform::toNative(inTestFolder(u"model"));
    std::ofstream(path) << "old";
    {
        FileReplacement file(path);
        EXPECT_TRUE(file.write("new"));
        chmod(path.c_str(), 0640);
        EXPECT_TRUE(file.commit());
    }
    struct stat status;
    ASSERT_EQ(stat(path.c_str(), &status), 0);
    EXPECT_EQ(status.st_mode & 0777, 0640u);
    {
        FileReplacement file(path);
        EXPECT_TRUE(file.write("newer"));
        // No write bit is left, so the commit must refuse, even for the superuser, and "new"
        // stays.
        chmod(path.c_str(), 0440);
        EXPECT_FALSE(file.commit());
    }
    EXPECT_EQ(contentOf(platform::fromNative(path)), "new");
}

TEST(FileReplacement, KeepsTheAccessRightsOfAFileThatIsRenamedMeanwhile) {
    const std::string path = platform::toNative(inTestFolder(u"model"));
    // Under the common umask 022 a new file gets 0644, so neither mode would come about by itself.
    for (const mode_t mode : {0664, 0600})
        for (const bool isSeparate : {false, true}) {
            std::ofstream(path) << "old";
            chmod(path.c_str(), mode);
            FileReplacement file(path);
            if (isSeparate) std::ofstream(file.separateFile()) << "new";
            // At the commit nothing bears the old name any more, so the rights must have been
            // noted earlier.
            std::filesystem::rename(path, path + ".old");
            EXPECT_TRUE(file.commit());
            EXPECT_EQ(std::filesystem::status(path).permissions(), std::filesystem::perms(mode));
        }
}

TEST(FileReplacement, ShutsNobodyOut) {
    if (geteuid() != 0) GTEST_SKIP() << "Only the superuser can act for several users.";
    const struct {
        const char* name;
        gid_t group;
        mode_t mode;
        bool isSaverListed;
    } cases[] = {{"of one group", team, 0660, false}, {"of a list", 1000, 0600, true}};
    const std::string folder = platform::toNative(inTestFolder(u"shared"));
    std::filesystem::create_directory(folder);
    chmod(folder.c_str(), 0777);
    std::filesystem::current_path(folder); // the users may not come this way
    for (const auto& [name, group, mode, isSaverListed] : cases) {
        std::ofstream("model") << "old";
        ASSERT_TRUE(chown("model", 1000, group) == 0 && chmod("model", mode) == 0);
        // The attribute as the kernel takes it: a version, then tag, permissions and id, sorted by
        // tag. 6 means reading and writing. User 1002 gets in by name, which the mask must allow
        // as well.
        const struct {
            posix_acl_xattr_header header = {POSIX_ACL_XATTR_VERSION};
            posix_acl_xattr_entry entries[5] = {{ACL_USER_OBJ, 6, 0},
                                                {ACL_USER, 6, 1002},
                                                {ACL_GROUP_OBJ, 0, 0},
                                                {ACL_MASK, 6, 0},
                                                {ACL_OTHER, 0, 0}};
        } list;
        if (isSaverListed && setxattr("model", "system.posix_acl_access", &list, sizeof list, 0) != 0)
            continue;
        // The first to save is not the owner. Whoever saves next must still get in, whoever owns
        // the new file by then.
        for (const uid_t user : {1002, 1000, 1002, 0, 1000})
            EXPECT_TRUE(succeedsInChild([&] { return becomeUser(user) && replaceIn("model", "new"); }))
                << name << ", user " << user;
        FileReplacement unfinished("model");
        const std::filesystem::path draft = unfinished.separateFile();
        std::ofstream(draft) << "new";
        // True if user 1003, without any group, gets at the old file or the draft. The draft is
        // addressed from the current folder, by the last two parts of its path.
        const auto isOpenToOthers = [&] {
            return setgroups(0, nullptr) == 0 && setresuid(1003, 1003, 1003) == 0 &&
                   (access("model", R_OK) == 0 || replaceIn("model", "theirs") ||
                    access((draft.parent_path().filename() / draft.filename()).c_str(), R_OK) == 0);
        };
        EXPECT_FALSE(succeedsInChild(isOpenToOthers)) << name;
        std::filesystem::remove("model");
    }
}

TEST(FileReplacement, RemovesWhatAKilledProcessLeft) {
    const std::string folder = platform::toNative(inTestFolder(u"killed/")), path = folder + "model";
    std::filesystem::create_directory(folder);
    FileReplacement living(path);
    for (int i = 0; i < 3; ++i)
        succeedsInChild([&] {
            FileReplacement files[] = {FileReplacement(path), FileReplacement(path)};
            std::ofstream(files[1].separateFile()) << "half";
            // SIGKILL can't be caught, so no destructor tidies up.
            return std::raise(SIGKILL) == 0;
        });
    EXPECT_EQ(countFiles(folder), 4);
    EXPECT_TRUE(replaceIn(path, "new"));
    // These are the new model and one entry of the living replacement, which goes with its commit.
    EXPECT_EQ(countFiles(folder), 2);
    EXPECT_TRUE(living.write("newer") && living.commit());
    EXPECT_EQ(countFiles(folder), 1);
    EXPECT_EQ(contentOf(platform::fromNative(path)), "newer");
}

TEST(FileReplacement, TakesNothingOfAnotherMachineForAbandoned) {
    const std::string folder = platform::toNative(inTestFolder(u"shared/")), path = folder + "model";
    std::filesystem::create_directory(folder);
    const auto beginElsewhere = [&] {
        // The new namespace gives another host name to the child only. True means that this was
        // not allowed; otherwise the kill below makes the result false.
        if (unshare(CLONE_NEWUTS) != 0 || sethostname("elsewhere", 9) != 0) return true;
        const FileReplacement file(path);
        return std::raise(SIGKILL) == 0;
    };
    if (succeedsInChild(beginElsewhere)) GTEST_SKIP() << "Only the superuser can act for another machine.";
    EXPECT_TRUE(replaceIn(path, "new"));
    EXPECT_EQ(countFiles(folder), 2);
}

TEST(FileReplacement, LeavesTheNextOneAloneOnceItIsDone) {
    const std::string path = platform::toNative(inTestFolder(u"picture"));
    std::optional<FileReplacement> first(path);
    std::ofstream(first->separateFile()) << "first";
    EXPECT_TRUE(first->commit());
    FileReplacement second(path);
    // The destructor runs while second already works on the same path, and must not take its file
    // away.
    first.reset();
    EXPECT_TRUE(second.write("second") && second.commit());
    EXPECT_EQ(contentOf(platform::fromNative(path)), "second");
}
