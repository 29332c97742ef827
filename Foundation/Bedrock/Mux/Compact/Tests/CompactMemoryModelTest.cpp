/*
 * Tests the model itself: how its file is made and grows, what a full disk or missing folder does,
 * and how windows are fitted, kept idle and taken again. FullDisk caps the space so that growth
 * fails at a known size. Failures are checked by the path that the exception names, and the store
 * must remain usable after them.
 */
#include "Bedrock/Diagnostics/Exceptions/ArchiveException.h"
#include "Bedrock/Mux/Compact/CompactMemoryView.h"
#include "Bedrock/Mux/Compact/Tests/CompactStore.h"
#include "Testing/FullDisk.h"
#include "Testing/ReportRecorder.h"
#include "Testing/ThrownCause.h"

namespace {

using CompactMemoryModelTest = CompactStoreTest;

TEST_F(CompactMemoryModelTest, GrowsByDoublingOrByAsLittleAsTheDiskAllows) {
    CompactMemoryModel model(0);
    EXPECT_TRUE(isPrivate(model.path()));
    model.guaranteeMappingSize(9 * MiB, 1);
    // Doubled from 2 MiB through 4 and 8 until 9 MiB fit.
    EXPECT_EQ(model.getMappingSize(), 16 * MiB);
    const FullDisk disk(21 * MiB);
    model.guaranteeMappingSize(17 * MiB, 1);
    // Doubling to 32 MiB would exceed the disk, so the file grows only to the next multiple of 2
    // MiB. Asking for less afterwards does not shrink it.
    EXPECT_EQ(model.getMappingSize(), 18 * MiB);
    model.resizeMapping(2 * MiB);
    EXPECT_EQ(model.getMappingSize(), 18 * MiB);
    EXPECT_EQ(thrownCause<Archive::Exception>([&] { model.reserveFileSpace(257 * MiB); }),
              Archive::CorruptData);
}

TEST_F(CompactMemoryModelTest, AFullDiskLeavesTheStoreUsable) {
    const auto model = std::make_shared<CompactMemoryModel>(0);
    CompactMemoryLocator locator;
    locator.attach(model);
    const std::string payload = randomBytes(3 * MiB);
    const CompactMemoryGenericPointer pointer = store(locator, payload);
    const FullDisk disk(5 * MiB);
    // The second attempt must fail just like the first, which may leave nothing half done.
    for (int attempt = 0; attempt < 2; ++attempt)
        EXPECT_EQ(pathOfFailure([&] { store(locator, payload); }), model->path());
    locator.dropView();
    EXPECT_TRUE(fetch(locator, pointer) == payload);
    // Fits only if the failed attempts did not use up the room that is left.
    EXPECT_EQ(fetch(locator, store(locator, "small")), "small");
}

TEST_F(CompactMemoryModelTest, AFileThatCannotBeMadeOrOpenedIsAnExceptionAndLeavesNothing) {
    const AString missing = folder + u"missing";
    EXPECT_EQ(pathOfFailure([&] { CompactMemoryModel(missing, 0); }), missing);
    // Less than the 2 MiB with which a new file starts.
    const FullDisk disk(MiB);
    EXPECT_FALSE(pathOfFailure([] { CompactMemoryModel(0); }).isEmpty());
    EXPECT_EQ(fileCount(), 0);
}

TEST_F(CompactMemoryModelTest, LiesInTheTemporaryFolderIfItsOwnIsGone) {
    // Leaves the model without the folder in which it would make its file.
    std::filesystem::remove(platform::toNative(folder));
    EXPECT_TRUE(isPrivate(CompactMemoryModel(0).path()));
}

TEST_F(CompactMemoryModelTest, AWindowNeverShrinksAndEndsWithTheFile) {
    CompactMemoryModel model(0);
    model.resizeMapping(8 * MiB);
    auto view = std::make_shared<CompactMemoryView>(model);
    view->reopenView(0, 4 * MiB);
    // The window keeps its 4 MiB although 2 are needed, so it has to start at 4 MiB to end with
    // the file at 8.
    view->reopenView(6 * MiB, 2 * MiB);
    EXPECT_EQ(view->window().fileOffset, 4 * MiB);
    EXPECT_EQ(view->window().size, 4 * MiB);

    model.recycleView(view);
    ASSERT_TRUE(model.takeIdleView(view));
    model.recycleView(view);
    model.resizeMapping(10 * MiB);
    // The idle window was mapped before the file grew and is not handed out again.
    EXPECT_FALSE(model.takeIdleView(view));
    EXPECT_EQ(pathOfFailure([&] { model.fitWindow(0, 12 * MiB); }), model.path());
}

TEST_F(CompactMemoryModelTest, KeepsTheLastEightWindowsForOtherTasks) {
    CompactMemoryModel model(0);
    std::vector<const CompactMemoryView*> recycled;
    std::shared_ptr<CompactMemoryView> views[9], taken;
    for (auto& view : views) {
        view = std::make_shared<CompactMemoryView>(model);
        view->reopenView(0, 2 * MiB);
        // Newest first, the order in which they should come back. The ninth entry, the first
        // window recycled, is the one that is dropped.
        recycled.insert(recycled.begin(), view.get());
    }
    for (auto& view : views) model.recycleView(view);
    for (int i = 0; i < 8; ++i, taken.reset()) {
        ASSERT_TRUE(model.takeIdleView(taken));
        EXPECT_EQ(taken.get(), recycled[i]) << i;
    }
    EXPECT_FALSE(model.takeIdleView(taken));
}

TEST_F(CompactMemoryModelTest, TheFileHasNoNameButAPath) {
    const CompactMemoryModel model(0);
    // The folder lists no file while the model lives, yet its path can still be opened.
    EXPECT_EQ(fileCount(), 0);
    EXPECT_EQ(contentOf(model.path()).size(), 2 * MiB);
}

TEST(CompactMemoryManagerException, NamesTheDrive) {
    // Without a letter before a colon there is no drive to name, and question marks take its
    // place.
    for (const auto& [path, drive] : {std::pair(u"D:\\a", u" D: "), {u":a", u" ??? "}, {u"a", u" ??? "}}) {
        CompactMemoryManagerException failure;
        failure.m_text = path;
        failure.m_error = ERROR_TOO_MANY_OPEN_FILES;
        TCHAR message[300];
        UINT help = 0;
        ASSERT_TRUE(failure.GetErrorMessage(message, 300, &help));
        EXPECT_TRUE(wcsstr(message, drive)) << readable(message);
        EXPECT_TRUE(wcsstr(message, u"Too many files are open.")) << readable(message);
        EXPECT_EQ(help, 40701u);
        // A buffer without room even for the terminator is refused.
        EXPECT_FALSE(failure.GetErrorMessage(message, 0));
    }
}

} // namespace
