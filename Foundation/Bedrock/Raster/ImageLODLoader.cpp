// The levels of detail of an ARasterImage: how they are made, and how one is chosen.
#include "Bedrock/Raster/ImageLODLoader.h"

#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Raster/ARasterImage.h"
#include "Bedrock/Raster/ImageFiles.h"
#include "Bedrock/Raster/ViewRedrawEvent.h"
#include "Bedrock/Tasks/Threads/MainThreadInfo.h"
#include "Bedrock/Tasks/Timing/CostAccumulation.h"
#include "Pictor/Images/Image.h"
#include "Pictor/Images/ImageRep.h"
#include "Pictor/Pipeline/FilterFactory.h"

#include <bit>

using Pictor::ResampleKernel;

namespace {

// How often the value can be halved before it is 1.
int halvingsOf(unsigned value) { return int(std::bit_width(value)) - 1; }

// Counts the levels that keep the shorter side at 64 pixels or more. For 1000 x 600, 600 / 64 is
// 9, which can be halved 3 times, so the levels are 500 x 300, 250 x 150 and 125 x 75. A shorter
// side below 128 gives no level; below 64 the quotient is 0 and halvingsOf returns -1, hence the
// lower bound of 0.
int levelCountOf(const Pictor::Image& image) {
    constexpr unsigned smallestSide = 64;
    const Pictor::Size2i size = image.rep()->size();
    return std::max(halvingsOf(unsigned(std::min(size.width, size.height)) / smallestSide), 0);
}

// Makes one level from the level before it, with odd sides rounded down. Bitonal images and models
// that cannot be scaled override the kernel of the caller, so for them both passes of a parallel
// task pick nearest pixels. Null means that no scale filter could be made.
Owner<Pictor::Image> halved(const Pictor::Image& image, ResampleKernel kernel) {
    Pictor::ImageRep& pixels = *image.rep();
    const Pictor::Size2i size = pixels.size();
    if (pixels.dataModel()->kind() == Pictor::ModelKind::Bitonal || !Pictor::canScale(*pixels.dataModel()))
        kernel = ResampleKernel::Nearest;
    auto rows =
        Pictor::createScaleFilter(pixels.read(size, {0, 0}), {size.width / 2, size.height / 2}, kernel);
    if (!rows) return nullptr;
    return Owner<Pictor::Image>(
        Pictor::Image::createForLod(std::move(rows), Pictor::TilingPolicy::Choose).release());
}

} // namespace

bool ImageLODMonitor::getPerformanceOptimizationsSetting(AString* setting) const {
    *setting = getPerformanceOptimizationsSettingImpl(u"ParallelImageLODCreation");
    return true;
}

ImageLODMonitor& getImageLODMonitor() { return sharedInstance<ImageLODMonitor>(); }

CostAccumulator& TaskCreateImageLOD::getCostAccumulator() const {
    return costAccumulator<"bTaskCreateImageLOD">();
}

// The cleanup after a failure matters for a pass that starts with empty entries: if the second of
// three levels fails, the array shrinks to one. When a second pass fails, the entries still hold
// the coarse levels of the first, so nothing is cut and the picture stays drawable.
unsigned TaskCreateImageLOD::produceResults() {
    if (!Raster::succeeds([this] { return makeLevels(); })) {
        dbgWarn("Cannot create the levels of detail of an image.");
        const CSingleLock lock(&m_levels.lock, /*lockNow=*/true);
        OwnerArr<Pictor::Image>& levels = m_levels.value;
        levels.resize(
            int(std::ranges::find_if(levels, [](const auto& level) { return !level; }) - levels.begin()));
    }
    if (allowDiffThread()) ViewRedrawEvent(m_view).raise();
    return 1;
}

