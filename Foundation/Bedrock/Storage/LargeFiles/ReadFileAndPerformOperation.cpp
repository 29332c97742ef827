/*
 * Passes a file to a closure chunk by chunk through one buffer. A single task object is run once
 * per chunk until a read yields 0 bytes or a run stores an exception. Without a progress record
 * the runs stay on the calling thread; with one they may go to a pool worker while the caller
 * waits in intervals and writes journal notes. The next run starts only after the last has ended,
 * so one buffer and plain members suffice.
 */
#include "Bedrock/Storage/LargeFiles/ReadFileAndPerformOperation.h"

#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Tasks/Pool/ManageThreadPool.h"
#include "Bedrock/Tasks/Pool/Task.h"
#include "Bedrock/Tasks/Timing/CostAccumulation.h"
#include "Platform/Files/CFile.h"

#include <array>
#include <cstdlib>
#include <exception>
#include <span>

// Each run of the task is one cycle: it reads a chunk and calls the operation.
class ReadFileAndPerformOperation final : public Task {
public:
    ReadFileAndPerformOperation(CFile& file, std::span<char> buffer, const ChunkOperation& operation,
                                ReadFileProgress* progress)
        : m_file(file), m_buffer(buffer), m_operation(operation), m_progress(progress) {}
    // If an exception leaves the watch loop, a worker may still be using the members and the
    // buffer, so destruction waits for it.
    ~ReadFileAndPerformOperation() override { awaitResults(); }

    CostAccumulator& getCostAccumulator() const override {
        return costAccumulator<"bReadFileAndPerformOperation">();
    }

    void readToEnd() {
        if (m_progress) m_progress->fileLength = m_file.GetLength();
        while (m_hasMore) {
            if (m_progress)
                runWatchedCycle();
            else
                launchSameThread();
            // Checked before the count below, so the bytes of a chunk that failed are not added to
            // bytesCopied.
            if (m_failure) throwFailure();
            if (m_progress) m_progress->bytesCopied += std::exchange(m_progress->bytesRead, 0);
        }
    }

private:
    unsigned produceResults() override {
        try {
            const UINT count = m_file.Read(m_buffer.data(), UINT(m_buffer.size()));
            // The empty read at the end stops the loop without a call of the operation.
            m_hasMore = count > 0;
            if (m_progress) {
                m_progress->bytesRead = count;
                m_progress->m_chunkRead.SetEvent();
            }
            if (m_hasMore) m_operation(m_buffer.data(), count);
        } catch (...) {
            m_failure = std::current_exception();
        }
        // Needed after a failure, and for operations that signal nothing themselves.
        if (m_progress)
            for (CEvent* const event : events()) event->SetEvent();
        return 0;
    }

    std::array<CEvent*, 3> events() const {
        return {&m_progress->m_chunkRead, &m_progress->m_operationDone, &m_progress->m_finished};
    }

    // Polls with a timeout of 0. The events are manual-reset, so looking does not consume the
    // signal.
    const char* phase() const {
        if (!m_progress->m_chunkRead.Lock(0)) return "reading";
        return m_progress->m_operationDone.Lock(0) ? "checksum" : "writing";
    }

    void runWatchedCycle() {
        m_progress->bytesRead = m_progress->operationCount = 0;
        // Must precede the launch, since the run sets these events.
        for (CEvent* const event : events()) event->ResetEvent();
        if (ManageThreadPool::singleton().isFull())
            launchSameThread(); // or each chunk might wait for a worker
        else
            launchAnywhere();
        const DWORD interval = m_progress->reportInterval;
        // Time is counted in intervals, not measured: with 15,000 the notes say 15, 30, 45
        // seconds.
        for (UInt64 elapsed = interval; awaitResults(interval) == WAIT_TIMEOUT; elapsed += interval)
            FYI::fyiComment(
                AString().format("%d seconds have passed and Ostin is still waiting for %s. %I64u (out of "
                                 "%I64u) bytes have been copied.",
                                 elapsed / 1000, phase(), m_progress->bytesCopied, m_progress->fileLength));
    }

    [[noreturn]] void throwFailure() const {
        try {
            std::rethrow_exception(m_failure);
        } catch (CException*) {
            if (allowDiffThread()) dbgWarn("CException is raised in ReadFileAndPerformOperation.");
            throw;
        }
    }

    CFile& m_file;
    const std::span<char> m_buffer;
    const ChunkOperation& m_operation;
    ReadFileProgress* const m_progress;
    bool m_hasMore = true;
    std::exception_ptr m_failure;
};

void readFileAndPerformOperation(CFile* file, const ChunkOperation& operation, ReadFileProgress* progress) {
    if (!file) return dbgAssertionFailed();
    constexpr std::size_t chunkSize = 0x30000;
    const std::unique_ptr<char, void (*)(void*)> large(static_cast<char*>(std::malloc(chunkSize)), std::free);
    char small[0x1000]; // a model must be saved also when memory has run out
    // With the small buffer, 196,608 bytes take 48 calls of the operation instead of one.
    const std::span<char> buffer = large ? std::span(large.get(), chunkSize) : std::span<char>(small);
    ReadFileAndPerformOperation(*file, buffer, operation, progress).readToEnd();
}
