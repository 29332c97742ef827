// The comments of one journal file: their order beside entries, and the throttle for long runs. Callers
// serialise all access (see ActiveLog.cpp), except for `takeHeldBack`.
#pragma once

#include "Bedrock/Journal/Writing/JournalArchive.h"

#include <atomic>
#include <functional>
#include <mutex>
#include <vector>

enum class JournalCommentOutput : std::int32_t;

class CommentLog {
public:
    static constexpr int s_ringSize = 5000; // comments written in a row, and comments kept after them
    static constexpr int s_runawayCount = 100000;

    enum class Urgency { Throttled, AtOnce };

    // Without a file the text goes to the debugger.
    explicit CommentLog(Owner<CStdioFile> file);
    ~CommentLog();

    JournalFileArchive& archive() { return m_archive; }
    // Whether it is time to look at the memory figures.
    bool notesMemory();

    // These return true on the comment that shows a run to be out of hand.
    bool write(const AString& text, bool bare, JournalCommentOutput output, Urgency urgency);
    bool writeStamped(const AString& prefix, const AString& text, bool bare, JournalCommentOutput output,
                      Urgency urgency);
    void writeLine(const AString& line);
    void flushComments();

    // While an entry is open, the functions above wait for its end. Entries nest: pass the result of the
    // first call to the second.
    bool beginEntry();
    void endEntry(bool wasOpen);
    // For an entry that its writer will never end.
    void cutOffEntry();

    // Removes and returns the lines that the throttle has held back; none if they are being changed.
    std::vector<AString> takeHeldBack();

private:
    void writeNow(const AString& line);
    void holdBack(const AString& line);
    void writeHeldBack();

    const bool m_hasFile;
    DWORD m_memoryReadAt = 0;
    JournalFileArchive m_archive;
    bool m_isEntryOpen = false;
    std::vector<std::function<void()>> m_waiting; // for the end of an entry
    int m_consecutive = 0;

    std::mutex m_ringLock;
    std::vector<AString> m_ring;
    std::atomic<int> m_heldBack = 0; // since the ring was last written, also those that it has lost
};
