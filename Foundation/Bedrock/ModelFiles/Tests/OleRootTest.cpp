/*
 * Checks how an OleRoot gives up its storages and its temporary copy, and what describeStg writes
 * to the journal for a pointer chain. The first test counts references on a real storage and makes
 * one deletion fail. The second uses a mapped page as the object pointed to, so that its first
 * word can be any value.
 */
#include "Bedrock/ModelFiles/OleRoot.h"

#include "Bedrock/Diagnostics/Modes/DebugMode.h"
#include "Bedrock/Storage/Files/FileUtil.h"
#include "Platform/Files/CompoundFile.h"
#include "Testing/CommentRecorder.h"
#include "Testing/FileContent.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"

#include <sys/mman.h>

namespace {

TEST(OleRoot, ReleasesEachStorageOnceAndDeletesTheCopy) {
    const AString copy = inTestFolder(u"copy.ozn");
    ASSERT_TRUE(platform::writeCompoundFile(copy, {}));
    IStorage* storage = nullptr;
    ASSERT_EQ(StgOpenStorage(copy, STGM_PRIORITY, &storage), S_OK);
    {
        OleRoot root;
        // One reference for each of the two members set below; the test keeps the one from
        // opening. The final Release gives 0 only if the root released both, and neither twice.
        storage->AddRef();
        storage->AddRef();
        root.rootStg() = root.tempFileRootStg() = storage;
        root.tempFileNameForNonWSFile() = copy;
        // A read-only copy cannot be deleted, so clearTempStorage has to warn. Once it is writable
        // again, the end of the scope must still delete it.
        FileUtil::markFileReadOnly(copy, true);
        const ReportRecorder reports;
        root.clearTempStorage();
        EXPECT_EQ(reports.warnings, std::vector<AString>{u"Failed to delete " + copy});
        FileUtil::markFileReadOnly(copy, false);
    }
    EXPECT_EQ(storage->Release(), 0u);
    EXPECT_FALSE(FileUtil::fileExists(copy));
}

TEST(OleRoot, TracesAChainOfPointersUntilOneIsSuspect) {
    // Like half of all valid addresses, this one has bit 31 set.
    void* const page = mmap(reinterpret_cast<void*>(0x7000'8000'0000), 4096, PROT_READ | PROT_WRITE,
                            MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    ASSERT_NE(page, MAP_FAILED);
    DebugModes::DebugModeManager::getInstance().setMode(u"TestDanglingRootStorage", true);
    const struct {
        std::uintptr_t next;
        int depth;
        // The ending depends on depth as well as on the value: zero is named at depth 3 but not at
        // 4, and 0x10001 is called odd at 3 but passes at 2.
        const char* end;
    } cases[] = {{0, 4, ""},           {0, 3, " ohNULL"}, {8, 4, " CORRUPTlo"}, {1ull << 47, 4, " CORRUPThi"},
                 {0x10001, 3, " ODD"}, {0x10001, 2, ""}};
    // The number in the text counts the calls of describeStg and starts at 1, so an earlier call
    // in the same process would shift it.
    int count = 0;
    for (const auto& [next, depth, end] : cases) {
        *static_cast<std::uintptr_t*>(page) = next;
        const CommentRecorder journal;
        describeStg(u"root", page, depth);
        EXPECT_EQ(journal.comments.at(0),
                  AString().format("0x%06x root 0x%p->0x%016X%s", ++count, page, next, end));
    }
}

} // namespace
