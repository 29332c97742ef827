/*
 * Checks that a creation leaves either the whole new content or exactly what was there before.
 * Most tests open a creation in an inner block, write through `getFile`, and look at the disk
 * after the block, when the destructor has undone whatever was not committed. Others interfere in
 * between: a full disk, a killed process, a second creation of the same path, or a change to the
 * old file. `countFiles` then shows whether a draft was left behind.
 */
#include "Bedrock/Storage/Files/TentativeCreation.h"

#include "Bedrock/Storage/Files/FileUtil.h"
#include "Platform/Files/FileSystem.h"
#include "Platform/Files/Paths.h"
#include "Testing/FileContent.h"
#include "Testing/FullDisk.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"
#include "Testing/ThrownCause.h"

#include <csignal>
#include <filesystem>
#include <sys/wait.h>
#include <unistd.h>

namespace {

// The listing includes the entries `.` and `..`, which are taken off again. The folder has to
// exist.
int countFiles(const AString& folder) {
    Arr<AString> names;
    FileUtil::listFileNames(folder, u"*", names);
    return names.size() - 2;
}

TEST(TentativeDirectoryCreation, RemovesOnlyTheFolderThatItMadeAndStillOwns) {
    const AString made = inTestFolder(u"made"), other = inTestFolder(u"other");
    {
        TentativeDirectoryCreation heir(other);
        {
            const TentativeDirectoryCreation first(made);
            EXPECT_TRUE(first.isNewDirectory());
            // This object finds the folder already there. It is destroyed at the end of the
            // statement and must not take the folder with it.
            EXPECT_FALSE(TentativeDirectoryCreation(made).isNewDirectory());
            // Undoes `other` and takes over `made`. `first` is const but loses its path all the
            // same, since `m_path` is mutable; without that its destructor would remove the folder
            // at the end of this block.
            heir = first;
        }
        // Assignment starts by undoing the target, so assigning an object to itself must be
        // recognised, or the folder would be removed here.
        heir = *&heir;
        EXPECT_TRUE(FileUtil::dirExists(made));
        EXPECT_FALSE(FileUtil::dirExists(other));
    }
    EXPECT_FALSE(FileUtil::dirExists(made));

    DWORD error = 1;
    // Only one level is created, and the parent `made` is gone by now.
    EXPECT_FALSE(TentativeDirectoryCreation(made + u"\\child").done(&error));
    EXPECT_EQ(error, ERROR_PATH_NOT_FOUND);
    writeContent(other, "");
    EXPECT_FALSE(TentativeDirectoryCreation(other).done(&error));
    EXPECT_EQ(error, 0u);
}

TEST(TentativeFileCreation, AFullDiskLeavesTheOldFile) {
    const CString folder = inTestFolder(u"model"), path = folder + u"\\contents.dat";
    FileUtil::createDirectory(folder);
    writeContent(path, "old content");
    platform::makePrivate(path);
    {
        // The limit of 2 bytes is less than the 3 that are written, so the failure shows in
        // `Write`, before any commit.
        const FullDisk disk(2);
        TentativeFileCreation file(path);
        EXPECT_EQ(thrownCause<CFileException>([&] { file.getFile()->Write("new", 3); }),
                  CFileException::diskFull);
    }
    EXPECT_EQ(contentOf(path), "old content");
    {
        // A reader that denies writing is enough to have the creation refused at the start, not
        // only at the commit.
        const CFile held(path, CFile::modeRead | CFile::shareDenyWrite);
        EXPECT_FALSE(TentativeFileCreation(path).ok());
    }
    {
        TentativeFileCreation file(path);
        file.getFile()->Write("new", 3);
        // `commitContents` was not called before; committing the creation alone has to be enough.
        file.commitCreation();
    }
    EXPECT_EQ(contentOf(path), "new");
    // The new file is a different one on disk, so the access rights of the old one must have been
    // carried over.
    EXPECT_TRUE(isPrivate(path));
    EXPECT_EQ(countFiles(folder), 1);
}

TEST(TentativeFileCreation, LeavesTheReasonOfAFailureAsTheLastError) {
    const CString held = inTestFolder(u"held.ozn"), readOnly = inTestFolder(u"read-only.ozn");
    writeContent(readOnly, "old");
    SetFileAttributesW(readOnly, FILE_ATTRIBUTE_READONLY);
    // Not committed, so the path stays taken for the first case below.
    const TentativeFileCreation holder(held);
    const struct {
        CString path;
        DWORD error;
    } cases[] = {
        {held, ERROR_SHARING_VIOLATION},
        {readOnly, ERROR_ACCESS_DENIED},
        {inTestFolder(u""), ERROR_ACCESS_DENIED},
        {u"/dev/null", ERROR_ACCESS_DENIED},
        {inTestFolder(u"missing\\new.ozn"), ERROR_PATH_NOT_FOUND},
        {inTestFolder(AString(u'x', MAX_PATH)), ERROR_FILENAME_EXCED_RANGE},
    };
    const ReportRecorder reports;
    for (const auto& test : cases) {
        // Cleared so that an error left by the previous case cannot pass for the expected one.
        SetLastError(ERROR_SUCCESS);
        EXPECT_FALSE(TentativeFileCreation(test.path).ok());
        // The temporary object has been destroyed by now, so its destructor must not change the
        // last error either.
        EXPECT_EQ(GetLastError(), test.error) << testing::PrintToString(AString(test.path));
    }
}

TEST(TentativeFileCreation, TheOldFileStaysWholeUntilTheNewOneIsCommitted) {
    const CString folder = inTestFolder(u"model"), path = folder + u"\\contents.dat";
    FileUtil::createDirectory(folder);
    writeContent(path, "old");
    // Resembles the name of a draft without being one. Clearing away old drafts must leave it, and
    // it is included in the counts below.
    writeContent(path + u".newest.tmp", "not a draft");
    const pid_t child = fork();
    if (child == 0) {
        TentativeFileCreation file(path);
        file.getFile()->Write("half", 4);
        file.commitContents();
        // SIGKILL ends the process without running destructors, so the finished draft stays on
        // disk.
        std::raise(SIGKILL);
    }
    waitpid(child, nullptr, 0);
    EXPECT_EQ(contentOf(path), "old");
    EXPECT_EQ(countFiles(folder), 3);
    {
        TentativeFileCreation file(path);
        // Still 3, because the new creation has removed the abandoned draft and added its own: the
        // old file, `newest.tmp` and one draft.
        EXPECT_EQ(countFiles(folder), 3) << "the draft of the killed process is gone";
        EXPECT_FALSE(TentativeFileCreation(path).ok());
        file.getFile()->Write("new", 3);
        file.commitContents();
        EXPECT_EQ(contentOf(path), "old");
        file.commitCreation();
        // The commit frees the path although `file` is still alive. This second creation is not
        // committed, so it is undone at once and must leave the new content.
        EXPECT_TRUE(TentativeFileCreation(path).ok());
    }
    EXPECT_EQ(contentOf(path), "new");
    EXPECT_EQ(countFiles(folder), 2);
}

// Where there was no file, the new one is written at the path itself and is visible to others
// before the commit. `m_formerFile` keeps it open after `commitContents` has closed `m_file`, so
// another creation is still refused, while copying it is allowed.
TEST(TentativeFileCreation, ANewFileIsNotGivenToAnotherCreationBeforeItIsCommitted) {
    const CString path = inTestFolder(u"new.ozn");
    for (const bool commits : {false, true}) {
        {
            TentativeFileCreation file(path);
            file.getFile()->Write("new", 3);
            file.commitContents();
            EXPECT_FALSE(TentativeFileCreation(path).ok());
            EXPECT_TRUE(CopyFileW(path, inTestFolder(u"copy"), /*failIfExists=*/false));
            if (commits) file.commitCreation();
        }
        EXPECT_EQ(contentOf(path), commits ? "new" : "(none)");
    }
}

TEST(TentativeFileCreation, LeavesTheDraftOfANameInAnotherLetterCase) {
    const CString lower = inTestFolder(u"plan.ozn"), upper = inTestFolder(u"Plan.ozn");
    // Written under native names, because two files that differ only in letter case are needed
    // side by side.
    for (const char* const name : {"plan.ozn", "Plan.ozn"})
        std::ofstream(platform::toNative(GetTempPathW()) + name) << "old";
    TentativeFileCreation first(upper);
    first.getFile()->Write("new", 3);
    first.commitContents();
    // Starts and commits while the draft of `Plan.ozn` is waiting. If it took that draft for an
    // abandoned one of its own, the next commit would have nothing to put in place.
    TentativeFileCreation(lower).commitCreation();
    first.commitCreation();
    EXPECT_EQ(contentOf(upper), "new");
}

TEST(TentativeFileCreation, LeavesAFileThatWasMarkedReadOnlyMeanwhile) {
    const CString path = inTestFolder(u"released.ozn");
    writeContent(path, "old");
    TentativeFileCreation file(path);
    // The constructor has already accepted the file, so the commit itself must look at the mark
    // again.
    ASSERT_TRUE(SetFileAttributesW(path, FILE_ATTRIBUTE_READONLY));
    EXPECT_EQ(thrownCause<CFileException>([&] { file.commitCreation(); }), CFileException::accessDenied);
    EXPECT_EQ(contentOf(path), "old");
}

TEST(TentativeFileCreation, KeepsTheAccessRightsOfAFileThatIsRenamedMeanwhile) {
    const CString path = inTestFolder(u"model.ozn");
    writeContent(path, "old");
    const std::filesystem::path native = platform::toNative(path);
    constexpr std::filesystem::perms ofATeam{0664};
    std::filesystem::permissions(native, ofATeam);
    TentativeFileCreation file(path);
    // The path no longer names the old file at the commit, so its access rights cannot be looked
    // up there by then.
    std::filesystem::rename(native, native.string() + ".old");
    file.commitCreation();
    EXPECT_EQ(std::filesystem::status(native).permissions(), ofATeam);
}

TEST(TentativeFileCreation, KeepsANameThatIsNotUtf8) {
    const CString folder = inTestFolder(u"model\\");
    FileUtil::createDirectory(folder);
    // The single byte FC is `ü` in Latin-1 but not valid UTF-8. The creation has to find this file
    // under its Unicode name and replace it under its native one; a second file with the name in
    // UTF-8 would make the count 2.
    const std::string native = platform::toNative(folder) + "M\xFCller.ozn";
    std::ofstream(native) << "old";
    TentativeFileCreation file(folder + u"M\u00FCller.ozn");
    file.getFile()->Write("new", 3);
    file.commitCreation();
    EXPECT_TRUE(std::filesystem::exists(native));
    EXPECT_EQ(contentOf(folder + u"M\u00FCller.ozn"), "new");
    EXPECT_EQ(countFiles(folder), 1);
}

// The new content must replace the target, not the link: putting the draft in the place of the
// link would leave the target old and turn the link into an ordinary file.
TEST(TentativeFileCreation, WritesThroughASymbolicLink) {
    const CString target = inTestFolder(u"target.dat"), link = inTestFolder(u"link.dat");
    writeContent(target, "old");
    std::filesystem::create_symlink("target.dat", platform::toNative(link));
    for (const bool commits : {false, true}) {
        {
            TentativeFileCreation file(link);
            file.getFile()->Write("new", 3);
            if (commits) file.commitCreation();
        }
        EXPECT_EQ(contentOf(target), commits ? "new" : "old");
        EXPECT_TRUE(std::filesystem::is_symlink(platform::toNative(link)));
    }
}

TEST(TentativeStreamCreation, TheOwnerDecidesWhichFilesStay) {
    const CString folder = inTestFolder(u"model\\");
    {
        OwnerArr<TentativeFileCreation> files;
        TentativeStreamCreation streams(folder, files);
        // The folder does not exist yet. A creation that fails must not be left in `files`, where
        // the later index 0 would meet it.
        EXPECT_EQ(thrownCause<CArchiveException>([&] { streams.createOne(u"a"); }),
                  CArchiveException::genericException);
        EXPECT_TRUE(files.empty());
        FileUtil::createDirectory(folder);
        writeContent(folder + u"twice", "old");
        // The second request for `twice` comes while the first is still open, and must give a file
        // to write to instead of being refused.
        for (const TCHAR* name : {u"kept", u"twice", u"undone", u"twice"})
            streams.createOne(name)->Write("new", 3);
        TentativeStreamCreation moved(std::move(streams));
        EXPECT_FALSE(streams.getLastFile());
        // Only closes the files. Which of them stay is settled by `commitCreation` on the objects
        // in `files`: `kept` is committed below, and the others are undone when `files` is
        // destroyed at the end of the block.
        moved.commitAllContents();
        EXPECT_FALSE(moved.getLastFile());
        files[0]->commitCreation();
    }
    EXPECT_EQ(contentOf(folder + u"kept"), "new");
    EXPECT_EQ(contentOf(folder + u"twice"), "old");
    EXPECT_EQ(countFiles(folder), 2);
}

} // namespace
