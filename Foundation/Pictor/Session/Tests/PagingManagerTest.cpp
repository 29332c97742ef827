/*
 * Tests paging and job scheduling against real files in the temporary folder. The `PagingFile`
 * tests check how freed space is merged and handed back, the `PagingManager` tests how pages find
 * room across gaps and files, and the `JobManager` tests how many tiles a job is granted. Sizes
 * are tiny or round, so that each expected number can be worked out by hand.
 */
#include "Pictor/Session/PagingManager.h"
#include "Pictor/Session/Exceptions.h"
#include "Pictor/Session/WindowsRunTime.h"
#include "Platform/Files/Paths.h"

#include <gmock/gmock.h>
#include <memory>

using namespace Pictor;
using testing::ElementsAre;
using testing::Pair;

namespace {

FileSpecifier pagingFile(const char16_t* name = u"pages") {
    return FileSpecifier(StringBuffer(std::u16string(GetTempPathW().GetString()) + name));
}

// A job of one band.
class FakeJob : public Job {
public:
    FakeJob(JobManager& manager, int tilesPerBand) : m_tilesPerBand(tilesPerBand) { setManager(manager); }
    // A tile is 64 KB, so a tile memory of n * 64 kilobytes has room for n tiles.
    std::size_t tileBytes() const override { return 65536; }
    BandExtent bandExtent() const override { return {3, m_tilesPerBand}; }
    bool isReversed() const override { return false; }
    void progress(int&, int&) const override {}

private:
    const int m_tilesPerBand;
};

} // namespace

TEST(PagingFile, MergesWhatIsFreed) {
    WindowsRunTime runTime;
    PagingFile file(runTime, pagingFile(), 100);
    // The three lie at 0, 10 and 30, which leaves 40 free from 60 on; a request for 41 must
    // therefore fail.
    const auto first = file.allocate(10), second = file.allocate(20), third = file.allocate(30);
    EXPECT_FALSE(file.allocate(41));
    file.free(*second, 20);
    EXPECT_THAT(file.freeExtents(), ElementsAre(Pair(10, 20), Pair(60, 40)));
    // 0 to 10 touches the gap from 10 to 30, and the two become one extent.
    file.free(*first, 10);
    EXPECT_THAT(file.freeExtents(), ElementsAre(Pair(0, 30), Pair(60, 40)));
    // 30 to 60 touches free space on both sides, so three extents become one.
    file.free(*third, 30);
    EXPECT_THAT(file.freeExtents(), ElementsAre(Pair(0, 100)));
}

TEST(PagingFile, GivesTheSpaceOfLargePicturesBack) {
    struct : WindowsRunTime {
        // Records the ranges and leaves the file alone, so the test sees just what would be given
        // back.
        void discardBytes(FileId, std::int64_t offset, std::int64_t bytes) override {
            discarded.emplace_back(offset, bytes);
        }
        std::vector<std::pair<std::int64_t, std::int64_t>> discarded;
    } runTime;
    constexpr std::int64_t MB = 1 << 20;
    PagingFile file(runTime, pagingFile(), 128 * MB);
    // In megabytes, `small` takes 0 to 63, `first` 63 to 71 and `second` 71 to 77.
    const auto small = file.allocate(63 * MB), first = file.allocate(8 * MB), second = file.allocate(6 * MB);
    file.free(*second, 6 * MB);
    // Free space now starts at 71. The step from 72 to 80 is wholly free, but `first` still uses
    // part of 64 to 72. The exchange also empties the record for the next check.
    EXPECT_THAT(std::exchange(runTime.discarded, {}), ElementsAre(Pair(72 * MB, 8 * MB)));
    file.free(*first, 8 * MB);
    // With free space from 63 on, the step from 64 to 72 has become free as well.
    EXPECT_THAT(std::exchange(runTime.discarded, {}), ElementsAre(Pair(64 * MB, 8 * MB)));
    file.free(*small, 63 * MB);
    // The whole file is free now, yet nothing below 64 MB is expected to be discarded.
    EXPECT_THAT(runTime.discarded, ElementsAre());
}

TEST(PagingManager, UsesEveryFreePlace) {
    WindowsRunTime runTime;
    TemporaryPagingAndJobManager manager(runTime);
    // Sixteen bytes hold exactly four pages of 4 bytes, so later writes can only go where a page
    // was released.
    ASSERT_TRUE(manager.addPagingFile(pagingFile(), 16));
    const PageVolume volume = manager.createVolume(4);
    PageId pages[4];
    for (PageId& page : pages) page = manager.pageId(volume, 0, 0);
    manager.writePages(volume, pages, 4, "aaaabbbbccccdddd");
    // Releasing pages 0 and 2 leaves two gaps that do not touch.
    for (const int released : {0, 2}) {
        manager.releasePage(volume, pages[released]);
        pages[released] = manager.pageId(volume, 0, 0);
    }
    const PageId apart[] = {pages[2], pages[0]};
    // One write of 8 bytes has to be split over both gaps. The pages are passed in reverse, so
    // "yyyy" belongs to page 2 and "xxxx" to page 0, as the read in page order shows.
    manager.writePages(volume, apart, 2, "yyyyxxxx");
    char pixels[] = "----------------";
    manager.readPages(volume, 4, pages, pixels);
    EXPECT_STREQ(pixels, "xxxxbbbbyyyydddd");
}

