/*
 * Checks the reduced copies that an image keeps for being drawn small: how many there are, which
 * one a destination gets, and who computes them when the thread pool is free or full. The fixture
 * observes ViewRedrawEvent and counts the events, which tell the tests that a set of levels made
 * in parallel is finished. Striped images make the state of a level readable from a single pixel.
 */
#include "Bedrock/Raster/Tests/RasterTest.h"
#include "Bedrock/Raster/ViewRedrawEvent.h"
#include "Bedrock/Tasks/Pool/Tests/TestTask.h"
#include "Pictor/Images/Image.h"
#include "Pictor/Images/ImageRep.h"

namespace {

using Pictor::Size2i;

// Handed to the loader and compared in handleEvent as a mere address; there is no window behind
// it, so it must not be dereferenced.
MFCView* const view = reinterpret_cast<MFCView*>(0x1000);

class ImageLODs : public RasterTest, private EventObserver<ConstEventPolicy> {
protected:
    ImageLODs() { ViewRedrawEvent::getDispatcherStatic().registerObserver(m_id, this); }
    ~ImageLODs() override { ViewRedrawEvent::getDispatcherStatic().unregisterObserver(m_id, this); }

    // Picking the even columns gives black, resampling gives gray.
    static Owner<ARasterImage> stripes(int width, int height) {
        Pixels pixels = filled(width, height, black);
        for (auto& row : pixels)
            for (std::size_t x = 1; x < row.size(); x += 2) row[x] = white;
        return makeOwner<ARasterImage>(newBitmap(pixels));
    }

    // Reads one channel of a gray pixel. At half size, column 20 covers source columns 40 and 41,
    // black and white: picking column 40 gives 0, averaging gives (0 + 255) / 2, cut to 127.
    static int levelDrawnAtHalfSize(ARasterImage& image) {
        Canvas canvas(filled(image.getWidth() / 2, image.getHeight() / 2, 0));
        image.draw(&canvas.dc, {0, 0, image.getWidth() / 2, image.getHeight() / 2}, wholeOf(image),
                   /*opaqueRuns=*/false);
        return int(GetPixel(canvas.dc.m_hDC, 20, 20) & 255);
    }

    // The event is reset manually, so one SetEvent releases all the waiting tasks. It is set after
    // initLODLoader returns: a loader that waited for a free worker would hang here.
    static void makeWhileWorkersAreBusy(ARasterImage& image) {
        CEvent mayEnd(false, true);
        std::vector<std::unique_ptr<TestTask>> others;
        while (!ManageThreadPool::singleton().isFull()) {
            others.push_back(std::make_unique<TestTask>([&mayEnd] { Task::awaitEvent(mayEnd); }));
            others.back()->launchAnywhere();
        }
        image.initLODLoader(view, /*parallel=*/true);
        mayEnd.SetEvent();
    }

    // Atomic because a worker's event can arrive while the test's thread reads the count.
    std::atomic<int> m_redraws = 0;

private:
    AString getObserverName() const override { return "ImageLODs"; }
    void handleEvent(const ConstEvent& event) override {
        EXPECT_EQ(static_cast<const ViewRedrawEvent&>(event).getMFCView(), view);
        ++m_redraws;
    }

    const ObserverId m_id = ObserverId::generateGenericObserverId();
};

TEST_F(ImageLODs, HalvesDownToASideOf64) {
    const auto image = stripes(1024, 768);
    image->initLODLoader(view, /*parallel=*/false);
    // The levels are 512x384, 256x192 and 128x96; the next, 64x48, would have a side below 64.
    ASSERT_EQ(image->getNumOfLods(), 3);
    EXPECT_EQ(image->getCurrentLodImage(0)->rep()->size(), (Size2i{512, 384}));
    EXPECT_EQ(image->getCurrentLodImage(2)->rep()->size(), (Size2i{128, 96}));
    EXPECT_EQ(levelDrawnAtHalfSize(*image), 127);
    EXPECT_EQ(m_redraws, 0);

    // A level must be at least as large as the destination in both directions: 513 columns exceed
    // the 512 of level 0, so the answer is -1, no level. The sign of a height is ignored, and an
    // empty destination gets -1 too.
    const std::pair<CRect, int> levels[] = {{{0, 0, 513, 100}, -1}, {{0, 0, 512, 384}, 0},
                                            {{0, 0, 256, -100}, 1}, {{0, 0, 128, 96}, 2},
                                            {{0, 0, 1, 1}, 2},      {{0, 0, 0, 5}, -1}};
    for (const auto& [destination, level] : levels)
        EXPECT_EQ(image->getCurrentLod(destination, wholeOf(*image)), level);

    const auto narrow = stripes(127, 500);
    narrow->initLODLoader(view, /*parallel=*/false);
    EXPECT_EQ(narrow->getNumOfLods(), 0);
}

TEST_F(ImageLODs, AWorkerRefinesTheLevelsWhileTheyAreDrawn) {
    const auto image = stripes(1024, 768);
    image->initLODLoader(view, /*parallel=*/true);
    EXPECT_EQ(image->getNumOfLods(), 3);
    while (m_redraws == 0) {
        // Until the redraw, a level may hold the picked columns or the averaged ones, and drawing
        // has to work with both.
        ASSERT_THAT(levelDrawnAtHalfSize(*image), testing::AnyOf(0, 127));
        DeleteObject(image->getHBITMAP({0, 0, 100, 70}, /*transparency=*/true));
    }
    EXPECT_EQ(levelDrawnAtHalfSize(*image), 127);
}

TEST_F(ImageLODs, ATaskRefinesThemItselfWhileAllOtherWorkersAreBusy) {
    const auto image = stripes(1024, 768);
    TestTask maker([&image] { makeWhileWorkersAreBusy(*image); });
    maker.launchAnywhere();
    maker.awaitResults();
    EXPECT_EQ(levelDrawnAtHalfSize(*image), 127);
    EXPECT_EQ(m_redraws, 1);
}

TEST_F(ImageLODs, AThreadOfTheApplicationDoesSoWithoutWaitingForAWorker) {
    const auto image = stripes(1024, 768);
    std::thread([&image] { makeWhileWorkersAreBusy(*image); }).join();
    EXPECT_EQ(levelDrawnAtHalfSize(*image), 127);
    EXPECT_EQ(m_redraws, 1);
}

TEST_F(ImageLODs, MakingThemAgainAndDeletingTheImageWaitForTheWorker) {
    auto image = stripes(1024, 768);
    image->initLODLoader(view, /*parallel=*/true);
    image->createLod();
    image->createLod();
    image.destroy();
    // One event for each of the three makings. None is lost, because each step waits for the
    // worker that the step before it started.
    EXPECT_EQ(m_redraws, 3);
}

TEST_F(ImageLODs, AnotherImageDropsTheLevelsOfTheOldOne) {
    const auto image = stripes(512, 512);
    image->initLODLoader(view, /*parallel=*/true);
    ASSERT_TRUE(image->openImage(
        pngOf(Pictor::RgbGrayModel(), 512, Pictor::Rows(512, Pictor::Bytes(512, 77))), nullptr, nullptr));
    // Levels left over from the stripes would give 0 or 127 here.
    EXPECT_EQ(levelDrawnAtHalfSize(*image), 77);
}

} // namespace
