/*
 * Cuts the entries of one model into batches that each lie in one mapped window, and passes them
 * to the closure. After prepare has sorted the entries, either processSerially does all the work
 * on one thread, or fillBucket collects batches that consumeBucket visits on other threads. Both
 * ways end in flushClosures, which adds up the processed items. m_nextIndex marks the progress and
 * belongs to the producing thread; consumers use only the bucket, the closure and the atomic
 * count.
 */
#include "Bedrock/Mux/Marshalling/PipelineContext.h"

#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Mux/Compact/CompactMemoryModel.h"
#include "Bedrock/Mux/Compact/ManageCompactMemory.h"
#include "Platform/Base/IgnoreFailure.h"

#include <algorithm>
#include <tbb/task_arena.h>

namespace CompactMemory {
namespace {

constexpr UINT InitialEntries = 256;
constexpr UINT MostEntriesInSerialBatch = 1024;
constexpr int MostEntriesInViewBatch = 128;
// These bound the memory that buckets under way keep mapped.
constexpr UINT MostEntriesInBucket = 1024;
constexpr UINT MostViewsInBucket = 16;
constexpr UInt64 BucketPayloadLimit = 128 << 10;

UInt64 offsetOf(const ToVisit& entry) { return entry.pointer().getFileOffset(); }

} // namespace

void noteVerboseData(const AString& figures) {
    FYI::fyiComment(formatText("/verbose/data%s", figures), /*timeStamped=*/false, /*bare=*/false,
                    JournalCommentOutput::WhenVerbose);
}

void VisitBucket::add(const ToVisit& entry, const std::shared_ptr<CompactMemoryView>& view,
                      UINT payloadSize) {
    // Comparing with the last batch is enough, as entries come in the order of their offsets. A
    // full batch is followed by another on the same view, which is no view change: 300 entries in
    // one window give batches of 128, 128 and 44, and viewChanges is 1.
    const bool isNewView = batches.empty() || batches.back().view != view;
    if (isNewView) ++viewChanges;
    if (isNewView || batches.back().entries.size() == MostEntriesInViewBatch) {
        batches.push_back({view, {}});
        batches.back().entries.reserve(MostEntriesInViewBatch);
    }
    batches.back().entries.push_back(entry);
    payloadBytes += payloadSize;
    ++itemCount;
}

PipelineContext::PipelineContext(std::shared_ptr<CompactMemoryModel> model, VisitClosure closure)
    : m_model(std::move(model)), m_closure(std::move(closure)) {
    m_toVisit.reserve(InitialEntries);
}

void PipelineContext::prepare() {
    // The sort lets neighbouring blocks share a window and brings equal offsets together for
    // unique. Offsets 300, 100, 300 become 100, 300. The sort is not stable, so which of two
    // repeated entries keeps its words is open.
    std::ranges::sort(m_toVisit, {}, offsetOf);
    m_toVisit.resize(std::ranges::unique(m_toVisit, {}, offsetOf).begin() - m_toVisit.begin());
}

void PipelineContext::reset() {
    m_lastView.reset();
    m_model.reset();
    m_toVisit.clear();
    m_nextIndex = 0;
}

void PipelineContext::processSerially() {
    Arr<ToVisit> batch;
    batch.reserve(MostEntriesInSerialBatch);
    while (hasEntriesLeft()) {
        // Asked for anew each time: the closure may have run a task, which resets the thread's locators.
        CompactMemoryLocator& locator = manageCompactMemory().getLocator(m_model);
        const UINT limit = std::min(m_nextIndex + MostEntriesInSerialBatch, entryCount());
        // The first block of a batch may move the window. Further ones join only while they fit in
        // it, so the whole batch is readable at once.
        do {
            locator.locateBlock(nextOffset());
            batch.push_back(m_toVisit[m_nextIndex++]);
        } while (m_nextIndex < limit && locator.canAccomodateBlock(nextOffset()));
        flushClosures(locator, batch);
        batch.clear();
    }
}

std::unique_ptr<VisitBucket> PipelineContext::fillBucket() {
    CompactMemoryLocator& locator = manageCompactMemory().getLocator(m_model, std::move(m_lastView));
    auto bucket = std::make_unique<VisitBucket>();
    bucket->model = m_model;
    const UINT limit = std::min(m_nextIndex + MostEntriesInBucket, entryCount());
    // The payload is checked before an entry is added, so a bucket can exceed the limit by its
    // last block: with payloads of 100 KiB it takes two. While entries are left, it gets at least
    // one.
    while (m_nextIndex < limit && bucket->payloadBytes <= BucketPayloadLimit) {
        const UInt64 offset = nextOffset();
        // After the last permitted window, entries that still fit in it are accepted.
        if (bucket->viewChanges >= MostViewsInBucket && !locator.canAccomodateBlock(offset)) break;
        // A window that a batch holds is not moved: the locator takes a new one.
        const UINT payloadSize = CompactBlockLayout::of(locator.locateBlock(offset)).payloadSize;
        bucket->add(m_toVisit[m_nextIndex++], locator.view(), payloadSize);
    }
    m_lastView = locator.view();
    // From here on the window is held by the bucket and m_lastView, not by this thread's locator.
    locator.dropView();
    if (FYI::isVerboseFyi())
        noteVerboseData(formatText("/VisitBucket accum=#%d/item-count=%4d/view-count=%2d/data-size=%8ld",
                                   int(m_model->accumulatorIndex()), bucket->itemCount, bucket->viewChanges,
                                   bucket->payloadBytes));
    return bucket;
}

void PipelineContext::consumeBucket(std::unique_ptr<VisitBucket> bucket) {
    if (!bucket) return dbgAssertionFailed();
    for (ViewBatch& queued : bucket->batches) {
        // Taking the batch out of the bucket gives up its hold on the window after each round,
        // instead of keeping all windows until the bucket is destroyed.
        ViewBatch batch = std::move(queued);
        CompactMemoryLocator& locator = manageCompactMemory().getLocator(bucket->model, batch.view);
        flushClosures(locator, batch.entries);
        locator.dropView();
    }
}

void PipelineContext::flushClosures(CompactMemoryLocator& locator, Arr<ToVisit>& batch) {
    // Stays negative if the closure throws, so an exception and a negative result take the same
    // path below.
    int processed = -1;
    // Isolated, so that a closure that waits does not take up another stage, which would move this locator.
    tbb::this_task_arena::isolate([&] { ignoreFailure([&] { processed = m_closure(locator, batch); }); });
    if (processed >= 0)
        m_itemsProcessed += UINT(processed);
    else
        dbgWarn("exception in CompactPipelineController::flushClosures...could be invalid pinned "
                "CompactMemoryView");
}

} // namespace CompactMemory