// Only this task replaces levels, so it reads them without the lock, and drawing goes on meanwhile.
bool TaskCreateImageLOD::makeLevels() {
    const bool isFirstOfTwo = m_parallel && !allowDiffThread();
    const Pictor::Image* previous = &m_image;
    for (Owner<Pictor::Image>& entry : m_levels.value) {
        // Made before the lock is taken, since resampling is the slow part and drawing needs the
        // same lock.
        Owner<Pictor::Image> level =
            halved(*previous, isFirstOfTwo ? ResampleKernel::Nearest : ResampleKernel::Mitchell);
        if (!level) return false;
        // Taken before the swap, after which `level` holds the replaced image. The new one stays
        // at its address, now owned by the entry, and serves as the source of the next level.
        previous = level.get();
        const CSingleLock lock(&m_levels.lock, /*lockNow=*/true);
        entry.swap(level);
    }
    return true;
}

void ImageLODLoader::load() {
    // An earlier worker may still be writing to the array that is resized below.
    awaitResults();
    if (!m_image) return;
    {
        const CSingleLock lock(&m_levels.lock, /*lockNow=*/true);
        m_levels.value.resize(levelCountOf(*m_image));
        if (m_levels.value.size() == 0) return;
    }
    ManageThreadPool& pool = ManageThreadPool::singleton();
    const bool isMain = getMainThreadInfo().isInMainThread(), isFull = pool.isFull();
    // On the main thread with a full pool this is false: smooth levels are made at once, and no
    // redraw is asked for.
    const bool needsRedraw = m_parallel && getImageLODMonitor().okForParallel() && !(isMain && isFull);
    // Waiting for a worker of the full pool may take longer than making smooth levels.
    if (needsRedraw && !isFull) {
        const auto task = std::make_shared<TaskCreateImageLOD>(*m_image, m_levels, m_view, /*parallel=*/true);
        task->launchSameThread();
        // If the pool is full by now, the main thread waits: the event must come from another one.
        if (isMain || !pool.isFull())
            m_secondPass = TaskRunHandle<TaskCreateImageLOD>::makeFromShared(pool, task);
        if (m_secondPass) return;
    }
    // Reached without a second pass. These smooth levels also replace the coarse ones if a first
    // pass has run but its worker was not started.
    TaskCreateImageLOD(*m_image, m_levels, m_view, /*parallel=*/false).launchSameThread();
    if (needsRedraw) ViewRedrawEvent(m_view).raise();
}

// A second call keeps the loader with its first view and mode. If it is not parallel, it waits
// until the worker has finished.
void ARasterImage::initLODLoader(MFCView* view, bool parallel) {
    if (m_lodLoader) {
        if (!parallel) m_lodLoader->awaitResults();
        return;
    }
    m_lodLoader = makeOwner<ImageLODLoader>(m_image, m_lods, view, parallel);
    createLod();
}

void ARasterImage::createLod() {
    if (ensureImage() && m_lodLoader) m_lodLoader->load();
}

int ARasterImage::getNumOfLods() {
    const CSingleLock lock(&m_lods.lock, /*lockNow=*/true);
    return m_lods.value.size();
}

// Returns -1 for the full image, or the index of a level, where level n is reduced by 2 to the
// power n + 1. The smaller of the two reductions counts, so that neither side gets too coarse.
// From 4000 x 3000 to 900 x 700 both quotients are 4, which is two halvings and level 1, or 1000 x
// 750. An enlargement has the quotient 0 and ends at -1.
int ARasterImage::getCurrentLod(const CRect& destination, const CRect& source) {
    if (destination.Width() == 0 || destination.Height() == 0) return -1;
    const Int64 reduction = std::min(std::abs(Int64(source.Width()) / destination.Width()),
                                     std::abs(Int64(source.Height()) / destination.Height()));
    return std::clamp(halvingsOf(unsigned(reduction)), 0, getNumOfLods()) - 1;
}

// Falls back to the full image for -1 and for a level that is missing. Hold the lock of the levels
// as long as the result is used, because makeLevels may replace and destroy that level.
Pictor::Image* ARasterImage::getCurrentLodImage(int level) {
    const CSingleLock lock(&m_lods.lock, /*lockNow=*/true);
    const bool exists = level >= 0 && level < m_lods.value.size() && m_lods.value[level] &&
                        m_lods.value[level]->rep()->isConstructed();
    return exists ? m_lods.value[level].get() : getImage();
}