TEST(PagingManager, ThrowsWhenNoFileHasRoom) {
    struct Provider : PagingFileProviderInterface {
        bool providePagingFile(std::uint64_t bytes, FileSpecifier& file, std::int64_t& size) override {
            file = pagingFile(u"more");
            size = std::int64_t(bytes);
            // Agrees on the first call only, with a file just large enough for the request.
            return calls++ == 0;
        }
        int calls = 0;
    } provider;
    WindowsRunTime runTime;
    TemporaryPagingAndJobManager manager(runTime);
    manager.setPagingFileProvider(&provider);
    const auto write = [&] {
        const PageVolume volume = manager.createVolume(4);
        manager.writePage(volume, manager.pageId(volume, 0, 0), "abcd");
    };
    // This page is never released, so it fills the only file and the second write has to ask the
    // provider again.
    write();
    try {
        write();
        // Reached only if the second write does not throw.
        FAIL();
    } catch (SystemException* exception) {
        const OwnedPictorException owned(exception);
    }
    // One call supplied the file and one was refused.
    EXPECT_EQ(provider.calls, 2);
}

TEST(PagingManager, AsksForMoreFilesWhileTheyAreTooSmall) {
    struct Provider : PagingFileProviderInterface {
        bool providePagingFile(std::uint64_t, FileSpecifier& file, std::int64_t& size) override {
            file = pagingFile(u"small");
            // Every file holds a single page whatever was asked for, so the 12 bytes below need
            // three files and three calls.
            size = 4;
            return true;
        }
    } provider;
    WindowsRunTime runTime;
    TemporaryPagingAndJobManager manager(runTime);
    manager.setPagingFileProvider(&provider);
    const PageVolume volume = manager.createVolume(4);
    const PageId pages[] = {manager.pageId(volume, 0, 0), manager.pageId(volume, 0, 1),
                            manager.pageId(volume, 0, 2)};
    manager.writePages(volume, pages, 3, "aaaabbbbcccc");
    char pixels[] = "------------";
    manager.readPages(volume, 3, pages, pixels);
    EXPECT_STREQ(pixels, "aaaabbbbcccc");
}

TEST(JobManager, GrantsAsMuchOfABandAsThereIsRoomFor) {
    const struct {
        int free, granted;
    } cases[] = {{10, 10}, {4, 4}, {3, 3}, {2, 2}, {1, 1}, {0, 1}};
    for (const auto& [free, granted] : cases) {
        WindowsRunTime runTime;
        TemporaryPagingAndJobManager manager(runTime);
        // Room for 20 tiles, of which `other` takes all but `free`.
        manager.setTileMemory(20 * 64);
        FakeJob other(manager, 20 - free), job(manager, 10);
        other.beginWork();
        // A job gets what is left of the 10 tiles it wants, but at least one: with 4 free it gets
        // 4, and with none free still 1. The number streamed out names the failing case.
        EXPECT_EQ(job.beginWork().tileCount, granted) << free;
    }
}

TEST(JobManager, NeverLetsJobsOfOneThreadWait) {
    WindowsRunTime runTime;
    TemporaryPagingAndJobManager manager(runTime);
    // Room for one tile, while each of five jobs wants 100.
    manager.setTileMemory(64);
    std::vector<std::unique_ptr<FakeJob>> jobs;
    for (int i = 0; i < 5; ++i) jobs.push_back(std::make_unique<FakeJob>(manager, 100));
    // All five hold their grants at once on this thread. If one had to wait, no `endWork` could
    // ever follow, and the test would hang.
    for (const auto& job : jobs) {
        const TileGrant& grant = job->beginWork();
        ASSERT_GE(grant.tileCount, 1);
        // Writes every byte of the grant, so the memory must really be there for its full stated
        // size.
        std::fill_n(grant.base, std::size_t(grant.tileCount) * grant.bytesPerTile, std::byte(1));
    }
    // What a job has given back goes to the next one that needs it.
    for (const auto& job : jobs) job->endWork();
    EXPECT_EQ(FakeJob(manager, 1).beginWork().tileCount, 1);
}
