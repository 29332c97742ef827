// Keeps the library's logs: it directs the journal's comments, writes the summaries into the journal, and
// holds the contexts that diagnostics are dumped to.
//
// An application opens the journal of its session like this:
//
//     #include "Bedrock/Options/Folders/AutoName.h"
//
//     AutoName::onStartJournaling(/*force=*/false); // finds the folder
//     const AString path = ManageLogging::openNumberedJournal(u"journal");
#pragma once

#include "Bedrock/Core/Life/Manage.h"
#include "Bedrock/Core/Ownership/ThreadSafe.h"
#include "Bedrock/Diagnostics/Reports/ADumpContext.h"

#include <mutex>

class BroadcastDebugModesInitialized;
class BroadcastJournalStatus;
class BroadcastManagerStateChange;

class ManageLogging : public Published<ManageLogging, Manage> {
public:
    const char* getManagerName() const override { return "ManageLogging"; }
    static void establishPrecursors();

    // Comments go to this file from now on, and to the debugger when there is none.
    static void changeActiveLog(Owner<CStdioFile> file);
    // Makes the next of "name.0001.txt", "name.0002.txt" and so on in the journals' folder, and sends
    // comments there. Other sessions may do so at the same moment. Dump files are named after it. Returns its
    // path; throws CFileException* if no file can be made.
    static AString openNumberedJournal(const TCHAR* name);
    // Call this before each command is recorded. Of the comments between two calls, warnings included, the
    // journal keeps only the first 5,000 and the last 5,000.
    void flushComments();
    void emitTimeStamp(const AString& text);

    void flushSummary();     // all summaries
    void flushMiniSummary(); // of the three counts below

    std::atomic<LONG>& _countDbgWarns() { return m_dbgWarns; }
    std::atomic<LONG>& _countBlocksEvents() { return m_blocksEvents; }
    std::atomic<LONG>& _countUnhandled() { return m_unhandled; }

    AString recordingJournalFilename() const;
    void recordingJournalFilename(const AString& path); // an empty one changes nothing

    ADumpContext& getTraceDumpContext() { return m_trace; } // writes to the debugger
    ADumpContext& getNullDumpContext() { return m_null; }
    // These make their file on first use, in the folder of journals.
    ADumpContext& dumpTxt() { return fileContext(m_dumpTxt, u"dump", u"txt"); }
    ADumpContext& xmlOut() { return fileContext(m_xmlOut, u"time", u"xml"); }
    void flushFilesAfterCrash(); // those that exist; waits for no lock

    unsigned processBroadcastJournalStatus(BroadcastJournalStatus& broadcast);
    unsigned processBroadcastDebugModesInitialized(BroadcastDebugModesInitialized&);
    unsigned processBroadcastManagerStateChange(BroadcastManagerStateChange& broadcast);

private:
    ADumpContext& fileContext(Owner<ADumpContext>& context, const TCHAR* name, const TCHAR* extension);

    std::atomic<LONG> m_dbgWarns = 0;
    std::atomic<LONG> m_blocksEvents = 0;
    std::atomic<LONG> m_unhandled = 0;
    mutable ThreadSafe<AString> m_recordingJournal;

    ADumpContext m_trace{nullptr};
    ADumpContext m_null{nullptr, ADumpContext::None};
    std::mutex m_lock; // while a file is made
    Owner<ADumpContext> m_dumpTxt;
    Owner<ADumpContext> m_xmlOut;
};

inline ManageLogging& logging() { return ManageLogging::singleton(); }
