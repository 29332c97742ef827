/*
 * Write and Flush work on one string of pending bytes, and writePending passes its front part on
 * to the file. It notes where the file ended beforehand, so that a failed write can be cut off
 * there.
 */
#include "Bedrock/Journal/Writing/WholeLineFile.h"

#include "Bedrock/Journal/Writing/JournalArchive.h"
#include "Platform/Files/Files.h"

#include <string_view>

namespace {

constexpr std::string_view gapComment = "' Part of this journal is missing here: it could not be written.\n";
constexpr std::size_t mostPending = 1 << 20; // for a writer that never flushes

} // namespace

WholeLineFile::~WholeLineFile() { writePending(m_pending.size()); }

void WholeLineFile::Write(const void* data, UINT count) {
    m_pending.append(static_cast<const char*>(data), count);
    if (m_pending.size() > mostPending) Flush();
}

void WholeLineFile::Flush() {
    const std::size_t lastEnd = m_pending.rfind('\n');
    if (lastEnd != m_pending.npos) writePending(lastEnd + 1);
}

void WholeLineFile::writePending(std::size_t count) {
    if (count == 0) return;
    Int64 start = 0;
    const bool canTakeBack = SetFilePointerEx(m_file->m_hFile, 0, &start, FILE_CURRENT); // not on a pipe
    // Assumes failure until the last step has succeeded, so an exception at any point leaves the
    // gap marked.
    const bool hadGap = std::exchange(m_hasGap, true);
    writeIfPossible([&] {
        if (hadGap) m_file->Write(gapComment.data(), UINT(gapComment.size()));
        m_file->Write(m_pending.data(), UINT(count));
        m_file->Flush();
        m_hasGap = false;
    });
    // Dropped even after a failure; otherwise the text would pile up while the disk is full.
    m_pending.erase(0, count);
    if (m_hasGap && canTakeBack) writeIfPossible([&] { m_file->SetLength(UInt64(start)); });
}
