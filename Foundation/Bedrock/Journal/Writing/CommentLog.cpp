/*
 * Writes comments to one journal file and keeps them out of entries that are still being written.
 * While an entry is open, comments and flushes queue up as closures, which run in order when it
 * ends. Otherwise the first comments of a run are written at once and later ones go into a ring,
 * which keeps the last of them until a flush or an unthrottled comment. Callers hold the lock of
 * the log's channel; only the ring has a lock of its own.
 */
#include "Bedrock/Journal/Writing/CommentLog.h"

#include "Bedrock/Journal/Writing/ActiveLog.h"
#include "Bedrock/Journal/Writing/JournalComment.h"
#include "Bedrock/Journal/Writing/WholeLineFile.h"
#include "Bedrock/Tasks/Timing/BlockTimerToJournal.h"
#include "Platform/Base/IgnoreFailure.h"
#include "Platform/Values/Calendar.h"

#include <algorithm>

namespace {

Owner<CStdioFile> inWholeLines(Owner<CStdioFile> file) {
    return file ? Owner<CStdioFile>(new WholeLineFile(std::move(file))) : Owner<CStdioFile>();
}

} // namespace

// The test of `file` must come before the move empties it, so m_hasFile has to be declared ahead
// of m_archive.
CommentLog::CommentLog(Owner<CStdioFile> file) : m_hasFile(file), m_archive(inWholeLines(std::move(file))) {}

CommentLog::~CommentLog() {
    // The application's receiver of usage data may throw.
    ignoreFailure([&] {
        // Ends the entry first: with one open, the flush would only queue itself.
        cutOffEntry();
        flushComments();
    });
}

// Reading the figures takes longer than writing a comment: once a millisecond is enough.
bool CommentLog::notesMemory() {
    const DWORD now = GetTickCount();
    // The exchange stands last, so the time is noted only when the other conditions hold.
    return m_hasFile && m_heldBack == 0 && now != std::exchange(m_memoryReadAt, now);
}

bool CommentLog::write(const AString& text, bool bare, JournalCommentOutput output, Urgency urgency) {
    if (text.isEmpty()) return false;
    if (m_isEntryOpen) {
        m_waiting.push_back([=, this] { write(text, bare, output, urgency); });
        return false;
    }
    const int previous = m_consecutive++;
    const bool keepsAll = Logging::keepsAllComments();
    // With a ring of 3, comments 1 to 3 are written at once and the 4th is the first held back.
    if (previous >= s_ringSize && !keepsAll && urgency == Urgency::Throttled) {
        holdBack(u"' " + Logging::formatCommentText(text, bare));
    } else {
        // Older lines go first, to keep the order.
        writeHeldBack();
        writeIfPossible([&] { Logging::writeCommentEntry(text, bare, output); });
    }
    // True for just one comment of a run, so the warning does not repeat.
    return keepsAll && previous == s_runawayCount;
}

bool CommentLog::writeStamped(const AString& prefix, const AString& text, bool bare,
                              JournalCommentOutput output, Urgency urgency) {
    bool isRunaway = false;
    if (includes(output, JournalCommentOutput::ToAttribute)) {
        isRunaway = write(text, /*bare=*/true, JournalCommentOutput::ToAttribute, urgency);
        // The attribute has had the plain text; the stamped line goes to the other outputs only.
        output = JournalCommentOutput(int(output) & ~int(JournalCommentOutput::ToAttribute));
    }
    AString line = prefix + u" " + Logging::getTimeStamp();
    if (!bare) line += u" " + BlockTimerToJournal::formatNestingLevel();
    if (!text.isEmpty()) line += u" " + text;
    // The call stands on the left, so that it is made even if isRunaway is already true.
    return write(line, /*bare=*/true, output, urgency) || isRunaway;
}

void CommentLog::writeLine(const AString& line) {
    if (m_isEntryOpen)
        m_waiting.push_back([=, this] { writeNow(line); });
    else
        writeNow(line);
}

void CommentLog::flushComments() {
    if (m_isEntryOpen) return m_waiting.push_back([this] { flushComments(); });
    writeHeldBack();
    m_consecutive = 0;
}

bool CommentLog::beginEntry() { return std::exchange(m_isEntryOpen, true); }

// Only the outermost scope, whose beginEntry returned false, ends the entry.
void CommentLog::endEntry(bool wasOpen) {
    if (wasOpen) return;
    m_isEntryOpen = false;
    // The queue is emptied before it runs, because a waiting comment opens and ends an entry
    // itself and would otherwise run the same queue again.
    for (const auto& writeOne : std::exchange(m_waiting, {})) writeOne();
}

void CommentLog::cutOffEntry() {
    if (!m_isEntryOpen) return;
    writeNow({});
    endEntry(/*wasOpen=*/false);
}

void CommentLog::writeNow(const AString& line) {
    m_archive.jdcPrintf("%s\n", line);
    m_archive.jdcFlush();
}

// Once the ring is full, the count modulo its size points at the oldest line.
void CommentLog::holdBack(const AString& line) {
    const std::lock_guard lock(m_ringLock);
    if (m_ring.size() < s_ringSize)
        m_ring.push_back(line);
    else
        m_ring[std::size_t(m_heldBack % s_ringSize)] = line;
    ++m_heldBack;
}

std::vector<AString> CommentLog::takeHeldBack() {
    // Gives up instead of waiting, as a crash report may call this without the main log's lock;
    // the lines then stay in the ring.
    const std::unique_lock lock(m_ringLock, std::try_to_lock);
    if (!lock) return {};
    std::vector<AString> lines = std::exchange(m_ring, {});
    const int count = m_heldBack.exchange(0);
    if (count <= s_ringSize) return lines;
    // With a ring of 3 and 5 lines, the ring holds 4, 5, 3; rotating by 5 % 3 = 2 gives 3, 4, 5,
    // and 2 are reported as skipped.
    std::rotate(lines.begin(), lines.begin() + count % s_ringSize, lines.end());
    lines.insert(lines.begin(),
                 AString().format("' %d journal comments skipped for brevity", count - s_ringSize));
    return lines;
}

void CommentLog::writeHeldBack() {
    if (m_heldBack == 0) return;
    for (const AString& line : takeHeldBack()) m_archive.jdcPrintf("%s\n", line);
    m_archive.jdcFlush();
}
