// The share of one model in a run of CompactPipelineController. Only that class uses it.
#pragma once

#include "Bedrock/Mux/Marshalling/CompactPipelineController.h"

#include <tbb/concurrent_vector.h>

class CompactMemoryModel;
class CompactMemoryView;

namespace CompactMemory {

// Entries whose blocks lie in one window, which it keeps mapped.
struct ViewBatch {
    std::shared_ptr<CompactMemoryView> view;
    Arr<ToVisit> entries;
};

// What the first stage hands to the second.
struct VisitBucket {
    std::shared_ptr<CompactMemoryModel> model;
    std::vector<ViewBatch> batches;
    UINT itemCount = 0;
    UINT viewChanges = 0;
    UInt64 payloadBytes = 0;

    void add(const ToVisit& entry, const std::shared_ptr<CompactMemoryView>& view, UINT payloadSize);
};

class PipelineContext {
public:
    PipelineContext(std::shared_ptr<CompactMemoryModel> model, VisitClosure closure);

    void enlist(const ToVisit& entry) { m_toVisit.push_back(entry); } // thread-safe
    UINT entryCount() const { return UINT(m_toVisit.size()); }
    bool hasEntriesLeft() const { return m_nextIndex < entryCount(); }
    UINT itemsProcessed() const { return m_itemsProcessed; }

    // Sorts the entries by offset, and drops repeated ones.
    void prepare();
    void processSerially();
    std::unique_ptr<VisitBucket> fillBucket();
    // Thread-safe, also beside fillBucket and reset.
    void consumeBucket(std::unique_ptr<VisitBucket> bucket);
    // Releases the model and the entries.
    void reset();

private:
    UInt64 nextOffset() const { return m_toVisit[m_nextIndex].pointer().getFileOffset(); }
    void flushClosures(CompactMemoryLocator& locator, Arr<ToVisit>& batch);

    std::shared_ptr<CompactMemoryModel> m_model;
    std::shared_ptr<CompactMemoryView> m_lastView; // the next bucket most likely begins in it
    tbb::concurrent_vector<ToVisit> m_toVisit;
    UINT m_nextIndex = 0;
    const VisitClosure m_closure;
    std::atomic<UINT> m_itemsProcessed = 0;
};

// Writes figures of a run to a verbose journal.
void noteVerboseData(const AString& figures);

} // namespace CompactMemory
